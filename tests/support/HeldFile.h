#pragma once

#include <fcntl.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <memory>

#include <catch2/catch.hpp>

#include "support/ForkedProcess.h"

// Programs that open the file then wait until the returned process ends, or for 45 seconds.
inline std::shared_ptr<ForkedProcess> holdUp(const std::filesystem::path& path) {
    auto holder = std::make_shared<ForkedProcess>([&](const auto& tell) {
        std::signal(SIGIO, SIG_IGN);
        const int file = open(path.c_str(), O_RDWR | O_CREAT, 0600);
        tell(fcntl(file, F_SETLEASE, F_WRLCK) == 0 ? "held" : "not held");
        return pause();
    });
    REQUIRE(holder->hear() == "held");
    return holder;
}
