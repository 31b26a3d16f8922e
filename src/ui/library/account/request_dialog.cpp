/*
 * Runs a modal dialog together with a worker thread for its requests. Send starts a request there
 * and brings the result code back to the window's thread, and Run waits for the worker before it
 * returns.
 */
#include "ui/library/account/request_dialog.h"

#include "library/online/account_session.h"

#include <utility>

int RequestDialog::Run(DialogId template_id, CVX_Window owner)
{
    const int result = DoModal(template_id, owner);
    // The flag must be set before the wait, which would otherwise last until the request ended by
    // itself.
    progress_.cancelled = true;
    worker_.Wait();
    return result;
}

void RequestDialog::Send(Request request, std::function<void(int32_t)> on_reply)
{
    const auto reply = [this, window = CVX_Window(*this)](int32_t code) {
        // The handler is moved out before it is called, so it can Send the next request without
        // its new handler being wiped, and IsWaiting is already false while it runs.
        window.Later([this, code] {
            if (on_reply_)
                std::exchange(on_reply_, nullptr)(code);
        });
    };
    on_reply_ = std::move(on_reply);
    worker_.Wait();
    if (!worker_.Start([this, reply, request = std::move(request)] { reply(request(progress_)); }))
        reply(online_code::NoReply);
}
