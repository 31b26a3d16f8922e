/*
 * Offers the fonts of a chosen list, narrowed by a search text, and shows the characters of the
 * selected font as pictures to click onto the page. Refresh copies the matching fonts into
 * samples_ and the rows, then goes through SelectCurrentFont and ShowSelectedFont to the character
 * grid. A row that the user picks goes to the workspace as the text font, and changes in the
 * workspace come back through the watch. Rows and samples_ share their numbers, and
 * holds_notifications_ keeps a selection made by code from going out as the user's choice.
 */
#include "ui/library/font_view.h"

#include "document/text/font_cache.h"
#include "document/text/glyph_attributes.h"
#include "imaging/graphics_context.h"
#include "platform/system/text.h"
#include "resources/dialogs/library.h"
#include "resources/icons.h"
#include "resources/strings/library.h"
#include "resources/strings/panels.h"
#include "ui/workspace/workspace.h"

#include <algorithm>

namespace {
constexpr int gap = 6, search_icon_width = 20, character_size = 40;

// Ignores case. An empty part needs its own test: the search would find it as an empty range,
// which looks the same as no match.
bool Holds(std::wstring_view name, std::wstring_view part)
{
    return part.empty() || !std::ranges::search(name, part, {}, ToLower, ToLower).empty();
}

} // namespace

// ---- The characters ----

LibraryFontView::CharacterGrid::CharacterGrid(CVX_VornWorkspaceUI& workspace)
    : PictureGrid(character_size, false), workspace_(workspace)
{
}

void LibraryFontView::CharacterGrid::ShowFont(const CVX_VornFont* font)
{
    // The watch leads here after changes that leave the face alone, so the characters are not
    // listed again for the same one.
    if (font && font_ && font->SameFace(*font_))
        return;
    // A copy, since the caller's font lies in samples_, which the next Refresh replaces while this
    // grid still draws from it.
    font_ = font ? std::optional(*font) : std::nullopt;
    const OpenedFont opened = font ? font->OpenFace() : OpenedFont();
    characters_ = opened ? opened.face->ListCharacters(L'!') : std::vector<uint16_t>();
    Reset(static_cast<int>(characters_.size()));
}

// All letters of a font stand on one line and keep their sizes, unless they would not fit.
PictureGrid::Picture LibraryFontView::CharacterGrid::MakePicture(int index)
{
    const OpenedFont opened = font_->OpenFace();
    const FontLetter* letter = opened ? opened.GetLetter(characters_[index]) : nullptr;
    auto picture = std::make_unique<CVX_GraphicsContext>();
    if (!letter || !picture->Create(character_size, character_size, SurfaceKind::Window))
        return nullptr;
    picture->FillAll(0xFFFFFF);

    const Bounds& bounds = letter->outline.outlineBounds;
    constexpr double room = character_size - 4;
    // With an em of 1000 and a letter of 700 by 900 units, the em decides: 36 / 1250 = 0.0288. A
    // letter 2000 units wide gets 36 / 2000 = 0.018 instead.
    const double scale = room / std::max({opened.face->em * 1.25, bounds.Width(), bounds.Height()});
    // Outlines have y upwards, so bounds.top is the lowest edge. The usual baseline is 29.6; at
    // scale 0.0288 a letter that reaches down to -400 lifts it to 38 - 11.52 = 26.48. The outer
    // max keeps the upper edge at 2 or below, and the lower edge still fits because the scaled
    // height is at most 36.
    const double baseline =
        std::max(std::min(character_size * 0.74, 2 + room + bounds.top * scale), 2 + bounds.bottom * scale);
    cairo_t* cairo = picture->Cairo();
    cairo_save(cairo);
    cairo_translate(cairo, character_size / 2.0 - (bounds.left + bounds.right) / 2 * scale, baseline);
    cairo_scale(cairo, scale, -scale);
    for (const auto& contour : letter->outline.Subpaths())
        contour->AddTo(*picture);
    // The path keeps its place in pixels after this, while the line width below is no longer
    // scaled with the letter.
    cairo_restore(cairo);
    cairo_set_line_width(cairo, 1);
    cairo_set_fill_rule(cairo, CAIRO_FILL_RULE_WINDING);
    picture->SetSourceRgb(0x202020);
    if (opened.face->single_line)
        picture->Stroke();
    else
        picture->Fill();
    return picture;
}

void LibraryFontView::CharacterGrid::OnLButtonDown(int x, int y, UINT)
{
    const int index = FindCell(x, y);
    if (index < 0 || !workspace_.GetCurrentPage())
        return;
    const wchar_t character = characters_[index];
    // The grid can show another font than the current one, as when the current font is not in the
    // list and the old row stays selected.
    if (!CurrentGlyphAttributes.font.SameFace(*font_))
        workspace_.SetCurrentFont(*font_);
    workspace_.AddGlyph(character, workspace_.GetToolType());
    workspace_.UpdateTextObjects();
}

// ---- The window ----

LibraryFontView::LibraryFontView(CVX_VornWorkspaceUI& workspace)
    : workspace_(workspace), characters_(workspace),
      watch_(workspace, Change::Fonts | Change::FontLists | Change::GlyphAttributes, [this](Changes changes) {
          // Favorites or downloads can gain or lose rows when the lists change, but the list of
          // all fonts does so only with the fonts themselves. Otherwise it is enough to move the
          // selection.
          if (changes.Has(Change::Fonts) || (changes.Has(Change::FontLists) && GetList() != FontView::All))
              Refresh();
          else
              SelectCurrentFont();
      })
{
}

// The window goes while the members and overrides that its messages use still exist.
LibraryFontView::~LibraryFontView()
{
    DestroyWindow();
}

