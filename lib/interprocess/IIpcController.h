#pragma once

#include <functional>
#include <string>

#include "common/events/Observable.h"
#include "common/events/Stoppable.h"
#include "interprocess/IIpcControllerClient.h"
#include "system/ApplicationType.h"

namespace interprocess {

// A process's end of the links to the client's other processes, which are addressed by their kind. A message
// is one JSON text, see IpcMessage.h. Lives on the main thread.
class IIpcController : public common::Observable<IIpcControllerClient>, public common::Stoppable {
public:
    using ConnectedCallback = std::function<void(bool connected)>;

    virtual bool start() = 0;
    // A message for a process that is not there, or no longer, waits for the next one. What a process has not
    // read at its end goes with it. Only an empty text is refused.
    virtual bool send(const helper::ApplicationType& to, const std::string& json) = 0;
    // Sees to it that there is a link to processes of this kind, now and after it was lost.
    virtual void connectToService(const std::string& name, ConnectedCallback done) = 0;
    // Closes the link. It comes back when it is asked for again, or when the other process connects.
    virtual void disconnectApplication(const helper::ApplicationType& application, bool now) = 0;
    // Returns once the message is on its way; false when there is no link, and the message is then forgotten.
    virtual bool sendSync(const helper::ApplicationType& to, const std::string& json) = 0;
    // From now on the observers hear nothing of the other processes.
    virtual void disable() = 0;
};

} // namespace interprocess
