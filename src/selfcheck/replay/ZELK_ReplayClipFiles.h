// The clip files that the gates write lie among the player's own. They are listed as they come, and only they are deleted.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "replay/clip/ZELK_ReplayClip.h"
#include "selfcheck/replay/ZELK_ReplayFixtures.h"

namespace ZELK_ReplayBench {

class ProbeClipFiles {
public:
    struct Saved {
        std::string Name() const { return std::filesystem::path(path).filename(); }
        bool Refused() const { return !saved && path.empty() && !error.empty(); }

        bool saved = false;
        std::string path, error;
    };

    explicit ProbeClipFiles(ZELK_ReplayProbe& probe);
    ProbeClipFiles(const ProbeClipFiles&) = delete;
    ~ProbeClipFiles() { DeleteProbeClipFiles(); }

    // Each of these makes a new file, if any.

    Saved Save(const ZELK_ReplayClip* clip);
    Saved SaveByDirector(const std::string& clipName);
    Saved SaveByFacade(const std::string& clipName);                       // the path is empty when the facade does not list it
    std::string Write(std::string_view baseName, std::string_view bytes);  // its path

private:
    void DeleteProbeClipFiles();
    static bool RemoveEmptyFolder();

    ZELK_ReplayProbe& probe;
    std::vector<std::string> probeClipFiles;
    bool clipFolderCreatedByProbe;
};

// The gates about the files themselves
void RunClipRoundTripGate(ZELK_ReplayProbe& probe, ProbeClipFiles& files);
void RunClipIOGate(ZELK_ReplayProbe& probe, ProbeClipFiles& files);
engine::Routine RunClipValidateGate(ZELK_ReplayProbe& probe, ProbeClipFiles& files);  // less than a second after a replay

}
