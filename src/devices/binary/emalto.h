// The eMalto. Each command is a frame with a checksum, which the machine acknowledges twice; the second time it says
// how its paper and carriage are. Frames are kept as hexadecimal text, and go over the local network in that form.
#pragma once

#include "devices/binary/emalto_builder.h"
#include "devices/device.h"
#include "document/objects/object.h"

class CVX_VornCutterSettings_Pembrolin;

enum class EmaltoTool : uint8_t { Blade = 0x00, Pen = 0x10 };

// Points are in 96ths of an inch.
std::string BuildPointFrame(Point point, EmaltoTool tool, bool is_move);
std::string BuildArcFrame(Point center, Point end, bool clockwise, EmaltoTool tool);
std::optional<std::string> EmaltoHexToBytes(std::string_view text); // nothing when it is no such text

class CVX_VornDeviceEmalto : public CVX_VornDevice {
public:
    using CVX_VornDevice::CVX_VornDevice;

    bool OpenConnection() override;
    bool StartJob(const JobRecord& record, CVX_VornProgress* progress) override;
    bool TestCut(CVX_VornProject* project, CVX_VornProgress* progress = nullptr) override;

private:
    const CVX_VornCutterSettings_Pembrolin& GetModel() const;

    // A job
    std::unique_ptr<CVX_VornCommandBuilderBase> CreateCommandBuilder() override;
    void BuildDrawAndCutLists();
    void EmitObjects(ObjectLinks objects);
    bool CheckFirmware();
    bool FeedPaper();
    void OutputCommands();
    void OutputCommand(const CVX_VornEmaltoCommand& command, EmaltoTool tool);
    void OutputPreparedJob(const PreparedJob& job) override;
    void SendEndFrame();
    void SetPortTimeouts();

    // Frames. These two tell what is wrong, and set no error.
    DeviceError SendFrame(std::string_view text);
    DeviceError ReadAcknowledgements(uint32_t pause);
    bool SendCheckedFrame(std::string_view text); // only while the job goes well
    std::optional<std::string> ReadAck(const char* log_name);
    bool IsAnswered() const; // not so by a file, or over the local network
};
