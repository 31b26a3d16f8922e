// A test for each model of the catalogue.
#pragma once

#include "platform/system/text.h"
#include "testing/binary_protocols.h"
#include "testing/cutter_rig.h"

#include <gtest/gtest.h>

// Builds a fresh rig for each brand and model row, queues the brand's usual replies on its machine
// and only then hands the rig to the test.
inline void ForEachModel(const std::function<void(CutterRig&)>& test)
{
    for (const CutterBrand& brand : GetCutterBrands()) {
        TextList models;
        CVX_VornCutter(brand).FillModelList(models);
        for (int32_t row = 0; row < std::ssize(models); ++row) {
            SCOPED_TRACE(ToUtf8(brand.key) + " " + ToUtf8(models[row]));
            CutterRig rig(brand.key, row);
            // A failure here leaves the whole walk, not just this model.
            ASSERT_TRUE(rig.device);
            rig.machine.replies = UsualReplies(brand.id);
            test(rig);
        }
    }
}
