// Opening a photograph of 24 megapixels: the program against the format libraries alone, and scaling it to a screen.
#include "foundation/user_folders.h"
#include "imaging/codecs/image_jpg.h"
#include "imaging/codecs/image_png.h"
#include "imaging/readers/media_importer.h"

#include <benchmark/benchmark.h>
#include <cmath>
#include <png.h>

#include <cstdio>

#include <jpeglib.h>

namespace {

// Soft shapes, some texture and grain: a JPEG file of some 8 MB, as cameras make them.
const CVX_Image& Photograph()
{
    // Made on the first call and kept for the rest of the run, as its 72 million color values take
    // a while to compute.
    static const CVX_Image image = [] {
        CVX_Image photograph;
        photograph.Allocate(6000, 4000, 24);
        // Noise computed from the place alone, so that it needs no state and is the same in each
        // run. The products are meant to wrap around, which unsigned numbers may. The top eight
        // bits, less 128, give -128 to 127.
        const auto noise = [](uint32_t x, uint32_t y) {
            uint32_t hash = x * 374761393 + y * 668265263;
            hash = (hash ^ hash >> 13) * 1274126177;
            return int(hash >> 24) - 128;
        };
        for (int y = 0; y < photograph.height; ++y)
            for (int x = 0; x < photograph.width; ++x)
                for (int i = 0; i < 3; ++i) {
                    // The shape adds at most 70 either way and the texture 25 + 10, so the sum
                    // stays between 23 and 233 and fits a byte.
                    const double shape = std::sin(x * 0.004 + i) * std::cos(y * 0.003) * 70;
                    // The integer divisions inside the first call give blocks of 5 by 3 pixels the
                    // same value, which is the texture. The second call differs from pixel to
                    // pixel, which is the grain.
                    const int texture = noise(x / 5, y / 3) / 5 + noise(x, y) / 12;
                    photograph.Row(y)[3 * x + i] = uint8_t(128 + shape + texture);
                }
        return photograph;
    }();
    return image;
}

const std::string& JpegFile()
{
    // Encoded once, at the first call. The benchmarks fetch the file ahead of their loops, so
    // encoding is not timed. The result is taken without a test: encoding has to succeed.
    static const std::string file = *Photograph().EncodeJpeg();
    return file;
}

const std::string& PngFile()
{
    static const std::string file = *Photograph().EncodePng();
    return file;
}

void JpegLibraryAlone(benchmark::State& state)
{
    const std::string& file = JpegFile();
    // Allocated once, so that the loop times the library and no memory for the pixels.
    PixelBuffer pixels(Photograph().pixels.size());
    for (auto _ : state) {
        jpeg_decompress_struct jpeg;
        jpeg_error_mgr errors;
        // The error handler has to be in place before the decompressor is created, since creating
        // it can already report errors. The standard handler ends the process on a fatal one.
        jpeg.err = jpeg_std_error(&errors);
        jpeg_create_decompress(&jpeg);
        jpeg_mem_src(&jpeg, reinterpret_cast<const unsigned char*>(file.data()), file.size());
        jpeg_read_header(&jpeg, TRUE);
        jpeg_start_decompress(&jpeg);
        while (jpeg.output_scanline < jpeg.output_height) {
            // Rows follow each other without gaps: at 6000 pixels of 3 bytes, row 2 starts at byte
            // 36,000. The library advances output_scanline itself with the rows it has read, which
            // ends the loop.
            JSAMPROW row = pixels.data() + size_t(3) * jpeg.output_width * jpeg.output_scanline;
            jpeg_read_scanlines(&jpeg, &row, 1);
        }
        // May be called only after the last row has been read; before that, the library treats it
        // as an error.
        jpeg_finish_decompress(&jpeg);
        jpeg_destroy_decompress(&jpeg);
    }
}
BENCHMARK(JpegLibraryAlone)->Unit(benchmark::kMillisecond);

void JpegImage(benchmark::State& state)
{
    const std::string& file = JpegFile();
    for (auto _ : state) {
        // A new image in each iteration, so that setting it up and releasing it count too, as they
        // do for a user.
        CVX_ImageJpg image;
        if (!LoadJpegFromMemory(image, file))
            state.SkipWithError("not decoded");
    }
    state.counters["MB"] = double(file.size()) / 1e6;
}
BENCHMARK(JpegImage)->Unit(benchmark::kMillisecond);

void PngLibraryAlone(benchmark::State& state)
{
    const std::string& file = PngFile();
    PixelBuffer pixels(Photograph().pixels.size());
    for (auto _ : state) {
        // The library requires a cleared structure with the version filled in before reading
        // begins.
        png_image png = {};
        png.version = PNG_IMAGE_VERSION;
        png_image_begin_read_from_memory(&png, file.data(), file.size());
        // Set after the header has been read, because that call stores the file's own format here.
        // The choice asks for 3 bytes a pixel, which is what the buffer has room for.
        png.format = PNG_FORMAT_RGB;
        // A stride of 0 means rows without gaps. This call also releases what the library holds
        // for the picture.
        if (!png_image_finish_read(&png, nullptr, pixels.data(), 0, nullptr))
            state.SkipWithError("not decoded");
    }
}
BENCHMARK(PngLibraryAlone)->Unit(benchmark::kMillisecond);

void PngImage(benchmark::State& state)
{
    const std::string& file = PngFile();
    for (auto _ : state) {
        CVX_ImagePng image;
        if (!image.LoadFromMemory(file))
            state.SkipWithError("not decoded");
    }
}
BENCHMARK(PngImage)->Unit(benchmark::kMillisecond);

// The road of the user's pictures: from the file, through its reader.
template<class Reader, const std::string& (*bytes)()>
void ThroughReader(benchmark::State& state)
{
    // The file is written once before the loop and deleted after it, so that just opening and
    // decoding are timed.
    const CVX_FilePath file = GetTempFilePath(L"photograph", true);
    file.WriteAll(bytes(), true);
    for (auto _ : state) {
        Reader reader;
        CVX_Image image;
        // The image can be taken only from an opened reader; if opening fails, the second call is
        // skipped.
        if (!reader.Open(file) || !reader.TakeImage(image))
            state.SkipWithError("not decoded");
    }
    file.Delete();
}
BENCHMARK(ThroughReader<CVX_MediaImporterJpg, JpegFile>)->Unit(benchmark::kMillisecond);
BENCHMARK(ThroughReader<CVX_MediaImporterPng, PngFile>)->Unit(benchmark::kMillisecond);

void ScaleToScreen(benchmark::State& state)
{
    // Kept over the iterations, so that later ones find the target of the one before.
    CVX_Image screen;
    for (auto _ : state)
        Photograph().ResizedCopy(screen, 1920, 1280);
}
// Scaling may use several threads. Processor time is therefore counted for the whole process,
// while the time on the clock decides how often the loop runs.
BENCHMARK(ScaleToScreen)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
