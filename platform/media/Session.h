#pragma once

#include <atomic>
#include <condition_variable>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <thread>

#include "platform/media/Channel.h"
#include "platform/media/Frame.h"
#include "qdmmedialib.h"

namespace platform::media {

class Library;

// One session of the library, with a media program that does its work. When that ends, another takes its
// place and the browser is asked for a new offer.
class Session final : public qdmmedialib::IMediaSession,
                      private qdmmedialib::INetworkListener,
                      private qdmmedialib::IVideoFrameSink {
public:
    Session(Library& library, qdmmedialib::INetwork* network, const qdmmedialib::SessionFeatures& features,
            const qdmmedialib::ProxyInfo& proxy);
    ~Session() override;

    // The program starts beside the caller, who does not wait for it.
    void start() override;
    void disconnect() override;
    void release() override { delete this; }
    void setNetwork(qdmmedialib::INetwork* network) override;
    void setListener(qdmmedialib::IMediaSessionListener* listener) override;
    void setEndpointMessageListener(qdmmedialib::IEndpointMessageListener* listener) override;
    void setVideoCaptureListener(qdmmedialib::IVideoCaptureListener* listener) override;
    void startLocalStream(int stream, bool isVideo) override;
    void stopLocalStream(int stream, bool isVideo) override;
    void setStartupTuning(int) override {}
    bool sendDataChannelMessage(const char* text) override;
    void setMaxResolution(int width, int height) override;
    bool setVideoBandwidthEstimate(int minKbps, int maxKbps) override;
    bool setVideoMaxQuantization(int maxQp) override;

    void setLogLevel(int level);

private:
    void pushMessage(const char* json) override;
    void push(qdmmedialib::IVideoFrame* frame) override;

    void run();
    // Returns when the program has ended; false when it never started.
    bool runProgram(bool isFirst);
    void write(Channel& channel);
    void read(Channel& channel, int output);
    void handle(const Message& message);
    void endConnection();
    // For good: nobody takes the program's place.
    void reportEnd();
    void end();
    void send(const char* type);

    // Kept, so that the next program hears of it too.
    void set(Message message);
    // In the place of one of its kind that still waits.
    void queueLatest(Message message);
    void setStream(bool isStarted);
    // Gives the sink to whoever makes the pictures, as long as somebody sees them.
    void offerSink();

    Library& _library;
    const PictureSender _sender;

    // Held while a listener is called, so that none is called that has been replaced. They may call back.
    std::recursive_mutex _listeners;
    qdmmedialib::INetwork* _network;
    qdmmedialib::IMediaSessionListener* _listener = nullptr;
    qdmmedialib::IEndpointMessageListener* _messages = nullptr;
    qdmmedialib::IVideoCaptureListener* _pictures = nullptr;
    bool _hasSink = false;
    bool _isStreamReported = false;

    // For what follows.
    std::mutex _mutex;
    std::condition_variable _changed;
    std::map<Kind, Message> _settings;
    std::deque<Message> _outgoing;
    // What the program reads or has read last, and what comes after it.
    std::shared_ptr<Frame> _sent;
    std::shared_ptr<Frame> _next;
    bool _isFrameOnItsWay = false;
    bool _isStreamStarted = false;
    bool _isConnected = false;
    bool _isChannelOpen = false;
    bool _isStopped = false;
    // Of the running program; null in between.
    Channel* _channel = nullptr;

    std::thread _thread;
};

} // namespace platform::media
