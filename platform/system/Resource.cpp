/*
 * Serves resources from symbols that are linked into the program. The handle from FindResourceW is
 * the address of a Resource, which the other functions cast back to read its data and size.
 */
#include "platform/system/Resource.h"

#include <dlfcn.h>

#include <string>

#include "libloaderapi.h"
#include "winbase.h"

HRSRC FindResourceW(HMODULE module, LPCWSTR name, LPCWSTR type) {
    const auto number = [](LPCWSTR identifier) {
        return std::to_string(reinterpret_cast<ULONG_PTR>(identifier));
    };
    // Type and name are numbers passed as pointers: type 10 and name 101 give resource_10_101.
    const auto symbol = "resource_" + number(type) + "_" + number(name);
    const auto resource = module ? nullptr : dlsym(RTLD_DEFAULT, symbol.c_str());
    if (!resource) SetLastError(ERROR_RESOURCE_NAME_NOT_FOUND);
    return resource;
}

HGLOBAL LoadResource(HMODULE, HRSRC resource) {
    return resource;
}

const void* LockResource(HGLOBAL loaded) {
    return loaded ? static_cast<const platform::Resource*>(loaded)->data : nullptr;
}

DWORD SizeofResource(HMODULE, HRSRC resource) {
    return resource ? static_cast<const platform::Resource*>(resource)->size : 0;
}
