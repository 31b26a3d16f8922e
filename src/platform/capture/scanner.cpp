/*
 * Lists scanners and scans with them through SANE, whose functions are looked up by name at run
 * time. ListScanners gives each scanner a function that calls Scan, which opens the device, sets
 * color, resolution and area, and gathers its passes in one CapturedFrame. Both make a Sane of
 * their own that starts the library and ends it, so nothing that SANE owns may be used after that.
 * The first status that isn't good ends a scan and travels back through ReadPicture to Scan.
 */
#include "platform/capture/scanner.h"

#include "platform/system/text.h"

#include <algorithm>
#include <dlfcn.h>
#include <sane/sane.h>
#include <sane/saneopts.h>

namespace {

constexpr size_t most_bytes = size_t{1} << 30;

// The library, ready for use while this lives. A new one finds scanners that were plugged in since.
class Sane {
    static void* Library()
    {
        // Opened once per process and never closed. It is null if the library can't be loaded, and
        // Find then returns null for any name.
        static void* const library = dlopen("libsane.so.1", RTLD_NOW | RTLD_LOCAL);
        return library;
    }
    template<class Function>
    static Function* Find(Function*, const char* name)
    {
        return Library() ? reinterpret_cast<Function*>(dlsym(Library(), name)) : nullptr;
    }

public:
// Only the type comes from the header's declaration, so the program needn't be linked with the
// library. SANE_CALL(open) makes a member open that points to sane_open, or is null.
#define SANE_CALL(name) decltype(&sane_##name) name = Find(decltype(&sane_##name){}, "sane_" #name)
    SANE_CALL(init);
    SANE_CALL(exit);
    SANE_CALL(get_devices);
    SANE_CALL(open);
    SANE_CALL(close);
    SANE_CALL(get_option_descriptor);
    SANE_CALL(control_option);
    SANE_CALL(start);
    SANE_CALL(get_parameters);
    SANE_CALL(read);
    SANE_CALL(cancel);
    SANE_CALL(strstatus);
#undef SANE_CALL
    // Has to stay below the calls: members are initialised in the order of their declaration, and
    // this one uses init.
    const bool is_ready = init && init(nullptr, nullptr) == SANE_STATUS_GOOD;

    Sane() = default;
    ~Sane()
    {
        // This is the member, sane_exit, not the function of the C library. It ends SANE for the
        // whole process, so two of these objects must not live at the same time.
        if (is_ready)
            exit();
    }
    Sane(const Sane&) = delete;
    Sane& operator=(const Sane&) = delete;
};

struct Device {
    const Sane& sane;
    SANE_Handle handle;

    // Null unless the option is there and can be set.
    const SANE_Option_Descriptor* Find(std::string_view name, int& number) const
    {
        // Option 0 holds the number of options, so the search begins at 1. The caller's number is
        // left at the option found, for control_option.
        for (number = 1; const SANE_Option_Descriptor* option = sane.get_option_descriptor(handle, number); ++number) {
            if (option->name && name == option->name)
                return SANE_OPTION_IS_ACTIVE(option->cap) && SANE_OPTION_IS_SETTABLE(option->cap) ? option : nullptr;
        }
        return nullptr;
    }

    void SetText(std::string_view name, std::string text) const
    {
        int number = 0;
        if (const SANE_Option_Descriptor* option = Find(name, number); option && option->type == SANE_TYPE_STRING) {
            // The driver may use as many bytes as the option's size says, so a shorter text is
            // filled up with zeros: "Color" in an option of 10 gets five.
            text.resize(std::max(text.size(), static_cast<size_t>(option->size)));
            sane.control_option(handle, number, SANE_ACTION_SET_VALUE, text.data(), nullptr);
        }
    }

