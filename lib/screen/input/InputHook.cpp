#include "screen/input/InputHook.h"

#include <atomic>

#include "common/Folders.h"
#include "screen/runtime/Log.h"
#include "screen/runtime/Results.h"
#include "system/ProgramStart.h"

namespace {

constexpr char fileName[] = "QDMInputHook32.dll";

std::mutex usersMutex;
int users = 0;

// Loads the module only from the program's folder: a module of another user would get the rights of this
// process.
HMODULE load() {
    const HMODULE module = common::util::loadModule(common::util::getModuleDirectory() / fileName);
    static std::atomic<bool> isTold = false;
    if (!module && !isTold.exchange(true)) {
        QDMLog(QDMLogLevel::Error, "TIHookHelper", "CQDMTerminalInputHookHelper",
               "CQDMTerminalInputHookHelper failed to load Hook DLL: %s. Error message: %s", fileName,
               QDMGetLastErrorText().c_str());
    }
    return module;
}

} // namespace

template <typename Function>
Function CQDMTerminalInputHookHelper::find(const char* name) const {
    return _module ? reinterpret_cast<Function>(GetProcAddress(_module, name)) : nullptr;
}

CQDMTerminalInputHookHelper::CQDMTerminalInputHookHelper(void* server)
    : _module(load()), _getLastLocalTick(find<std::uint64_t (*)()>("GetLastLocalTick")) {
    const std::lock_guard lock(usersMutex);
    ++users;
    if (const auto init = find<void (*)(void*)>("Init")) init(server);
}

CQDMTerminalInputHookHelper::~CQDMTerminalInputHookHelper() {
    const std::lock_guard lock(usersMutex);
    // All users of the module share one watch.
    const auto cleanUp = find<void (*)()>("Cleanup");
    if (--users == 0 && cleanUp) cleanUp();
    if (_module) FreeLibrary(_module);
}

std::uint64_t CQDMTerminalInputHookHelper::GetLastLocalTick() const {
    if (!_module) return 0;
    const std::lock_guard lock(_mutex);
    return _getLastLocalTick ? _getLastLocalTick() : ~std::uint64_t{0};
}

bool CQDMTerminalInputHookHelper::isInUse() const {
    constexpr std::uint64_t touchMs = 2000;
    const auto lastTouch = GetLastLocalTick();
    return GetTickCount64() - lastTouch <= touchMs;
}

void CQDMTerminalInputHookHelper::EnableLocalInput(bool isEnabled) const {
    const std::lock_guard lock(_mutex);
    for (const auto* const name : {"EnableLocalKeyboardInput", "EnableLocalMouseInput"}) {
        if (const auto enable = find<void (*)(BOOL)>(name)) enable(isEnabled);
    }
}
