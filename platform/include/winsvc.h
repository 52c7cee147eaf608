#pragma once

// The service control manager.
// Simulated: services are entries of the machine. Their programs run as real processes. The service manager
// starts them, watches them, and starts them again as the recovery options say.
//
// All users can query a service and send it its own controls, unless its access list says otherwise. Changing
// a service needs the rights of an administrator.

#include "securitybaseapi.h"

using SC_HANDLE = HANDLE;
using SERVICE_STATUS_HANDLE = HANDLE;

constexpr DWORD SC_MANAGER_CONNECT = 0x0001;
constexpr DWORD SC_MANAGER_CREATE_SERVICE = 0x0002;
constexpr DWORD SC_MANAGER_ENUMERATE_SERVICE = 0x0004;
constexpr DWORD SC_MANAGER_ALL_ACCESS = 0x000F003F;

constexpr DWORD SERVICE_QUERY_CONFIG = 0x0001;
constexpr DWORD SERVICE_CHANGE_CONFIG = 0x0002;
constexpr DWORD SERVICE_QUERY_STATUS = 0x0004;
constexpr DWORD SERVICE_START = 0x0010;
constexpr DWORD SERVICE_STOP = 0x0020;
constexpr DWORD SERVICE_PAUSE_CONTINUE = 0x0040;
constexpr DWORD SERVICE_INTERROGATE = 0x0080;
constexpr DWORD SERVICE_USER_DEFINED_CONTROL = 0x0100;
constexpr DWORD SERVICE_ALL_ACCESS = 0x000F01FF;

constexpr DWORD SERVICE_NO_CHANGE = 0xFFFFFFFF;
constexpr DWORD SERVICE_KERNEL_DRIVER = 0x01;
constexpr DWORD SERVICE_FILE_SYSTEM_DRIVER = 0x02;
constexpr DWORD SERVICE_WIN32_OWN_PROCESS = 0x10;
constexpr DWORD SERVICE_WIN32_SHARE_PROCESS = 0x20;
constexpr DWORD SERVICE_WIN32 = 0x30;
constexpr DWORD SERVICE_BOOT_START = 0;
constexpr DWORD SERVICE_SYSTEM_START = 1;
constexpr DWORD SERVICE_AUTO_START = 2;
constexpr DWORD SERVICE_DEMAND_START = 3;
constexpr DWORD SERVICE_DISABLED = 4;
constexpr DWORD SERVICE_ERROR_NORMAL = 1;

constexpr DWORD SERVICE_STOPPED = 1;
constexpr DWORD SERVICE_START_PENDING = 2;
constexpr DWORD SERVICE_STOP_PENDING = 3;
constexpr DWORD SERVICE_RUNNING = 4;
constexpr DWORD SERVICE_CONTINUE_PENDING = 5;
constexpr DWORD SERVICE_PAUSE_PENDING = 6;
constexpr DWORD SERVICE_PAUSED = 7;

constexpr DWORD SERVICE_CONTROL_STOP = 1;
constexpr DWORD SERVICE_CONTROL_PAUSE = 2;
constexpr DWORD SERVICE_CONTROL_CONTINUE = 3;
constexpr DWORD SERVICE_CONTROL_INTERROGATE = 4;
constexpr DWORD SERVICE_CONTROL_SHUTDOWN = 5;
constexpr DWORD SERVICE_CONTROL_PARAMCHANGE = 6;
constexpr DWORD SERVICE_CONTROL_SESSIONCHANGE = 14;
constexpr DWORD SERVICE_CONTROL_PRESHUTDOWN = 15;
// The meaning of the controls from 128 to 255 depends on the service.
constexpr DWORD SERVICE_CONTROL_USER = 128;

constexpr DWORD SERVICE_ACCEPT_STOP = 0x001;
constexpr DWORD SERVICE_ACCEPT_PAUSE_CONTINUE = 0x002;
constexpr DWORD SERVICE_ACCEPT_SHUTDOWN = 0x004;
constexpr DWORD SERVICE_ACCEPT_PARAMCHANGE = 0x008;
constexpr DWORD SERVICE_ACCEPT_SESSIONCHANGE = 0x080;
constexpr DWORD SERVICE_ACCEPT_PRESHUTDOWN = 0x100;

struct SERVICE_STATUS {
    DWORD dwServiceType;
    DWORD dwCurrentState;
    DWORD dwControlsAccepted;
    DWORD dwWin32ExitCode;
    DWORD dwServiceSpecificExitCode;
    DWORD dwCheckPoint;
    DWORD dwWaitHint;
};

// Administration. An entry that is deleted while its service runs stays until the next restart, but is
// disabled. After the service has stopped, creating or configuring it again restores it. The entry of a
// stopped service is deleted at once.

SC_HANDLE OpenSCManagerW(LPCWSTR machine, LPCWSTR database, DWORD access);
// All services run as the system account. `account` must be null.
SC_HANDLE CreateServiceW(SC_HANDLE manager, LPCWSTR name, LPCWSTR displayName, DWORD access, DWORD type,
                         DWORD start, DWORD errorControl, LPCWSTR binaryPath, LPCWSTR loadOrderGroup,
                         DWORD* tag, LPCWSTR dependencies, LPCWSTR account, LPCWSTR password);
SC_HANDLE OpenServiceW(SC_HANDLE manager, LPCWSTR name, DWORD access);
BOOL CloseServiceHandle(SC_HANDLE handle);
BOOL DeleteService(SC_HANDLE service);

