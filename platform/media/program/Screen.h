#pragma once

#include <atomic>
#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <thread>

#include "api/video/i420_buffer.h"
#include "media/base/adapted_video_track_source.h"
#include "platform/media/program/Sending.h"

// The customer's screen as a video source for the library. It converts and forwards each new picture at once.
// An unchanged picture is sent again as long as Sending asks for it.
class Screen : public rtc::AdaptedVideoTrackSource {
public:
    // `taken` is called when the pixels of a frame have been read.
    Screen(Sending& sending, std::function<void()> taken);
    ~Screen() override;

    // Takes ownership of the file, which has 32 bits for each pixel. Wait for `taken` before the next frame.
    void show(int file, int width, int height);
    // When stopped, forgets the picture and sends nothing until the next start.
    void setStarted(bool isStarted);
    // Limits the number of pixels, so that the limit also fits an upright screen. 0 means no limit.
    void setMaxResolution(int width, int height);
    // Sends the picture again, for a browser that has not received it yet.
    void refresh();

    void RequestRefreshFrame() override { refresh(); }
    bool is_screencast() const override { return true; }
    absl::optional<bool> needs_denoising() const override { return false; }
    SourceState state() const override { return kLive; }
    bool remote() const override { return false; }

private:
    struct Incoming {
        int file = -1;
        int width = 0;
        int height = 0;
    };
    struct Mapping {
        const void* address = nullptr;
        std::size_t size = 0;
    };

    void run();
    rtc::scoped_refptr<webrtc::I420Buffer> convert(const Incoming& frame);
    const void* map(const Incoming& frame);
    void forgetMappings();
    void send(const rtc::scoped_refptr<webrtc::I420Buffer>& picture);

    Sending& _sending;
    const std::function<void()> _taken;
    // The client uses the same memory again and again. Each frame has a new descriptor, so the inode
    // identifies the memory.
    std::map<unsigned long, Mapping> _mappings;

    std::mutex _mutex;
    std::condition_variable _changed;
    Incoming _incoming;
    bool _isStarted = false;
    bool _isRefreshWanted = false;
    bool _isEnding = false;
    std::atomic<long> _mostPixels = 0;
    std::thread _thread;
};
