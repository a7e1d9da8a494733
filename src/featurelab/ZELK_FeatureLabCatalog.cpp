#include "featurelab/ZELK_FeatureLabCatalog.h"

#include "featurelab/catalog/Table.h"

ZELK_FeatureLabEntries ZELK_FeatureLabCatalog::Build() {
    using namespace catalog;
    using Category = ZELK_FeatureLabCategory;

    ZELK_FeatureLabEntries entries;
    BuildAssists({entries, Category::Assists});
    BuildEngine({entries, Category::Engine});
    BuildDrivetrain({entries, Category::Drivetrain});
    BuildPhysicsAero({entries, Category::PhysicsAero});
    BuildWheels({entries, Category::Wheels});
    BuildCamera({entries, Category::Camera});
    BuildLights({entries, Category::Lights});
    BuildLightCones({entries, Category::Lights});
    BuildAudioVfx({entries, Category::AudioVfx});
    BuildDamage({entries, Category::Damage});
    BuildSystems({entries, Category::Systems});
    return entries;
}