// Null and SERVICE_NO_CHANGE keep the present value.
BOOL ChangeServiceConfigW(SC_HANDLE service, DWORD type, DWORD start, DWORD errorControl, LPCWSTR binaryPath,
                          LPCWSTR loadOrderGroup, DWORD* tag, LPCWSTR dependencies, LPCWSTR account,
                          LPCWSTR password, LPCWSTR displayName);

// The data for ChangeServiceConfig2W: a SERVICE_DESCRIPTIONW, a SERVICE_FAILURE_ACTIONSW or a
// SERVICE_FAILURE_ACTIONS_FLAG.
constexpr DWORD SERVICE_CONFIG_DESCRIPTION = 1;
constexpr DWORD SERVICE_CONFIG_FAILURE_ACTIONS = 2;
constexpr DWORD SERVICE_CONFIG_FAILURE_ACTIONS_FLAG = 4;

struct SERVICE_DESCRIPTIONW {
    LPWSTR lpDescription;
};

enum SC_ACTION_TYPE { SC_ACTION_NONE = 0, SC_ACTION_RESTART = 1 };
struct SC_ACTION {
    SC_ACTION_TYPE Type;
    DWORD Delay; // milliseconds
};
// The first action is for the first failure, and so on. The last one is for all later failures. A service has
// failed when its process ends without reporting SERVICE_STOPPED.
struct SERVICE_FAILURE_ACTIONSW {
    DWORD dwResetPeriod; // seconds without a failure until the count starts again
    LPWSTR lpRebootMsg;
    LPWSTR lpCommand;
    DWORD cActions;
    SC_ACTION* lpsaActions;
};
// If this is set, a service has also failed when it reports SERVICE_STOPPED with an error.
struct SERVICE_FAILURE_ACTIONS_FLAG {
    BOOL fFailureActionsOnNonCrashFailures;
};

BOOL ChangeServiceConfig2W(SC_HANDLE service, DWORD what, void* value);

struct QUERY_SERVICE_CONFIGW {
    DWORD dwServiceType;
    DWORD dwStartType;
    DWORD dwErrorControl;
    LPWSTR lpBinaryPathName;
    LPWSTR lpDependencies;
    LPWSTR lpServiceStartName;
    LPWSTR lpDisplayName;
};

// When the buffer is too small, fails with ERROR_INSUFFICIENT_BUFFER and returns the needed size.
BOOL QueryServiceConfigW(SC_HANDLE service, QUERY_SERVICE_CONFIGW* config, DWORD size, DWORD* needed);

// Sets the access list of the service. It applies to handles that are opened later.
BOOL SetServiceObjectSecurity(SC_HANDLE service, DWORD what, SECURITY_DESCRIPTOR* descriptor);

constexpr DWORD SERVICE_ACTIVE = 1;
constexpr DWORD SERVICE_INACTIVE = 2;
constexpr DWORD SERVICE_STATE_ALL = 3;

struct SERVICE_STATUS_PROCESS {
    DWORD dwServiceType;
    DWORD dwCurrentState;
    DWORD dwControlsAccepted;
    DWORD dwWin32ExitCode;
    DWORD dwServiceSpecificExitCode;
    DWORD dwCheckPoint;
    DWORD dwWaitHint;
    DWORD dwProcessId; // 0 while it is stopped
    DWORD dwServiceFlags;
};
struct ENUM_SERVICE_STATUS_PROCESSW {
    LPWSTR lpServiceName;
    LPWSTR lpDisplayName;
    SERVICE_STATUS_PROCESS ServiceStatusProcess;
};

enum SC_ENUM_TYPE { SC_ENUM_PROCESS_INFO = 0 };

// When the buffer is too small for the rest of the list, it fails with ERROR_MORE_DATA. `needed` then has the
// size for the rest, and `resume` the place where the next call continues. Set `resume` to 0 for the first
// call.
BOOL EnumServicesStatusExW(SC_HANDLE manager, SC_ENUM_TYPE level, DWORD type, DWORD state, BYTE* services,
                           DWORD size, DWORD* needed, DWORD* count, DWORD* resume, LPCWSTR group);

// Returns when the process of the service has called its dispatcher. The main function of the service gets
// the arguments.
BOOL StartServiceW(SC_HANDLE service, DWORD count, LPCWSTR* arguments);
// Returns when the handler of the service has returned.
BOOL ControlService(SC_HANDLE service, DWORD control, SERVICE_STATUS* status);
BOOL QueryServiceStatus(SC_HANDLE service, SERVICE_STATUS* status);

// Functions for the process of a service.

using LPSERVICE_MAIN_FUNCTIONW = void (*)(DWORD count, LPWSTR* arguments);
struct SERVICE_TABLE_ENTRYW {
    LPWSTR lpServiceName;
    LPSERVICE_MAIN_FUNCTIONW lpServiceProc;
};

// Runs the first service of the table on a thread of its own, and passes controls to its handler on the
// calling thread. Returns when the service has reported SERVICE_STOPPED. Fails with
// ERROR_FAILED_SERVICE_CONTROLLER_CONNECT in a process that was not started as a service.
BOOL StartServiceCtrlDispatcherW(const SERVICE_TABLE_ENTRYW* table);

using LPHANDLER_FUNCTION_EX = DWORD (*)(DWORD control, DWORD eventType, void* eventData, void* context);
SERVICE_STATUS_HANDLE RegisterServiceCtrlHandlerExW(LPCWSTR name, LPHANDLER_FUNCTION_EX handler,
                                                    void* context);
BOOL SetServiceStatus(SERVICE_STATUS_HANDLE service, const SERVICE_STATUS* status);
