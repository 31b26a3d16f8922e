/*
 * Offers no GTK backend: the one function here returns null.
 */
#include "platform/backend.h"

std::unique_ptr<Backend> CreateGtkBackend()
{
    return nullptr;
}
