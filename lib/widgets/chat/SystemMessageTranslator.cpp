/*
 * Turns a system message into text in two steps: a switch picks the translation key, then Qt looks
 * that key up in the installed translations. No state is kept between calls. The values for the
 * text's places are not filled in here, so the result can still contain them.
 */
#include "widgets/chat/SystemMessageTranslator.h"

#include <QCoreApplication>

using common::SystemMessage;

namespace {

// The switch has no default, so that compilers which check enums can warn when a new SystemMessage
// has no case. SessionDisconnected and SessionEnded have keys that look much alike but are
// separate texts.
const char* keyOf(SystemMessage message) {
    switch (message) {
        case SystemMessage::SessionDisconnected:
            return "QMSG_SESSIONDISCONNECTED";
        case SystemMessage::SessionReconnecting:
            return "QMSG_MESSAGE_SESSION_RECONNECTING";
        case SystemMessage::RemoteControlConnected:
            return "QMSG_MESSAGE_REMOTE_CONTROL_CONNECTED";
        case SystemMessage::RemoteViewConnected:
            return "QMSG_MESSAGE_REMOTE_VIEW_CONNECTED";
        case SystemMessage::SessionRecording:
            return "QMSG_SESSION_RECORDING";
        case SystemMessage::SessionRecordingStopped:
            return "QMSG_SESSION_RECORDING_STOPPED";
        case SystemMessage::ScreenSharingPaused:
            return "QMSG_SESSION_SCREEN_SHARING_PAUSED";
        case SystemMessage::ScreenSharingResumed:
            return "QMSG_SESSION_SCREEN_SHARING_RESUMED";
        case SystemMessage::ControlResumed:
            return "QMSG_SESSION_CONTROL_RESUMED";
        case SystemMessage::SessionTransferred:
            return "QMSG_SESSION_TRANSFERRED";
        case SystemMessage::NoNetwork:
            return "QMSG_WAY_NO_NETWORK";
        case SystemMessage::ProxySilent:
            return "QMSG_WAY_PROXY_SILENT";
        case SystemMessage::ProxyPasswordNeeded:
            return "QMSG_WAY_PROXY_PASSWORD";
        case SystemMessage::SignInPageFound:
            return "QMSG_WAY_SIGN_IN";
        case SystemMessage::ProxyForbids:
            return "QMSG_WAY_BLOCKED";
        case SystemMessage::ClockWrong:
            return "QMSG_WAY_CLOCK";
        case SystemMessage::CertificateWrong:
            return "QMSG_WAY_CERTIFICATE";
        case SystemMessage::ServersSilent:
            return "QMSG_WAY_SERVERS";
        case SystemMessage::SupportKeyUnknown:
            return "QMSG_WAY_SUPPORT_KEY";
        case SystemMessage::SessionEnded:
            return "QMSG_SESSION_DISCONNECTING";
    }
    // Reached only by a value without a case, which the caller turns into a warning and an empty
    // text.
    return nullptr;
}

} // namespace

QString SystemMessageTranslator::translateSystemMessage(SystemMessage message) {
    const auto* const key = keyOf(message);
    if (!key) {
        qWarning("System message map is incomplete.");
        return {};
    }
    // The context "QObject" must match the one in the translations. When Qt finds no entry it
    // returns the key itself, so a missing translation shows up as "QMSG_WAY_CLOCK", say, and not
    // as an empty line.
    return QCoreApplication::translate("QObject", key);
}
