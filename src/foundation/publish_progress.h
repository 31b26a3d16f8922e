// How long work on a worker tells what it is at, and learns that the user has cancelled it.
#pragma once

#include "platform/system/resource_ids.h"

#include <atomic>
#include <string_view>

// By itself it shows nothing. For any thread.
class CVX_VornPublishProgress {
public:
    virtual ~CVX_VornPublishProgress() = default;

    virtual void SetTextById(TextId /*string_id*/) {}
    virtual void SetText(std::wstring_view) {}
    virtual void SetRange(int /*low*/, int /*high*/) {}
    virtual int GetPosition() const { return 0; }
    virtual void SetPosition(int) {}
    void Advance(int step) { SetPosition(GetPosition() + step); }

    virtual void EnableCancel(bool allowed) { cancel_allowed = allowed; }

    std::atomic<bool> cancelled = false, cancel_allowed = false;
};
