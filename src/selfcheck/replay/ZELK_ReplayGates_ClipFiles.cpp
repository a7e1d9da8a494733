// From the buffer to a clip, to its file and back, not a bit changes; what is damaged or makes no sense is refused on the way.

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <limits>

#include "engine/core/Allocations.h"
#include "engine/core/Files.h"
#include "engine/core/Finally.h"
#include "replay/clip/ZELK_ReplayClipIO.h"
#include "selfcheck/replay/ZELK_ReplayClipDiff.h"
#include "selfcheck/replay/ZELK_ReplayClipFiles.h"

using namespace engine;
namespace fs = std::filesystem;

namespace ZELK_ReplayBench {

namespace {

using IO = ZELK_ReplayClipIO;
using Clip = ZELK_ReplayClip;
using Saved = ProbeClipFiles::Saved;

constexpr Gate kRoundTrip{"replay-clip-roundtrip",
                          "The writer or the reader drops, reorders or re-encodes a field. Or the clip takes the wrong rows of the buffer, "
                          "leaves the frames of its impacts absolute or drops their damaging flag. Or the loader accepts a newer version "
                          "or trusts the length of a string."};
constexpr Gate kIO{"replay-clip-io",
                   "Saving overwrites a clip, keeps characters that the file system refuses, or throws. Or the list is not newest first "
                   "or misses a clip. Or deleting takes a file that is no clip, or reports a success without one. Or loading throws on a "
                   "missing file."};
constexpr Gate kValidate{"replay-clip-validate",
                         "An insane clip passes the validation, is saved, or starts a replay or spawns for one. Or a window of less than "
                         "a second is captured and saved, which playing would always refuse."};

// typeid on a reference to a polymorphic class gives the dynamic type, so a filesystem_error
// caught here as std::exception is reported under its own type.
std::string Describe(const std::exception& error) { return Join(TypeName(typeid(error)), ": ", error.what()); }

// The round trip

// A vehicle's rows and impacts in a clip that has just been captured, against those in the buffer
struct BufferComparison {
    BufferComparison() = default;
    // The clip is taken to end at the newest frame of the buffer: with 499 as the newest frame and
    // 200 frames in the clip, windowStart is 499 + 1 - 200 = 300. So this must run before another
    // frame is recorded. A vehicle that took its slot later than that starts at from instead.
    BufferComparison(const ZELK_ReplayDirector& director, int slot, const Clip& clip, int v) {
        const ZELK_ReplayBuffer& buffer = *director.Buffer();
        windowStart = buffer.NewestFrame() + 1 - clip.frameCount;
        from = std::max(windowStart, director.Capture()->SlotFirstFrame(slot));
        CompareRows(buffer, slot, clip, v);
        CompareImpacts(buffer, slot, clip, v);
    }

    void CompareRows(const ZELK_ReplayBuffer& buffer, int slot, const Clip& clip, int v) {
        for (int k = 0; k < clip.frameCount; ++k) {
            const ZELK_ReplayVehicleFrame &recorded = buffer.Vehicle(windowStart + k, slot), &row = clip.vehicleFrames[clip.Cell(k, v)];
            // Before from the slot did not yet belong to this vehicle, so whatever the buffer
            // holds there is not its own. In those frames, and where the vehicle was not recorded
            // as present, the clip's row must not be marked present either. Its other fields are
            // not looked at then.
            if (windowStart + k >= from && recorded.Present()) {
                ++framesCompared;
                mismatches += Note("frame ", k, VehicleFrameDiff(recorded, row));
            } else {
                absentMarkedPresent += row.Present();
            }
        }
    }