// The rows stay empty until the owner calls Refresh.
bool LibraryFontView::Create(const CVX_Dialog& parent, const CVX_Rect& area)
{
    return CreateChild(dialog::font_view::Template, &area, parent, true);
}

void LibraryFontView::BindControls()
{
    search_box_.Attach(SearchBox, *this);
    lists_.Attach(Lists, *this);
    // The order has to match the values of FontView, as GetList turns the selected number into
    // one.
    for (const TextId name : {text::All, text::Favorites, text::ThisProject, text::Downloaded})
        lists_.AddStringById(name);
    lists_.SetCurSel(0);
    favorite_.Attach(Favorite, *this);
    fonts_.Attach(Fonts, *this);
    fonts_.AddColumn({}, 100);
    fonts_.AddColumn({}, 100);
    characters_.Attach(Characters, ScrollBar, *this);
    tooltips_.CreateTooltipWindow(*this);
    tooltips_.AddTooltipById(search_box_, text::SearchFontNames);
    tooltips_.AddTooltipById(favorite_, text::AddToFavorites);
}

void LibraryFontView::OnSize(int width, int height)
{
    constexpr int sample_width = 92;
    // A width of 600 gives the left side 270; 400 would give 180 and is raised to 230, and 1000
    // would give 450 and is cut to 380.
    const int side = std::clamp(width * 9 / 20, 230, 380), row = theme::ControlHeight;
    const int lists_left = (side - row) / 2;
    search_box_.SetRect({search_icon_width, 0, lists_left - 4, row});
    lists_.SetRect({lists_left, 0, side - row - 4, row});
    favorite_.SetRect({side - row, 0, side, row});
    fonts_.SetRect({0, row + gap, side, height});
    fonts_.SetColumnWidth(0, side - theme::ScrollBarWidth - 4 - sample_width);
    fonts_.SetColumnWidth(1, sample_width);
    characters_.Place({side + gap, 0, width, height});
}

void LibraryFontView::OnPaint(HDC dc)
{
    theme::DrawIcon(dc, {0, 0, 16, theme::ControlHeight}, search_icon_.Get(), {});
}

bool LibraryFontView::OnDrawItem(ItemId id, const DrawnItem& item)
{
    if (id == Fonts)
        samples_.Draw(item.row, item, theme::Field);
    return id == Fonts;
}

// ---- The fonts ----

FontView LibraryFontView::GetList() const
{
    return FontView{std::max(lists_.GetCurSel(), 0)};
}

void LibraryFontView::Refresh()
{
    const std::wstring searched = search_box_.GetText();
    CVX_FontList shown;
    for (const auto& font : workspace_.GetFontLibrary().GetList(GetList())) {
        if (Holds(font->GetFaceName(), searched))
            shown.push_back(std::make_unique<CVX_VornFont>(*font));
    }
    holds_notifications_ = true;
    // Old rows go before samples_ changes and new ones come after it, so that no row is drawn with
    // the sample of another list.
    fonts_.DeleteAllItems();
    samples_.Prepare(shown);
    for (const auto& font : shown)
        fonts_.InsertItem({.index = fonts_.GetItemCount(), .text = font->GetFaceName().ToStdString()});
    holds_notifications_ = false;

    const bool removes = GetList() == FontView::Favorites;
    favorite_.SetIconById(removes ? icon::RemoveFavorite : icon::AddFavorite);
    tooltips_.ChangeTooltipById(favorite_, removes ? text::RemoveFromFavorites : text::AddToFavorites);
    characters_.SetEmptyText(Format(ProgramText(!shown.empty()     ? text::ChooseAFontToSeeIts
                                                : searched.empty() ? text::ThereAreNoFontsInThis
                                                                   : text::NothingMatches),
                                    searched));
    SelectCurrentFont();
}

void LibraryFontView::SelectCurrentFont()
{
    for (int index = 0; index < samples_.GetCount(); ++index) {
        // A row that is already selected is left alone, which also spares the user a scroll. If no
        // row has the current font, the selection stays as it was.
        if (!samples_.GetFont(index)->SameFace(CurrentGlyphAttributes.font) || index == fonts_.GetSelectedIndex())
            continue;
        holds_notifications_ = true;
        fonts_.SelectItem(index);
        fonts_.ScrollIntoView(index);
        holds_notifications_ = false;
        break;
    }
    ShowSelectedFont();
}

void LibraryFontView::ShowSelectedFont()
{
    characters_.ShowFont(GetSelectedFont());
    favorite_.Enable(GetSelectedFont() != nullptr);
}

void LibraryFontView::ToggleFavorite()
{
    const CVX_VornFont* font = GetSelectedFont();
    // The selected font is a copy, so the library's own one is looked up by name for the removal.
    if (font && GetList() == FontView::Favorites)
        workspace_.RemoveFavoriteFont(workspace_.GetFontLibrary().FindAddedFontByName(*font));
    else if (font)
        workspace_.AddFontToList(*font);
}

bool LibraryFontView::OnCommand(ItemId id, Notice notice)
{
    if ((id == SearchBox && notice == Notice::Edited) || (id == Lists && notice == Notice::Chosen))
        Refresh();
    else if (id == Favorite && notice == Notice::Clicked)
        ToggleFavorite();
    else
        return false;
    return true;
}

void LibraryFontView::OnRowChanged(ItemId id, RowChange change, int row)
{
    const CVX_VornFont* font = samples_.GetFont(row);
    // The loss of a selection is ignored too, so the grid does not go blank between the old row
    // and the new one.
    if (id != Fonts || change != RowChange::Selected || holds_notifications_ || !font)
        return;
    workspace_.SetTextFont(*font);
    // If the watch has already shown this font, ShowFont returns at once.
    ShowSelectedFont();
}
