#include "featurelab/ZELK_FeatureLabCatalog.h"

ZELK_FeatureLabEntries ZELK_FeatureLabCatalog::Build() { return {}; }
