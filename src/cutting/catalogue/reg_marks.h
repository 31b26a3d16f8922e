// The printed marks by which a machine finds a sheet again: what they are, how large, and where they go.
#pragma once

#include "cutting/catalogue/model_flags.h"
#include "geometry/point.h"

#include <cstdint>
#include <optional>
#include <string_view>

class CVX_RegistryKey;
class CVX_XmlElement;
class CVX_XmlWriter;

// Marks that are laid out or read alike. The table in reg_marks.cpp has the values of each family.
enum class RegMarksFamily {
    Generic,
    AutoScan,
    Koala,
    CircleTenneth,
    Gcc,
    Gcc2,
    GccICraft,
    Summa,
    SummaOposXY,
    Pazzles,
    HefeiKaxing,
    LaserPoint3,
    Tenneth,
    Titan3,
    AutoScanKnkForce,
    FoisonPrinter,
    Graphtec,
    KnkForce,
    KnkOrbit,
    Roland,
    Silhouette,
    SkyCut,
};

enum class RegMarksPlace : int32_t { Design = 0, Paper = 1, Mat = 2 };

// Size, thickness and spacing in millimeters, offset, margins and area in inches, positions in steps of the machine.
class CVX_VornRegMarks {
public:
    explicit CVX_VornRegMarks(RegMarksFamily family);
    void ResetDefaults();

    // False when the value is out of range. It is then left alone or, for marks that a sensor reads, brought to the
    // nearest bound.
    bool SetOffset(double inches);
    bool SetSize(double millimeters);
    bool SetThickness(double millimeters);
    bool SetSegmentSpacingX(double millimeters);
    bool SetSegmentSpacingY(double millimeters);
    static constexpr int32_t highest_sensitivity = 24; // the lowest is as far below 0
    void SetSensitivity(int32_t value);
    void SetOffsetType(RegMarksPlace place);
    void SetType(int32_t mark_type) { type = mark_type; }

    // Storing. What is missing or out of range stays as it is.
    void WriteXml(CVX_XmlWriter& writer) const; // "regmarks"
    void ReadXml(const CVX_XmlElement& element);
    void SaveToRegistry(CVX_RegistryKey& key, std::wstring_view prefix) const;
    void LoadFromRegistry(CVX_RegistryKey& key, std::wstring_view prefix);

    struct Range {
        double minimum, maximum;
    };
    Range GetOffsetRange() const;
    Range GetSizeRange() const;
    Range GetThicknessRange() const;

    RegMarksFamily family;
    int32_t type = MarkLayout::ThreeTlTrBr; // which marks there are
    double thickness = 0.25, size = 20, offset = 0.25;
    RegMarksPlace offset_type = RegMarksPlace::Design;
    Bounds margins = {0.625, 0.625, 0.625, 0.625};
    bool segment_marks_x = false, segment_marks_y = false;
    double segment_spacing_x = 500, segment_spacing_y = 500;
    int32_t sensitivity = 19;
    bool shown = false;

    // How the dialogs lead through the reading
    enum ReadMode : int32_t { ScanAndWait = 0, NothingToDo = 1, ScanInJob = 2, ScanAndGoOn = 3 };
    ReadMode read_mode = ScanAndWait;
    bool position_first_mark = true;
    bool number_the_marks = true;
    bool feed_arrow_wanted = true;

    std::optional<Bounds> printed_area; // that layouts take instead of their own, while a printed sheet is cut

    // The latest layout and what the machine found of it
    struct Positions {
        Point top_left, top_right, bottom_left, bottom_right;
    };
    Positions expected, measured;
    Bounds area;
    double actual_segment_spacing = 0;
    int32_t segment_mark_count = 0; // on one edge, where the spacing was evened out
    bool on_scanned_sheet = false;  // which says where the marks are
};
