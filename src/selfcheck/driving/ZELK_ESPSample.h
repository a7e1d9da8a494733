#pragma once

// What the ESP bench sees of the car in one physics step. Angles and rates are positive to the right.
struct ZELK_ESPSample {
    float time = 0;                                             // s
    float speed = 0;                                            // km/h
    float yawActualDegS = 0, yawRefDegS = 0, yawErrorDegS = 0;  // deg/s
    float sideslipDeg = 0;                                      // degrees, of the body, as the bench measures it
    float sideslipRateDegS = 0;                                 // deg/s, as ESP measures it
    float maxBrakeNm = 0;                                       // N m, of the wheel that is braked hardest
    int activeWheelIndex = -1;                                  // the wheel slot that ESP brakes, -1: none
    bool espEngaged = false, espIndicator = false, isOversteer = false, absEngaged = false, tcsEngaged = false;
    float steerAngle = 0;                                                                  // degrees
    float throttleInput = 0, brakeInput = 0;                                               // 0..1
    float driftAngle = 0;                                                                  // degrees
    float frontLeftMotor = 0, frontRightMotor = 0, rearLeftMotor = 0, rearRightMotor = 0;  // N m
};
