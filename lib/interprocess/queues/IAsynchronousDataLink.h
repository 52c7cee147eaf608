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
    // The sender waits for this one to arrive, which it has.
    virtual void onSyncReceive(const ReceivedCommand& received) = 0;
    // After each look into the inbox, ten times a second.
    virtual void onTick() = 0;
};

// All links of a process share its one inbox: each hears of everything that arrives.
class IAsynchronousDataLink : public common::Observable<IAsynchronousDataLinkClient> {
public:
    using Result = IDataLink::Result;

    virtual bool init() = 0;
    // The result tells whether the text lies in the other's inbox.
    virtual Result send(const std::string& to, const std::string& json, bool toListener, bool quiet) = 0;
    // Returns when the other process has taken the text, or false when that takes over 5 seconds or it is no
    // longer there. What else arrives meanwhile is posted, as always.
    virtual bool sendSync(const std::string& to, const std::string& json,
                          const std::function<bool()>& isThere) = 0;
    // Takes everything that waits by now.
    virtual void receive() = 0;
    virtual std::string name() const = 0;
};

} // namespace interprocess
