#pragma once

// A recorded drive.
class ZELK_ReplayClip {};
