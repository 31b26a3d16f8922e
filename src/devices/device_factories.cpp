#include "devices/device_factories.h"

#include "devices/binary/emalto.h"
#include "devices/binary/graphtec.h"
#include "devices/binary/pazzles.h"
#include "devices/binary/silhouette.h"
#include "devices/connections/connection.h"
#include "devices/hpgl/anagraph.h"
#include "devices/hpgl/bascocut.h"
#include "devices/hpgl/foison.h"
#include "devices/hpgl/gcc.h"
#include "devices/hpgl/knk_force.h"
#include "devices/hpgl/mark_scanning.h"
#include "devices/hpgl/roland.h"
#include "devices/hpgl/sensor_scan.h"
#include "devices/hpgl/sign_cutters.h"
#include "devices/hpgl/skycut.h"
#include "devices/hpgl/summa.h"

namespace {

using enum SearchBrand;

template<class Driver, SearchBrand brand>
std::unique_ptr<CVX_VornDevice> Make(CVX_VornCutter& cutter)
{
    return std::make_unique<Driver>(cutter, std::make_unique<DeviceConnection>(brand));
}

// Brands that sell machines of several makers

std::unique_ptr<CVX_VornDevice> MakeMoMo(CVX_VornCutter& cutter)
{
    return cutter.GetModelListIndex() == model_of::momo::H ? Make<CVX_VornDeviceJinka, Jinka>(cutter)
                                                           : Make<CVX_VornDeviceSkyCut, SkyCut>(cutter);
}

std::unique_ptr<CVX_VornDevice> MakeUKCutter(CVX_VornCutter& cutter)
{
    using enum model_of::ukcutter::Model;
    switch (cutter.GetModelListIndex()) {
    case CSeries:
    case DSeries:
    case VSeries: return Make<CVX_VornDeviceSkyCut, SkyCut>(cutter);
    default: return Make<CVX_VornDeviceUKCutter, VicSign>(cutter);
    }
}

std::unique_ptr<CVX_VornDevice> MakeVinylExpress(CVX_VornCutter& cutter)
{
    using enum model_of::vinyl_express::Row;
    switch (cutter.GetModelListIndex()) {
    case Enduracut2:
    case Enduracut3:
    case EnduracutPlus: return Make<CVX_VornDeviceGcc, Gcc>(cutter);
    case QSeries:
    case QE: return Make<CVX_VornDeviceGraphtec, Graphtec>(cutter);
    default: return Make<CVX_VornDeviceVinylExpress, VinylExpress>(cutter);
    }
}

constexpr struct {
    std::wstring_view brand_key;
    DeviceFactory factory;
} factories[] = {
    {L"2stamp", Make<CVX_VornDeviceRefine, Refine>},
    {L"anagraphexpress", Make<CVX_VornDeviceAnaGraph, AnaGraph>},
    {L"apd", Make<CVX_VornDeviceApd, Apd>},
    {L"arthur", Make<CVX_VornDeviceSaga, Saga>},
    {L"artsign", Make<CVX_VornDeviceArtSign, ArtSign>},
    {L"ASC365", Make<CVX_VornDeviceAsc365, Asc365>},
    {L"bascocut", Make<CVX_VornDeviceBascocut, Bascocut>},
    {L"bdf", Make<CVX_VornDevicePlotterGeneric, PlotterGeneric>},
    {L"blackcat", Make<CVX_VornDeviceBlackCatHpgl, BlackCat>},
    {L"blackssail", Make<CVX_VornDeviceBlacksail, Blacksail>},
    {L"bosskut", Make<CVX_VornDeviceGazelle, Gazelle>},
    {L"bridge", Make<CVX_VornDeviceBridge, Bridge>},
    {L"calortrans", Make<CVX_VornDeviceCalortrans, Calortrans>},
    {L"copam", Make<CVX_VornDeviceCopam, Copam>},
    {L"cotek", Make<CVX_VornDeviceCotek, Cotek>},
    {L"croccut", Make<CVX_VornDeviceCrocCut, CrocCut>},
    {L"cutok", Make<CVX_VornDeviceCutOk, CutOk>},
    {L"cuyi", Make<CVX_VornDevicePCut, PCut>},
    {L"dgi", Make<CVX_VornDeviceDgi, Dgi>},
    {L"dika", Make<CVX_VornDeviceDika, Dika>},
    {L"dragon", Make<CVX_VornDevicePlotterGeneric, PlotterGeneric>},
    {L"eastsign", Make<CVX_VornDeviceEastSign, EastSign>},
    {L"flycut", Make<CVX_VornDeviceFlyCut, FlyCut>},
    {L"focusbinding", Make<CVX_VornDeviceFocusBinding, FocusBinding>},
    {L"foison", Make<CVX_VornDeviceFoison, Foison>},
    {L"foison_koala", Make<CVX_VornDeviceKoala, Koala>},
    {L"galaxy", Make<CVX_VornDeviceSaga, Saga>},
    {L"gcc", Make<CVX_VornDeviceGcc, Gcc>},
    {L"gccicraft", Make<CVX_VornDeviceGccICraft, GccICraft>},
    {L"gccrxii", Make<CVX_VornDeviceGcc, Gcc>},
    {L"gccrxiicr", Make<CVX_VornDeviceGcc, Gcc>},
    {L"Gerber", Make<CVX_VornDeviceGerber, Gerber>},
    {L"Gercutter", Make<CVX_VornDeviceGerCutter, USCutter>},
    {L"goldcut", Make<CVX_VornDeviceGoldcut, Goldcut>},
    {L"gotadetinta", Make<CVX_VornDeviceFoisonPrinter, FoisonPrinter>},
    {L"graphtec", Make<CVX_VornDeviceGraphtec, Graphtec>},
    {L"hefeikaxing", Make<CVX_VornDeviceHefeiKaxing, HefeiKaxing>},
    {L"helo", Make<CVX_VornDeviceHelo, USCutter>},
    {L"highlight", Make<CVX_VornDeviceJinka, Jinka>},
    {L"houstoninstrument", Make<CVX_VornDeviceSumma, Summa>},
    {L"ioline", Make<CVX_VornDeviceIoline, Ioline>},
    {L"janome", Make<CVX_VornDeviceJanome, Koala>},
    {L"jinka", Make<CVX_VornDeviceJinka, Jinka>},
    {L"kasa", Make<CVX_VornDeviceKasa, Kasa>},
    {L"katana", Make<CVX_VornDeviceKatana, BlackCat>},
    {L"kingcut", Make<CVX_VornDeviceKingCut, KingCut>},
    {L"knk", Make<CVX_VornDeviceKnk, Foison>},
    {L"knk_force", Make<CVX_VornDeviceKnkForce, KnkForce>},
    {L"knkorbit", Make<CVX_VornDeviceKnkOrbit, Foison>},
    {L"liyu", Make<CVX_VornDeviceLiyu, USCutter>},
    {L"marsh", Make<CVX_VornDeviceMarsh, Marsh>},
    {L"mastervinylcutter", Make<CVX_VornDeviceMasterVinylCutter, MasterVinylCutter>},
    {L"momo", MakeMoMo},
    {L"moritzu", Make<CVX_VornDeviceJinka, Jinka>},
    {L"mycut", Make<CVX_VornDeviceMyCut, MyCut>},
    {L"mydigidi", Make<CVX_VornDeviceKoala, Koala>},
    {L"omnisignplus", Make<CVX_VornDeviceOmniSignPlus, Foison>},
    {L"pazzles", Make<CVX_VornDevicePazzles, Pazzles>},
    {L"pazzlesmighty", Make<CVX_VornDevicePazzlesMighty, PazzlesMighty>},
    {L"pazzlesvue", Make<CVX_VornDevicePazzlesVue, PazzlesVue>},
    {L"pembrolin", Make<CVX_VornDeviceEmalto, Emalto>},
    {L"pixmax", Make<CVX_VornDevicePixMax, PixMax>},
    {L"plottergeneric", Make<CVX_VornDevicePlotterGeneric, PlotterGeneric>},
    {L"polaris", Make<CVX_VornDeviceTenneth, Tenneth>},
    {L"prismcut", Make<CVX_VornDeviceSkyCut, SkyCut>},
    {L"quorvanta", Make<CVX_VornDeviceSkyCut, SkyCut>},
    {L"Rabbit", Make<CVX_VornDeviceRabbit, USCutter>},
    {L"ramtin", Make<CVX_VornDeviceRamtin, Ramtin>},
    {L"redsail", Make<CVX_VornDeviceRedsail, Redsail>},
    {L"refine", Make<CVX_VornDeviceRefine, Refine>},
    {L"rheinstern", Make<CVX_VornDeviceRheinstern, Rheinstern>},
    {L"rohs", Make<CVX_VornDeviceJinka, Jinka>},
    {L"Roland", Make<CVX_VornDeviceRoland, Roland>},
    {L"saga", Make<CVX_VornDeviceSaga, Saga>},
    {L"secabo", Make<CVX_VornDeviceSecabo, Secabo>},
    {L"Seiki", Make<CVX_VornDeviceSaga, Saga>},
    {L"signkey", Make<CVX_VornDeviceSignKey, SignKey>},
    {L"signmax", Make<CVX_VornDeviceSignMax, SignMax>},
    {L"silhouette", Make<CVX_VornDeviceSilhouette, Silhouette>},
    {L"silhouette_cameo", Make<CVX_VornDeviceSilhouetteCameo, Silhouette>},
    {L"silhouette_cameo3", Make<CVX_VornDeviceSilhouetteCameo3, SilhouetteCameo3>},
    {L"silhouette_cameo4", Make<CVX_VornDeviceSilhouetteCameo4, SilhouetteCameo4>},
    {L"silhouette_curio", Make<CVX_VornDeviceSilhouetteCurio, SilhouetteCurio>},
    {L"silhouette_portrait", Make<CVX_VornDeviceSilhouettePortrait, Silhouette>},
    {L"silhouette_portrait2", Make<CVX_VornDeviceSilhouettePortrait2, SilhouettePortrait2>},
    {L"silhouette_portrait3", Make<CVX_VornDeviceSilhouettePortrait3, SilhouettePortrait3>},
    {L"silverbullet", Make<CVX_VornDeviceSilverBullet, SilverBullet>},
    {L"skycut", Make<CVX_VornDeviceSkyCut, SkyCut>},
    {L"ssk", Make<CVX_VornDeviceSsk, Graphtec>},
    {L"stmrobotics", Make<CVX_VornDeviceSaga, Saga>},
    {L"summa", Make<CVX_VornDeviceSumma, Summa>},
    {L"tenneth", Make<CVX_VornDeviceTenneth, Tenneth>},
    {L"ukcutter", MakeUKCutter},
    {L"uscutter", Make<CVX_VornDeviceUSCutter, USCutter>},
    {L"vevor", Make<CVX_VornDeviceSaga, Saga>},
    {L"vicsign", Make<CVX_VornDeviceVicSign, VicSign>},
    {L"vinylexpress", MakeVinylExpress},
    {L"vinylexpresspanther", Make<CVX_VornDeviceGcc, Gcc>},
    {L"vinylsystems", Make<CVX_VornDeviceJinka, Jinka>},
    {L"xyron", Make<CVX_VornDeviceSilhouette, Silhouette>},
};

} // namespace

void RegisterDeviceFactories()
{
    for (const auto& [brand_key, factory] : factories)
        SetDeviceFactory(brand_key, factory);
}
