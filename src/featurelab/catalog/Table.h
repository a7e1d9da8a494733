// How the catalog is written down, with the help of Bindings.h. A table adds entries to one category; one made by Needing gives them
// all the same condition:
//
//     const Table engine = table.Needing(Has<ZELK_Engine>, "The vehicle has no engine.");
//     engine.Slider("engine-max-torque", "Max Torque", {50, 1000, "Nm"}, kField<&ZELK_Engine::maximumTorqueAsNM>, "Peak pulling power.");
#pragma once

#include <string>
#include <vector>

#include "featurelab/ZELK_FeatureLabEntry.h"

namespace catalog {

using Context = ZELK_FeatureLabEntry::Context;
using PutBack = ZELK_FeatureLabEntry::PutBack;
using Condition = bool (*)(Context);
using Text = std::string (*)(Context);

template <class Value>
struct Binding {
    Value (*get)(Context);
    void (*set)(Context, Value);
    PutBack (*noteSideEffects)(Context) = nullptr;
    Value (*getDefault)(Context) = nullptr;
};

struct Range {
    float min, max;
    const char* unit = "";
    const char* format = "0.##";
};

struct Command {
    void (*invoke)(Context);
    Text status = nullptr;
    const char* buttonLabel = nullptr;  // null: the entry's name
};

// An entry that was just added, for what sets it apart from the others of its table
class Row {
public:
    explicit Row(ZELK_FeatureLabEntry& entry) : entry(entry) {}

    Row Needs(Condition condition, const char* reason) const;
    Row Reason(const char* reason) const;  // the table's condition, in other words
    Row Hint(const char* bestTriedWith) const;

private:
    ZELK_FeatureLabEntry& entry;
};

class Table {
public:
    Table(ZELK_FeatureLabEntries& entries, ZELK_FeatureLabCategory category) : entries(entries), category(category) {}

    Table Needing(Condition condition, const char* reason) const;

    Row Toggle(const char* id, const char* name, Binding<bool> binding, const char* help) const;
    Row Slider(const char* id, const char* name, Range range, Binding<float> binding, const char* help) const;
    Row Enum(const char* id, const char* name, std::vector<std::string> labels, Binding<int> binding, const char* help) const;
    Row Action(const char* id, const char* name, Command command, const char* help) const;
    Row Readout(const char* id, const char* name, Text read, const char* help) const;

private:
    template <class Kind>
    Kind& Add(const char* id, const char* name, const char* help) const;

    ZELK_FeatureLabEntries& entries;
    ZELK_FeatureLabCategory category;
    Condition availability = nullptr;
    const char* availabilityReason = "";
};

void BuildAssists(const Table& table);
void BuildEngine(const Table& table);
void BuildDrivetrain(const Table& table);
void BuildPhysicsAero(const Table& table);
void BuildWheels(const Table& table);
void BuildCamera(const Table& table);
void BuildLights(const Table& table);
void BuildLightCones(const Table& table);
void BuildAudioVfx(const Table& table);
void BuildDamage(const Table& table);
void BuildSystems(const Table& table);

}
