// Letters that are typed or pasted, and the fonts that they take.
#include "document/objects/drawing.h"
#include "document/style/default_style.h"
#include "document/text/glyph_attributes.h"
#include "document/text/installed_fonts.h"
#include "document/text/text.h"
#include "foundation/app_folders.h"
#include "foundation/settings/preferences.h"
#include "foundation/user_folders.h"
#include "platform/system/files.h"
#include "platform/system/format.h"
#include "platform/system/letters.h"
#include "platform/system/text.h"
#include "resources/strings/main_window.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/edit_scope.h"
#include "ui/workspace/workspace.h"

#include <cmath>

// ---- Letters ----

namespace {

TextLayout LayoutOf(CVX_VornToolType tool)
{
    // Any other tool gives horizontal text, because PasteText passes on whichever tool is in use.
    switch (tool) {
    case CVX_VornToolType::TextVert: return TextLayout::Vertical;
    case CVX_VornToolType::TextPath: return TextLayout::OnPath;
    case CVX_VornToolType::TextArch: return TextLayout::Arched;
    default: return TextLayout::Horizontal;
    }
}

bool IsBlank(wchar_t character) // of some width, which many fonts lack
{
    // These ranges border on those of IsInvisible without overlapping: 0x9F is there and 0xA0
    // here, 0x200A here and 0x200B there. PasteText would drop the tab as a control character if
    // it were not named here.
    return character == L'\t' || character == 0xA0 || (character >= 0x2000 && character <= 0x200A) ||
           character == 0x202F || character == 0x205F;
}

// Places to break a word, marks of direction and of emoji: web pages are full of them, and fonts draw some as hyphens.
bool IsInvisible(wchar_t character)
{
    const auto is_in = [&](wchar_t first, wchar_t last) { return character >= first && character <= last; };
    // 0x2028 and 0x2029 are left out on purpose of the ranges around them, since PasteText makes
    // line ends of them.
    return character == 0xAD || is_in(0x7F, 0x9F) || is_in(0x200B, 0x200F) || is_in(0x202A, 0x202E) ||
           is_in(0x2060, 0x206F) || is_in(0xFE00, 0xFE0F) || character == 0xFEFF;
}

// One that runs through all letters
std::optional<CVX_VornGradient> GetCommonGradient(const CVX_VornObject& text)
{
    FillType type = FillType::None;
    const CVX_VornGradient* gradient = nullptr;
    const bool is_common = text.GetFillType(type) == Agreement::Same && type == FillType::Gradient &&
                           text.GetGradient(gradient) == Agreement::Same && gradient;
    // Returns a copy, since the pointer leads to a gradient that the text's letters may replace
    // while AddGlyphs still needs it.
    return is_common ? std::optional(*gradient) : std::nullopt;
}

} // namespace

// A new text begins where all of its first line is seen, and at the edge or beside what can be cut only where somebody
// has clicked.
void CVX_VornWorkspaceUI::PlaceInsertionPoint(bool vertical)
{
    // A reference into the project, so each assignment below moves the real insertion point.
    Point& point = GetCurrentProject()->text_insertion_point;
    const double size = std::trunc(CurrentGlyphAttributes.size);
    // A point too near the top for a whole line moves down by the size: with size 72.9, which
    // counts as 72, a y of 10 becomes 82.
    if (point.y < size)
        point.y += size;
    const Bounds area = GetCurrentProject()->GetDisplayedCutArea();
    // A point exactly on the left edge counts as outside, one on the right or bottom edge does
    // not.
    const bool is_outside = point.x <= area.left || point.x > area.right || point.y > area.bottom;
    if (IsDocumentPointVisible(point) && (!is_outside || GetCurrentPage()->caret_active))
        return;
    point = GetPlacementPoint();
    const LineAlignment alignment = CurrentGlyphAttributes.alignment; // a text that is centered grows to both sides
    // For right alignment the placement point is mirrored about the center of the cut area: with
    // the center at 50, an x of 10 becomes 90. The next line takes back one coordinate, so
    // horizontal text moves only in x and vertical text only in y.
    Point start = alignment == LineAlignment::Center  ? area.Center()
                  : alignment == LineAlignment::Right ? area.Center() * 2 - point
                                                      : point;
    (vertical ? start.x : start.y) = vertical ? point.x : point.y;
    // If the aligned start can't be seen, the plain placement point stays.
    if (IsDocumentPointVisible(start))
        point = start;
}

