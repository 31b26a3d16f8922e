/*
 * Finds video capture devices and takes pictures from them through buffers that are shared with
 * the driver. ListCameras probes device numbers and gives each camera a function that opens the
 * device anew and starts it: the format first, then buffers large enough for it, then streaming.
 * From there on TakeFrame borrows the filled buffers, converts the newest with ConvertYuyv and
 * hands them all back.
 */
#include "platform/capture/camera.h"

#include "platform/system/text.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <linux/videodev2.h>
#include <span>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <unistd.h>

namespace {

constexpr int most_devices = 64, buffer_count = 4;

class VideoDevice : public Camera {
public:
    // A failed open leaves -1, with which Ask returns false for any request. O_NONBLOCK makes a
    // request for a picture that isn't there yet fail at once.
    explicit VideoDevice(int number)
        : descriptor_(open(("/dev/video" + std::to_string(number)).c_str(), O_RDWR | O_NONBLOCK | O_CLOEXEC))
    {
    }
    ~VideoDevice() override;
    VideoDevice(const VideoDevice&) = delete;
    VideoDevice& operator=(const VideoDevice&) = delete;

    std::optional<std::wstring> GetCameraName() const; // nothing for other devices
    bool Start() { return ChooseFormat() && MapBuffers() && Ask(VIDIOC_STREAMON, &type_); }
    std::optional<CapturedFrame> TakeFrame() override;

private:
    bool Ask(unsigned long request, void* argument) const;
    bool ChooseFormat();
    bool MapBuffers();
    v4l2_buffer Describe(uint32_t index) const;

    int descriptor_;
    v4l2_buf_type type_ = V4L2_BUF_TYPE_VIDEO_CAPTURE;
    v4l2_pix_format format_{};
    std::vector<std::span<uint8_t>> buffers_;
};

VideoDevice::~VideoDevice()
{
    // Streaming stops before its memory is unmapped, and the descriptor is closed last. An object
    // made just to ask for the name has no buffers and only closes.
    if (!buffers_.empty())
        Ask(VIDIOC_STREAMOFF, &type_);
    for (const std::span<uint8_t> buffer : buffers_)
        munmap(buffer.data(), buffer.size());
    if (descriptor_ >= 0)
        close(descriptor_);
}

bool VideoDevice::Ask(unsigned long request, void* argument) const
{
    int result = -1;
    // A signal can interrupt the call, which is then repeated. Other errors give false, among them
    // EAGAIN when no buffer is filled.
    do
        result = ioctl(descriptor_, request, argument);
    while (result < 0 && errno == EINTR);
    return result >= 0;
}

std::optional<std::wstring> VideoDevice::GetCameraName() const
{
    constexpr uint32_t needed = V4L2_CAP_VIDEO_CAPTURE | V4L2_CAP_STREAMING;
    v4l2_capability about{};
    if (!Ask(VIDIOC_QUERYCAP, &about) || (about.device_caps & needed) != needed)
        return std::nullopt;
    // The name ends at its first 0, or with the array if there is none.
    return FromUtf8(std::string(std::begin(about.card), std::ranges::find(about.card, 0)));
}

// At the size that the camera is set to, as far as it has that uncompressed.
bool VideoDevice::ChooseFormat()
{
    v4l2_format format{};
    format.type = type_;
    if (!Ask(VIDIOC_G_FMT, &format))
        return false;
    format.fmt.pix.pixelformat = V4L2_PIX_FMT_YUYV;
    // 0 leaves the length of a row to the driver.
    format.fmt.pix.bytesperline = 0;
    if (!Ask(VIDIOC_S_FMT, &format))
        return false;
    format_ = format.fmt.pix;
    // The driver may change the request instead of refusing it, so its answer is what counts and
    // the pixel format is checked once more. At two bytes per pixel, a width of 640 needs rows of
    // at least 1280 bytes.
    format_.bytesperline = std::max(format_.bytesperline, 2 * format_.width);
    return format_.pixelformat == V4L2_PIX_FMT_YUYV;
}

v4l2_buffer VideoDevice::Describe(uint32_t index) const
{
    v4l2_buffer buffer{};
    buffer.type = type_;
    buffer.memory = V4L2_MEMORY_MMAP;
    buffer.index = index;
    return buffer;
}

bool VideoDevice::MapBuffers()
{
    v4l2_requestbuffers request{};
    request.count = buffer_count;
    request.type = type_;
    request.memory = V4L2_MEMORY_MMAP;
    if (!Ask(VIDIOC_REQBUFS, &request))
        return false;
    // The driver writes into count how many buffers it grants, which may differ from the request.
    // They are stored in the order of their index, by which TakeFrame finds them.
    for (uint32_t index = 0; index < request.count; ++index) {
        v4l2_buffer buffer = Describe(index);
        if (!Ask(VIDIOC_QUERYBUF, &buffer) || buffer.length < size_t{format_.bytesperline} * format_.height)
            return false;
        void* memory = mmap(nullptr, buffer.length, PROT_READ, MAP_SHARED, descriptor_, buffer.m.offset);
        if (memory == MAP_FAILED)
            return false;
        // Stored before it is queued, so that the destructor unmaps it even if queueing fails.
        buffers_.emplace_back(static_cast<uint8_t*>(memory), buffer.length);
        if (!Ask(VIDIOC_QBUF, &buffer))
            return false;
    }
    return !buffers_.empty();
}

std::optional<CapturedFrame> VideoDevice::TakeFrame()
{
    std::vector<v4l2_buffer> filled;
    // Takes out whatever is filled; the driver sets the index. Of three pictures since the last
    // call, two are skipped and the third is converted, unless it is marked as damaged.
    for (v4l2_buffer buffer = Describe(0); Ask(VIDIOC_DQBUF, &buffer); buffer = Describe(0))
        filled.push_back(buffer);
    std::optional<CapturedFrame> frame;
    if (!filled.empty() && !(filled.back().flags & V4L2_BUF_FLAG_ERROR))
        frame = ConvertYuyv(buffers_[filled.back().index].data(), static_cast<int>(format_.width),
                            static_cast<int>(format_.height), format_.bytesperline);
    // Only after the conversion, since the driver may overwrite a buffer as soon as it is queued.
    for (v4l2_buffer& buffer : filled)
        Ask(VIDIOC_QBUF, &buffer);
    return frame;
}

} // namespace

