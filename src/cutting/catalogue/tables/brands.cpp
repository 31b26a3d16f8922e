// All brands of machines.
//
// To add one:
// 1. resets.h: the defaults of its class of machines. Many classes share a row, or differ from another's in one value:
//      constexpr ModelReset CopamCP = WithLaser(Copam, 0, 0);
// 2. models.h: the class itself, with the bits that the dialogs ask for. Names and order of the columns are those of
//    ModelClass in model_class.h; what is rare stands at the end, by name. Tables of materials and lists to choose from
//    go before the classes that use them. A class that behaves in its own way gets a subclass of
//    CVX_VornCutterSettings: `.make = MakeSettings<CVX_VornCutterSettings_KnkForce>`.
// 3. here: the brand, with its models in the order of the list that the user sees. What CutterBrand in cutter_brand.h
//    offers at the end covers ranges that depend on the model, other names in that list, and how the mat lies.
// 4. devices: its driver, entered with SetDeviceFactory.

#include "cutting/catalogue/cutter_brand.h"
#include "cutting/catalogue/tables/models.h"

namespace {

// clang-format off

constexpr ModelLevels graphtec_levels[] = {
    {5, {1, 50},  {1, 33}},
    {8, {1, 110}, {1, 33}},
};

constexpr CutterBrand brands[] = {
    // id  name                 key                corner  family  speeds     pressures
    {39,   L"Graphtec",         L"graphtec",       3,      34,     {1, 10},   {1, 33},
        {{L"CC100", &models::Graphtec}, {L"CC200", &models::Graphtec}, {L"CC300", &models::Graphtec},
         {L"CE-3000", &models::Graphtec}, {L"CE-5000", &models::Graphtec}, {L"CE-6000", &models::Graphtec},
         {L"CE-7000", &models::Graphtec}, {L"CE-Lite", &models::Graphtec}, {L"FC", &models::Graphtec}},
        {.full_name = L"Graphtec/CraftROBO", .unlisted = {{L"Graphtec", &models::Graphtec}},
         .mapping = MatMapping::Graphtec, .levels = graphtec_levels}},
    {75,   L"Plotter Generic",  L"plottergeneric", 3,      33,     {0, 200},  {1, 255},
        {{L"PlotterGenericHpgl", &models::PlotterGenericHpgl}, {L"PlotterGenericDmpl", &models::PlotterGenericDmpl}},
        {.shown = {L"HPGL", L"DMPL"}, .selected_by = ModelTexts::Shown}},
};

// clang-format on

} // namespace

std::span<const CutterBrand> GetCutterBrands()
{
    return brands;
}
