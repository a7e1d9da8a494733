/*
 * Tells whether a replay began, or why it did not.
 */
#pragma once

enum class ZELK_ReplayStartResult {
    Started,
    NoDirector,
    Multiplayer,
    BufferTooShort,
    AlreadyActive,
    PhotoModeActive,
    LegacyRecorderBusy,
    Failed
};
