#include "interprocess/IpcMessage.h"

namespace interprocess::ipcmessages {

IpcMessage::IpcMessage() noexcept = default;
IpcMessage::IpcMessage(const IpcMessage&) = default;
IpcMessage::IpcMessage(IpcMessage&&) noexcept = default;
IpcMessage& IpcMessage::operator=(const IpcMessage&) = default;
IpcMessage& IpcMessage::operator=(IpcMessage&&) noexcept = default;
IpcMessage::~IpcMessage() = default;

} // namespace interprocess::ipcmessages
