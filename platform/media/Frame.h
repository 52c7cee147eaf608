#pragma once

#include <memory>

#include "qdmmedialib.h"

namespace platform::media {

// Memory that the media program can read too.
class SharedMemory {
public:
    // Throws std::system_error when there is none.
    explicit SharedMemory(std::size_t size);
    ~SharedMemory();
    SharedMemory(const SharedMemory&) = delete;
    SharedMemory& operator=(const SharedMemory&) = delete;

    int file() const { return _file; }
    void* address() const { return _address; }
    std::size_t size() const { return _size; }

private:
    const std::size_t _size;
    const int _file;
    void* _address;
};

// Fresh memory costs more than the copy into it, so that of former frames is used again as long as somebody
// sends them.
class FrameSender {
public:
    FrameSender();
    ~FrameSender();
    FrameSender(const FrameSender&) = delete;
    FrameSender& operator=(const FrameSender&) = delete;
};

class Frame final : public qdmmedialib::IVideoFrame {
public:
    Frame(int width, int height);
    ~Frame() override;

    const int width;
    const int height;
    SharedMemory& pixels() const { return *_pixels; }

private:
    std::unique_ptr<SharedMemory> _pixels;
};

} // namespace platform::media
