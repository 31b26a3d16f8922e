#include "devices/connections/transport.h"

#include "devices/connections/line_settings.h"

bool Transport::Find(uint16_t, uint16_t, std::wstring_view)
{
    return false;
}

bool Transport::SetSettings(const CVX_DevicePortSettings& settings)
{
    settings_ = settings;
    return true;
}

bool Transport::SetTimeouts(const CVX_DevicePortSettings& settings)
{
    if (channel_)
        channel_->timeouts = TimeoutsOf(settings);
    return true;
}

bool Transport::Close()
{
    channel_.reset();
    return true;
}

bool Transport::Write(std::string_view bytes, size_t& written)
{
    written = 0;
    if (!channel_)
        return false;
    const Transfer result = channel_->Write(bytes);
    written = result.count;
    error_ = result.error;
    return !error_;
}

bool Transport::Read(std::span<char> buffer, size_t& read)
{
    read = 0;
    if (!channel_)
        return false;
    const Transfer result = channel_->Read(buffer);
    read = result.count;
    error_ = result.error;
    return !error_;
}

bool Transport::Drain(size_t& waiting)
{
    const Transfer result = channel_ ? channel_->Drain() : Transfer();
    waiting = result.count;
    error_ = result.error;
    return !error_;
}

void Transport::LogFailedOpening(const std::wstring& name) const
{
    Log("Opening: %s", name);
    Log("Opening failed; %d", error_);
}

std::wstring ToAsciiLower(std::wstring text)
{
    for (wchar_t& letter : text)
        letter = letter >= L'A' && letter <= L'Z' ? letter - L'A' + L'a' : letter;
    return text;
}

std::wstring ToAsciiUpper(std::wstring text)
{
    for (wchar_t& letter : text)
        letter = letter >= L'a' && letter <= L'z' ? letter - L'a' + L'A' : letter;
    return text;
}
