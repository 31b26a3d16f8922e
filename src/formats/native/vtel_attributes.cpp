// The attributes that the elements of all objects have.
#include "document/objects/object_tree.h"
#include "document/style/line_style.h"
#include "document/style/pen.h"
#include "formats/native/elements.h"
#include "formats/native/vtel.h"
#include "platform/system/format.h"

#include <functional>

namespace {

// ReadWord and WriteAttribute share these word lists, so each word is the file's spelling in both
// directions, and changing one leaves existing files with a word that no longer matches. The order
// matters too, since a word stands for the value at its place. FillTypes and CutDrawTypes are cut
// to their first words by the dialect's counts: with fill_types at 3, gradient drops out. A new
// word in these two therefore goes to the end.
constexpr const wchar_t* FillTypes[] = {L"none", L"color", L"pattern", L"gradient"};
constexpr const wchar_t* StrokeTypes[] = {L"none", L"color", L"pen"};
constexpr const wchar_t* StrokeCaps[] = {L"b", L"r", L"s"};
constexpr const wchar_t* StrokeJoins[] = {L"m", L"r", L"b"};
// The default dialect takes all nine. A smaller cutdraw_types takes a leading part of the list,
// both when writing and when reading.
constexpr const wchar_t* CutDrawTypes[] = {L"cut",          L"draw",           L"score",
                                           L"printcut_cut", L"printcut_print", L"colorlayerkey_cut",
                                           L"flexcut",      L"flexcutgcc",     L"creasing"};
constexpr const wchar_t* Styles[] = {L"normal", L"shadow", L"blackout", L"shadow_blackout", L"mixed"};
constexpr const wchar_t* ShadowTypes[] = {L"straight", L"rounded", L"pointed"};
constexpr const wchar_t* RotateTypes[] = {L"angle", L"skew", L"mixed"};
constexpr const wchar_t* ClipModes[] = {L"n", L"p", L"m"};
constexpr const wchar_t* LookParts[] = {L"none", L"opacity", L"stroke", L"area"};
constexpr const wchar_t* FillRules[] = {L"evenodd", L"winding"};
constexpr const wchar_t* BlendModes[] = {L"normal",     L"multiply",   L"screen",      L"overlay",
                                         L"darken",     L"lighten",    L"color_dodge", L"color_burn",
                                         L"hard_light", L"soft_light", L"difference",  L"exclusion"};
// These are names of attributes, not values. The index is also that of the length in
// CVX_VornLineStyle, so the order ties name to number: lengths[2] belongs to stroke_d2.
constexpr const char* DashLengths[] = {"stroke_d1", "stroke_g1", "stroke_d2", "stroke_g2", "stroke_d3",
                                       "stroke_g3", "stroke_d4", "stroke_g4", "stroke_d5", "stroke_g5"};
constexpr int AlwaysWrittenDashLengths = 8;

constexpr size_t LongestLabel = 127;

// The limit holds from version 4 on and counts wchar_t units: 127 pass, 128 don't. In version 3
// and below a text of whatever length passes. The writer and the reader both ask here, so they
// agree on which texts a file can hold.
bool IsLabel(std::wstring_view text, const VtelDialect& dialect)
{
    return text.size() <= LongestLabel || dialect.version < 4;
}

// Writing multiplies by this factor and reading divides by it, so neither factor of a dialect may
// be zero. With a factor of 4, a size of 2 is stored as 8 and comes back as 8 / 4 = 2.
double ShadowFactor(const CVX_VornObject& object, const VtelDialect& dialect)
{
    return object.GetType() == CVX_VornObjectType::Glyph ? dialect.glyph_shadow_factor : dialect.shadow_factor;
}

// Containers have no style of their own; their elements carry that of new objects.
const CVX_VornObject& StyleOf(const CVX_VornObject& object)
{
    // Made on first use and never deleted, so references to it stay valid even while other statics
    // are being destroyed at exit. All containers share it, which is why it must stay unchanged.
    static const CVX_VornObject& standard = *new CVX_VornObject;
    return object.IsContainer() ? standard : object;
}

void WriteDashStyle(const CVX_VornLineStyle& style, bool all_lengths, CVX_XmlWriter& writer)
{
    WriteAttribute(writer, "stroke_sz", style.stroke_sz);
    WriteAttribute(writer, "stroke_custom", style.stroke_custom);
    for (size_t i = 0; i < std::size(DashLengths); ++i) {
        // For i = 7 the attribute is written even when the length is 0. For i = 8 a length of 3 is
        // written only with all_lengths, which WriteObjectAttributes passes from version 5 on, and
        // a length of 0 is left out in either case.
        if (i < AlwaysWrittenDashLengths || (all_lengths && style.lengths[i] != 0))
            WriteAttribute(writer, DashLengths[i], style.lengths[i]);
    }
}

// A missing stroke_sz, or one of zero or less, leaves the object's dash style as it was. This
// matches the writer, which writes no dash attributes at all for an object without a dash style.
void ReadDashStyle(CVX_VornObject& object, const CVX_XmlElement& element)
{
    int32_t count = 0;
    if (!ReadAttribute(element, "stroke_sz", count) || count <= 0)
        return;
    CVX_VornLineStyle style;
    ReadAttribute(element, "stroke_custom", style.stroke_custom);
    // All ten are asked for whatever the version, because the last two may be missing from a file
    // of the newest version as well, when they were zero.
    for (size_t i = 0; i < std::size(DashLengths); ++i)
        ReadAttribute(element, DashLengths[i], style.lengths[i]);
    object.SetDashStyle(GetLineStyleList().FindStored(style), false);
}

// The pen is set only when color, name and set name are all there; if one is missing, the object
// keeps the pen it has. A pen that the default library knows is passed on as it stands there.
// Otherwise the description in the file serves as the pen.
void ReadPen(CVX_VornObject& object, const CVX_XmlElement& element)
{
    CVX_VornPen wanted;
    std::wstring name, set_name;
    const auto color = ReadColor(element, "stroke_pen_color");
    if (!color || !ReadAttribute(element, "stroke_pen_name", name) ||
        !ReadAttribute(element, "stroke_pen_set_name", set_name))
        return;
    wanted.color = *color;
    wanted.name = name;
    wanted.set_name = set_name;
    const auto& sets = GetDefaultPenLibrary().sets;
    // Only the first set with that name is searched. If it lacks the pen, a further set of the
    // same name isn't tried.
    const auto set = std::ranges::find_if(sets, [&](const auto& each) { return each->name == set_name.c_str(); });
    const CVX_VornPen* pen = set != sets.end() ? (*set)->FindPen(wanted) : nullptr;
    if (!pen) { // it is gone from the library, and still one pen for all objects that have it
        const std::wstring description = Format(L"%s\n%s\n%d", set_name, name, color->ToColorRef());
        // The number is made from set name, name and color alone, so objects that describe the
        // same pen get the same identifier. INT32_MIN sets the sign bit, which makes the result
        // negative: low bits of 5 give 0x80000005. std::hash promises equal results only within
        // one run of the program, so the number is good for comparing pens now, not for storing.
        wanted.identifier = INT32_MIN | static_cast<int32_t>(std::hash<std::wstring>()(description));
    }
    object.SetPen(pen ? pen : &wanted);
}

} // namespace

