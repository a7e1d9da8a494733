#pragma once

// Where the input recorder's clips are kept: a catalogue, and one JSON file for each.

#include <memory>
#include <string>
#include <vector>

#include "vehicle/recorder/ZELK_Recorder.h"

// An asset of this name.
class ZELK_Records {
public:
    std::vector<ZELK_Recorder::RecordedClip> records;

    static std::shared_ptr<ZELK_Records> Instance();  // with the clips of earlier runs; null: the program has none
    void MergeDiskRecords();
    bool Has(const std::string& recordName) const;

private:
    bool diskRecordsMerged = false;
};

// Failures are warnings.
class ZELK_RecordIO {
public:
    static void Save(const ZELK_Recorder::RecordedClip& clip);  // in place of one of the same name
    static bool Exists(const std::string& recordName);
    static std::vector<ZELK_Recorder::RecordedClip> LoadAll();  // without the files that are no clips
};
