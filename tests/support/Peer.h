#pragma once

#include <memory>
#include <string>

#include "common/logging/Logger.h"
#include "interprocess/IpcLocalSocketController.h"
#include "support/TestPlatform.h"

// A process of a test among those of the client. Without parameters, an installation has no id.
struct Peer : RunningPlatform {
    explicit Peer(const std::string& name, const std::string& installation = {})
        : links(name, installation, scheduler(), &**this, std::make_unique<common::Logger>("Links")) {}

    // Speaks with the others for as long as the main thread runs.
    void run(interprocess::IIpcControllerClient& ears) {
        links.addObserver(&ears);
        links.start();
        scheduler().run();
        links.removeObserver(&ears);
        links.stop();
    }

    interprocess::IpcLocalSocketController links;
};
