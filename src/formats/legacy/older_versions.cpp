#include "formats/legacy/v1/vtel_v1.h"
#include "formats/legacy/vtel_v2.h"
#include "formats/legacy/vtel_v3.h"
#include "formats/legacy/vtel_v4.h"
#include "formats/native/vtel_versions.h"

template<class Vtel>
static std::unique_ptr<CVX_VornVtel> New()
{
    return std::make_unique<Vtel>();
}

void RegisterOlderVersions()
{
    const auto version_4 = {L"vtel4", L"qd4", L"ypr4", L"ylm4"};
    AddVtelReader({L"vtel"}, New<CVX_VornVtelV1>);
    AddVtelReader({L"vtel2"}, New<CVX_VornVtelV2>);
    AddVtelReader({L"vtel3", AnyExtension}, New<CVX_VornVtelV3>);
    AddVtelReader(version_4, New<CVX_VornVtelV4>);
    AddVtelWriter({L"vtel2"}, New<CVX_VornVtelV2>);
    AddVtelWriter({L"vtel3"}, New<CVX_VornVtelV3>);
    AddVtelWriter(version_4, New<CVX_VornVtelV4>);
}
