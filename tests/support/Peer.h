#pragma once

#include <memory>
#include <string>

#include "common/logging/Logger.h"
#include "interprocess/IpcLocalSocketController.h"
#include "support/TestPlatform.h"

// Connects a process of a test with the client's processes.
struct Peer : RunningPlatform {
    explicit Peer(const std::string& name, const std::string& installation = {})
        : links(name, installation, scheduler(), &**this, std::make_unique<common::Logger>("Links")) {}

    // Receives messages until the main loop ends.
    void run(interprocess::IIpcControllerClient& ears) {
        links.addObserver(&ears);
        links.start();
        scheduler().run();
        links.removeObserver(&ears);
        links.stop();
    }

    interprocess::IpcLocalSocketController links;
};
