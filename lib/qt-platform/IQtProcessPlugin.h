#pragma once

#include <string>
#include <vector>

#include "qt-platform/IProcess.h"
#include "qt-platform/QtOwned.h"

class IQtProcessPlugin {
public:
    virtual ~IQtProcessPlugin() = default;

    // A path without a folder names a program beside this one. Without a working folder, the program gets the
    // one of this process.
    virtual QtOwned<IProcess> createProcess(IProcess::ProcessType type, const std::wstring& path,
                                            const std::wstring& folder,
                                            const std::vector<std::wstring>& arguments) = 0;
};
