/*
 * Records into a buffer of ten rows and checks what is lost when a new frame reuses the oldest row
 * and when the recording is truncated.
 */
#include <gtest/gtest.h>

#include "replay/ZELK_ReplayBuffer.h"

namespace {

ZELK_ReplayBuffer Recorded(int frames) {
    ZELK_ReplayBuffer buffer(10, 2, 4, 1, 3, 0.02f);
    for (int i = 0; i < frames; ++i) buffer.BeginFrame();
    return buffer;
}

}

TEST(ReplayBuffer, ReusesItsOldestRowEmptyAndDropsItsImpacts) {
    ZELK_ReplayBuffer buffer = Recorded(10);
    buffer.Vehicle(0, 1).flags = ZELK_ReplayVehicleFlags::Present;
    buffer.Prop(0, 0).present = true;
    buffer.MarkCut(0);
    for (const int frame : {0, 1}) buffer.AddEvent({.frame = frame});

    EXPECT_EQ(buffer.BeginFrame(), 10);
    EXPECT_FALSE(buffer.Contains(0));
    EXPECT_FALSE(buffer.Vehicle(10, 1).Present() || buffer.Prop(10, 0).present || buffer.IsCut(10));
    ASSERT_EQ(buffer.EventCount(), 1);

    // Three events fit: frame 1 is still held, so adding 7, 8 and 9 pushes it out and 7 becomes
    // the oldest.
    for (const int frame : {7, 8, 9}) buffer.AddEvent({.frame = frame});
    EXPECT_EQ(buffer.EventAt(0).frame, 7);
}

TEST(ReplayBuffer, TruncatingHandsOutTheSameNumbersAgain) {
    ZELK_ReplayBuffer buffer = Recorded(15);
    for (const int frame : {8, 9}) buffer.AddEvent({.frame = frame});
    for (const std::int64_t frame : {std::int64_t{9}, buffer.NextFrame()}) buffer.MarkCut(frame);

    buffer.TruncateAfter(8);
    EXPECT_EQ(buffer.EventCount(), 1);
    EXPECT_EQ(buffer.OldestFrame(), 5);
    for (int frame = 9; frame < 17; ++frame) EXPECT_EQ(buffer.BeginFrame(), frame);
    // The mark on 15 went with the truncated frames, or 15 would be found here. Frame 9, the first
    // one recorded after the truncation, bears a mark.
    EXPECT_EQ(buffer.LastCut(7, 16), 9);

    buffer.TruncateAfter(2);  // older than all that it holds
    EXPECT_EQ(buffer.Count(), 0);
    EXPECT_TRUE(buffer.IsCut(buffer.BeginFrame()));
    EXPECT_EQ(buffer.OldestFrame(), 17);
}
