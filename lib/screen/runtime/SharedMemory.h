#pragma once

#include <string>

#include "screen/runtime/Log.h"

// Shared memory with a name, which two processes of one account use. It disappears with the process that has
// made it.
class CQDMIPCSharedMemory : private TQDMLogFacilityW<CQDMIPCSharedMemory> {
public:
    CQDMIPCSharedMemory() : TQDMLogFacilityW("CQDMIPCSharedMemory") {}
    ~CQDMIPCSharedMemory() { Close(); }
    CQDMIPCSharedMemory(const CQDMIPCSharedMemory&) = delete;
    CQDMIPCSharedMemory& operator=(const CQDMIPCSharedMemory&) = delete;

    // Makes the memory, filled with zeros. Returns false when the name is already in use.
    bool Create(const std::string& name, std::size_t size);
    void Close();

    // Null while the memory is closed.
    void* GetView() const { return _view; }

private:
    HANDLE _mapping = nullptr;
    void* _view = nullptr;
};
