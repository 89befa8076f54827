#pragma once

#include "core/exception.h"
#include "platform/not_copied.h"

#include <algorithm>
#include <coroutine>
#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

// Work that has to ask the user in the middle, without keeping the host waiting.
//
//     TwTask<> Window::DeletePreset() {
//         const bool isSure = co_await AskQuestion(*this, Translate("Are you sure?"));
//         if (isSure) presets.Delete();
//     }
//     tasks_.Start(DeletePreset()); // `tasks_` is a member of the window
//
// Such a function goes on where it stopped as soon as the answer is there, from the pump. When its `TwTasks`
// go, it never does: what it holds is destroyed where it stands, so clean-up belongs in destructors. Hold no
// lock and no pointer into data of others across a `co_await`.

namespace task_detail {

/// One started task with all that it waits for.
class Run {
public:
    void Resume(std::coroutine_handle<> innermost) {
        if (isAbandoned_) return; // the answer came from another one that was being destroyed
        ++running_;
        innermost.resume();
        if (--running_ > 0 || !(isAbandoned_ || outermost.done())) return;
        const auto end = finished; // which deletes this
        end(*this);
    }
    /// False when it is running right now, maybe further down on this stack. It then ends when it stops.
    bool Abandon() {
        isAbandoned_ = true;
        return running_ == 0;
    }
    bool IsAbandoned() const { return isAbandoned_; }

    std::coroutine_handle<> outermost;
    std::function<void(Run&)> finished;

private:
    int running_ = 0;
    bool isAbandoned_ = false;
};

struct PromiseBase {
    struct Final {
        bool await_ready() noexcept { return false; }
        template<class P> std::coroutine_handle<> await_suspend(std::coroutine_handle<P> ended) noexcept {
            const std::coroutine_handle<> caller = ended.promise().caller;
            return caller ? caller : std::noop_coroutine();
        }
        void await_resume() noexcept {}
    };
    std::suspend_always initial_suspend() noexcept { return {}; }
    Final final_suspend() noexcept { return {}; }
    void unhandled_exception() noexcept { error = std::current_exception(); }

    Run* run = nullptr;
    std::coroutine_handle<> caller;
    std::exception_ptr error;
};

template<class T> struct Promise : PromiseBase {
    void return_value(T result) { value = std::move(result); }
    T Take() { return std::move(*value); }
    std::optional<T> value;
};
template<> struct Promise<void> : PromiseBase {
    void return_void() noexcept {}
    void Take() noexcept {}
};

} // namespace task_detail

/// A function that can stop in the middle. It begins when another one awaits it, or with `TwTasks::Start`.
template<class T = void> class [[nodiscard]] TwTask {
public:
    struct promise_type : task_detail::Promise<T> {
        TwTask get_return_object() {
            return TwTask(std::coroutine_handle<promise_type>::from_promise(*this));
        }
    };

    TwTask(TwTask&& source) noexcept : handle_(std::exchange(source.handle_, {})) {}
    TwTask& operator=(TwTask source) noexcept {
        std::swap(handle_, source.handle_);
        return *this;
    }
    ~TwTask() {
        if (handle_) handle_.destroy();
    }

    bool await_ready() const noexcept { return false; }
    template<class P> std::coroutine_handle<> await_suspend(std::coroutine_handle<P> caller) noexcept {
        handle_.promise().caller = caller;
        handle_.promise().run = caller.promise().run;
        return handle_;
    }
    T await_resume() {
        if (handle_.promise().error) std::rethrow_exception(handle_.promise().error);
        return handle_.promise().Take();
    }

private:
    friend class TwTasks;

    explicit TwTask(std::coroutine_handle<promise_type> handle) : handle_(handle) {}

    std::coroutine_handle<promise_type> handle_;
};

/// What somebody tells by calling a function later. `ask` gets that function; it may be called from anywhere
/// on the thread of the task, also when the task has gone, but only the first call counts.
template<class T> class [[nodiscard]] TwAnswer : platform::NotCopied {
public:
    using Then = std::function<void(T)>;

    explicit TwAnswer(std::function<void(Then)> ask) : ask_(std::move(ask)) {}

    bool await_ready() const noexcept { return false; }
    template<class P> bool await_suspend(std::coroutine_handle<P> task) {
        state_ = std::make_shared<State>();
        ask_([weak = std::weak_ptr(state_), task](T value) {
            const std::shared_ptr<State> state = weak.lock();
            if (!state || state->value) return;
            state->value = std::move(value);
            if (state->isWaiting) task.promise().run->Resume(task);
        });
        state_->isWaiting = !state_->value;
        return state_->isWaiting;
    }
    T await_resume() { return std::move(*state_->value); }

private:
    struct State {
        std::optional<T> value;
        bool isWaiting = false;
    };

    const std::function<void(Then)> ask_;
    std::shared_ptr<State> state_; // goes with the task
};

/// The tasks that somebody has started. They end with it, wherever they are.
class TwTasks : platform::NotCopied {
public:
    TwTasks() = default;
    ~TwTasks() {
        for (std::unique_ptr<Started>& each : std::exchange(started_, {}))
            if (!each->run.Abandon()) static_cast<void>(each.release()); // deletes itself when it stops
    }

    /// Runs it up to where it first has to wait. What it throws ends with it.
    void Start(TwTask<> task) {
        auto made = std::make_unique<Started>(std::move(task));
        Started& started = *made;
        started_.push_back(std::move(made));
        started.task.handle_.promise().run = &started.run;
        started.run.outermost = started.task.handle_;
        started.run.finished = [this, &started](task_detail::Run& run) {
            const std::exception_ptr error = started.task.handle_.promise().error;
            const std::unique_ptr<Started> ended(&started);
            if (!run.IsAbandoned()) {
                const auto place = std::ranges::find(started_, &started, &std::unique_ptr<Started>::get);
                static_cast<void>(place->release());
                started_.erase(place);
            }
            if (!error) return;
            try {
                std::rethrow_exception(error);
            } catch (...) {
                SwallowException("TwTasks::Start");
            }
        };
        started.run.Resume(started.run.outermost);
    }
    bool IsEmpty() const { return started_.empty(); }

private:
    struct Started {
        explicit Started(TwTask<> task) : task(std::move(task)) {}
        TwTask<> task;
        task_detail::Run run;
    };

    std::vector<std::unique_ptr<Started>> started_;
};