    void CompareImpacts(const ZELK_ReplayBuffer& buffer, int slot, const Clip& clip, int v) {
        // Reduced to this vehicle's impacts, in the order of the clip. The loop pairs them with
        // the buffer's by position, so a reordered list shows up as mismatches.
        std::vector<ZELK_ReplayEvent> inClip = clip.events;
        std::erase_if(inClip, [v](const ZELK_ReplayEvent& event) { return event.slot != v; });
        for (int index = 0; index < buffer.EventCount(); ++index) {
            ZELK_ReplayEvent expected = buffer.EventAt(index);
            if (expected.slot != slot || expected.frame < from) continue;
            // From here on expected is turned into what the clip should hold: a frame relative to
            // the window, such as 350 - 300 = 50, and the clip's vehicle index instead of the
            // buffer's slot.
            expected.frame -= windowStart;
            expected.slot = v;
            // The old snapshotId is read and set to -1 in one step. An impact that had a snapshot
            // is expected in the clip without its number, but with the damaging flag; one that had
            // none keeps its flags as they are.
            if (std::exchange(expected.snapshotId, -1) >= 0) {
                expected.filterFlags |= Clip::ImpactFlagDamaging;
                ++flagged;
            }
            // bufferEvents is also the index of the next impact in inClip. When the clip has run
            // out of impacts, missing cuts the expression short before inClip is read past its
            // end.
            const bool missing = bufferEvents >= std::ssize(inClip);
            if (missing || Note("event ", index, EventDiff(expected, inClip[bufferEvents]))) ++eventMismatches;
            ++bufferEvents;
        }
        // Adds one mismatch when the counts differ, which is how surplus impacts in the clip are
        // noticed: the loop above only walks the buffer's.
        eventMismatches += std::ssize(inClip) != bufferEvents;
    }

    // Keeps the text of the first difference only, so that a shifted clip does not fill the report
    // with one line per frame; the counters still take in the rest.
    bool Note(const char* kind, int index, const std::string& diff) {  // true: it is a mismatch
        if (!diff.empty() && first.empty()) first = Join(kind, index, " ", diff);
        return !diff.empty();
    }

    // Wants at least one compared frame, so a default-constructed comparison, made when there is
    // no clip or no slot, fails instead of passing with zero mismatches.
    bool Pass() const { return framesCompared >= 1 && mismatches == 0 && absentMarkedPresent == 0 && eventMismatches == 0; }
    std::string Text() const {
        return Join("framesCompared=", framesCompared, " mismatches=", mismatches, " absentMarkedPresent=", absentMarkedPresent,
                    " bufferEvents=", bufferEvents, " (damaging, flagged ", Clip::ImpactFlagDamaging, ": ", flagged,
                    ") eventMismatches=", eventMismatches, first.empty() ? "" : " first=", first);
    }

    std::int64_t windowStart = 0, from = 0;  // in the buffer: the clip's first frame, and the vehicle's
    int framesCompared = 0, mismatches = 0, absentMarkedPresent = 0;
    int bufferEvents = 0, flagged = 0, eventMismatches = 0;
    std::string first;
};

struct RoundTrip {
    bool Pass() const { return loaded && diff.empty(); }

    Saved file;
    bool loaded = false, namesEqual = false;
    // diff starts with a text, so that a clip that was never read back is not reported as one
    // without differences.
    std::string loadError, diff = "not loaded";
};

RoundTrip SaveAndLoad(ProbeClipFiles& files, const Clip& clip) {
    RoundTrip trip{.file = files.Save(&clip)};
    std::unique_ptr<Clip> back;
    // Loading is tried only after a successful save; otherwise loadError stays empty and the
    // reason is in file.error.
    trip.loaded = trip.file.saved && IO::Load(trip.file.path, back, trip.loadError);
    if (trip.loaded) {
        trip.diff = ClipDiff(clip, *back);
        // The names are compared once more for the report alone; Pass goes by diff.
        trip.namesEqual = back->name == clip.name && Joined(back->vehicleNames, "|") == Joined(clip.vehicleNames, "|");
    }
    return trip;
}

struct Refusal {
    bool rejected = false;
    std::string error;
    std::int64_t heapDelta = 0;  // bytes asked for, even if they were given back at once
};

// A refusal counts when Load returns false, leaves the pointer null and gives a message that
// contains expectedReason. The default reason is empty and is found in any text, so then any
// message will do.
Refusal TryLoad(const std::string& path, std::string_view expectedReason = "") {
    Refusal refusal;
    std::unique_ptr<Clip> clip;
    // The counter is read right before and right after the load, so that building the arguments
    // and searching the message do not count as the loader's memory.
    const std::int64_t before = Allocations::ThisThread();
    const bool loaded = IO::Load(path, clip, refusal.error);
    refusal.heapDelta = Allocations::ThisThread() - before;
    refusal.rejected = !loaded && !clip && refusal.error.find(expectedReason) != std::string::npos;
    return refusal;
}

// Three copies of a good file that the loader must refuse
struct DamagedFiles {
    static constexpr std::size_t kVersionAt = 8, kNameLengthAt = 10;  // 16 bits; one byte, for a short name
    static constexpr std::int64_t kHeapLimit = 1 << 20;               // bytes

