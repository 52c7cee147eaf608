#pragma once

#include <functional>
#include <string>

#include "common/events/Observable.h"
#include "interprocess/queues/Command.h"
#include "interprocess/queues/IDataLink.h"

namespace interprocess {

struct ReceivedCommand {
    std::string from;
    bool toListener = false;
    protocol::Command command;
};

class IAsynchronousDataLinkClient {
public:
    virtual ~IAsynchronousDataLinkClient() = default;

    virtual void onReceive(const ReceivedCommand& received) = 0;
    // The sender has waited until this one was here.
    virtual void onSyncReceive(const ReceivedCommand& received) = 0;
    // After each look into the inbox, ten times a second.
    virtual void onTick() = 0;
};

// A process's one inbox, which all its links share. Each of them hears everything that arrives.
class IAsynchronousDataLink : public common::Observable<IAsynchronousDataLinkClient> {
public:
    using Result = IDataLink::Result;

    virtual bool init() = 0;
    // Tells whether the text lies in the other process's inbox.
    virtual Result send(const std::string& to, const std::string& json, bool toListener, bool quiet) = 0;
    // Returns when the other process has taken the text. False when that takes more than 5 seconds, or when
    // the process has ended. All else that arrives meanwhile is posted, as always.
    virtual bool sendSync(const std::string& to, const std::string& json,
                          const std::function<bool()>& isThere) = 0;
    // Takes everything out of the inbox.
    virtual void receive() = 0;
    virtual std::string name() const = 0;
};

} // namespace interprocess
