#include "devices/device_writer.h"

#include "devices/connections/connection.h"
#include "devices/progress.h"
#include "foundation/log_file.h"
#include "platform/system/clock.h"

#include <algorithm>
#include <charconv>

namespace {

constexpr uint32_t busy_pause = 10; // at least, when the machine took nothing

void AppendFormatted(std::string& out, std::string_view text, std::initializer_list<int32_t> numbers)
{
    for (const int32_t number : numbers) {
        const size_t place = text.find("%d");
        if (place == std::string_view::npos)
            break;
        char digits[12];
        out.append(text.substr(0, place)).append(digits, std::to_chars(digits, std::end(digits), number).ptr - digits);
        text.remove_prefix(place + 2);
    }
    out += text;
}

void Pause(uint32_t milliseconds)
{
    if (milliseconds)
        Sleep(milliseconds);
}

} // namespace

std::string FormatCommand(std::string_view text, std::initializer_list<int32_t> numbers)
{
    std::string command;
    AppendFormatted(command, text, numbers);
    return command;
}

// The buffer

void DeviceWriter::Append(std::string_view command)
{
    Append(command, {});
}

void DeviceWriter::Append(std::string_view text, std::initializer_list<int32_t> numbers)
{
    if (text.empty())
        return;
    AppendFormatted(buffer_, text, numbers);
    command_ends_.push_back(buffer_.size());
}

void DeviceWriter::Clear()
{
    buffer_.resize(kept_);
    command_ends_.erase(std::ranges::upper_bound(command_ends_, kept_), command_ends_.end());
}

void DeviceWriter::Forget(size_t sent)
{
    if (sent == 0)
        return;
    const auto unsent = std::ranges::upper_bound(command_ends_, sent);
    const bool begun = unsent == command_ends_.begin() || unsent[-1] != sent;
    kept_ = std::max(kept_, begun ? *unsent : sent) - sent;
    command_ends_.erase(command_ends_.begin(), unsent);
    for (size_t& end : command_ends_)
        end -= sent;
    buffer_.erase(0, sent);
}

bool DeviceWriter::Fail()
{
    failed_ = true;
    Forget(buffer_.size());
    return false;
}

// Sending

bool DeviceWriter::Send(bool force)
{
    if (failed_)
        return Fail();
    if (buffer_.empty() || (!force && buffer_.size() < pace.threshold))
        return true;
    if (file_) {
        const bool written = file_->Write(buffer_);
        Forget(buffer_.size());
        return written || Fail();
    }
    Pause(pace.first_pause);
    if (!SendPieces(!force && pace.keeps_rest))
        return false;
    Pause(pace.final_pause);
    return true;
}

bool DeviceWriter::SendPieces(bool whole_chunks_only)
{
    size_t sent = 0;
    uint64_t last_success = GetTickCount64();
    while (sent < buffer_.size()) {
        if (may_drop_ && IsCancelled()) {
            Forget(sent);
            Clear();
            return false;
        }
        const std::string_view piece = std::string_view(buffer_).substr(sent, pace.chunk ? pace.chunk : SIZE_MAX);
        const bool whole_chunk = piece.size() == pace.chunk;
        if (whole_chunks_only && !whole_chunk)
            break;

        size_t written = 0;
        const bool connected = connection_->Write(piece, written);
        written = std::min(written, piece.size());
        sent += written;
        const bool complete = connected && written == piece.size();
        if (!complete && connection_->log)
            connection_->log->Write("Write Err: %d -> %d", piece.size(), written);
        if (written > 0 && !complete)
            last_success = GetTickCount64();
        if (!connected || (!complete && !KeepWaiting(last_success)))
            return Fail();
        Pause(std::max(complete && !whole_chunk ? pace.rest_pause : pace.chunk_pause, written ? 0 : busy_pause));
        if (complete)
            last_success = GetTickCount64();
    }
    Forget(sent);
    return true;
}

bool DeviceWriter::Drain(bool until_cancelled)
{
    size_t fewest = SIZE_MAX;
    uint64_t last_success = 0;
    while (!failed_ && !(until_cancelled && IsCancelled())) {
        size_t waiting = 0;
        if (!connection_->Drain(waiting))
            return Fail();
        if (waiting == 0)
            return true;
        if (waiting < fewest) {
            fewest = waiting;
            last_success = GetTickCount64();
        }
        if (!KeepWaiting(last_success))
            return Fail();
        Sleep(busy_pause);
    }
    return false;
}

bool DeviceWriter::KeepWaiting(uint64_t last_success)
{
    const uint64_t now = GetTickCount64();
    if (!in_job_ || !progress)
        return now - last_success < control_deadline;
    if (IsCancelled()) {
        cancelled_at_ = cancelled_at_.value_or(now);
        return now - *cancelled_at_ < cancel_deadline;
    }
    if (!progress->cancel_enabled) // nothing else would end the wait
        progress->EnableCancel(true);
    return true;
}

// Jobs

void DeviceWriter::BeginJob()
{
    EndJob();
    in_job_ = true;
    failed_ = false;
}

void DeviceWriter::AllowDropping(bool allowed)
{
    if (may_drop_ && IsCancelled())
        Clear();
    if (allowed)
        kept_ = buffer_.size();
    may_drop_ = allowed;
}

void DeviceWriter::EndJob()
{
    in_job_ = may_drop_ = false;
    cancelled_at_.reset();
    file_.reset();
}

bool DeviceWriter::IsCancelled() const
{
    return progress && progress->cancelled;
}

bool DeviceWriter::OpenFile(std::wstring_view path)
{
    if (!file_.emplace().Open(path))
        file_.reset();
    return IsSaving();
}

bool DeviceWriter::CommitFile()
{
    return file_ && !failed_ && (file_->Commit() || Fail());
}
