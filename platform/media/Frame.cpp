#include "platform/media/Frame.h"

#include <sys/mman.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <mutex>
#include <system_error>
#include <vector>

namespace platform::media {
namespace {

constexpr std::size_t bytesPerPixel = 4;
// One frame is read, one waits, one is being made.
constexpr std::size_t mostSpares = 3;

struct Spares {
    std::mutex mutex;
    int senders = 0;
    std::vector<std::unique_ptr<SharedMemory>> memories;
};

// Never destroyed: a frame may outlive the static objects.
Spares& spares() {
    static auto& instance = *new Spares;
    return instance;
}

std::unique_ptr<SharedMemory> takeMemory(std::size_t size) {
    auto& [mutex, senders, memories] = spares();
    {
        const std::lock_guard lock(mutex);
        while (!memories.empty()) {
            auto memory = std::move(memories.back());
            memories.pop_back();
            if (memory->size() == size) return memory;
        }
    }
    return std::make_unique<SharedMemory>(size);
}

int createFile(std::size_t size) {
    const int file = memfd_create("picture", MFD_CLOEXEC);
    if (file < 0 || ftruncate(file, static_cast<off_t>(size)) != 0) {
        const int error = errno;
        if (file >= 0) close(file);
        throw std::system_error(error, std::generic_category(), "memory for a picture");
    }
    return file;
}

} // namespace

SharedMemory::SharedMemory(std::size_t size)
    : _size(size),
      _file(createFile(size)),
      _address(mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_POPULATE, _file, 0)) {
    if (_address != MAP_FAILED) return;
    const int error = errno;
    close(_file);
    throw std::system_error(error, std::generic_category(), "memory for a picture");
}

SharedMemory::~SharedMemory() {
    munmap(_address, _size);
    close(_file);
}

FrameSender::FrameSender() {
    const std::lock_guard lock(spares().mutex);
    ++spares().senders;
}

FrameSender::~FrameSender() {
    const std::lock_guard lock(spares().mutex);
    if (--spares().senders == 0) spares().memories.clear();
}

Frame::Frame(int width, int height)
    : width(width),
      height(height),
      _pixels(
          takeMemory(bytesPerPixel * static_cast<std::size_t>(width) * static_cast<std::size_t>(height))) {}

Frame::~Frame() {
    auto& [mutex, senders, memories] = spares();
    const std::lock_guard lock(mutex);
    if (senders > 0 && memories.size() < mostSpares) memories.push_back(std::move(_pixels));
}

} // namespace platform::media

namespace {

using platform::media::Frame;

// Copies row by row, from the top of the picture.
template <typename CopyRow>
qdmmedialib::IVideoFrame* createFrame(const void* pixels, std::size_t size, std::size_t bytesPerPixel,
                                      int width, int height, bool isTopDown, int rotation,
                                      const CopyRow& copyRow) {
    if (!pixels || width <= 0 || height <= 0 || rotation != 0) return nullptr;
    const auto columns = static_cast<std::size_t>(width), rows = static_cast<std::size_t>(height);
    const auto stride = size / rows;
    if (stride < bytesPerPixel * columns || stride * rows != size) return nullptr;
    try {
        auto frame = std::make_unique<Frame>(width, height);
        auto* const target = static_cast<std::uint32_t*>(frame->pixels().address());
        const auto* const source = static_cast<const char*>(pixels);
        for (std::size_t i = 0; i < rows; ++i) {
            const auto row = isTopDown ? i : rows - 1 - i;
            copyRow(target + i * columns, source + row * stride, columns);
        }
        return frame.release();
    } catch (const std::system_error&) {
        return nullptr;
    }
}

} // namespace

qdmmedialib::IVideoFrame* qdmmedialib::IVideoFrame::CreateFromARGB(const void* pixels, std::size_t size,
                                                                   int width, int height, bool isTopDown,
                                                                   int rotation, std::int64_t) {
    return createFrame(pixels, size, 4, width, height, isTopDown, rotation,
                       [](std::uint32_t* target, const char* source, std::size_t count) {
                           std::memcpy(target, source, count * sizeof *target);
                       });
}

qdmmedialib::IVideoFrame* qdmmedialib::IVideoFrame::CreateFromARGB1555(const void* pixels, std::size_t size,
                                                                       int width, int height, bool isTopDown,
                                                                       int rotation, std::int64_t) {
    return createFrame(pixels, size, 2, width, height, isTopDown, rotation,
                       [](std::uint32_t* target, const char* source, std::size_t count) {
                           // 31 becomes 255.
                           const auto widen = [](std::uint32_t value) { return value << 3 | value >> 2; };
                           for (std::size_t i = 0; i < count; ++i) {
                               std::uint16_t pixel;
                               std::memcpy(&pixel, source + 2 * i, sizeof pixel);
                               target[i] = widen(pixel >> 10 & 0x1F) << 16 | widen(pixel >> 5 & 0x1F) << 8 |
                                           widen(pixel & 0x1F);
                           }
                       });
}
