// How mats are measured and how they lie, and the sizes that the user has named.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class CVX_RegistryKey;

enum class MatUnits : int32_t { Inches = 0, Millimeters = 1, Centimeters = 2 };
enum class MatOrientation : int32_t { Horizontal = 0, Vertical = 1 };

struct CVX_VornMatSize {
    std::wstring Describe() const; // "Card (10.00 x 15.00 cm)"

    std::wstring name;
    MatUnits units = MatUnits::Inches;     // in which the user gave it
    int32_t width = 12000, height = 12000; // thousandths of an inch
};

class CVX_VornMatSizeList : public std::vector<CVX_VornMatSize> {
public:
    CVX_VornMatSize* FindByName(std::wstring_view name); // letter case doesn't count; null for none

    void Load(CVX_RegistryKey& key); // adds to those that are there
    void Save(CVX_RegistryKey& key) const;
};
