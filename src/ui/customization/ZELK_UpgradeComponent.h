#pragma once

#include <iterator>

#include "ui/customization/IZELK_UpgradeComponent.h"
#include "ui/customization/ZELK_CustomizationLoadout.h"
#include "vehicle/base/ZELK_Component.h"

class ZELK_Customizer;

// Base of the managers below a vehicle's customizer. Each has operations that apply a choice and keep it in the loadout, and the
// same "WithoutSave", which only apply it.
class ZELK_UpgradeComponent : public ZELK_Component, public IZELK_UpgradeComponent {
public:
    static constexpr int kStock = ZELK_CustomizationLoadout::kStock;

    void Initialize(ZELK_CarController* connectedCarController) override { ZELK_Component::Initialize(connectedCarController); }
    virtual void Initialize() = 0;  // applies the loadout
    virtual void Restore() = 0;     // back to stock
    virtual void WriteTo(ZELK_CustomizationLoadout& loadout) = 0;

    // On a vehicle without a customizer these log an error and do nothing.
    ZELK_CustomizationLoadout* Loadout();
    void Save();
    void Load();
    void Refresh(engine::Component* component);  // the loadout takes its state

protected:
    ZELK_Customizer* Customizer();  // null, with that error
    void Keep();                    // this manager's state goes into the loadout, and with autoSave into the store

    template <class List>
    static bool Holds(const List& list, int index) {
        return index >= 0 && index < std::ssize(list) && list[index];
    }

    template <class Part>
    void CollectChildren(std::vector<engine::Ref<Part>>& list) {
        list.clear();
        Host().template Each<Part>([&](Part& part) { list.emplace_back(&part); }, engine::Inactive::Include);
    }

    // The one below the manager; a new child of that name when there is none.
    template <class Part>
    Part& FindOrAdd(engine::Ref<Part>& part, const char* name) {
        if (!part) part = Host().template FindBelow<Part>(engine::Inactive::Include);
        if (!part) part = &Host().AddChild(name).template Add<Part>();
        return *part;
    }
};
