/*
 * Receives screen pictures as files of shared memory and hands them to the library from one worker
 * thread. Callers only leave a frame or a flag under the mutex and wake that thread, so they never
 * wait for a conversion. The thread maps the memory, converts and shrinks the pixels, reports the
 * frame as taken, and keeps the result for repetitions. Sending sets the time of the next check
 * and decides whether the unchanged picture goes out again.
 */
#include "platform/media/program/Screen.h"

#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "libyuv.h"
#include "rtc_base/time_utils.h"

using Picture = rtc::scoped_refptr<webrtc::I420Buffer>;

namespace {

// The largest picture for H.264, which counts blocks of 16 by 16 pixels. For a larger one, the library would
// change to another codec that needs a second for each picture.
constexpr long mostEncoderBlocks = 36'864, mostEncoderPixels = 256 * mostEncoderBlocks;
constexpr std::size_t mostMappings = 4;

// Keeps the proportions and rounds each side down to an even length of at least 2. With a limit of
// 500,000 pixels, 1000 by 1000 gives a scale of 0.707, and 707 becomes 706.
Picture scaleTo(const Picture& picture, long mostPixels) {
    double scale = std::min(1.0, std::sqrt(static_cast<double>(mostPixels) /
                                           (static_cast<double>(picture->width()) * picture->height())));
    const auto shrink = [&](int length) {
        return scale < 1 ? std::max(2, static_cast<int>(length * scale) & ~1) : length;
    };
    // Partial blocks count as full ones, so the pixel limit alone is not enough: 9000 by 1048 is
    // below it, but needs 563 * 66 = 37,158 blocks.
    const auto blocks = [&](int length) { return (shrink(length) + 15L) / 16; };
    while (blocks(picture->width()) * blocks(picture->height()) > mostEncoderBlocks) scale *= 0.999;
    if (scale == 1) return picture;
    const auto scaled = webrtc::I420Buffer::Create(shrink(picture->width()), shrink(picture->height()));
    scaled->ScaleFrom(*picture);
    return scaled;
}

} // namespace

// The thread is the last member declared, so run() starts when all the others are ready.
Screen::Screen(Sending& sending, std::function<void()> taken)
    : _sending(sending), _taken(std::move(taken)), _thread([this] { run(); }) {}

Screen::~Screen() {
    {
        const std::lock_guard lock(_mutex);
        _isEnding = true;
        _changed.notify_all();
    }
    // The thread may still be reading mapped pixels, so it must end before they are unmapped.
    _thread.join();
    forgetMappings();
}

void Screen::show(int file, int width, int height) {
    const std::lock_guard lock(_mutex);
    // A frame that the thread has not picked up is replaced, and `taken` is not called for it.
    if (_incoming.file >= 0) close(_incoming.file);
    _incoming = {file, width, height};
    _changed.notify_all();
}

void Screen::setStarted(bool isStarted) {
    const std::lock_guard lock(_mutex);
    _isStarted = isStarted;
    _changed.notify_all();
}

void Screen::setMaxResolution(int width, int height) {
    const long pixels = static_cast<long>(width) * height;
    _mostPixels = pixels > 0 ? std::min(pixels, mostEncoderPixels) : mostEncoderPixels;
}

void Screen::refresh() {
    const std::lock_guard lock(_mutex);
    _isRefreshWanted = true;
    _changed.notify_all();
}

void Screen::run() {
    Picture last;
    std::unique_lock lock(_mutex);
    while (true) {
        // A stop counts as work only while there is a picture to forget. Otherwise the loop would
        // spin while stopped. A refresh without a picture waits for the next frame.
        const auto hasWork = [&] {
            return _isEnding || _incoming.file >= 0 || (last && (_isRefreshWanted || !_isStarted));
        };
        const auto look = last ? _sending.nextLook() : std::nullopt;
        bool isTimeToLook = false;
        if (look) {
            // False means that the time ran out without other work.
            isTimeToLook = !_changed.wait_until(lock, *look, hasWork);
        } else {
            _changed.wait(lock, hasWork);
        }
        if (_isEnding) return;

        const auto incoming = std::exchange(_incoming, {});
        const bool isStarted = _isStarted;
        const bool isNew = std::exchange(_isRefreshWanted, false) || incoming.file >= 0;
        lock.unlock();
        if (incoming.file >= 0) {
            // While stopped, a frame is still closed and reported, but not converted. If the
            // conversion fails, the previous picture stays.
            auto picture = isStarted ? convert(incoming) : nullptr;
            close(incoming.file);
            _taken();
            if (picture) last = std::move(picture);
        }
        if (!isStarted) last = nullptr;
        // This raises the number that send() puts on the picture, so it must come first.
        if (isNew) _sending.begin();
        if (last && (isNew || (isTimeToLook && _sending.isNeededAgain()))) send(last);
        lock.lock();
    }
}

Picture Screen::convert(const Incoming& frame) {
    const auto* const pixels = static_cast<const std::uint8_t*>(map(frame));
    if (!pixels) return nullptr;
    auto picture = webrtc::I420Buffer::Create(frame.width, frame.height);
    libyuv::ARGBToI420(pixels, frame.width * 4, picture->MutableDataY(), picture->StrideY(),
                       picture->MutableDataU(), picture->StrideU(), picture->MutableDataV(),
                       picture->StrideV(), frame.width, frame.height);
    return scaleTo(picture, _mostPixels ? _mostPixels.load() : mostEncoderPixels);
}

const void* Screen::map(const Incoming& frame) {
    const auto size = static_cast<std::size_t>(frame.width) * static_cast<std::size_t>(frame.height) * 4;
    struct stat about {};
    // Reading mapped pages beyond the end of the file would end the process with SIGBUS.
    if (fstat(frame.file, &about) != 0 || static_cast<std::size_t>(about.st_size) < size) return nullptr;
    const auto known = _mappings.find(about.st_ino);
    if (known != _mappings.end() && known->second.size == size) return known->second.address;
    // The picture has another size, or its memory was freed.
    if (_mappings.size() >= mostMappings || known != _mappings.end()) forgetMappings();
    // The mapping stays valid after run() closes the descriptor.
    void* const address = mmap(nullptr, size, PROT_READ, MAP_SHARED, frame.file, 0);
    if (address == MAP_FAILED) return nullptr;
    _mappings[about.st_ino] = {address, size};
    return address;
}

void Screen::forgetMappings() {
    for (const auto& [inode, mapping] : _mappings) munmap(const_cast<void*>(mapping.address), mapping.size);
    _mappings.clear();
}

void Screen::send(const Picture& picture) {
    // The colour space of the conversion. Without it, the browser assumes BT.709 and shows wrong colours.
    using webrtc::ColorSpace;
    static const ColorSpace colours(ColorSpace::PrimaryID::kBT709, ColorSpace::TransferID::kIEC61966_2_1,
                                    ColorSpace::MatrixID::kSMPTE170M, ColorSpace::RangeID::kLimited);
    OnFrame(webrtc::VideoFrame::Builder()
                .set_video_frame_buffer(picture)
                .set_timestamp_us(rtc::TimeMicros())
                .set_color_space(colours)
                .set_id(_sending.number())
                .build());
}
