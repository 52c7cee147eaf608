#pragma once

#include <string>

#include "screen/runtime/Log.h"

// Memory that two processes of one account share by a name. It goes with the process that has made it.
class CQDMIPCSharedMemory : private TQDMLogFacilityW<CQDMIPCSharedMemory> {
public:
    CQDMIPCSharedMemory() : TQDMLogFacilityW("CQDMIPCSharedMemory") {}
    ~CQDMIPCSharedMemory() { Close(); }
    CQDMIPCSharedMemory(const CQDMIPCSharedMemory&) = delete;
    CQDMIPCSharedMemory& operator=(const CQDMIPCSharedMemory&) = delete;

    // Makes it, filled with zeros. False also when somebody has that name already.
    bool Create(const std::string& name, std::size_t size);
    void Close();

    // Null while it is closed.
    void* GetView() const { return _view; }

private:
    HANDLE _mapping = nullptr;
    void* _view = nullptr;
};
