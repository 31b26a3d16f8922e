#include "platform/system/cancel.h"

#include <utility>

static thread_local std::function<bool()> question;

CancelScope::CancelScope(std::function<bool()> is_cancelled) : outer_(std::exchange(question, std::move(is_cancelled)))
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
    return question && question();
}
