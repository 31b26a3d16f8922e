// Text logs that are written only while their file exists: whoever wants one makes the file.
#pragma once

#include "foundation/file_path.h"
#include "platform/system/format.h"
#include "platform/system/text.h"

#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>

// Any thread may write. Each line is a write of its own, so the file can be read or removed at any time.
class CVX_LogFile {
public:
    // One line; `format` is without a line end.
    template<class... Arguments>
    void Write(std::string_view format, const Arguments&... arguments)
    {
        WriteLine(ToUtf8(Format(FromUtf8(format), arguments...)));
    }
    // While the log is deferred, lines are kept until the first ordinary one, which starts a new file.
    template<class... Arguments>
    void WriteDeferred(std::string_view format, const Arguments&... arguments)
    {
        WriteDeferredLine(ToUtf8(Format(FromUtf8(format), arguments...)));
    }
    void WriteElapsed(bool restart); // seconds since tickStart

    // The next line first gives the file a name with the date, so that no later run writes over this one. Once only.
    void RequestPreserve();

    CVX_FilePath file;
    bool deferred = false;
    uint32_t tickStart = 0;

private:
    friend bool StartLog(const CVX_FilePath& path);

    void WriteLine(const std::string& line);
    void WriteDeferredLine(const std::string& line);
    void PrepareFile();
    void Append(std::string text) const;

    std::mutex mutex_;
    bool preserved_ = false;
    bool preserve_requested_ = false;
    std::string pending_;
};

// The log of the program's start. The pointer is null unless it was switched on.
inline CVX_LogFile process_log;
inline CVX_LogFile* debug_log = nullptr;
bool StartLog(const CVX_FilePath& path); // points the process's log at a new, empty file

// A line for that log, when it is on.
template<class... Arguments>
void DebugLog(std::string_view format, const Arguments&... arguments)
{
    if (debug_log)
        debug_log->Write(format, arguments...);
}
