// Small designs for the tests.
#pragma once

#include "document/objects/group.h"

#include <gtest/gtest.h>

inline constexpr double K = InternalUnitsFactor;

// Adds a new object to a parent.
template<class Object>
Object& Add(CVX_VornObject& parent, std::unique_ptr<Object> object)
{
    Object& added = *object;
    EXPECT_TRUE(parent.AddChild(std::move(object)));
    return added;
}
template<class Object>
Object& Add(CVX_VornObject& parent)
{
    return Add(parent, std::make_unique<Object>());
}

// In user units
inline std::unique_ptr<CVX_VornObjectShape> MakeRectangle(double x, double y, double width, double height)
{
    auto shape = std::make_unique<CVX_VornObjectShape>();
    shape->Path().AddRectangle({x * K, y * K, (x + width) * K, (y + height) * K});
    return shape;
}

inline std::unique_ptr<CVX_VornObjectShape> MakeCircle(double x, double y, double radius)
{
    auto shape = std::make_unique<CVX_VornObjectShape>();
    shape->Path().AddCircle({(x - radius) * K, (y - radius) * K, (x + radius) * K, (y + radius) * K});
    return shape;
}

inline Bounds InUnits(const Bounds& bounds)
{
    return {bounds.left / K, bounds.top / K, bounds.right / K, bounds.bottom / K};
}

// Bounds in user units, give or take what rounding does
inline void ExpectBounds(const CVX_VornObject& object, const Bounds& wanted, const char* what = "")
{
    const Bounds found = InUnits(object.GetBounds());
    EXPECT_NEAR(found.left, wanted.left, 1e-6) << what;
    EXPECT_NEAR(found.top, wanted.top, 1e-6) << what;
    EXPECT_NEAR(found.right, wanted.right, 1e-6) << what;
    EXPECT_NEAR(found.bottom, wanted.bottom, 1e-6) << what;
}
