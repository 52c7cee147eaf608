#include "screen/providers/CopiedModule.h"

#include <utility>

#include "common/Folders.h"
#include "screen/providers/DllDuplicator.h"
#include "system/ProgramStart.h"

bool CQDMCopiedModule::Load(const char* fileName) {
    Unload();
    const auto original = common::util::getModuleDirectory() / fileName;
    _path = CQDMDllDuplicator().Duplicate(original);
    if (!_path.empty()) _module = common::util::loadModule(_path);
    // When the module is missing, there is no copy to remove.
    if (!_module && _path != original) removeCopy();
    return _module != nullptr;
}

bool CQDMCopiedModule::Unload() {
    if (!_module) return true;
    const bool isFreed = FreeLibrary(std::exchange(_module, nullptr));
    removeCopy();
    return isFreed;
}

void CQDMCopiedModule::removeCopy() const {
    std::error_code ignored;
    std::filesystem::remove(_path, ignored);
}