// A name or library text that is too long for the dialect is written as an empty one, not
// shortened to fit.
void CVX_VornVtel::WriteObjectLabels(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    const auto label = [this](std::wstring_view text) { return IsLabel(text, dialect_) ? text : L""; };
    WriteAttribute(writer, "name", label(object.name));
    WriteAttribute(writer, "library", label(object.GetLibrary()));
    // Below version 3 the labels end here, and WriteObjectAttributes adds visible and locked
    // itself. The two conditions have to stay opposites, or an element would get these attributes
    // twice or not at all.
    if (!Since(3))
        return;
    WriteColor(writer, "layer_color", object.GetLayerColor());
    WriteAttribute(writer, "visible", object.IsVisible());
    WriteAttribute(writer, "locked", object.IsLocked());
    WriteAttribute(writer, "expanded", object.expanded);
    // The part is stated even when it is None if the name alone would suggest one. Otherwise
    // ReadObjectLabels would fall back on the name and give the object a part that it doesn't
    // have.
    if (Since(5) && (IsMereLook(object) || FindLookPart(object.name.GetText()) != LookPart::None))
        WriteAttribute(writer, "look_part", object.look_part, LookParts);
}

// A label that is absent, or too long for the dialect, leaves the object's own value in place. The
// exception is look_part, which is set in any case.
bool CVX_VornVtel::ReadObjectLabels(CVX_VornObject& object, const CVX_XmlElement& element)
{
    std::wstring text;
    if (ReadAttribute(element, "name", text) && IsLabel(text, dialect_))
        object.name = text;
    const auto look_part = ReadWord<LookPart>(element, "look_part", LookParts); // older files tell it by the name
    // This has to come after the name was taken over, since the fallback looks at the object's
    // name and not at the attribute.
    object.look_part = look_part.value_or(FindLookPart(object.name.GetText()));
    // The variable still holds the name at this point, so it may be used only after the library
    // attribute was really read.
    if (ReadAttribute(element, "library", text) && IsLabel(text, dialect_))
        object.SetLibrary(text.c_str());
    if (const auto color = ReadColor(element, "layer_color"))
        object.SetLayerColor(*color);
    if (const auto visible = ReadFlag(element, "visible"))
        object.SetVisible(*visible);
    if (const auto locked = ReadFlag(element, "locked"))
        object.SetLocked(*locked);
    ReadAttribute(element, "expanded", object.expanded);
    return true;
}

