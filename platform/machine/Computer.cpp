/*
 * Answers programs that ask about the computer's name, system version, edition and processors. The
 * name, the version and the edition come from the simulated machine's stored state, but the
 * processors are those of the Linux host. The stored values are read inside errorCodeOf, and
 * succeeded turns the resulting error code into the BOOL that the program sees.
 */
#include <fstream>
#include <map>
#include <string>
#include <thread>

#include "platform/state/Database.h"
#include "platform/state/Settings.h"
#include "platform/system/Errors.h"
#include "sysinfoapi.h"
#include "text/Text.h"
#include "winbase.h"

BOOL GetComputerNameA(LPSTR name, DWORD* size) {
    return platform::succeeded(platform::database::errorCodeOf([&]() -> DWORD {
        const auto text = text::toUtf8(platform::computerName());
        // The closing zero needs a place, too: a name of 8 bytes does not fit a size of 8, and
        // *size becomes 9. On success *size is 8, without the zero.
        if (text.size() >= *size) {
            *size = static_cast<DWORD>(text.size() + 1);
            return ERROR_BUFFER_OVERFLOW;
        }
        name[text.copy(name, text.size())] = '\0';
        *size = static_cast<DWORD>(text.size());
        return ERROR_SUCCESS;
    }));
}

BOOL GetVersionExW(OSVERSIONINFOW* record) {
    using namespace platform;
    return succeeded(database::errorCodeOf([&]() -> DWORD {
        const auto version = systemVersion();
        // The caller shows by the size which record it passed. Only with the larger size may the
        // cast below reach the extended fields.
        const bool isExtended = record->dwOSVersionInfoSize == sizeof(OSVERSIONINFOEXW);
        // The service pack is compared as text, so an empty text and "Service Pack 5" both count
        // as older than "Service Pack 6".
        const bool isOld =
            version.major < 4 || (version.major == 4 && version.servicePack < L"Service Pack 6");
        if (isExtended && isOld) return ERROR_INSUFFICIENT_BUFFER;
        record->dwMajorVersion = version.major;
        record->dwMinorVersion = version.minor;
        record->dwBuildNumber = version.build;
        // Windows 95 and its successors have the version 4, too, but a smaller build or another minor number
        // than NT 4.0.
        const bool isNt = version.major != 4 || (version.minor == 0 && version.build >= 1381);
        // For example, 4.0 with build 1381 is NT, while 4.0 with build 950 and 4.10 are not.
        record->dwPlatformId = isNt ? VER_PLATFORM_WIN32_NT : VER_PLATFORM_WIN32_WINDOWS;
        // Copying adds no zero, so one place stays free for it and a longer text is cut.
        const auto length =
            version.servicePack.copy(record->szCSDVersion, std::size(record->szCSDVersion) - 1);
        record->szCSDVersion[length] = L'\0';
        if (isExtended) {
            auto* const extended = static_cast<OSVERSIONINFOEXW*>(record);
            extended->wSuiteMask = static_cast<WORD>(settingNumber("suites"));
            extended->wProductType = static_cast<BYTE>(settingNumber("system-type"));
        }
        return ERROR_SUCCESS;
    }));
}

BOOL GetProductInfo(DWORD, DWORD, DWORD, DWORD, DWORD* product) {
    return platform::succeeded(platform::database::errorCodeOf([&] {
        *product = platform::settingNumber("edition");
        return ERROR_SUCCESS;
    }));
}

BOOL GetLogicalProcessorInformation(SYSTEM_LOGICAL_PROCESSOR_INFORMATION* records, DWORD* size) {
    // Each processor lists all processors of its core.
    std::map<std::string, ULONG_PTR> cores;
    const auto count = std::thread::hardware_concurrency();
    for (unsigned processor = 0; processor < count; ++processor) {
        const auto folder = "/sys/devices/system/cpu/cpu" + std::to_string(processor) + "/topology/";
        // This text stays when the host's file can't be read, which makes the processor a core of
        // its own.
        std::string siblings = "alone " + std::to_string(processor);
        std::ifstream(folder + "thread_siblings_list") >> siblings;
        // Processors 0 and 4 of one core read the same text, such as "0,4", and so share one entry
        // with the mask 0x11.
        cores[siblings] |= ULONG_PTR{1} << processor % 64;
    }
    const auto needed = static_cast<DWORD>(cores.size() * sizeof(*records));
    // A call without records serves to learn the size.
    if (!records || *size < needed) {
        *size = needed;
        return platform::succeeded(ERROR_INSUFFICIENT_BUFFER);
    }
    *size = needed;
    for (const auto& core : cores) *records++ = {core.second, RelationProcessorCore};
    return TRUE;
}

void GetNativeSystemInfo(SYSTEM_INFO* information) {
    // These two fields are the only ones written.
    information->wProcessorArchitecture = PROCESSOR_ARCHITECTURE_INTEL;
    information->dwNumberOfProcessors = std::thread::hardware_concurrency();
}
