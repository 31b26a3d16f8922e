#include "resources/dialogs/main_window.h"
#include "ui/canvas/control_mat.h"
#include "ui/file_dialogs/file_dialogs.h"
#include "ui/main_window/main_window.h"
#include "ui/toolkit/controls/edit_box_measure.h"
#include "ui/toolkit/file_dialog.h"

namespace {

class FontSizeDialog : public CVX_Dialog {
public:
    double size = 1;

protected:
    void BindControls() override { box_.Attach(dialog::font_size::Size, *this); }
    void DataToControls() override { box_.SetValue(size, 0, 2); }
    bool ControlsToData() override
    {
        size = box_.GetValue().value_or(0);
        return true;
    }

private:
    CVX_ControlEditBoxMeasure box_;
};

template<int inches>
void OnTextSizeCommand(MainWindow& window)
{
    window.SetTextSize(inches);
}

void OnCustomTextSize(MainWindow& window)
{
    FontSizeDialog dialog;
    if (dialog.DoModal(dialog::font_size::Template, window) == IDOK)
        window.SetTextSize(dialog.size);
}

void InstallFonts(MainWindow& window)
{
    CVX_FileDialogParams params;
    params.filters.AddFilter(L"Font Files (*.ttf, *.otf, *.opf)", {L"*.ttf", L"*.otf", L"*.opf"});
    params.filters.AddFileType(L"*.ttf");
    params.filters.AddFileType(L"*.otf");
    params.filters.AddAllFiles();
    if (const auto chosen = ChooseFilesToOpen(params, window))
        window.InstallFontFile(chosen->paths.front());
}

constexpr Command commands[] = {
    {command::TextSize1, OnTextSizeCommand<1>},
    {command::TextSize2, OnTextSizeCommand<2>},
    {command::TextSize3, OnTextSizeCommand<3>},
    {command::TextSize4, OnTextSizeCommand<4>},
    {command::TextSize5, OnTextSizeCommand<5>},
    {command::TextSize6, OnTextSizeCommand<6>},
    {command::TextSize7, OnTextSizeCommand<7>},
    {command::TextSize8, OnTextSizeCommand<8>},
    {command::TextSize9, OnTextSizeCommand<9>},
    {command::TextSize10, OnTextSizeCommand<10>},
    {command::TextSizeCustom, OnCustomTextSize},
    {command::LoadFontFile, InstallFonts},
    {command::FontPreview, Open<OnFontPreview>, [](const CommandState& state) { return state.text; }},
};

} // namespace

CommandTable TextCommands()
{
    return commands;
}

bool OnFontMenuCommand(MainWindow& window, int id)
{
    const CVX_FontList& fonts = window.GetFontLibrary().GetList(FontView::All);
    const auto index = static_cast<size_t>(id - command::FirstFont);
    if (index >= fonts.size())
        return false;
    window.SetTextFont(*fonts[index]);
    window.font_just_applied = false;
    window.GetMatUI().UpdateSelectionRect();
    return true;
}
