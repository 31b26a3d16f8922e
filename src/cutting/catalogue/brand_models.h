// Models that are told from the others of their brand, by their numbers as a cutter's current model. These are the
// indexes of their rows in tables/brands.cpp, unless a row says otherwise.
#pragma once

#include "foundation/small_set.h"

// clang-format off
namespace model_of {
namespace black_cat { enum Model : int32_t { Cougar, Lynx, CougarPlus, CougarPro }; }
namespace fly_cut { enum Model : int32_t { MC = 2 }; }
namespace foison { enum Model : int32_t { CxPro = 1 }; }
namespace gcc { // all brands of GCC count their models as one list
enum Model : int32_t {
    AR24, Bengal, Expert24, Expert24LX, Expert52, Expert52LX, ExpertII24, ExpertII24LX, ExpertII52, ExpertII52LX,
    ExpertPRO, JaguarII, JaguarIII, JaguarIV, JaguarV, JaguarVLX, PumaIII, PumaIIIDX, PumaIV, PumaIVLX, RX, Sable,
    ICraft, RXII, RXIICR, PumaII, Bobcat,
};
}
namespace graphtec { enum Model : int32_t { CC100, CC200, CC300, CE3000, CE5000, CE6000, CE7000, CELite, FC }; }
namespace ioline { enum Model : int32_t { Studio = 4 }; }
namespace knk { enum Model : int32_t { GrooveE, Maxx, MaxxAir, XL, Zing, ZingAir }; }
namespace momo { enum Model : int32_t { H }; }
namespace plotter_generic { enum Model : int32_t { Hpgl, Dmpl }; }
namespace roland { enum Model : int32_t { CX, GR, GR2, GS, GX, GX24, PNC, Stika }; }
namespace saga { enum Model : int32_t { Plain, Arms }; }
namespace secabo { enum Model : int32_t { CIII, CIV }; }
namespace silhouette { enum Model : int32_t { SD, Cameo, Portrait }; }
namespace silhouette_cameo4 { enum Model : int32_t { Cameo4, Plus, Pro }; }
namespace silver_bullet { enum Model : int32_t { Professional, PlatinumPro }; }
namespace summa { enum Model : int32_t { Hpgl, Dmpl, D, Plain }; }
namespace ukcutter { enum Model : int32_t { CSeries, DSeries, EH, Smurf, VSeries, Plain }; }
namespace uscutter {
enum Model : int32_t {
    Copam, LaserPoint1, LaserPoint2, LaserPoint3, MH, PCUT, SC, SC2, Secabo, TC, Titan, Titan2, Titan3, Titan3SE, ZenCut,
};
}
namespace vinyl_express {
enum Model : int32_t { Lynx = 4 };
enum Row : int32_t { Enduracut2, Enduracut3, EnduracutPlus, QSeries = 5, QE }; // for GetModelListIndex
}
} // namespace model_of
// clang-format on

using ModelSet = SmallSet<int32_t>; // some models of one brand
