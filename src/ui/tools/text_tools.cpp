// The four tools for typing: level, upright, on an arch and along a path. They place the caret and choose letters; the
// main window makes the letters. The text that is edited is the one selected text.
#include "document/objects/group_path.h"
#include "document/objects/object_tree.h"
#include "document/text/glyph_attributes.h"
#include "document/text/text.h"
#include "operations/picking.h"
#include "resources/strings/tools.h"
#include "ui/toolkit/message_box.h"
#include "ui/tools/drag_tool.h"
#include "ui/tools/tool_makers.h"
#include "undo/project_history.h"

#include <ranges>

namespace {

constexpr double K = InternalUnitsFactor;

// Itself, or the one that runs along the path in its group
CVX_VornObjectGroupText* GetTextOf(CVX_VornObject* object)
{
    const auto* group = dynamic_cast<CVX_VornObjectGroupPath*>(object);
    return dynamic_cast<CVX_VornObjectGroupText*>(group ? group->GetTextChild() : object);
}

class CVX_VornToolUI_Text : public CVX_VornToolUI {
public:
    CVX_VornToolUI_Text(CVX_VornControlMatUI& canvas, CVX_VornCursorKind cursor)
        : CVX_VornToolUI(canvas), cursor_(cursor)
    {
    }

    // ---- Coming and going ----

    void OnToolChanged() override
    {
        if (!Page()->caret_active)
            return;
        canvas_.SetBlinkTimer(false);
        if (suspended_caret_) // Ctrl is held, maybe only to paste
            return;
        EndEditing();
    }

    void OnSuspend() override { suspended_caret_ |= Page()->caret_active; }

    void OnResume() override
    {
        if (!std::exchange(suspended_caret_, false))
            return;
        if (Selection().IsEmpty() || Selection().GetSingleText())
            ShowCaret();
        else
            EndEditing();
    }

    // ---- Mouse ----

    void OnMouseDown(const Pointer& pointer) override
    {
        if (CVX_VornObject* object = FindText(pointer.at))
            PressText(object, pointer.at);
        else
            BeginNewText(pointer.at);
    }

    void OnMouseMove(const Pointer& pointer) override
    {
        if (canvas_.IsDragging())
            return ExtendSelection(canvas_.GetHotDocumentPos());
        canvas_.SetCursorKind(FindText(pointer.at) ? CVX_VornCursorKind::OverText : cursor_);
    }

    void OnMouseUp(const Pointer&) override
    {
        ShowCaretAttributes();
        Workspace().font_just_applied = false;
    }

    bool OnDoubleClick(const Pointer& pointer) override
    {
        CVX_VornObject* object = FindText(pointer.at);
        CVX_VornObjectGroupText* text = object ? BeginEditing(object) : nullptr;
        if (!text)
            return false;
        text->SelectAllGlyphs();
        ShowCaret();
        return true;
    }

    void OnTap(const Pointer& pointer) override
    {
        CVX_VornObject* object = FindText(pointer.at);
        if (!object)
            return BeginNewText(pointer.at);
        Selection().Clear();
        Selection().AddObject(object);
        Workspace().UpdateTextObjects();
    }

    // ---- Keys ----

    void OnModifierKeys(Modifiers held) override
    {
        if (held.control && !canvas_.HasTemporaryTool())
            canvas_.SelectTemporaryTool(CVX_VornToolType::Arrow);
    }

    bool OnChar(wchar_t character) override
    {
        constexpr wchar_t Delete = 127;
        if (character >= L' ' && character != Delete)
            Workspace().AddGlyph(character, canvas_.GetToolType());
        return true;
    }

    void OnEnterKey() override { Workspace().AddGlyph(CVX_VornObjectGlyph::LineBreak, CVX_VornToolType::Text); }
    void OnDeleteKey() override { DeleteGlyphs(false); }
    void OnBackspaceKey() override { DeleteGlyphs(true); }

    void Cancel() override
    {
        canvas_.EndDrag();
        Workspace().SetTool(CVX_VornToolType::Arrow);
    }

    void OnArrowKey(POINT direction) override
    {
        MoveCaret([&](CVX_VornObjectGroupText& text) {
            if (direction.x != 0)
                text.MoveCaret(direction.x);
            else if (direction.y < 0)
                text.MoveCaretUp(false);
            else
                text.MoveCaretDown(false);
        });
    }

    bool OnLineKey(bool to_end) override
    {
        return MoveCaret([&](CVX_VornObjectGroupText& text) { text.MoveCaretInLine(to_end); });
    }

    void SelectAll() override
    {
        CVX_VornObjectGroupText* text = Selection().GetSingleText();
        if (!text || !text->editing)
            return CVX_VornToolUI::SelectAll();
        text->SelectAllGlyphs();
        ShowCaret();
        ShowCaretAttributes();
    }

