#pragma once

#include <arpa/inet.h>
#include <atomic>
#include <cstdint>
#include <functional>
#include <netinet/in.h>
#include <stdexcept>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>
#include <utility>

// A TCP server on this machine for tests of clients. For each connection, one after the other, it calls
// `serve` with the connected socket and closes that afterwards.
class LocalServer {
public:
    explicit LocalServer(std::function<void(int socket)> serve) : serve(std::move(serve)) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        if (bind(listener, reinterpret_cast<sockaddr*>(&address), size) != 0 || listen(listener, 8) != 0 ||
            getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size) != 0)
            throw std::runtime_error("no local server");
        port = ntohs(address.sin_port);
        thread = std::thread([this] { run(); });
    }
    ~LocalServer() {
        shutdown(listener, SHUT_RDWR);
        thread.join();
        close(listener);
    }
    LocalServer(const LocalServer&) = delete;
    LocalServer& operator=(const LocalServer&) = delete;

    std::uint16_t port = 0;

private:
    void run() {
        for (int client; (client = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC)) >= 0; close(client))
            serve(client);
    }

    std::function<void(int)> serve;
    const int listener = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    std::thread thread;
};
