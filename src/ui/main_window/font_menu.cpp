#include "ui/main_window/font_menu.h"

#include "platform/drawing/theme.h"
#include "ui/command_ids.h"

namespace {

class CVX_VornFontSampleItem : public MENU_ITEM_DRAW {
public:
    CVX_VornFontSampleItem(const CVX_VornFontSampleList& list, int index)
        : MENU_ITEM_DRAW({}), list_(list), index_(index)
    {
    }
    void Draw(const DrawnItem& item) const override { list_.Draw(index_, item, theme::Menu); }

private:
    const CVX_VornFontSampleList& list_;
    const int index_;
};

} // namespace

void CVX_VornFontMenu::Fill(const CVX_FontList& fonts)
{
    RemoveAllItems();
    samples_.Prepare(fonts);
    SetMenuSearched(GetHandle());
    int id = command::FirstFont;
    for (const std::unique_ptr<CVX_VornFont>& font : fonts)
        AppendItem(ItemId(id++), font->GetFaceName().ToStdString());
    MakeOwnerDrawn();
}

void CVX_VornFontMenu::MakeOwnerDrawn()
{
    for (int index = 0; index < samples_.GetCount(); index++)
        SetItemDraw(index, std::make_unique<CVX_VornFontSampleItem>(samples_, index));
}
