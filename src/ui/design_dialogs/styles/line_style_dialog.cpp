#include "document/project/data_list.h"
#include "document/style/line_style.h"
#include "platform/drawing/theme.h"
#include "resources/dialogs/objects_and_pages.h"
#include "resources/strings/general.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/design_dialogs/previews/object_preview.h"
#include "ui/design_dialogs/styles/style_dialogs.h"
#include "ui/toolkit/message_box.h"

#include <algorithm>

namespace {

class CVX_VornControlLineStylePreview : public DrawnControl {
public:
    CVX_VornControlLineStylePreview() : DrawnControl(L"WNDCLASS_CONTROLLINESTYLE") { takes_focus_ = false; }

    CVX_VornLineStyle style;

private:
    void OnPaint(HDC dc) override
    {
        theme::FillArea(dc, GetClientRect(), PreviewPaper);
        theme::DrawFrame(dc, GetClientRect(), theme::Edge);
        style.DrawPreview(dc, GetClientRect());
    }
};

class CVX_VornEditLineStyleDialog : public DesignDialog {
public:
    CVX_VornEditLineStyleDialog(CVX_VornWorkspaceUI& workspace, CVX_VornLineStyle* style)
        : DesignDialog(workspace, dialog::line_style::Template), chosen(style),
          typed_(style ? *style : CVX_VornLineStyle())
    {
    }

    CVX_VornLineStyle* chosen;

private:
    using enum dialog::line_style::Item;

    void BindControls() override
    {
        for (int index = 0; FirstLength + index < Replace; index++) {
            const ItemId id(FirstLength + index);
            Number(id, typed_.lengths[index], 0).Clamped(0, 9999).Box().SetInputFilter(InputFilter::Integer);
        }
        sample_.Attach(Sample, *this);
        Button(Replace, [this] { Store(chosen); });
        Button(Add, [this] { Store(nullptr); });
        EnableItems({Replace}, chosen && chosen->stroke_custom);
        OnSettingChanged({});
    }

    bool OnValueChanged(int value, CVX_Control& box) override
    {
        if (box.GetText().empty())
            box.SetText(L"0");
        return DesignDialog::OnValueChanged(value, box);
    }

    void OnSettingChanged(ItemId) override
    {
        sample_.style = typed_;
        sample_.style.Normalize();
        sample_.Invalidate();
    }

    void Store(CVX_VornLineStyle* replaced)
    {
        if (!ControlsToData())
            return;
        CVX_VornLineStyleList& list = GetLineStyleList();
        CVX_VornLineStyle style = sample_.style;
        style.stroke_custom = true;
        if (replaced) {
            KeepDashes(*replaced);
            *replaced = style;
        } else {
            chosen = list.Add(std::make_unique<CVX_VornLineStyle>(style));
        }
        if (!list.Save())
            ShowErrorMessageById(*this, text::Error, text::TheFileCouldNotBeWritten,
                                 list.folder.GetPath() + L"/custom_strokes.xml");
        OnCommand(IDOK, Notice::Clicked);
    }

    // Objects that link to a style which changes get its old self: only the selected ones change, in a step that
    // follows.
    void KeepDashes(const CVX_VornLineStyle& changing)
    {
        ObjectLinks users;
        for (const auto& project : workspace_.GetDataList().Projects()) {
            for (const auto& page : project->Pages())
                CollectUsers(page->Root(), changing, users);
        }
        static std::vector<std::unique_ptr<CVX_VornLineStyle>> unlisted;
        auto old = std::make_unique<CVX_VornLineStyle>(changing);
        const bool stays_in_use = !std::ranges::all_of(users, &CVX_VornObject::IsSelected);
        CVX_VornLineStyle* kept =
            stays_in_use ? GetLineStyleList().Add(std::move(old)) : unlisted.emplace_back(std::move(old)).get();
        for (CVX_VornObject* object : users)
            object->SetDashStyle(kept, false);
    }
    static void CollectUsers(CVX_VornObject& object, const CVX_VornLineStyle& style, ObjectLinks& out)
    {
        if (!object.IsContainer() && object.GetDashStyle() == &style)
            out.push_back(&object);
        for (const ObjectPtr& child : object.Children())
            CollectUsers(*child, style, out);
    }

    CVX_VornLineStyle typed_; // as it stands in the boxes
    CVX_VornControlLineStylePreview sample_;
};

} // namespace

CVX_VornLineStyle* EditLineStyle(CVX_VornWorkspaceUI& workspace, CVX_VornLineStyle* style)
{
    CVX_VornEditLineStyleDialog dialog(workspace, style);
    return dialog.Run() == IDOK ? dialog.chosen : nullptr;
}
