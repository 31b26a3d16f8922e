// Takes cut jobs from phones on the local network. It is off until it is started.
#pragma once

#include <functional>
#include <optional>
#include <string>

// Gets the cut sessions of senders that are allowed to cut, from the message loop, unread: where the preferences ask
// for the password, those whose connection has proved it. Selecting the job's model is left to whoever accepts the job.
using MobileJobHandler = std::function<void(std::string session)>;
// Where they don't, the user is asked for each connection, before anything of its first job is read. None: not now.
using MobileQuestion = std::function<std::optional<bool>(const std::string& address)>;
void SetMobileJobHandler(MobileJobHandler on_job, MobileQuestion may_cut = {});

// False when it can't be announced or its port is taken. Who was shut out may knock again.
bool StartMobileService();
std::string ListShutOutSenders(); // the addresses of those whom the user's no, or wrong passwords, keep out for now
void StopMobileService();
bool IsMobileServiceStarted();
