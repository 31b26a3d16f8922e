// The codes of document objects. Their numbers stand in files.
#pragma once

#include <cstdint>

enum class CVX_VornObjectType : int32_t {
    Plain = 0,
    Group = 1,
    Shape = 2,
    Glyph = 5,
    HiliteBox = 6,
    Text = 8,
    GuidePath = 10,
    Rhinestones = 11,
    Image = 13, // patterns too
    Folder = 16,
    GroupPath = 17,
    Root = 18,
    Kind19 = 19, // three kinds that are treated as groups and that no class has
    Pierce = 20,
    Dash = 21,
    Canvas = 22,
    Kind23 = 23,
    Kind24 = 24,
    NestClipper = 9000,
};

// What a getter found: containers answer for their children.
enum class Agreement {
    Same = 0,   // one value
    Empty = 1,  // nothing has a value
    Differ = 2, // several; the first one is given out
};

// The last value of the next three means "leave it as it is" and is never stored.
enum class FillType : int32_t { None = 0, Color = 1, Pattern = 2, Gradient = 3, Keep = 4 };
enum class StrokeType : int32_t { None = 0, Color = 1, Pen = 2, Keep = 3 };
enum class CutDrawType : int32_t {
    Cut = 0,
    Draw = 1,
    Score = 2,
    PrintCutCut = 3,
    PrintCutPrint = 4,
    ColorLayerKeyCut = 5,
    FlexCut = 6,
    FlexCutGcc = 7,
    Creasing = 8,
    Keep = 10,
};

enum class StrokeCap : int32_t { Butt = 0, Round = 1, Square = 2 };
enum class StrokeJoin : int32_t { Miter = 0, Round = 1, Bevel = 2 };
enum class ObjectStyle : int32_t { Normal = 0, Shadow = 1, Blackout = 2, ShadowBlackout = 3, Mixed = 4 };
inline bool IsBlackout(ObjectStyle style) // then only the outer contours are drawn and cut
{
    return style == ObjectStyle::Blackout || style == ObjectStyle::ShadowBlackout;
}
enum class ShadowType : int32_t { Straight = 0, Rounded = 1, Pointed = 2, Keep = 3 };
enum class RotateType : int32_t { Angle = 0, Skew = 1, Mixed = 2 };
enum class ClipMode : int32_t { None = 0, Path = 1, Mask = 2 };
enum class FillRule : int32_t { EvenOdd = 0, Winding = 1 };
enum class BlendMode : int32_t {
    Normal = 0,
    Multiply,
    Screen,
    Overlay,
    Darken,
    Lighten,
    ColorDodge,
    ColorBurn,
    HardLight,
    SoftLight,
    Difference,
    Exclusion,
};

// How an object changed since its effects were built.
enum class EditState : int32_t { Unchanged = 0, Moved = 1, Resized = 2, Turned = 3 };

// Flags of transforms
inline constexpr unsigned SkipPath = 1;    // only the matrix changes
inline constexpr unsigned BakePoints = 2;  // the shown points become the original ones
inline constexpr unsigned StoreMatrix = 4; // else the change is only shown, until the next refresh
inline constexpr unsigned CommitPerspective = 0x10;
inline constexpr unsigned KeepAncestors = 0x20; // the caller refreshes the bounds of what the object lies in

// Flags of Clone
inline constexpr unsigned CloneGeometry = 1;
inline constexpr unsigned CloneId = 2;

// Flags of CopyProperties
inline constexpr unsigned CopyStroke = 1;
inline constexpr unsigned CopyFill = 2;
inline constexpr unsigned CopyRhinestones = 4;
inline constexpr unsigned CopyLattice = 8;
inline constexpr unsigned CopyNames = 0x10;
inline constexpr unsigned CopyShadow = 0x20;
inline constexpr unsigned CopyObjectStyle = 0x40;
inline constexpr unsigned CopyVisibility = 0x100;
inline constexpr unsigned CopyLineFill = 0x400;
inline constexpr unsigned CopyPierce = 0x800;
inline constexpr unsigned CopyCutPreset = 0x1000;
inline constexpr unsigned CopyEverything = 0xFFFF;

// Flags of RemoveEffects
inline constexpr unsigned RemoveRhinestones = 1;
inline constexpr unsigned RemoveLattice = 2;
inline constexpr unsigned RemoveLineFill = 4;
inline constexpr unsigned RemovePierce = 8;
inline constexpr unsigned RemoveAllEffects = 0xF;

// Flags of GetEffectPathList
inline constexpr unsigned RhinestonePath = 1;
inline constexpr unsigned LatticePath = 2;
inline constexpr unsigned ShadowPath = 4;
inline constexpr unsigned LineFillPath = 8;
inline constexpr unsigned PiercePath = 0x10;
inline constexpr unsigned AllStyledEffects = RhinestonePath | LatticePath | LineFillPath; // these follow the stroke

// Flags of the selecting operations
inline constexpr unsigned TouchingCounts = 0x100; // objects needn't lie inside

// Flags of picking
inline constexpr unsigned PickOnPath = 4; // not only in the bounds
inline constexpr unsigned PickToggles = 8;
inline constexpr unsigned PickWideOutline = 0x20; // with PickOnPath

// Flags of GetCutObjectForJob
inline constexpr unsigned SkipPrintCutCut = 2;
inline constexpr unsigned SkipPrintCutPrint = 4;
inline constexpr unsigned TakeDash = 0x10; // the caller gets the dash object for good

// Flags of Draw
inline constexpr unsigned DrawStrokes = 0x1;
inline constexpr unsigned DrawFills = 0x2;
inline constexpr unsigned FillWithColor = 0x8;    // the one given to Draw
inline constexpr unsigned StrokeWithColor = 0x10; // the one given to Draw; objects without a stroke too
inline constexpr unsigned DrawTranslucent = 0x20; // by ObjectDrawTranslucency
inline constexpr unsigned DrawNodeMarks = 0x40;
inline constexpr unsigned DrawSmallNodeMarks = 0x80;
inline constexpr unsigned StrokeInLayerColor = 0x200;
inline constexpr unsigned DrawOwnOutline = 0x400; // feedback while generated objects aren't up to date
inline constexpr unsigned DrawFullPictures = 0x800;
inline constexpr unsigned KeepLineWidth = 0x1000; // the one that the context has
inline constexpr unsigned DrawCutPreview = 0x2000;
inline constexpr unsigned DrawOutlines = 0x4000;      // every path one pixel wide
inline constexpr unsigned DrawSourceItself = 0x20000; // not the generated object that stands for it
inline constexpr unsigned CutRedDrawBlue = 0x40000;   // with DrawCutPreview
inline constexpr unsigned SkipScored = 0x80000;
inline constexpr unsigned BuildPathOnly = 0x100000; // for clipping
inline constexpr unsigned DrawSelectedOnly = 0x200000;
inline constexpr unsigned DrawGradientAxis = 0x800000;
inline constexpr unsigned DrawAsMask = 0x1000000; // black, as opaque as the color is bright
inline constexpr unsigned EditingMarks = DrawNodeMarks | DrawSmallNodeMarks | DrawGradientAxis;
