// What a class of machines can do, and which controls the dialogs show for it.
#pragma once

#include "foundation/flags.h"

#include <cstdint>

// Controls of the cut window and of the print-and-cut dialogs
enum class Capability : uint32_t {
    ModelList = 0x1,
    PortList = 0x2,
    Unread4 = 0x4, // models have the unread bits, but nothing depends on them
    CutModeList = 0x8,
    BladePresetList = 0x10,
    PassesList = 0x20,
    MaterialControls = 0x40,
    Unread100 = 0x100,
    OffsetBox = 0x400, // the blade's offset and overcut as lengths
    OvercutBox = 0x800,
    SoftwareSpeed = 0x1000, // the user chooses whether the program sets speed and pressure
    PrintCut = 0x2000,
    Unread4000 = 0x4000,
    CenterMode = 0x8000, // the third cut mode
    EndActionList = 0x10000,
    SelectionOnly = 0x20000,
    SettingsButton = 0x40000,
    ConnectionList = 0x80000,
    TestCut = 0x100000,
    SaveToFile = 0x200000,
    QualityList = 0x400000,
    OffsetList = 0x800000, // offset and overcut from lists, unless there are boxes
    OvercutList = 0x1000000,
    SpeedSlider = 0x2000000,
    PressureSlider = 0x4000000, // a Roland is told to heed the pressure only then
    KeepAlive = 0x8000000,      // set by print-and-cut dialogs, not by models
    Mirror = 0x10000000,
    SetOrigin = 0x20000000,
    ToolList = 0x40000000, // the dialogs go by the number of holders
};

enum class Capability2 : uint32_t {
    DepthLists = 0x1,      // of the first and the last pass
    PlungeLiftLists = 0x2, // speeds of the tool going down and up
    UpSpeedList = 0x4,
    CutSpeedList = 0x8,
    Pages = 0x10,
    UpSpeedSlider = 0x20,
    CalibrateButton = 0x40, // in the print-and-cut dialog of a machine with a sensor
    NoCutButton = 0x80,     // and no test of the connection
    BladeDepthList = 0x100,
};

// Controls of the cutter settings dialog
enum class Feature : uint32_t {
    Resolution = 0x1,
    BaudRate = 0x2,
    Marks = 0x4,
    SensorMarks = 0x8, // the same controls
    LanguageList = 0x10,
    BladeOffset = 0x40,
    Overcut = 0x80,
    OriginOffset = 0x100,
    CurveResolution = 0x200,
    CommSpeed = 0x400,
    ScoringPressure = 0x1000,
    PreviewSpeed = 0x2000,
    SimpleSpeed = 0x4000,
    JogSteps = 0x8000,
    MoveSpeed = 0x10000,
    SegmentMarksX = 0x80000,
    StepSizeList = 0x200000,
    SecondTool = 0x400000,  // its offset, and the height of the surface
    ResetOrigin = 0x800000, // a button of the set-origin dialog
    UpdateFirmware = 0x1000000,
    MarkSensitivity = 0x2000000,
    SegmentMarksY = 0x4000000,
};

// The values of `mark_layout` and of the marks' `type`: how many marks, in which corners (top, bottom, left, right)
struct MarkLayout {
    enum : int32_t {
        TwoTlBr = 0,
        ThreeTlTrBr = 1,
        ThreeTlBlBr = 2,
        Four = 3,
        OneTl = 4,
        OneTr = 5,
        OneBl = 6,
        OneBr = 7,
        PaperEdge = 8,
        TwoTlTr = 9,
        TwoBlBr = 10,
        ThreeAuto = 11,
        FourOposXY = 12,
        ThreeBrTrTl = 13,
        ThreeBrBlTl = 14,
    };
};

// Entries of the list of mark layouts
enum class OfferedLayout : uint32_t {
    TwoTlBr = 0x1,
    ThreeTlTrBr = 0x2,
    ThreeTlBlBr = 0x4,
    Four = 0x8,
    OneTl = 0x10,
    OneTr = 0x20,
    OneBl = 0x40,
    OneBr = 0x80,
    PaperEdge = 0x100,
    ThreeTlBlTr = 0x200, // there is no such layout: choosing it changes nothing
    TwoTlTr = 0x400,
    TwoBlBr = 0x800,
    ThreeAuto = 0x1000,
    FourOposXY = 0x2000,
    ThreeBrTrTl = 0x4000,
    ThreeBrBlTl = 0x8000,
};

enum class PrintCutMode : int32_t { None = 0, Manual = 1, Automatic = 2 }; // who finds the marks

enum class ScanOption : uint32_t {
    DuringJob = 0x1,      // the machine reads the marks as part of the job; nobody waits for a scan
    EndsDialog = 0x2,     // a scan that succeeds
    MachineApplies = 0x4, // it corrects the points by the marks itself
};

enum class ModelOption : uint32_t {
    CompensatesBlade = 0x1, // the machine allows for offset and overcut itself
    EndExtensions = 0x2,    // but for the overcut, by which every path is cut longer at both ends
    KeepAlive = 0x4,        // during print and cut
    MergeCutObjects = 0x8,  // materials share a job, in which the driver sends the values of each
    UpSpeedFollows = 0x10,  // built-in materials move as fast with the tool up as they cut
};