// Gives the characters back that the font lacks.
std::wstring CVX_VornWorkspaceUI::AddGlyphs(std::wstring_view characters, CVX_VornToolType tool)
{
    CVX_VornPage* page = GetCurrentPage();
    if (!page)
        return {};
    if (!page->selection.text_cursor && !page->selection.GetSingleText())
        PlaceInsertionPoint(LayoutOf(tool) == TextLayout::Vertical);

    CVX_VornObjectGroupText* text = page->selection.GetSingleText();
    const CVX_VornObject* neighbor = text ? text->GetNeighborOfCaret() : nullptr;
    // An empty text counts as new: its letters take the default fill and stroke, while those added
    // to existing letters follow the neighbor of the caret.
    const bool begins = !text || text->Children().empty();
    const CVX_VornDefaultStyle& style = GetDefaultStyle();
    std::vector<ObjectPtr> glyphs;
    std::wstring lacking;
    for (const wchar_t character : characters) {
        auto glyph = std::make_unique<CVX_VornObjectGlyph>(character, LayoutOf(tool), CurrentGlyphAttributes);
        // Each missing character is noted once, however often it occurs, and the rest are still
        // added. Where wchar_t is wider than 16 bits, characters beyond that range count as
        // missing too.
        if (character > UINT16_MAX || !glyph->LoadOutline(&CurrentGlyphAttributes)) {
            if (lacking.find(character) == lacking.npos)
                lacking += character;
            continue;
        }
        // Copied before the default style is applied, so that the style prevails where a text
        // begins.
        if (neighbor)
            neighbor->CopyProperties(*glyph, ~(CopyNames | CopyVisibility));
        if (begins) {
            style.ApplyFill(*glyph);
            style.ApplyStroke(*glyph);
        }
        glyphs.push_back(std::move(glyph));
    }
    // Leaves before the font is listed and the edit opened, so input without a single usable
    // letter makes no undo step.
    if (glyphs.empty())
        return lacking;
    AddFileFontToList(CurrentGlyphAttributes.font);

    EditScope edit{*this, text::AddText, Record::Items};
    // The old area is marked while the text still has its old shape; the new one follows once the
    // letters are in.
    if (text)
        RedrawArea(GetInkBounds(*text));
    // Asked before the new letters go in, while the text still holds only its old ones. When
    // begins is false there is a text, so the pointer can be used.
    const std::optional<CVX_VornGradient> gradient = begins ? std::nullopt : GetCommonGradient(*text);
    if (gradient)
        edit.Undo()->AppearanceChanges(*text);
    for (ObjectPtr& glyph : glyphs) // a new text is recorded as a whole
        page->AddObject(std::move(glyph), true, text || &glyph == &glyphs.front() ? edit.Undo() : nullptr);
    BeginTextEditing();
    // Fetched again, because text is still null if the letters have just begun a new one.
    text = page->selection.GetSingleText();
    if (text && begins)
        style.ApplyFill(*text);
    else if (text && gradient) // fitted to the new length
        text->SetGradient(&*gradient, &text->GetBounds());
    page->selection.RebuildEffects();
    if (text)
        RedrawArea(GetInkBounds(*text));
    // The areas that changed have been redrawn above, so the commit needn't do it.
    edit.CommitWithoutRedraw();
    return lacking;
}

void CVX_VornWorkspaceUI::AddGlyph(wchar_t character, CVX_VornToolType tool)
{
    // Without a page AddGlyphs gives back nothing, so no message appears then either.
    if (!AddGlyphs({&character, 1}, tool).empty())
        SetStatusMessage(Format(ProgramText(text::NotInThisFont), std::wstring(1, character)));
}

