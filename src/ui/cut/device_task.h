// Short work with a machine: tests, loading the mat.
#pragma once

#include "ui/cut/cut_context.h"

enum class TaskResult { Done, Cancelled, Failed };

// Runs `task` on a worker behind a please-wait window with Cancel. The task hands the progress object to the driver,
// which gives up on a cancel and when the deadline (in milliseconds) has passed; the latter is a failure with
// DeviceError::NoAnswer. Shows no message.
TaskResult RunDeviceTask(CVX_Window owner, CVX_VornDevice& device, const std::function<bool(CVX_VornProgress*)>& task,
                         uint32_t deadline = 30000);

// These two report a failure.
void RunTestConnection(const CutContext& cut, CVX_Window owner); // asks first; the blade stays up
// Cuts a small figure, with the values of the tool.
void RunTestCut(const CutContext& cut, const CVX_VornCutterSettingsToolData& tool, CVX_Window owner);

enum class MatAction { Load, Unload, Toggle };
void RunMatTask(const CutContext& cut, MatAction action, CVX_Window owner); // silent when the machine can't
