// All brands of machines: a row holds what is known of one, and lists its models in the order that the user sees. What
// CutterBrand in cutter_brand.h offers at the end covers ranges that depend on the model, other names in that list, and
// how the mat lies.
//
// Most models are of a class that models.h has. A new class takes:
// 1. resets.h: its defaults. Many classes share a row, or differ from another's in one value:
//      constexpr ModelReset CopamCP = WithLaser(Copam, 0, 0);
// 2. models.h: the class itself, with the flags of model_flags.h. Names and order of the columns are those of
//    ModelClass in model_class.h; what is rare stands at the end, by name. Its materials and blades are in materials.h.
//    A class that behaves in its own way gets a subclass of CVX_VornCutterSettings in model_settings.h:
//    `MakeSettings<CVX_VornCutterSettings_KnkForce>`.

#include "cutting/catalogue/cutter_brand.h"
#include "cutting/catalogue/tables/models.h"

namespace {

// clang-format off

// Levels of speed and pressure: to the machine, from the machine, for the user
constexpr LevelScale mm_per_second = {SameLevel, SameLevel, L"%dmm/s"};
constexpr LevelScale foison_speeds = {
    [](int32_t level) { return level * 50; }, [](int32_t value) { return value / 50; }, L"%dmm/s"};
constexpr LevelScale gcc_speeds = {SameLevel, SameLevel, L"%d cm/s", [](int32_t level) { return level * 3; }};
constexpr LevelScale gcc_pressures = {SameLevel, SameLevel, L"%d g", [](int32_t level) { return level * 5; }};
constexpr LevelScale lynx_speeds = {
    [](int32_t level) { return level >= 1 && level <= 12 ? level * 50 : 200; },
    [](int32_t value) { return value < 50 ? 1 : value / 50; }, L"%dmm/s"};
constexpr LevelScale maxx_air_speeds = {
    [](int32_t level) { return level < 10 ? level : level * 5 - 40; },
    [](int32_t value) { return value < 10 ? value : value / 5 + 8; }, L"%dmm/s"};
constexpr LevelScale silver_bullet_speeds = {
    [](int32_t level) { return level < 10 ? level + 1 : level * 5 - 35; },
    [](int32_t value) { return value <= 10 ? value - 1 : (value - 10) / 5 + 9; }, L"%dmm/s"};
constexpr LevelScale summa_speeds = {
    [](int32_t level) { return level == 1 ? 50 : level * 100 - 100; },
    [](int32_t value) { return value == 50 ? 1 : value / 100 + 1; }, L"%dmm/s"};
constexpr LevelScale summa_pressures = {
    [](int32_t level) { return level * 5; }, [](int32_t value) { return value / 5; }, L"%dg"};
constexpr LevelScale zing_speeds = {foison_speeds.to_device, foison_speeds.to_level, L"%d", SameLevel};

using namespace model_of;

constexpr ModelLevels black_cat_levels[] = {
    {{black_cat::Lynx}, {1, 12},  {1, 159}, -1, &lynx_speeds},
    {{black_cat::CougarPlus, black_cat::CougarPro}, {0, 167}, {1, 255}},
};
constexpr ModelLevels gcc_levels[] = { // for all brands of GCC, whose models are counted as one list
    {{gcc::AR24, gcc::Expert24, gcc::Expert24LX, gcc::Expert52, gcc::Expert52LX, gcc::Sable}, {1, 13}, {1, 50}},
    {{gcc::Bengal, gcc::ExpertPRO, gcc::PumaIII, gcc::PumaIIIDX, gcc::PumaII, gcc::Bobcat}, {1, 20}, {1, 80}},
    {{gcc::ExpertII24, gcc::ExpertII24LX}, {1, 17}, {1, 70}},
    {{gcc::ExpertII52, gcc::ExpertII52LX}, {1, 15}, {1, 70}},
    {{gcc::JaguarII, gcc::JaguarIII, gcc::JaguarIV, gcc::JaguarV, gcc::JaguarVLX, gcc::RX, gcc::RXII, gcc::RXIICR}, {1, 51}, {1, 120}},
    {{gcc::PumaIV, gcc::PumaIVLX}, {1, 24}, {1, 100}},
};
constexpr ModelLevels graphtec_levels[] = {
    {{graphtec::CE6000}, {1, 50},  {1, 33}},
    {{graphtec::FC}, {1, 110}, {1, 33}},
};
constexpr ModelLevels knk_levels[] = {
    {{knk::MaxxAir}, {1, 168}, {1, 255}, -1, &maxx_air_speeds},
    {{knk::Zing}, {1, 20},  {1, 160}, -1, &zing_speeds},
    {{knk::ZingAir}, {1, 38},  {1, 160}, -1, &zing_speeds},
};
constexpr ModelLevels roland_levels[] = {
    {{roland::GR}, {1, 105}, {20, 600}},
    {{roland::GR2}, {3, 153}, {5, 600}},
    {{roland::GS}, {0, 50},  {20, 350}},
    {{roland::GX}, {1, 85},  {20, 350}},
    {{roland::GX24}, {0, 50},  {1, 255}},
    {{roland::Stika}, {12, 40}, {1, 255}, 0},
};
constexpr ModelLevels summa_levels[] = {{{summa::Plain}, {1, 11}, {1, 120}}};

constexpr ModelSet all_models = ModelSet::All();
constexpr int32_t own_row = BrandModel::own_row;

using enum Brand;

constexpr CutterBrand brands[] = {
    // brand              name                         key                     corner  speeds     pressures
    {TwoStamp,            L"2Stamp",                   L"2stamp",              3,      {1, 10},   {1, 10},
        {{L"721/1351", &models::RefineMH}}},
    {AnaGraph,            L"ANAgraph Express",         L"anagraphexpress",     3,      {0, 200},  {1, 255},
        {{L"AE", &models::AnaGraph}, {L"AE-E", &models::AnaGraph}}, {.full_name = L"AnaGraph Express"}},
    {Apd,                 L"APD",                      L"apd",                 3,      {0, 200},  {1, 255},
        {{L"PD", &models::AnaGraph}}},
    {Arthur,              L"Arthur",                   L"arthur",              3,      {1, 19},   {1, 255},
        {{L"SA", &models::Saga}}, {.speed_scale = &mm_per_second}},
    {ArtSign,             L"ArtSign",                  L"artsign",             3,      {1, 10},   {1, 10},
        {{L"AS", &models::ArtSign}}},
    {Asc365,              L"ASC365",                   L"ASC365",              3,      {1, 10},   {1, 10},
        {{L"ASC-1", &models::Asc365}}, {.unlisted = {{L"JK", &models::Asc365_JK, 1}}, .feed_arrows = FeedArrows::Far}},
    {Bascocut,            L"Bascocut",                 L"bascocut",            3,      {0, 200},  {1, 255},
        {{L"C-AX", &models::Bascocut}, {L"C-L", &models::Bascocut}, {L"CS-LX", &models::Bascocut}, {L"E-AX", &models::Bascocut}, {L"E-XL", &models::Bascocut},
         {L"ES-LX", &models::Bascocut}},
        {.other = 1}},
    {Bdf,                 L"BDF",                      L"bdf",                 3,      {0, 200},  {1, 255},
        {{L"AIP", &models::PlotterGenericHpgl}}},
    {BlackCat,            L"Black Cat",                L"blackcat",            3,      {0, 127},  {1, 255},
        {{L"BlackCat_Cougar", &models::BlackCat}, {L"BlackCat_Lynx", &models::BlackCat}, {L"BlackCat_CougarPlus", &models::BlackCat},
         {L"BlackCat_CougarPro", &models::BlackCatPro}},
        {.full_name = L"Black Cat Cougar/Lynx", .speed_scale = &silver_bullet_speeds, .levels = black_cat_levels,
         .shown = {L"Cougar", L"Lynx", L"Cougar Plus", L"Cougar Pro"}, .reported = {L"Cougar", L"Lynx", L"Cougar Plus", L"Cougar Pro"},
         .selected_by = ModelTexts::Shown, .feed_arrows = FeedArrows::Far}},
    {Redsail,             L"Blacksail",                L"blackssail",          3,      {1, 60},   {1, 50},
        {{L"BS", &models::Blacksail}, {L"HBC", &models::Blacksail}}, {.feed_arrows = FeedArrows::Far}},
    {BossKut,             L"Boss Kut",                 L"bosskut",             3,      {1, 9},    {1, 6},
        {{L"Gazelle", &models::CutOk}}, {.full_name = L"Boss Kut Gazelle", .feed_arrows = FeedArrows::None}},
    {Bridge,              L"Bridge",                   L"bridge",              3,      {1, 10},   {1, 10},
        {{L"PRO", &models::BridgePro}}, {.unlisted = {{L"Bridge", &models::Bridge}}}},
    {Calortrans,          L"Calortrans",               L"calortrans",          3,      {1, 10},   {1, 10},
        {{L"CT", &models::KingCutCA}}, {.unlisted = {{L"Calortrans", &models::KingCut}}}},
    {Copam,               L"Copam",                    L"copam",               3,      {1, 10},   {1, 10},
        {{L"Copam", &models::Copam}, {L"CP", &models::CopamCP}}, {.four_mark_models = all_models}},
    {Cotek,               L"Cotek",                    L"cotek",               3,      {1, 10},   {1, 10},
        {{L"CTK-C", &models::ArtSign}}},
    {CrocCut,             L"Croc-Cut",                 L"croccut",             3,      {1, 19},   {1, 255},
        {{L"Croc-Cut", &models::Saga}}, {.speed_scale = &mm_per_second}},
    {CutOk,               L"CutOK",                    L"cutok",               3,      {1, 9},    {1, 6},
        {{L"DC", &models::CutOk}}},
    {Cuyi,                L"CUYI",                     L"cuyi",                3,      {1, 10},   {1, 10},
        {{L"CS", &models::KingCutCA}, {L"CTO", &models::KingCutCA}, {L"MG", &models::KingCutCA}, {L"MK", &models::KingCutCA}},
        {.unlisted = {{L"PCut", &models::KingCut}}}},
    {Dgi,                 L"DGI",                      L"dgi",                 3,      {1, 10},   {1, 10},
        {{L"OM", &models::DgiOm}}, {.unlisted = {{L"DGI", &models::Dgi}}}},
    {Dika,                L"Dika",                     L"dika",                3,      {0, 200},  {1, 255},
        {{L"DK", &models::Dika}}},
    {Dragon,              L"Dragon",                   L"dragon",              3,      {0, 200},  {1, 255},
        {{L"DP", &models::PlotterGenericHpgl}, {L"Pro LGZ", &models::PlotterGenericHpgl}}},
    {EastSign,            L"EastSign",                 L"eastsign",            3,      {1, 10},   {1, 10},
        {{L"ECP", &models::EastSignECP}}, {.unlisted = {{L"EastSign", &models::EastSign}}}},
    {FlyCut,              L"FlyCut",                   L"flycut",              3,      {0, 200},  {1, 255},
        {{L"CZ", &models::FlyCut}, {L"FY", &models::FlyCut}, {L"MC", &models::FlyCutMc}, {L"SG", &models::FlyCut}}},
    {FocusBinding,        L"Focusbinding",             L"focusbinding",        3,      {0, 200},  {1, 255},
        {{L"FocusBindingFpt", &models::FocusBindingFpt}}, {.shown = {L"FPT-330", L"FPT-630", L"FPT-1200"}, .selected_by = ModelTexts::Shown, .feed_arrows = FeedArrows::Far}},
    {Foison,              L"Foison",                   L"foison",              3,      {1, 19},   {1, 255},
        {{L"FoisonCx", &models::Foison}, {L"FoisonCxPro", &models::FoisonPro}, {L"FoisonSx", &models::Foison, 3}},
        {.speed_scale = &foison_speeds, .shown = {L"C12/24/48", L"C12/24/48 Pro", L"S24/48"},
         .reported = {L"C12/24/48", L"C12/24/48 Pro", L"", L"S24/48"}, .selected_by = ModelTexts::Shown, .feed_arrows = FeedArrows::Far}},
    {Galaxy,              L"Galaxy",                   L"galaxy",              3,      {1, 19},   {1, 255},
        {{L"Elite", &models::Saga}, {L"Pro", &models::Saga}}, {.speed_scale = &mm_per_second}},
    {Gcc,                 L"GCC",                      L"gcc",                 3,      {1, 10},   {1, 50},
        {{L"AR24", &models::Gcc}, {L"Bengal", &models::Gcc}, {L"Expert 24", &models::Gcc}, {L"Expert 24LX", &models::Gcc},
         {L"Expert 52", &models::Gcc, own_row, 2}, {L"Expert 52LX", &models::Gcc, own_row, 3},
         {L"Expert II 24", &models::Gcc}, {L"Expert II 24LX", &models::Gcc},
         {L"Expert II 52", &models::Gcc, own_row, 6}, {L"Expert II 52LX", &models::Gcc, own_row, 7},
         {L"Expert PRO", &models::Gcc}, {L"Jaguar II", &models::GccJaguar}, {L"Jaguar III", &models::GccJaguar},
         {L"Jaguar IV", &models::GccJaguar}, {L"Jaguar V", &models::GccJaguarV}, {L"Jaguar V LX", &models::GccRxII},
         {L"Puma III", &models::GccPuma}, {L"Puma III DX", &models::GccPuma}, {L"Puma IV", &models::Gcc},
         {L"Puma IV LX", &models::GccPumaIVLX}, {L"RX", &models::GccJaguar}, {L"Sable", &models::Gcc}},
        {.unlisted = {{L"GCC", &models::Gcc}, {L"RX II", &models::GccRxII, gcc::RXII}, {L"RX II-CR", &models::GccRxIICr, gcc::RXIICR},
                      {L"Puma II", &models::GccPuma, gcc::PumaII}, {L"Bobcat", &models::Gcc, gcc::Bobcat}},
         .speed_scale = &gcc_speeds, .pressure_scale = &gcc_pressures, .levels = gcc_levels, .first_index = 2, .feed_arrows = FeedArrows::Far}},
    {Gcc,                 L"GCC i-Craft",              L"gccicraft",           0,      {1, 10},   {1, 70},
        {{L"i-Craft", &models::GccICraft, gcc::ICraft}},
        {.mapping = MatMapping::ICraft, .speed_scale = &gcc_speeds, .pressure_scale = &gcc_pressures, .selected_by = ModelTexts::Any, .only_index = gcc::ICraft}},
    {Gcc,                 L"GCC RXII",                 L"gccrxii",             3,      {1, 10},   {1, 50},
        {{L"RX II", &models::GccRxII, gcc::RXII}},
        {.speed_scale = &gcc_speeds, .pressure_scale = &gcc_pressures, .levels = gcc_levels, .selected_by = ModelTexts::Any, .only_index = gcc::RXII, .feed_arrows = FeedArrows::Far}},
    {Gcc,                 L"GCC RXII-CR",              L"gccrxiicr",           3,      {1, 10},   {1, 50},
        {{L"RX II-CR", &models::GccRxIICr, gcc::RXIICR}},
        {.speed_scale = &gcc_speeds, .pressure_scale = &gcc_pressures, .levels = gcc_levels, .selected_by = ModelTexts::Any, .only_index = gcc::RXIICR, .feed_arrows = FeedArrows::Far}},
    {Gerber,              L"Gerber",                   L"Gerber",              2,      {1, 50},   {1, 255},
        {{L"FasTrack", &models::Gerber}}, {.mapping = MatMapping::Roland}},
    {GerCutter,           L"Gercutter",                L"Gercutter",           3,      {1, 10},   {1, 10},
        {{L"Ger", &models::GerCutter}}, {.shown = {L"PRO"}, .selected_by = ModelTexts::Shown}},
    {Goldcut,             L"Goldcut",                  L"goldcut",             3,      {1, 10},   {1, 10},
        {{L"JK", &models::GoldcutJk}}, {.unlisted = {{L"Goldcut", &models::Goldcut}}, .feed_arrows = FeedArrows::Far}},
    {GotaDeTinta,         L"Gota de Tinta",            L"gotadetinta",         3,      {1, 19},   {1, 160},
        {{L"GOTA BZ", &models::FoisonPrinter}}, {.four_mark_models = all_models, .speed_scale = &foison_speeds}},
    {Graphtec,            L"Graphtec",                 L"graphtec",            3,      {1, 10},   {1, 33},
        {{L"CC100", &models::Graphtec}, {L"CC200", &models::Graphtec}, {L"CC300", &models::Graphtec},
         {L"CE-3000", &models::Graphtec}, {L"CE-5000", &models::Graphtec}, {L"CE-6000", &models::Graphtec},
         {L"CE-7000", &models::Graphtec}, {L"CE-Lite", &models::Graphtec}, {L"FC", &models::Graphtec}},
        {.full_name = L"Graphtec/CraftROBO", .unlisted = {{L"Graphtec", &models::Graphtec}},
         .mapping = MatMapping::Graphtec, .levels = graphtec_levels, .feed_arrows = FeedArrows::Far}},
    {HefeiKaxing,         L"HefeiKaxing",              L"hefeikaxing",         3,      {1, 12},   {1, 160},
        {{L"GC-ABJ", &models::HefeiKaxing}}},
    {Helo,                L"Helo",                     L"helo",                3,      {1, 10},   {1, 10},
        {{L"HSP", &models::Helo}}},
    {HighLight,           L"HighLight",                L"highlight",           3,      {1, 10},   {1, 10},
        {{L"HL", &models::Ioline}}},
    {HoustonInstrument,   L"Houston Instrument",       L"houstoninstrument",   3,      {1, 9},    {1, 80},
        {{L"DMP", &models::SummaDmpl}}, {.speed_scale = &summa_speeds, .pressure_scale = &summa_pressures, .driver_models = {1}}},
    {Ioline,              L"Ioline",                   L"ioline",              3,      {1, 10},   {1, 10},
        {{L"600Ae", &models::IolineClassic}, {L"Classic", &models::IolineClassic}, {L"LP", &models::IolineClassic}, {L"SmartTrac", &models::IolineClassic},
         {L"Studio", &models::IolineClassic}, {L"Summit", &models::IolineClassic}, {L"Super 88", &models::IolineClassic}},
        {.unlisted = {{L"Ioline", &models::Ioline}}, .feed_arrows = FeedArrows::Far}},
    {Janome,              L"Janome",                   L"janome",              2,      {1, 100},  {1, 160},
        {{L"JanomeArtisticCut", &models::JanomeArtisticCut}},
        {.mapping = MatMapping::ICraft, .shown = {L"Artistic Edge"}, .selected_by = ModelTexts::Any, .only_index = 0, .feed_arrows = FeedArrows::Far}},
    {Jinka,               L"Jinka",                    L"jinka",               3,      {1, 10},   {1, 10},
        {{L"JK", &models::IolineClassic}, {L"GC-ABJ", &models::IolineClassic}, {L"GC-ASF", &models::IolineClassic}, {L"PE", &models::IolineClassic},
         {L"XE", &models::IolineClassic}, {L"XL", &models::IolineClassic}, {L"YS", &models::IolineClassic}},
        {.unlisted = {{L"Jinka", &models::Ioline}}}},
    {Kasa,                L"Kasa",                     L"kasa",                3,      {1, 10},   {1, 10},
        {{L"PRO Series IV", &models::GoldcutJk}}, {.unlisted = {{L"Kasa", &models::Goldcut}}}},
    {Katana,              L"Katana",                   L"katana",              3,      {0, 127},  {1, 255},
        {{L"Katana", &models::Katana}}, {.shown = {L"BYF"}, .reported = {L""}, .selected_by = ModelTexts::Shown}},
    {KingCut,             L"KingCut",                  L"kingcut",             3,      {1, 10},   {1, 10},
        {{L"CA", &models::KingCutCA}, {L"CA-H", &models::KingCutCA}, {L"CB", &models::KingCutCA}, {L"CB-H", &models::KingCutCA}, {L"CT", &models::KingCutCA},
         {L"CT-H", &models::KingCutCA}},
        {.unlisted = {{L"KingCut", &models::KingCut}}}},
    {Knk,                 L"KNK",                      L"knk",                 3,      {1, 19},   {1, 255},
        {{L"Groove-E", &models::KnkGroovee}, {L"Maxx", &models::KnkGroovee}, {L"MaxxAir", &models::KnkMaxxAir}, {L"XL", &models::KnkXl}, {L"Zing", &models::KnkZing},
         {L"Zing Air", &models::KnkZingAir}},
        {.speed_scale = &foison_speeds, .levels = knk_levels, .feed_arrows = FeedArrows::Far}},
    {KnkForce,            L"KNK Force",                L"knk_force",           3,      {1, 40},   {1, 255},
        {{L"KNKForce", &models::KnkForce}},
        {.mapping = MatMapping::KnkForce, .shown = {L"Force"}, .reported = {L""}, .selected_by = ModelTexts::Any, .only_index = 0, .feed_arrows = FeedArrows::Far}},
    {KnkOrbit,            L"KNK Zing Orbit",           L"knkorbit",            3,      {1, 20},   {1, 160},
        {{L"Zing Orbit", &models::KnkOrbit}}, {.feed_arrows = FeedArrows::Far}},
    {Koala,               L"KOALA",                    L"foison_koala",        3,      {1, 19},   {1, 160},
        {{L"Koala", &models::KoalaAutoMark}, {L"KoalaManual", &models::KoalaManual}},
        {.speed_scale = &foison_speeds, .shown = {L"KOALA (AutoMark)", L"KOALA (Manual)"}, .selected_by = ModelTexts::Shown, .feed_arrows = FeedArrows::Far}},
    {Liyu,                L"Liyu",                     L"liyu",                3,      {1, 10},   {1, 10},
        {{L"DF", &models::LiyuDF}, {L"HC", &models::LiyuHC}, {L"HC-AF", &models::LiyuSCA}, {L"HF", &models::LiyuDF}, {L"HT", &models::LiyuSCE},
         {L"SC-A", &models::LiyuSCA}, {L"SC-AM", &models::LiyuSCA}, {L"SC-E", &models::LiyuSCE}, {L"SC-L", &models::LiyuSCE}, {L"TC", &models::LiyuTC},
         {L"TC-A", &models::LiyuSCA}, {L"TC-AA", &models::LiyuSCA}},
        {.unlisted = {{L"Liyu", &models::Liyu}}, .feed_arrows = FeedArrows::Far}},
    {Marsh,               L"Marsh",                    L"marsh",               3,      {1, 10},   {1, 10},
        {{L"Stencil Express", &models::IolineClassic}}, {.unlisted = {{L"Marsh", &models::Ioline}}}},
    {MasterVinylCutter,   L"Master Vinyl Cutter",      L"mastervinylcutter",   3,      {1, 10},   {1, 10},
        {{L"MasterVC", &models::MasterVinylCutter}, {L"XY-P", &models::MasterVinylCutter}}, {.shown = {L"VC2000"}, .selected_by = ModelTexts::Shown, .feed_arrows = FeedArrows::Far}},
    {MoMo,                L"MoMo",                     L"momo",                3,      {1, 12},   {1, 160},
        {{L"H", &models::IolineClassic}, {L"MM-CAH", &models::MoMo}, {L"MM-VAD", &models::MoMo}, {L"MM-VAH", &models::MoMo}}, {.other = 1}},
    {Moritzu,             L"Moritzu",                  L"moritzu",             3,      {1, 10},   {1, 10},
        {{L"KS", &models::IolineClassic}, {L"KSX", &models::IolineClassic}}, {.driver_models = {0}}},
    {MyCut,               L"MyCut",                    L"mycut",               3,      {0, 200},  {1, 255},
        {{L"MSG", &models::MyCut}}},
    {MyDigiDi,            L"MyDigiDi",                 L"mydigidi",            3,      {1, 19},   {1, 160},
        {{L"Curve", &models::KoalaAutoMark, own_row, own_row, L"MyDigiDi"}, {L"Pro", &models::KoalaAutoMark}}, {.speed_scale = &foison_speeds, .feed_arrows = FeedArrows::Far}},
    {OmniSignPlus,        L"OmniSign Plus",            L"omnisignplus",        3,      {1, 19},   {1, 255},
        {{L"PRO", &models::FoisonPro}}, {.speed_scale = &foison_speeds}},
    {Pazzles,             L"Pazzles",                  L"pazzles",             1,      {1, 5},    {1, 50},
        {{L"Pazzles", &models::Pazzles}},
        {.full_name = L"Pazzles Inspiration", .mapping = MatMapping::Pazzles, .fed_sideways = true, .margins = {0.1, 0.1, 0.1, 0.1}, .shown = {L"Inspiration"}}},
    {PazzlesMighty,       L"Pazzles Mighty Cutter",    L"pazzlesmighty",       3,      {1, 10},   {1, 10},
        {{L"PazzlesMighty", &models::PazzlesMighty}}, {.shown = {L"Mighty Cutter"}, .selected_by = ModelTexts::Shown}},
    {PazzlesVue,          L"Pazzles Vue",              L"pazzlesvue",          1,      {1, 5},    {1, 50},
        {{L"PazzlesVue", &models::PazzlesVue}}, {.mapping = MatMapping::PazzlesVue, .fed_sideways = true, .margins = {0.1, 0.1, 0.1, 0.1}, .shown = {L"Vue"}}},
    {Pembrolin,           L"Pembrolin",                L"pembrolin",           1,      {1, 10},   {1, 10},
        {{L"PembrolinEmalto", &models::Pembrolin}}, {.full_name = L"Pembrolin eMalto", .mapping = MatMapping::Pembrolin, .fed_sideways = true, .shown = {L"eMalto"}, .feed_arrows = FeedArrows::None}},
    {PixMax,              L"PixMax",                   L"pixmax",              3,      {1, 10},   {1, 10},
        {{L"721", &models::RefineMH}}},
    {PlotterGeneric,      L"Plotter Generic",          L"plottergeneric",      3,      {0, 200},  {1, 255},
        {{L"PlotterGenericHpgl", &models::PlotterGenericHpgl}, {L"PlotterGenericDmpl", &models::PlotterGenericDmpl}},
        {.shown = {L"HPGL", L"DMPL"}, .selected_by = ModelTexts::Shown, .feed_arrows = FeedArrows::Far}},
    {Polaris,             L"Polaris",                  L"polaris",             3,      {0, 200},  {1, 255},
        {{L"PL", &models::Polaris}}},
    {PrismCut,            L"PrismCut",                 L"prismcut",            3,      {1, 800},  {1, 800},
        {{L"PrismCut", &models::USCutterPrismCut}}},
    {Quorvanta,           L"Quorvanta",                L"quorvanta",           3,      {1, 12},   {1, 160},
        {{L"RILO", &models::SkyCut}}, {.full_name = L"Quorvanta RILO", .feed_arrows = FeedArrows::None}},
    {Rabbit,              L"Rabbit",                   L"Rabbit",              3,      {1, 10},   {1, 10},
        {{L"HX-G", &models::Helo}, {L"HX-N", &models::Helo}}, {.feed_arrows = FeedArrows::Far}},
    {Ramtin,              L"Ramtin",                   L"ramtin",              3,      {1, 10},   {1, 10},
        {{L"Ramtin", &models::Ramtin}}, {.shown = {L"UK360", L"UK720", L"UK1350"}, .selected_by = ModelTexts::Shown}},
    {Redsail,             L"Redsail",                  L"redsail",             3,      {1, 60},   {1, 50},
        {{L"RS", &models::Blacksail}}, {.feed_arrows = FeedArrows::Far}},
    {Refine,              L"Refine",                   L"refine",              3,      {1, 10},   {1, 10},
        {{L"ECO", &models::RefineMH}, {L"EH", &models::RefineMH}, {L"EU", &models::RefineMH}, {L"MH", &models::RefineMH}, {L"Pro", &models::RefineMH}},
        {.unlisted = {{L"Refine", &models::Copam}}}},
    {Rheinstern,          L"Rheinstern",               L"rheinstern",          3,      {1, 10},   {1, 10},
        {{L"RheinsternLB", &models::RheinsternLB}},
        {.unlisted = {{L"Rheinstern", &models::Rheinstern}}, .shown = {L"LB"}, .reported = {L"LB"}, .selected_by = ModelTexts::Shown}},
    {Rohs,                L"ROHS",                     L"rohs",                3,      {1, 10},   {1, 10},
        {{L"MH", &models::Ioline}, {L"MT", &models::Ioline}, {L"PE", &models::Ioline}, {L"XE", &models::Ioline}}},
    {Roland,              L"Roland",                   L"Roland",              2,      {1, 50},   {1, 255},
        {{L"CX", &models::Roland}, {L"GR", &models::RolandGR}, {L"GR2", &models::RolandGR2}, {L"GS", &models::RolandGS},
         {L"GX", &models::RolandGS}, {L"GX-24", &models::RolandGX24}, {L"PNC", &models::Roland}, {L"STIKA", &models::RolandSV}},
        {.other = 4, .mapping = MatMapping::Roland, .levels = roland_levels}},
    {Saga,                L"Saga",                     L"saga",                3,      {1, 19},   {1, 255},
        {{L"Saga", &models::Saga}, {L"Saga ARMS", &models::SagaArms}}, {.four_mark_models = saga::Arms, .speed_scale = &mm_per_second}},
    {Secabo,              L"Secabo",                   L"secabo",              3,      {1, 10},   {1, 10},
        {{L"CIII", &models::SecaboCIII}, {L"CIV", &models::SecaboCIII}}, {.unlisted = {{L"Secabo", &models::Secabo}}}},
    {Seiki,               L"Seiki",                    L"Seiki",               3,      {1, 10},   {1, 10},
        {{L"Seiki", &models::Saga}}, {.shown = {L"T Series"}}},
    {SignKey,             L"SignKey",                  L"signkey",             3,      {0, 200},  {1, 255},
        {{L"SK", &models::FlyCut}, {L"SKA", &models::FlyCut}}},
    {SignMax,             L"SignMax",                  L"signmax",             3,      {1, 10},   {1, 10},
        {{L"SM", &models::SignMaxSm}}},
    {Silhouette,          L"Silhouette CAMEO (1/2)",   L"silhouette_cameo",    0,      {1, 10},   {1, 33},
        {{L"Silhouette", &models::Silhouette, 1}},
        {.mapping = MatMapping::Silhouette, .shown = {L"CAMEO"}, .reported = {L"SD", L"CAMEO", L"Portrait"},
         .selected_by = ModelTexts::Reported, .first_index = 1}},
    {SilhouetteCameo3,    L"Silhouette CAMEO 3",       L"silhouette_cameo3",   0,      {1, 10},   {1, 33},
        {{L"Silhouette CAMEO 3", &models::SilhouetteCameo3}},
        {.mapping = MatMapping::Silhouette, .shown = {L"CAMEO 3"}, .reported = {L"CAMEO 3"}, .selected_by = ModelTexts::None, .only_index = 0}},
    {SilhouetteCameo4,    L"Silhouette CAMEO 4",       L"silhouette_cameo4",   0,      {1, 30},   {1, 33},
        {{L"CAMEO 4", &models::SilhouetteCameo4}, {L"CAMEO 4 Plus", &models::SilhouetteCameo4}, {L"CAMEO 4 Pro", &models::SilhouetteCameo4}},
        {.mapping = MatMapping::Silhouette}},
    {SilhouetteCurio,     L"Silhouette Curio",         L"silhouette_curio",    0,      {1, 10},   {1, 33},
        {{L"Silhouette Curio", &models::SilhouetteCurio}},
        {.mapping = MatMapping::Silhouette, .shown = {L"Curio"}, .reported = {L"Curio"}, .selected_by = ModelTexts::None, .only_index = 0}},
    {Silhouette,          L"Silhouette Portrait",      L"silhouette_portrait", 0,      {1, 10},   {1, 33},
        {{L"Silhouette", &models::Silhouette, 2}},
        {.mapping = MatMapping::Silhouette, .shown = {L"Portrait"}, .reported = {L"SD", L"CAMEO", L"Portrait"},
         .selected_by = ModelTexts::Reported, .first_index = 2}},
    {SilhouettePortrait2, L"Silhouette Portrait 2",    L"silhouette_portrait2",0,      {1, 10},   {1, 33},
        {{L"Silhouette Portrait 2", &models::SilhouettePortrait2}}, // "Porrait": as in the files of users
        {.mapping = MatMapping::Silhouette, .shown = {L"Portrait 2"}, .reported = {L"Porrait 2"}, .selected_by = ModelTexts::None, .only_index = 0}},
    {SilhouettePortrait3, L"Silhouette Portrait 3",    L"silhouette_portrait3",0,      {1, 10},   {1, 33},
        {{L"Silhouette Portrait 3", &models::SilhouettePortrait3}},
        {.mapping = MatMapping::Silhouette, .shown = {L"Portrait 3"}, .reported = {L"Porrait 3"}, .selected_by = ModelTexts::None, .only_index = 0}},
    {Silhouette,          L"Silhouette SD",            L"silhouette",          0,      {1, 10},   {1, 33},
        {{L"Silhouette", &models::Silhouette}},
        {.mapping = MatMapping::Silhouette, .margins = {.left = 0.2, .top = 0.2, .right = 0.8, .bottom = 0.2}, .shown = {L"SD"},
         .reported = {L"SD", L"CAMEO", L"Portrait"}, .selected_by = ModelTexts::Reported}},
    {SilverBullet,        L"Silver Bullet",            L"silverbullet",        3,      {1, 167},  {1, 255},
        {{L"Professional", &models::SilverBullet}, {L"Platinum Pro", &models::SilverBulletPlatinumPro}}, {.speed_scale = &silver_bullet_speeds, .feed_arrows = FeedArrows::Far}},
    {SkyCut,              L"SkyCut",                   L"skycut",              3,      {1, 12},   {1, 160},
        {{L"C", &models::SkyCutC}, {L"CX", &models::SkyCutC}, {L"D", &models::SkyCutD}, {L"V", &models::SkyCutC}},
        {.unlisted = {{L"SkyCut", &models::SkyCut}}, .feed_arrows = FeedArrows::Far}},
    {Ssk,                 L"SSK",                      L"ssk",                 3,      {1, 110},  {1, 33},
        {{L"Designtech 60", &models::Ssk}}, {.mapping = MatMapping::Graphtec}},
    {StmRobotics,         L"STM Robotics",             L"stmrobotics",         3,      {1, 10},   {1, 10},
        {{L"Custom", &models::Saga}, {L"Force 2", &models::Saga}, {L"Prime", &models::Saga}}, {.driver_models = {0}}},
    {Summa,               L"Summa",                    L"summa",               3,      {1, 9},    {1, 80},
        {{L"Summa HPGL", &models::SummaHpgl}, {L"Summa DMPL", &models::SummaDmpl}, {L"D", &models::SummaD60}},
        {.unlisted = {{L"Summa", &models::Summa}}, .speed_scale = &summa_speeds, .pressure_scale = &summa_pressures, .levels = summa_levels}},
    {Teneth,              L"Teneth",                   L"tenneth",             3,      {0, 200},  {1, 255},
        {{L"TENETH-L", &models::TennethL}, {L"TENETH-A", &models::TennethA}, {L"TENETH-A2", &models::TennethA2}}, {.feed_arrows = FeedArrows::Far}},
    {UKCutter,            L"UKCutter",                 L"ukcutter",            3,      {1, 10},   {1, 10},
        {{L"C-series", &models::SkyCut}, {L"D-series", &models::SkyCut}, {L"EH", &models::GoldcutJk}, {L"SMURF", &models::UKCutterSmurf},
         {L"V-series", &models::SkyCut}},
        {.unlisted = {{L"UKCutter", &models::UKCutter}}}},
    {USCutter,            L"USCutter",                 L"uscutter",            3,      {1, 10},   {1, 10},
        {{L"Copam", &models::CopamCP}, {L"Laser Point I", &models::RefineMH}, {L"Laser Point II", &models::USCutterLaserPoint2},
         {L"Laser Point III", &models::USCutterLaserPoint3}, {L"MH", &models::RefineMH}, {L"PCUT", &models::RefineMH}, {L"SC", &models::USCutterSC},
         {L"SC2", &models::USCutterSC2}, {L"Secabo", &models::USCutterSecabo}, {L"TC", &models::RefineMH}, {L"TITAN", &models::USCutterSaga},
         {L"TITAN2", &models::USCutterSaga}, {L"TITAN3", &models::USCutterTitan3}, {L"TITAN3 SE", &models::USCutterTitan3}, {L"ZenCut", &models::RefineMH}},
        {.unlisted = {{L"USCutter", &models::Copam}}, .four_mark_models = {uscutter::Titan3, uscutter::Titan3SE}, .feed_arrows = FeedArrows::Far}},
    {Vevor,               L"Vevor",                    L"vevor",               3,      {1, 10},   {1, 10},
        {{L"375", &models::Saga}, {L"720", &models::Saga}, {L"870", &models::Saga}, {L"1350", &models::Saga}}, {.driver_models = {0}}},
    {VicSign,             L"VicSign",                  L"vicsign",             3,      {1, 10},   {1, 10},
        {{L"HL", &models::UKCutterSmurf}, {L"HP", &models::UKCutterSmurf}, {L"HS", &models::UKCutterSmurf}, {L"HSF", &models::UKCutterSmurf},
         {L"HSQ", &models::UKCutterSmurf}, {L"HW", &models::UKCutterSmurf}, {L"HWF", &models::UKCutterSmurf}, {L"HWQ", &models::UKCutterSmurf}},
        {.unlisted = {{L"VicSign", &models::UKCutter}}}},
    {VinylExpress,        L"Vinyl Express",            L"vinylexpress",        3,      {1, 10},   {1, 10},
        {{L"Enduracut 2", &models::Gcc}, {L"Enduracut 3", &models::Gcc}, {L"Enduracut Plus", &models::Gcc}, {L"GRC", &models::VinylExpress},
         {L"Lynx", &models::VinylExpress}, {L"Q Series", &models::Graphtec}, {L"QE", &models::Graphtec}, {L"R Series", &models::VinylExpress}},
        {.unlisted = {{L"VinylExpress", &models::VinylExpress}}, .driver_models = {2, 2, 1, 3, vinyl_express::Lynx, 8, 8, 7}, .feed_arrows = FeedArrows::Far}},
    {VinylSystems,        L"Vinyl Systems",            L"vinylsystems",        3,      {1, 10},   {1, 10},
        {{L"Edge", &models::Ioline}, {L"Evo", &models::Ioline}, {L"Specialist", &models::Ioline}}},
    {Gcc,                 L"VinylExpress Panther",     L"vinylexpresspanther", 3,      {1, 10},   {1, 50},
        {{L"Panther", &models::GccJaguar, gcc::JaguarII}},
        {.speed_scale = &gcc_speeds, .pressure_scale = &gcc_pressures, .levels = gcc_levels, .selected_by = ModelTexts::Any, .only_index = gcc::JaguarII, .feed_arrows = FeedArrows::Far}},
    {Xyron,               L"Xyron",                    L"xyron",               0,      {1, 10},   {1, 33},
        {{L"XyronWishblade", &models::Xyron}}, {.full_name = L"Xyron Wishblade", .mapping = MatMapping::Silhouette, .shown = {L"Wishblade"}, .feed_arrows = FeedArrows::None}},
};

// clang-format on

// brand_models.h counts these rows: one that is put in between fails here, at the last model of its brand.
constexpr bool HasModelAt(Brand id, int32_t row, std::wstring_view name)
{
    return std::ranges::any_of(
        brands, [&](const CutterBrand& brand) { return brand.id == id && brand.models.begin()[row].name == name; });
}
static_assert(HasModelAt(BlackCat, black_cat::CougarPro, L"BlackCat_CougarPro"));
static_assert(HasModelAt(FlyCut, fly_cut::MC, L"MC"));
static_assert(HasModelAt(Foison, foison::CxPro, L"FoisonCxPro"));
static_assert(HasModelAt(Gcc, gcc::Sable, L"Sable"));
static_assert(HasModelAt(Graphtec, graphtec::FC, L"FC"));
static_assert(HasModelAt(Ioline, ioline::Studio, L"Studio"));
static_assert(HasModelAt(Knk, knk::ZingAir, L"Zing Air"));
static_assert(HasModelAt(MoMo, momo::H, L"H"));
static_assert(HasModelAt(PlotterGeneric, plotter_generic::Dmpl, L"PlotterGenericDmpl"));
static_assert(HasModelAt(Roland, roland::Stika, L"STIKA"));
static_assert(HasModelAt(Saga, saga::Arms, L"Saga ARMS"));
static_assert(HasModelAt(Secabo, secabo::CIV, L"CIV"));
static_assert(HasModelAt(SilhouetteCameo4, silhouette_cameo4::Pro, L"CAMEO 4 Pro"));
static_assert(HasModelAt(SilverBullet, silver_bullet::PlatinumPro, L"Platinum Pro"));
static_assert(HasModelAt(Summa, summa::D, L"D"));
static_assert(HasModelAt(UKCutter, ukcutter::VSeries, L"V-series"));
static_assert(HasModelAt(USCutter, uscutter::ZenCut, L"ZenCut"));
static_assert(HasModelAt(VinylExpress, vinyl_express::Lynx, L"Lynx"));
static_assert(HasModelAt(VinylExpress, vinyl_express::QE, L"QE"));

} // namespace

std::span<const CutterBrand> GetCutterBrands()
{
    return brands;
}
