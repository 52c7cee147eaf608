#include "screen/runtime/SharedMemory.h"

#include "screen/runtime/Results.h"
#include "text/Text.h"
#include "winbase.h"

bool CQDMIPCSharedMemory::Create(const std::string& name, std::size_t size) {
    Close();
    _mapping = CreateFileMappingW(INVALID_HANDLE_VALUE, nullptr, PAGE_READWRITE, 0, static_cast<DWORD>(size),
                                  text::toWide("Local\\" + name).c_str());
    // Memory with this name that already exists may belong to another program.
    const bool isOurs = _mapping && GetLastError() != ERROR_ALREADY_EXISTS;
    if (isOurs) _view = MapViewOfFile(_mapping, FILE_MAP_ALL_ACCESS, 0, 0, size);
    if (_view) return true;
    Log(QDMLogLevel::Error, "Cannot create shared memory segment. Error: %s", QDMGetLastErrorText().c_str());
    Close();
    return false;
}

void CQDMIPCSharedMemory::Close() {
    if (_view) UnmapViewOfFile(_view);
    if (_mapping) CloseHandle(_mapping);
    _view = nullptr;
    _mapping = nullptr;
}
