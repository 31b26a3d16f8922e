#include "ui/toolkit/cursors.h"

#include "platform/windows/resource.h"
