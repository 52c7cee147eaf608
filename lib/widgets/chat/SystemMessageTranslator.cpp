#include "widgets/chat/SystemMessageTranslator.h"

#include <map>

#include <QCoreApplication>

QString SystemMessageTranslator::translateSystemMessage(common::SystemMessage message) {
    using common::SystemMessage;
    static const std::map<SystemMessage, const char*> keys{
        {SystemMessage::SessionDisconnected, "QMSG_SESSIONDISCONNECTED"},
        {SystemMessage::SessionReconnecting, "QMSG_MESSAGE_SESSION_RECONNECTING"},
        {SystemMessage::RemoteControlConnected, "QMSG_MESSAGE_REMOTE_CONTROL_CONNECTED"},
        {SystemMessage::RemoteViewConnected, "QMSG_MESSAGE_REMOTE_VIEW_CONNECTED"},
        {SystemMessage::SessionRecording, "QMSG_SESSION_RECORDING"},
        {SystemMessage::SessionRecordingStopped, "QMSG_SESSION_RECORDING_STOPPED"},
        {SystemMessage::ScreenSharingPaused, "QMSG_SESSION_SCREEN_SHARING_PAUSED"},
        {SystemMessage::ScreenSharingResumed, "QMSG_SESSION_SCREEN_SHARING_RESUMED"},
        {SystemMessage::ControlResumed, "QMSG_SESSION_CONTROL_RESUMED"},
        {SystemMessage::SessionTransferred, "QMSG_SESSION_TRANSFERRED"},
        {SystemMessage::NoNetwork, "QMSG_WAY_NO_NETWORK"},
        {SystemMessage::ProxySilent, "QMSG_WAY_PROXY_SILENT"},
        {SystemMessage::ProxyPasswordNeeded, "QMSG_WAY_PROXY_PASSWORD"},
        {SystemMessage::SignInPageFound, "QMSG_WAY_SIGN_IN"},
        {SystemMessage::ProxyForbids, "QMSG_WAY_BLOCKED"},
        {SystemMessage::ClockWrong, "QMSG_WAY_CLOCK"},
        {SystemMessage::CertificateWrong, "QMSG_WAY_CERTIFICATE"},
        {SystemMessage::ServersSilent, "QMSG_WAY_SERVERS"},
        {SystemMessage::SupportKeyUnknown, "QMSG_WAY_SUPPORT_KEY"},
        {SystemMessage::SessionEnded, "QMSG_SESSION_DISCONNECTING"},
    };
    const auto key = keys.find(message);
    if (key == keys.end()) {
        qWarning("System message map is incomplete.");
        return {};
    }
    return QCoreApplication::translate("QObject", key->second);
}
