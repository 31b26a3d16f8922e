// The driver of a machine: it turns jobs into the machine's commands, and moves the head for the dialogs.
#pragma once

#include "cutting/catalogue/cut_choices.h"
#include "cutting/catalogue/cutter.h"
#include "devices/device_writer.h"
#include "devices/job_record.h"
#include "devices/progress.h"
#include "devices/steps.h"
#include "foundation/flags.h"
#include "platform/system/resource_ids.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class CVX_LogFile;
class CVX_VornCommandBuilderBase;
class CVX_VornProject;

enum class DeviceError : int32_t {
    None = 0,
    Failed = 1, // also: the file could not be written
    LoadMat = 3,
    MatNotLoaded = 4,
    Cancelled = 6,
    NoAnswer = 10,
    NoUsbDriver = 11,
    Communication = 13,
    PaperJam = 14,
    NoPaper = 15,
    PaperUsedUp = 16,
    TrolleyHitWall = 17,
    NotFound = 19,
    MarksNotDetected = 20,
    NothingToCut = 22,
    NothingToDraw = 23,
    NothingToCutOrDraw = 24,
    TooLarge = 25,
    NoEmaltoDriver = 26,
    ScanNotFinished = 28,
    ScanFailed = 29,
    NotReady = 30,
};

using JogStep = CVX_VornCutterSettings::JogStep;

enum class SessionEnd : uint32_t {
    ReturnToOrigin = 0x1,
    KeepPosition = 0x2, // a print-and-cut job that follows starts from it
    ReadOrigin = 0x200, // where the head stands becomes the origin
    NoPageEnd = 0x400,
};

// What of a job's name may become part of a file name: no separators, control characters or leading dots.
std::wstring MakeSafeJobName(std::wstring_view name);

// One driver serves one cutter, for one cut, of any number of jobs, or one dialog, on one thread at a time. An
// operation that fails returns false and leaves the reason in `error_code`. Positions are steps of the machine, times
// are in milliseconds.
class CVX_VornDevice {
public:
    CVX_VornDevice(CVX_VornCutter& cutter, std::unique_ptr<DeviceConnection> connection);
    virtual ~CVX_VornDevice();
    CVX_VornDevice(const CVX_VornDevice&) = delete;
    CVX_VornDevice& operator=(const CVX_VornDevice&) = delete;

    CVX_VornCutter& GetCutter() const { return *cutter_; }
    CVX_VornCutterSettings& GetSettings() const { return cutter_->GetSettings(); }
    DeviceConnection& GetConnection() const { return *connection_; }
    void SetConnection(std::unique_ptr<DeviceConnection> connection);
    void SetProgress(CVX_VornProgress* progress) { writer_.progress = progress; } // until Close, or null

    // Jobs: true only when all of it was sent or saved. They close the driver when they got as far as the machine.
    virtual bool StartJob(const JobRecord& record, CVX_VornProgress* progress); // this one keeps the record, no more
    virtual bool SendPreparedJob(const JobRecord& record, CVX_VornProgress* progress);
    void SetSettingsCutMode(CutMode mode) { GetSettings().cut_mode = mode; }

    // Tests, each with its own connection
    virtual bool TestCut(CVX_VornProject*, CVX_VornProgress* = nullptr) { return false; } // the blade stays up
    // Cuts a small figure.
    virtual bool TestPattern(CVX_VornProject*, const CVX_VornCutterSettingsToolData&, CVX_VornProgress* = nullptr)
    {
        return false;
    }

    // The connection
    virtual bool OpenConnection(); // finds the machine
    virtual bool OpenForControl(CVX_VornProject* project, CVX_VornProgress* progress = nullptr);
    bool IsPortOpen() const { return port_open_; }
    void CloseTransport();
    virtual void Close(); // may be called again

    // Moving the head, after OpenForControl
    virtual void BeginSession() {}
    virtual void EndSession(Flags<SessionEnd>) {}
    virtual void JogPlusY(JogStep) {}
    virtual void JogMinusY(JogStep) {}
    virtual void JogPlusX(JogStep) {}
    virtual void JogMinusX(JogStep) {}
    virtual void MoveHeadTo(Steps) {}
    virtual void MovePointerTo(Steps) {}
    virtual void SendTerminator() {} // keeps the connection alive
    virtual bool ResetOrigin() { return false; }
    virtual bool LaserOn() { return false; }
    virtual bool LaserOff() { return false; }
    virtual bool DrawCalibrationCross() { return false; }
    virtual double GetResolution() const { return hpgl_steps_per_inch; }
    int32_t GetJogStep(JogStep step) const;
    Steps GetPointerOffset() const; // the laser pointer's, from the blade

    // Registration marks. A scan first forgets what was known of the sheet's; some drivers compute the correction too.
    virtual bool StartMarkScan(CVX_VornRegMarks&, SheetPlacement&) { return false; }
    virtual bool ReadMarks(CVX_VornRegMarks&, SheetPlacement&) { return false; }

    // The mat, and the machine itself
    virtual void SetMatLoaded(bool) {}
    virtual bool LoadMat() { return false; }
    virtual bool UnloadMat() { return false; }
    virtual bool ToggleMat() { return false; }
    virtual bool SyncMachineSettings() { return true; }
    virtual bool LoadFirmwareFile(const CVX_FilePath&) { return false; }
    virtual bool UploadFirmware() { return false; }

