/*
 * Writes a bench's text into a time-stamped file under the data folder and returns the path.
 */
#include "selfcheck/ZELK_BenchReport.h"

#include <filesystem>

#include "engine/core/Date.h"
#include "engine/core/Files.h"
#include "engine/core/Log.h"

using namespace engine;

std::optional<std::string> ZELK_BenchReport::Write(std::string_view text) const {
    const std::filesystem::path file = Files::DataFolder() / folder / (prefix + Date::Local("%Y%m%d_%H%M%S") + extension);
    // Only file system errors are turned into a count and a warning; other exceptions reach the
    // caller. The count is shared by all reports.
    try {
        Files::WriteText(file, text);
        return file.string();
    } catch (const std::filesystem::filesystem_error& error) {
        ++failures;
        Log::Warning("ZELK: the report '" + file.string() + "' could not be written: " + error.code().message() + ".");
        return std::nullopt;
    }
}
