#pragma once

// Clips on their way between buffer and file. Files come from outside: nothing here throws, and what fails says why in `error`.

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "replay/clip/ZELK_ReplayClip.h"

namespace engine {
class SceneObject;
}

class ZELK_ReplayBuffer;
class ZELK_ReplayCapture;

class ZELK_ReplayClipIO {
public:
    static constexpr std::string_view MAGIC = "ZELKRPLY", Extension = ".zelkreplay", FOLDER_NAME = "ZELK_Replays";
    static constexpr int MAX_FILE_NAME = 100;  // characters
    static constexpr int MaxStringBytes = 4096;
    static constexpr float MinFixedDeltaTime = 0.001f, MaxFixedDeltaTime = 0.1f;  // s

    static bool Validate(const ZELK_ReplayClip* clip, std::string& error);

    // Files

    static std::string Folder();
    static bool Save(const ZELK_ReplayClip* clip, std::string& path, std::string& error);  // always a new file
    static bool Load(const std::string& path, std::unique_ptr<ZELK_ReplayClip>& clip, std::string& error);
    static std::vector<std::string> List();  // full paths, the newest first
    static bool Delete(const std::string& path);
    static std::string SanitizeFileName(std::string_view clipName);

    // Buffers

    static std::unique_ptr<ZELK_ReplayClip> FromBuffer(const ZELK_ReplayBuffer& buffer, const ZELK_ReplayCapture& capture,
                                                       std::int64_t start, std::int64_t end,
                                                       std::string_view name);  // null: no vehicle is present
    static ZELK_ReplayBuffer ToBuffer(const ZELK_ReplayClip& clip);             // of a valid clip

    static std::string BaseName(std::string_view objectName);  // without "(Clone)"
    static std::string HierarchyPath(const engine::SceneObject& object);

private:
    static std::string Encode(const ZELK_ReplayClip& clip);
    static std::string Decode(std::string_view bytes, ZELK_ReplayClip& clip);  // why the file is refused; throws when its body is broken
};
