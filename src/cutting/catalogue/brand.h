// The brands of cutting machines. What is known of each stands in its row of tables/brands.cpp; rows whose machines
// work alike share a value.
#pragma once

#include <cstdint>

// clang-format off
enum class Brand : int32_t {
    TwoStamp = 1, AnaGraph = 4, Apd = 5, Arthur = 6, ArtSign = 7, Asc365 = 8, Bascocut = 9, Bdf = 10, BlackCat = 11,
    Bridge = 13, Calortrans = 15, Copam = 16, Cotek = 17, CrocCut = 19, Cuyi = 20, CutOk = 21, Dgi = 23, Dika = 24,
    Dragon = 25, EastSign = 26, Pembrolin = 27, FlyCut = 28, FocusBinding = 29, Galaxy = 30, BossKut = 31, Gcc = 32,
    Gerber = 35, GerCutter = 36, Goldcut = 37, GotaDeTinta = 38, Graphtec = 39, Foison = 42, HefeiKaxing = 44,
    Helo = 45, HighLight = 46, HoustonInstrument = 48, Ioline = 49, Janome = 50, Jinka = 51, Kasa = 52, Katana = 53,
    KingCut = 54, Knk = 55, KnkForce = 56, KnkOrbit = 57, Koala = 58, Liyu = 59, Marsh = 60, MasterVinylCutter = 61,
    MoMo = 62, Moritzu = 64, MyCut = 67, MyDigiDi = 68, OmniSignPlus = 69, Pazzles = 70, PazzlesVue = 71,
    PazzlesMighty = 72, PixMax = 74, PlotterGeneric = 75, Polaris = 76, Rabbit = 80, Ramtin = 81, Redsail = 82,
    Refine = 83, Rheinstern = 84, Rohs = 85, Roland = 86, Saga = 87, Secabo = 88, Seiki = 89, SignKey = 90,
    SignMax = 91, Silhouette = 93, SilhouetteCameo3 = 94, SilhouetteCameo4 = 95, SilhouetteCurio = 96,
    SilhouettePortrait2 = 97, SilhouettePortrait3 = 98, SilverBullet = 102, StmRobotics = 103, SkyCut = 104, Ssk = 105,
    Quorvanta = 106, Summa = 107, Teneth = 108, UKCutter = 109, USCutter = 110, PrismCut = 111, Vevor = 112,
    VicSign = 113, VinylExpress = 115, VinylSystems = 117, Xyron = 118,
};
// clang-format on

constexpr bool IsSilhouette(Brand brand)
{
    return brand >= Brand::Silhouette && brand <= Brand::SilhouettePortrait3;
}
