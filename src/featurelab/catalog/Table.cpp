/*
 * Turns short table calls into entries of a shared list. An adding method has Add make an entry of
 * its kind, stamped with the table's category and condition, then fills in what that kind needs.
 * The Row it gives back refers to the same entry, so a chained Needs, Reason or Hint overwrites
 * what the table put there.
 */
#include "featurelab/catalog/Table.h"

#include <memory>
#include <utility>

namespace catalog {

namespace {

// The callbacks are copied one by one, so optional ones that a binding leaves out arrive in the
// entry as null.
template <class Value>
Row Bind(ZELK_FeatureLabValue<Value>& entry, const Binding<Value>& binding) {
    entry.get = binding.get;
    entry.set = binding.set;
    entry.noteSideEffects = binding.noteSideEffects;
    entry.getDefault = binding.getDefault;
    return Row(entry);
}

}

// Sets condition and reason together, so that the text cannot go on describing the table's old
// condition.
Row Row::Needs(Condition condition, const char* reason) const {
    entry.availability = condition;
    return Reason(reason);
}

Row Row::Reason(const char* reason) const {
    entry.availabilityReason = reason;
    return *this;
}

Row Row::Hint(const char* bestTriedWith) const {
    entry.vehicleHint = bestTriedWith;
    return *this;
}

// The copy still refers to the same list, so its entries land beside those of the original table.
// The new condition replaces the old one; the two are not combined.
Table Table::Needing(Condition condition, const char* reason) const {
    Table table = *this;
    table.availability = condition;
    table.availabilityReason = reason;
    return table;
}

template <class Kind>
Kind& Table::Add(const char* id, const char* name, const char* help) const {
    const auto entry = std::make_shared<Kind>();
    entry->id = id;
    entry->name = name;
    entry->description = help;
    entry->category = category;
    entry->availability = availability;
    entry->availabilityReason = availabilityReason;
    // The list shares ownership of an entry on the heap, so the reference given back stays good
    // while later entries make the list grow.
    entries.push_back(entry);
    return *entry;
}

Row Table::Toggle(const char* id, const char* name, Binding<bool> binding, const char* help) const {
    return Bind(Add<ZELK_FeatureLabToggle>(id, name, help), binding);
}

Row Table::Slider(const char* id, const char* name, Range range, Binding<float> binding, const char* help) const {
    auto& slider = Add<ZELK_FeatureLabSlider>(id, name, help);
    slider.min = range.min;
    slider.max = range.max;
    slider.unit = range.unit;
    slider.format = range.format;
    return Bind(slider, binding);
}

Row Table::Enum(const char* id, const char* name, std::vector<std::string> labels, Binding<int> binding, const char* help) const {
    auto& choice = Add<ZELK_FeatureLabEnum>(id, name, help);
    choice.labels = std::move(labels);
    return Bind(choice, binding);
}

Row Table::Action(const char* id, const char* name, Command command, const char* help) const {
    auto& action = Add<ZELK_FeatureLabAction>(id, name, help);
    action.buttonLabel = command.buttonLabel ? command.buttonLabel : name;
    action.invoke = command.invoke;
    action.status = command.status;
    return Row(action);
}

Row Table::Readout(const char* id, const char* name, Text read, const char* help) const {
    auto& readout = Add<ZELK_FeatureLabReadout>(id, name, help);
    readout.read = read;
    return Row(readout);
}

}
