// Measuring on a machine that is busy with other things: by the time of the processor, and the best of several means.
#pragma once

#include <benchmark/benchmark.h>
#include <sched.h>

#include <algorithm>
#include <cstdint>
#include <ctime>

#include "engine/core/Allocations.h"
#include "engine/math/Scalar.h"

inline double ProcessorMs() {  // of this thread
    timespec now;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) * 1e3 + static_cast<double>(now.tv_nsec) / 1e6;
}

// Times laps in rounds, and keeps the round with the lowest mean.
class Meter {
public:
    double meanMs = engine::kNoLimit, worstMs = 0;
    std::int64_t allocated = 0;

    void Begin() {
        allocatedBefore = engine::Allocations::ThisThread();
        begin = ProcessorMs();
    }
    void End() {
        const double ms = ProcessorMs() - begin;
        round = {round.laps + 1, round.totalMs + ms, std::max(round.worstMs, ms),
                 round.bytes + engine::Allocations::ThisThread() - allocatedBefore};
    }

    void BeginRound() { round = {}; }
    void EndRound() {
        if (rounds++ == 0) return;
        allocated += round.bytes;
        if (round.totalMs >= meanMs * round.laps) return;
        meanMs = round.totalMs / round.laps;
        worstMs = round.worstMs;
    }

    void Report(benchmark::State& state) const {
        state.SetIterationTime(meanMs / 1000);
        state.counters["bytes allocated"] = static_cast<double>(allocated);
    }

private:
    struct Round {
        int laps = 0;
        double totalMs = 0, worstMs = 0;
        std::int64_t bytes = 0;
    } round;
    int rounds = 0;
    double begin = 0;
    std::int64_t allocatedBefore = 0;
};

inline void Once(benchmark::internal::Benchmark* bench) { bench->Iterations(1)->UseManualTime()->Unit(benchmark::kMicrosecond); }

// Before the pool of workers starts, which then has none.
inline void KeepToOneCore() {
    cpu_set_t cores;
    CPU_ZERO(&cores);
    CPU_SET(sched_getcpu(), &cores);
    sched_setaffinity(0, sizeof cores, &cores);
}
