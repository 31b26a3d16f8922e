// How a lower layer calls a higher one: it declares a hook, and a higher one fills it, mostly app/wiring.cpp.
//
//     inline Hook<bool(CVX_Window parent, CVX_VornColor& color)> PickColor{"PickColor"};
#pragma once

#include <functional>

// Says on the error stream that a hook was called which nobody has filled. Tests fail then.
void ReportEmptyHook(const char* name);
inline void (*OnEmptyHook)(const char* name) = nullptr;

template<class Signature>
class Hook;

template<class Result, class... Arguments>
class Hook<Result(Arguments...)> {
public:
    explicit Hook(const char* name) : name_(name) {}

    Hook& operator=(std::function<Result(Arguments...)> function)
    {
        function_ = std::move(function);
        return *this;
    }
    explicit operator bool() const { return static_cast<bool>(function_); } // for a caller that can do without

    // An empty hook answers false, 0 or null.
    Result operator()(Arguments... arguments) const
    {
        if (function_)
            return function_(std::forward<Arguments>(arguments)...);
        ReportEmptyHook(name_);
        return Result();
    }

private:
    const char* name_;
    std::function<Result(Arguments...)> function_;
};
