#include "ui/toolkit/cursors.h"

#include "platform/system/resource.h"
