/*
 * Puts a wrapper around the real media library and another around each session it creates, so that
 * the component test can feed in data channel messages, hear of stream changes and fail the
 * connection. Library::createSession() makes a Session, which becomes current and takes over the
 * test's messages until it is released or a newer one replaces it. Other calls pass straight to
 * the wrapped object. Both wrappers delete themselves in release(), so the caller must not touch
 * them afterwards.
 */
#include "test-port/MediaLibrary.h"

#include <atomic>

#include "test-port/TestPort.h"

namespace testport {

using interprocess::ipcmessages::MockDataChannelMessage;
using interprocess::ipcmessages::MockLocalStreamStatus;
using namespace qdmmedialib;

namespace {

class Session;
// Used on the main thread only.
Session* current = nullptr;

// The component test's numbers.
enum StreamStatus : std::int32_t { Paused, Resumed };

class Session final : public IMediaSession {
public:
    explicit Session(IMediaSession* session) : _session(session) {
        // The newest session wins: if a second is made before the first is released, it takes over
        // both this pointer and the handler, as TestPort keeps one handler for a record type.
        current = this;
        auto& port = TestPort::instance();
        port.on<MockDataChannelMessage>([this](const MockDataChannelMessage& message) {
            if (auto* const listener = _messages.load()) listener->onMessage(message.message.c_str());
        });
    }

    void start() override { _session->start(); }
    void disconnect() override { _session->disconnect(); }
    void release() override {
        // An older session released late must leave the newer one's pointer and handler alone. The
        // current one replaces its handler with an empty one, because the handler holds this,
        // which is deleted below.
        if (current == this) {
            current = nullptr;
            TestPort::instance().on<MockDataChannelMessage>([](const auto&) {});
        }
        _session->release();
        delete this;
    }
    void setNetwork(INetwork* network) override { _session->setNetwork(network); }
    void setListener(IMediaSessionListener* listener) override {
        // Kept here too, because fail() calls the listener without going through the real session.
        _listener = listener;
        _session->setListener(listener);
    }
    void setEndpointMessageListener(IEndpointMessageListener* listener) override {
        _messages = listener;
        _session->setEndpointMessageListener(listener);
    }
    void setVideoCaptureListener(IVideoCaptureListener* listener) override {
        _session->setVideoCaptureListener(listener);
    }
    void startLocalStream(int stream, bool isVideo) override {
        _session->startLocalStream(stream, isVideo);
        // Neither the stream's number nor isVideo is sent: starting audio and starting video both
        // give the test a 1, and stopping either gives a 0.
        TestPort::instance().tell(MockLocalStreamStatus{Resumed});
    }
    void stopLocalStream(int stream, bool isVideo) override {
        _session->stopLocalStream(stream, isVideo);
        TestPort::instance().tell(MockLocalStreamStatus{Paused});
    }
    void setStartupTuning(int value) override { _session->setStartupTuning(value); }
    bool sendDataChannelMessage(const char* text) override { return _session->sendDataChannelMessage(text); }
    void setMaxResolution(int width, int height) override { _session->setMaxResolution(width, height); }
    bool setVideoBandwidthEstimate(int minKbps, int maxKbps) override {
        return _session->setVideoBandwidthEstimate(minKbps, maxKbps);
    }
    bool setVideoMaxQuantization(int maxQp) override { return _session->setVideoMaxQuantization(maxQp); }

    void fail() {
        if (auto* const listener = _listener.load())
            listener->onError(fatalSessionError, "The component test has cut the connection.");
    }

private:
    // Private, so that release() is the one way to destroy the object, and the wrapped session is
    // released with it.
    ~Session() override = default;

    IMediaSession* const _session;
    std::atomic<IMediaSessionListener*> _listener = nullptr;
    std::atomic<IEndpointMessageListener*> _messages = nullptr;
};

class Library final : public IZizovIzovevIdi {
public:
    explicit Library(IZizovIzovevIdi* library) : _library(library) {}

    void release() override {
        _library->release();
        delete this;
    }
    IMediaSession* createSession(INetwork* network, const SessionFeatures& features,
                                 const AudioOptions& audio, const ProxyInfo& proxy, const char* displayName,
                                 int reserved) override {
        return new Session(_library->createSession(network, features, audio, proxy, displayName, reserved));
    }
    void setClientListener(IZizovIzovevIdiListener* listener) override {
        _library->setClientListener(listener);
    }
    void setLoggerListener(ILoggerListener* listener) override { _library->setLoggerListener(listener); }
    void setLogLevel(int level) override { _library->setLogLevel(level); }

private:
    ~Library() override = default;

    IZizovIzovevIdi* const _library;
};

} // namespace

IZizovIzovevIdi* createMediaLibrary() {
    return new Library(IZizovIzovevIdi::CreateZizovIzovevIdi({1}));
}

void cutMediaSession() {
    if (current) current->fail();
}

} // namespace testport
