#include "document/project_info.h"

#include <algorithm>

void CVX_VornProjectInfo::Clear()
{
    RemoveOptionalPictures();
    CVX_VornProjectInfo empty;
    empty.status = status;
    empty.pictures = std::move(pictures);
    empty.upload_package = std::move(upload_package);
    *this = std::move(empty);
}

bool CVX_VornProjectInfo::HasNotes() const
{
    const CVX_WideBuffer* const texts[] = {&title, &email, &website, &notes, &author};
    return std::ranges::any_of(texts, [](const CVX_WideBuffer* text) { return !text->IsEmpty(); });
}

void CVX_VornProjectInfo::RemoveOptionalPictures()
{
    std::erase_if(pictures, [](const CVX_VornProjectPicture& picture) { return !picture.required; });
    if (pictures.size() > 1)
        pictures.erase(pictures.begin(), pictures.end() - 1);
}
