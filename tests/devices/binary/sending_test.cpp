// What holds for every machine that doesn't speak HPGL.

#include "../each_model.h"
#include "devices/hpgl/hpgl_device.h"

namespace {

TEST(VendorSending, ASlowMachineLosesNothingAndAnUnpluggedOneFailsTheJob)
{
    ForEachModel([](CutterRig& rig) {
        if (dynamic_cast<CVX_VornDeviceHpgl*>(rig.device.get()))
            return;
        rig.AddCircle({2, 2}, 0.5);
        ASSERT_TRUE(rig.Cut());
        const std::string job = rig.machine.bytes;

        rig.machine.Forget();
        int writes = 0;
        rig.machine.on_write = [&](std::string_view) { rig.machine.takes_at_once = ++writes % 50 < 40 ? 0 : 7; };
        EXPECT_TRUE(rig.Cut());
        EXPECT_EQ(rig.machine.bytes, job);

        for (const size_t taken : {size_t{1}, job.size() / 2, job.size() - 1}) {
            rig.machine.Forget();
            rig.machine.unplugged_after = taken;
            EXPECT_FALSE(rig.Cut());
            EXPECT_EQ(rig.device->error_code, DeviceError::Communication);
            EXPECT_FALSE(rig.machine.is_open);
        }
    });
}

} // namespace
