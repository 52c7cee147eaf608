#pragma once

#include "application/IApplication.h"
#include "interprocess/IIpcController.h"
#include "interprocess/IpcMessageHandlers.h"

namespace common {

// The base of every application object.
class Application : public IApplication {
public:
    Application(Arguments arguments, IParams& params);

    void onLocalSocketMessage(const std::string& message) override;
    bool needsUninstall() const override { return _needsUninstall; }
    bool needsCleanup() const override { return _needsCleanup; }

protected:
    // The process checker takes a main process that does not answer for one that hangs.
    static void answerQuestionsForVersion(interprocess::IpcMessageHandlers& messages,
                                          interprocess::IIpcController& links);

    const Arguments _arguments;
    IParams& _params;
    // Set while the application runs, read after its main loop has ended.
    bool _needsUninstall = false;
    bool _needsCleanup = false;
};

} // namespace common
