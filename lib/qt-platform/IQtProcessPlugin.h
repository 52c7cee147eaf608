#pragma once

#include <string>
#include <vector>

#include "qt-platform/IProcess.h"
#include "qt-platform/QtOwned.h"

class IQtProcessPlugin {
public:
    virtual ~IQtProcessPlugin() = default;

    // A path without a folder stands for a program beside this one; so does an empty working folder for this
    // one's.
    virtual QtOwned<IProcess> createProcess(IProcess::ProcessType type, const std::wstring& path,
                                            const std::wstring& folder,
                                            const std::vector<std::wstring>& arguments) = 0;
};
