#include "DicomDataModel/Codecs/DMJpeg2000.h"

#include <benchmark/benchmark.h>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <stdexcept>

// Decoding beside the codec's own tool, on the same code-stream and with as many threads.

namespace {

using Bytes = std::vector<std::uint8_t>;

DMPixelModule PixelsOf(const benchmark::State& state) {
    DMPixelModule pixels;
    pixels.columns = static_cast<std::uint16_t>(state.range(0));
    pixels.rows = static_cast<std::uint16_t>(state.range(1));
    pixels.samplesPerPixel = 1;
    pixels.bitsAllocated = 16;
    pixels.bitsStored = 12;
    return pixels;
}

std::string FileName(const DMPixelModule& pixels, const char* extension) {
    const std::string name = "lumedra-benchmark-" + std::to_string(pixels.columns) + extension;
    return std::filesystem::temp_directory_path() / name;
}

// Soft shapes with the noise of a detector: about as hard to compress as a radiograph.
Bytes MakeCodeStream(const DMPixelModule& pixels) {
    const std::string picture = FileName(pixels, ".pgm"), codeStream = FileName(pixels, ".j2k");
    std::ofstream file(picture, std::ios::binary);
    file << "P5\n" << pixels.columns << ' ' << pixels.rows << "\n4095\n";
    unsigned noise = 1;
    for (int y = 0; y < pixels.rows; ++y) {
        for (int x = 0; x < pixels.columns; ++x) {
            noise = noise * 1664525 + 1013904223;
            const int value = 2000 + static_cast<int>(1500 * std::sin(x / 90.0) * std::cos(y / 70.0)) +
                              static_cast<int>(noise >> 27) + static_cast<int>(noise >> 22 & 31);
            file.put(static_cast<char>(value >> 8)).put(static_cast<char>(value));
        }
    }
    file.close();
    if (std::system(("opj_compress -i " + picture + " -o " + codeStream + " >/dev/null").c_str()) != 0)
        throw std::runtime_error("opj_compress is missing");
    std::ifstream result(codeStream, std::ios::binary);
    return Bytes(std::istreambuf_iterator<char>(result), {});
}

void DecodeJpeg2000(benchmark::State& state) {
    const DMPixelModule pixels = PixelsOf(state);
    const Bytes codeStream = MakeCodeStream(pixels);
    Bytes frame(pixels.FrameSize());
    for (auto _ : state) {
        std::size_t read = 0, written = 0;
        DMJpeg2000::Decode(
            [&](std::span<std::uint8_t> buffer) {
                const std::size_t count = std::min(buffer.size(), codeStream.size() - read);
                std::memcpy(buffer.data(), codeStream.data() + read, count);
                read += count;
                return count;
            },
            [&](std::span<const std::uint8_t> bytes) {
                std::memcpy(frame.data() + written, bytes.data(), bytes.size());
                written += bytes.size();
                return bytes.size();
            },
            pixels);
    }
}

// The tool tells its own decoding time, in whole milliseconds.
void DecodeWithTool(benchmark::State& state) {
    const DMPixelModule pixels = PixelsOf(state);
    MakeCodeStream(pixels);
    const std::string command =
        "opj_decompress -threads 8 -i " + FileName(pixels, ".j2k") + " -o " + FileName(pixels, ".pgm");
    for (auto _ : state) {
        FILE* output = popen(command.c_str(), "r");
        char line[256];
        int milliseconds = 0;
        while (std::fgets(line, sizeof line, output))
            std::sscanf(line, "decode time: %d ms", &milliseconds);
        pclose(output);
        state.SetIterationTime(milliseconds / 1000.0);
    }
}

void Sizes(benchmark::internal::Benchmark* benchmark) {
    benchmark->Args({512, 512})->Args({1760, 1760})->Args({3072, 2304})->Unit(benchmark::kMillisecond);
}

BENCHMARK(DecodeJpeg2000)->Apply(Sizes)->UseRealTime();
BENCHMARK(DecodeWithTool)->Apply(Sizes)->UseManualTime()->Iterations(20);

} // namespace
