/*
 * Keeps the set of sessions and passes their log lines and errors to the owner's listeners.
 * Sessions enter the set in createSession() and leave it in their destructor. One mutex guards all
 * this, and it is not recursive: a listener must not call back into a method that takes it.
 */
#include "platform/media/Library.h"

#include "platform/media/Session.h"

namespace platform::media {

qdmmedialib::IMediaSession* Library::createSession(qdmmedialib::INetwork* network,
                                                   const qdmmedialib::SessionFeatures& features,
                                                   const qdmmedialib::AudioOptions&,
                                                   const qdmmedialib::ProxyInfo& proxy, const char*, int) {
    // Made before the lock is taken, because the constructor of Session calls logLevel(), which
    // takes the same mutex.
    auto* const session = new Session(*this, network, features, proxy);
    const std::lock_guard lock(_mutex);
    _sessions.insert(session);
    return session;
}

void Library::setClientListener(qdmmedialib::IZizovIzovevIdiListener* listener) {
    const std::lock_guard lock(_mutex);
    _listener = listener;
}

void Library::setLoggerListener(qdmmedialib::ILoggerListener* listener) {
    const std::lock_guard lock(_mutex);
    _logger = listener;
}

void Library::setLogLevel(int level) {
    const std::lock_guard lock(_mutex);
    _logLevel = level;
    // Takes the mutex of each session inside this one, so a session must not call the library
    // while it holds its own _mutex.
    for (auto* const session : _sessions) session->setLogLevel(level);
}

void Library::log(int level, const std::string& line) {
    const std::lock_guard lock(_mutex);
    if (!_logger) return;
    using qdmmedialib::ILoggerListener;
    // Indexed by the levels 0 to 3. Another level, such as -1 or 7, is logged as an error.
    static constexpr void (ILoggerListener::*calls[])(const char*) = {
        &ILoggerListener::trace, &ILoggerListener::info, &ILoggerListener::warning, &ILoggerListener::error};
    // Two statements: in a single one, GCC 12 with sanitizers always takes the first function.
    const auto call = calls[level < 0 || level > 3 ? 3 : level];
    (_logger->*call)(line.c_str());
}

void Library::reportError(std::uint8_t code, const char* message) {
    const std::lock_guard lock(_mutex);
    if (_listener) _listener->onError(code, message);
}

int Library::logLevel() {
    const std::lock_guard lock(_mutex);
    return _logLevel;
}

void Library::remove(Session* session) {
    const std::lock_guard lock(_mutex);
    _sessions.erase(session);
}

} // namespace platform::media

qdmmedialib::IZizovIzovevIdi* qdmmedialib::IZizovIzovevIdi::CreateZizovIzovevIdi(const LibFeatures&) {
    return new platform::media::Library;
}
