#pragma once

#include "platform/not_copied.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

namespace platform {

// Asks for the address of a host, given by its name or as a number like "127.0.0.1". The network may take
// half a minute to answer; whoever does not want to wait so long deletes the question.
class HostLookup {
public:
    explicit HostLookup(const std::string& host);
    ~HostLookup();
    HostLookup(const HostLookup&) = delete;

    // Returns 0 with an address of the internet, version 4, the first of its four numbers in the lowest byte;
    // or a Socket::Result.
    std::ptrdiff_t wait(std::int64_t limitInMilliseconds, std::uint32_t& address);

private:
    struct Question;
    std::unique_ptr<Question> question_; // none for a number
    std::uint32_t number_ = 0;
};

// A TCP connection to a server. No call waits longer than its time limit, and a partner that disappears is
// an error, not a signal to the process.
class Socket : NotCopied {
public:
    enum Result : std::ptrdiff_t { failed = -1, timedOut = -2 };

    Socket() = default;
    ~Socket() { close(); }

    bool create(); // closes what was open
    bool isOpen() const { return descriptor_ >= 0; }
    // After a time-out, the same call goes on waiting for the same attempt.
    bool connect(std::uint32_t address, std::uint16_t port, std::int64_t limitInMilliseconds);

    // Return the number of bytes moved, at least 1, or a Result. The limit counts from the call on.
    // receive() returns 0 when the partner has closed the connection.
    std::ptrdiff_t send(const void* data, std::size_t size, std::int64_t limitInMilliseconds);
    std::ptrdiff_t receive(void* data, std::size_t size, std::int64_t limitInMilliseconds);
    void close();

private:
    int descriptor_ = -1;
};

} // namespace platform
