#include "formats/native/vtel_versions.h"

#include "formats/native/vtel_v5.h"
#include "foundation/file_types.h"

#include <map>

namespace {

using Versions = std::map<int, NewVtel>;

template<class Vtel>
std::unique_ptr<CVX_VornVtel> New()
{
    return std::make_unique<Vtel>();
}

Versions& Readers()
{
    static Versions readers;
    return readers;
}

Versions& Writers()
{
    static Versions writers;
    return writers;
}

// The current format is always there.
const bool has_current_format = [] {
    AddVtelReader(5, New<CVX_VornVtelV5>);
    AddVtelWriter(5, New<CVX_VornVtelV5>);
    AddVtelReader(6, New<CVX_VornVtelV6>);
    return true;
}();

std::unique_ptr<CVX_VornVtel> NewFor(const Versions& versions, const CVX_FilePath& path)
{
    for (const int version : {GetFileType(path).version, AnyVersion}) {
        if (const auto found = versions.find(version); found != versions.end())
            return found->second();
    }
    return nullptr;
}

} // namespace

void AddVtelReader(int version, NewVtel create)
{
    Readers()[version] = create;
}

void AddVtelWriter(int version, NewVtel create)
{
    Writers()[version] = create;
}

std::unique_ptr<CVX_VornVtel> NewVtelReaderForFile(const CVX_FilePath& path)
{
    return NewFor(Readers(), path);
}

std::unique_ptr<CVX_VornVtel> NewVtelWriterForFile(const CVX_FilePath& path)
{
    return NewFor(Writers(), path);
}

bool CVX_VornVtelReader::ReadHeader(const CVX_FilePath& path)
{
    vtel = NewVtelReaderForFile(path);
    return vtel && vtel->ReadHeader(path);
}

bool CVX_VornVtelReader::Load(const CVX_FilePath& path, CVX_VornProject& project, VtelLoadOptions options)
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

bool CVX_VornVtelWriter::Save(const CVX_FilePath& path, const CVX_VornProject& project, VtelSaveOptions options)
{
    vtel = NewVtelWriterForFile(path);
    return vtel && vtel->Save(path, project, options);
}
