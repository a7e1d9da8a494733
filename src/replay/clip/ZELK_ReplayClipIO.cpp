/*
 * Turns clips into files on disk and back, and does the naming, listing and deleting around them.
 * Validate guards both directions: Save runs it before Encode, and Load reaches it through Decode,
 * so a clip that comes out of either has passed the same checks. Save and Load report trouble in
 * `error`, while List and Delete catch what the file system throws, log it and return an empty
 * result or false. Nothing is kept between calls, so their order does not matter.
 */
#include "replay/clip/ZELK_ReplayClipIO.h"

#include <algorithm>
#include <filesystem>

#include "engine/core/Files.h"
#include "engine/core/Log.h"
#include "engine/core/SceneObject.h"
#include "engine/core/Strings.h"

using namespace engine;
namespace fs = std::filesystem;

namespace {

using IO = ZELK_ReplayClipIO;

// Each of these gives the first thing that is wrong, or nothing.

std::string CheckHeader(const ZELK_ReplayClip& clip) {
    const auto tooLong = [](const std::string& text) { return std::ssize(text) > IO::MaxStringBytes; };
    const std::string isTooLong = " is longer than " + ToText(IO::MaxStringBytes) + " bytes";

    if (clip.frameCount <= 0) return "it has no frames";
    // Written as a negated range so that NaN, for which both comparisons are false, is refused
    // too.
    if (!(clip.fixedDeltaTime >= IO::MinFixedDeltaTime && clip.fixedDeltaTime <= IO::MaxFixedDeltaTime))
        return "its fixed step (" + ToText(clip.fixedDeltaTime) + " s) is outside " + ToText(IO::MinFixedDeltaTime) + " – " +
               ToText(IO::MaxFixedDeltaTime) + " s";
    if (tooLong(clip.name) || tooLong(clip.sceneName)) return "its name or scene name" + isTooLong;
    for (int i = 0; i < clip.VehicleCount(); ++i)
        if (tooLong(clip.vehicleNames[i])) return "vehicle name " + ToText(i) + isTooLong;
    for (int i = 0; i < clip.PropCount(); ++i)
        if (tooLong(clip.propPaths[i])) return "prop path " + ToText(i) + isTooLong;
    return {};
}

// The later checks, and ToBuffer after them, index these arrays without looking at their length,
// so the sizes must match exactly. 10 frames of 2 vehicles need 20 vehicle rows and 160 wheel
// rows. The frame count is already known to be positive here, so its conversion to an unsigned
// type cannot wrap.
std::string CheckSizes(const ZELK_ReplayClip& clip) {
    const std::size_t frames = clip.frameCount, vehicles = clip.vehicleNames.size(), props = clip.propPaths.size();
    if (vehicles == 0) return "it has no vehicles";
    if (clip.vehicleWheelCounts.size() != vehicles || clip.vehicleFirstFrame.size() != vehicles || clip.vehicleLastFrame.size() != vehicles)
        return "its vehicle tables have different lengths";
    if (clip.vehicleFrames.size() != frames * vehicles ||
        clip.wheelFrames.size() != frames * vehicles * ZELK_ReplayClip::WheelsPerVehicle || clip.propFrames.size() != frames * props)
        return "its frame arrays do not match " + ToText(frames) + " frames of " + ToText(vehicles) + " vehicles and " + ToText(props) +
               " props";
    return {};
}

std::string CheckVehicles(const ZELK_ReplayClip& clip) {
    for (int v = 0; v < clip.VehicleCount(); ++v) {
        const int first = clip.vehicleFirstFrame[v], last = clip.vehicleLastFrame[v], wheels = clip.vehicleWheelCounts[v];
        // The range includes both ends, so in a clip of 10 frames the last can be 9 at most.
        if (first < 0 || last < first || last >= clip.frameCount || wheels < 0 || wheels > ZELK_ReplayClip::WheelsPerVehicle)
            return "vehicle " + ToText(v) + " has an invalid frame range or wheel count";
        const ZELK_ReplayVehicleFrame& row = clip.vehicleFrames[clip.Cell(first, v)];
        // Playback replaces an unusable rotation by the last good one of the same vehicle, so the
        // row at the first frame has to bring a usable rotation itself.
        if (!row.Present() || !Finite(row.rotation) || glm::dot(row.rotation, row.rotation) < ZELK_ReplayClip::kShortestRotationSquared)
            return "vehicle " + ToText(v) + "'s first frame (" + ToText(first) + ") is not present or has a zero-length rotation";
    }
    // Rows in which the vehicle is absent may hold anything, because playback replaces them with
    // empty ones. The index gives back frame and vehicle: with 2 vehicles, row 5 is frame 2 of
    // vehicle 1.
    for (std::size_t k = 0; k < clip.vehicleFrames.size(); ++k) {
        const ZELK_ReplayVehicleFrame& row = clip.vehicleFrames[k];
        if (row.Present() && !(Finite(row.position) && Finite(row.rotation) && Finite(row.velocity) && Finite(row.angularVelocity)))
            return "frame " + ToText(k / clip.vehicleNames.size()) + " of vehicle " + ToText(k % clip.vehicleNames.size()) +
                   " has a NaN or infinite position, rotation or velocity";
    }
    return {};
}

// Here an event's frame counts from the start of the clip and its slot is an index into the
// vehicle tables, not a slot of the live buffer.
std::string CheckImpacts(const ZELK_ReplayClip& clip) {
    for (std::size_t i = 0; i < clip.events.size(); ++i) {
        const ZELK_ReplayEvent& event = clip.events[i];
        if (event.frame < 0 || event.frame >= clip.frameCount || event.slot < 0 || event.slot >= clip.VehicleCount())
            return "impact " + ToText(i) + " lies outside the clip";
        if (!(Finite(event.localPoint) && Finite(event.localNormal) && Finite(event.localImpulse) && Finite(event.relativeVelocity)))
            return "impact " + ToText(i) + " carries a NaN or Infinity value";
    }
    return {};
}

// A zero-length rotation passes, unlike at a vehicle's first frame; MakeUnit replaces it during
// playback.
std::string CheckProps(const ZELK_ReplayClip& clip) {
    for (std::size_t i = 0; i < clip.propFrames.size(); ++i)
        if (const ZELK_ReplayPropFrame& row = clip.propFrames[i]; row.present && !(Finite(row.position) && Finite(row.rotation)))
            return "prop frame " + ToText(i) + " carries a NaN or Infinity pose";
    return {};
}

// When the text consists of nothing but these characters, find_last_not_of gives npos, adding 1
// wraps it to 0, and the result is empty.
std::string_view WithoutTrailing(std::string_view text, std::string_view characters) {
    return text.substr(0, text.find_last_not_of(characters) + 1);
}

// Clips travel between systems, and on some these names are devices.
bool IsReservedName(std::string_view fileName) {
    // The part before the first dot decides, without regard to case or to spaces before the dot:
    // "con .old" counts as CON.
    const std::string name = Upper(WithoutTrailing(fileName.substr(0, fileName.find('.')), " "));
    const bool port = name.size() == 4 && (name.starts_with("COM") || name.starts_with("LPT")) && name[3] >= '1' && name[3] <= '9';
    return port || name == "CON" || name == "PRN" || name == "AUX" || name == "NUL";
}

}

