// What a phone, or another computer, sends to the mobile service: "cmd:", a name, ";", a length, ";" and that many
// bytes. Nothing is sent back.
#pragma once

#include "devices/job_record.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

enum class NetworkCommand { CutJob = 1, Auth = 2 };

std::string FrameCommand(NetworkCommand command, std::string_view payload);

// Cuts what one connection sends into commands. What is malformed, unknown or too long is passed over.
class LocalNetworkCommandReader {
public:
    static constexpr size_t longest_payload = 256 << 20;
    using Handler = std::function<void(NetworkCommand command, std::string payload)>;

    // Asked before the payload is read; one that isn't wanted takes no memory.
    std::function<bool(NetworkCommand command, size_t payload_size)> is_wanted = [](auto, auto) { return true; };

    // The bytes of one receive. A command begins with such a chunk, or right behind the command before it.
    void Feed(std::string_view chunk, const Handler& on_command);

private:
    enum class State { Idle, Prefix, Name, Length, Payload };

    void Enter(State state);
    void ReadPrefix(std::string_view& chunk);
    bool ReadToken(std::string_view& chunk); // true at its end
    void TakeName();
    void TakeLength();

    State state_ = State::Idle;
    std::string collected_; // of the prefix, the name, the length or the payload
    std::optional<NetworkCommand> command_;
    size_t missing_ = 0; // of the payload
};

// Proves that the sender knows the password. The sender chooses the code, so whoever has overheard a request can repeat
// it; phones rely on this form.
struct CVX_VornLocalNetworkCommand_Auth {
    bool Parse(std::string_view payload);
    void Compute(std::wstring_view password, uint32_t chosen_code = 0); // 0: any of four digits
    bool Verify(std::wstring_view password) const;

    std::string code, digest;
};

// A cut session: the bytes for a cutter of the catalogue, which is null when it names none of them. Reading one
// changes no cutter, and can be done on any thread.
struct CVX_VornLocalNetworkCommand_CutJob : PreparedJob {
    bool Parse(std::string_view payload);

    CVX_VornCutter* cutter = nullptr;
    std::wstring model; // empty: the one in use
};
