// The codes of document objects. Their numbers stand in files.
#pragma once

#include "foundation/flags.h"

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
inline constexpr double DefaultMiterLimit = 10;
enum class ObjectStyle : int32_t { Normal = 0, Shadow = 1, Blackout = 2, ShadowBlackout = 3, Mixed = 4 };
inline bool IsBlackout(ObjectStyle style) // then only the outer contours are drawn and cut
{
    return style == ObjectStyle::Blackout || style == ObjectStyle::ShadowBlackout;
}
enum class ShadowType : int32_t { Straight = 0, Rounded = 1, Pointed = 2, Keep = 3 };
enum class RotateType : int32_t { Angle = 0, Skew = 1, Mixed = 2 };
enum class ClipMode : int32_t { None = 0, Path = 1, Mask = 2 };
// Masks and areas of color that drawings need to look right. They are never cut, are no outlines to compute with, and
// keep their looks whatever their group is given.
enum class LookPart : uint8_t { None = 0, OpacityMask = 1, ColoredLine = 2, MaskArea = 3 };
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
enum class TransformFlag : uint32_t {
    SkipPath = 1,    // only the matrix changes
    BakePoints = 2,  // the shown points become the original ones
    StoreMatrix = 4, // else the change is only shown, until the next refresh
    CommitPerspective = 0x10,
    OnPage = 0x40, // the matrix counts there, also for what lies in a turned group
};
using enum TransformFlag;
using TransformFlags = Flags<TransformFlag>;

// Flags of Clone
enum class CloneFlag : uint32_t {
    CloneGeometry = 1,
    CloneId = 2,
};
using enum CloneFlag;
using CloneFlags = Flags<CloneFlag>;

// Flags of CopyProperties
enum class CopyFlag : uint32_t {
    CopyStroke = 1,
    CopyFill = 2,
    CopyRhinestones = 4,
    CopyLattice = 8,
    CopyNames = 0x10,
    CopyShadow = 0x20,
    CopyObjectStyle = 0x40,
    CopyVisibility = 0x100,
    CopyLineFill = 0x400,
    CopyPierce = 0x800,
    CopyCutPreset = 0x1000,
};
using enum CopyFlag;
using CopyFlags = Flags<CopyFlag>;
inline constexpr CopyFlags CopyEverything = CopyFlags::FromBits(0xFFFF);

// Flags of RemoveEffects
enum class RemoveEffectFlag : uint32_t {
    RemoveRhinestones = 1,
    RemoveLattice = 2,
    RemoveLineFill = 4,
    RemovePierce = 8,
};
using enum RemoveEffectFlag;
using RemoveEffectFlags = Flags<RemoveEffectFlag>;
inline constexpr RemoveEffectFlags RemoveAllEffects = RemoveEffectFlags::FromBits(0xF);

// Flags of GetEffectPathList
enum class EffectPathFlag : uint32_t {
    RhinestonePath = 1,
    LatticePath = 2,
    ShadowPath = 4,
    LineFillPath = 8,
    PiercePath = 0x10,
};
using enum EffectPathFlag;
using EffectPathFlags = Flags<EffectPathFlag>;
inline constexpr EffectPathFlags AllStyledEffects =
    RhinestonePath | LatticePath | LineFillPath | PiercePath; // these follow the stroke

// Flags of the selecting operations
enum class SelectFlag : uint32_t {
    TouchingCounts = 0x100, // objects needn't lie inside
};
using enum SelectFlag;
using SelectFlags = Flags<SelectFlag>;

// Flags of picking
enum class PickFlag : uint32_t {
    PickOnPath = 4, // not only in the bounds
    PickToggles = 8,
    PickWideOutline = 0x20, // with PickOnPath
};
using enum PickFlag;
using PickFlags = Flags<PickFlag>;

// Flags of adding and collecting
enum class CollectFlag : uint32_t {
    SkipHidden = 1,
    SkipLocked = 2,
};
using enum CollectFlag;
using CollectFlags = Flags<CollectFlag>;

// Flags of GetCutObjectForJob
enum class CutObjectFlag : uint32_t {
    SkipPrintCutCut = 2,
    SkipPrintCutPrint = 4,
    TakeDash = 0x10, // the caller gets the dash object for good
};
using enum CutObjectFlag;
using CutObjectFlags = Flags<CutObjectFlag>;

// Flags of Draw
enum class DrawFlag : uint32_t {
    DrawStrokes = 0x1,
    DrawFills = 0x2,
    FillWithColor = 0x8,    // the one given to Draw
    StrokeWithColor = 0x10, // the one given to Draw; objects without a stroke too
    DrawTranslucent = 0x20, // by ObjectDrawTranslucency
    DrawNodeMarks = 0x40,
    DrawSmallNodeMarks = 0x80,
    StrokeInLayerColor = 0x200,
    DrawOwnOutline = 0x400, // feedback while generated objects aren't up to date
    DrawFullPictures = 0x800,
    KeepLineWidth = 0x1000, // the one that the context has
    DrawCutPreview = 0x2000,
    DrawOutlines = 0x4000,      // every path one pixel wide
    DrawSourceItself = 0x20000, // not the generated object that stands for it
    CutRedDrawBlue = 0x40000,   // with DrawCutPreview
    SkipScored = 0x80000,
    BuildPathOnly = 0x100000, // for clipping
    DrawSelectedOnly = 0x200000,
    DrawGradientAxis = 0x800000,
    DrawAsMask = 0x1000000, // black, as opaque as the color is bright
};
using enum DrawFlag;
using DrawFlags = Flags<DrawFlag>;
inline constexpr DrawFlags EditingMarks = DrawNodeMarks | DrawSmallNodeMarks | DrawGradientAxis;
