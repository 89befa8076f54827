#include "platform/thread.h"

#include "platform/error.h"
#include "platform/lock.h"

#include <cerrno>
#include <csignal>
#include <ctime>
#include <sched.h>
#include <sys/resource.h>
#include <unistd.h>
#include <utility>
#include <vector>

namespace platform {
namespace {

// Threads whose objects are gone.
class Leftovers {
public:
    ~Leftovers() { joinAll(); }
    void add(pthread_t thread) {
        joinAll();
        LockGuard guard(lock);
        threads.push_back(thread);
    }
    void joinAll() {
        std::vector<pthread_t> ended;
        {
            LockGuard guard(lock);
            ended.swap(threads);
        }
        for (pthread_t thread : ended) pthread_join(thread, nullptr);
    }

private:
    Lock lock;
    std::vector<pthread_t> threads;
} leftovers;

} // namespace

bool Thread::start(std::function<void()> newWork) {
    work = std::move(newWork);
    exists = true;

    // The host's signal handlers run on the host's threads, and a thread started from an audio thread
    // does not inherit its real-time priority.
    pthread_attr_t settings;
    pthread_attr_init(&settings);
    pthread_attr_setinheritsched(&settings, PTHREAD_EXPLICIT_SCHED);
    pthread_attr_setschedpolicy(&settings, SCHED_OTHER);
    const sched_param normal{};
    pthread_attr_setschedparam(&settings, &normal);
    sigset_t all, before;
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, &before);
    const int failure = pthread_create(&handle, &settings, run, this);
    pthread_sigmask(SIG_SETMASK, &before, nullptr);
    pthread_attr_destroy(&settings);

    // The work may have destroyed this object by now.
    if (failure == 0) return true;
    setLastError(failure);
    exists = false;
    return false;
}

void* Thread::run(void* thread) {
    Thread& self = *static_cast<Thread*>(thread);
    if (getpriority(PRIO_PROCESS, 0) < 0) setpriority(PRIO_PROCESS, 0, 0);
    const std::function<void()> work = std::move(self.work);
    self.id = gettid();
    self.id.notify_one();
    work();
    return nullptr;
}

void Thread::join() {
    if (!exists) return;
    pthread_join(handle, nullptr);
    exists = false;
    id = 0;
}

void Thread::joinLater() {
    leftovers.add(pthread_self());
    exists = false;
}

bool Thread::setNiceness(int value) {
    if (!exists) return false;
    id.wait(0);
    // One whose work is done already has no use for it.
    return setpriority(PRIO_PROCESS, static_cast<id_t>(id.load()), value) == 0 || errno == ESRCH ||
           succeeded(-1);
}

void sleepFor(std::int64_t milliseconds) {
    timespec left{milliseconds / 1000, milliseconds % 1000 * 1'000'000};
    while (clock_nanosleep(CLOCK_MONOTONIC, 0, &left, &left) == EINTR) {
    }
}

void yield() { sched_yield(); }

} // namespace platform
