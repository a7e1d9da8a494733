#pragma once

class ZELK_ChangableWheels;
class ZELK_GroundMaterials;
class ZELK_SceneManager;
class ZELK_Settings;

// What every class of the system can reach at any time. Data may be edited here: it is the run-time copy.
struct ZELK_Services {
    static ZELK_Settings& ZELKSettings();
    static ZELK_GroundMaterials* ZELKGroundMaterials();  // null: the program has none
    static ZELK_ChangableWheels* ZELKChangableWheels();  // null: the program has none
    static ZELK_SceneManager& ZELKSceneManager();        // made when the scene has none
};
