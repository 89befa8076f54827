#include "core/tests/print.h"
#include "io/console_stream.h"
#include "platform/tests/test_folder.h"

#include <cstdio>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <string>
#include <unistd.h>

namespace {

/// The process's standard input or output is a file as long as this lives.
class Redirection {
public:
    Redirection(int descriptor, const std::string& path) : descriptor_(descriptor), before_(dup(descriptor)) {
        std::fflush(stdout);
        const int file = open(path.c_str(), O_RDWR | O_CREAT, 0600);
        dup2(file, descriptor);
        close(file);
    }
    ~Redirection() {
        std::fflush(stdout);
        std::clearerr(stdin);
        dup2(before_, descriptor_);
        close(before_);
    }

private:
    int descriptor_, before_;
};

} // namespace

TEST(Console, PassesBytesAndLines) {
    const TestFolder folder;
    writeTestFile(folder / "in", "\xC3\xA9one\r\n\nlonger\nend");
    std::string lines;
    uint8_t bytes[8] = {};
    int read = 0, atEnd = 0;
    {
        const Redirection input(0, folder / "in"), output(1, folder / "out");
        TwConsoleStream console;
        console.WriteString(u"Ñandú ");
        console.WriteLine("x");
        read = console.Read(bytes, 2);
        char line[6];
        while (console.ReadLine(line, sizeof line) == TwStream::Line) lines += std::string(line) + "|";
        atEnd = console.Read(bytes + 2, 1);
    }
    EXPECT_EQ(readTestFile(folder / "out"), "Ñandú x\n");
    EXPECT_EQ(read, 2);
    EXPECT_STREQ(reinterpret_cast<const char*>(bytes), "\xC3\xA9");
    EXPECT_EQ(lines, "one||longe|r|end|") << "a line that is too long comes in pieces";
    EXPECT_EQ(atEnd, 0);
}
