#include "ui/workspace/file_choices.h"

namespace {

using Keys = std::initializer_list<std::wstring_view>;

void OfferKinds(CVX_FileDialogParams& params, Keys keys)
{
    for (std::wstring_view key : keys)
        params.filters.AddFileType(key);
}

void OfferToRead(CVX_FileDialogParams& params, std::wstring_view together, Keys keys_together, Keys keys)
{
    params.filters.AddFilter(together, keys_together);
    OfferKinds(params, keys);
    params.filters.AddAllFiles();
}

} // namespace

void SetProjectFilters(CVX_FileDialogParams& params)
{
    const Keys projects = {L"*.vtel5", L"*.vtel4", L"*.vtel3", L"*.vtel2", L"*.vtel"};
    OfferToRead(params, L"All Vornatel Projects (*.vtel5, *.vtel4, *.vtel3, *.vtel2, *.vtel)", projects, projects);
}

void SetReadableFilters(CVX_FileDialogParams& params)
{
    OfferToRead(
        params, L"Readable Files (*.svg, *.vtel, *.pdf, *.eps, *.ai, *.wpc)",
        {L"*.svg", L"*.pdf", L"*.eps", L"*.wpc", L"*.ai", L"*.vtel", L"*.vtel2", L"*.vtel3", L"*.vtel4"},
        {L"*.svg", L"*.vtel5", L"*.vtel4", L"*.vtel3", L"*.vtel2", L"*.vtel", L"*.pdf", L"*.eps", L"*.ai", L"*.wpc"});
}

void SetImageFilters(CVX_FileDialogParams& params)
{
    const Keys pictures = {L"*.bmp", L"*.gif", L"*.jpg", L"*.png", L"*.tiff"};
    OfferToRead(params, L"Readable Files (*.bmp, *.gif, *.jpg, *.png, *.tiff)", pictures, pictures);
}

void SetFontFilters(CVX_FileDialogParams& params)
{
    const Keys fonts = {L"*.ttf", L"*.otf", L"*.opf"};
    OfferToRead(params, L"Readable Files (*.ttf, *.otf, *.opf)", fonts, fonts);
}

void SetProjectFilter(CVX_FileDialogParams& params)
{
    OfferKinds(params, {L"*.vtel5"});
}

void SetExportFilters(CVX_FileDialogParams& params)
{
    OfferKinds(params, {L"*.svg", L"*.bmp", L"*.gif", L"*.jpg", L"*.png", L"*.tiff"});
}
