#include "cutting/catalogue/reg_marks.h"

#include "foundation/settings/registry_key.h"
#include "foundation/xml/attributes.h"

#include <algorithm>

namespace {

constexpr double inch = 25.4;
constexpr int32_t keep_type = -1;
using Type = MarkLayout;
using enum CVX_VornRegMarks::ReadMode;

// What happens to values that are out of range
enum OutOfRange { Refused, Clamped };

struct Value {
    double initial;
    CVX_VornRegMarks::Range range;
};

struct FamilyRow {
    RegMarksFamily family;
    int32_t type;       // of new marks
    int32_t reset_type; // after a reset
    Value size;         // mm
    Value thickness;    // mm
    Value offset;       // inches
    OutOfRange policy;  // for size and offset
    OutOfRange thickness_policy;
    CVX_VornRegMarks::ReadMode read_mode;
    bool position_first_mark, number_the_marks, feed_arrow_wanted;
    bool hidden_by_reset;
};

// clang-format off
constexpr FamilyRow families[] = {
    // family                          type               reset              size                  thickness             offset                              out of range       read         first  number feed   hidden
    {RegMarksFamily::Generic,          Type::ThreeTlTrBr, Type::ThreeTlTrBr, {20.0, {2, 100}},     {0.25, {0.1, 5}},     {0.25, {0.01, 10}},                 Refused, Refused,  ScanAndWait, true,  true,  true,  true},
    {RegMarksFamily::AutoScan,         Type::Four,        keep_type,         {20.0, {1, 100}},     {0.38, {0.38, 5}},    {20 / inch, {0.01, 10}},            Clamped, Clamped,  ScanAndWait, true,  false, false, false},
    {RegMarksFamily::Koala,            Type::Four,        keep_type,         {20.0, {1, 100}},     {0.38, {0.38, 5}},    {20 / inch, {0.01, 10}},            Clamped, Clamped,  ScanAndWait, true,  true,  true,  false},
    {RegMarksFamily::CircleTenneth,    Type::Four,        keep_type,         {5.0, {1, 100}},      {0.5, {0.2, 4}},      {0.25, {0.01, 10}},                 Clamped, Refused,  ScanInJob,   false, false, false, false},
    {RegMarksFamily::Gcc,              Type::Four,        Type::Four,        {15.0, {10, 50}},     {1.0, {1, 2}},        {5 / inch, {0.03937, 1.9685}},      Refused, Refused,  ScanAndWait, true,  false, false, false},
    {RegMarksFamily::Gcc2,             Type::Four,        Type::Four,        {25.0, {10, 50}},     {1.0, {1, 2}},        {5 / inch, {0.03937, 1.9685}},      Refused, Refused,  ScanAndWait, true,  false, false, false},
    {RegMarksFamily::GccICraft,        Type::Four,        Type::Four,        {15.0, {10, 50}},     {1.0, {1, 2}},        {5 / inch, {0.03937, 1.9685}},      Refused, Refused,  ScanAndWait, true,  false, false, false},
    {RegMarksFamily::Summa,            Type::Four,        keep_type,         {3.0, {1, 100}},      {1.0, {1, 1}},        {10 / inch, {0.01, 10}},            Clamped, Refused,  ScanInJob,   false, false, false, false},
    {RegMarksFamily::SummaOposXY,      Type::FourOposXY,  keep_type,         {3.0, {1, 100}},      {1.0, {1, 1}},        {10 / inch, {0.01, 10}},            Clamped, Refused,  ScanInJob,   false, false, false, false},
    {RegMarksFamily::Pazzles,          Type::OneTr,       Type::OneTr,       {12.7, {20, 100}},    {0.9, {0.38, 5}},     {0.5, {0.6, 10}},                   Refused, Refused,  ScanAndWait, true,  true,  true,  false},
    {RegMarksFamily::HefeiKaxing,      Type::Four,        keep_type,         {20.0, {1, 100}},     {1.0, {1, 1}},        {20 / inch, {0.01, 10}},            Clamped, Refused,  ScanInJob,   false, false, false, false},
    {RegMarksFamily::LaserPoint3,      Type::Four,        keep_type,         {20.0, {1, 100}},     {1.0, {1, 1}},        {20 / inch, {0.01, 10}},            Clamped, Refused,  ScanInJob,   false, false, false, false},
    {RegMarksFamily::Tenneth,          Type::Four,        keep_type,         {20.0, {1, 100}},     {1.0, {1, 1}},        {20 / inch, {0.01, 10}},            Clamped, Refused,  ScanInJob,   false, false, false, false},
    {RegMarksFamily::Titan3,           Type::Four,        keep_type,         {20.0, {1, 100}},     {1.0, {1, 1}},        {20 / inch, {0.01, 10}},            Clamped, Refused,  ScanAndWait, false, false, false, false},
    {RegMarksFamily::AutoScanKnkForce, Type::ThreeAuto,   keep_type,         {7.0, {1, 100}},      {1.3, {0.38, 5}},     {7 / inch, {0.01, 10}},             Clamped, Clamped,  ScanInJob,   false, false, false, false},
    {RegMarksFamily::FoisonPrinter,    Type::Four,        keep_type,         {20.0, {1, 100}},     {1.2, {0.38, 5}},     {10 / inch, {0.01, 10}},            Clamped, Clamped,  ScanAndWait, true,  true,  true,  false},
    {RegMarksFamily::Graphtec,         Type::Four,        keep_type,         {20.0, {10, 50}},     {1.0, {1, 2}},        {20 / inch, {0.01, 10}},            Refused, Refused,  ScanAndWait, true,  true,  true,  false},
    {RegMarksFamily::KnkForce,         Type::ThreeTlTrBr, Type::ThreeTlTrBr, {12.0, {2, 100}},     {0.25, {0.1, 5}},     {0.25, {0.01, 10}},                 Refused, Refused,  ScanAndWait, true,  true,  true,  true},
    {RegMarksFamily::KnkOrbit,         Type::Four,        keep_type,         {12.5, {1, 100}},     {1.0, {0.25, 5}},     {12.5 / inch, {-12.5 / inch, 10}},  Clamped, Clamped,  ScanAndWait, true,  false, false, false},
    {RegMarksFamily::Roland,           Type::ThreeTlBlBr, keep_type,         {10.0, {2, 100}},     {0.5, {0.2, 4}},      {0.25, {0.01, 10}},                 Refused, Refused,  ScanInJob,   true,  true,  true,  true},
    {RegMarksFamily::Silhouette,       Type::ThreeTlTrBr, keep_type,         {20.0, {2, 100}},     {0.5, {0.2, 4}},      {0.25, {0.01, 10}},                 Refused, Refused,  ScanAndWait, true,  true,  true,  true},
    {RegMarksFamily::SkyCut,           Type::Four,        keep_type,         {15.0, {2, 100}},     {1.0, {0.2, 4}},      {15 / inch, {0, 5}},                Refused, Refused,  ScanInJob,   true,  true,  true,  true},
};
// clang-format on

static_assert(std::ranges::all_of(families, [](const FamilyRow& row) {
    return &row - families == static_cast<std::ptrdiff_t>(row.family);
}));

const FamilyRow& GetRow(RegMarksFamily family)
{
    return families[static_cast<size_t>(family)];
}

bool Set(double& value, double wanted, const CVX_VornRegMarks::Range& range, OutOfRange policy)
{
    if (wanted >= range.minimum && wanted <= range.maximum) {
        value = wanted;
        return true;
    }
    if (policy == Clamped)
        value = wanted < range.minimum ? range.minimum : range.maximum;
    return false;
}

} // namespace

