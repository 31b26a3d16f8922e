/*
 * Runs the modal window in which a colour is picked. The dialog's color is the one value behind
 * the controls: sliders, hex box, samples and palettes pass a new colour to SetCurrentColor, which
 * places the map's markers and refreshes the rest. Dragging in the map or the hue bar goes the
 * other way, from the markers through UpdateColorFromMap to color. The caller's colour is written
 * only after OK.
 */
#include "ui/toolkit/color_picker/color_picker.h"

#include "resources/dialogs/toolkit.h"
#include "resources/icons.h"
#include "resources/strings/general.h"
#include "ui/toolkit/color_picker/picker_controls.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/controls/slider_with_box.h"
#include "ui/toolkit/controls/static_text.h"
#include "ui/toolkit/controls/tab.h"
#include "ui/toolkit/dialog.h"

#include <cmath>
#include <cwchar>

namespace {

using ColorBox = CVX_ControlColorPickerColorBox;
using PickHandler = std::function<void(const CVX_VornColor&)>;

// The values serve as indexes into models and as positions in the model list, so all three must
// keep the same order.
enum class Model { Cmyk = 0, Hsv = 1, Rgb = 2 };

struct ModelRows {
    const wchar_t* name;
    std::array<const wchar_t*, 4> labels; // null: the row is hidden
    std::array<double, 4> maxima;
};
constexpr ModelRows models[] = {{L"CMYK", {L"C:", L"M:", L"Y:", L"K:"}, {100, 100, 100, 100}},
                                {L"HSL", {L"H:", L"S:", L"V:", nullptr}, {360, 100, 100, 100}},
                                {L"RGB", {L"R:", L"G:", L"B:", nullptr}, {255, 255, 255, 100}}};

constexpr std::array<uint32_t, 26> basic_colors = {0xFF8080, 0xFF0000, 0x800000, 0xFF8000, 0xFF8040, 0xFFFF80, 0xFFFF00,
                                                   0x80FF00, 0x00FF00, 0x008000, 0x0080FF, 0x0000FF, 0x000080, 0x8000FF,
                                                   0x400080, 0xFF80FF, 0xFF00FF, 0xFFFFFF, 0xEEEEEE, 0xCCCCCC, 0xAAAAAA,
                                                   0x888888, 0x666666, 0x444444, 0x222222, 0x000000};

// Takes 0xRRGGBB, whereas a COLORREF holds red in its lowest byte: 0xFF8000 gives red 255, green
// 128, blue 0. Higher bits are dropped.
CVX_VornColor FromHex(unsigned long hex)
{
    return CVX_VornColor::FromColorRef(RGB(hex >> 16 & 255, hex >> 8 & 255, hex & 255));
}

std::array<double, 4> ToComponents(const CVX_VornColor& color, Model model)
{
    const uint32_t packed = color.ToColorRef();
    if (model == Model::Rgb)
        return {1.0 * GetRValue(packed), 1.0 * GetGValue(packed), 1.0 * GetBValue(packed)};
    if (model == Model::Hsv) {
        const HsvColor hsv = RgbToHsv({color.red, color.green, color.blue});
        // The tiny addition keeps a hue that arithmetic left just under a whole degree, such as
        // 119.9999999999, at 120 instead of 119.
        return {std::floor(hsv.hue + 1e-9), 100 * hsv.saturation, 100 * hsv.value};
    }
    // A CMYK colour shows its own inks; working them out from RGB could split the black
    // differently.
    if (color.mode == ColorMode::Cmyk)
        return {100 * color.cyan, 100 * color.magenta, 100 * color.yellow, 100 * color.black};
    // Black is what the brightest part lacks, and the inks are relative to that part: red 0.5,
    // green 0.25, blue 0 gives C 0, M 50, Y 100, K 50. For black itself the inks are 0, which
    // avoids a division by zero.
    const double light = std::max({color.red, color.green, color.blue});
    const auto ink = [&](double part) { return light > 0 ? 100 * (light - part) / light : 0; };
    return {ink(color.red), ink(color.green), ink(color.blue), 100 * (1 - light)};
}

// Reverses ToComponents: percentages become fractions, while hue stays in degrees. The fourth part
// counts only for CMYK, so the value of the hidden slider doesn't matter.
CVX_VornColor FromComponents(const std::array<double, 4>& parts, Model model)
{
    CVX_VornColor color;
    if (model == Model::Cmyk) {
        color.mode = ColorMode::Cmyk;
        color.SetCmyk(parts[0] / 100, parts[1] / 100, parts[2] / 100, parts[3] / 100);
    } else if (model == Model::Hsv) {
        color.mode = ColorMode::Hsv;
        color.SetHsv(parts[0], parts[1] / 100, parts[2] / 100);
    } else {
        color.SetRgb(parts[0] / 255, parts[1] / 255, parts[2] / 255);
    }
    return color;
}

// ---- The page "General" ----

class CVX_ColorPickerModelsPane : public CVX_Dialog {
public:
    CVX_ColorPickerModelsPane(PickHandler pick, const std::function<void()>& dragged) : pick_(std::move(pick))
    {
        // Both are redrawn whichever was dragged, since the map's ground depends on the hue that
        // the bar sets.
        map_.on_change = bar_.on_change = [this, dragged] {
            Redraw();
            dragged();
        };
    }

