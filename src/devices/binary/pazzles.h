// The Pazzles Inspiration and Vue: short binary messages and blocks of 16-bit points. The machine answers when it has
// cut the job; until then the user can pause it.
#pragma once

#include "devices/device.h"

#include <span>

class CVX_VornDevicePazzles : public CVX_VornDevice {
public:
    using CVX_VornDevice::CVX_VornDevice;

    bool OpenForControl(CVX_VornProject*, CVX_VornProgress* = nullptr) override { return true; } // it has no jog
    bool StartJob(const JobRecord& record, CVX_VornProgress* progress) override;
    bool TestCut(CVX_VornProject* project, CVX_VornProgress* progress = nullptr) override;

protected:
    // Where the Vue differs
    virtual bool CanCut() { return true; }
    virtual void SendSheet() {}

private:
    // A move, and the points that are cut from there
    struct Stroke {
        Steps start;
        std::vector<Steps> points = {};
    };

    std::unique_ptr<CVX_VornCommandBuilderBase> CreateCommandBuilder() override;
    std::vector<Stroke> CollectStrokes() const;
    void OutputStrokes(const std::vector<Stroke>& strokes);
    void EndBrokenOffJob() override { SendAbort(); }
    bool GoesBelowZero() const override { return false; }

    void SendStart(int32_t pressure, int32_t speed);
    void SendMove(Steps point);
    void FlushPoints(std::span<const Steps> points);
    void SendEndOfJob(uint32_t deadline); // and waits until the machine has cut it
    bool WaitReply(uint32_t deadline);
    void SendAbort();

    bool machine_paused_ = false;
};

class CVX_VornDevicePazzlesVue : public CVX_VornDevicePazzles {
public:
    using CVX_VornDevicePazzles::CVX_VornDevicePazzles;

    bool OpenConnection() override;

private:
    bool CanCut() override { return cutter_->GetRegMarks() != nullptr; }
    void SendSheet() override; // its size and its first mark, for print and cut
};