// A null clip puts its message into `error` first, which keeps the loop from dereferencing it.
bool IO::Validate(const ZELK_ReplayClip* clip, std::string& error) {
    error = clip ? "" : "the clip is null";
    // The order matters: each check may rely on those before it, and the first complaint stops the
    // rest. CheckVehicles, for one, reads tables whose lengths CheckSizes has compared.
    for (const auto check : {CheckHeader, CheckSizes, CheckVehicles, CheckImpacts, CheckProps})
        if (error.empty()) error = check(*clip);
    return error.empty();
}

std::string IO::Folder() { return Files::DataFolder() / FOLDER_NAME; }

// Works on UTF-8 bytes and gives a name without extension that is not empty. "..." becomes
// "Replay", and "con" becomes "_con".
std::string IO::SanitizeFileName(std::string_view clipName) {
    std::string safe;
    for (std::size_t i = 0; i < clipName.size(); ++i) {
        // Reads as 0 past the end, so a name that ends in a lone 0xC2 can be tested for its second
        // byte.
        const auto byte = [&](std::size_t at) { return at < clipName.size() ? static_cast<unsigned char>(clipName[at]) : 0; };
        const bool wideControl = byte(i) == 0xC2 && byte(i + 1) >= 0x80 && byte(i + 1) < 0xA0;  // U+0080 to U+009F
        const bool refused = wideControl || byte(i) < ' ' || byte(i) == 0x7F || Files::ForbiddenInNames().find(clipName[i]) != safe.npos;
        safe += refused ? '_' : clipName[i];
        // Such a control character is two bytes long but gets one underscore, so its second byte
        // is skipped.
        i += wideControl;
    }
    // Dots and spaces are stripped after the cut, since the cut itself can leave one at the end.
    const std::string_view stem = WithoutTrailing(FirstCharacters(Trim(safe), MAX_FILE_NAME), ". ");
    return stem.empty() ? "Replay" : (IsReservedName(stem) ? "_" : "") + std::string(stem);
}

