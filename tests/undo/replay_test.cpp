// Whatever is edited, undo leads back to it, and redo forward again.
#include "cutting/catalogue/material_preset.h"
#include "document/effects/effect_settings.h"
#include "document/objects/group_path.h"
#include "document/objects/object_tree.h"
#include "document/pictures/image_object.h"
#include "document/pictures/pattern_fill.h"
#include "document/style/gradient.h"
#include "document/text/typing.h"
#include "imaging/image.h"
#include "undo/description.h"
#include "undo/history.h"
#include "undo/undo_items.h"

#include <random>

namespace {

using Property = CVX_UndoRecorder::Property;

class RandomEdits : public EditedProject {
public:
    explicit RandomEdits(unsigned seed) : random_(seed)
    {
        history.SetMaxDepth(1000);
        for (int i = 0; i < 8; ++i)
            Page().AddObject(MakeObject(i), true, nullptr);
    }

    // Says which kind of edit it made.
    int EditOnce()
    {
        const int kind = Below(20);
        project.SetCurrentPage(project.Pages()[Below(4) == 0 ? Below(std::ssize(project.Pages())) : 0].get());
        CVX_VornObject* object = PickObject();
        Selection().Clear();
        if (kind < 2 || !Selection().AddObject(object))
            Edit([&](auto& undo) { Page().AddObject(MakeObject(Below(8)), true, &undo); });
        else if (kind < 6)
            Transform([&] { Move(kind); });
        else if (kind < 11)
            Edit([&](auto& undo) { Restyle(kind, *object, undo); });
        else if (kind < 15 && Selection().GetSingleText())
            Edit([&](auto& undo) { EditText(*Selection().GetSingleText(), undo); });
        else if (kind < 15)
            Edit([&](auto& undo) { EditShape(*object, undo); });
        else if (kind < 17)
            Edit([&](auto& undo) { Page().DeleteSelected(nullptr, &undo); });
        else if (kind < 18)
            Edit([&](auto&) { Regroup(*object); }, UndoMode::PageSnapshot);
        else if (kind < 19)
            Edit([&](auto& undo) { Restack(*object->GetParent(), undo); });
        else
            Edit([&](auto& undo) { EditPages(undo); });
        return kind;
    }

private:
    int Below(ptrdiff_t count) { return static_cast<int>(random_() % static_cast<unsigned>(count)); }
    double Inches() { return 1 + Below(400) / 100.0; }
    CVX_VornColor Color() { return CVX_VornColor::FromColorRef(random_() & 0xFFFFFF); }

    static CVX_Image Picture()
    {
        CVX_Image picture;
        picture.Allocate(8, 6, 24);
        std::ranges::fill(picture.pixels, uint8_t(90));
        return picture;
    }

    ObjectPtr MakeObject(int kind)
    {
        ObjectPtr object;
        if (kind == 0) {
            object = MakeCircle(Inches(), Inches(), 0.4);
            const CVX_VornGradient gradient;
            object->SetFillType(FillType::Gradient);
            object->SetGradient(&gradient, &object->GetBounds());
        } else if (kind == 1) {
            auto image = std::make_unique<CVX_VornObjectImage>();
            image->SetPicture(Picture(), WriteSideFiles | TakePictureSize);
            object = std::move(image);
        } else if (kind == 2 || kind == 3) {
            auto text = CVX_VornObjectGroupText::Create(kind == 2 ? TextLayout::Horizontal : TextLayout::Arched);
            Type(*text, L"Lio", Attributes(0.5));
            object = std::move(text);
        } else if (kind == 4) {
            auto group = std::make_unique<CVX_VornObjectGroupPath>();
            Add(*group, MakeCircle(Inches(), Inches(), 1));
            auto& text = Add<CVX_VornObjectGroupTextPath>(*group);
            group->SetStartLength(20);
            Type(text, L"lit", Attributes(0.5));
            object = std::move(group);
        } else {
            object = kind == 5 ? ObjectPtr(std::make_unique<CVX_VornObjectGroupFolder>())
                               : std::make_unique<CVX_VornObjectGroup>();
            Add(*object, MakeRectangle(Inches(), Inches(), 0.5, 0.3)).SetFillColor(Color());
            Add(*object, MakeRectangle(Inches(), Inches(), 0.2, 0.6)).SetVisible(kind != 6);
            Add(*object, MakeObject(Below(kind)));
        }
        object->Translate(Inches(), Inches(), StoreMatrix);
        return object;
    }

