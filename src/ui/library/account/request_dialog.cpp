#include "ui/library/account/request_dialog.h"

#include "library/online/account_session.h"

#include <utility>

constexpr UINT reply_message = WM_APP + 1;

int RequestDialog::Run(int template_id, HWND owner)
{
    const int result = DoModal(template_id, owner);
    progress_.cancelled = true;
    worker_.Wait();
    return result;
}

void RequestDialog::Send(Request request, std::function<void(int32_t)> on_reply)
{
    const auto reply = [window = GetWindow()](int32_t code) { PostMessageW(window, reply_message, 0, code); };
    on_reply_ = std::move(on_reply);
    worker_.Wait();
    if (!worker_.Start([this, reply, request = std::move(request)] { reply(request(progress_)); }))
        reply(online_code::NoReply);
}

bool RequestDialog::PreTranslateMessage(const MSG& message)
{
    if (message.message != reply_message || !on_reply_)
        return false;
    std::exchange(on_reply_, nullptr)(static_cast<int32_t>(message.lParam));
    return true;
}
