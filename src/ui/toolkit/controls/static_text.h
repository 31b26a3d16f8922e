// Labels, links, and texts of several lines that are only read.
#pragma once

#include "foundation/event.h"
#include "platform/system/format.h"
#include "ui/toolkit/control.h"

class CVX_ControlStaticText : public CVX_Control {
public:
    bool Clear() { return SetText({}); }
    template<class... Arguments>
    bool SetTextFormat(std::wstring_view format, const Arguments&... arguments)
    {
        return SetText(Format(format, arguments...));
    }
    bool SetNumber(int value) { return SetTextFormat(L"%d", value); }

protected:
    Kind GetKind() const override { return {WC_STATIC}; }
};

// Opens its address, or fires its event when it has none.
class CVX_ControlStaticLink : public CVX_ControlStaticText {
public:
    void SetUrl(std::wstring_view url) { url_ = url; }

    TVX_Event<CVX_ControlStaticLink*> click_event;

protected:
    bool OnAttach() override;
    std::optional<LRESULT> OnMessage(UINT message, WPARAM first, LPARAM second) override;

private:
    void Draw();
    void OnClick();

    std::wstring url_;
};

class CVX_ControlTextViewBox : public CVX_Control {};