    CVX_VornObject* PickObject()
    {
        CVX_VornObject* object = &Root();
        while (!object->Children().empty() && (object == &Root() || (object->HasChildGeometry() && Below(2))))
            object = object->GetChild(Below(std::ssize(object->Children())));
        return object != &Root() ? object : nullptr;
    }

    void Move(int kind)
    {
        const Bounds box = InUnits(Selection().GetBounds());
        if (kind == 2)
            Selection().RotateAboutCenter(Below(360));
        else if (kind == 3)
            Selection().FlipHorizontal(3, 0);
        else if (const double factor = 0.8 + Below(40) / 100.0; kind == 4)
            Selection().Resize(box.Width() * factor, box.Height() * (Below(2) ? factor : 1), false, true);
        Selection().MoveTo(Inches(), Inches());
    }

    void Restyle(int kind, CVX_VornObject& object, CVX_UndoAction_Vorn& undo)
    {
        const CVX_LineFillSettings lines{.Spacing = 0.2};
        const CVX_LatticeSettings lattice;
        const CVX_VornGradient gradient;
        const CVX_VornCutMaterialPreset preset(Below(2) ? L"Vinyl" : L"Pen", 1, 2,
                                               Below(2) ? PresetType::Cut : PresetType::Draw);
        const bool has_picture = [&] {
            ObjectLinks pictures;
            object.CollectImages(pictures);
            return !pictures.empty() || !object.IsVisible();
        }();
        if (kind == 6 && !has_picture) {
            Selection().AddAppearanceUndoItems(undo);
            if (const int effect = Below(4); effect < 2)
                effect ? object.SetLineFillSettings(&lines, true) : object.SetLatticeSettings(&lattice, true);
            else
                object.SetStyle(effect == 2 ? ObjectStyle::Shadow : ObjectStyle::Normal, true);
        } else if (kind == 7 && !has_picture && !object.HasEffects()) {
            Selection().AddSimpleAppearanceUndoItems(undo, Property::Fill);
            object.SetFillColor(Color());
            object.SetFillType(FillType::Gradient);
            Selection().SetGradient(&gradient);
        } else if (kind == 8 && !has_picture && object.GetType() == CVX_VornObjectType::Group) {
            Selection().AddSimpleAppearanceUndoItems(undo, Property::MaterialPreset);
            object.SetCutMaterialPreset(&preset);
        } else if (kind == 9) {
            undo.AddItem(
                std::make_unique<CVX_UndoActionItem_Vorn_EditObjectLayerAttributes>(object, LayerAttributes::All));
            object.name = L"No. " + std::to_wstring(Below(99));
            if (object.GetParent() == &Root()) // members of groups share theirs
                object.SetLayerColor(Color());
            if (Below(2))
                object.SetVisible(true);
        } else {
            Selection().AddSimpleAppearanceUndoItems(undo, Property::Stroke);
            object.SetStrokeColor(Color());
            object.SetStrokeWidth(Inches());
            object.SetWeld(Below(2));
        }
    }

    void EditText(CVX_VornObjectGroupText& text, CVX_UndoAction_Vorn& undo)
    {
        const int count = static_cast<int>(text.Children().size());
        text.SetCaret(1 + Below(count));
        switch (Below(5)) {
        case 0:
            if (Below(3) == 0)
                text.SelectAll();
            Page().AddObject(MakeGlyph(L"xvT"[Below(3)], Attributes(0.5)), false, &undo);
            break;
        case 1: count > 1 && text.DeleteAtCaret(CVX_VornObjectGroupText::Delete::Before, &undo); break;
        case 2: Selection().SetTextSize(Inches() / 5, true, &undo); break;
        case 3:
            if (Below(2) || text.GetLayoutKind() == TextLayout::OnPath) { // there a skew does not follow a baked matrix
                Selection().SetTextRotateAngle(1 + Below(40), true, &undo);
            } else if (Selection().SetTextSkewAngle(-1 - Below(30), true, &undo)) {
                for (const ObjectPtr& glyph : text.Children())
                    glyph->SetRotateType(RotateType::Skew);
            }
            break;
        default: Selection().SetArchTextRadius(Inches(), &undo), Selection().SetTextPathOffset(Below(90), &undo);
        }
        text.RebuildEffects();
    }

