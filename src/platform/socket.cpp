#include "platform/socket.h"

#include "platform/clock.h"
#include "platform/error.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <memory>
#include <netdb.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

namespace platform {
namespace {

// Returns 1 when the socket is ready, or a Result.
std::ptrdiff_t waitFor(int descriptor, short event, std::int64_t deadline) {
    for (;;) {
        pollfd state{descriptor, event, 0};
        const std::int64_t left = std::clamp<std::int64_t>(deadline - milliseconds(), 0, INT_MAX);
        const int count = poll(&state, 1, static_cast<int>(left));
        if (count > 0) return 1;
        if (count < 0 && errno != EINTR) {
            succeeded(count);
            return Socket::failed;
        }
        if (count == 0 && left < INT_MAX) {
            setLastError(ETIMEDOUT);
            return Socket::timedOut;
        }
    }
}

template<typename Step> std::ptrdiff_t transfer(int descriptor, short event, std::int64_t limit, Step step) {
    const std::int64_t deadline = milliseconds() + limit;
    for (;;) {
        const ssize_t count = step();
        if (count >= 0) return count;
        if (errno == EINTR) continue;
        if (errno != EAGAIN) {
            succeeded(count);
            return Socket::failed;
        }
        const std::ptrdiff_t ready = waitFor(descriptor, event, deadline);
        if (ready < 0) return ready;
    }
}

} // namespace

bool findHost(const std::string& host, HostAddress& address) {
    addrinfo wanted{};
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_STREAM;
    wanted.ai_flags = AI_NUMERICHOST;
    addrinfo* found = nullptr;
    int failure = getaddrinfo(host.c_str(), nullptr, &wanted, &found);
    const bool isNumber = failure == 0;
    if (!isNumber) {
        wanted.ai_flags = AI_CANONNAME;
        failure = getaddrinfo(host.c_str(), nullptr, &wanted, &found);
    }
    if (failure != 0) {
        setLastError(failure == EAI_SYSTEM ? errno : EHOSTUNREACH);
        return false;
    }
    const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> first(found, freeaddrinfo);
    address.number = reinterpret_cast<const sockaddr_in*>(first->ai_addr)->sin_addr.s_addr;
    address.name = isNumber || !first->ai_canonname ? "" : first->ai_canonname;
    return true;
}

bool Socket::create() {
    close();
    descriptor = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, IPPROTO_TCP);
    return succeeded(descriptor);
}

bool Socket::connect(std::uint32_t address, std::uint16_t port, std::int64_t limitInMilliseconds) {
    sockaddr_in target{};
    target.sin_family = AF_INET;
    target.sin_port = htons(port);
    target.sin_addr.s_addr = address;
    if (::connect(descriptor, reinterpret_cast<const sockaddr*>(&target), sizeof target) == 0) return true;
    // An interrupted attempt goes on by itself, too.
    if (errno != EINPROGRESS && errno != EINTR && errno != EALREADY) return succeeded(-1);
    if (waitFor(descriptor, POLLOUT, milliseconds() + limitInMilliseconds) < 0) return false;
    int outcome = 0;
    socklen_t size = sizeof outcome;
    if (!succeeded(getsockopt(descriptor, SOL_SOCKET, SO_ERROR, &outcome, &size))) return false;
    if (outcome != 0) setLastError(outcome);
    return outcome == 0;
}

std::ptrdiff_t Socket::send(const void* data, std::size_t size, std::int64_t limitInMilliseconds) {
    return transfer(descriptor, POLLOUT, limitInMilliseconds,
                    [&] { return ::send(descriptor, data, size, MSG_NOSIGNAL); });
}

std::ptrdiff_t Socket::receive(void* data, std::size_t size, std::int64_t limitInMilliseconds) {
    return transfer(descriptor, POLLIN, limitInMilliseconds,
                    [&] { return ::recv(descriptor, data, size, 0); });
}

void Socket::close() {
    if (descriptor >= 0) ::close(descriptor);
    descriptor = -1;
}

} // namespace platform
