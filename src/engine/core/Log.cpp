#include "engine/core/Log.h"

#include <cstdio>

namespace engine {

namespace {

// Not logged, for that would call the same handler again.
void ReportHandler() { std::fputs("A handler of the log threw an exception\n", stderr); }

void Write(Log::Kind kind, std::string_view text) {
    static constexpr const char* kNames[] = {"Error: ", "Assert: ", "Warning: ", "", "Exception: "};
    const std::string line = kNames[static_cast<int>(kind)] + std::string(text) + "\n";
    std::fputs(line.c_str(), stderr);
    Log::written.RaiseEach(&ReportHandler, std::string(text), {}, kind);
}

}

void Log::Info(std::string_view text) { Write(Kind::Info, text); }
void Log::Warning(std::string_view text) { Write(Kind::Warning, text); }
void Log::Error(std::string_view text) { Write(Kind::Error, text); }
void Log::Exception(const std::exception& error) { Write(Kind::Exception, error.what()); }

void Log::CurrentException() {
    try {
        throw;
    } catch (const std::exception& error) {
        Exception(error);
    } catch (...) {
        Write(Kind::Exception, "Unknown exception");
    }
}

}
