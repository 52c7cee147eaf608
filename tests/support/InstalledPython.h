#pragma once

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <filesystem>
#include <string>

#include "common/Folders.h"
#include "support/HelperPackage.h"
#include "system/ApplicationType.h"

// The Python interpreter as a program of the client's: a copy in the place of the real one, beside our own
// executable, with the signature that the client asks for. Tests that run at the same time share that place,
// one after the other.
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
