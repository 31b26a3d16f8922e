// What a window shows once it is there. Nobody waits for it.
#pragma once

#include "platform/system/cancel.h"
#include "platform/system/threads.h"
#include "ui/toolkit/window.h"

#include <atomic>
#include <functional>
#include <memory>
#include <utility>

// A member of a dialog or control, with which it ends:
//
//     LateResult<Picture> preview_{*this};
template<class T>
class LateResult {
public:
    explicit LateResult(const CVX_Window& owner) : owner_(owner) {}
    ~LateResult() { Cancel(); }
    LateResult(const LateResult&) = delete;
    LateResult& operator=(const LateResult&) = delete;

    // Computes it on a thread of its own, then shows it on the window's. The newest counts: the one before is cancelled
    // (platform/system/cancel.h). `compute` must own all that it uses, for it may outlive the window.
    void Start(std::function<T()> compute, std::function<void(T)> show)
    {
        Cancel();
        const auto is_wanted = is_wanted_ = std::make_shared<std::atomic<bool>>(true);
        const auto finish = [this, is_wanted, show](T& result) {
            if (!*is_wanted)
                return;
            is_wanted_ = nullptr;
            show(std::move(result));
        };
        Thread thread;
        const bool has_started = thread.Start([is_wanted, compute, finish, window = CVX_Window(owner_)] {
            const CancelScope scope([&] { return !*is_wanted; });
            const auto result = std::make_shared<T>(compute());
            window.Later([finish, result] { finish(*result); });
        });
        thread.Detach();
        if (has_started)
            return;
        T result = compute();
        finish(result);
    }
    bool IsRunning() const { return is_wanted_ != nullptr; }
    void Cancel()
    {
        if (is_wanted_)
            *is_wanted_ = false;
        is_wanted_ = nullptr;
    }

private:
    const CVX_Window& owner_;
    std::shared_ptr<std::atomic<bool>> is_wanted_; // by its owner; none without one
};
