#include "platform/process.h"

#include "platform/clock.h"
#include "platform/error.h"
#include "platform/library.h"
#include "platform/tests/test_folder.h"
#include "platform/thread.h"

#include <cerrno>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace platform;

namespace {

class Process : public testing::Test {
protected:
    // A program that writes where it runs and each of its arguments, then ends with 7.
    std::string makeProgram(const std::string& name) {
        const std::string path = folder / name;
        writeTestFile(path, "#!/bin/sh\n(pwd; printf '<%s>' \"$@\") > '" + (folder / "out.new") + "'\nmv '" +
                                (folder / "out.new") + "' '" + (folder / "out") + "'\nexit 7\n");
        chmod(path.c_str(), 0700);
        return path;
    }
    std::string output() {
        for (std::int64_t end = milliseconds() + 10'000; milliseconds() < end; sleepFor(5))
            if (std::filesystem::exists(folder / "out")) break;
        return readTestFile(folder / "out");
    }
    TestFolder folder;
};

TEST_F(Process, passesArgumentsUnchangedAndReturnsTheExitCode) {
    int exitCode = 0;
    const std::string before = std::filesystem::current_path();
    ASSERT_TRUE(runProgram(makeProgram("program"), {"a b", "$(date)", "", "'\"ä"}, "/usr", exitCode));
    EXPECT_EQ(exitCode, 7);
    EXPECT_EQ(output(), "/usr\n<a b><$(date)><><'\"ä>");
    EXPECT_EQ(std::filesystem::current_path(), before);
}

// A browser that is still open must not keep the host's sound card or port busy.
TEST_F(Process, doesNotPassOpenFilesOn) {
    const int file = fcntl(STDERR_FILENO, F_DUPFD, 100);
    const std::string test = "[ ! -e /proc/$$/fd/" + std::to_string(file) + " ] && [ -e /proc/$$/fd/2 ]";
    int exitCode = -1;
    EXPECT_TRUE(runProgram("sh", {"-c", test}, "", exitCode));
    EXPECT_EQ(exitCode, 0);
    close(file);
}

TEST_F(Process, leavesNoDeadProcessBehind) {
    ASSERT_TRUE(startProgram(makeProgram("program"), {"x"}, folder.path));
    EXPECT_EQ(waitpid(-1, nullptr, __WALL | WNOHANG), -1);
    EXPECT_EQ(errno, ECHILD);
    EXPECT_EQ(output(), folder.path + "\n<x>");
}

TEST_F(Process, saysWhyNothingStarted) {
    int exitCode = 0;
    for (const std::string& missing : {folder / "missing", std::string("no-such-program")}) {
        EXPECT_FALSE(startProgram(missing, {}, ""));
        EXPECT_EQ(lastErrorText(), "No such file or directory");
        EXPECT_FALSE(runProgram(missing, {}, "", exitCode));
    }
}

TEST_F(Process, desktopOpenerGetsTheAddressOnly) {
    makeProgram("xdg-open");
    const std::string before = getenv("PATH");
    setenv("PATH", (folder.path + ":" + before).c_str(), 1);
    EXPECT_FALSE(openWithDesktop("--help", ""));
    EXPECT_TRUE(openWithDesktop("http://host/?a=1&b=$(date)", "/usr"));
    setenv("PATH", before.c_str(), 1);
    EXPECT_EQ(output(), "/usr\n<http://host/?a=1&b=$(date)>");
}

TEST(DynamicLibrary, findsWhatItExports) {
    DynamicLibrary library;
    std::string error;
    EXPECT_FALSE(library.open("/missing.so", error));
    EXPECT_NE(error.find("/missing.so"), std::string::npos);
    ASSERT_TRUE(library.open("libz.so.1", error)) << error;
    EXPECT_NE(library.find("inflate"), nullptr);
    EXPECT_EQ(library.find("noSuchFunction"), nullptr);
}

TEST(ModulePath, isThisProgram) {
    EXPECT_EQ(modulePath(), std::filesystem::read_symlink("/proc/self/exe").string());
}

} // namespace