void CVX_VornWorkspaceUI::PasteText(std::wstring_view text)
{
    if (!GetCurrentPage())
        return;
    std::wstring characters;
    for (const wchar_t character : ComposeLetters(text)) {
        // The order of these tests matters: blanks and separators are replaced before the last
        // test throws out control and invisible characters. A carriage return fails them all, so
        // "a\r\nb" becomes "a\nb".
        if (IsBlank(character))
            characters += L' ';
        else if (character == 0x2028 || character == 0x2029) // lines and paragraphs of web pages
            characters += L'\n';
        else if (character == L'\n' || (character >= L' ' && !IsInvisible(character)))
            characters += character;
    }
    const std::wstring lacking = AddGlyphs(characters, GetToolType());
    // Done before the message box, which holds up this method until it is closed.
    UpdateTextObjects();
    if (!lacking.empty())
        ShowMessageBoxById({*this, MB_ICONINFORMATION}, text::Paste, text::NotInThisFont, lacking);
}

bool CVX_VornWorkspaceUI::DeleteTextGlyphs(bool backward)
{
    using Delete = CVX_VornObjectGroupText::Delete;
    EditScope edit{*this, text::DeleteText, Record::Items};
    if (!edit)
        return false;
    CVX_VornObjectGroupText* text = edit.Selection().GetSingleText();
    const Bounds before = text ? GetInkBounds(*text) : Bounds();
    // True is returned even if nothing was deleted: the result only tells that there was a page to
    // edit.
    if (text && text->DeleteAtCaret(backward ? Delete::Before : Delete::After, edit.Undo()) > 0) {
        edit.Selection().RebuildEffects();
        RedrawArea(before);
        RedrawArea(GetInkBounds(*text));
        // Raises the count so that the commit keeps the deletion; with a count of zero it would
        // discard the step.
        edit.MarkChanged();
        edit.CommitWithoutRedraw();
    }
    return true;
}

// ---- Their look ----

namespace {

bool ChangesWholeTexts(CVX_VornToolType tool) // else the letters that are chosen
{
    return tool == CVX_VornToolType::Arrow || tool == CVX_VornToolType::ArrowNode;
}

} // namespace

void CVX_VornWorkspaceUI::SetTextFont(const CVX_VornFont& chosen)
{
    const CVX_VornFont font = chosen; // it may be an entry of a list that changes now
    const bool has_texts = GetSelection() && GetSelection()->IsAllText();
    if (has_texts) {
        EditScope edit{*this, text::SelectFont, Record::Items};
        if (edit.Selection().SetTextFont(font, &GetFontLibrary(), ChangesWholeTexts(GetToolType()), edit.Undo()) > 0)
            edit.Selection().RebuildEffects();
        RefreshFontLists();
    }
    // Applies without a selected text as well, so the next letters typed take this font.
    SetCurrentFont(font);
    font_just_applied = has_texts && GetToolType() == CVX_VornToolType::Text;
}

void CVX_VornWorkspaceUI::SetTextSize(double size)
{
    // Written this way round to refuse NaN too, which a test for size <= 0 would let through.
    if (!(size > 0))
        return;
    if (EditScope edit{*this, text::FontSize, Record::Items}) {
        if (edit.Selection().SetTextSize(size, ChangesWholeTexts(GetToolType()), edit.Undo()) > 0)
            edit.Selection().RebuildEffects();
    }
    SetCurrentTextSize(size);
}

void CVX_VornWorkspaceUI::SetCurrentFont(const CVX_VornFont& font)
{
    CurrentGlyphAttributes.font = font;
    CurrentGlyphAttributes.mixed.font = false;
    Notify(Change::GlyphAttributes);
}

void CVX_VornWorkspaceUI::SetCurrentTextSize(double size)
{
    if (size > 0) {
        CurrentGlyphAttributes.size = size;
        CurrentGlyphAttributes.mixed.size = false;
    }
    // Sent even when the size was refused and nothing has changed, so those who watch it can show
    // the valid size again.
    Notify(Change::GlyphAttributes);
}

