// Sign and vinyl cutters that are told moves and nothing else: speed and pressure are set at the machine.
#pragma once

#include "devices/hpgl/hpgl_device.h"

namespace hpgl {

// Searches its marks by itself, and reports nothing.
class SilentMarkSearch : public CVX_VornDeviceHpgl {
public:
    using CVX_VornDeviceHpgl::CVX_VornDeviceHpgl;

    bool StartMarkScan(CVX_VornRegMarks& marks, SheetPlacement& sheet) override;
    bool ReadMarks(CVX_VornRegMarks&, SheetPlacement&) override { return true; }
};

// The head itself never goes below 0, whatever the offsets are.
class PositiveHead : public CVX_VornDeviceHpgl {
public:
    using CVX_VornDeviceHpgl::CVX_VornDeviceHpgl;

    void MoveHeadTo(Steps point) override { CVX_VornDeviceHpgl::MoveHeadTo(Clamp(point)); }

protected:
    Steps ToMachine(Steps point) const override { return CVX_VornDeviceHpgl::ToMachine(Clamp(point)); }

private:
    Steps Clamp(Steps point) const;
};

class ThousandSteps : public CVX_VornDeviceHpgl {
public:
    using CVX_VornDeviceHpgl::CVX_VornDeviceHpgl;

    bool StartJob(const JobRecord& record, CVX_VornProgress* progress) override;
    double GetResolution() const override { return 1000; }

protected:
    bool WriteJobHeader() override;
};

Dialect ArtSign(const CVX_VornCutter&), Blacksail(const CVX_VornCutter&), Cotek(const CVX_VornCutter&);
Dialect Dgi(const CVX_VornCutter&), EastSign(const CVX_VornCutter&), Liyu(const CVX_VornCutter&);
Dialect VicSign(const CVX_VornCutter&), Rheinstern(const CVX_VornCutter&), VinylExpress(const CVX_VornCutter&);
Dialect Bridge(const CVX_VornCutter&), Calortrans(const CVX_VornCutter&), PixMax(const CVX_VornCutter&);
Dialect Secabo(const CVX_VornCutter&), PCut(const CVX_VornCutter&);
Dialect Goldcut(const CVX_VornCutter&), Jinka(const CVX_VornCutter&), Ioline(const CVX_VornCutter&);
Dialect PazzlesMighty(const CVX_VornCutter&);
Dialect MasterVinylCutter(const CVX_VornCutter&), Ramtin(const CVX_VornCutter&), CutOk(const CVX_VornCutter&);

} // namespace hpgl

// HPGL
using CVX_VornDeviceArtSign = hpgl::Speaking<hpgl::ArtSign>;
using CVX_VornDeviceBlacksail = hpgl::Speaking<hpgl::Blacksail>;
using CVX_VornDeviceCotek = hpgl::Speaking<hpgl::Cotek>;
using CVX_VornDeviceRedsail = CVX_VornDeviceCotek;
using CVX_VornDeviceSignMax = CVX_VornDeviceCotek;
using CVX_VornDeviceDgi = hpgl::Speaking<hpgl::Dgi>;
using CVX_VornDeviceEastSign = hpgl::Speaking<hpgl::EastSign>;
using CVX_VornDeviceUKCutter = CVX_VornDeviceEastSign;
using CVX_VornDeviceLiyu = hpgl::Speaking<hpgl::Liyu>;
using CVX_VornDeviceVicSign = hpgl::Speaking<hpgl::VicSign>;
using CVX_VornDeviceRheinstern = hpgl::Speaking<hpgl::Rheinstern>;
using CVX_VornDeviceVinylExpress = hpgl::Speaking<hpgl::VinylExpress>;
using CVX_VornDeviceCutOk = hpgl::Speaking<hpgl::CutOk, hpgl::ThousandSteps>;
using CVX_VornDeviceGazelle = CVX_VornDeviceCutOk;

// DM/PL, or a mix of both
using CVX_VornDeviceBridge = hpgl::Speaking<hpgl::Bridge, hpgl::SilentMarkSearch>;
using CVX_VornDeviceRefine = CVX_VornDeviceBridge;
using CVX_VornDeviceCalortrans = hpgl::Speaking<hpgl::Calortrans, hpgl::SilentMarkSearch>;
using CVX_VornDeviceKingCut = CVX_VornDeviceCalortrans;
using CVX_VornDevicePixMax = hpgl::Speaking<hpgl::PixMax>;
using CVX_VornDeviceSecabo = hpgl::Speaking<hpgl::Secabo, hpgl::SilentMarkSearch>;
using CVX_VornDevicePCut = hpgl::Speaking<hpgl::PCut, hpgl::SilentMarkSearch>;
using CVX_VornDeviceGoldcut = hpgl::Speaking<hpgl::Goldcut>;
using CVX_VornDeviceJinka = hpgl::Speaking<hpgl::Jinka>;
using CVX_VornDeviceKasa = CVX_VornDeviceJinka;
using CVX_VornDeviceIoline = hpgl::Speaking<hpgl::Ioline>;
using CVX_VornDeviceMarsh = CVX_VornDeviceIoline;
using CVX_VornDevicePazzlesMighty = hpgl::Speaking<hpgl::PazzlesMighty>;

// Either, as the model's settings say
using CVX_VornDeviceMasterVinylCutter = hpgl::Speaking<hpgl::MasterVinylCutter, hpgl::PositiveHead>;
using CVX_VornDeviceRamtin = hpgl::Speaking<hpgl::Ramtin, hpgl::PositiveHead>;
