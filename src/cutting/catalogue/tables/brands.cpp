// All brands of machines.
//
// To add one:
// 1. resets.h: the defaults of its class of machines. Many classes share a row, or differ from another's in one value:
//      constexpr ModelReset CopamCP = WithLaser(Copam, 0, 0);
// 2. models.h: the class itself, with the bits that the dialogs ask for. Names and order of the columns are those of
//    ModelClass in model_class.h; what is rare stands at the end, by name. Its materials and blades are in materials.h.
//    A class that behaves in its own way gets a subclass of CVX_VornCutterSettings in model_settings.h:
//    `MakeSettings<CVX_VornCutterSettings_KnkForce>`.
// 3. here: the brand, with its models in the order of the list that the user sees. What CutterBrand in cutter_brand.h
//    offers at the end covers ranges that depend on the model, other names in that list, and how the mat lies.
// 4. devices: its driver, entered with SetDeviceFactory.

#include "cutting/catalogue/cutter_brand.h"
#include "cutting/catalogue/tables/models.h"

namespace {

// clang-format off

// Levels of speed and pressure: to the machine, from the machine, for the user
constexpr LevelScale mm_per_second   = {SameLevel, SameLevel, L"%dmm/s"};
constexpr LevelScale foison_speeds   = {[](int32_t level) { return level * 50; }, [](int32_t value) { return value / 50; }, L"%dmm/s"};
constexpr LevelScale gcc_speeds      = {SameLevel, SameLevel, L"%d cm/s", [](int32_t level) { return level * 3; }};
constexpr LevelScale gcc_pressures   = {SameLevel, SameLevel, L"%d g", [](int32_t level) { return level * 5; }};
constexpr LevelScale silver_bullet_speeds = {[](int32_t level) { return level < 10 ? level + 1 : 5 * level - 35; },
                                             [](int32_t value) { return value <= 10 ? value - 1 : (value - 10) / 5 + 9; }, L"%dmm/s"};
constexpr LevelScale summa_speeds    = {[](int32_t level) { return level == 1 ? 50 : 100 * level - 100; },
                                        [](int32_t value) { return value == 50 ? 1 : value / 100 + 1; }, L"%dmm/s"};
constexpr LevelScale summa_pressures = {[](int32_t level) { return level * 5; }, [](int32_t value) { return value / 5; }, L"%dg"};

constexpr ModelLevels gcc_levels[] = { // for all brands of GCC, whose models are counted as one list
    {Bits(0, 2, 3, 4, 5, 21),               {1, 13}, {1, 50}},
    {Bits(1, 10, 16, 17, 25, 26),           {1, 20}, {1, 80}},
    {Bits(6, 7),                            {1, 17}, {1, 70}},
    {Bits(8, 9),                            {1, 15}, {1, 70}},
    {Bits(11, 12, 13, 14, 15, 20, 23, 24),  {1, 51}, {1, 120}},
    {Bits(18, 19),                          {1, 24}, {1, 100}},
};
constexpr ModelLevels graphtec_levels[] = {
    {Bits(5), {1, 50},  {1, 33}},
    {Bits(8), {1, 110}, {1, 33}},
};
constexpr ModelLevels roland_levels[] = {
    {Bits(1), {1, 105}, {20, 600}},
    {Bits(2), {3, 153}, {5, 600}},
    {Bits(3), {0, 50},  {20, 350}},
    {Bits(4), {1, 85},  {20, 350}},
    {Bits(5), {0, 50},  {1, 255}},
    {Bits(7), {12, 40}, {1, 255}, 0},
};
constexpr ModelLevels summa_levels[] = {{Bits(3), {1, 11}, {1, 120}}};

constexpr uint32_t all_models = ~0u;
constexpr int32_t own_row = BrandModel::own_row;

constexpr CutterBrand brands[] = {
    // id  name                        key                     corner  family  speeds     pressures
    {1,    L"2Stamp",                  L"2stamp",              3,      33,     {1, 10},   {1, 10},
        {{L"721/1351", &models::RefineMH}}},
    {16,   L"Copam",                   L"copam",               3,      100,    {1, 10},   {1, 10},
        {{L"Copam", &models::Copam}, {L"CP", &models::CopamCP}}, {.four_mark_models = all_models}},
    {42,   L"Foison",                  L"foison",              3,      30,     {1, 19},   {1, 255},
        {{L"FoisonCx", &models::Foison}, {L"FoisonCxPro", &models::FoisonPro}, {L"FoisonSx", &models::Foison, 3}},
        {.speed_scale = &foison_speeds, .shown = {L"C12/24/48", L"C12/24/48 Pro", L"S24/48"},
         .reported = {L"C12/24/48", L"C12/24/48 Pro", L"", L"S24/48"}, .selected_by = ModelTexts::Shown}},
    {32,   L"GCC",                     L"gcc",                 3,      35,     {1, 10},   {1, 50},
        {{L"AR24", &models::Gcc}, {L"Bengal", &models::Gcc}, {L"Expert 24", &models::Gcc}, {L"Expert 24LX", &models::Gcc},
         {L"Expert 52", &models::Gcc, own_row, 2}, {L"Expert 52LX", &models::Gcc, own_row, 3},
         {L"Expert II 24", &models::Gcc}, {L"Expert II 24LX", &models::Gcc},
         {L"Expert II 52", &models::Gcc, own_row, 6}, {L"Expert II 52LX", &models::Gcc, own_row, 7},
         {L"Expert PRO", &models::Gcc}, {L"Jaguar II", &models::GccJaguar}, {L"Jaguar III", &models::GccJaguar},
         {L"Jaguar IV", &models::GccJaguar}, {L"Jaguar V", &models::GccJaguarV}, {L"Jaguar V LX", &models::GccJaguarVLX},
         {L"Puma III", &models::GccPuma}, {L"Puma III DX", &models::GccPuma}, {L"Puma IV", &models::Gcc},
         {L"Puma IV LX", &models::GccPumaIVLX}, {L"RX", &models::GccJaguar}, {L"Sable", &models::Gcc}},
        {.unlisted = {{L"GCC", &models::Gcc}, {L"RX II", &models::GccRxII, 23}, {L"RX II-CR", &models::GccRxIICr, 24},
                      {L"Puma II", &models::GccPuma, 25}, {L"Bobcat", &models::Gcc, 26}},
         .speed_scale = &gcc_speeds, .pressure_scale = &gcc_pressures, .levels = gcc_levels, .first_index = 2}},
    {32,   L"GCC i-Craft",             L"gccicraft",           0,      37,     {1, 10},   {1, 70},
        {{L"i-Craft", &models::GccICraft, 22}},
        {.mapping = MatMapping::ICraft, .speed_scale = &gcc_speeds, .pressure_scale = &gcc_pressures, .selected_by = ModelTexts::Any, .only_index = 22}},
    {32,   L"GCC RXII",                L"gccrxii",             3,      38,     {1, 10},   {1, 50},
        {{L"RX II", &models::GccRxII, 23}},
        {.speed_scale = &gcc_speeds, .pressure_scale = &gcc_pressures, .levels = gcc_levels, .selected_by = ModelTexts::Any, .only_index = 23}},
    {32,   L"GCC RXII-CR",             L"gccrxiicr",           3,      39,     {1, 10},   {1, 50},
        {{L"RX II-CR", &models::GccRxIICr, 24}},
        {.speed_scale = &gcc_speeds, .pressure_scale = &gcc_pressures, .levels = gcc_levels, .selected_by = ModelTexts::Any, .only_index = 24}},
    {39,   L"Graphtec",                L"graphtec",            3,      34,     {1, 10},   {1, 33},
        {{L"CC100", &models::Graphtec}, {L"CC200", &models::Graphtec}, {L"CC300", &models::Graphtec},
         {L"CE-3000", &models::Graphtec}, {L"CE-5000", &models::Graphtec}, {L"CE-6000", &models::Graphtec},
         {L"CE-7000", &models::Graphtec}, {L"CE-Lite", &models::Graphtec}, {L"FC", &models::Graphtec}},
        {.full_name = L"Graphtec/CraftROBO", .unlisted = {{L"Graphtec", &models::Graphtec}},
         .mapping = MatMapping::Graphtec, .levels = graphtec_levels}},
    {56,   L"KNK Force",               L"knk_force",           3,      54,     {1, 40},   {1, 255},
        {{L"KNKForce", &models::KnkForce}},
        {.mapping = MatMapping::KnkForce, .shown = {L"Force"}, .reported = {L""}, .selected_by = ModelTexts::Any, .only_index = 0}},
    {75,   L"Plotter Generic",         L"plottergeneric",      3,      33,     {0, 200},  {1, 255},
        {{L"PlotterGenericHpgl", &models::PlotterGenericHpgl}, {L"PlotterGenericDmpl", &models::PlotterGenericDmpl}},
        {.shown = {L"HPGL", L"DMPL"}, .selected_by = ModelTexts::Shown}},
    {76,   L"Polaris",                 L"polaris",             3,      70,     {0, 200},  {1, 255},
        {{L"PL", &models::Polaris}}},
    {106,  L"Quorvanta",               L"quorvanta",           3,      0,      {1, 12},   {1, 160},
        {{L"RILO", &models::SkyCut}}, {.full_name = L"Quorvanta RILO"}},
    {86,   L"Roland",                  L"Roland",              2,      81,     {1, 50},   {1, 255},
        {{L"CX", &models::Roland}, {L"GR", &models::RolandGR}, {L"GR2", &models::RolandGR2}, {L"GS", &models::RolandGS},
         {L"GX", &models::RolandGS}, {L"GX-24", &models::RolandGX24}, {L"PNC", &models::Roland}, {L"STIKA", &models::RolandSV}},
        {.other = 4, .mapping = MatMapping::Roland, .levels = roland_levels}},
    {87,   L"Saga",                    L"saga",                3,      82,     {1, 19},   {1, 255},
        {{L"Saga", &models::Saga}, {L"Saga ARMS", &models::SagaArms}}, {.four_mark_models = Bits(1), .speed_scale = &mm_per_second}},
    {93,   L"Silhouette CAMEO (1/2)",  L"silhouette_cameo",    0,      87,     {1, 10},   {1, 33},
        {{L"Silhouette", &models::Silhouette, 1}},
        {.mapping = MatMapping::Silhouette, .shown = {L"CAMEO"}, .reported = {L"SD", L"CAMEO", L"Portrait"},
         .selected_by = ModelTexts::Reported, .first_index = 1}},
    {94,   L"Silhouette CAMEO 3",      L"silhouette_cameo3",   0,      89,     {1, 10},   {1, 33},
        {{L"Silhouette CAMEO 3", &models::SilhouetteCameo3}},
        {.mapping = MatMapping::Silhouette, .shown = {L"CAMEO 3"}, .reported = {L"CAMEO 3"}, .selected_by = ModelTexts::None, .only_index = 0}},
    {95,   L"Silhouette CAMEO 4",      L"silhouette_cameo4",   0,      90,     {1, 30},   {1, 33},
        {{L"CAMEO 4", &models::SilhouetteCameo4}, {L"CAMEO 4 Plus", &models::SilhouetteCameo4}, {L"CAMEO 4 Pro", &models::SilhouetteCameo4}},
        {.mapping = MatMapping::Silhouette}},
    {96,   L"Silhouette Curio",        L"silhouette_curio",    0,      88,     {1, 10},   {1, 33},
        {{L"Silhouette Curio", &models::SilhouetteCurio}},
        {.mapping = MatMapping::Silhouette, .shown = {L"Curio"}, .reported = {L"Curio"}, .selected_by = ModelTexts::None, .only_index = 0}},
    {93,   L"Silhouette Portrait",     L"silhouette_portrait", 0,      87,     {1, 10},   {1, 33},
        {{L"Silhouette", &models::Silhouette, 2}},
        {.mapping = MatMapping::Silhouette, .shown = {L"Portrait"}, .reported = {L"SD", L"CAMEO", L"Portrait"},
         .selected_by = ModelTexts::Reported, .first_index = 2}},
    {97,   L"Silhouette Portrait 2",   L"silhouette_portrait2", 0,     87,     {1, 10},   {1, 33},
        {{L"Silhouette Portrait 2", &models::SilhouettePortrait2}}, // "Porrait": as in the files of users
        {.mapping = MatMapping::Silhouette, .shown = {L"Portrait 2"}, .reported = {L"Porrait 2"}, .selected_by = ModelTexts::None, .only_index = 0}},
    {98,   L"Silhouette Portrait 3",   L"silhouette_portrait3", 0,     87,     {1, 10},   {1, 33},
        {{L"Silhouette Portrait 3", &models::SilhouettePortrait3}},
        {.mapping = MatMapping::Silhouette, .shown = {L"Portrait 3"}, .reported = {L"Porrait 3"}, .selected_by = ModelTexts::None, .only_index = 0}},
    {93,   L"Silhouette SD",           L"silhouette",          0,      87,     {1, 10},   {1, 33},
        {{L"Silhouette", &models::Silhouette}},
        {.mapping = MatMapping::Silhouette, .margins = {.left = 0.2, .top = 0.2, .right = 0.8, .bottom = 0.2}, .shown = {L"SD"},
         .reported = {L"SD", L"CAMEO", L"Portrait"}, .selected_by = ModelTexts::Reported}},
    {102,  L"Silver Bullet",           L"silverbullet",        3,      93,     {1, 167},  {1, 255},
        {{L"Professional", &models::SilverBullet}, {L"Platinum Pro", &models::SilverBulletPlatinumPro}}, {.speed_scale = &silver_bullet_speeds}},
    {104,  L"SkyCut",                  L"skycut",              3,      94,     {1, 12},   {1, 160},
        {{L"C", &models::SkyCutC}, {L"CX", &models::SkyCutC}, {L"D", &models::SkyCutD}, {L"V", &models::SkyCutC}},
        {.unlisted = {{L"SkyCut", &models::SkyCut}}}},
    {107,  L"Summa",                   L"summa",               3,      97,     {1, 9},    {1, 80},
        {{L"Summa HPGL", &models::SummaHpgl}, {L"Summa DMPL", &models::SummaDmpl}, {L"D", &models::SummaD60}},
        {.unlisted = {{L"Summa", &models::Summa}}, .speed_scale = &summa_speeds, .pressure_scale = &summa_pressures, .levels = summa_levels}},
};

// clang-format on

} // namespace

std::span<const CutterBrand> GetCutterBrands()
{
    return brands;
}
