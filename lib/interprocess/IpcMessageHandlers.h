#pragma once

#include <functional>
#include <map>
#include <string>
#include <utility>

#include "common/logging/ILogger.h"
#include "interprocess/IpcMessage.h"
#include "system/ApplicationType.h"

namespace interprocess {

// What a component does with each message. A row names the kind of process that may send it; for a second
// kind there is a second row. From all others the message is ignored:
//
//     _handlers.on<QuitRequest>(ApplicationType::ProcessChecker, [this](const QuitRequest&) { ... });
class IpcMessageHandlers {
public:
    template <typename Record, typename Handler>
    void on(helper::ApplicationType from, Handler handler) {
        const auto index = ipcmessages::IpcMessage(Record{}).index();
        _rows[index][from] = [handler = std::move(handler)](const ipcmessages::IpcMessage& message) {
            handler(std::get<Record>(message));
        };
    }

    // A message without a row is for another component.
    void handle(helper::ApplicationType from, const std::string& json, common::ILogger& logger) const {
        const auto message = persistence::json_deserialize(json);
        const auto rows = message ? _rows.find(message->index()) : _rows.end();
        if (rows == _rows.end()) return;
        const auto row = rows->second.find(from);
        if (row != rows->second.end()) return row->second(*message);
        logger.warning("A message from %s is ignored, it is not a matter of that process",
                       helper::toString(from));
    }

private:
    using Handle = std::function<void(const ipcmessages::IpcMessage& message)>;

    std::map<std::size_t, std::map<helper::ApplicationType, Handle>> _rows;
};

} // namespace interprocess
