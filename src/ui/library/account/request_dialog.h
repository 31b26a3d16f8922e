// A dialog that stays alive while one request of the account service is on its way.
#pragma once

#include "foundation/publish_progress.h"
#include "platform/system/threads.h"
#include "ui/toolkit/dialog.h"

class RequestDialog : public CVX_Dialog {
public:
    // Returns when the request has ended too: one that is still on its way is cancelled, and its reply dropped.
    int Run(DialogId template_id, CVX_Window owner);

protected:
    using Request = std::function<int32_t(CVX_VornPublishProgress&)>;

    // The request runs on a worker, the handler of its result code here.
    void Send(Request request, std::function<void(int32_t)> on_reply);
    bool IsWaiting() const { return static_cast<bool>(on_reply_); }

private:
    CVX_VornPublishProgress progress_;
    std::function<void(int32_t)> on_reply_;
    Thread worker_;
};
