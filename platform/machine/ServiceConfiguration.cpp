/*
 * Keeps the configuration of Windows services as rows of the table "service". CreateServiceW
 * checks the manager's handle, adds a row and returns a handle to it, and the other functions
 * reach their row through withService, naming the right they need. Changes that depend on whether
 * a service is deleted or stopped read the row again inside a transaction.
 */
#include <cwchar>

#include "platform/machine/ServiceHandles.h"
#include "platform/machine/TextWriter.h"
#include "platform/state/FoldCase.h"
#include "winreg.h"

// Creates, deletes and configures Windows services.
namespace {

using namespace platform;

// In characters, without the closing zero.
constexpr std::size_t longestName = 256;

// A missing name or command becomes an empty text, which create then refuses.
std::wstring orEmpty(LPCWSTR text) {
    return text ? text : L"";
}

// Joins texts that each end with a zero. The list has one more zero at its end.
std::wstring joinList(LPCWSTR list) {
    // Turns "Tcpip\0Afd\0\0" into "Tcpip Afd". A null list and an empty one both give an empty
    // text.
    std::wstring joined;
    for (; list && *list; list += std::wcslen(list) + 1)
        joined += (joined.empty() ? L"" : L" ") + orEmpty(list);
    return joined;
}

// A service may only depend on the network, which always runs here.
bool isKnown(const std::wstring& dependencies) {
    // Compares the whole joined text, so "tcpip" or a list of two names is refused.
    return dependencies.empty() || dependencies == L"Tcpip";
}

bool isName(const std::wstring& name) {
    return !name.empty() && name.size() <= longestName && name.find_first_of(L"/\\") == name.npos;
}

DWORD create(const std::wstring& name, const std::wstring& displayName, DWORD type, DWORD start,
             DWORD errorControl, const std::wstring& command, const std::wstring& dependencies,
             ServiceId& id) {
    if (!isName(name)) return ERROR_INVALID_NAME;
    // The start values run from 2 (automatic) over 3 (on demand) to 4 (disabled). The lower values
    // 0 and 1 are for drivers.
    if (type != SERVICE_WIN32_OWN_PROCESS || start < SERVICE_AUTO_START || start > SERVICE_DISABLED ||
        command.empty()) {
        return ERROR_INVALID_PARAMETER;
    }
    if (!isKnown(dependencies)) return ERROR_SERVICE_DEPENDENCY_DELETED;

    // Finding the name, removing an old row and inserting the new one belong together and take
    // effect with the commit.
    database::Transaction transaction;
    if (const auto existing = findService(name)) {
        if (!existing->isDeleted) return ERROR_SERVICE_EXISTS;
        // A deleted service that still runs keeps its name occupied. Once it has stopped, its row
        // makes room for the new service.
        if (!existing->isStopped()) return ERROR_SERVICE_MARKED_FOR_DELETE;
        database::run("DELETE FROM service WHERE id = ?", existing->id);
    }
    // The folded name is stored beside the name as given. Without a display name, the name itself
    // is shown.
    id = database::insert(
        "INSERT INTO service (name, folded, display_name, command, dependencies, start, error_control,"
        " exit_code) VALUES (?, ?, ?, ?, ?, ?, ?, ?)",
        name, foldCase(name), displayName.empty() ? name : displayName, command, dependencies, start,
        errorControl, ERROR_SERVICE_NEVER_STARTED);
    transaction.commit();
    return ERROR_SUCCESS;
}

} // namespace

