#pragma once

enum class ZELK_AudioCategory { Engine, Tires, Impacts, Other, Exhaust, Turbo, ExhaustFire };
