#include "document/project/project_info.h"

#include "document/pictures/picture_files.h"
#include "imaging/codecs/image_png.h"
#include "resources/pictures.h"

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

// Pictures

bool CVX_VornProjectPicture::SetFile(const CVX_FilePath& picture)
{
    CVX_Image read;
    if (!PictureFiles::ImportPictureFile(picture, read, 1)) // whether it can be
        return false;
    file = picture;
    name = picture.GetFileName();
    return true;
}

bool CVX_VornProjectPicture::LoadPicture(CVX_Image& picture) const
{
    constexpr int Darker = 230;
    CVX_Image read;
    if (!PictureFiles::ImportPictureFile(file, read) || !picture.Allocate(read.width, read.height, 24))
        return false;
    CopyPixels(read.pixels.data(), read.bitsPerPixel, picture.pixels.data(), 24, size_t(read.width) * read.height);
    if (kind != Video)
        return true;

    for (uint8_t& value : picture.pixels)
        value = static_cast<uint8_t>(std::max(value - Darker, 0));
    CVX_ImagePng mark;
    const auto bytes = FindResourceData(L"GFXX", picture::Play);
    if (mark.LoadFromMemory({reinterpret_cast<const char*>(bytes.data()), bytes.size()})) {
        UnpremultiplyPixels(mark.pixels.data(), mark.bitsPerPixel == 32 ? size_t(mark.width) * mark.height : 0);
        const int width = picture.width * 7 / 10, height = picture.height * 7 / 10;
        const int left = (picture.width - width) / 2, top = (picture.height - height) / 2;
        picture.BlendImage(mark, {left, top, left + width, top + height}, 1);
    }
    return true;
}

bool CVX_VornProjectInfo::SetRequiredPicture(const CVX_FilePath& file)
{
    CVX_VornProjectPicture picture;
    if (!picture.SetFile(file))
        return false;
    picture.name = L"<Required>";
    picture.required = true;
    const auto old = std::ranges::find_if(pictures, &CVX_VornProjectPicture::required);
    if (old != pictures.end())
        *old = std::move(picture);
    else
        pictures.push_back(std::move(picture));
    return true;
}

bool CVX_VornProjectInfo::AddPicture(const CVX_FilePath& file)
{
    CVX_VornProjectPicture picture;
    if (!picture.SetFile(file))
        return false;
    pictures.push_back(std::move(picture));
    return true;
}

bool CVX_VornProjectInfo::RemovePicture(int index)
{
    if (index < 0 || index >= std::ssize(pictures) || pictures[index].required)
        return false;
    pictures.erase(pictures.begin() + index);
    return true;
}

bool CVX_VornProjectInfo::MovePictureUp(int index)
{
    if (index < 1 || index >= std::ssize(pictures))
        return false;
    std::swap(pictures[index - 1], pictures[index]);
    return true;
}

bool CVX_VornProjectInfo::MovePictureDown(int index)
{
    return index < std::ssize(pictures) && MovePictureUp(index + 1);
}

void CVX_VornProjectInfo::RemoveOptionalPictures()
{
    std::erase_if(pictures, [](const CVX_VornProjectPicture& picture) { return !picture.required; });
    if (pictures.size() > 1)
        pictures.erase(pictures.begin(), pictures.end() - 1);
}
