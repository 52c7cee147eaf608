#pragma once

#include <cstddef>

#include "api/video/i420_buffer.h"

// On a thin line, a new page goes out in strips from the top, each as sharp as the whole would be. At once it
// would be seconds under way, lose half of itself, and hold up what the customer types meanwhile.
class Strips {
public:
    using Picture = rtc::scoped_refptr<webrtc::I420BufferInterface>;

    // What to encode instead of the picture, on a line with so many kbit/s. A picture that goes on moving
    // comes whole: half of the old one and half of the new would be neither.
    Picture next(const Picture& picture, unsigned rate, bool isWhole);
    // How long the last one has become.
    void learn(std::size_t bytes);
    bool isMoreLeft() const { return _isMoreLeft; }

private:
    // What has been encoded.
    rtc::scoped_refptr<webrtc::I420Buffer> _shown;
    Picture _last;
    // Large ones, one after the other.
    int _changes = 0;
    // With something in them.
    std::size_t _blocks = 0;
    double _bytes = 0;
    // Of text, which is the heaviest that is usual.
    static constexpr double usualBytes = 100;
    double _bytesPerBlock = usualBytes;
    bool _isMoreLeft = false;
};
