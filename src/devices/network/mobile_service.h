// Takes cut jobs from phones on the local network. It is off until it is started.
#pragma once

#include "devices/network/commands.h"

// Gets the jobs of senders that are allowed to cut, from the message loop: where the preferences ask for the password,
// those whose connection has proved it. Selecting the job's model is left to whoever accepts the job.
using MobileJobHandler = std::function<void(CVX_VornLocalNetworkCommand_CutJob job)>;
// Where they don't, `may_cut` is asked once for each connection, before its first job.
void SetMobileJobHandler(MobileJobHandler on_job, std::function<bool()> may_cut = {});

bool StartMobileService(); // false when it can't be announced or its port is taken
void StopMobileService();
bool IsMobileServiceStarted();
