#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <string>
#include <thread>

#include "support/Browser.h"

// The line that the pictures take from the media program to a technician's browser, as good or bad as a test
// wants it. What comes up to the browser may be slow; the way back is as good as the line of a computer with
// itself.
class MediaLine {
public:
    MediaLine();
    ~MediaLine();
    MediaLine(const MediaLine&) = delete;
    MediaLine& operator=(const MediaLine&) = delete;

    // The page's next connection goes this way. join() has to follow when it has offered: it waits for the
    // answer.
    void lead(const Browser& browser) const;
    void join(const Browser& browser);

    // The browser, busy with its start, reads what comes first of the pictures in one go.
    void holdFirstPackets() { _areFirstHeld = true; }
    // Nothing arrives, in neither direction.
    void setDead(bool isDead) { _isDead = isDead; }
    // In kbit/s; 0 is without limit. What would wait longer than 300 ms for its turn is lost.
    void setRate(int rate) { _rate = rate; }
    // The bytes that were.
    std::size_t lost() const { return _lost; }
    // Those that the browser was sent.
    std::size_t carried() const { return _carried; }

private:
    void carry();

    const int _socket;
    // Of the media program.
    std::atomic<std::uint16_t> _program = 0;
    std::atomic<bool> _isDead = false;
    std::atomic<int> _rate = 0;
    std::atomic<bool> _areFirstHeld = false;
    std::atomic<std::size_t> _lost = 0;
    std::atomic<std::size_t> _carried = 0;
    std::atomic<bool> _isEnding = false;
    std::thread _thread;
};