void CVX_VornWorkspaceUI::ShowGlyphAttributes(const CVX_GlyphAttributes& attributes)
{
    // Replaces all attributes at once, the marks for mixed values included, whereas the two
    // setters above clear one mark each.
    CurrentGlyphAttributes = attributes;
    Notify(Change::GlyphAttributes);
}

// ---- The lists of fonts ----

void CVX_VornWorkspaceUI::RefreshFontLists()
{
    // The mark is cleared as it is read, so one change of the library is told once, however many
    // callers come by.
    if (std::exchange(GetFontLibrary().changed, false))
        Notify(Change::FontLists);
}

int CVX_VornWorkspaceUI::AddFontToList(const CVX_VornFont& font)
{
    std::vector<std::wstring>& names = GetPreferences().favorite_fonts;
    const int index = GetFontLibrary().AddFont(font);
    // ReloadFonts rebuilds the favorites from these names, so a font is entered only if the
    // library took it, and only once.
    if (index >= 0 && !std::ranges::count(names, font.GetFaceName().ToStdString()))
        names.push_back(font.GetFaceName().ToStdString());
    RefreshFontLists();
    return index;
}

void CVX_VornWorkspaceUI::RemoveFavoriteFont(int index)
{
    const CVX_FontList& favorites = GetFontLibrary().GetList(FontView::Favorites);
    if (index < 0 || index >= std::ssize(favorites))
        return;
    // The name has to be read before the next line removes the entry from the list that favorites
    // refers to.
    std::erase(GetPreferences().favorite_fonts, favorites[index]->GetFaceName().ToStdString());
    GetFontLibrary().RemoveAddedFont(index);
    RefreshFontLists();
}

int CVX_VornWorkspaceUI::AddFileFontToList(const CVX_VornFont& font)
{
    // No name goes into the preferences here, so unlike AddFontToList this doesn't make the font a
    // favorite for later reloads.
    const int index = GetFontLibrary().AddFileFont(font);
    RefreshFontLists();
    return index;
}

void CVX_VornWorkspaceUI::ReloadFonts()
{
    const CVX_VornAppFolderSet& folders = GetAppFolderSet();
    CVX_VornFontLibrary& fonts = GetFontLibrary();
    fonts.Reload(folders.font_downloads, folders.my_fonts, private_font_files_, GetAppFolderFile(L"Fonts"));
    // The favorites are added again by name after the reload. A name that the system no longer
    // knows is skipped but stays in the preferences, so the font returns if it is installed again.
    for (const std::wstring& name : GetPreferences().favorite_fonts) {
        if (const CVX_VornFont* font = fonts.FindSystemFontByName(name))
            fonts.AddFont(*font);
    }
    Notify(Change::Fonts | Change::FontLists);
    DeliverChanges(); // menus and samples point to the old entries
}

bool CVX_VornWorkspaceUI::InstallFontFile(const CVX_FilePath& file)
{
    CVX_VornFont font;
    const bool is_private = EqualsIgnoreCase(file.GetExtension(), L"opf"); // the system can't read these
    // The file must first prove readable; only then is it registered with the system, and an opf
    // file never is. On failure the method leaves before the fonts are reloaded.
    if (!font.CreateFromFile(file) || (!is_private && !AddFontFile(NativePath(file.GetPath())))) {
        ShowErrorMessageById(*this, text::Error, text::TheChosenFontFileCouldNot);
        return false;
    }
    // Must come before ReloadFonts, which passes this list to the library. Loading the same file
    // twice leaves one entry.
    if (is_private)
        private_font_files_.AddUnique(file);
    ReloadFonts();
    ShowMessageBoxById({*this, MB_ICONINFORMATION}, text::LoadFontFile, text::TheFontHasBeenLoaded,
                       font.GetFaceName().ToStdString());
    return true;
}