SC_HANDLE CreateServiceW(SC_HANDLE manager, LPCWSTR name, LPCWSTR displayName, DWORD access, DWORD type,
                         DWORD start, DWORD errorControl, LPCWSTR binaryPath, LPCWSTR, DWORD*,
                         LPCWSTR dependencies, LPCWSTR account, LPCWSTR) {
    SC_HANDLE handle = nullptr;
    succeeded(database::errorCodeOf([&]() -> DWORD {
        if (const auto error = checkManager(manager, SC_MANAGER_CREATE_SERVICE)) return error;
        // Any account is refused, even if it names the system account, since QueryServiceConfigW
        // reports LocalSystem for every service.
        if (account) return ERROR_INVALID_SERVICE_ACCOUNT;
        ServiceId id = 0;
        const auto error = create(orEmpty(name), orEmpty(displayName), type, start, errorControl,
                                  orEmpty(binaryPath), joinList(dependencies), id);
        // The handle is made only after create has committed the row, so a failed creation returns
        // null.
        if (error == ERROR_SUCCESS) handle = openHandle(std::make_shared<OpenService>(id, access));
        return error;
    }));
    return handle;
}

BOOL DeleteService(SC_HANDLE handle) {
    return withService(handle, DELETE, [](const Service& known) -> DWORD {
        database::Transaction transaction;
        // The service passed in was read before this transaction began and may have changed since.
        const auto service = findService(known.id);
        // Deleting a service a second time fails as long as it runs. A deleted service that has
        // stopped loses its row here.
        if (!service || (service->isDeleted && !service->isStopped())) return ERROR_SERVICE_MARKED_FOR_DELETE;
        if (service->isStopped()) {
            database::run("DELETE FROM service WHERE id = ?", service->id);
        } else {
            // A service that still runs needs its row, so it is only marked and disabled. The row
            // goes with the next restart, or when a new service takes the name after this one has
            // stopped.
            database::run("UPDATE service SET deleted = 1, start = ? WHERE id = ?", SERVICE_DISABLED,
                          service->id);
        }
        transaction.commit();
        return ERROR_SUCCESS;
    });
}

BOOL ChangeServiceConfigW(SC_HANDLE handle, DWORD type, DWORD start, DWORD errorControl, LPCWSTR binaryPath,
                          LPCWSTR, DWORD*, LPCWSTR dependencies, LPCWSTR account, LPCWSTR,
                          LPCWSTR displayName) {
    // Numbers use this special value for "leave as it is", while texts use null.
    const auto isChange = [](DWORD value) { return value != SERVICE_NO_CHANGE; };
    // These checks need no service, so wrong arguments are reported before the handle is looked
    // at.
    if (isChange(type) && type != SERVICE_WIN32_OWN_PROCESS) return succeeded(ERROR_INVALID_PARAMETER);
    if (isChange(start) && (start < SERVICE_AUTO_START || start > SERVICE_DISABLED))
        return succeeded(ERROR_INVALID_PARAMETER);
    if (account) return succeeded(ERROR_INVALID_SERVICE_ACCOUNT);
    if (!isKnown(joinList(dependencies))) return succeeded(ERROR_SERVICE_DEPENDENCY_DELETED);
    return withService(handle, SERVICE_CHANGE_CONFIG, [&](const Service& known) -> DWORD {
        database::Transaction transaction;
        const auto service = findService(known.id);
        // A deleted service that has stopped comes back when the caller gives a new start type,
        // and the update clears its mark. Without a start type, or while the service still runs,
        // the change fails.
        const bool isRevived = service && service->isDeleted && service->isStopped() && isChange(start);
        if (!service || (service->isDeleted && !isRevived)) return ERROR_SERVICE_MARKED_FOR_DELETE;
        // Every column is written, the unchanged ones with the values just read. This is why the
        // reading and the update share a transaction.
        database::run(
            "UPDATE service SET start = ?, error_control = ?, command = ?, dependencies = ?, display_name = "
            "?,"
            " deleted = 0 WHERE id = ?",
            isChange(start) ? start : service->start,
            isChange(errorControl) ? errorControl : service->errorControl,
            binaryPath ? binaryPath : service->command,
            dependencies ? joinList(dependencies) : service->dependencies,
            displayName ? displayName : service->displayName, service->id);
        transaction.commit();
        return ERROR_SUCCESS;
    });
}

