// The bindings that most entries share, made from the name of a module's member: kField<&ZELK_Stability::ABS>
#pragma once

#include <functional>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/core/Strings.h"
#include "featurelab/catalog/Modules.h"

namespace catalog {

template <class Module, class Type>
Module* OwnerOf(Type Module::*);

template <auto member>
using Owner = std::remove_pointer_t<decltype(OwnerOf(member))>;
template <auto member>
using Stored = std::remove_cvref_t<std::invoke_result_t<decltype(member), Owner<member>&>>;
template <auto member>
using Shown = std::conditional_t<std::is_enum_v<Stored<member>>, int, Stored<member>>;  // an enumerator is its label's index

// A field, or a method without arguments
template <auto member>
Shown<member> Get(Context ctx) {
    return static_cast<Shown<member>>(std::invoke(member, The<Owner<member>>(ctx)));
}

template <auto member>
std::string AsText(Context ctx) {
    return engine::ToText(std::invoke(member, The<Owner<member>>(ctx)));
}

template <auto method>
void Call(Context ctx) {
    std::invoke(method, The<Owner<method>>(ctx));
}

// Then calls the methods that make the new value count.
template <auto field, auto... afterwards>
void Set(Context ctx, Shown<field> value) {
    The<Owner<field>>(ctx).*field = static_cast<Stored<field>>(value);
    (Call<afterwards>(ctx), ...);
}

template <auto field, auto... afterwards>
constexpr Binding<Shown<field>> kField{Get<field>, Set<field, afterwards...>};

// To a field, or by a setter
template <auto write, class Module, class Value>
void Write(Module& module, Value value) {
    if constexpr (std::is_member_object_pointer_v<decltype(write)>) module.*write = value;
    else std::invoke(write, module, value);
}

// Without the module it reads 0 and writes nothing.
template <auto member, auto write = member>
constexpr Binding<Shown<member>> kIfPresent{[](Context ctx) { return Has<Owner<member>>(ctx) ? Get<member>(ctx) : Shown<member>(); },
                                            [](Context ctx, Shown<member> value) {
                                                if (auto* module = Find<Owner<member>>(ctx)) Write<write>(*module, value);
                                            }};

template <class Module>
constexpr Binding<bool> kEnabled{[](Context ctx) { return The<Module>(ctx).Enabled(); },
                                 [](Context ctx, bool on) { The<Module>(ctx).SetEnabled(on); }};

// Several modules of a kind show the value of the first and are all written.

template <auto member>
Shown<member> GetFirst(Context ctx) {
    return static_cast<Shown<member>>(std::invoke(member, First<Owner<member>>(ctx)));
}

template <auto member, auto write = member>
void SetEach(Context ctx, Shown<member> value) {
    Each<Owner<member>>(ctx, [value](auto& module) { Write<write>(module, static_cast<Stored<member>>(value)); });
}

// The value of the first would make all alike.
template <auto member, auto write = member>
PutBack NoteEach(Context ctx) {
    using Module = Owner<member>;
    std::vector<std::pair<engine::Ref<Module>, Stored<member>>> noted;
    Each<Module>(ctx, [&](Module& module) { noted.emplace_back(&module, std::invoke(member, module)); });
    return [noted] {
        for (const auto& [module, value] : noted)
            if (module) Write<write>(*module, value);
    };
}

template <auto member, auto write = member>
constexpr Binding<Shown<member>> kOnEach{GetFirst<member>, SetEach<member, write>, NoteEach<member, write>};

}
