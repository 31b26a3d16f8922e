#include "formats/native/vtel_versions.h"

#include "formats/native/vtel_v5.h"
#include "platform/system/text.h"

namespace {

struct Version {
    std::wstring extension;
    NewVtel create;
};

template<class Vtel>
std::unique_ptr<CVX_VornVtel> New()
{
    return std::make_unique<Vtel>();
}

std::vector<Version>& Readers()
{
    static std::vector<Version> readers;
    return readers;
}

std::vector<Version>& Writers()
{
    static std::vector<Version> writers;
    return writers;
}

void Add(std::vector<Version>& versions, std::initializer_list<const wchar_t*> extensions, NewVtel create)
{
    for (const wchar_t* extension : extensions)
        versions.push_back({extension, create});
}

// The current format is always there.
const bool has_current_format = [] {
    const auto current = {L"vtel5", L"qd5", L"ypr5", L"ylm5", L"wfo", L"hbtq", L"plenar", L"xnep", L"kzr5", L"sstate"};
    AddVtelReader(current, New<CVX_VornVtelV5>);
    AddVtelWriter(current, New<CVX_VornVtelV5>);
    AddVtelReader({L"vtel6", L"qd6", L"ypr6", L"ylm6", L"kzr6"}, New<CVX_VornVtelV6>);
    return true;
}();

std::unique_ptr<CVX_VornVtel> NewFor(const std::vector<Version>& versions, const CVX_FilePath& path)
{
    for (const std::wstring& extension : {path.GetExtension(), std::wstring(AnyExtension)}) {
        for (const Version& version : versions) {
            if (EqualsIgnoreCase(version.extension, extension))
                return version.create();
        }
    }
    return nullptr;
}

} // namespace

void AddVtelReader(std::initializer_list<const wchar_t*> extensions, NewVtel create)
{
    Add(Readers(), extensions, create);
}

void AddVtelWriter(std::initializer_list<const wchar_t*> extensions, NewVtel create)
{
    Add(Writers(), extensions, create);
}

std::unique_ptr<CVX_VornVtel> NewVtelReaderForFile(const CVX_FilePath& path)
{
    return NewFor(Readers(), path);
}

std::unique_ptr<CVX_VornVtel> NewVtelWriterForFile(const CVX_FilePath& path)
{
    return NewFor(Writers(), path);
}

bool IsDocumentFile(const CVX_FilePath& path)
{
    return std::ranges::any_of(Readers(),
                               [&](const Version& version) { return path.HasExtension({version.extension}); });
}

bool CVX_VornVtelReader::ReadHeader(const CVX_FilePath& path)
{
    vtel = NewVtelReaderForFile(path);
    return vtel && vtel->ReadHeader(path);
}

bool CVX_VornVtelReader::Load(const CVX_FilePath& path, CVX_VornProject& project, unsigned options)
{
    vtel = NewVtelReaderForFile(path);
    return vtel && vtel->Load(path, project, options);
}

bool CVX_VornVtelReader::ReadPreview(const CVX_FilePath& path, CVX_ImagePng& image)
{
    vtel = NewVtelReaderForFile(path);
    return vtel && vtel->ReadPreview(path, image);
}

bool CVX_VornVtelReader::ReadSpoolData(const CVX_FilePath& path, CVX_VornSpoolData& data)
{
    vtel = NewVtelReaderForFile(path);
    return vtel && vtel->ReadSpoolData(path, data);
}

bool CVX_VornVtelWriter::Save(const CVX_FilePath& path, const CVX_VornProject& project, unsigned options)
{
    vtel = NewVtelWriterForFile(path);
    return vtel && vtel->Save(path, project, options);
}