    DeviceError error_code = DeviceError::None;
    CutChoices choices;         // for dialogs that move the head; a job brings its own
    CVX_LogFile* log = nullptr; // the cut controller's; drivers point it at a file of their own
    Steps head;                 // where the last move went, without the offsets; jobs in GP-GL include them
    Steps cross_center;         // of the last calibration cross
    std::optional<CVX_DevicePortSettings> port_settings; // the next connection has them, in place of the model's

protected:
    // The steps of a job, in their order. Those that fail have set the error code.
    void UseLog(std::wstring_view file_name);
    bool OpenFileOrFindMachine();
    void BuildCommandList();
    bool OpenModelPort(); // true at once when it is open, or the job is saved
    void ShowCutting();
    // Calls `write` for each copy with `copy_offset_` set, then clears the offsets. A cancel drops what is unsent of
    // the copies, and nothing before or after them. `write` asks ShouldStop before each command.
    enum class CopyOrder { AlongY, AlongX };
    void ForEachCopy(CopyOrder order, const std::function<void()>& write);
    bool FinishTransportJob();      // all that was written leaves this computer
    bool FinishJob(uint32_t pause); // that, or the file is completed; then Close. Whether all went well.

    bool Connect(CVX_VornProject* project, CVX_VornProgress* progress); // for tests and dialogs: finds, opens

    // Where drivers differ
    virtual void RefreshCutterState(); // first of all: the user may have chosen another model, or changed its settings
    virtual void OnControlOpened() {}  // a dialog has its connection
    virtual std::unique_ptr<CVX_VornCommandBuilderBase> CreateCommandBuilder() = 0;
    virtual CVX_FilePath GetFileForJob() { return *record_.output; } // only called with an output path
    virtual bool IsMatAcrossCommands() const; // its left to right is what the command builder calls vertical
    virtual void ComputeOrigin();             // of the commands that were built, and the places of the copies
    virtual Steps ToWholeSteps(Point point) const { return RoundHalfAway(point); } // rounds the origin like the points
    virtual bool GoesBelowZero() const { return true; }     // else points beside the origin are cut on its axes
    virtual void ApplyPointerOffset() {}                    // sets the origin of a print-and-cut job
    virtual bool WriteBuffered(bool force);                 // unless forced, only when there is enough for the pace
    virtual void OutputPreparedJob(const PreparedJob& job); // this one sends the blocks as they are
    virtual void EndBrokenOffJob() {}                       // lifts the blade, wherever in the job the machine may be

    // Writing. Texts and bytes go to `writer_` with Append.
    bool Flush() { return WriteBuffered(true); }
    bool Send(std::string_view text, std::initializer_list<int32_t> numbers = {}); // appended and flushed
    bool SendAtPace(std::string_view bytes, const WritePace& pace);
    bool ShouldStop();            // the job is cancelled or has failed; sets the error code
    bool Fail(DeviceError error); // false; an earlier error stays

    // Reading and waiting; a cancel ends both with false.
    bool Wait(uint32_t milliseconds);
    void SitOutPause();                             // when the user has asked for one
    bool ReadSome(std::string& reply, size_t most); // one read, appended; false when the connection has failed
    // Reads until `is_complete`; false too when the time is over or the reply grows beyond all sense.
    struct ReadLimits {
        uint32_t deadline;
        size_t most = 64;   // bytes in one read
        uint32_t pause = 0; // after each read
    };
    bool ReadReply(std::string& reply, ReadLimits limits, const std::function<bool(std::string_view)>& is_complete);

    // The progress object, when there is one
    CVX_VornProgress* GetProgress() const { return writer_.progress; }
    bool IsCancelled() const { return writer_.IsCancelled(); }
    void ShowStatus(TextId text_id);
    void StepProgress();
    void SetProgressRange(int32_t rounds = 1); // for all copies, so many times

    // In place of 25.4 when Graphtec and Saga machines are told how large the marks are: they are used to it.
    static constexpr double mark_millimeters_per_inch = 20.54;

    // Where the job lies
    Bounds GetJobBounds() const; // in steps, before MapPoint
    Bounds ToSteps(const Bounds& internal) const;
    void MirrorCommands();
    void ComputeCopiesLayout();
    void GrowExtents(Steps point);
    bool IsPrintAndCut() const { return record_.mode == JobMode::PrintAndCut; }
    bool IsMatVertical() const;
    EndAction GetEndAction() const;  // the user's, unless more is to come on the same material
    int32_t GetAdvanceSteps() const; // of "advance"

    void TakeToolValues(const CVX_VornCutterSettingsToolData* tool); // null: they stay as they are

    CVX_VornCutter* const cutter_;
    int32_t model_index_;
    std::unique_ptr<DeviceConnection> connection_;
    DeviceWriter writer_{connection_};
    bool port_open_ = false;

    JobRecord record_;                                    // in a dialog: the project alone
    std::unique_ptr<CVX_VornCommandBuilderBase> builder_; // from BuildCommandList to Close

    Steps origin_, copy_offset_; // both are added to each point of a job
    Steps copy_step_;
    int32_t copies_across_ = 1, copies_down_ = 1;
    Steps extents_max_;        // of what was written on the piece of material
    Steps machine_position_;   // where the last move of an HPGL driver went, with the offsets
    bool is_followed_ = false; // on the same material

    int32_t current_holder_ = -1;                                    // as the machine was last told
    int32_t tool_speed_ = 1, tool_pressure_ = 1, tool_up_speed_ = 1; // of the tool in use

private:
    void BindJob(const JobRecord& record, CVX_VornProgress* progress);
};
