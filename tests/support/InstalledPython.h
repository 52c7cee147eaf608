#pragma once

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <filesystem>
#include <string>

#include "common/Folders.h"
#include "support/HelperPackage.h"
#include "system/ApplicationType.h"

// Makes the Python interpreter look like a program of the client: a signed copy with the name and the place
// of the real program. Tests that run at the same time take turns, since they share this place.
class InstalledPython {
public:
    explicit InstalledPython(helper::ApplicationType kind)
        : path(common::util::getModuleDirectory() / helper::GetExecutableName(kind)),
          _turn(open((path.string() + ".turn").c_str(), O_CREAT | O_RDWR | O_CLOEXEC, 0600)) {
        flock(_turn, LOCK_EX);
        std::filesystem::remove(path);
        std::filesystem::copy_file(std::filesystem::canonical("/usr/bin/python3"), path);
        sign(path);
    }
    ~InstalledPython() {
        std::filesystem::remove(path);
        close(_turn);
    }
    InstalledPython(const InstalledPython&) = delete;
    InstalledPython& operator=(const InstalledPython&) = delete;

    std::string command() const { return "PYTHONHOME=/usr " + path.string(); }

    const std::filesystem::path path;

private:
    const int _turn;
};