    // The function's try block covers all three attempts. If one throws, the refusals not yet
    // filled keep rejected=false and thrown gets its text, so Pass fails twice over and the gate
    // still gets its report.
    void Try(ProbeClipFiles& files, const std::string& goodFile) try {
        const std::string bytes = Files::ReadText(goodFile);
        // Checks that the version really is at the offset patched below, low byte first: 1, 0 is
        // version 1. If the header were laid out differently, the patches would hit other fields
        // and the refusals would prove nothing about version or name length. The size is tested
        // first, which keeps the indices in range.
        versionBytes = bytes.size() > kNameLengthAt && bytes[kVersionAt] == 1 && bytes[kVersionAt + 1] == 0;

        const std::string version99 = std::string(bytes).replace(kVersionAt, 2, {99, 0});
        // The one length byte becomes five. Each gives seven bits, and a set top bit says that
        // another byte follows: four times FF makes 28 ones, 07 adds three more, together 31 ones
        // or 2^31 - 1. The file itself stays short, so the claimed length cannot be met.
        const std::string longestName = std::string(bytes).replace(kNameLengthAt, 1, "\xFF\xFF\xFF\xFF\x07");  // 2^31 - 1 bytes
        newer = TryLoad(files.Write("ZELK_ReplayProbe newer-format", version99), "newer format");
        // No reason is asked for: what half a file breaks off in depends on its content, and so
        // does the message.
        truncated = TryLoad(files.Write("ZELK_ReplayProbe truncated", bytes.substr(0, bytes.size() / 2)));
        huge = TryLoad(files.Write("ZELK_ReplayProbe huge-string-prefix", longestName), "string length");
        // Being refused is not enough here. A loader that first asks for the claimed 2 GB and then
        // fails would return the same error, and only the allocation count tells the two apart.
        huge.rejected &= huge.heapDelta < kHeapLimit;
    } catch (const std::exception& error) {
        thrown = " " + Describe(error);
    }

    bool Pass() const { return versionBytes && newer.rejected && truncated.rejected && huge.rejected && thrown.empty(); }
    std::string Text() const {
        return Join("version bytes at offset 8 = 1,0: ", versionBytes, "; version 99 rejected=", newer.rejected, " error='", newer.error,
                    "' | truncated rejected=", truncated.rejected, " error='", truncated.error,
                    "' | name length prefix FF FF FF FF 07 rejected=", huge.rejected, " error='", huge.error,
                    "' managedHeapDelta=", huge.heapDelta,
                    Allocations::Counted() ? " B (limit 1 MB) threw=" : " B: not counted; threw=", !thrown.empty(), thrown);
    }

