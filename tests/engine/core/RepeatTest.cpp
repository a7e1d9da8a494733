// What keeps the machine out of a simulated run, and what a real run does instead.
#include <gtest/gtest.h>

#include <atomic>
#include <memory_resource>
#include <numeric>
#include <thread>

#include "engine/core/Allocations.h"
#include "engine/core/Application.h"
#include "engine/core/Date.h"
#include "engine/core/Random.h"
#include "engine/core/Stopwatch.h"
#include "engine/core/Tasks.h"
#include "engine/core/Time.h"

using namespace engine;
using namespace std::chrono_literals;

TEST(SimulatedRun, RepeatsRandomNumbersDatesAndTasks) {
    // Each call builds its own Application, so equal results mean that random numbers, clock and
    // tasks all begin afresh with it.
    const auto run = [] {
        Application application{{.simulatedClock = true}};
        std::string trace;
        for (int frame = 0; frame < 150; ++frame) {
            const Stopwatch watch;
            auto task = Tasks::Start([] { return Random::Index(1000); });
            // The task is finished as soon as Start returns, so its random draw has a fixed place
            // in the sequence.
            EXPECT_TRUE(Tasks::Ready(task));
            // Simulated time moves with the frames only, so nothing passes between two lines of
            // code.
            EXPECT_EQ(watch.Milliseconds(), 0);
            trace += std::to_string(task.get()) + " " + std::to_string(Random::Between(5, -5)) + " ";
            application.RunFrame();
        }
        // A fixed number instead of the machine's own, so that work is not split differently
        // elsewhere.
        EXPECT_EQ(Tasks::ProcessorCount(), 4);
        return trace + Date::Local("%Y-%m-%d_%H-%M-%S");
    };
    const std::string first = run();
    EXPECT_EQ(run(), first);
    // The date fills the last 19 characters; 150 frames have moved the clock on by two full
    // seconds.
    EXPECT_EQ(first.substr(first.size() - 19), "2025-01-01_00-00-02");
}

TEST(Random, StaysInRangeAndNeverRepeatsAnId) {
    Random::Seed(1);
    int seen[3]{};
    for (int i = 0; i < 3000; ++i) {
        ++seen[Random::Index(3)];
        // The bounds may come in either order.
        const float value = Random::Between(2, -1);
        ASSERT_TRUE(value >= -1 && value <= 2);
    }
    // 3000 draws over three values give about 1000 each. The standard deviation is about 26, so
    // 150 leaves ample room.
    for (const int count : seen) EXPECT_NEAR(count, 1000, 150);

    const std::string id = Random::NewId();
    EXPECT_EQ(id.size(), 32u);
    EXPECT_EQ(id.find_first_not_of("0123456789abcdef"), std::string::npos);
    Random::Seed(1);
    EXPECT_NE(Random::NewId(), id);
}

TEST(Tasks, OfAGateNeverExceedItsLimit) {
    Application application{{}};
    std::atomic<int> working = 0, most = 0;
    std::vector<std::future<void>> tasks;
    {
        // The gate goes out of scope while tasks may still be waiting for their turn.
        TaskGate gate(2);
        for (int i = 0; i < 20; ++i)
            tasks.push_back(Tasks::Start(gate, {}, [&] {
                const int now = ++working;
                // Raises most to now. A failed exchange loads the current maximum into old, so the
                // loop ends once this or another task has stored a value at least as high.
                for (int old = most; now > old && !most.compare_exchange_weak(old, now);) {
                }
                // Keeps each task busy long enough for others to overlap with it.
                std::this_thread::sleep_for(1ms);
                --working;
            }));
    }
    Tasks::WaitForAll();  // also when their gate is gone
    for (const auto& task : tasks) EXPECT_TRUE(Tasks::Ready(task));
    EXPECT_LE(most, 2);
}

TEST(Tasks, StoppedBeforeTheirTurnNeverRun) {
    Application application{{}};
    TaskGate gate(1);
    std::stop_source stop;
    std::promise<void> release;
    // Occupies the gate's single place until release is set, which keeps the second task waiting.
    auto first = Tasks::Start(gate, {}, [&] { release.get_future().wait(); });
    bool ran = false;
    auto second = Tasks::Start(gate, stop.get_token(), [&] { ran = true; });
    EXPECT_FALSE(Tasks::Ready(second));
    // Must come before the release, or the second task could begin first.
    stop.request_stop();
    release.set_value();
    // A task that never ran leaves no result, so its future reports a broken promise.
    EXPECT_THROW(second.get(), std::future_error);
    EXPECT_FALSE(ran);

    EXPECT_THROW(Tasks::Start([]() -> int { throw std::runtime_error("broken"); }).get(), std::runtime_error);
}

TEST(Tasks, ForEachVisitsAllOnceWithoutAllocating) {
    std::vector<int> visits(1003);
    const auto visitAll = [&] {
        // 1003 is no multiple of 10, so the ranges cannot all be ten long. The increments are not
        // synchronized and rely on ranges that do not overlap.
        Tasks::ForEach(1003, 10, [&](int first, int last) {
            for (int i = first; i < last; ++i) ++visits[i];
        });
    };
    for (int i = 0; i < 100; ++i) visitAll();
    const std::int64_t before = Allocations::ThisThread();
    visitAll();
    EXPECT_EQ(Allocations::ThisThread(), before);
    // 100 warming calls and the measured one.
    EXPECT_EQ(visits, std::vector<int>(1003, 101));

    // With nothing to visit the function is not called at all.
    Tasks::ForEach(0, 10, [](int, int) { FAIL(); });
    EXPECT_THROW(Tasks::ForEach(5, 1, [](int, int) { throw std::runtime_error("broken"); }), std::runtime_error);
}

TEST(Allocations, CountTheMainThreadsLastFrame) {
    Application application{{.simulatedClock = true}};
    application.RunFrame();
    application.RunFrame();

    const std::int64_t quiet = Allocations::LastFrame(), inUse = Allocations::InUse();
    std::vector<std::unique_ptr<double>> objects;
    objects.reserve(2000);
    for (int i = 0; i < 2000; ++i) objects.push_back(std::make_unique<double>());
    // 2000 doubles of 8 bytes and as many reserved pointers of 8 bytes make 32000.
    EXPECT_GE(Allocations::InUse() - inUse, 32000);
    application.RunFrame();
    EXPECT_GE(Allocations::LastFrame(), 32000);

    // A million bytes on another thread, joined before the frame ends; they must not show up in
    // the main thread's count.
    std::thread([] { std::vector<char>(1'000'000); }).join();
    application.RunFrame();
    EXPECT_LE(Allocations::LastFrame(), quiet + 1000);
}

TEST(Allocations, CountWhatTheCppLibraryAsksForUs) {
    const std::int64_t before = Allocations::ThisThread();
    std::pmr::monotonic_buffer_resource pool;
    // The vector gets its memory from the pool, which asks the standard library's default resource
    // for it. Such requests must be counted as well.
    std::pmr::vector<char> objects(1000, &pool);
    EXPECT_GE(Allocations::ThisThread() - before, 1000);
}
