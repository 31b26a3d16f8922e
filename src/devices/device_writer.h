// The one way by which a driver's bytes leave: to the machine, at its pace and without a byte lost, or into a file.
#pragma once

#include "platform/system/files.h"

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CVX_VornProgress;
class DeviceConnection;

// The text with a number in the place of each "%d". Every other byte stays as it is.
std::string FormatCommand(std::string_view text, std::initializer_list<int32_t> numbers);

// How fast a machine may be fed. Pauses are milliseconds.
struct WritePace {
    size_t chunk = 0;         // bytes in one write; 0: all that there are
    uint32_t chunk_pause = 0; // after each whole chunk
    uint32_t rest_pause = 0;  // after the shorter piece at the end
    uint32_t final_pause = 0; // once, after all pieces
    uint32_t first_pause = 0; // once, before them
    size_t threshold = chunk; // an unforced Send waits for so many bytes
    bool keeps_rest = false;  // and sends whole chunks only
};

// What a machine doesn't take is offered again. In a job that goes on until the user cancels, as a machine that is
// cutting takes nothing for long stretches; outside of one, and after a cancel, until a deadline.
class DeviceWriter {
public:
    static constexpr uint32_t control_deadline = 5000; // since the last byte was taken
    static constexpr uint32_t cancel_deadline = 4000;  // since the cancel

    explicit DeviceWriter(const std::unique_ptr<DeviceConnection>& connection) : connection_(connection) {}

    // Each call adds one command, which reaches the machine whole or not at all.
    void Append(std::string_view command);
    void Append(std::string_view text, std::initializer_list<int32_t> numbers);
    void Clear(); // but for the rest of a command that is begun
    bool IsEmpty() const { return buffer_.empty(); }

    // False after a failure, and when a cancel has dropped commands. From a failure on nothing is sent until Reset.
    bool Send(bool force);
    bool Drain(bool until_cancelled = false); // until what was sent has left this computer
    bool HasFailed() const { return failed_; }
    void Reset() { failed_ = false; }

    // Jobs. A cancel drops only commands that were added while that is allowed, so that a job's header and end always
    // go out.
    void BeginJob();
    void AllowDropping(bool allowed);
    void EndJob();
    bool IsCancelled() const;

    // A file in the machine's place. It gets its name only in CommitFile.
    bool OpenFile(std::wstring_view path);
    bool IsSaving() const { return file_.has_value(); }
    bool CommitFile();

    WritePace pace;
    CVX_VornProgress* progress = nullptr;

private:
    bool SendPieces(bool whole_chunks_only);
    void Forget(size_t sent);
    bool KeepWaiting(uint64_t last_success);
    bool Fail();

    const std::unique_ptr<DeviceConnection>& connection_;
    std::optional<FileReplacement> file_;
    std::string buffer_;
    std::vector<size_t> command_ends_;
    size_t kept_ = 0; // bytes at the front that no cancel drops: a header, or the rest of a command that is begun
    bool in_job_ = false, may_drop_ = false, failed_ = false;
    std::optional<uint64_t> cancelled_at_;
};
