/*
 * Gives each thread one question that long work asks to learn whether it should give up. Scopes
 * nest and must end in reverse order, as each puts back the question it found. CallOrLeave asks it
 * on behalf of a blocking call, which runs on a helper thread meanwhile.
 */
#include "platform/system/cancel.h"

#include "platform/system/clock.h"
#include "platform/system/threads.h"

#include <utility>

static thread_local std::function<bool()> question;

CancelScope::CancelScope(std::function<bool()> is_cancelled) : outer_(std::exchange(question, std::move(is_cancelled)))
{
}

CancelScope::CancelScope(uint32_t patience)
    : CancelScope([end = GetTickCount64() + patience] { return GetTickCount64() >= end; })
{
}

CancelScope::~CancelScope()
{
    question = std::move(outer_);
}

std::function<bool()> GetCancelQuestion()
{
    return question;
}

bool IsCancelled()
{
    if (signs_of_life)
        ++*signs_of_life;
    return question && question();
}

bool CallOrLeave(const std::function<void()>& call)
{
    constexpr uint32_t until_asked_again = 100; // milliseconds
    Thread helper;
    // Without a question nobody can cancel, so the call may as well block this thread.
    if (!question || !helper.Start(call)) {
        call();
        return true;
    }
    while (!helper.Wait(until_asked_again)) {
        if (question()) {
            helper.Detach();
            return false;
        }
    }
    return true;
}
