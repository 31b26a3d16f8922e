// Live pictures of video cameras, through Video4Linux.
#pragma once

#include "platform/capture/frame.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>

class Camera {
public:
    virtual ~Camera() = default; // stops it
    // The newest picture since the last call; never waits.
    virtual std::optional<CapturedFrame> TakeFrame() = 0;
};

struct CameraEntry {
    std::wstring name;
    std::function<std::unique_ptr<Camera>()> start; // null when it is busy, gone, or has no format that is known
};

std::vector<CameraEntry> ListCameras();

// For tests: listed in place of the real ones while there is any.
std::vector<CameraEntry>& GetStandInCameras();

// Two pixels in four bytes: brightness, blue difference, brightness, red difference.
CapturedFrame ConvertYuyv(const uint8_t* rows, int width, int height, size_t stride);
