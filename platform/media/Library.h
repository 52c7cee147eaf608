#pragma once

#include <mutex>
#include <set>

#include "qdmmedialib.h"

namespace platform::media {

class Session;

// The media library of one owner. Destroy its sessions first.
class Library final : public qdmmedialib::IZizovIzovevIdi {
public:
    void release() override { delete this; }
    qdmmedialib::IMediaSession* createSession(qdmmedialib::INetwork* network,
                                              const qdmmedialib::SessionFeatures& features,
                                              const qdmmedialib::AudioOptions& audio,
                                              const qdmmedialib::ProxyInfo& proxy, const char* displayName,
                                              int reserved) override;
    void setClientListener(qdmmedialib::IZizovIzovevIdiListener* listener) override;
    void setLoggerListener(qdmmedialib::ILoggerListener* listener) override;
    void setLogLevel(int level) override;

    // For the sessions, on any thread.
    void log(int level, const std::string& line);
    void reportError(std::uint8_t code, const char* message);
    int logLevel();
    void remove(Session* session);

private:
    // Held during the calls of a listener, so that a replaced listener gets no more calls.
    std::mutex _mutex;
    qdmmedialib::IZizovIzovevIdiListener* _listener = nullptr;
    qdmmedialib::ILoggerListener* _logger = nullptr;
    int _logLevel = 0;
    std::set<Session*> _sessions;
};

} // namespace platform::media
