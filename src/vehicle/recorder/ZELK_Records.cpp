/*
 * Keeps recorded drives in two places, a catalogue asset in memory and JSON files in the data
 * folder. The first fetch of the catalogue merges the files into it; later fetches return it as it
 * stands. Where both hold a clip of the same name, the catalogue's own one stays.
 */
#include "vehicle/recorder/ZELK_Records.h"

#include <algorithm>
#include <filesystem>

#include "engine/core/Assets.h"
#include "engine/core/Files.h"
#include "engine/core/Json.h"
#include "engine/core/Log.h"

using namespace engine;
namespace fs = std::filesystem;
using Clip = ZELK_Recorder::RecordedClip;

namespace {

fs::path Folder() { return Files::DataFolder() / "Replays"; }

// Clips without a name share one file, so saving one replaces the last.
fs::path FileOf(const std::string& recordName) {
    return Folder() / Files::SafeName((recordName.empty() ? "record" : recordName) + ".json");
}

std::optional<Clip> Read(const fs::path& file) {
    try {
        return Json::Read<Clip>(Files::ReadText(file));
    } catch (const fs::filesystem_error&) {
        return std::nullopt;
    }
}

}

std::shared_ptr<ZELK_Records> ZELK_Records::Instance() {
    std::shared_ptr<ZELK_Records> catalogue = Assets::Load<ZELK_Records>("ZELK_Records");
    // The flag is set before the merge, so a failed load is not tried again on the next fetch.
    if (catalogue && !std::exchange(catalogue->diskRecordsMerged, true)) catalogue->MergeDiskRecords();
    return catalogue;
}

void ZELK_Records::MergeDiskRecords() {
    // The list grows as the loop runs, so two files with the same record name give one entry.
    // Unnamed clips are all added.
    for (Clip& clip : ZELK_RecordIO::LoadAll())
        if (clip.recordName.empty() || !Has(clip.recordName)) records.push_back(std::move(clip));
}

bool ZELK_Records::Has(const std::string& recordName) const {
    return std::ranges::find(records, recordName, &Clip::recordName) != records.end();
}

void ZELK_RecordIO::Save(const Clip& clip) {
    try {
        Files::WriteText(FileOf(clip.recordName), Json::Write(clip));
    } catch (const std::exception& failure) {
        Log::Warning("ZELK_RecordIO: failed to save replay '" + clip.recordName + "': " + failure.what());
    }
}

bool ZELK_RecordIO::Exists(const std::string& recordName) {
    std::error_code unreadable;
    return fs::exists(FileOf(recordName), unreadable);
}

std::vector<Clip> ZELK_RecordIO::LoadAll() {
    // Declared outside the try, so clips read before a failure are still returned.
    std::vector<Clip> clips;
    try {
        for (const fs::path& file : Files::List(Folder(), ".json"))
            if (std::optional<Clip> clip = Read(file)) clips.push_back(std::move(*clip));
    } catch (const std::exception& failure) {
        Log::Warning(std::string("ZELK_RecordIO: failed to load replays: ") + failure.what());
    }
    return clips;
}
