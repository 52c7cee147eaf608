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

// A session of the media library. A media program does its work. When that program ends, a new one takes its
// place, and the browser is asked for a new offer.
class Session final : public qdmmedialib::IMediaSession,
                      private qdmmedialib::INetworkListener,
                      private qdmmedialib::IVideoFrameSink {
public:
    Session(Library& library, qdmmedialib::INetwork* network, const qdmmedialib::SessionFeatures& features,
            const qdmmedialib::ProxyInfo& proxy);
    ~Session() override;

    // Returns at once. The program starts on another thread.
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
    // Returns when the program has ended. False when it could not start.
    bool runProgram(bool isFirst);
    void write(Channel& channel);
    void read(Channel& channel, int output);
    void handle(const Message& message);
    void endConnection();
    // The session has ended for good, and gets no new program.
    void reportEnd();
    void end();
    void send(const char* type);

    // Stores the setting, so that a new program gets it, too.
    void set(Message message);
    // Replaces a waiting message of the same kind.
    void queueLatest(Message message);
    void setStream(bool isStarted);
    // Gives the sink to the source of the pictures while the technician can see them.
    void offerSink();

    Library& _library;
    const PictureSender _sender;

    // Held during the calls of a listener, so that a replaced listener gets no more calls. Listeners may call
    // this object.
    std::recursive_mutex _listeners;
    qdmmedialib::INetwork* _network;
    qdmmedialib::IMediaSessionListener* _listener = nullptr;
    qdmmedialib::IEndpointMessageListener* _messages = nullptr;
    qdmmedialib::IVideoCaptureListener* _pictures = nullptr;
    bool _hasSink = false;
    bool _isStreamReported = false;

    // Protects the members below.
    std::mutex _mutex;
    std::condition_variable _changed;
    std::map<Kind, Message> _settings;
    std::deque<Message> _outgoing;
    // The frame that the program reads or has read last, and the next one.
    std::shared_ptr<Frame> _sent;
    std::shared_ptr<Frame> _next;
    bool _isFrameOnItsWay = false;
    bool _isStreamStarted = false;
    bool _isConnected = false;
    bool _isChannelOpen = false;
    bool _isStopped = false;
    // The channel to the running program. Null while there is none.
    Channel* _channel = nullptr;

    std::thread _thread;
};

} // namespace platform::media
