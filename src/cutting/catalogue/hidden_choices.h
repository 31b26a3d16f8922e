// Choices that a cut goes without, as its window doesn't offer them: they have their defaults until it ends, but are
// saved as the user has made them.
#pragma once

#include <functional>
#include <map>
#include <type_traits>

class HiddenChoices {
public:
    template<class Value>
    void Hide(Value& choice, std::type_identity_t<Value> usual)
    {
        own_.try_emplace(&choice, [own = choice](void* to) { *static_cast<Value*>(to) = own; });
        choice = usual;
    }
    void GiveBack(void* choice)
    {
        if (const auto own = own_.extract(choice))
            own.mapped()(choice);
    }
    void GiveAllBack()
    {
        for (const auto& [choice, write] : own_)
            write(choice);
        own_.clear();
    }

    template<class Value>
    Value GetOwn(const Value& choice) const
    {
        Value own = choice;
        if (const auto found = own_.find(const_cast<Value*>(&choice)); found != own_.end())
            found->second(&own);
        return own;
    }

private:
    std::map<void*, std::function<void(void*)>> own_; // writes the user's choice
};

inline HiddenChoices& GetHiddenChoices() // of the one cut that there is
{
    static HiddenChoices choices;
    return choices;
}
