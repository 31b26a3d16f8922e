#include "formats/import/cancel.h"

#include <utility>

static thread_local std::function<bool()> question;

ImportCancelScope::ImportCancelScope(std::function<bool()> is_cancelled)
    : outer_(std::exchange(question, std::move(is_cancelled)))
{
}

ImportCancelScope::~ImportCancelScope()
{
    question = std::move(outer_);
}

bool IsImportCancelled()
{
    return question && question();
}