    bool versionBytes = false;
    Refusal newer, truncated, huge;
    std::string thrown;
};

std::string Outcome(bool done, const std::string& error) { return done ? Join(done) : Join(done, " (", error, ")"); }

// Names, list and deletion

int IndexOfPath(const std::vector<std::string>& paths, const std::string& path) {  // -1: not among them
    const auto full = [](const std::string& text) { return fs::absolute(text).lexically_normal().string(); };
    for (int i = 0; i < std::ssize(paths); ++i)
        if (SameIgnoringCase(full(paths[i]), full(path))) return i;
    return -1;
}

bool ListsNewestFirst(const std::string& older, const std::string& newer) {
    // Moving the older file back by 30 s has to come before the list is read. It changes the time
    // of the file and not its bytes.
    fs::last_write_time(older, fs::file_time_type::clock::now() - std::chrono::seconds(30));  // they were written within one tick
    const std::vector<std::string> list = IO::List();
    // A clip missing from the list gives -1. The first test catches that for the newer one; for
    // the older one the second test does, as no index from 0 up is less than -1.
    return IndexOfPath(list, newer) >= 0 && IndexOfPath(list, newer) < IndexOfPath(list, older);
}

bool KeepsForeignFile() {
    const std::string path = IO::Folder() + "/ZELK_ReplayProbe foreign.txt";
    Files::WriteText(path, "not a clip");
    // The clean-up runs when the function is left, after the return value has been worked out. If
    // Delete did take the file, fs::remove just returns false for a missing path.
    const Finally remove{[&path] { fs::remove(path); }};
    return !IO::Delete(path) && fs::exists(path);
}

// Names that are devices on some systems, and three that only look so
std::string SanitizedDeviceNames() {
    std::vector<std::string> names{"con", "LPT1", "Com9.final", "nul ", "CONSOLE", "COM10", "my con"};
    for (std::string& name : names) name = IO::SanitizeFileName(name);
    return Joined(names, "|");
}

// Validation

constexpr float kNaN = std::numeric_limits<float>::quiet_NaN(), kInfinite = std::numeric_limits<float>::infinity();

ZELK_ReplayVehicleFrame& Row(Clip& clip, int frame, int v) { return clip.vehicleFrames[clip.Cell(frame, v)]; }

// Changes of the synthetic clip, whose second vehicle enters at frame 1
constexpr std::pair<const char*, void (*)(Clip&)> kInsaneVariants[]{
    {"step 0.5 s", [](Clip& clip) { clip.fixedDeltaTime = 0.5f; }},
    {"step 0.0005 s", [](Clip& clip) { clip.fixedDeltaTime = 0.0005f; }},
    {"step NaN", [](Clip& clip) { clip.fixedDeltaTime = kNaN; }},
    {"NaN position", [](Clip& clip) { Row(clip, 1, 0).position.x = kNaN; }},
    {"Infinity rotation", [](Clip& clip) { Row(clip, 1, 0).rotation.w = kInfinite; }},
    {"-Infinity velocity", [](Clip& clip) { Row(clip, 2, 0).velocity.y = -kInfinite; }},
    {"NaN angular velocity", [](Clip& clip) { Row(clip, 2, 0).angularVelocity.z = kNaN; }},
    {"first frame not present", [](Clip& clip) { Row(clip, 1, 1).flags = ZELK_ReplayVehicleFlags::None; }},
    {"first frame zero rotation", [](Clip& clip) { Row(clip, 1, 1).rotation = Quaternion(0, 0, 0, 0); }},
    {"name over 4096 bytes", [](Clip& clip) { clip.name.assign(4097, 'x'); }},
};

// The unchanged clip must pass. Otherwise the variants could be refused for a fault of the
// synthetic clip itself and not for their change.
void AcceptsControl(Verdict& verdict) {
    const Clip clip = SyntheticClip();
    std::string error;
    const bool valid = IO::Validate(&clip, error);
    verdict.Add(valid, "control valid=", valid);
}

void RefusesInsaneVariants(Verdict& verdict, ProbeClipFiles& files) {
    for (const auto& [label, change] : kInsaneVariants) {
        // A fresh clip for each variant, so that the changes do not add up and each refusal has a
        // single cause.
        Clip clip = SyntheticClip();
        change(clip);
        std::string error;
        const bool valid = IO::Validate(&clip, error);
        const Saved file = files.Save(&clip);
        // Validation and saving are asked separately: a validator that works is of no use if the
        // save does not consult it.
        const bool refused = !valid && !error.empty() && file.Refused();
        verdict.Add(refused, label, ": refused=", refused, " '", error, "'");
    }
}

void AcceptsNaNInAbsentFrame(Verdict& verdict) {
    Clip clip = SyntheticClip();
    // Vehicle 1 enters at frame 1, so at frame 0 it may be absent. The flag is cleared first, then
    // the position filled with NaN: the same value that is refused in a present row must be
    // ignored in this one.
    Row(clip, 0, 1).flags = ZELK_ReplayVehicleFlags::None;
    Row(clip, 0, 1).position = Vector3(kNaN);
    std::string error;
    const bool valid = IO::Validate(&clip, error);
    verdict.Add(valid, "NaN in an absent frame accepted=", valid);
}

void RefusesToPlayNaN(Verdict& verdict, ZELK_ReplayProbe& probe) {
    Clip clip = SyntheticClip();
    // All the clip's vehicles take the name of the probe's own, so that a start does not fail
    // merely because none of them can be matched. What is left to refuse is the NaN.
    std::ranges::fill(clip.vehicleNames, NameOf(probe.car.get()));
    Row(clip, 1, 0).position.x = kNaN;

    ZELK_Undo undo;
    const std::size_t before = AllVehicles().size();
    const Result result = PlayClip(probe, clip, undo);
    // Counted while undo is still alive. After its clean-up, a vehicle spawned by mistake might be
    // gone again and the numbers would agree.
    const std::size_t after = AllVehicles().size();
    const std::string& message = probe.director->LastStartMessage();
    verdict.Add(result == Result::Failed && before == after && !ZELK_ReplayDirector::IsActive() && !message.empty(),
                "PlayClip(NaN clip)=", result, " '", message, "' vehicles ", before, "->", after);
}

void RefusesShortWindow(Verdict& verdict, ZELK_ReplayDirector& director, ProbeClipFiles& files) {
    const std::string name = "ZELK_ReplayProbe short";
    const auto saysTooShort = [](const std::string& error) { return error.find("Less than 1 second") != error.npos; };
    std::string captureError;
    const std::unique_ptr<Clip> clip = director.CaptureClip(name, captureError);
    // Both ways of saving are tried on the same short window. The director must also give the
    // right reason; of the facade only the missing success is asked.
    const Saved byDirector = files.SaveByDirector(name), byFacade = files.SaveByFacade(name);
    const bool refused = !clip && saysTooShort(captureError) && byDirector.Refused() && saysTooShort(byDirector.error) && !byFacade.saved;
    verdict.Add(refused, "0.3 s after a cut: CaptureClip=", clip ? "clip" : "null", " '", captureError, "' SaveClip=", byDirector.saved,
                " ZELK.SaveReplayClip=", byFacade.saved, " refused=", refused);
}

}

void RunClipRoundTripGate(ZELK_ReplayProbe& probe, ProbeClipFiles& files) {
    if (!ReadyToReplay(probe)) return probe.Check(kRoundTrip, false, "no director, or a replay is still active");
    std::string captureError;
    const std::unique_ptr<Clip> clip = probe.director->CaptureClip("ZELK_ReplayProbe roundtrip", captureError);
    const int slot = SlotOf(probe, probe.car);
    const int v = clip ? VehicleIndex(*clip, *probe.car) : -1;

    // Nothing is awaited between the capture and this comparison, so the buffer's newest frame is
    // still the last one of the clip. Without a clip, a slot or a matching vehicle the empty
    // comparison is used, and that one fails.
    const BufferComparison fromBuffer = v >= 0 && slot >= 0 ? BufferComparison(*probe.director, slot, *clip, v) : BufferComparison();
    const RoundTrip captured = clip ? SaveAndLoad(files, *clip) : RoundTrip();
    // The second trip needs no drive: its clip is built to have a value in every field, also in
    // those that the recorded one may leave at their defaults.
    RoundTrip synthetic = SaveAndLoad(files, SyntheticClip());
    if (!synthetic.loaded) synthetic.diff += Join(" (", synthetic.file.error, synthetic.loadError, ")");
    DamagedFiles damaged;
    // The damaged copies are made from the captured clip's file. Without it damaged stays as
    // constructed, which does not pass.
    if (captured.file.saved) damaged.Try(files, captured.file.path);

    const std::string described = clip ? Join(clip->frameCount, " frames x ", clip->VehicleCount(), " vehicles x ", clip->PropCount(),
                                              " props, ", clip->events.size(), " events, step ", clip->fixedDeltaTime)
                                       : Join("null (", captureError, ")");
    probe.Check(kRoundTrip, fromBuffer.Pass() && captured.Pass() && synthetic.Pass() && damaged.Pass(), "clip=", described, " vehicle[", v,
                "]='", NameOf(probe.car.get()), "' slot=", slot, " | fromBuffer: ", fromBuffer.Text(),
                " | save/load: saved=", Outcome(captured.file.saved, captured.file.error),
                " loaded=", Outcome(captured.loaded, captured.loadError), " diff='", captured.diff, "' namesEqual=", captured.namesEqual,
                " | synthetic every-field clip: diff='", synthetic.diff, "' | ", damaged.Text());
}

void RunClipIOGate(ZELK_ReplayProbe& probe, ProbeClipFiles& files) try {
    // Two clips of one name
    Clip clip = SyntheticClip();
    clip.name = "ZELK_ReplayProbe io:test?*";
    const Saved one = files.Save(&clip);
    const std::string bytes = one.saved ? Files::ReadText(one.path) : "";
    // Makes the content of the second clip differ from the first. Were both the same, an
    // overwritten first file would have the same bytes as before and firstUntouched could not
    // tell.
    ++clip.createdUtcTicks;
    const Saved two = files.Save(&clip);
    const bool both = one.saved && two.saved;

    const std::string sanitized = IO::SanitizeFileName(clip.name), reserved = SanitizedDeviceNames();
    const bool clean = sanitized.find_first_of(Files::ForbiddenInNames()) == sanitized.npos;
    // The first four are device names in any case, with an extension or a trailing space, and get
    // an underscore in front. CONSOLE, COM10 and "my con" merely contain one and must stay as they
    // are.
    const bool reservedOk = reserved == "_con|_LPT1|_Com9.final|_nul|CONSOLE|COM10|my con";
    const bool uniqueNames = both && fs::path(one.path).stem() == sanitized && fs::path(two.path).stem() == sanitized + " (2)";
    const bool firstUntouched = both && Files::ReadText(one.path) == bytes;
    const bool listNewestFirst = both && ListsNewestFirst(one.path, two.path);

    // Deleting comes after the list check, which needs both files. The second call on the same
    // path then has nothing left to delete and must return false.
    const bool deleted = two.saved && IO::Delete(two.path) && !fs::exists(two.path);
    const bool deleteAgainRefused = !IO::Delete(two.path);
    const bool nonClipFileKept = KeepsForeignFile();

    const Saved null = files.Save(nullptr);
    std::unique_ptr<Clip> missing;
    std::string missingError;
    const bool loadMissing = IO::Load(IO::Folder() + "/ZELK_ReplayProbe does-not-exist.zelkreplay", missing, missingError);

    const bool named = clean && reservedOk && uniqueNames && firstUntouched && listNewestFirst;
    const bool refusals = deleteAgainRefused && nonClipFileKept && null.Refused() && !loadMissing && !missing && !missingError.empty();
    probe.Check(kIO, named && deleted && refusals, "saved=", one.saved, "/", two.saved, " files='", one.Name(), "','", two.Name(),
                "' sanitized='", sanitized, "' clean=", clean, " reserved '", reserved, "' ok=", reservedOk, " uniqueNames=", uniqueNames,
                " firstUntouched=", firstUntouched, " listNewestFirst=", listNewestFirst, " deleted=", deleted,
                " deleteAgainRefused=", deleteAgainRefused, " nonClipFileKept=", nonClipFileKept, " saveNull=", null.saved, " ('",
                null.error, "') loadMissing=", loadMissing, " ('", missingError, "')");
} catch (const std::exception& error) {
    probe.Check(kIO, false, "threw ", Describe(error));
}

Routine RunClipValidateGate(ZELK_ReplayProbe& probe, ProbeClipFiles& files) {
    if (!ReadyToReplay(probe)) co_return probe.Check(kValidate, false, "no director, or a replay is still active");
    Verdict verdict;
    AcceptsControl(verdict);
    RefusesInsaneVariants(verdict, files);
    AcceptsNaNInAbsentFrame(verdict);
    RefusesToPlayNaN(verdict, probe);
    // The replays of the gate before this one end in a cut, and the checks above let no game time
    // pass. So about 0.3 s of recording lies behind the playhead here, too little for a clip. With
    // a longer wait, or after a gate without a replay, the window could be long enough and the
    // check would fail.
    co_await probe.WaitGameSeconds(0.3f);
    RefusesShortWindow(verdict, *probe.director, files);
    probe.Check(kValidate, verdict.pass, verdict.detail);
}

}
