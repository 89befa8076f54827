#pragma once

#include "core/event.h"

#include "platform/lock.h"
#include "platform/thread.h"

#include <atomic>
#include <cstdint>

/// Base of every thread that the system starts. A subclass does its work in `Run`, which returns soon after
/// `WaitForStop` has given true:
///
///     int Run() override {
///         while (!WaitForStop(20)) Update();
///         return 0;
///     }
///
/// Its destructor must begin with `StopAndWait()`: later, `Run` would work on half an object. The same holds
/// for whatever `Run` uses. The owner starts, waits and destroys; anybody may call `Stop`.
class TwThread : public TwEventTarget {
public:
    enum Priority { Idle, Lowest, Low, Normal, High, Highest, Critical };
    static constexpr const char* PriorityNames[Critical + 1] = {"Idle", "Lowest",  "Low",     "Normal",
                                                                "High", "Highest", "Critical"};
    static constexpr uint32_t NoLimit = 0xFFFFFFFF;
    static constexpr int NoExitCode = -2;

    TwThread() = default;
    ~TwThread() override;

    /// Does nothing while the thread runs; waits for the end of a run that has been told to stop. Throws
    /// "Could not create system thread." when the system has none left.
    void Start();
    /// Also for a thread that starts later. More than normal takes rights that musicians seldom have; without
    /// them it throws "Could not set thread priority.", and the thread runs as before.
    void SetPriority(int index);
    void Stop();
    /// False when the thread still runs after `timeout` milliseconds. Afterwards it can be started again.
    bool WaitForEnd(uint32_t timeout = NoLimit);
    void StopAndWait() {
        Stop();
        WaitForEnd();
    }
    /// What `Run` returned, until `WaitForEnd` or the next start.
    int ExitCode() const { return exitCode_; }

    static void Sleep(uint32_t milliseconds) { platform::sleepFor(milliseconds); }

    /// When set, the end of each run is posted to it as `finished`. Both settings belong before the start.
    TwEventProcessor* eventProcessor = nullptr;
    TwEvent<TwOnThreadNotifyParams> finished;
    /// The object, made with `new`, deletes itself after its run. Nobody may use it from the start on, and it
    /// runs with normal priority.
    bool deleteWhenFinished = false;

protected:
    virtual int Run() { return 0; }
    /// Called on the thread after `Run`.
    virtual void OnFinished() {}

    /// True as soon as the thread shall stop, false when the time has passed.
    bool WaitForStop(uint32_t timeout);

private:
    void ThreadProc();
    void MarkEnded();
    void ApplyPriority();

    platform::Thread thread_;
    platform::Lock lock_;
    platform::Condition changed_;
    bool stopRequested_ = false, ended_ = false;
    std::atomic<int> exitCode_ = NoExitCode;
    int priority_ = Normal;
};
