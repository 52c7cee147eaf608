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
    };
    const auto key = keys.find(message);
    if (key == keys.end()) {
        qWarning("System message map is incomplete.");
        return {};
    }
    return QCoreApplication::translate("QObject", key->second);
}
