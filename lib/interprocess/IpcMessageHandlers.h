#pragma once

#include <functional>
#include <map>
#include <string>
#include <utility>

#include "common/logging/ILogger.h"
#include "interprocess/IpcMessage.h"
#include "system/ApplicationType.h"

namespace interprocess {

// The messages that a component acts on. Every linked process can send anything, so each is accepted only
// from the kind of process whose matter it is:
//
//     _handlers.on<QuitRequest>(ApplicationType::ProcessChecker, [this](const QuitRequest&) { ... });
class IpcMessageHandlers {
public:
    template <typename Record, typename Handler>
    void on(helper::ApplicationType from, Handler handler) {
        const auto index = ipcmessages::IpcMessage(Record{}).index();
        _rows[index] = {from, [handler = std::move(handler)](const ipcmessages::IpcMessage& message) {
                            handler(std::get<Record>(message));
                        }};
    }

    // What has no handler is somebody else's.
    void handle(helper::ApplicationType from, const std::string& json, common::ILogger& logger) const {
        const auto message = persistence::json_deserialize(json);
        const auto row = message ? _rows.find(message->index()) : _rows.end();
        if (row == _rows.end()) return;
        if (row->second.from == from) return row->second.handle(*message);
        logger.warning("A message from %s is ignored, it is not a matter of that process",
                       helper::toString(from));
    }

private:
    struct Row {
        helper::ApplicationType from;
        std::function<void(const ipcmessages::IpcMessage& message)> handle;
    };

    std::map<std::size_t, Row> _rows;
};

} // namespace interprocess
