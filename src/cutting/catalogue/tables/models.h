// The classes of machines: what their models can do, and what sets them apart otherwise. See brands.cpp.
#pragma once

#include "cutting/catalogue/model_settings.h"
#include "cutting/catalogue/tables/materials.h"
#include "cutting/catalogue/tables/resets.h"

// clang-format off
namespace models {

using Marks = RegMarksFamily;
using enum Capability;
using enum Capability2;
using enum OfferedLayout;
// Short names for the three ways of finding marks, so that a row can say it in one word. This
// choice stands apart from the family of marks: Katana names Marks::Generic and still says
// no_marks.
constexpr PrintCutMode no_marks = PrintCutMode::None, by_hand = PrintCutMode::Manual, by_sensor = PrintCutMode::Automatic;
// The language is a field of its own, so two rows can agree in everything else and differ only
// here, as PlotterGenericHpgl and PlotterGenericDmpl do.
constexpr CommandLanguage custom = CommandLanguage::Custom, hpgl = CommandLanguage::Hpgl, dmpl = CommandLanguage::Dmpl;

// Sets that many machines have
constexpr Flags<Capability> sliders = SpeedSlider | PressureSlider;
// Kept apart from common_controls because some machines take offset and overcut from fixed lists
// (the GCC rows use OffsetList and OvercutList) and others have only one of the two boxes.
constexpr Flags<Capability> blade_boxes = OffsetBox | OvercutBox;
// The lowest shared set. Rows build on it with |, which can only add, so a machine that lacks one
// of these controls can't start here and has to spell out its own list, as Pembrolin and Ramtin
// do. A flag added here reaches the three sets below that build on it, directly or not, and the
// rows that use them.
constexpr Flags<Capability> common_controls = ModelList | PortList | CutModeList | BladePresetList | PassesList | MaterialControls | Unread100 | ConnectionList;
// Has no sliders and no PrintCut; rows add those as needed. A machine without the offset and
// overcut boxes has to start from common_controls instead.
constexpr Flags<Capability> basic_controls = common_controls | blade_boxes | SettingsButton;
// Has OvercutBox but neither OffsetBox, SettingsButton nor SoftwareSpeed. Rows such as RolandGR
// and SkyCut use it for its sliders and then add those three back.
constexpr Flags<Capability> silhouette_controls = common_controls | sliders | OvercutBox | PrintCut | SelectionOnly | Mirror;
// full_controls is built on this set, so a flag added here also reaches the rows that use
// full_controls. CenterMode and SaveToFile are left out because only some of these machines have
// them; their rows add them.
constexpr Flags<Capability> panel_controls = basic_controls | Unread4 | PrintCut | EndActionList | SelectionOnly | Mirror; // speed and pressure are set at the machine
// Still without CenterMode, which the KNK rows with SetOrigin mostly leave out and many others
// add. A machine that has all of this except one flag must be written from basic_controls; see
// Foison, which lacks only Mirror.
constexpr Flags<Capability> full_controls = panel_controls | sliders | SoftwareSpeed;
// Includes Feature::Marks. A row that needs Feature::SensorMarks in its place, such as
// BlackCatPro, writes the features out one by one, since a flag can't be taken out of the set
// again. The same goes for a machine without a baud rate, such as CutOk.
constexpr Flags<Feature> serial_plotter = Feature::Resolution | Feature::BaudRate | Feature::Marks | Feature::JogSteps;

// With second marks for one layout
constexpr ModelMarks foison_printer_marks = {Marks::FoisonPrinter, ModelMarks::own_type, Marks::FoisonPrinter,    MarkLayout::TwoBlBr};
// ThreeAuto switches to the AutoScanKnkForce family, while the other layout of the machine keeps
// KnkForce. The layout named here has to be among those the row offers, or the second family is
// never reached; the KnkForce row offers ThreeTlTrBr and ThreeAuto.
constexpr ModelMarks knk_force_marks      = {Marks::KnkForce,      ModelMarks::own_type, Marks::AutoScanKnkForce, MarkLayout::ThreeAuto};
// Both entries name the same family; what the second one adds is tied to the layout Four. The
// Roland rows that use this offer ThreeTlBlBr and Four, so each of the two layouts has its entry.
constexpr ModelMarks roland_marks         = {Marks::Roland,        ModelMarks::own_type, Marks::Roland,           MarkLayout::Four};
// FourOposXY takes the SummaOposXY family and plain Four keeps Summa. SummaD60, SummaDmpl and
// SummaHpgl share this, and all three offer exactly these two layouts.
constexpr ModelMarks summa_marks          = {Marks::Summa,         ModelMarks::own_type, Marks::SummaOposXY,      MarkLayout::FourOposXY};

// Each row holds the label, the number and the finished command. The value is written by hand in
// all three, so they must be changed together: 0.175 stands as L"0.175", as 0.175 and as
// "TO0.175;". The command has three decimals even where the label has fewer, as in "TO0.500;".
constexpr ChoiceRow gcc_offsets[] = {
    {L"0.0 (None)", 0,   "TO0.000;"}, {L"0.175", 0.175, "TO0.175;"}, {L"0.25", 0.25, "TO0.250;"}, {L"0.275", 0.275, "TO0.275;"},
    {L"0.3",        0.3, "TO0.300;"}, {L"0.5",   0.5,   "TO0.500;"}, {L"0.75", 0.75, "TO0.750;"}, {L"1.0",   1,     "TO1.000;"}};
// The same numbers and commands as gcc_offsets; only the labels differ, by the unit. A new offset
// for both kinds of machine has to be entered in both tables.
constexpr ChoiceRow i_craft_offsets[] = {
    {L"0.0 (None)", 0,   "TO0.000;"}, {L"0.175 mm", 0.175, "TO0.175;"}, {L"0.25 mm", 0.25, "TO0.250;"}, {L"0.275 mm", 0.275, "TO0.275;"},
    {L"0.3 mm",     0.3, "TO0.300;"}, {L"0.5 mm",   0.5,   "TO0.500;"}, {L"0.75 mm", 0.75, "TO0.750;"}, {L"1.0 mm",   1,     "TO1.000;"}};
// No commands here, only a label and a number, in steps of 0.25 from 0 to 3, which makes 13 rows.
// The first row leaves out its number and so takes the default of ChoiceRow.
constexpr ChoiceRow gcc_overcuts[] = {
    {L"0.0 (None)"}, {L"0.25", 0.25}, {L"0.50", 0.5}, {L"0.75", 0.75}, {L"1.0", 1}, {L"1.25", 1.25}, {L"1.50", 1.5}, {L"1.75", 1.75},
    {L"2.0", 2}, {L"2.25", 2.25}, {L"2.50", 2.5}, {L"2.75", 2.75}, {L"3.0", 3}};
// The same 13 steps as gcc_overcuts, with the unit in the labels. Keep the numbers of the two
// tables in step.
constexpr ChoiceRow i_craft_overcuts[] = {
    {L"0.0 (None)"}, {L"0.25 mm", 0.25}, {L"0.50 mm", 0.5}, {L"0.75 mm", 0.75}, {L"1.0 mm", 1}, {L"1.25 mm", 1.25}, {L"1.50 mm", 1.5},
    {L"1.75 mm", 1.75}, {L"2.0 mm", 2}, {L"2.25 mm", 2.25}, {L"2.50 mm", 2.5}, {L"2.75 mm", 2.75}, {L"3.0 mm", 3}};
// The number is 0 in each quality row, so it can't tell the choices apart; the command does. The
// labels mean something only within their own table: "Draft" is AS0.7 here, AS2.8 in
// puma_qualities and AS4.2 in rx_qualities.
constexpr ChoiceRow gcc_qualities[]  = {{L"Fine", 0, "AS0.2;"}, {L"Draft", 0, "AS0.7;"}};
// Starts with the same two commands as gcc_qualities, but AS0.7 is called "Normal" here and
// "Draft" there. Don't carry a choice from one table to another by its label.
constexpr ChoiceRow puma_qualities[] = {{L"Fine", 0, "AS0.2;"}, {L"Normal", 0, "AS0.7;"}, {L"Fair", 0, "AS1.4;"}, {L"Draft", 0, "AS2.8;"}};
// The four commands of puma_qualities in the same order, each under another label because "Small
// Letter" comes first, and then AS4.2 as a fifth. "Fine" is therefore AS0.7 here and AS0.2 for the
// Puma.
constexpr ChoiceRow rx_qualities[]   = {{L"Small Letter", 0, "AS0.2;"}, {L"Fine", 0, "AS0.7;"}, {L"Normal", 0, "AS1.4;"}, {L"Fair", 0, "AS2.8;"}, {L"Draft", 0, "AS4.2;"}};

// Given to cut_line_type by the rows whose machines have such a line. The numbers differ between
// the makes, so a row must take the constant of its own make. GCC rows that don't ask for it get
// -1 from MakeGcc.
constexpr int32_t summa_flex_cut = 6, gcc_flex_cut = 7; // types of cut lines

// Builds the row that most GCC machines share; they differ only in the three arguments. The
// qualities come as a span, a view of an array and not a copy, so the array must have static
// storage, as the tables above do; a constexpr row could not point to a local one. To give a cut
// line type, the marks have to be given as well, even if they are the default.
constexpr ModelClass MakeGcc(std::span<const ChoiceRow> qualities, Marks marks = Marks::Gcc, int32_t cut_line_type = -1)
{
    // The fields up to the defaults are given by position and the rest by name. Names must follow
    // the order in which the members are declared, so a new one has to be put in its proper place.
    // The capabilities start from common_controls and not basic_controls, because offset and
    // overcut are chosen from lists here and the two boxes would come in addition.
    return {Feature::Marks | Feature::SegmentMarksX | Feature::SegmentMarksY, Four,
        common_controls | sliders | SoftwareSpeed | PrintCut | Unread4000 | EndActionList | SelectionOnly | SettingsButton | SaveToFile | QualityList | OffsetList | OvercutList | Mirror, CalibrateButton,
        custom, {marks}, by_sensor, &resets::Gcc,
        {.options = ModelOption::CompensatesBlade | ModelOption::EndExtensions | ModelOption::MergeCutObjects, .blade = {12, 40, 2}, .material = {5, 14, 5, 14}, .blades = materials::gcc_blades, .materials = materials::gcc,
         .offsets = gcc_offsets, .overcuts = gcc_overcuts, .qualities = qualities, .cut_line_type = cut_line_type}};
}
// A GCC machine with two unlike holders. MakeGcc has no arguments for them, so this takes its row
// and changes the copy before returning it. It all happens at compile time, and the other GCC rows
// are not touched.
constexpr ModelClass MakeRxIICr()
{
    // The third argument is left out, so cut_line_type stays -1, whereas GccRxII, with the same
    // qualities and marks, gets gcc_flex_cut.
    ModelClass model = MakeGcc(rx_qualities, Marks::Gcc2);
    // The count, the two holder names and the second list of materials belong together; change
    // them together if the holders change.
    model.more.tool_count = 2;
    // Index 0 is the right-hand holder, and so the first list of materials below must be the
    // right-hand one.
    model.more.holders[0] = L"1 (right)";
    model.more.holders[1] = L"2 (left-Creasing)";
    // Replaces the {12, 40, 2} that MakeGcc put in. The list of blades and the material values {5,
    // 14, 5, 14} are kept from there.
    model.more.blade = {0, 0, 0};
    // Same order as the holders: materials goes with holder 1 on the right, second_materials with
    // holder 2 on the left. Swapping only one of the pairs would offer the creasing materials for
    // the wrong side.
    model.more.materials = materials::gcc_right;
    model.more.second_materials = materials::gcc_left;
    return model;
}

// Machines that are alike share a row, under the name of one of them; where they are of several brands, those stand
// above it. In order: features, mark layouts, capabilities (two sets), language, marks, who finds them, defaults.
// ANAgraph Express, APD
constexpr ModelClass AnaGraph = {serial_plotter, ThreeTlTrBr, full_controls | CenterMode, CalibrateButton, hpgl, {Marks::Generic}, by_hand, &resets::AnaGraph};
// ArtSign, Cotek
constexpr ModelClass ArtSign = {serial_plotter, ThreeTlTrBr, panel_controls, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::ArtSign, {.blade = {0, 0}}};
// The controls are those of panel_controls without Unread4, which is why they are built from
// basic_controls. The empty braces say that no mark layouts are offered; they have to stay, since
// the fields go by position.
constexpr ModelClass Asc365 = {Feature::Resolution | Feature::JogSteps, {}, basic_controls | PrintCut | EndActionList | SelectionOnly | Mirror, CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::Asc365};
// Differs from Asc365 only in the function that sets the defaults. A row holds just one such
// function, so models with other defaults need a row of their own even if all else is equal. Many
// pairs further down exist for this reason.
constexpr ModelClass Asc365_JK = {Feature::Resolution | Feature::JogSteps, {}, basic_controls | PrintCut | EndActionList | SelectionOnly | Mirror, CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::Asc365_JK};
// Offers two layouts of three marks. The second value in the braces of the marks names
// ThreeBrTrTl, in the place where the marks with a second family have own_type. Polaris and
// TennethL do the same.
constexpr ModelClass Bascocut = {serial_plotter, ThreeTlTrBr | ThreeBrTrTl, panel_controls | CenterMode | SaveToFile, CalibrateButton,
    dmpl, {Marks::Generic, MarkLayout::ThreeBrTrTl}, by_hand, &resets::Bascocut};
// Unlike most rows with full_controls, this one has its own list of materials and its own material
// values, so they have to be looked after here and not in the defaults alone.
constexpr ModelClass BlackCat = {serial_plotter, ThreeTlTrBr, full_controls | CenterMode, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::BlackCat,
    {.options = ModelOption::KeepAlive | ModelOption::UpSpeedFollows, .material = {67, 50, 50, 30}, .materials = materials::black_cat}};
// The features are serial_plotter with SensorMarks in place of Marks, to go with the AutoScan
// family and by_sensor. Compare BlackCat, whose marks are found by hand.
constexpr ModelClass BlackCatPro = {Feature::Resolution | Feature::BaudRate | Feature::SensorMarks | Feature::JogSteps, Four,
    full_controls | CenterMode, CalibrateButton, custom, {Marks::AutoScan}, by_sensor, &resets::BlackCatPro};
// Blacksail, Redsail
constexpr ModelClass Blacksail = {serial_plotter, ThreeTlTrBr, full_controls, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::ArtSign, {.blade = {0, 0}}};
// CurveResolution is the one feature added to serial_plotter; the rows with it are otherwise built
// like those without.
constexpr ModelClass Bridge = {serial_plotter | Feature::CurveResolution, ThreeTlTrBr, panel_controls, CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::Bridge};
// The same as Bridge but for its defaults.
constexpr ModelClass BridgePro = {serial_plotter | Feature::CurveResolution, ThreeTlTrBr, panel_controls, CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::BridgePro};
// Copam, Refine, USCutter
constexpr ModelClass Copam = {serial_plotter | Feature::CurveResolution, ThreeTlTrBr, panel_controls, CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::Copam};
// Copam, USCutter
constexpr ModelClass CopamCP = {serial_plotter | Feature::CurveResolution, ThreeTlTrBr, panel_controls, CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::CopamCP, {.blade = {0, 0}}};
// Boss Kut, CutOK
constexpr ModelClass CutOk = {Feature::Resolution | Feature::Marks | Feature::JogSteps, {}, basic_controls | PrintCut | SelectionOnly, CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::CutOk,
    {.material = {2, 2, 2, 2}, .materials = materials::cut_ok}};
// Dgi and DgiOm differ only in their defaults; a change to the controls of one probably belongs in
// the other too.
constexpr ModelClass Dgi = {serial_plotter, ThreeTlTrBr, panel_controls, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::Dgi};
constexpr ModelClass DgiOm = {serial_plotter, ThreeTlTrBr, panel_controls, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::DgiOm};
// AnaGraph with dmpl in place of hpgl. It also uses resets::AnaGraph, so a change to those
// defaults reaches both rows.
constexpr ModelClass Dika = {serial_plotter, ThreeTlTrBr, full_controls | CenterMode, CalibrateButton, dmpl, {Marks::Generic}, by_hand, &resets::AnaGraph};
constexpr ModelClass EastSign = {serial_plotter, ThreeTlTrBr, panel_controls, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::EastSign};
// EastSign with other defaults.
constexpr ModelClass EastSignECP = {serial_plotter, ThreeTlTrBr, panel_controls, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::EastSignECP};
// FlyCut, SignKey
constexpr ModelClass FlyCut = {serial_plotter, ThreeTlTrBr, full_controls | CenterMode, CalibrateButton, hpgl, {Marks::Generic}, by_hand, &resets::FlyCut};
// CutOk with both sets of capabilities empty, so this row offers none of the controls that the
// flags stand for. Defaults, material values and materials are shared with CutOk and have to suit
// both.
constexpr ModelClass FlyCutMc = {Feature::Resolution | Feature::Marks | Feature::JogSteps, {}, {}, {}, custom, {Marks::Generic}, by_hand, &resets::CutOk,
    {.material = {2, 2, 2, 2}, .materials = materials::cut_ok}};
// FlyCut with other defaults.
constexpr ModelClass FocusBindingFpt = {serial_plotter, ThreeTlTrBr, full_controls | CenterMode, CalibrateButton,
    hpgl, {Marks::Generic}, by_hand, &resets::FocusBindingFpt};
// All of full_controls except Mirror. As | can't remove a flag, the set is written out from
// basic_controls.
constexpr ModelClass Foison = {serial_plotter, ThreeTlTrBr,
    basic_controls | sliders | Unread4 | SoftwareSpeed | PrintCut | EndActionList | SelectionOnly, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::Foison, {.options = ModelOption::KeepAlive}};
// The only row with Pages. Of its two layouts, TwoBlBr is the one that foison_printer_marks has a
// second entry for. The materials are those of the KOALA rows, so a change to materials::koala
// shows here as well.
constexpr ModelClass FoisonPrinter = {Feature::Resolution | Feature::BaudRate | Feature::SensorMarks | Feature::JogSteps, Four | TwoBlBr,
    basic_controls | sliders | SoftwareSpeed | PrintCut | EndActionList | SelectionOnly | SaveToFile, Pages | CalibrateButton,
    custom, foison_printer_marks, by_sensor, &resets::FoisonPrinter,
    {.options = ModelOption::KeepAlive, .material = {4, 50, 4, 50}, .materials = materials::koala}};
// Foison, OmniSign Plus
constexpr ModelClass FoisonPro = {Feature::Resolution | Feature::BaudRate | Feature::SensorMarks | Feature::JogSteps, {},
    basic_controls | sliders | Unread4 | SoftwareSpeed | PrintCut | EndActionList | SelectionOnly, CalibrateButton,
    custom, {Marks::Koala}, by_sensor, &resets::FoisonPro, {.options = ModelOption::KeepAlive}};
// GCC, Vinyl Express
constexpr ModelClass Gcc = MakeGcc(gcc_qualities);
// Written out because MakeGcc doesn't fit: it has TestCut where the others have Unread4000 and
// EndActionList, no MergeCutObjects, and its own marks, defaults, blades and materials. It does
// share gcc_qualities. The last field names the settings class, which the rows from MakeGcc leave
// at the default.
constexpr ModelClass GccICraft = {Feature::Marks | Feature::SegmentMarksX | Feature::SegmentMarksY, Four,
    common_controls | sliders | SoftwareSpeed | PrintCut | SelectionOnly | SettingsButton | TestCut | SaveToFile | QualityList | OffsetList | OvercutList | Mirror, CalibrateButton,
    custom, {Marks::GccICraft}, by_sensor, &resets::GccICraft,
    {.options = ModelOption::CompensatesBlade | ModelOption::EndExtensions, .blade = {12, 40, 2}, .material = {5, 14, 5, 14}, .blades = materials::i_craft_blades, .materials = materials::i_craft,
     .offsets = i_craft_offsets, .overcuts = i_craft_overcuts, .qualities = gcc_qualities}, MakeSettings<CVX_VornCutterSettings_GccICraft>};
// GCC, VinylExpress Panther
constexpr ModelClass GccJaguar = MakeGcc(rx_qualities);
// GccJaguar with a flex cut line. Marks::Gcc is the default anyway and is written only to get to
// the third argument.
constexpr ModelClass GccJaguarV = MakeGcc(rx_qualities, Marks::Gcc, gcc_flex_cut);
// Takes both defaults of MakeGcc: Marks::Gcc and a cut line type of -1.
constexpr ModelClass GccPuma = MakeGcc(puma_qualities);
// Differs from GccPuma in two ways, the Gcc2 marks and the flex cut line; the qualities are the
// same.
constexpr ModelClass GccPumaIVLX = MakeGcc(puma_qualities, Marks::Gcc2, gcc_flex_cut);
// GCC, GCC RXII
constexpr ModelClass GccRxII = MakeGcc(rx_qualities, Marks::Gcc2, gcc_flex_cut);
// GCC, GCC RXII-CR
constexpr ModelClass GccRxIICr = MakeRxIICr();
// Takes its defaults from resets::Roland, along with Roland, RolandGR2, RolandGS, RolandGX24 and
// RolandSV. Check all six before changing that function.
constexpr ModelClass Gerber = {Feature::Resolution | Feature::Marks, {}, basic_controls | SoftwareSpeed | SelectionOnly | SpeedSlider | Mirror, CalibrateButton,
    custom, {Marks::Roland}, by_sensor, &resets::Roland};
// A machine without marks: no layouts, no PrintCut, an empty family and no_marks. These four go
// together, as they do in Pazzles and VinylExpress.
constexpr ModelClass GerCutter = {Feature::Resolution | Feature::BaudRate | Feature::JogSteps, {}, basic_controls, {}, custom, {}, no_marks, &resets::GerCutter};
// Goldcut, Kasa
constexpr ModelClass Goldcut = {serial_plotter, ThreeTlTrBr, panel_controls, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::Goldcut};
// Goldcut, Kasa, UKCutter
constexpr ModelClass GoldcutJk = {serial_plotter, ThreeTlTrBr, panel_controls, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::GoldcutJk};
// Graphtec, Vinyl Express
constexpr ModelClass Graphtec = {Feature::Resolution | Feature::Marks | Feature::LanguageList | Feature::StepSizeList, Four,
    common_controls | sliders | SoftwareSpeed | PrintCut | EndActionList | SelectionOnly | SettingsButton, {},
    custom, {Marks::Graphtec}, by_sensor, &resets::Graphtec,
    {.options = ModelOption::CompensatesBlade, .user_blades = false, .blade_values = false, .blade = {0, 0}, .material = {10, 10, 10, 10}}};
// The second set has UpSpeedSlider but not CalibrateButton, as in the MoMo and SkyCut rows. The
// two are separate flags, and the KNK rows with a slider have both.
constexpr ModelClass HefeiKaxing = {serial_plotter | Feature::ResetOrigin, Four, full_controls | CenterMode | SaveToFile, UpSpeedSlider,
    custom, {Marks::HefeiKaxing}, by_sensor, &resets::HefeiKaxing};
// Helo, Rabbit
constexpr ModelClass Helo = {Feature::Resolution | Feature::BaudRate | Feature::JogSteps, ThreeTlTrBr,
    basic_controls | PrintCut | CenterMode | EndActionList | SelectionOnly | Mirror, {}, custom, {Marks::Generic}, by_hand, &resets::Helo};
// HighLight, Ioline, Jinka, Marsh, ROHS, Vinyl Systems
constexpr ModelClass Ioline = {serial_plotter, ThreeTlTrBr, panel_controls, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::Ioline};
// Ioline, Jinka, Marsh, MoMo, Moritzu
constexpr ModelClass IolineClassic = {serial_plotter, ThreeTlTrBr, panel_controls, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::IolineClassic};
// Built from basic_controls because full_controls would also bring Unread4 and Mirror.
// KoalaAutoMark has the same features and the same controls.
constexpr ModelClass JanomeArtisticCut = {Feature::Resolution | Feature::BaudRate | Feature::SensorMarks | Feature::JogSteps, Four,
    basic_controls | sliders | SoftwareSpeed | PrintCut | EndActionList | SelectionOnly, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::JanomeArtisticCut,
    {.options = ModelOption::KeepAlive, .material = {50, 30, 50, 20}, .materials = materials::janome}};
// Has neither boxes nor lists for offset and overcut, so it starts from common_controls and adds
// SettingsButton by hand; basic_controls would bring the boxes with it.
constexpr ModelClass Katana = {Feature::Resolution | Feature::BaudRate | Feature::JogSteps, {}, common_controls | sliders | SoftwareSpeed | SettingsButton, {},
    custom, {Marks::Generic}, no_marks, &resets::Katana,
    {.material = {2, 40, 2, 30}, .materials = materials::katana}};
// Calortrans, CUYI, KingCut
constexpr ModelClass KingCut = {serial_plotter | Feature::CurveResolution, ThreeTlTrBr, panel_controls, CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::KingCut};
// Calortrans, CUYI, KingCut
constexpr ModelClass KingCutCA = {serial_plotter | Feature::CurveResolution, ThreeTlTrBr, panel_controls, CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::KingCutCA};
// Speeds, depths and lifts are chosen from lists, which no other row here has, so it builds on
// panel_controls and gets no sliders. Both holders point to the same materials, and the second
// list still has to be named for the second one. The material braces give two values where the
// other rows give four; the rest keep their defaults.
constexpr ModelClass KnkForce = {Feature::Resolution | Feature::Marks | Feature::JogSteps | Feature::SecondTool, ThreeTlTrBr | ThreeAuto,
    panel_controls | CenterMode | SetOrigin | ToolList, DepthLists | PlungeLiftLists | UpSpeedList | CutSpeedList | CalibrateButton,
    custom, knk_force_marks, by_hand, &resets::KnkForce,
    {.options = ModelOption::MergeCutObjects, .tool_count = 2, .holders = {L"1 (left)", L"2 (right)"}, .material = {40, 50}, .materials = materials::knk_force,
     .second_materials = materials::knk_force}, MakeSettings<CVX_VornCutterSettings_KnkForce>};
// Shares resets::Knk with KnkXl, and the two rows differ only in material values and materials. A
// change to the controls or the defaults normally concerns both.
constexpr ModelClass KnkGroovee = {serial_plotter | Feature::CurveResolution, ThreeTlTrBr, full_controls | SetOrigin, UpSpeedSlider | CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::Knk,
    {.options = ModelOption::KeepAlive, .material = {4, 80, 4, 80}, .materials = materials::knk_groove_e}};
// Built like KnkGroovee, with its own defaults, material values and materials.
constexpr ModelClass KnkMaxxAir = {serial_plotter | Feature::CurveResolution, ThreeTlTrBr, full_controls | SetOrigin, UpSpeedSlider | CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::KnkMaxxAir,
    {.options = ModelOption::KeepAlive, .material = {68, 50, 68, 50}, .materials = materials::knk_maxx_air}};
// The only row with UpdateFirmware. Unlike the other KNK rows with full_controls, its marks are
// found by sensor and it has its own settings class.
constexpr ModelClass KnkOrbit = {serial_plotter | Feature::ResetOrigin | Feature::UpdateFirmware, Four,
    full_controls | CenterMode | SetOrigin, UpSpeedSlider | CalibrateButton, custom, {Marks::KnkOrbit}, by_sensor, &resets::KnkOrbit,
    {.options = ModelOption::KeepAlive | ModelOption::MergeCutObjects | ModelOption::UpSpeedFollows, .material = {10, 50, 10, 50}, .materials = materials::knk}, MakeSettings<CVX_VornCutterSettings_KnkOrbit>};
// Differs from KnkGroovee only in material values and materials: {8, 14, 8, 14} here and {4, 80,
// 4, 80} there.
constexpr ModelClass KnkXl = {serial_plotter | Feature::CurveResolution, ThreeTlTrBr, full_controls | SetOrigin, UpSpeedSlider | CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::Knk,
    {.options = ModelOption::KeepAlive, .material = {8, 14, 8, 14}, .materials = materials::knk_xl}};
// origin_at_laser is set only here and in KnkZingAir. SetOrigin is a separate flag that the other
// KNK rows with sliders have too, so the two should not be taken for one.
constexpr ModelClass KnkZing = {serial_plotter | Feature::CurveResolution, ThreeTlTrBr, full_controls | SetOrigin, UpSpeedSlider | CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::KnkZing,
    {.options = ModelOption::KeepAlive, .origin_at_laser = true, .material = {10, 50, 10, 50}, .materials = materials::knk_zing}};
// KnkZing with another list of materials; defaults and material values are shared.
constexpr ModelClass KnkZingAir = {serial_plotter | Feature::CurveResolution, ThreeTlTrBr, full_controls | SetOrigin, UpSpeedSlider | CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::KnkZing,
    {.options = ModelOption::KeepAlive, .origin_at_laser = true, .material = {10, 50, 10, 50}, .materials = materials::knk_zing_air}};
// KOALA, MyDigiDi
constexpr ModelClass KoalaAutoMark = {Feature::Resolution | Feature::BaudRate | Feature::SensorMarks | Feature::JogSteps, Four,
    basic_controls | sliders | SoftwareSpeed | PrintCut | EndActionList | SelectionOnly, CalibrateButton, custom, {Marks::Koala}, by_sensor, &resets::BlackCatPro,
    {.options = ModelOption::KeepAlive, .material = {4, 50, 4, 50}, .materials = materials::koala}};
// Both sets of capabilities are empty, as in FlyCutMc. The materials and their values are still
// given, and are the same as for KoalaAutoMark.
constexpr ModelClass KoalaManual = {serial_plotter, ThreeTlTrBr, {}, {}, custom, {Marks::Generic}, by_hand, &resets::KoalaManual,
    {.material = {4, 50, 4, 50}, .materials = materials::koala}};
// The Liyu rows from here to LiyuSCA differ only in their defaults. Liyu machines that need other
// controls or marks should get them in their own row and not in panel_controls, which many makes
// share.
constexpr ModelClass Liyu = {serial_plotter, ThreeTlTrBr, panel_controls, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::Liyu};
constexpr ModelClass LiyuDF = {serial_plotter, ThreeTlTrBr, panel_controls, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::LiyuDF};
constexpr ModelClass LiyuHC = {serial_plotter, ThreeTlTrBr, panel_controls, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::LiyuHC};
constexpr ModelClass LiyuSCA = {serial_plotter, ThreeTlTrBr, panel_controls, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::LiyuSCA};
// Uses the defaults of LiyuTC but can't share its row, because LiyuTC also sets the blade values
// to zero and this one keeps those of the struct.
constexpr ModelClass LiyuSCE = {serial_plotter, ThreeTlTrBr, panel_controls, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::LiyuTC};
constexpr ModelClass LiyuTC = {serial_plotter, ThreeTlTrBr, panel_controls, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::LiyuTC, {.blade = {0, 0}}};
constexpr ModelClass MasterVinylCutter = {Feature::Resolution | Feature::BaudRate | Feature::JogSteps, {}, basic_controls, {},
    custom, {Marks::Generic}, no_marks, &resets::MasterVinylCutter};
// Uses the marks, materials and settings class of SkyCut but has its own defaults, and its
// controls come from full_controls. Changes to materials::sky_cut or to that class therefore reach
// this row too.
constexpr ModelClass MoMo = {serial_plotter | Feature::ResetOrigin, Four, full_controls | CenterMode | SaveToFile, UpSpeedSlider,
    custom, {Marks::SkyCut}, by_sensor, &resets::MoMo,
    {.tool_count = 2, .holders = {L"1 (L)", L"2 (R)"}, .material = {10, 50, 10, 50}, .materials = materials::sky_cut,
     .second_materials = materials::sky_cut}, MakeSettings<CVX_VornCutterSettings_SkyCut>};
// DuringJob is set for rows that find their marks by sensor and use dmpl or hpgl: this one,
// TennethA, TennethA2 and three of the Summa rows. The defaults in resets::MyCut also serve the
// two Tenneth rows.
constexpr ModelClass MyCut = {serial_plotter | Feature::SegmentMarksY, Four, panel_controls | CenterMode | SaveToFile, CalibrateButton,
    dmpl, {Marks::Tenneth}, by_sensor, &resets::MyCut, {.scan_options = ScanOption::DuringJob}};
// The features leave out the baud rate, so serial_plotter can't be used. The marks are empty and
// PrintCut is absent, as for GerCutter.
constexpr ModelClass Pazzles = {Feature::Resolution | Feature::JogSteps, {}, basic_controls | sliders | SoftwareSpeed | SelectionOnly | Mirror, {},
    custom, {}, no_marks, &resets::Pazzles,
    {.blade = {38, 46}, .material = {3, 13, 3, 13}, .materials = materials::pazzles}};
constexpr ModelClass PazzlesMighty = {Feature::Resolution | Feature::BaudRate | Feature::JogSteps, {}, basic_controls | Unread4, {},
    custom, {Marks::Generic}, no_marks, &resets::PazzlesMighty};
// The only row with layouts of a single mark, one for each corner, and with PaperEdge. OffsetBox
// and SettingsButton are added because silhouette_controls doesn't have them.
constexpr ModelClass PazzlesVue = {Feature::Resolution | Feature::SensorMarks | Feature::JogSteps, OneTl | OneTr | OneBl | OneBr | PaperEdge,
    silhouette_controls | OffsetBox | SoftwareSpeed | SettingsButton, CalibrateButton, custom, {Marks::Pazzles}, by_sensor, &resets::PazzlesVue,
    {.blade = {38, 46}, .material = {3, 15, 3, 15}, .materials = materials::pazzles_vue}};
// The only row without any features. The controls are spelled out because common_controls would
// also bring CutModeList, BladePresetList and MaterialControls, and of the two boxes it has only
// OvercutBox.
constexpr ModelClass Pembrolin = {{}, {}, ModelList | PortList | PassesList | Unread100 | OvercutBox | ConnectionList, {},
    custom, {}, no_marks, &resets::Pembrolin,
    {.blade = {0, 0}}, MakeSettings<CVX_VornCutterSettings_Pembrolin>};
// BDF, Dragon, Plotter Generic
constexpr ModelClass PlotterGenericHpgl = {serial_plotter, ThreeTlTrBr, full_controls | CenterMode, CalibrateButton,
    hpgl, {Marks::Generic}, by_hand, &resets::PlotterGeneric};
// The same as PlotterGenericHpgl except for the language; both use resets::PlotterGeneric, so
// those defaults must suit either one.
constexpr ModelClass PlotterGenericDmpl = {serial_plotter, ThreeTlTrBr, full_controls | CenterMode, CalibrateButton,
    dmpl, {Marks::Generic}, by_hand, &resets::PlotterGeneric};
// Bascocut with hpgl in place of dmpl, and with its own defaults.
constexpr ModelClass Polaris = {serial_plotter, ThreeTlTrBr | ThreeBrTrTl, panel_controls | CenterMode | SaveToFile, CalibrateButton,
    hpgl, {Marks::Generic, MarkLayout::ThreeBrTrTl}, by_hand, &resets::Polaris};
// Spelled out because common_controls would also bring MaterialControls. It has SettingsButton but
// not the two boxes, so basic_controls wouldn't fit either.
constexpr ModelClass Ramtin = {Feature::Resolution | Feature::BaudRate | Feature::JogSteps, {},
    ModelList | PortList | CutModeList | BladePresetList | PassesList | Unread100 | PrintCut | SettingsButton | ConnectionList, CalibrateButton,
    custom, {Marks::Generic}, no_marks, &resets::Ramtin};
// 2Stamp, PixMax, Refine, USCutter
constexpr ModelClass RefineMH = {serial_plotter | Feature::CurveResolution, ThreeTlTrBr, panel_controls, CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::CopamCP};
constexpr ModelClass Rheinstern = {serial_plotter, ThreeTlTrBr, panel_controls, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::Rheinstern};
// Apart from its defaults, differs from Rheinstern in the blade values, which are set to zero
// here.
constexpr ModelClass RheinsternLB = {serial_plotter, ThreeTlTrBr, panel_controls, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::RheinsternLB, {.blade = {0, 0}}};
// Adds SpeedSlider alone and not sliders, as there is no PressureSlider. RolandGX24 and RolandSV
// are the same row with material values added; this one keeps those of the struct.
constexpr ModelClass Roland = {Feature::Resolution | Feature::Marks, ThreeTlBlBr | Four,
    basic_controls | SoftwareSpeed | PrintCut | SelectionOnly | SpeedSlider | Mirror, {}, custom, roland_marks, by_sensor, &resets::Roland, {.options = ModelOption::CompensatesBlade, .blade = {10, 40}}};
// The controls work out as those of the Roland row plus PressureSlider: silhouette_controls brings
// both sliders, OvercutBox, PrintCut, SelectionOnly and Mirror, and the three flags after it
// supply the rest.
constexpr ModelClass RolandGR = {Feature::Resolution | Feature::Marks, ThreeTlBlBr | Four, silhouette_controls | OffsetBox | SoftwareSpeed | SettingsButton, {},
    custom, roland_marks, by_sensor, &resets::RolandGR,
    {.options = ModelOption::CompensatesBlade, .blade = {10, 40}, .material = {50, 140, 50, 120}}};
// RolandGR with the defaults of resets::Roland; controls, blade and material values are the same.
constexpr ModelClass RolandGR2 = {Feature::Resolution | Feature::Marks, ThreeTlBlBr | Four,
    silhouette_controls | OffsetBox | SoftwareSpeed | SettingsButton, {}, custom, roland_marks, by_sensor, &resets::Roland,
    {.options = ModelOption::CompensatesBlade, .blade = {10, 40}, .material = {50, 140, 50, 120}}};
// RolandGR2 with a smaller first and third material value, 30 in place of 50.
constexpr ModelClass RolandGS = {Feature::Resolution | Feature::Marks, ThreeTlBlBr | Four, silhouette_controls | OffsetBox | SoftwareSpeed | SettingsButton, {},
    custom, roland_marks, by_sensor, &resets::Roland,
    {.options = ModelOption::CompensatesBlade, .blade = {10, 40}, .material = {30, 140, 30, 120}}};
// The controls of the Roland row, so no PressureSlider, but with the material values of RolandGS.
constexpr ModelClass RolandGX24 = {Feature::Resolution | Feature::Marks, ThreeTlBlBr | Four,
    basic_controls | SoftwareSpeed | PrintCut | SelectionOnly | SpeedSlider | Mirror, {}, custom, roland_marks, by_sensor, &resets::Roland,
    {.options = ModelOption::CompensatesBlade, .blade = {10, 40}, .material = {30, 140, 30, 120}}};
// RolandGX24 with 20 in place of 30 as the first and third material value.
constexpr ModelClass RolandSV = {Feature::Resolution | Feature::Marks, ThreeTlBlBr | Four,
    basic_controls | SoftwareSpeed | PrintCut | SelectionOnly | SpeedSlider | Mirror, {}, custom, roland_marks, by_sensor, &resets::Roland,
    {.options = ModelOption::CompensatesBlade, .blade = {10, 40}, .material = {20, 140, 20, 120}}};
// Arthur, Croc-Cut, Galaxy, Saga, Seiki, STM Robotics, Vevor
constexpr ModelClass Saga = {serial_plotter, {}, basic_controls | PrintCut | EndActionList | SelectionOnly | Mirror, CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::Saga};
// The controls are those of Saga, but the marks are found by sensor. The empty braces before the
// settings class keep the place of the named values; without them MakeSettings would land in the
// wrong field.
constexpr ModelClass SagaArms = {serial_plotter | Feature::MarkSensitivity, Four, basic_controls | PrintCut | EndActionList | SelectionOnly | Mirror, CalibrateButton,
    custom, {Marks::Titan3}, by_sensor, &resets::SagaArms,
    {}, MakeSettings<CVX_VornCutterSettings_SagaArms>};
constexpr ModelClass Secabo = {serial_plotter | Feature::CurveResolution, ThreeTlTrBr, panel_controls, CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::Secabo};
// Secabo with other defaults.
constexpr ModelClass SecaboCIII = {serial_plotter | Feature::CurveResolution, ThreeTlTrBr, panel_controls, CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::SecaboCIII};
// Shares resets::GoldcutJk with the GoldcutJk row, though it has the sliders and SoftwareSpeed
// that row lacks, and blade values of zero. Those defaults have to suit both.
constexpr ModelClass SignMaxSm = {serial_plotter, ThreeTlTrBr, full_controls, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::GoldcutJk, {.blade = {0, 0}}};
// Silhouette CAMEO (1/2), Silhouette Portrait, Silhouette SD
constexpr ModelClass Silhouette = {Feature::Resolution | Feature::Marks, {}, silhouette_controls | TestCut, CalibrateButton,
    custom, {Marks::Silhouette}, by_sensor, &resets::Silhouette,
    {.user_blades = false, .blade_values = false, .blade = {18, 0}, .material = {8, 10, 8, 10}, .materials = materials::silhouette}};
// ToolList goes with the two holders, and BladeDepthList with depth_count. Materials are given
// twice, once for each holder, though the list is the same. The defaults are also used by
// SilhouetteCameo4, SilhouettePortrait2 and SilhouettePortrait3.
constexpr ModelClass SilhouetteCameo3 = {Feature::Resolution | Feature::Marks, {}, silhouette_controls | TestCut | ToolList, CalibrateButton | BladeDepthList,
    custom, {Marks::Silhouette}, by_sensor, &resets::SilhouetteCameo3,
    {.user_blades = false, .blade_values = false, .tool_count = 2, .holders = {L"1 (red)", L"2 (blue)"}, .depth_count = 10,
     .blade = {18, 0}, .material = {8, 10, 8, 10}, .blades = materials::silhouette_blades, .materials = materials::cameo, .second_materials = materials::cameo}};
// SilhouetteCameo3 with one more value, blade_depth = 4; everything else, defaults included, is
// the same and should be kept so.
constexpr ModelClass SilhouetteCameo4 = {Feature::Resolution | Feature::Marks, {}, silhouette_controls | TestCut | ToolList, CalibrateButton | BladeDepthList,
    custom, {Marks::Silhouette}, by_sensor, &resets::SilhouetteCameo3,
    {.user_blades = false, .blade_values = false, .tool_count = 2, .holders = {L"1 (red)", L"2 (blue)"}, .depth_count = 10, .blade_depth = 4,
     .blade = {18, 0}, .material = {8, 10, 8, 10}, .blades = materials::silhouette_blades, .materials = materials::cameo, .second_materials = materials::cameo}};
// Two holders as in SilhouetteCameo3, but without BladeDepthList, depth_count or a list of blades.
// The defaults are those of the plain Silhouette row, and the materials are its own.
constexpr ModelClass SilhouetteCurio = {Feature::Resolution | Feature::Marks, {}, silhouette_controls | TestCut | ToolList, CalibrateButton,
    custom, {Marks::Silhouette}, by_sensor, &resets::Silhouette,
    {.user_blades = false, .blade_values = false, .tool_count = 2, .holders = {L"1 (red)", L"2 (blue)"}, .blade = {18, 0}, .material = {8, 10, 8, 10}, .materials = materials::curio,
     .second_materials = materials::curio}};
// Has the blades, materials and defaults of SilhouetteCameo3, but no BladeDepthList. tool_count
// isn't given, so it keeps the default of the struct even though two holders are named.
constexpr ModelClass SilhouettePortrait2 = {Feature::Resolution | Feature::Marks, {}, silhouette_controls | TestCut | ToolList, CalibrateButton,
    custom, {Marks::Silhouette}, by_sensor, &resets::SilhouetteCameo3,
    {.user_blades = false, .blade_values = false, .holders = {L"1 (red)", L"2 (blue)"}, .blade = {18, 0}, .material = {8, 10, 8, 10}, .blades = materials::silhouette_blades,
     .materials = materials::cameo, .second_materials = materials::cameo}};
// SilhouettePortrait2 without TestCut.
constexpr ModelClass SilhouettePortrait3 = {Feature::Resolution | Feature::Marks, {}, silhouette_controls | ToolList, CalibrateButton,
    custom, {Marks::Silhouette}, by_sensor, &resets::SilhouetteCameo3,
    {.user_blades = false, .blade_values = false, .holders = {L"1 (red)", L"2 (blue)"}, .blade = {18, 0}, .material = {8, 10, 8, 10}, .blades = materials::silhouette_blades,
     .materials = materials::cameo, .second_materials = materials::cameo}};
// UpSpeedFollows stands beside UpSpeedSlider here; BlackCat has the option without the slider, so
// the one doesn't imply the other.
constexpr ModelClass SilverBullet = {serial_plotter | Feature::CurveResolution, ThreeTlTrBr, full_controls | CenterMode, UpSpeedSlider | CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::SilverBullet,
    {.options = ModelOption::KeepAlive | ModelOption::MergeCutObjects | ModelOption::UpSpeedFollows, .material = {67, 10, 40, 10}, .materials = materials::silver_bullet}};
// Shares its defaults with SilverBullet but has two holders, its own materials and no
// CurveResolution. It is the only row that names a camera. Holder 1 is the right-hand one, the
// other way round from KnkForce.
constexpr ModelClass SilverBulletPlatinumPro = {serial_plotter, ThreeTlTrBr, full_controls | CenterMode, UpSpeedSlider | CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::SilverBullet,
    {.options = ModelOption::KeepAlive | ModelOption::MergeCutObjects | ModelOption::UpSpeedFollows, .tool_count = 2, .holders = {L"1 (right)", L"2 (left)"}, .material = {67, 8, 30, 5},
     .materials = materials::platinum_pro, .second_materials = materials::platinum_pro, .camera = L"ENDOSCOPE HDCAM"}};
// Quorvanta, SkyCut, UKCutter
constexpr ModelClass SkyCut = {serial_plotter | Feature::ResetOrigin, Four,
    silhouette_controls | Unread4 | OffsetBox | SoftwareSpeed | CenterMode | SettingsButton | SaveToFile, UpSpeedSlider,
    custom, {Marks::SkyCut}, by_sensor, &resets::SkyCut,
    {.holders = {L"1 (L)", L"2 (R)"}, .material = {10, 50, 10, 40}, .materials = materials::sky_cut}, MakeSettings<CVX_VornCutterSettings_SkyCut>};
// SkyCut with other material values; SkyCutD repeats them and adds the count of tools.
constexpr ModelClass SkyCutC = {serial_plotter | Feature::ResetOrigin, Four,
    silhouette_controls | Unread4 | OffsetBox | SoftwareSpeed | CenterMode | SettingsButton | SaveToFile, UpSpeedSlider,
    custom, {Marks::SkyCut}, by_sensor, &resets::SkyCut,
    {.holders = {L"1 (L)", L"2 (R)"}, .material = {4, 80, 4, 80}, .materials = materials::sky_cut}, MakeSettings<CVX_VornCutterSettings_SkyCut>};
// SkyCutC with tool_count set to 2. SkyCut and SkyCutC name the same two holders but leave the
// count at its default, so the names alone don't make a machine one with two tools.
constexpr ModelClass SkyCutD = {serial_plotter | Feature::ResetOrigin, Four,
    silhouette_controls | Unread4 | OffsetBox | SoftwareSpeed | CenterMode | SettingsButton | SaveToFile, UpSpeedSlider,
    custom, {Marks::SkyCut}, by_sensor, &resets::SkyCut,
    {.tool_count = 2, .holders = {L"1 (L)", L"2 (R)"}, .material = {4, 80, 4, 80}, .materials = materials::sky_cut}, MakeSettings<CVX_VornCutterSettings_SkyCut>};
// Close to Graphtec, whose marks, features and material values it repeats. It differs in the
// layout, which no other row offers, in CalibrateButton and the defaults, and in having no
// CompensatesBlade.
constexpr ModelClass Ssk = {Feature::Resolution | Feature::Marks | Feature::LanguageList | Feature::StepSizeList, ThreeTlBlTr,
    common_controls | sliders | SoftwareSpeed | PrintCut | EndActionList | SelectionOnly | SettingsButton, CalibrateButton,
    custom, {Marks::Graphtec}, by_sensor, &resets::Ssk,
    {.user_blades = false, .blade_values = false, .blade = {0, 0}, .material = {10, 10, 10, 10}}};
// Not built on serial_plotter because that would bring Feature::Marks; this row has no marks,
// while the three Summa rows below do. All four share the blade and material values and the flex
// cut line.
constexpr ModelClass Summa = {Feature::Resolution | Feature::BaudRate | Feature::JogSteps, {},
    common_controls | sliders | SoftwareSpeed | PrintCut | EndActionList | SelectionOnly | SettingsButton | Mirror, CalibrateButton,
    custom, {}, no_marks, &resets::Summa,
    {.blade = {0, 0}, .material = {50, 30, 50, 20}, .cut_line_type = summa_flex_cut}};
// The same as SummaDmpl but for its defaults.
constexpr ModelClass SummaD60 = {serial_plotter, Four | FourOposXY,
    common_controls | sliders | SoftwareSpeed | PrintCut | EndActionList | SelectionOnly | SettingsButton | Mirror, CalibrateButton,
    dmpl, summa_marks, by_sensor, &resets::SummaD60,
    {.scan_options = ScanOption::DuringJob, .blade = {0, 0}, .material = {50, 30, 50, 20}, .cut_line_type = summa_flex_cut}};
// Houston Instrument, Summa
constexpr ModelClass SummaDmpl = {serial_plotter, Four | FourOposXY,
    common_controls | sliders | SoftwareSpeed | PrintCut | EndActionList | SelectionOnly | SettingsButton | Mirror, CalibrateButton,
    dmpl, summa_marks, by_sensor, &resets::SummaDmpl,
    {.scan_options = ScanOption::DuringJob, .blade = {0, 0}, .material = {50, 30, 50, 20}, .cut_line_type = summa_flex_cut}};
// SummaDmpl with hpgl as its language and with its own defaults.
constexpr ModelClass SummaHpgl = {serial_plotter, Four | FourOposXY,
    common_controls | sliders | SoftwareSpeed | PrintCut | EndActionList | SelectionOnly | SettingsButton | Mirror, CalibrateButton,
    hpgl, summa_marks, by_sensor, &resets::SummaHpgl,
    {.scan_options = ScanOption::DuringJob, .blade = {0, 0}, .material = {50, 30, 50, 20}, .cut_line_type = summa_flex_cut}};
// Holds the same values as MyCut, defaults included, but is a constant of its own: a change in
// this row doesn't reach MyCut, while one in resets::MyCut reaches both.
constexpr ModelClass TennethA = {serial_plotter | Feature::SegmentMarksY, Four, panel_controls | CenterMode | SaveToFile, CalibrateButton,
    dmpl, {Marks::Tenneth}, by_sensor, &resets::MyCut, {.scan_options = ScanOption::DuringJob}};
// TennethA with the CircleTenneth marks.
constexpr ModelClass TennethA2 = {serial_plotter | Feature::SegmentMarksY, Four, panel_controls | CenterMode | SaveToFile, CalibrateButton,
    dmpl, {Marks::CircleTenneth}, by_sensor, &resets::MyCut, {.scan_options = ScanOption::DuringJob}};
// Found by hand, unlike the other Tenneth rows, and so without DuringJob or SegmentMarksY. Apart
// from the defaults it equals Bascocut.
constexpr ModelClass TennethL = {serial_plotter, ThreeTlTrBr | ThreeBrTrTl, panel_controls | CenterMode | SaveToFile, CalibrateButton,
    dmpl, {Marks::Generic, MarkLayout::ThreeBrTrTl}, by_hand, &resets::TennethL};
// UKCutter, VicSign
constexpr ModelClass UKCutter = {serial_plotter, ThreeTlTrBr, panel_controls, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::UKCutter};
// UKCutter, VicSign
constexpr ModelClass UKCutterSmurf = {serial_plotter, ThreeTlTrBr, panel_controls, CalibrateButton, custom, {Marks::Generic}, by_hand, &resets::UKCutterSmurf};
// Has the generic marks found by hand; USCutterLaserPoint3 has four marks of its own family, found
// by sensor.
constexpr ModelClass USCutterLaserPoint2 = {serial_plotter | Feature::CurveResolution, ThreeTlTrBr, panel_controls, CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::USCutterLaserPoint2};
// Its defaults are those of CopamCP, which RefineMH uses too, so three rows depend on that
// function.
constexpr ModelClass USCutterLaserPoint3 = {serial_plotter | Feature::CurveResolution, Four, panel_controls, CalibrateButton,
    custom, {Marks::LaserPoint3}, by_sensor, &resets::CopamCP};
// The controls and marks of SkyCut, but with its own defaults, materials and settings class. The
// first and third material values are 400 here against 10 there, so values must not be copied
// between the two.
constexpr ModelClass USCutterPrismCut = {serial_plotter | Feature::ResetOrigin, Four,
    silhouette_controls | Unread4 | OffsetBox | SoftwareSpeed | CenterMode | SettingsButton | SaveToFile, UpSpeedSlider,
    custom, {Marks::SkyCut}, by_sensor, &resets::USCutterPrismCut,
    {.holders = {L"1 (L)", L"2 (R)"}, .material = {400, 70, 400, 70}, .materials = materials::prism_cut}, MakeSettings<CVX_VornCutterSettings_USCutterPrismCut>};
// USCutterSecabo with MarkSensitivity added; the defaults are shared.
constexpr ModelClass USCutterSaga = {serial_plotter | Feature::CurveResolution | Feature::MarkSensitivity, ThreeTlTrBr, panel_controls, CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::USCutterSecabo};
constexpr ModelClass USCutterSC = {serial_plotter | Feature::CurveResolution, ThreeTlTrBr, panel_controls, CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::USCutterSC};
// USCutterSC with other defaults.
constexpr ModelClass USCutterSC2 = {serial_plotter | Feature::CurveResolution, ThreeTlTrBr, panel_controls, CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::USCutterSC2};
constexpr ModelClass USCutterSecabo = {serial_plotter | Feature::CurveResolution, ThreeTlTrBr, panel_controls, CalibrateButton,
    custom, {Marks::Generic}, by_hand, &resets::USCutterSecabo};
// USCutterSaga and this row both have MarkSensitivity, but here the marks are the Titan3 family
// with four marks found by sensor. SagaArms uses the same family.
constexpr ModelClass USCutterTitan3 = {serial_plotter | Feature::CurveResolution | Feature::MarkSensitivity, Four, panel_controls, CalibrateButton,
    custom, {Marks::Titan3}, by_sensor, &resets::USCutterTitan3};
// full_controls without Unread4 and PrintCut, so written out from basic_controls. With no
// PrintCut, the layouts and marks are empty as well.
constexpr ModelClass VinylExpress = {Feature::Resolution | Feature::BaudRate | Feature::JogSteps, {},
    basic_controls | sliders | SoftwareSpeed | EndActionList | SelectionOnly | Mirror, {}, custom, {}, no_marks, &resets::VinylExpress};
// The controls of the Silhouette row without OvercutBox, hence built from common_controls. It uses
// the Silhouette marks and material values, but blade values of zero and its own materials.
constexpr ModelClass Xyron = {Feature::Resolution | Feature::Marks, {}, common_controls | sliders | PrintCut | SelectionOnly | TestCut | Mirror, CalibrateButton,
    custom, {Marks::Silhouette}, by_sensor, &resets::Xyron,
    {.user_blades = false, .blade_values = false, .blade = {0, 0}, .material = {8, 10, 8, 10}, .materials = materials::xyron}};

} // namespace models
