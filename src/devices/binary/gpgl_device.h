// What the drivers of GP-GL machines share. A command of that language ends with the byte 3, and names a point as y, x:
//     M, D, BZ    a move, a line, a curve
//     !, FX       speed and pressure
//     J, FC, TF   the holder; 18 for a blade and 0 for a pen; the blade's depth
//     \, Z        the corners of what may be cut
//     TB51, TB53  size and thickness of the registration marks
//     TB23, TB123, TB124 search them, and are told how far they are apart
#pragma once

#include "devices/binary/gpgl_builder.h"
#include "devices/device.h"

enum class MarkSearch : uint32_t {
    Here = 1,      // the user has moved the head over the first mark
    TryOthers = 2, // start points, after a failure
    Again = 4,     // no machine cares
};

class GpglDevice : public CVX_VornDevice {
public:
    bool StartJob(const JobRecord& record, CVX_VornProgress* progress) override;
    bool OpenForControl(CVX_VornProject* project, CVX_VornProgress* progress = nullptr) override;

    // After OpenForControl. The head moves until JogStop.
    bool JogLeft() { return Jog(Direction::Left); }
    bool JogRight() { return Jog(Direction::Right); }
    bool JogUp() { return Jog(Direction::Up); }
    bool JogDown() { return Jog(Direction::Down); }
    bool JogStop() { return Jog(Direction::None); }
    int32_t GetJogCount() const { return jog_count_; }

    void SetSpeed(int32_t speed) { tool_speed_ = speed; }
    void SetForce(int32_t pressure) { tool_pressure_ = pressure; }
    virtual bool RunTestCut(); // a small figure where the head stands

    // The machine looks for the marks as they are laid out, and keeps what it has found. Whether it found them.
    virtual bool ReadRegMarks(Flags<MarkSearch> how) = 0;

protected:
    enum class Direction : char { None = 0, Down = 1, Up = 2, Right = 4, Left = 8 };
    static constexpr int32_t first_speed = 5, first_pressure = 15;
    static constexpr uint32_t scan_deadline = 300'000;
    static constexpr std::string_view status_request = "\x1B\x05";

    GpglDevice(CVX_VornCutter& cutter, std::unique_ptr<DeviceConnection> connection);

    // Where drivers differ, up to EndJob in the order of a job
    virtual void PrepareJob() {}                       // before the machine is looked for
    virtual void Measure(const CVX_VornRegMarks&) = 0; // the mat and the marks of the project
    virtual void BeginJob() = 0;
    virtual void EmitMove(Steps point);
    virtual void EmitDraw(Steps point);
    virtual void EmitCurve(const GpglCommand& curve);
    virtual void SelectTool(const CVX_VornCutterSettingsToolData&) {}
    virtual void EndJob();
    virtual Steps ToMachine(Steps point) const { return point + copy_offset_ + origin_; }
    Steps ToWholeSteps(Point point) const override { return Truncate(point); }
    bool IsMatAcrossCommands() const override { return !record_.sheet.turned; }
    void EndBrokenOffJob() override;

    // Commands, which get their terminator here
    void Add(std::string_view command, std::initializer_list<int32_t> numbers = {});
    void AddAll(std::initializer_list<std::string_view> commands);
    void AddSpeedAndPressure();
    void AddMarginClip(std::string_view corner, double end_margin); // for mats that the rollers hold
    void AddClip(int32_t width, int32_t length);

    bool Jog(Direction direction);
    bool MeasureProject(); // false, with the error, for a model without marks
    void MeasureMat(int32_t steps_per_inch);
    bool StartsWithPen() const;

    // What differs in values only
    std::wstring_view log_name_; // empty: it keeps no log
    uint32_t closing_pause_ = 0;
    bool jog_asks_status_ = true;

    int32_t mat_width_ = 0, mat_length_ = 0; // steps
    bool marks_in_use_ = false;
    int32_t draw_count_ = 0; // since the last move or curve

private:
    void WriteCommands();

    int32_t jog_count_ = 0;
};
