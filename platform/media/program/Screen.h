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

// The customer's screen as the library wants a video: what comes is converted and handed on at once, and what
// stands still is handed on again for as long as Sending says.
class Screen : public rtc::AdaptedVideoTrackSource {
public:
    // `taken` is called when the pixels of a frame have been read.
    Screen(Sending& sending, std::function<void()> taken);
    ~Screen() override;

    // Takes the file over, which holds 32 bits for each pixel. Another frame may come when this one was
    // taken.
    void show(int file, int width, int height);
    // Forgets the picture and shows nothing until it is started.
    void setStarted(bool isStarted);
    // In pixels, since a screen may stand upright; 0 is no limit.
    void setMaxResolution(int width, int height);
    // Sends the picture again, for somebody who has not seen it yet.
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
    // The client uses its memory again and again: by inode, since each frame comes with a descriptor of its
    // own.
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
