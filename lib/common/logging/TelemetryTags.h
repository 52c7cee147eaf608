#pragma once

// The words of telemetry that the client shares with the monitoring server. An event is a tag with named
// values.

namespace common::metrics {

namespace tags {

// A session with a customer.
inline constexpr char healthServiceStarting[] = "health-service-starting";
inline constexpr char healthServiceStartingAsAdmin[] = "health-service-starting-as-admin";
inline constexpr char healthRcStarting[] = "health-rc-starting";
inline constexpr char healthUiConnected[] = "health-ui-connected";
inline constexpr char healthDataChannelPing[] = "health-data-channel-ping";
inline constexpr char healthDataChannelPong[] = "health-data-channel-pong";
inline constexpr char healthDataChannelUnreliable[] = "health-data-channel-unreliable";
inline constexpr char healthDataChannelConnected[] = "health-data-channel-connected";
inline constexpr char healthSessionConnected[] = "health-session-connected";
inline constexpr char healthSessionConnectAccepted[] = "health-session-connect-accepted";
inline constexpr char healthSessionConnectRejected[] = "health-session-connect-rejected";
inline constexpr char healthSessionRemoteControlPermissionRequest[] =
    "health-session-remote-control-permission-request";
inline constexpr char healthSessionRemoteControlPermissionResponse[] =
    "health-session-remote-control-permission-response";
inline constexpr char healthMediaOfferReceived[] = "health-media-offer-received";
inline constexpr char healthMediaStreamArrived[] = "health-media-stream-arrived";
inline constexpr char healthMediaIceConnectionStuck[] = "health-media-ice-connection-stuck";
inline constexpr char healthStartServiceModeElevation[] = "health-start-service-mode-elevation";
inline constexpr char healthServiceModeElevationFailed[] = "health-service-mode-elevation-failed";
inline constexpr char healthServiceModeElevationWrongCredentials[] =
    "health-service-mode-elevation-wrong-credentials";
inline constexpr char healthFatalErrorPickedUp[] = "health-fatal-error-picked-up";
inline constexpr char healthServiceQuitRequested[] = "health-service-quit-requested";
inline constexpr char healthSessionQuitCrashCount[] = "health-session-quit-crash-count";

// Screen capture.
inline constexpr char healthyFirstFrameSent[] = "healthy-first-frame-sent";
inline constexpr char healthyScreenCaptureFallbackInitiated[] = "healthy-screen-capture-fallback-initiated";

// Remote control.
inline constexpr char rcsUseDesktopDuplication[] = "rcs-use-desktop-duplication";
inline constexpr char rcsUseScreenServer[] = "rcs-use-screen-server";
inline constexpr char rcsScreenCapturerMac[] = "rcs-screen-capturer-mac";
inline constexpr char rcsCreateScreenCapturerFailed[] = "rcs-create-screen-capturer-failed";
inline constexpr char rcsAllPermissionGranted[] = "rcs-all-permission-granted";
inline constexpr char rcsPermissionMissing[] = "rcs-permission-missing";
inline constexpr char rcsQuitReason[] = "rcs-quit-reason";

// The agent.
inline constexpr char unattendedStarting[] = "unattended-starting";
inline constexpr char unattendedUpdateDownloadStarting[] = "unattended-update-download-starting";
inline constexpr char unattendedUpdateDownloadSuccess[] = "unattended-update-download-success";
inline constexpr char unattendedUpdateDownloadFailed[] = "unattended-update-download-failed";
inline constexpr char unattendedUpdateInstallStarting[] = "unattended-update-install-starting";
inline constexpr char unattendedUpdateInstallFailed[] = "unattended-update-install-failed";
inline constexpr char unattendedUpdateMaxTryCountExceeded[] = "unattended-update-max-try-count-exceeded";
inline constexpr char unattendedUpdateRequested[] = "unattended-update-requested";
inline constexpr char unattendedUpdateDeviceToken[] = "unattended-update-device-token";
inline constexpr char unattendedSessionRequested[] = "unattended-session-requested";
inline constexpr char unattendedSessionForcedTakeover[] = "unattended-session-forced-takeover";
inline constexpr char unattendedSessionFailed[] = "unattended-session-failed";
inline constexpr char unattendedCompanyTokenAccepted[] = "unattended-company-token-accepted";
inline constexpr char unattendedSessionZerotrustAuthenticationFailed[] =
    "unattended-session-zerotrust-authentication-failed";
inline constexpr char unattendedSessionIsNotInTheValidFrame[] =
    "unattended-session-is-not-in-the-valid-frame";
inline constexpr char unattendedDeviceDuplicationDetected[] = "unattended-device-duplication-detected";
inline constexpr char unattendedStateIdle[] = "unattended-state-idle";
inline constexpr char unattendedStateInsession[] = "unattended-state-insession";
inline constexpr char unattendedStateStopped[] = "unattended-state-stopped";
inline constexpr char unattendedRemoteExecutionStarting[] = "unattended-remote-execution-starting";
inline constexpr char unattendedRemoteExecutionFinishedSuccessful[] =
    "unattended-remote-execution-finished-successful";
inline constexpr char unattendedRemoteExecutionFinishedFailed[] =
    "unattended-remote-execution-finished-failed";
inline constexpr char unattendedRemoteExecutionDownloadStarting[] =
    "unattended-remote-execution-download-starting";
inline constexpr char unattendedRemoteExecutionDownloadSuccessful[] =
    "unattended-remote-execution-download-successful";
inline constexpr char unattendedRemoteExecutionDownloadFailed[] =
    "unattended-remote-execution-download-failed";
inline constexpr char unattendedRemoteExecutionInstallStarting[] =
    "unattended-remote-execution-install-starting";
inline constexpr char unattendedRemoteExecutionInstallSuccessful[] =
    "unattended-remote-execution-install-successful";
inline constexpr char unattendedRemoteExecutionInstallFailed[] = "unattended-remote-execution-install-failed";
inline constexpr char unattendedExternalFeatureModuleStarting[] =
    "unattended-external-feature-module-starting";
inline constexpr char unattendedExternalFeatureModuleTerminated[] =
    "unattended-external-feature-module-terminated";
inline constexpr char unattendedExternalFeatureModuleDownloadStarting[] =
    "unattended-external-feature-module-download-starting";
inline constexpr char unattendedExternalFeatureModuleDownloadSuccessful[] =
    "unattended-external-feature-module-download-successful";
inline constexpr char unattendedExternalFeatureModuleDownloadFailed[] =
    "unattended-external-feature-module-download-failed";
inline constexpr char unattendedExternalFeatureModuleInstallStarting[] =
    "unattended-external-feature-module-install-starting";
inline constexpr char unattendedExternalFeatureModuleInstallSuccessful[] =
    "unattended-external-feature-module-install-successful";
inline constexpr char unattendedExternalFeatureModuleInstallFailed[] =
    "unattended-external-feature-module-install-failed";

} // namespace tags

namespace names {

// The values at a process's start.
inline constexpr char version[] = "version";
inline constexpr char uuid[] = "uuid";
inline constexpr char installationId[] = "installationId";
inline constexpr char hostName[] = "hostName";
inline constexpr char osName[] = "osName";
inline constexpr char osVersion[] = "osVersion";
inline constexpr char serviceMode[] = "serviceMode";
inline constexpr char serviceName[] = "serviceName";
inline constexpr char language[] = "language";
inline constexpr char lastUpdateVersion[] = "lastUpdateVersion";
inline constexpr char workingPath[] = "workingPath";
inline constexpr char appdataFolder[] = "appdataFolder";

// Passwords. Their value is always "***".
inline constexpr char receivedDeviceToken[] = "receivedDeviceToken";
inline constexpr char deviceToken[] = "deviceToken";
inline constexpr char oldDeviceToken[] = "oldDeviceToken";
inline constexpr char companyToken[] = "companyToken";

inline constexpr char connectionHeader[] = "connectionHeader";
inline constexpr char stopReason[] = "stopReason";

} // namespace names

} // namespace common::metrics
