// Plotters whose job may start with the tool's speed and pressure.
#pragma once

#include "devices/hpgl/hpgl_device.h"

namespace hpgl {

Dialect AnaGraph(const CVX_VornCutter&), Apd(const CVX_VornCutter&), Dika(const CVX_VornCutter&);
Dialect Helo(const CVX_VornCutter&), Asc365(const CVX_VornCutter&), GerCutter(const CVX_VornCutter&);

} // namespace hpgl

using CVX_VornDeviceAnaGraph = hpgl::Speaking<hpgl::AnaGraph>;
using CVX_VornDeviceFlyCut = CVX_VornDeviceAnaGraph;
using CVX_VornDeviceSignKey = CVX_VornDeviceAnaGraph;
using CVX_VornDeviceApd = hpgl::Speaking<hpgl::Apd>;
using CVX_VornDeviceDika = hpgl::Speaking<hpgl::Dika>;
using CVX_VornDeviceHelo = hpgl::Speaking<hpgl::Helo>;
using CVX_VornDeviceKatana = CVX_VornDeviceHelo;
using CVX_VornDeviceRabbit = CVX_VornDeviceHelo;
using CVX_VornDeviceAsc365 = hpgl::Speaking<hpgl::Asc365>;
using CVX_VornDeviceGerCutter = hpgl::Speaking<hpgl::GerCutter>;

class CVX_VornDevicePlotterGeneric : public CVX_VornDeviceHpgl {
public:
    using CVX_VornDeviceHpgl::CVX_VornDeviceHpgl;

protected:
    hpgl::Dialect GetDialect() const override;
};

// Its settings offer languages that it can't speak: jobs and tests fail then.
class CVX_VornDeviceFocusBinding : public CVX_VornDeviceHpgl {
public:
    using CVX_VornDeviceHpgl::CVX_VornDeviceHpgl;

    bool OpenConnection() override { return KnowsLanguage() && CVX_VornDeviceHpgl::OpenConnection(); }

protected:
    hpgl::Dialect GetDialect() const override;
    bool PrepareJob() override { return KnowsLanguage() && CVX_VornDeviceHpgl::PrepareJob(); }

private:
    bool KnowsLanguage();
};