// On failure `path` stays empty and `error` says why.
bool IO::Save(const ZELK_ReplayClip* clip, std::string& path, std::string& error) {
    constexpr int kMostOfOneName = 9999;
    path.clear();
    if (!Validate(clip, error)) {
        error = "The clip cannot be saved: " + error + ".";
        return false;
    }
    try {
        const std::string stem = SanitizeFileName(clip->name), bytes = Encode(*clip);
        // Tries "Race", then "Race (2)", "Race (3)" and so on until WriteNew accepts a name. The
        // clip is encoded once, before the loop, so another attempt costs no more than the file
        // access.
        for (int n = 1; n <= kMostOfOneName; ++n) {
            const fs::path file = fs::path(Folder()) / (stem + (n > 1 ? " (" + ToText(n) + ")" : "") + std::string(Extension));
            if (!Files::WriteNew(file, bytes)) continue;
            path = file;
            return true;
        }
        error = "Too many clips named '" + stem + "' in " + Folder() + ".";
    } catch (const std::exception& failure) {
        error = std::string("Saving the clip failed: ") + failure.what();
    }
    return false;
}

// Decode fills a clip of its own, which is handed over once it has been accepted. After a refusal
// or an exception `clip` is null, not half filled.
bool IO::Load(const std::string& path, std::unique_ptr<ZELK_ReplayClip>& clip, std::string& error) {
    clip = nullptr;
    if (path.empty()) {
        error = "No clip path was given.";
        return false;
    }
    try {
        auto read = std::make_unique<ZELK_ReplayClip>();
        const std::string refusal = Decode(Files::ReadText(path), *read);
        // A refusal from Decode starts with its verb, as in "is corrupt", so that the file name
        // can stand in front of it.
        error = refusal.empty() ? "" : "'" + fs::path(path).filename().string() + "' " + refusal;
        if (refusal.empty()) clip = std::move(read);
    } catch (const std::exception& failure) {
        error = "The clip '" + path + "' could not be read: " + failure.what();
    }
    return clip != nullptr;
}

std::vector<std::string> IO::List() {
    try {
        std::vector<std::pair<fs::file_time_type, std::string>> found;
        for (const fs::path& file : Files::List(Folder(), Extension)) found.emplace_back(fs::last_write_time(file), file);
        // The pairs compare by time first and by path when the times are equal, both descending.
        std::ranges::sort(found, std::greater());

        std::vector<std::string> paths;
        for (auto& [time, path] : found) paths.push_back(std::move(path));
        return paths;
    } catch (const std::exception& failure) {
        Log::Warning(std::string("ZELK_ReplayClipIO: the saved clips could not be listed: ") + failure.what());
        return {};
    }
}

// The extension is tested first, so a path to another kind of file is left alone. A folder or a
// missing file gives false as well.
bool IO::Delete(const std::string& path) {
    try {
        return SameIgnoringCase(fs::path(path).extension().string(), Extension) && fs::is_regular_file(path) && fs::remove(path);
    } catch (const std::exception& failure) {
        Log::Warning("ZELK_ReplayClipIO: '" + path + "' could not be deleted: " + failure.what());
        return false;
    }
}

// Copies of copies carry the suffix several times, so it is removed until none is left: "Crate
// (Clone)(Clone)" gives "Crate".
std::string IO::BaseName(std::string_view objectName) {
    constexpr std::string_view kClone = "(Clone)";
    std::string_view name = Trim(objectName);
    while (name.ends_with(kClone)) name = Trim(name.substr(0, name.size() - kClone.size()));
    return std::string(name);
}

// Drops the leading separator, which gives the form "Yard/Crate 3" that propPaths holds. The path
// must not be empty, or substr throws.
std::string IO::HierarchyPath(const SceneObject& object) { return object.Path().substr(1); }
