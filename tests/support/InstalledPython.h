#pragma once

#include <filesystem>
#include <string>

#include "common/Folders.h"
#include "support/HelperPackage.h"
#include "system/ApplicationType.h"

// The Python interpreter as a program of the client's: a copy in the place of the real one, beside our own
// executable, with the signature that the client asks for.
class InstalledPython {
public:
    explicit InstalledPython(helper::ApplicationType kind)
        : path(common::util::getModuleDirectory() / helper::GetExecutableName(kind)) {
        std::filesystem::remove(path);
        std::filesystem::copy_file(std::filesystem::canonical("/usr/bin/python3"), path);
        sign(path);
    }
    ~InstalledPython() { std::filesystem::remove(path); }

    std::string command() const { return "PYTHONHOME=/usr " + path.string(); }

    const std::filesystem::path path;
};
