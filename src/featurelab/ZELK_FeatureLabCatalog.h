#pragma once

#include "featurelab/ZELK_FeatureLabEntry.h"

// All features of the lab. The entries themselves are in catalog/, one file a category.
class ZELK_FeatureLabCatalog {
public:
    static ZELK_FeatureLabEntries Build();  // new ones, in the order in which they are shown, captured and reset
};
