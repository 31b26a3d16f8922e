/*
 * Registers readers for versions 1 to 4 and writers for 2 to 4, as version 1 is only read; the
 * reader of version 3 also takes AnyVersion. Each call of New makes a fresh object.
 */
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
    AddVtelReader(1, New<CVX_VornVtelV1>);
    AddVtelReader(2, New<CVX_VornVtelV2>);
    AddVtelReader(3, New<CVX_VornVtelV3>);
    AddVtelReader(4, New<CVX_VornVtelV4>);
    AddVtelReader(AnyVersion, New<CVX_VornVtelV3>);
    AddVtelWriter(2, New<CVX_VornVtelV2>);
    AddVtelWriter(3, New<CVX_VornVtelV3>);
    AddVtelWriter(4, New<CVX_VornVtelV4>);
}
