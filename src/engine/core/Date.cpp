#include "engine/core/Date.h"

#include <chrono>
#include <ctime>

#include "engine/core/Time.h"

namespace engine {

namespace {

constexpr std::int64_t kTicksPerSecond = 10'000'000;
constexpr std::int64_t kTicksBefore1970 = 621'355'968'000'000'000;
constexpr std::int64_t kSimulatedStart = 1'735'689'600;  // s since 1970: the first of January 2025

std::int64_t TicksSince1970() {
    if (Time::Simulated()) return kSimulatedStart * kTicksPerSecond + static_cast<std::int64_t>(Time::UnscaledNow() * kTicksPerSecond);
    using Ticks = std::chrono::duration<std::int64_t, std::ratio<1, kTicksPerSecond>>;
    return std::chrono::duration_cast<Ticks>(std::chrono::system_clock::now().time_since_epoch()).count();
}

std::string Write(const char* pattern, std::tm* (*split)(const std::time_t*, std::tm*)) {
    const std::time_t seconds = TicksSince1970() / kTicksPerSecond;
    std::tm parts{};
    split(&seconds, &parts);
    char text[256];
    return {text, std::strftime(text, sizeof text, pattern, &parts)};
}

}

// A simulated run does not know where on earth it happens.
std::string Date::Local(const char* pattern) { return Write(pattern, Time::Simulated() ? gmtime_r : localtime_r); }
std::string Date::Utc(const char* pattern) { return Write(pattern, gmtime_r); }
std::int64_t Date::UtcTicks() { return TicksSince1970() + kTicksBefore1970; }

}