CVX_VornRegMarks::CVX_VornRegMarks(RegMarksFamily marks_family) : family(marks_family)
{
    const FamilyRow& row = GetRow(family);
    type = row.type;
    read_mode = row.read_mode;
    position_first_mark = row.position_first_mark;
    number_the_marks = row.number_the_marks;
    feed_arrow_wanted = row.feed_arrow_wanted;
    ResetDefaults();
}

void CVX_VornRegMarks::ResetDefaults()
{
    const FamilyRow& row = GetRow(family);
    if (row.reset_type != keep_type)
        type = row.reset_type;
    size = row.size.initial;
    thickness = row.thickness.initial;
    offset = row.offset.initial;
    margins = {0.625, 0.625, 0.625, 0.625};
    if (row.hidden_by_reset)
        shown = false;
}

// Setting values

bool CVX_VornRegMarks::SetOffset(double inches)
{
    if (family == RegMarksFamily::Graphtec)
        inches = size / inch; // the machine expects it so
    else if (family != RegMarksFamily::Pazzles)
        return Set(offset, inches, GetOffsetRange(), GetRow(family).policy);
    offset = inches;
    return true;
}

bool CVX_VornRegMarks::SetSize(double millimeters)
{
    const FamilyRow& row = GetRow(family);
    if (family != RegMarksFamily::Pazzles)
        return Set(size, millimeters, row.size.range, row.policy);
    size = millimeters < row.size.range.minimum ? row.size.initial : millimeters;
    offset = std::max(offset, size / inch); // the mark must not reach into the design
    return true;
}

bool CVX_VornRegMarks::SetThickness(double millimeters)
{
    const FamilyRow& row = GetRow(family);
    if (family == RegMarksFamily::HefeiKaxing)
        return true; // there is one
    if (family != RegMarksFamily::Pazzles)
        return Set(thickness, millimeters, row.thickness.range, row.thickness_policy);
    thickness = std::max(millimeters, row.thickness.initial);
    return true;
}

bool CVX_VornRegMarks::SetSegmentSpacingX(double millimeters)
{
    return Set(segment_spacing_x, millimeters, {0, HUGE_VAL}, Refused);
}

bool CVX_VornRegMarks::SetSegmentSpacingY(double millimeters)
{
    return Set(segment_spacing_y, millimeters, {0, HUGE_VAL}, Refused);
}

