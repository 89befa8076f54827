#pragma once

#include "core/string.h"
#include "platform/tests/local_server.h"

#include <algorithm>
#include <chrono>
#include <mutex>
#include <string>
#include <vector>

/// A web server on this machine that gives prepared answers, one for each connection. The last one is
/// repeated.
class HTTPServer {
public:
    struct Answer {
        std::string text;
        enum Then { Close, Silence, Repeat, Reset } then = Close; ///< when the text has been sent
        int pause = 0;                                            ///< milliseconds before each byte
    };

    explicit HTTPServer(std::vector<Answer> answers)
        : answers_(std::move(answers)), server_([this](int socket) { Serve(socket); }) {}
    ~HTTPServer() { ending_ = true; }

    static std::string Reply(const std::string& body, const std::string& status = "200 OK") {
        return "HTTP/1.0 " + status + "\r\nContent-Type: text/plain\r\n\r\n" + body;
    }
    uint16_t Port() const { return server_.port; }
    TwString Address(const TwString& path = "/s.php") const {
        return "127.0.0.1:" + TwString::FromInt32(Port()) + path;
    }
    std::vector<std::string> Requests() {
        const std::lock_guard guard(lock_);
        return requests_;
    }
    /// Called before each answer, on the server's thread.
    std::function<void(const std::string& request)> onRequest;

private:
    static bool IsComplete(const std::string& request) {
        const size_t end = request.find("\n\n");
        if (end == std::string::npos) return false;
        const std::string key = "Content-Length: ";
        const size_t length = request.find(key);
        return length == std::string::npos ||
               request.size() - end - 2 >= std::stoul(request.substr(length + key.size()));
    }

    void Serve(int socket) {
        std::string request;
        char piece[4096];
        while (!IsComplete(request)) {
            const ssize_t count = recv(socket, piece, sizeof piece, 0);
            if (count <= 0) return;
            request.append(piece, count);
        }
        size_t number;
        {
            const std::lock_guard guard(lock_);
            number = std::min(requests_.size(), answers_.size() - 1);
            requests_.push_back(request);
        }
        if (onRequest) onRequest(request);

        const Answer& answer = answers_[number];
        do {
            const size_t step = answer.pause > 0 ? 1 : std::max<size_t>(answer.text.size(), 1);
            for (size_t i = 0; i < answer.text.size(); i += step) {
                std::this_thread::sleep_for(std::chrono::milliseconds(answer.pause));
                if (ending_ || send(socket, answer.text.data() + i, step, MSG_NOSIGNAL) <= 0) return;
            }
        } while (answer.then == Answer::Repeat);
        if (answer.then == Answer::Silence) recv(socket, piece, sizeof piece, 0); // until the client goes
        if (answer.then == Answer::Reset) {
            const linger hard{1, 0};
            setsockopt(socket, SOL_SOCKET, SO_LINGER, &hard, sizeof hard);
        }
    }

    const std::vector<Answer> answers_;
    std::mutex lock_;
    std::vector<std::string> requests_;
    std::atomic<bool> ending_ = false;
    LocalServer server_; // last: its thread uses the rest
};
