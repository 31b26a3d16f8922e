/*
 * Fills a file dialog's filters from one list of picture patterns, so the joint filter and the
 * single ones agree.
 */
#include "ui/workspace/file_choices.h"

void SetImageFilters(CVX_FileDialogParams& params)
{
    const std::initializer_list<std::wstring_view> pictures = {L"*.bmp", L"*.gif", L"*.jpg", L"*.png", L"*.tiff"};
    params.filters.AddFilter(L"Readable Files (*.bmp, *.gif, *.jpg, *.png, *.tiff)", pictures);
    for (const std::wstring_view key : pictures)
        params.filters.AddFileType(key);
    params.filters.AddAllFiles();
}