void CVX_VornRegMarks::SetSensitivity(int32_t value)
{
    if (value >= -highest_sensitivity && value <= highest_sensitivity)
        sensitivity = value;
}

void CVX_VornRegMarks::SetOffsetType(RegMarksPlace place)
{
    offset_type = place;
    const bool gcc =
        family == RegMarksFamily::Gcc || family == RegMarksFamily::Gcc2 || family == RegMarksFamily::GccICraft;
    if (gcc && place == RegMarksPlace::Mat)
        offset = 30 / inch;
}

CVX_VornRegMarks::Range CVX_VornRegMarks::GetOffsetRange() const
{
    return GetRow(family).offset.range;
}

CVX_VornRegMarks::Range CVX_VornRegMarks::GetSizeRange() const
{
    return GetRow(family).size.range;
}

CVX_VornRegMarks::Range CVX_VornRegMarks::GetThicknessRange() const
{
    return GetRow(family).thickness.range;
}

// Storing

namespace {

constexpr const wchar_t* type_words[] = {L"2",     L"3t",   L"3b",   L"4",   L"1tl",  L"1tr",  L"1bl", L"1br",
                                         L"paper", nullptr, nullptr, L"3ta", nullptr, L"3tbr", L"3bbr"};
constexpr const wchar_t* place_words[] = {L"o", L"p", L"m"};

} // namespace

void CVX_VornRegMarks::WriteXml(CVX_XmlWriter& writer) const
{
    writer.AppendRaw("<regmarks");
    WriteAttribute(writer, "t", type, type_words);
    WriteAttribute(writer, "ot", offset_type, place_words);
    WriteAttribute(writer, "thick", thickness);
    WriteAttribute(writer, "size", size);
    WriteAttribute(writer, "margin", offset);
    WriteAttribute(writer, "sens", sensitivity);
    WriteAttribute(writer, "bsegx", segment_marks_x);
    WriteAttribute(writer, "bsegy", segment_marks_y);
    WriteAttribute(writer, "segx", segment_spacing_x);
    WriteAttribute(writer, "segy", segment_spacing_y);
    writer.AppendRaw(" />\n");
}

void CVX_VornRegMarks::ReadXml(const CVX_XmlElement& element)
{
    ReadAttribute(element, "t", type, type_words);
    RegMarksPlace place = offset_type;
    ReadAttribute(element, "ot", place, place_words);
    if (place != offset_type)
        SetOffsetType(place);

    const auto read = [&](const char* name, bool (CVX_VornRegMarks::*set)(double)) {
        double value = 0;
        if (ReadAttribute(element, name, value))
            (this->*set)(value);
    };
    read("thick", &CVX_VornRegMarks::SetThickness);
    read("size", &CVX_VornRegMarks::SetSize);
    read("margin", &CVX_VornRegMarks::SetOffset);
    int32_t value = sensitivity;
    ReadAttribute(element, "sens", value);
    SetSensitivity(value);
    ReadAttribute(element, "bsegx", segment_marks_x);
    ReadAttribute(element, "bsegy", segment_marks_y);
    read("segx", &CVX_VornRegMarks::SetSegmentSpacingX);
    read("segy", &CVX_VornRegMarks::SetSegmentSpacingY);
}

void CVX_VornRegMarks::SaveToRegistry(CVX_RegistryKey& key, std::wstring_view prefix) const
{
    const std::wstring base(prefix);
    key.WriteReal(base + L"_offset", offset);
    key.WriteReal(base + L"_size", size);
    key.WriteReal(base + L"_thick", thickness);
    key.WriteFlag(base + L"_seg_marks", segment_marks_x);
    key.WriteReal(base + L"_segx", segment_spacing_x);
    key.WriteReal(base + L"_segy", segment_spacing_y);
    key.WriteNumber(base + L"_sens", sensitivity);
    key.WriteNumber(base + L"_offset_type", static_cast<int32_t>(offset_type));
}

void CVX_VornRegMarks::LoadFromRegistry(CVX_RegistryKey& key, std::wstring_view prefix)
{
    const std::wstring base(prefix);
    const auto read = [&](const wchar_t* name, bool (CVX_VornRegMarks::*set)(double)) {
        double value = 0;
        if (key.ReadReal(base + name, value))
            (this->*set)(value);
    };
    int32_t number = 0;
    if (key.ReadNumber(base + L"_offset_type", number) && number >= 0 && number <= 2)
        offset_type = static_cast<RegMarksPlace>(number);
    read(L"_size", &CVX_VornRegMarks::SetSize);
    read(L"_offset", &CVX_VornRegMarks::SetOffset);
    read(L"_thick", &CVX_VornRegMarks::SetThickness);
    key.ReadFlag(base + L"_seg_marks", segment_marks_x);
    read(L"_segx", &CVX_VornRegMarks::SetSegmentSpacingX);
    read(L"_segy", &CVX_VornRegMarks::SetSegmentSpacingY);
    if (key.ReadNumber(base + L"_sens", number))
        SetSensitivity(number);
}
