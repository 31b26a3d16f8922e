// An item of a dialog, by the name that its template gives it: dialog::path_offset::Distance.
#pragma once

#include "platform/windows/dialog.h"

#include <concepts>
#include <type_traits>

// The enums that name items: tools/rescomp writes them, each with a NamesItem of its own. Buttons of message boxes and
// menu commands (ui/command_ids.h) reach the same operations.
void NamesItem(decltype(IDOK));
template<class Name>
concept ItemName = std::is_enum_v<Name> && requires(Name name)
{
    NamesItem(name);
};

// No bare number, and no other resource's, is taken for one. A computed one is written ItemId(First + index).
class ItemId {
public:
    constexpr ItemId() = default; // none
    constexpr ItemId(ItemName auto name) : number_(name) {}
    constexpr explicit ItemId(int number) : number_(number) {}

    constexpr operator int() const { return number_; }

    friend constexpr bool operator==(ItemId, ItemId) = default;
    friend constexpr bool operator==(ItemId id, ItemName auto name) { return id.number_ == name; }
    template<class Other>
    requires(std::integral<Other> || (std::is_enum_v<Other> && !ItemName<Other>)) friend bool
    operator==(ItemId, Other) = delete;

private:
    int number_ = 0;
};