    void Redraw()
    {
        map_.Invalidate();
        bar_.Invalidate();
    }

    // Map and bar hold references to it, so each sees what the other changes, and the pane must
    // not be copied or moved.
    HsvColor place; // of the markers

private:
    using enum dialog::color_models::Item;

    void BindControls() override
    {
        map_.Attach(Map, *this);
        bar_.Attach(HueBar, *this);
        for (size_t i = 0; i < boxes_.size(); ++i) {
            // The first box has an id of its own; the others count on from SecondBox, so index 25
            // is SecondBox + 24.
            boxes_[i].Attach(i == 0 ? FirstBox : ItemId(SecondBox + static_cast<int>(i) - 1), *this);
            boxes_[i].SetColor(FromHex(basic_colors[i]));
            boxes_[i].on_click = [this, i] { pick_(boxes_[i].GetColor()); };
        }
    }

    PickHandler pick_;
    CVX_ControlColorPickerModelMap map_{place};
    CVX_ControlColorPickerModelBar bar_{place};
    std::array<ColorBox, basic_colors.size()> boxes_;
};

// ---- The page "Palettes" ----

class CVX_ColorPickerSwatchPane : public CVX_Dialog {
public:
    explicit CVX_ColorPickerSwatchPane(const PickHandler& pick)
    {
        list_.content.on_pick = grid_.content.on_pick = pick;
    }

private:
    using enum dialog::color_swatches::Item;

    // One way to show the palette, with what scrolls it and the button that chooses it.
    struct View {
        explicit View(PaletteView::Form form) : content(form) {}

        PaletteView content;
        CVX_ControlScrollBar bar;
        CVX_ControlScrollView scrolling;
        CVX_ControlRadioButton button;
    };

    void Bind(View& view, ItemId content, ItemId bar, ItemId button, IconId icon);
    void OnInitDialog() override;
    bool OnCommand(ItemId id, Notice notice) override;
    void SelectPalette();
    void ShowView(const View& shown);

    CVX_ControlDropList palettes_;
    CVX_ControlStaticText name_;
    View list_{PaletteView::Form::List}, grid_{PaletteView::Form::Grid};
};

// The controls are attached first, then content and scroll view are told of each other;
// PaletteView needs its scroll view as soon as a palette is set.
void CVX_ColorPickerSwatchPane::Bind(View& view, ItemId content, ItemId bar, ItemId button, IconId icon)
{
    view.content.Attach(content, *this);
    view.bar.Attach(bar, *this);
    view.button.Attach(button, *this);
    view.button.SetIcon(icon);
    view.scrolling.SetRowHeight(PaletteView::cell_size);
    view.scrolling.SetContent(view.content);
    view.content.SetScrollView(view.scrolling);
    view.scrolling.SetBars(&view.bar);
}

void CVX_ColorPickerSwatchPane::OnInitDialog()
{
    Bind(list_, List, ListBar, AsList, icon::ListView);
    Bind(grid_, Grid, GridBar, AsGrid, icon::GridView);
    name_.Attach(Name, *this);
    // Only the grid needs this, as the list writes the names beside the colours.
    grid_.content.on_hover = [this](const std::wstring& name) { name_.SetText(name); };
    palettes_.Attach(Palettes, *this);
    // Added in the order of GetPaletteList, because SelectPalette uses the position as an index
    // there.
    for (const CVX_Palette& palette : GetPaletteList().palettes)
        palettes_.AddString(palette.name);
    palettes_.SetCurSel(0);
    SelectPalette();
}

bool CVX_ColorPickerSwatchPane::OnCommand(ItemId id, Notice notice)
{
    if (id == Palettes && notice == Notice::Chosen)
        SelectPalette();
    else if (id == AsList || id == AsGrid)
        ShowView(id == AsList ? list_ : grid_);
    return true;
}

void CVX_ColorPickerSwatchPane::SelectPalette()
{
    // A negative index means that nothing is selected; the views then keep what they have.
    if (const int index = palettes_.GetCurSel(); index >= 0) {
        for (View* view : {&list_, &grid_})
            view->content.SetPalette(GetPaletteList().palettes[static_cast<size_t>(index)]);
    }
    ShowView(grid_);
}

void CVX_ColorPickerSwatchPane::ShowView(const View& shown)
{
    for (View* view : {&list_, &grid_}) {
        view->scrolling.Show(view == &shown);
        view->button.SetChecked(view == &shown);
    }
    // The name belonged to a colour of the view or palette shown before.
    name_.SetText(L"");
}

// ---- The window ----

class CVX_ColorPickerDialog : public CVX_Dialog {
public:
    CVX_ColorPickerDialog(const CVX_VornColor& old_color, Model first_model) : color(old_color), model(first_model) {}

