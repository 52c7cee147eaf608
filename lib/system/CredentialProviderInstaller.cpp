#include "system/CredentialProviderInstaller.h"

#include <algorithm>

#include "common/AccessList.h"
#include "common/RegKey.h"
#include "system/AgentPrograms.h"
#include "system/Computer.h"
#include "system/FileVersion.h"
#include "system/ProgramStart.h"
#include "system/Services.h"
#include "text/Text.h"

namespace common {

namespace fs = std::filesystem;

namespace {

constexpr auto providerName = L"SolvaneCredProv";

constexpr auto providerKey =
    L"SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Authentication\\Credential Providers\\"
    L"{5de81d42-ce2b-4a7e-b1b7-1312fa11c82b}";
constexpr auto classKey = L"CLSID\\{5de81d42-ce2b-4a7e-b1b7-1312fa11c82b}";
constexpr auto serverKey = L"CLSID\\{5de81d42-ce2b-4a7e-b1b7-1312fa11c82b}\\InprocServer32";

// Shows this thread the system folder that the logon screen sees.
class RealSystemFolder {
public:
    RealSystemFolder() : _isChanged(Wow64DisableWow64FsRedirection(&_before)) {}
    ~RealSystemFolder() {
        if (_isChanged) Wow64RevertWow64FsRedirection(_before);
    }
    RealSystemFolder(const RealSystemFolder&) = delete;
    RealSystemFolder& operator=(const RealSystemFolder&) = delete;

private:
    void* _before = nullptr;
    const BOOL _isChanged;
};

class MutexLock {
public:
    MutexLock(HANDLE mutex, DWORD patience) : _mutex(mutex), _result(WaitForSingleObject(mutex, patience)) {}
    ~MutexLock() { ReleaseMutex(_mutex); }
    MutexLock(const MutexLock&) = delete;
    MutexLock& operator=(const MutexLock&) = delete;

    bool isTimedOut() const { return _result == WAIT_TIMEOUT; }

private:
    const HANDLE _mutex;
    const DWORD _result;
};

const char* providerFile() {
    return util::isWow64() ? "VeyradeskUnlock64.dll" : "VeyradeskUnlock32.dll";
}

fs::path installedProvider() {
    return util::getSystemDirectory() / providerFile();
}

bool writeValue(HKEY root, LPCWSTR path, LPCWSTR name, const std::wstring& text) {
    util::RegKey key;
    return RegCreateKeyExW(root, path, 0, nullptr, REG_OPTION_NON_VOLATILE,
                           KEY_READ | KEY_WRITE | KEY_WOW64_64KEY, nullptr, key.receive(),
                           nullptr) == ERROR_SUCCESS &&
           util::writeText(key.get(), name, text) == ERROR_SUCCESS;
}

bool registerProvider() {
    return writeValue(HKEY_LOCAL_MACHINE, providerKey, L"", providerName) &&
           writeValue(HKEY_CLASSES_ROOT, classKey, L"", providerName) &&
           writeValue(HKEY_CLASSES_ROOT, serverKey, L"", text::toWide(providerFile())) &&
           writeValue(HKEY_CLASSES_ROOT, serverKey, L"ThreadingModel", L"Apartment");
}

bool deleteKey(HKEY root, LPCWSTR path) {
    const auto status = RegDeleteKeyExW(root, path, KEY_WOW64_64KEY, 0);
    return status == ERROR_SUCCESS || status == ERROR_FILE_NOT_FOUND;
}

bool unregisterProvider() {
    return deleteKey(HKEY_LOCAL_MACHINE, providerKey) && deleteKey(HKEY_CLASSES_ROOT, serverKey) &&
           deleteKey(HKEY_CLASSES_ROOT, classKey);
}

// Another agent counts as long as it has a service, and is not to be removed itself.
bool isUsedByOthers() {
    const auto agents = util::agentsFolder();
    const auto services = serviceutils::getServices();
    return std::any_of(services.begin(), services.end(), [&](const auto& service) {
        const auto command = serviceutils::commandOf(service.name);
        const auto folder = util::programOf(command).parent_path();
        std::error_code error;
        return !util::isOwnCommand(command) && fs::equivalent(folder.parent_path(), agents, error) &&
               fs::exists(folder, error) && !fs::exists(util::removalMark(folder), error);
    });
}

} // namespace

HANDLE CredentialProviderInstaller::createMutex() {
    SECURITY_DESCRIPTOR descriptor{};
    if (!allow(descriptor.Dacl, WinLocalSystemSid, MUTEX_ALL_ACCESS)) return nullptr;
    SECURITY_ATTRIBUTES attributes{sizeof(attributes), &descriptor, FALSE};
    return CreateMutexW(&attributes, FALSE, L"Global\\OstrelSolvaneCredProvMutex");
}

void CredentialProviderInstaller::install() {
    if (!tryInstall()) uninstall();
}

// Returns false when the installation has to be taken back.
bool CredentialProviderInstaller::tryInstall() {
    const RealSystemFolder systemFolder;
    const MutexLock lock(_mutex.get(), 1000);
    if (lock.isTimedOut()) {
        _logger.warning("unable to lock credential provider mutex for install");
        return true;
    }
    if (!copyProvider()) return false;
    if (registerProvider()) return true;
    _logger.warning("unable to register credential provider");
    return false;
}

fs::path CredentialProviderInstaller::findProvider() {
    const auto path = _folder / providerFile();
    std::error_code unknown;
    if (fs::exists(path, unknown)) return path;
    _logger.warning("unable to find credential provider: '%s'", path.c_str());
    return {};
}

// An update may bring a newer DLL, and another company's agent may have brought it already. While the logon
// screen uses the older one, that one stays.
bool CredentialProviderInstaller::copyProvider() {
    const auto target = installedProvider();
    std::error_code unknown;
    const bool isThere = fs::exists(target, unknown);
    const auto versionOf = [](const fs::path& file) { return getFileVersion(text::toWide(file.string())); };
    if (isThere && !isOlderVersion(versionOf(target), versionOf(_folder / providerFile()))) return true;
    const auto source = findProvider();
    _logger.info("installing credential provider: '%s' => '%s'", source.c_str(), target.c_str());
    if (CopyFileW(text::toWide(source.string()).c_str(), text::toWide(target.string()).c_str(), FALSE))
        return true;
    _logger.warning("unable to install credential provider: %u", GetLastError());
    return isThere;
}

void CredentialProviderInstaller::uninstall() {
    const RealSystemFolder systemFolder;
    // Held to the end: another agent must not install what this one removes.
    const MutexLock lock(_mutex.get(), 5000);
    if (lock.isTimedOut()) {
        _logger.warning("unable to lock credential provider mutex for uninstall");
        return;
    }
    if (isUsedByOthers()) {
        _logger.info("Another agent uses the credential provider");
        return;
    }
    const bool isUnregistered = unregisterProvider();
    if (!isUnregistered) _logger.warning("unable to unregister credential provider");
    const bool isDeleted = deleteProvider();
    if (isUnregistered && isDeleted) _logger.info("CredentialProvider uninstalled successfully");
}

// Returns whether the file is gone.
bool CredentialProviderInstaller::deleteProvider() {
    const auto path = installedProvider();
    std::error_code failure;
    if (fs::remove(path, failure)) return true;
    if (failure) {
        _logger.warning("unable to delete credential provider: '%s'", failure.message().c_str());
        return false;
    }
    const auto missing = std::make_error_code(std::errc::no_such_file_or_directory);
    _logger.warning("unable to delete credential provider (%s): %s", path.c_str(), missing.message().c_str());
    return true;
}

} // namespace common
