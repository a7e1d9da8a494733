/*
 * Names the side of the vehicle whose zone health is meant.
 */
#pragma once

enum class ZELK_DamageZone { Front, Rear, Left, Right };