CapturedFrame ConvertYuyv(const uint8_t* rows, int width, int height, size_t stride)
{
    // Two pixels share their color bytes, so an odd last column is dropped: 641 becomes 640.
    CapturedFrame frame{width & ~1, height};
    frame.pixels.reserve(size_t{3} * frame.width * height);
    for (int y = 0; y < height; ++y, rows += stride) {
        for (int x = 0; x < frame.width; ++x) {
            const uint8_t* pair = rows + 4 * (x / 2);
            // Fixed point with 8 bits of fraction, where 128 rounds. Without color, 16 gives 0 and
            // 235 gives 65390 >> 8 = 255; a brightness of 255 would give 278 and needs the clamp.
            const int light = 298 * (rows[2 * x] - 16) + 128, blue = pair[1] - 128, red = pair[3] - 128; // BT.601
            for (const int value : {light + 409 * red, light - 100 * blue - 208 * red, light + 516 * blue})
                frame.pixels.push_back(static_cast<uint8_t>(std::clamp(value >> 8, 0, 255)));
        }
    }
    return frame;
}

std::vector<CameraEntry>& GetStandInCameras()
{
    static std::vector<CameraEntry> cameras;
    return cameras;
}

std::vector<CameraEntry> ListCameras()
{
    std::vector<CameraEntry> cameras = GetStandInCameras();
    for (int number = 0; number < most_devices && GetStandInCameras().empty(); ++number) {
        const auto start = [number]() -> std::unique_ptr<Camera> {
            auto device = std::make_unique<VideoDevice>(number);
            return device->Start() ? std::move(device) : nullptr;
        };
        // The device opened here is closed again once its name is known.
        if (const std::optional<std::wstring> name = VideoDevice(number).GetCameraName())
            cameras.push_back({*name, start});
    }
    return cameras;
}
