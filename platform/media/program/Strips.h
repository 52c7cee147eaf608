#pragma once

#include <cstddef>

#include "api/video/i420_buffer.h"

// On a slow line, sends a new page in strips from top to bottom. Each strip is as sharp as the whole page
// would be. The whole page at once would take seconds, could lose packets, and would delay the text that the
// customer types meanwhile.
class Strips {
public:
    using Picture = rtc::scoped_refptr<webrtc::I420BufferInterface>;

    // Returns the picture to encode, for a line with so many kbit/s. A picture that keeps moving is sent
    // whole: otherwise it would mix an old and a new picture.
    Picture next(const Picture& picture, unsigned rate, bool isWhole);
    // Tells the size of the last encoded picture.
    void learn(std::size_t bytes);
    bool isMoreLeft() const { return _isMoreLeft; }

private:
    // The picture that was encoded last.
    rtc::scoped_refptr<webrtc::I420Buffer> _shown;
    Picture _last;
    // The number of large changes in a row.
    int _changes = 0;
    // The number of blocks with content in the last picture.
    std::size_t _blocks = 0;
    double _bytes = 0;
    // The size for text, the largest usual content.
    static constexpr double usualBytes = 100;
    double _bytesPerBlock = usualBytes;
    bool _isMoreLeft = false;
};
