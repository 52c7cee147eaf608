#pragma once

#include <string>

#include "common/events/Observable.h"
#include "common/events/Stoppable.h"
#include "interprocess/IIpcControllerClient.h"
#include "system/ApplicationType.h"

namespace interprocess {

// This process's links to the client's other processes. Each message goes to a kind of process, as a JSON
// text: see IpcMessage.h. Lives on the main thread.
class IIpcController : public common::Observable<IIpcControllerClient>, public common::Stoppable {
public:
    virtual bool start() = 0;
    // When no such process runs, the message waits for the next one. A message that is on its way when the
    // process ends can be lost. Only an empty text is refused.
    virtual bool send(const helper::ApplicationType& to, const std::string& json) = 0;
    // Makes a link to this kind of process, and makes it anew each time it is lost.
    virtual void connectToService(const std::string& name) = 0;
    // Closes the link, until it is asked for again or the other process connects.
    virtual void disconnectApplication(const helper::ApplicationType& application, bool now) = 0;
    // Returns once the message is on its way. Without a link it is lost, and the result is false.
    virtual bool sendSync(const helper::ApplicationType& to, const std::string& json) = 0;
    // From now on the observers hear nothing of the other processes.
    virtual void disable() = 0;
};

} // namespace interprocess
