// Windows without a display: their pictures are all there is.
#include "platform/windows/private/backend.h"

#include <algorithm>

namespace {

class HeadlessBackend : public Backend {
public:
    void Create(HWND, const NativeStyle&, const RECT&, HWND) override {}
    void Destroy(HWND) override {}
    void Show(HWND, bool, bool) override {}
    void Place(HWND, const RECT&) override {}
    void SetState(HWND window, NativeState state) override
    {
        if (state != NativeState::Maximized)
            return;
        InputEvent event{.kind = InputEvent::Kind::Placed, .window = window};
        event.place = GetMonitors().front().rcWork;
        event.state = state;
        QueueInput(event);
    }
    void SetTitle(HWND, const std::wstring&, HICON) override {}
    void Raise(HWND, bool) override {}
    double GetScale(HWND) override { return GetHeadlessScreen().scale; }
    void Present(HWND window, cairo_surface_t*, const RECT& part) override
    {
        if (GetHeadlessScreen().on_present)
            GetHeadlessScreen().on_present(window, part);
    }

    void SetCursor(HWND, HCURSOR cursor) override { GetHeadlessScreen().cursor = cursor; }
    void Grab(HWND) override {}
    POINT GetPointer() override { return GetHeadlessScreen().pointer; }
    bool IsKeyHeld(UINT key) override { return key == GetHeadlessScreen().held_key; }
    void SetTextInputArea(HWND, const RECT&) override {}
    void Beep() override { ++GetHeadlessScreen().beeps; }

    std::vector<MONITORINFO> GetMonitors() override
    {
        const SIZE size = GetHeadlessScreen().size;
        constexpr int bar = 30; // of the desktop, at the top
        return {{{0, 0, size.cx, size.cy}, {0, bar, size.cx, size.cy}, true}};
    }

    std::vector<std::wstring> ChooseFiles(FileRequest& request) override
    {
        std::vector<std::vector<std::wstring>>& answers = GetPresetAnswers().files;
        if (answers.empty())
            return {};
        std::vector<std::wstring> answer = std::move(answers.front());
        answers.erase(answers.begin());
        if (request.kind == FileRequest::Kind::Save && !answer.empty())
            answer[0] = AcceptFileName(answer[0], request);
        return answer;
    }
    bool OpenAddress(const std::string& address, bool) override
    {
        GetHeadlessScreen().opened.push_back(address);
        return true;
    }
};

} // namespace

HeadlessScreen& GetHeadlessScreen()
{
    static HeadlessScreen screen;
    return screen;
}

PresetAnswers& GetPresetAnswers()
{
    static PresetAnswers answers;
    return answers;
}

std::unique_ptr<Backend> CreateHeadlessBackend()
{
    return std::make_unique<HeadlessBackend>();
}

void Backend::OfferClipboard(std::vector<ClipboardItem> items)
{
    offered_ = std::move(items);
    ClipboardChanged();
}

std::vector<std::string> Backend::GetClipboardTypes()
{
    std::vector<std::string> types;
    for (const ClipboardItem& item : offered_)
        types.push_back(item.type);
    return types;
}

std::optional<std::string> Backend::ReadClipboard(const std::string& type)
{
    const auto item = std::find_if(offered_.begin(), offered_.end(),
                                   [&](const ClipboardItem& offered) { return offered.type == type; });
    return item == offered_.end() ? std::nullopt : std::optional(item->data);
}
