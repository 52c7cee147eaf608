#pragma once

#include <memory>
#include <string>

#include "qt-platform/IQtPlatform.h"

// Qt for a process with windows, which has one such object. The windows live on the main thread, which has to
// run Qt's event loop. The links to other processes live on the Qt thread.
class QtUiPlatform final : public IQtPlatform {
public:
    // The language is one such as "de" or "pt-BR"; English when it is empty.
    QtUiPlatform(const std::string& applicationPath, const std::string& language);
    ~QtUiPlatform() override;

    // IQtSocketPlugin
    QtOwned<ILocalSocket> createLocalSocket(helper::PeerCheck check) override;
    QtOwned<ILocalSocketServer> createLocalSocketServer(const std::string& name,
                                                        helper::PeerCheck check) override;

private:
    struct Private;

    const std::unique_ptr<Private> _p;
};