    CVX_VornColor color;
    Model model;

private:
    using enum dialog::color_picker::Item;
    static constexpr ItemId sliders[] = {FirstSlider, SecondSlider, ThirdSlider, FourthSlider};

    void BindControls() override;
    void BindCustomColors();
    void InitControls() override;
    void DataToControls() override;
    bool ControlsToData() override;
    bool OnCommand(ItemId id, Notice notice) override;
    bool OnValueChanged(int value, CVX_Control& control) override;

    void ConfigureModel();
    void SetCurrentColor(const CVX_VornColor& picked);
    void UpdateColorFromMap();
    void UpdateColorFromSliders();
    void UpdateControlsFromColor();
    void TakeHex();
    std::wstring FormatHex() const;

    // Must be declared above the panes, which copy it while they are being built.
    const PickHandler pick_ = [this](const CVX_VornColor& picked) { SetCurrentColor(picked); };
    CVX_ColorPickerModelsPane models_pane_{pick_, [this] { UpdateColorFromMap(); }};
    CVX_ColorPickerSwatchPane swatch_pane_{pick_};
    CVX_ControlTab tabs_;
    ColorBox old_, new_;
    CVX_ControlDropList model_list_;
    std::array<CVX_ControlStaticText, 4> labels_;
    std::array<SliderWithBox, 4> rows_;
    CVX_ControlStaticText hex_label_;
    CVX_ControlEditBox hex_;
    std::array<ColorBox, std::tuple_size_v<CustomColors>> custom_;
    // The box that AddCustom fills; the first one until another is clicked.
    size_t selected_custom_ = 0;
};

void CVX_ColorPickerDialog::BindControls()
{
    tabs_.Attach(Tabs, *this);
    old_.Attach(Old, *this);
    new_.Attach(New, *this);
    for (ColorBox* sample : {&old_, &new_})
        sample->on_click = [this, sample] { SetCurrentColor(sample->GetColor()); };
    model_list_.Attach(Models, *this);
    for (int i = 0; i < 4; ++i) {
        labels_[i].Attach(ItemId(FirstLabel + i), *this);
        rows_[i].Attach(*this, sliders[i], ItemId(FirstBox + i), {});
        rows_[i].change_event.AddHandler([this](double) { UpdateColorFromSliders(); });
    }
    hex_label_.Attach(HexLabel, *this);
    hex_.Attach(Hex, *this);
    hex_.ReportTo(*this);
    BindCustomColors();
}

void CVX_ColorPickerDialog::BindCustomColors()
{
    for (size_t i = 0; i < custom_.size(); ++i) {
        custom_[i].Attach(ItemId(FirstCustom + static_cast<int>(i)), *this);
        custom_[i].SetColor(GetCustomColors()[i]);
        custom_[i].on_click = [this, i] {
            SetCurrentColor(custom_[i].GetColor());
            // Unmarks first and then marks, so that a second click on the same box leaves it
            // marked.
            custom_[std::exchange(selected_custom_, i)].SetSelected(false);
            custom_[i].SetSelected(true);
        };
    }
}

void CVX_ColorPickerDialog::InitControls()
{
    for (const ModelRows& entry : models)
        model_list_.AddString(entry.name);
    models_pane_.CreateModeless(dialog::color_models::Template, *this);
    swatch_pane_.CreateModeless(dialog::color_swatches::Template, *this);
    tabs_.AddDialogPageById(models_pane_, text::General);
    tabs_.AddDialogPageById(swatch_pane_, text::Palettes);
    tabs_.selection_event.AddHandler([this](CVX_ControlTab& tabs) {
        for (SliderWithBox& row : rows_)
            row.Enable(tabs.GetSelectedPage() == 0);
    });
}

void CVX_ColorPickerDialog::DataToControls()
{
    old_.SetColor(color);
    model_list_.SetCurSel(static_cast<int>(model));
    // Sets the ranges before SetCurrentColor fills in the values and places the markers.
    ConfigureModel();
    SetCurrentColor(color);
}

bool CVX_ColorPickerDialog::ControlsToData()
{
    // A hex value may still be waiting in the box when OK is pressed.
    TakeHex();
    return true;
}

bool CVX_ColorPickerDialog::OnCommand(ItemId id, Notice notice)
{
    if (id == Models && notice == Notice::Chosen) {
        model = static_cast<Model>(model_list_.GetCurSel());
        // Another model only shows the colour differently; color itself stays.
        ConfigureModel();
    } else if (id == AddCustom) {
        // Goes into the shared custom colours at once, so it stays even if the window is
        // cancelled.
        custom_[selected_custom_].SetColor(GetCustomColors()[selected_custom_] = color);
    }
    return CVX_Dialog::OnCommand(id, notice);
}

bool CVX_ColorPickerDialog::OnValueChanged(int, CVX_Control& control)
{
    if (control == hex_)
        TakeHex();
    return true;
}

void CVX_ColorPickerDialog::ConfigureModel()
{
    const ModelRows& shown = models[static_cast<size_t>(model)];
    for (size_t i = 0; i < rows_.size(); ++i) {
        labels_[i].SetText(shown.labels[i] ? shown.labels[i] : L"");
        rows_[i].SetRange({0, shown.maxima[i]});
        rows_[i].Show(shown.labels[i] != nullptr);
    }
    hex_label_.Show(model == Model::Rgb);
    hex_.Show(model == Model::Rgb);
    // New ranges need the values set again, in the units of the new model.
    UpdateControlsFromColor();
}

void CVX_ColorPickerDialog::SetCurrentColor(const CVX_VornColor& picked)
{
    // Copied first, as picked may refer to the colour inside new_, which is overwritten below.
    color = picked;
    models_pane_.place = RgbToHsv({color.red, color.green, color.blue});
    models_pane_.Redraw();
    UpdateControlsFromColor();
}

void CVX_ColorPickerDialog::UpdateColorFromMap()
{
    // The markers are not worked out from color again here: at saturation or value 0 the RGB parts
    // no longer tell the hue, and the bar's marker would jump during the drag.
    const HsvColor& place = models_pane_.place;
    color.SetHsv(place.hue, place.saturation, place.value);
    UpdateControlsFromColor();
}

void CVX_ColorPickerDialog::UpdateColorFromSliders()
{
    // All rows are read, whichever moved, so the others count with the rounded values they were
    // given.
    SetCurrentColor(
        FromComponents({rows_[0].GetValue(), rows_[1].GetValue(), rows_[2].GetValue(), rows_[3].GetValue()}, model));
}

void CVX_ColorPickerDialog::UpdateControlsFromColor()
{
    const std::array<double, 4> parts = ToComponents(color, model);
    // Only the display is rounded: magenta 0.333 shows as 33, but color keeps 0.333 until
    // something sets it anew.
    for (size_t i = 0; i < rows_.size(); ++i)
        rows_[i].SetValue(std::round(parts[i]));
    hex_.SetText(FormatHex());
    new_.SetColor(color);
}

std::wstring CVX_ColorPickerDialog::FormatHex() const
{
    const uint32_t packed = color.ToColorRef();
    return Format(L"%02X%02X%02X", int{GetRValue(packed)}, int{GetGValue(packed)}, int{GetBValue(packed)});
}

// Only passing through the box changes nothing. Colours are often pasted with their "#".
void CVX_ColorPickerDialog::TakeHex()
{
    const std::wstring text = hex_.GetText();
    // Hex has just 8 bits a part and no inks, so reading back an unchanged text would coarsen the
    // colour. "#ff8000" is read from its second character, up to the first one that isn't a hex
    // digit.
    if (model == Model::Rgb && text != FormatHex())
        SetCurrentColor(FromHex(std::wcstoul(text.c_str() + text.starts_with(L'#'), nullptr, 16)));
}

} // namespace

bool RunColorPicker(CVX_Window parent, CVX_VornColor& color)
{
    // Outlives the call, and changes only with OK.
    static Model last_model = Model::Rgb;
    CVX_ColorPickerDialog dialog(color, last_model);
    if (dialog.DoModal(dialog::color_picker::Template, parent) != IDOK)
        return false;
    color = dialog.color;
    last_model = dialog.model;
    return true;
}