    // The value that holds afterwards; 0 when it isn't known.
    double SetNumber(std::string_view name, int wanted) const
    {
        int number = 0;
        const SANE_Option_Descriptor* option = Find(name, number);
        // An option can also hold several words, but value has room for one.
        if (!option || option->size != sizeof(SANE_Word))
            return 0;
        const bool is_fixed = option->type == SANE_TYPE_FIXED;
        // Fixed numbers have 16 bits of fraction: 300 becomes 19660800.
        SANE_Word value = is_fixed ? SANE_FIX(wanted) : wanted;
        sane.control_option(handle, number, SANE_ACTION_SET_VALUE, &value, nullptr);
        // Reading back tells what the driver made of the wish, whatever setting it returned.
        if (sane.control_option(handle, number, SANE_ACTION_GET_VALUE, &value, nullptr) != SANE_STATUS_GOOD)
            return 0;
        return is_fixed ? SANE_UNFIX(value) : value;
    }
};

SANE_Status ReadPass(const Device& device, const ScanRequest& request, size_t expected, std::vector<uint8_t>& bytes)
{
    std::vector<uint8_t> piece(1 << 16);
    for (;;) {
        SANE_Int count = 0;
        const SANE_Status status =
            device.sane.read(device.handle, piece.data(), static_cast<SANE_Int>(piece.size()), &count);
        if (status != SANE_STATUS_GOOD)
            return status == SANE_STATUS_EOF ? SANE_STATUS_GOOD : status;
        // Checked before the piece is added, so the bytes can pass the limit by one piece of 64
        // KiB at most.
        if (bytes.size() > most_bytes)
            return SANE_STATUS_NO_MEM;
        bytes.insert(bytes.end(), piece.begin(), piece.begin() + count);
        // While the expected size isn't known, progress is told 0. Its refusal becomes
        // SANE_STATUS_CANCELLED, for which Scan gives no text.
        if (request.progress &&
            !request.progress(expected ? std::min(1.0, double(bytes.size()) / double(expected)) : 0))
            return SANE_STATUS_CANCELLED;
    }
}

uint8_t SampleAt(const uint8_t* row, size_t index, int depth)
{
    // The leftmost pixel is the highest bit, and a set bit is black: index 10 is bit 0x20 of byte
    // 1.
    if (depth == 1)
        return row[index / 8] & (0x80 >> index % 8) ? 0 : 255;
    // Of 16 bits the second byte is kept, which is the high one on little-endian machines.
    return depth == 16 ? row[2 * index + 1] : row[index];
}

// Old scanners deliver red, green and blue in passes of their own.
SANE_Status AddPass(const SANE_Parameters& pass, const std::vector<uint8_t>& bytes, CapturedFrame& frame)
{
    const size_t width = static_cast<size_t>(pass.pixels_per_line), stride = static_cast<size_t>(pass.bytes_per_line);
    const size_t samples = pass.format == SANE_FRAME_RGB ? 3 : 1;
    const bool is_known = pass.format <= SANE_FRAME_BLUE && (pass.depth == 1 || pass.depth == 8 || pass.depth == 16);
    // A row must have room for its samples, or SampleAt would read beyond it: 100 pixels in RGB
    // with 8 bits are 2400 bits and need a stride of 300.
    if (!is_known || pass.pixels_per_line <= 0 || pass.bytes_per_line <= 0 ||
        width * samples * pass.depth > 8 * stride || bytes.size() < stride)
        return SANE_STATUS_UNSUPPORTED;
    // Counted from the bytes that came, not from the announced lines. An incomplete last row is
    // left out.
    const size_t height = bytes.size() / stride;
    frame.width = pass.pixels_per_line;
    frame.height = static_cast<int>(height);
    frame.pixels.resize(3 * width * height);
    const bool one_color = pass.format >= SANE_FRAME_RED;
    for (size_t y = 0; y < height; ++y) {
        // Runs over the samples of the frame, three per pixel. A green pass writes 1, 4, 7 and so
        // on and leaves the other colors alone; grey writes its sample i / 3 to all three.
        for (size_t i = one_color ? pass.format - SANE_FRAME_RED : 0; i < 3 * width; i += one_color ? 3 : 1)
            frame.pixels[3 * width * y + i] = SampleAt(&bytes[y * stride], samples == 3 ? i : i / 3, pass.depth);
    }
    return SANE_STATUS_GOOD;
}

SANE_Status ReadPicture(const Device& device, const ScanRequest& request, CapturedFrame& frame)
{
    constexpr int all_of_the_glass = 10000; // millimetres; drivers bring it into their range
    device.SetText(SANE_NAME_SCAN_MODE, SANE_VALUE_SCAN_MODE_COLOR);
    frame.dots_per_inch = device.SetNumber(SANE_NAME_SCAN_RESOLUTION, request.dots_per_inch);
    device.SetNumber(SANE_NAME_SCAN_BR_X, all_of_the_glass);
    device.SetNumber(SANE_NAME_SCAN_BR_Y, all_of_the_glass);
    SANE_Parameters pass{};
    SANE_Status status = SANE_STATUS_GOOD;
    for (int passes = 0; passes < 3 && status == SANE_STATUS_GOOD && !pass.last_frame; ++passes) {
        std::vector<uint8_t> bytes;
        status = device.sane.start(device.handle);
        // Asked after start, when the parameters are those of the pass that is about to be read.
        if (status == SANE_STATUS_GOOD)
            status = device.sane.get_parameters(device.handle, &pass);
        // A scanner that doesn't know its lines says -1, which makes the expected size 0.
        if (status == SANE_STATUS_GOOD)
            status = ReadPass(device, request, size_t(std::max(0, pass.lines)) * size_t(pass.bytes_per_line), bytes);
        if (status == SANE_STATUS_GOOD)
            status = AddPass(pass, bytes, frame);
    }
    return status;
}

ScanResult Scan(const std::string& name, const ScanRequest& request)
{
    // Declared first and so destroyed last, after the device has been closed.
    const Sane sane;
    Device device{sane, nullptr};
    CapturedFrame frame;
    SANE_Status status = sane.is_ready ? sane.open(name.c_str(), &device.handle) : SANE_STATUS_IO_ERROR;
    if (status == SANE_STATUS_GOOD) {
        status = ReadPicture(device, request, frame);
        // Needed after a complete scan too: SANE counts the scan as running until it is cancelled.
        sane.cancel(device.handle);
        sane.close(device.handle);
    }
    if (status == SANE_STATUS_GOOD)
        return {std::move(frame)};
    return {std::nullopt, status == SANE_STATUS_CANCELLED ? L"" : FromUtf8(sane.strstatus(status))};
}

} // namespace

std::vector<ScannerEntry>& GetStandInScanners()
{
    static std::vector<ScannerEntry> scanners;
    return scanners;
}

std::vector<ScannerEntry> ListScanners()
{
    std::vector<ScannerEntry> scanners = GetStandInScanners();
    if (!scanners.empty())
        return scanners;
    const Sane sane;
    const SANE_Device** devices = nullptr;
    // With false, SANE also looks for scanners on the network.
    if (!sane.is_ready || sane.get_devices(&devices, false) != SANE_STATUS_GOOD)
        return scanners;
    for (; *devices; ++devices) {
        // Copied, because the list belongs to SANE and the scan function runs when this sane is
        // gone. A null pointer ends the list.
        const std::string name = (*devices)->name;
        scanners.push_back({FromUtf8(std::string((*devices)->vendor) + " " + (*devices)->model),
                            [name](const ScanRequest& request) { return Scan(name, request); }});
    }
    return scanners;
}
