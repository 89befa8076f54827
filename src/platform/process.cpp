#include "platform/process.h"

#include "platform/error.h"

#include <cerrno>
#include <csignal>
#include <memory>
#include <sched.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

// clone() under its other name: the thread sanitizer takes clone() for a fork and stops watching this thread.
extern "C" int __clone(int (*run)(void*), void* stack, int flags, void* argument, ...);

namespace platform {
namespace {

struct Start {
    const std::string& path;
    const std::vector<std::string>& arguments;
    const std::string& folder;
    const bool mustSucceed = false; // an early end with an error counts as a failure to start
    sigset_t signals{};             // those the program starts with blocked
    pid_t process = 0;
    int failure = 0;
};

void spawn(Start& start) {
    std::vector<char*> arguments{const_cast<char*>(start.path.c_str())};
    for (const std::string& argument : start.arguments)
        arguments.push_back(const_cast<char*>(argument.c_str()));
    arguments.push_back(nullptr);

    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    if (!start.folder.empty()) posix_spawn_file_actions_addchdir_np(&actions, start.folder.c_str());
    // The host's sound card and connections are none of its business, and it may live longer than the host.
    posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1);
    // What this process ignores (a broken pipe, often) the program must not ignore unasked.
    posix_spawnattr_t settings;
    posix_spawnattr_init(&settings);
    posix_spawnattr_setflags(&settings, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);
    sigset_t all;
    sigfillset(&all);
    posix_spawnattr_setsigdefault(&settings, &all);
    posix_spawnattr_setsigmask(&settings, &start.signals);
    start.failure =
        posix_spawnp(&start.process, start.path.c_str(), &actions, &settings, arguments.data(), environ);
    posix_spawnattr_destroy(&settings);
    posix_spawn_file_actions_destroy(&actions);
}

// 0 where the host collects all processes itself: then nobody else learns how they ended.
int waitForEnd(pid_t process) {
    int status = 0;
    while (waitpid(process, &status, __WALL) < 0 && errno == EINTR) {
    }
    return status;
}

// Needs SIGCHLD blocked, and no other child. Meanwhile the user's window stands still, so it is not for long.
void watchBeginning(Start& start) {
    sigset_t ends;
    sigemptyset(&ends);
    sigaddset(&ends, SIGCHLD);
    constexpr timespec longest{0, 500'000'000};
    int status = 0;
    if (sigtimedwait(&ends, nullptr, &longest) < 0 || waitpid(start.process, &status, WNOHANG) <= 0) return;
    if (status != 0) start.failure = ENOTSUP;
}

bool startAside(const std::string& path, const std::vector<std::string>& arguments, const std::string& folder,
                bool mustSucceed) {
    // Nobody here will ask how the program ended, and a host that lives for days must not collect dead
    // processes. So a short-lived process starts it; after that one's end the system itself looks after the
    // program. It shares our memory, which copying would make the audio thread feel, and this thread stands
    // still until it is gone.
    Start start{path, arguments, folder, mustSucceed};
    constexpr std::size_t stackSize = 1 << 17;
    const auto stack = std::make_unique<char[]>(stackSize);
    sigset_t all;
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, &start.signals);
    const pid_t helper = __clone(
        [](void* argument) {
            Start& start = *static_cast<Start*>(argument);
            if (start.mustSucceed) signal(SIGCHLD, SIG_DFL); // only here; ignored, it would hide the end
            spawn(start);
            if (start.mustSucceed && start.failure == 0) watchBeginning(start);
            return 0;
        },
        stack.get() + stackSize, CLONE_VM | CLONE_VFORK, &start);
    const int failure = errno;
    if (helper >= 0) waitForEnd(helper);
    pthread_sigmask(SIG_SETMASK, &start.signals, nullptr);

    if (helper < 0) start.failure = failure;
    if (start.failure != 0) setLastError(start.failure);
    return start.failure == 0;
}

} // namespace

bool startProgram(const std::string& path, const std::vector<std::string>& arguments,
                  const std::string& folder) {
    return startAside(path, arguments, folder, false);
}

bool runProgram(const std::string& path, const std::vector<std::string>& arguments, const std::string& folder,
                int& exitCode) {
    Start start{path, arguments, folder};
    pthread_sigmask(SIG_SETMASK, nullptr, &start.signals);
    spawn(start);
    if (start.failure != 0) {
        setLastError(start.failure);
        return false;
    }
    const int status = waitForEnd(start.process);
    exitCode = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
    return true;
}

bool openWithDesktop(const std::string& target, const std::string& folder) {
    if (target.starts_with("-")) { // the opener would take it for one of its options
        setLastError(EINVAL);
        return false;
    }
    // Where there is no program for such a target, it ends with an error soon.
    return startAside("xdg-open", {target}, folder, true);
}

} // namespace platform