// What concerns the look comes from StyleOf, while id, labels, rotation, clip mode and the like
// come from the object itself. Taking the id or the labels from the style would write those of the
// shared standard object for each container.
void CVX_VornVtel::WriteObjectAttributes(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    const CVX_VornObject& style = StyleOf(object);
    WriteAttribute(writer, "id", object.GetId());
    WriteObjectLabels(object, writer);

    // Only the words that the dialect knows are offered, the same leading part of the list that
    // ReadObjectAttributes uses.
    WriteAttribute(writer, "fill_type", ValueOf(style, &CVX_VornObject::GetFillType),
                   AttributeWords(FillTypes).first(dialect_.fill_types));
    WriteColor(writer, "fill_color", ValueOf(style, &CVX_VornObject::GetFillColor));
    if (Since(4))
        WriteAttribute(writer, "fill_alpha", ValueOf(style, &CVX_VornObject::GetFillOpacity));
    WriteAttribute(writer, "stroke_type", ValueOf(style, &CVX_VornObject::GetStrokeType), StrokeTypes);
    WriteColor(writer, "stroke_color", ValueOf(style, &CVX_VornObject::GetStrokeColor));
    if (Since(4)) {
        WriteAttribute(writer, "stroke_alpha", ValueOf(style, &CVX_VornObject::GetStrokeOpacity));
        WriteAttribute(writer, "stroke_width", ValueOf(style, &CVX_VornObject::GetStrokeWidth));
        WriteAttribute(writer, "stroke_miter", ValueOf(style, &CVX_VornObject::GetMiterLimit));
        WriteAttribute(writer, "stroke_cap", ValueOf(style, &CVX_VornObject::GetStrokeCap), StrokeCaps);
        WriteAttribute(writer, "stroke_join", ValueOf(style, &CVX_VornObject::GetStrokeJoin), StrokeJoins);
    }
    // Without a pen none of the three attributes is written. With one all three are, since ReadPen
    // passes over an incomplete description.
    if (const auto* pen = ValueOf(style, &CVX_VornObject::GetPen)) {
        WriteColor(writer, "stroke_pen_color", pen->color);
        WriteAttribute(writer, "stroke_pen_name", std::wstring_view(pen->name));
        WriteAttribute(writer, "stroke_pen_set_name", std::wstring_view(pen->set_name));
    }

    WriteAttribute(writer, "cutdraw_type", ValueOf(style, &CVX_VornObject::GetCutDrawType),
                   AttributeWords(CutDrawTypes).first(dialect_.cutdraw_types));
    WriteAttribute(writer, "style", ValueOf(style, &CVX_VornObject::GetStyle), Styles);
    WriteAttribute(writer, "shadow_type", ValueOf(style, &CVX_VornObject::GetShadowType), ShadowTypes);
    WriteAttribute(writer, "shadow_size",
                   ValueOf(style, &CVX_VornObject::GetShadowSize) * ShadowFactor(object, dialect_));
    WriteAttribute(writer, "keep_aspect_ratio", object.GetKeepAspectRatio());
    // In a snapshot this is false for each object, whatever the user has selected.
    WriteAttribute(writer, "selected", object.IsSelected() && !context.save_flags.Has(WriteSnapshot));
    if (!Since(3)) { // later among the labels
        WriteAttribute(writer, "visible", object.IsVisible());
        WriteAttribute(writer, "locked", object.IsLocked());
    }
    WriteAttribute(writer, "weld", ValueOf(style, &CVX_VornObject::IsWeld));
    if (Since(4))
        WriteAttribute(writer, "tool", ValueOf(style, &CVX_VornObject::GetTool));
    WriteAttribute(writer, "perm_group", object.permanent_group);
    WriteAttribute(writer, "path_object", object.GetGuidePath() != nullptr);
    WriteAttribute(writer, "rotate_type", object.GetRotateType(), RotateTypes);
    if (const CVX_VornLineStyle* dashes = style.GetDashStyle())
        WriteDashStyle(*dashes, Since(5), writer);
    if (!Since(5))
        return;
    WriteAttribute(writer, "clip", object.GetClipMode(), ClipModes);

    // What few objects have, and older programs pass over
    const FillRule usual_rule = style.GetType() == CVX_VornObjectType::Glyph ? FillRule::Winding : FillRule::EvenOdd;
    const auto rule = ValueOf(style, &CVX_VornObject::GetFillRule);
    const auto blend_mode = ValueOf(style, &CVX_VornObject::GetBlendMode);
    const auto shadow_miter = ValueOf(style, &CVX_VornObject::GetShadowParam);
    // Only a departure from the usual is written, and the reader changes nothing when the
    // attribute is missing, so a new object has to start out with the same usual values. A glyph
    // that fills by even-odd gets a fill_rule, while another object with that rule gets none.
    if (rule != usual_rule)
        WriteAttribute(writer, "fill_rule", rule, FillRules);
    if (blend_mode != BlendMode::Normal)
        WriteAttribute(writer, "blend_mode", blend_mode, BlendModes);
    if (shadow_miter != 1)
        WriteAttribute(writer, "shadow_miter", shadow_miter);
}

