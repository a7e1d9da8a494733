#pragma once

// What steers on a touchscreen.
enum class ZELK_MobileController { TouchScreen, Gyro, SteeringWheel, Joystick };