    void DrawFeedback(CVX_GraphicsContext& context) override
    {
        const CVX_VornObjectGroupText* text = Selection().GetSingleText();
        if (!text)
            return;
        text->DrawSelectionHighlight(context);
        const auto* group = dynamic_cast<CVX_VornObjectGroupPath*>(text->GetParent());
        if (CVX_VornObject* path = group ? group->GetSourceChild() : nullptr)
            path->Draw(context, StrokeInLayerColor);
    }

protected:
    CVX_VornObject* Pick(Point at, double tolerance) const { return Page()->HitTest(at.x, at.y, tolerance, tolerance); }

    // The level tool finds texts also below other objects.
    virtual CVX_VornObject* FindObject(Point at) const
    {
        const auto is_text_at = [&](CVX_VornObject* object) {
            return GetTextOf(object) && object->HitTest(at.x, at.y, 1, 1);
        };
        const ObjectLinks& selected = Selection().Objects();
        for (CVX_VornObject* object : selected) {
            if (is_text_at(object) && object->IsPointOnPath(at.x, at.y, WideOutline))
                return object;
        }
        const auto& layers = Page()->Root().Children();
        for (size_t i = layers.size(); i-- > 0;) {
            if (CVX_VornObject* found = FindObjectAtPoint(at.x, at.y, *layers[i]); GetTextOf(found))
                return found;
        }
        const auto around = std::ranges::find_if(selected, is_text_at);
        return around != selected.end() ? *around : nullptr;
    }

    // Of a text that has no letter yet, from its origin, in the size of one
    virtual std::pair<Point, Point> GetFirstCaret() const { return {{0, 0}, {0, -1}}; }

    virtual void BeginNewText(Point at)
    {
        EndEditing();
        Selection().Clear();
        SetInsertionPoint(at);
        const double size = CurrentGlyphAttributes.size;
        const auto [from, to] = GetFirstCaret();
        canvas_.SetSelectionRect((at + from * size) * K, (at + to * size) * K);
        ShowCaret();
        Workspace().Notify(Change::Selection | Change::GlyphAttributes);
    }

    void EndEditing()
    {
        DropBlankText();
        Selection().EndTextEditing();
        Workspace().RemoveEmptyTexts();
    }

    void SetInsertionPoint(Point at) const
    {
        CVX_VornProject& project = Page()->GetProject();
        project.text_insertion_point = project.text_origin = at;
    }

    void ShowCaret()
    {
        canvas_.SetBlinkTimer(true);
        canvas_.RedrawOverlays();
    }

private:
    // None where a new one would begin
    CVX_VornObject* FindText(Point at) const
    {
        CVX_VornObject* object = FindObject(at);
        return GetTextOf(object) ? object : FindTextBeside(Page()->Root(), at);
    }

    // Behind the last letter, the caret stands beyond the text's box.
    static CVX_VornObject* FindTextBeside(CVX_VornObject& object, Point at)
    {
        if (!object.IsVisible() || object.IsLocked())
            return nullptr;
        if (const CVX_VornObjectGroupText* text = GetTextOf(&object))
            return text->IsBesideCell(at.x, at.y) ? &object : nullptr;
        if (object.GetType() != CVX_VornObjectType::Folder && object.GetType() != CVX_VornObjectType::Root)
            return nullptr;
        for (const ObjectPtr& child : object.Children() | std::views::reverse) {
            if (CVX_VornObject* found = FindTextBeside(*child, at))
                return found;
        }
        return nullptr;
    }

    // Nobody would find a text without ink again.
    void DropBlankText()
    {
        CVX_VornObjectGroupText* text = Selection().GetSingleText();
        if (!text || !text->editing || text->GetString().find_first_not_of(L" \n\u00A0") != std::wstring::npos)
            return;
        CVX_UndoManager_Vorn& history = HistoryOf(Page()->GetProject());
        if (history.GetRedoAction()) { // a new step would end that
            if (text->GetLayoutKind() != TextLayout::OnPath)
                return;
            history.Undo(); // without letters, the path would neither be seen nor cut
            canvas_.RedrawChanges();
            return Workspace().Notify(Change::Objects | Change::Selection | Change::History);
        }
        text->SelectAllGlyphs();
        Workspace().DeleteTextGlyphs(true);
    }

    // Selects it, and goes over to the tool of its layout. None when it was an empty one, which goes with that change.
    CVX_VornObjectGroupText* BeginEditing(CVX_VornObject* object)
    {
        CVX_VornObjectGroupText* before = Selection().GetSingleText();
        if (before && before != GetTextOf(object)) {
            const int32_t id = object->GetId();
            before->MoveCaretUp(true);
            EndEditing();
            object = FindObjectById(Page()->Root(), id);
            if (!object)
                return nullptr;
        }
        Selection().Clear();
        Selection().AddObject(object);
        Workspace().RefreshPropertySections();
        if (const CVX_VornToolType tool = GetTextToolFor(GetTextOf(object)->GetLayoutKind());
            tool != canvas_.GetToolType())
            Workspace().SetTool(tool);
        return Selection().GetSingleText();
    }

