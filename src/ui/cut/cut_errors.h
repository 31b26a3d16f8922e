// Tells the user why a machine did not do what it was asked.
#pragma once

#include "ui/cut/device_task.h"
#include "ui/toolkit/window.h"

// The device's error as a message, or as the window with tips when it was not found. No error counts as a failure
// without a reason.
void ReportCutError(const CVX_VornDevice& device, CVX_Window owner);
void ReportJobEnd(TaskResult result, const CVX_VornDevice& device, CVX_Window owner); // nothing when it is done
