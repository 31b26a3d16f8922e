// How long work on a worker thread reports to a window, and learns that the user cancelled or paused it.
#pragma once

#include "platform/system/resource_ids.h"

#include <atomic>
#include <cstdint>
#include <string_view>

// The worker calls the operations and reads the flags; a window overrides what it shows.
class CVX_VornProgress {
public:
    virtual ~CVX_VornProgress() = default;

    virtual void Reset()
    {
        cancelled = paused = pause_pending = finished = false;
        SetPosition(0);
        SetText({});
        cancel_enabled = pause_enabled = false;
    }

    // What is shown
    virtual void SetTextById(TextId /*text_id*/) {}
    virtual void SetText(std::wstring_view) {}
    virtual void SetRange(int32_t /*low*/, int32_t /*high*/) {}
    virtual int32_t GetPosition() const { return 0; }
    virtual void SetPosition(int32_t) {}
    virtual void StepPosition(int32_t /*delta*/) {} // drivers call it for every command: it must be cheap

    // What the user may do
    virtual void EnableCancel(bool on) { cancel_enabled = on; }
    virtual void EnablePause(bool on) { pause_enabled = on; }
    virtual void AcknowledgePause() {} // with `pause_pending` set: the window clears it and offers its button again

    // The end
    virtual void MarkFinished() // no more pausing
    {
        never_pauses = true;
        pause_enabled = false;
    }
    virtual void Close() {} // ends the window

    std::atomic<bool> cancelled = false, paused = false;
    std::atomic<bool> pause_pending = false; // the worker has paused or gone on
    std::atomic<bool> finished = false;      // the work has returned
    std::atomic<bool> never_pauses = false;  // after MarkFinished
    std::atomic<bool> cancel_enabled = false, pause_enabled = false;
};