    void PressText(CVX_VornObject* object, Point at)
    {
        CVX_VornObjectGroupText* text = BeginEditing(object);
        if (!text)
            return BeginNewText(at);
        if (text->PlaceCaretAt(at.x, at.y))
            canvas_.BeginDrag(at, DragMode::Glyphs);
        ShowCaret();
    }

    void ExtendSelection(Point at)
    {
        CVX_VornObjectGroupText* text = Selection().GetSingleText();
        if (!text)
            return;
        const int caret = text->GetCaret();
        text->SelectToPoint(at.x, at.y);
        if (text->GetCaret() != caret)
            canvas_.RedrawOverlays();
    }

    // With Shift, the letters that it passes are chosen.
    template<class Move>
    bool MoveCaret(Move move)
    {
        CVX_VornObjectGroupText* text = Selection().GetSingleText();
        if (!text)
            return false;
        const int anchor = text->GetAnchor();
        move(*text);
        if (canvas_.IsShiftDown())
            text->SetAnchor(anchor);
        ShowCaret();
        ShowCaretAttributes();
        return true;
    }

    void DeleteGlyphs(bool backward)
    {
        if (!Selection().IsAllText())
            return;
        Workspace().DeleteTextGlyphs(backward);
        canvas_.BeginTextEditing();
    }

    void ShowCaretAttributes()
    {
        const CVX_VornObjectGroupText* text = Selection().GetSingleText();
        if (!text || Workspace().font_just_applied)
            return;
        CVX_GlyphAttributes attributes = CurrentGlyphAttributes;
        text->GetCaretAttributes(attributes);
        Workspace().ShowGlyphAttributes(attributes);
    }

    const CVX_VornCursorKind cursor_;
    bool suspended_caret_ = false;
};

class CVX_VornToolUI_TextArch : public CVX_VornToolUI_Text {
public:
    using CVX_VornToolUI_Text::CVX_VornToolUI_Text;

private:
    CVX_VornObject* FindObject(Point at) const override { return Pick(at, 0); }
};

class CVX_VornToolUI_TextVert : public CVX_VornToolUI_TextArch {
public:
    using CVX_VornToolUI_TextArch::CVX_VornToolUI_TextArch;

private:
    std::pair<Point, Point> GetFirstCaret() const override { return {{-0.5, 0}, {0.5, 0}}; }
};

class CVX_VornToolUI_TextPath : public CVX_VornToolUI_Text {
public:
    using CVX_VornToolUI_Text::CVX_VornToolUI_Text;

private:
    CVX_VornObject* FindObject(Point at) const override { return Pick(at, canvas_.GetReach()); }

    void BeginNewText(Point at) override
    {
        EndEditing();
        CVX_VornObject* shape = FindObject(at);
        if (shape && !shape->IsContainer() && shape->GetType() != CVX_VornObjectType::Image &&
            shape->HasSingleSubpath())
            AttachText(*shape, at);
        else
            ShowErrorMessageById(Workspace(), text::TextOnPath, text::CannotCreateTextForChosenPath);
    }

    void AttachText(CVX_VornObject& shape, Point at)
    {
        EditScope edit(Workspace(), text::TextOnPath, Record::Page);
        Selection().Clear();
        shape.CommitTopLevel(0);
        auto owned = std::make_unique<CVX_VornObjectGroupPath>();
        CVX_VornObjectGroupPath& group = *owned;
        const CVX_VornColor color = shape.GetLayerColor();
        group.permanent_group = true;
        group.name = L"<Text Path>";
        CVX_VornObject& parent = *shape.GetParent();
        const int place = parent.IndexOfChild(&shape);
        group.AddChild(shape.DetachFromParent());
        group.AddChild(CVX_VornObjectGroupText::Create(TextLayout::OnPath));
        group.SetLayerColor(color);
        group.SetStartLength(0); // makes the guide
        if (const CVX_VornObjectPath* guide = shape.GetGuidePath()) {
            double distance = 0;
            Point start, direction;
            guide->FindDistanceAtPoint(at.x, at.y, distance);
            guide->GetPointAtDistance(distance, start, direction);
            group.SetStartLength(distance);
            SetInsertionPoint(start / K);
        }
        parent.InsertChild(std::move(owned), place);
        Selection().AddObject(&group);
        edit.MarkChanged();
        edit.Commit();
        ShowCaret();
    }
};

} // namespace

ToolPtr MakeTextTool(CVX_VornControlMatUI& canvas, CVX_VornToolType type)
{
    using Cursor = CVX_VornCursorKind;
    switch (type) {
    case CVX_VornToolType::TextVert: return std::make_unique<CVX_VornToolUI_TextVert>(canvas, Cursor::NewVerticalText);
    case CVX_VornToolType::TextArch: return std::make_unique<CVX_VornToolUI_TextArch>(canvas, Cursor::NewArchText);
    case CVX_VornToolType::TextPath: return std::make_unique<CVX_VornToolUI_TextPath>(canvas, Cursor::NewPathText);
    default: return std::make_unique<CVX_VornToolUI_Text>(canvas, Cursor::NewText);
    }
}
