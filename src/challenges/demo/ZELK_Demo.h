#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "camera/ZELK_Camera.h"
#include "vehicle/base/ZELK_GenericComponent.h"

namespace engine {
class Text;
}
class ZELK_Customizer;

// Swaps the player's vehicle for one of the demo's, in the same place and at the same speed. It can keep one of each, and build
// their soft bodies when the scene starts, so that a swap takes no time.
class ZELK_Demo : public ZELK_GenericComponent {
public:
    struct Pose {
        engine::Vector3 position;
        engine::Quaternion rotation;
    };
    using Action = std::function<void()>;
    using Orbit = std::optional<engine::Vector2>;  // the camera's first heading and pitch, degrees

    int selectedVehicleIndex = 0;  // into the registry; clamped when it is used
    ZELK_Camera::CameraMode cameraMode = ZELK_Camera::CameraMode::TPS;
    bool isNight = false;  // vehicles come with their low beams on

    bool showLoadingIndicator = true;
    std::string loadingIndicatorTextString = "Loading vehicles...", loadingIndicatorSubText = "This may take a moment";
    float loadingIndicatorMinDuration = 0.2f;  // s that it stays after a vehicle is ready
    float loadingIndicatorTimeout = 30;        // s, at least 1

    bool useVehiclePool = true;
    bool preWarmVehiclesOnStart = true;
    float warmUpTimeoutPerVehicle = 10;  // s, at least 1
    bool repairOnReuse = true;
    std::vector<engine::Ref<ZELK_CarController>> pooledVehicles;  // by the registry

    bool IsWarmingUp() const { return warmingUp; }
    float WarmUpProgress() const;  // 0..1

    void SelectVehicle(int index) { selectedVehicleIndex = index; }
    void Spawn() { RequestSpawn(); }
    void RestartScene();
    void Quit();

    // False while another spawn or the warm-up runs. `afterSpawn` follows only when a vehicle came out.
    bool RequestSpawn(std::optional<int> activityVehicleIndex = {}, std::optional<Pose> activityPose = {}, const Action& beforeSpawn = {},
                      Orbit openingOrbit = {}, Action afterSpawn = {});
    bool TrySpawnActivity(const ZELK_CarController* vehicle, const engine::SceneObject* spawnPoint, const Action& beforeSpawn,
                          Orbit openingOrbit, Action afterSpawn = {});  // also false for a template that the registry lacks

    void OnStart() override;
    void OnFrame() override;
    void OnDisable() override;
    void OnDestroy() override;

private:
    struct Request {
        std::optional<int> index;
        std::optional<Pose> pose;
        Orbit orbit;
    };

    bool IsReadyInPool(int index) const;
    void GrowPool(std::size_t size);
    ZELK_CarController* SpawnNow(const Request& request);
    std::optional<int> ResolveIndex(std::optional<int> activityIndex);
    void RetirePlayer();
    void DropOutdatedDouble(const ZELK_Customizer& own);
    ZELK_CarController* BringOut(int index, const Pose& pose);
    engine::Routine SpawnBehindOverlay(Request request, Action afterSpawn);
    engine::Routine WaitForDeformation(engine::Ref<ZELK_CarController> car);

    engine::Routine PreWarm();
    engine::Vector3 WarmUpPosition() const;
    engine::Routine WarmUp(engine::Ref<ZELK_CarController> car);

    void ShowOverlay();
    void BuildOverlay();

    bool warmingUp = false, spawnInProgress = false;
    int warmUpDone = 0, warmUpTotal = 0;
    engine::Ref<engine::SceneObject> loadingOverlay, loadingSpinner;
    engine::Ref<engine::Text> loadingSubLabel;
};
