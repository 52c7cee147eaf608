#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <string>
#include <thread>

#include "support/Browser.h"

// The network between the customer's computer and the technician's browser, as slow or broken as a test wants
// it. Only the way to the browser can be slow. The way back is always fast.
class MediaLine {
public:
    MediaLine();
    ~MediaLine();
    MediaLine(const MediaLine&) = delete;
    MediaLine& operator=(const MediaLine&) = delete;

    // Call lead() to make the page's next connection use this line. Call join() after the page has sent its
    // offer. It waits for the answer.
    void lead(const Browser& browser) const;
    void join(const Browser& browser);

    // Holds the first packets with pictures back, and delivers them together, as to a browser that is busy
    // with its start.
    void holdFirstPackets() { _areFirstHeld = true; }
    // No packet arrives in either direction.
    void setDead(bool isDead) { _isDead = isDead; }
    // The speed in kbit/s. 0 means no limit. Packets that would wait longer than 300 ms are lost.
    void setRate(int rate) { _rate = rate; }
    // The number of lost bytes.
    std::size_t lost() const { return _lost; }
    // The number of bytes that were sent to the browser.
    std::size_t carried() const { return _carried; }

private:
    void carry();

    const int _socket;
    // The port of the media program.
    std::atomic<std::uint16_t> _program = 0;
    std::atomic<bool> _isDead = false;
    std::atomic<int> _rate = 0;
    std::atomic<bool> _areFirstHeld = false;
    std::atomic<std::size_t> _lost = 0;
    std::atomic<std::size_t> _carried = 0;
    std::atomic<bool> _isEnding = false;
    std::thread _thread;
};