// Applies the attributes one by one to an object that exists already; one that is missing leaves
// the object's value alone. The order is part of the result, because some setters change what
// others have set. The return value is true in all cases.
bool CVX_VornVtel::ReadObjectAttributes(CVX_VornObject& object, const CVX_XmlElement& element)
{
    int32_t number = 0;
    if (ReadNumber(element, "id", number)) {
        object.SetId(number);
        // Raised but never lowered: starting from 0, the ids 7, 12 and 3 leave it at 12.
        context.highest_object_id = std::max(context.highest_object_id, number);
    }
    ReadObjectLabels(object, element);

    if (const auto type =
            ReadWord<FillType>(element, "fill_type", AttributeWords(FillTypes).first(dialect_.fill_types)))
        object.SetFillType(*type);
    if (const auto color = ReadColor(element, "fill_color"))
        object.SetFillColor(*color);
    if (const auto type = ReadWord<StrokeType>(element, "stroke_type", StrokeTypes)) {
        object.SetStrokeType(*type);
        // The pen is dropped only when the file gives a stroke type, and before ReadPen, which
        // would otherwise lose the pen it has just set.
        object.SetPen(nullptr); // the one that was chosen for a new type
    }
    ReadPen(object, element); // before the color, which it changes
    if (const auto opacity = ReadDouble(element, "fill_alpha"))
        object.SetFillOpacity(*opacity);
    if (const auto color = ReadColor(element, "stroke_color"))
        object.SetStrokeColor(*color);
    if (const auto opacity = ReadDouble(element, "stroke_alpha"))
        object.SetStrokeOpacity(*opacity);
    if (const auto width = ReadDouble(element, "stroke_width"))
        object.SetStrokeWidth(*width);
    if (const auto limit = ReadDouble(element, "stroke_miter"))
        object.SetMiterLimit(*limit);
    if (const auto cap = ReadWord<StrokeCap>(element, "stroke_cap", StrokeCaps))
        object.SetStrokeCap(*cap);
    if (const auto join = ReadWord<StrokeJoin>(element, "stroke_join", StrokeJoins))
        object.SetStrokeJoin(*join);

    // Kept in a variable because Score needs a second step once the dashes were read.
    const auto cutdraw_type =
        ReadWord<CutDrawType>(element, "cutdraw_type", AttributeWords(CutDrawTypes).first(dialect_.cutdraw_types));
    if (cutdraw_type)
        object.SetCutDrawType(*cutdraw_type);
    if (const auto style = ReadWord<ObjectStyle>(element, "style", Styles))
        object.SetStyle(*style, false);
    if (const auto type = ReadWord<ShadowType>(element, "shadow_type", ShadowTypes))
        object.SetShadowType(*type, false);
    if (const auto type = ReadWord<RotateType>(element, "rotate_type", RotateTypes))
        object.SetRotateType(*type);
    if (const auto size = ReadDouble(element, "shadow_size"))
        object.SetShadowSize(*size / ShadowFactor(object, dialect_));
    if (const auto keep = ReadFlag(element, "keep_aspect_ratio"))
        object.SetKeepAspectRatio(*keep);
    if (const auto weld = ReadFlag(element, "weld"))
        object.SetWeld(*weld);
    if (ReadNumber(element, "tool", number))
        object.SetTool(number);
    ReadAttribute(element, "perm_group", object.permanent_group);
    // The value isn't looked at, so even a true one deselects the object. RestoreSelection selects
    // by ids that were recorded separately.
    if (HasAttribute(element, "selected")) // what is selected stands beside the objects of the page
        object.SetSelected(false, false);
    ReadDashStyle(object, element);
    if (const auto mode = ReadWord<ClipMode>(element, "clip", ClipModes))
        object.SetClipMode(*mode);
    if (const auto rule = ReadWord<FillRule>(element, "fill_rule", FillRules))
        object.SetFillRule(*rule);
    if (const auto mode = ReadWord<BlendMode>(element, "blend_mode", BlendModes))
        object.SetBlendMode(*mode);
    if (const auto miter = ReadDouble(element, "shadow_miter"))
        object.SetShadowParam(*miter);

    // Scoring is held as a cut with the score dash style. This comes after ReadDashStyle and the
    // first SetCutDrawType, either of which would otherwise undo it. Without a cutdraw_type the
    // optional is empty and doesn't equal Score.
    if (cutdraw_type == CutDrawType::Score) {
        object.SetCutDrawType(CutDrawType::Cut);
        object.SetDashStyle(GetLineStyleList().GetScoreStyle(), false);
    }
    return true;
}
