// A set of values that count from 0 to 31: those of an enum, or of several when it is a set of numbers.
#pragma once

#include <concepts>
#include <cstdint>
#include <type_traits>

template<class Value>
class SmallSet {
public:
    // Numbers have names here too.
    template<class... Enum>
        requires((std::is_enum_v<Enum> && std::convertible_to<Enum, Value>) && ...)
    constexpr SmallSet(Enum... values) : bits_(((1u << static_cast<uint32_t>(values)) | ... | 0u))
    {
    }

    static constexpr SmallSet All()
    {
        SmallSet all;
        all.bits_ = ~0u;
        return all;
    }

    constexpr bool Has(Value value) const
    {
        const auto place = static_cast<uint32_t>(value);
        return place < 32 && bits_ >> place & 1;
    }

    friend constexpr SmallSet operator|(SmallSet a, SmallSet b)
    {
        a.bits_ |= b.bits_;
        return a;
    }

private:
    uint32_t bits_;
};
