#pragma once

// The service control manager.
// Simulated: services are entries of the machine; their programs run as real processes, which the manager
// starts, watches and starts again as the recovery options say.
//
// Everybody may look, and send a service the controls that are its own, as long as its security descriptor
// says nothing else; whatever changes a service takes an administrator's rights.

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
// From here to 255 a control means what the service says.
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

// Administration. An entry that is deleted while its service runs stays until the next restart, disabled;
// creating or configuring it anew after the service has stopped makes it a service again. One that is deleted
// while it is stopped goes at once.

SC_HANDLE OpenSCManagerW(LPCWSTR machine, LPCWSTR database, DWORD access);
// Services run as the system account, the only one there is for them; `account` must be null.
SC_HANDLE CreateServiceW(SC_HANDLE manager, LPCWSTR name, LPCWSTR displayName, DWORD access, DWORD type,
                         DWORD start, DWORD errorControl, LPCWSTR binaryPath, LPCWSTR loadOrderGroup,
                         DWORD* tag, LPCWSTR dependencies, LPCWSTR account, LPCWSTR password);
SC_HANDLE OpenServiceW(SC_HANDLE manager, LPCWSTR name, DWORD access);
BOOL CloseServiceHandle(SC_HANDLE handle);
BOOL DeleteService(SC_HANDLE service);

// Null and SERVICE_NO_CHANGE leave things as they are.
BOOL ChangeServiceConfigW(SC_HANDLE service, DWORD type, DWORD start, DWORD errorControl, LPCWSTR binaryPath,
                          LPCWSTR loadOrderGroup, DWORD* tag, LPCWSTR dependencies, LPCWSTR account,
                          LPCWSTR password, LPCWSTR displayName);

// What ChangeServiceConfig2W can set: a SERVICE_DESCRIPTIONW, a SERVICE_FAILURE_ACTIONSW, a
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
// The first failure is answered by the first action and so on; the last one answers all further ones. A
// service has failed when its process ends without reporting SERVICE_STOPPED.
struct SERVICE_FAILURE_ACTIONSW {
    DWORD dwResetPeriod; // seconds without a failure until the count starts again
    LPWSTR lpRebootMsg;
    LPWSTR lpCommand;
    DWORD cActions;
    SC_ACTION* lpsaActions;
};
// When it is set, a service has also failed that reports SERVICE_STOPPED with an error.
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

// Fails with ERROR_INSUFFICIENT_BUFFER and tells the size that is needed.
BOOL QueryServiceConfigW(SC_HANDLE service, QUERY_SERVICE_CONFIGW* config, DWORD size, DWORD* needed);

// Its list of who may do what, which counts for handles that are opened from then on.
BOOL SetServiceObjectSecurity(SC_HANDLE service, DWORD what, SECURITY_DESCRIPTOR* descriptor);

constexpr DWORD SERVICE_ACTIVE = 1;
constexpr DWORD SERVICE_INACTIVE = 2;
constexpr DWORD SERVICE_STATE_ALL = 3;

struct ENUM_SERVICE_STATUSW {
    LPWSTR lpServiceName;
    LPWSTR lpDisplayName;
    SERVICE_STATUS ServiceStatus;
};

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

// Both fail with ERROR_MORE_DATA while the buffer does not hold the rest: `needed` tells how much that takes,
// `resume` where the next call goes on; it must start at 0.
BOOL EnumServicesStatusW(SC_HANDLE manager, DWORD type, DWORD state, ENUM_SERVICE_STATUSW* services,
                         DWORD size, DWORD* needed, DWORD* count, DWORD* resume);
BOOL EnumServicesStatusExW(SC_HANDLE manager, SC_ENUM_TYPE level, DWORD type, DWORD state, BYTE* services,
                           DWORD size, DWORD* needed, DWORD* count, DWORD* resume, LPCWSTR group);

// Returns when the service's process has reached its dispatcher. The arguments are for the service's main
// function.
BOOL StartServiceW(SC_HANDLE service, DWORD count, LPCWSTR* arguments);
// Returns when the service's handler has.
BOOL ControlService(SC_HANDLE service, DWORD control, SERVICE_STATUS* status);
BOOL QueryServiceStatus(SC_HANDLE service, SERVICE_STATUS* status);

// The service's own side.

using LPSERVICE_MAIN_FUNCTIONW = void (*)(DWORD count, LPWSTR* arguments);
struct SERVICE_TABLE_ENTRYW {
    LPWSTR lpServiceName;
    LPSERVICE_MAIN_FUNCTIONW lpServiceProc;
};

// Runs the first service of the table, in a thread of its own, and hands controls to its handler in the
// calling thread, until the service has reported SERVICE_STOPPED. Fails at once with
// ERROR_FAILED_SERVICE_CONTROLLER_CONNECT in a process that the manager has not started as a service.
BOOL StartServiceCtrlDispatcherW(const SERVICE_TABLE_ENTRYW* table);

using LPHANDLER_FUNCTION_EX = DWORD (*)(DWORD control, DWORD eventType, void* eventData, void* context);
SERVICE_STATUS_HANDLE RegisterServiceCtrlHandlerExW(LPCWSTR name, LPHANDLER_FUNCTION_EX handler,
                                                    void* context);
BOOL SetServiceStatus(SERVICE_STATUS_HANDLE service, const SERVICE_STATUS* status);
