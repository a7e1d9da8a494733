/*
 * Makes clip files for the gates in the player's clip folder and takes them away again. Each way
 * of making one, through the clip IO, the director, the facade or raw bytes, enters the resulting
 * path in one list. The destructor deletes what is on that list, then the folder if it was missing
 * at construction and is empty now. The object therefore has to exist before the first clip is
 * written and end before its probe does.
 */
#include "selfcheck/replay/ZELK_ReplayClipFiles.h"

#include <algorithm>
#include <filesystem>

#include "engine/core/Files.h"
#include "engine/core/Log.h"
#include "replay/clip/ZELK_ReplayClipIO.h"
#include "vehicle/ZELK.h"

using namespace engine;
namespace fs = std::filesystem;

namespace ZELK_ReplayBench {

namespace {

using IO = ZELK_ReplayClipIO;

// A path that cannot be examined counts as missing instead of throwing.
bool Exists(const std::string& path) {
    std::error_code unreadable;
    return fs::exists(path, unreadable);
}

std::string ProbeClipPath(std::string_view baseName) {
    // The first free name wins: "base", then "base (2)", "base (3)" and so on, each with the clip
    // extension.
    for (int n = 1;; ++n)
        if (std::string path = Join(IO::Folder(), "/", baseName, n > 1 ? Join(" (", n, ")") : "", IO::Extension); !Exists(path))
            return path;
}

}

ProbeClipFiles::ProbeClipFiles(ZELK_ReplayProbe& probe) : probe(probe), clipFolderCreatedByProbe(!Exists(IO::Folder())) {}

ProbeClipFiles::Saved ProbeClipFiles::Save(const ZELK_ReplayClip* clip) {
    Saved file;
    // A refused save leaves its reason in error and puts nothing on the deletion list.
    file.saved = IO::Save(clip, file.path, file.error);
    if (file.saved) probeClipFiles.push_back(file.path);
    return file;
}

ProbeClipFiles::Saved ProbeClipFiles::SaveByDirector(const std::string& clipName) {
    Saved file;
    file.saved = probe.director->SaveClip(clipName, file.path, file.error);
    if (file.saved) probeClipFiles.push_back(file.path);
    return file;
}

// The facade tells no path, and the name alone is no proof: an older clip may have it, too.
ProbeClipFiles::Saved ProbeClipFiles::SaveByFacade(const std::string& clipName) {
    // Has to be taken before the save, or the new file would count as an old one.
    const std::vector<std::string> before = IO::List();
    Saved file{.saved = ZELK::SaveReplayClip(clipName)};
    const auto isNew = [&](const std::string& path) {
        // Only the beginning of the name is compared, which leaves room for a suffix such as "
        // (2)".
        return fs::path(path).stem().string().starts_with(clipName) && std::ranges::count(before, path) == 0;
    };
    const std::vector<std::string> listed = ZELK::ListReplayClips();
    // The search runs even when the facade reported failure, so a file that appeared all the same
    // is still deleted later.
    if (const auto found = std::ranges::find_if(listed, isNew); found != listed.end()) file.path = probeClipFiles.emplace_back(*found);
    return file;
}

std::string ProbeClipFiles::Write(std::string_view baseName, std::string_view bytes) {
    const std::string path = ProbeClipPath(baseName);
    // The name was free a moment ago but may have been taken since; the path is listed only once
    // the bytes are written.
    if (!Files::WriteNew(path, bytes)) throw std::runtime_error(Join("'", path, "' is taken."));
    return probeClipFiles.emplace_back(path);
}

void ProbeClipFiles::DeleteProbeClipFiles() {
    int deleted = 0, gone = 0, leftBehind = 0;
    for (const std::string& path : probeClipFiles) {
        if (!Exists(path)) ++gone;
        else if (IO::Delete(path)) ++deleted;
        else ++leftBehind;
    }
    // Comes after the deletions, since only an empty folder can go. A folder that was there before
    // the probe is not touched.
    const bool emptyFolderRemoved = clipFolderCreatedByProbe && RemoveEmptyFolder();
    if (!probeClipFiles.empty())
        probe.AddMetric("clip.cleanup", probeClipFiles.size(), " probe clip files: deleted ", deleted, ", already deleted by a gate ", gone,
                        ", left behind ", leftBehind, "; emptyFolderRemoved=", emptyFolderRemoved);
}

bool ProbeClipFiles::RemoveEmptyFolder() {
    // The destructor leads here, and an exception leaving it would end the program, so a failure
    // is only logged.
    try {
        return fs::is_directory(IO::Folder()) && fs::is_empty(IO::Folder()) && fs::remove(IO::Folder());
    } catch (const fs::filesystem_error& error) {
        Log::Warning(Join("ZELK_ReplayProbe: could not remove the empty clip folder: ", error.what()));
        return false;
    }
}

}