    void EditShape(CVX_VornObject& object, CVX_UndoAction_Vorn& undo)
    {
        if (object.GetType() != CVX_VornObjectType::Shape || object.GetShadowObject()) {
            Page().DuplicateObject(&object, &undo);
            return;
        }
        undo.AddItem(std::make_unique<CVX_UndoActionItem_Vorn_DrawBezierPathEdit>(object));
        CVX_VornPathPoint& node = *object.Path().Subpaths().front()->Points()[3];
        node.SetOrigin(node.Origin() + Point{3, 1e-15});
        object.RefreshGeometry(0);
        object.RebuildEffects();
    }

    void Restack(CVX_VornObject& parent, CVX_UndoAction_Vorn& undo)
    {
        const int count = static_cast<int>(parent.Children().size());
        CVX_VornObject *first = parent.GetChild(Below(count)), *second = parent.GetChild(Below(count));
        undo.AddItem(std::make_unique<RestackItem>(parent, ObjectLinks{first, second}));
        parent.PlaceChildren({{first, Below(count)}, {second, Below(count)}});
    }

    void Regroup(CVX_VornObject& object)
    {
        CVX_VornObject& parent = *object.GetParent();
        const bool may_leave = parent.HasChildGeometry() || &parent == &Root();
        const int choice = Below(may_leave ? 5 : 2);
        if (choice < 2) {
            parent.PlaceChildren({{&object, Below(std::ssize(parent.Children()))}});
        } else if (choice == 2) {
            Root().InsertChild(parent.DetachChild(&object), Below(9));
        } else {
            const int index = parent.IndexOfChild(&object);
            auto group = std::make_unique<CVX_VornObjectGroup>();
            group->AddChild(parent.DetachChild(&object));
            parent.InsertChild(std::move(group), index);
        }
        if (choice % 2)
            object.CommitTopLevel(BakePoints);
    }

    void EditPages(CVX_UndoAction_Vorn& undo)
    {
        if (Below(3) == 0) {
            undo.AddItem(std::make_unique<CVX_UndoActionItem_Vorn_EditPage>(Page()));
            Page().SetName(L"<Page & " + std::to_wstring(Below(99)));
        } else if (project.GetCurrentPageIndex() > 0) {
            project.DeletePage(&Page(), &undo);
        } else {
            CVX_VornPage& page = project.AddPage(std::make_unique<CVX_VornPage>(project));
            page.AddObject(MakeObject(Below(8)), true, nullptr);
            undo.PageAdded(page);
        }
    }

    std::mt19937 random_;
};

} // namespace

TEST(Replay, LeadsThroughEveryStateOfALongSession)
{
    for (const unsigned seed : {9u, 16u}) {
        RandomEdits session(seed);
        std::vector<Description> states = {DocumentDescriber::Describe(session.project)};
        std::vector<int> kinds;
        while (kinds.size() < 200) {
            kinds.push_back(session.EditOnce());
            states.push_back(DocumentDescriber::Describe(session.project));
        }
        for (size_t i = kinds.size(); i-- > 0;) {
            ASSERT_TRUE(session.history.Undo());
            ASSERT_TRUE(AreEqual(DocumentDescriber::Describe(session.project), states[i]))
                << seed << ": undo " << i << " of kind " << kinds[i];
        }
        for (size_t i = 0; i < kinds.size(); ++i) {
            ASSERT_TRUE(session.history.Redo());
            ASSERT_TRUE(AreEqual(DocumentDescriber::Describe(session.project), states[i + 1]))
                << seed << ": redo " << i << " of kind " << kinds[i];
        }
    }
}
