#pragma once

#include <list>
#include <memory>
#include <string>
#include <tuple>

#include "common/events/Observable.h"
#include "common/events/Stoppable.h"
#include "common/params/IParams.h"
#include "common/tasks/ITaskScheduler.h"
#include "interprocess/IIpcController.h"
#include "system/ApplicationType.h"

namespace interprocess {

class IProcessManagerClient {
public:
    virtual ~IProcessManagerClient() = default;

    virtual void onApplicationRunning(const helper::ApplicationType& type, const std::string& name) = 0;
    virtual void onApplicationStopped(const helper::ApplicationType& type) = 0;
};

// Keeps programs of the client running for a main process, each in the Windows session where it belongs.
// Stopping it ends them.
class IProcessManager : public common::Observable<IProcessManagerClient>, public common::Stoppable {
public:
    enum class RunAs { Child = 1, UserSession = 2 };
    // Whose rights a program has in a user's session.
    enum class UserType { User = 1, System = 2 };
    using Applications = std::list<std::tuple<helper::ApplicationType, RunAs, UserType>>;

    // All three must outlive the manager.
    static std::unique_ptr<IProcessManager> create(IIpcController& ipcController, common::IParams& params,
                                                   common::ITaskScheduler& scheduler);

    // Both are false when one of the programs is kept already. The programs before it in the list are kept
    // all the same.
    virtual bool start(const Applications& applications) = 0;
    virtual bool addApplication(const Applications& applications) = 0;
};

} // namespace interprocess