BOOL ChangeServiceConfig2W(SC_HANDLE handle, DWORD what, void* value) {
    return withService(handle, SERVICE_CHANGE_CONFIG, [&](const Service& service) -> DWORD {
        // The kind of information decides what the pointer refers to, so the caller must pass the
        // matching structure.
        if (what == SERVICE_CONFIG_DESCRIPTION) {
            const auto& description = *static_cast<const SERVICE_DESCRIPTIONW*>(value);
            // Null keeps the present description, while an empty text replaces it.
            if (!description.lpDescription) return ERROR_SUCCESS;
            database::run("UPDATE service SET description = ? WHERE id = ?",
                          std::wstring(description.lpDescription), service.id);
            return ERROR_SUCCESS;
        }
        if (what == SERVICE_CONFIG_FAILURE_ACTIONS_FLAG) {
            const auto& flag = *static_cast<const SERVICE_FAILURE_ACTIONS_FLAG*>(value);
            // The comparison makes 1 of any value other than zero.
            database::run("UPDATE service SET errors_are_failures = ? WHERE id = ?",
                          flag.fFailureActionsOnNonCrashFailures != FALSE, service.id);
            return ERROR_SUCCESS;
        }
        if (what != SERVICE_CONFIG_FAILURE_ACTIONS) return ERROR_INVALID_PARAMETER;
        const auto& recovery = *static_cast<const SERVICE_FAILURE_ACTIONSW*>(value);
        // Without a list of actions, the present one stays.
        if (!recovery.lpsaActions) return ERROR_SUCCESS;
        // The actions are stored as the raw bytes of the array, so their number follows from the
        // size of the blob, and a changed SC_ACTION would no longer fit stored rows. A list with a
        // count of 0 stores an empty blob, which removes the former actions.
        const auto actions = reinterpret_cast<const BYTE*>(recovery.lpsaActions);
        database::run("UPDATE service SET reset_period = ?, actions = ? WHERE id = ?", recovery.dwResetPeriod,
                      database::Blob(actions, actions + recovery.cActions * sizeof(SC_ACTION)), service.id);
        return ERROR_SUCCESS;
    });
}

BOOL SetServiceObjectSecurity(SC_HANDLE handle, DWORD what, SECURITY_DESCRIPTOR* descriptor) {
    // The value must match exactly, so a request that combines the access list with other parts is
    // refused.
    if (what != DACL_SECURITY_INFORMATION) return succeeded(ERROR_INVALID_PARAMETER);
    return withService(handle, WRITE_DAC, [&](const Service& service) {
        // The bytes of the list are copied into the row, so the caller's descriptor isn't needed
        // afterwards.
        const auto list = reinterpret_cast<const BYTE*>(&descriptor->Dacl);
        database::run("UPDATE service SET access = ? WHERE id = ?",
                      database::Blob(list, list + sizeof(descriptor->Dacl)), service.id);
        return ERROR_SUCCESS;
    });
}

BOOL QueryServiceConfigW(SC_HANDLE handle, QUERY_SERVICE_CONFIGW* config, DWORD size, DWORD* needed) {
    return withService(handle, SERVICE_QUERY_CONFIG, [&](const Service& service) -> DWORD {
        const std::wstring account = L"LocalSystem";
        // A list of texts ends with one more zero.
        const auto dependencies = service.dependencies + L'\0';
        // The result is one block: the structure, followed by its four texts. The caller learns
        // the full size in any case and can call again with enough memory.
        std::size_t total = sizeof(*config);
        for (const auto* text : {&service.command, &dependencies, &account, &service.displayName}) {
            total += TextWriter::sizeOf(*text);
        }
        *needed = static_cast<DWORD>(total);
        if (size < total) return ERROR_INSUFFICIENT_BUFFER;
        // The texts start right behind the structure, and its pointers lead into the caller's own
        // memory. The texts put here must be the ones counted above, or they would run past the
        // checked size.
        TextWriter texts(config + 1);
        *config = {service.status.dwServiceType,  service.start,           service.errorControl,
                   texts.put(service.command),    texts.put(dependencies), texts.put(account),
                   texts.put(service.displayName)};
        return ERROR_SUCCESS;
    });
}
