// A set of the flags of one family. The family is an enum class whose values are bits: `A | B` makes a set, and a
// set of another family doesn't compile where this one is asked for.
#pragma once

#include <cstdint>
#include <type_traits>

template<class Enum>
concept ScopedEnum = std::is_enum_v<Enum> && !std::is_convertible_v<Enum, int>;

template<ScopedEnum Enum>
class Flags {
public:
    constexpr Flags() = default;
    constexpr Flags(Enum flag) : bits_(static_cast<uint32_t>(flag)) {}
    consteval Flags(int none) // a plain 0 says "no flags"; no other number compiles
    {
        if (none != 0)
            FlagsHaveNames();
    }

    // For files and messages
    static constexpr Flags FromBits(uint32_t bits) { return static_cast<Enum>(bits); }
    constexpr uint32_t Bits() const { return bits_; }

    constexpr explicit operator bool() const { return bits_ != 0; }
    constexpr bool Has(Flags any) const { return (bits_ & any.bits_) != 0; }
    constexpr bool HasAll(Flags all) const { return (bits_ & all.bits_) == all.bits_; }
    constexpr void Set(Flags flags, bool on) { bits_ = on ? bits_ | flags.bits_ : bits_ & ~flags.bits_; }

    friend constexpr Flags operator|(Flags a, Flags b) { return FromBits(a.bits_ | b.bits_); }
    friend constexpr Flags operator&(Flags a, Flags b) { return FromBits(a.bits_ & b.bits_); }
    constexpr Flags operator~() const { return FromBits(~bits_); }
    constexpr Flags& operator|=(Flags other) { return *this = *this | other; }
    constexpr Flags& operator&=(Flags other) { return *this = *this & other; }
    friend constexpr bool operator==(Flags a, Flags b) { return a.bits_ == b.bits_; }

private:
    static void FlagsHaveNames() {}

    uint32_t bits_ = 0;
};

template<ScopedEnum Enum>
constexpr Flags<Enum> operator|(Enum a, Enum b)
{
    return Flags<Enum>(a) | Flags<Enum>(b);
}

template<ScopedEnum Enum>
constexpr Flags<Enum> operator~(Enum flag)
{
    return ~Flags<Enum>(flag);
}

// The flags, or none: `DrawStrokes | FlagIf(filled, DrawFills)`
template<ScopedEnum Enum>
constexpr Flags<Enum> FlagIf(bool condition, Flags<Enum> flags)
{
    return condition ? flags : Flags<Enum>();
}

template<ScopedEnum Enum>
constexpr Flags<Enum> FlagIf(bool condition, Enum flag)
{
    return FlagIf(condition, Flags<Enum>(flag));
}
