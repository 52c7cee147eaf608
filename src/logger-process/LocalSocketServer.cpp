#include "logger-process/LocalSocketServer.h"

#include <rapidjson/document.h>

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QLoggingCategory>
#include <QTimer>
#include <algorithm>
#include <cstdlib>

#include "common/params/Parameters.h"
#include "qt-platform/LocalConnection.h"
#include "telemetry/LoggingSetup.h"
#include "text/json/Json.h"

using namespace std::chrono_literals;

namespace loggerprocess {
namespace {

Q_LOGGING_CATEGORY(category, "LocalSocketServer")

constexpr auto idleLimit = 300'000ms;
// The owner waits ten seconds, then it kills this process.
constexpr auto closeLimit = 8s;
// A client that is silent for `silenceMs` has sent everything. Reading all clients takes at most
// `lastReadLimitMs`.
constexpr int silenceMs = 50;
constexpr int lastReadLimitMs = 1000;

constexpr std::string_view ownerNames[] = {
    "Service", "SecondaryService", "Unattended", "CustomerAttendedApp", "RC", "UI", "UnattendedUI",
};
constexpr auto crashMarker = "LOGGERPROCESS: SIMULATE LOGGER PROCESS CRASH";

} // namespace

LocalSocketServer::LocalSocketServer(common::Params& params)
    : _simulatesCrash(params.hasValue(param::TestLoggerProcessSimulateCrash)),
      _collector(params, [this](const std::string& error) { broadcastFailedRequest(error); }),
      _closeListener(*this, [this] { onCloseRequested(); }) {
    QTimer::singleShot(idleLimit, Qt::CoarseTimer, this, &LocalSocketServer::onIdleTimeout);
    connect(&_server, &QLocalServer::newConnection, this, &LocalSocketServer::onNewConnection);
    listen();
    if (_simulatesCrash) qCInfo(category, "Checking incoming logs for simulate crash");
}

LocalSocketServer::~LocalSocketServer() {
    qCInfo(category, "Destroy LocalSocketServer.");
    for (const auto& [client, about] : _clients) client->disconnect(this);
}

void LocalSocketServer::listen() {
    const auto name = common::LoggingSetup::loggerProcessSocketName();
    qCInfo(category, "Socket name: %s", name.c_str());
    if (_server.listen(name)) {
        qCInfo(category, "Socket server is listening: %s", name.c_str());
        return;
    }
    qCCritical(category) << "Failed to start socket server listening, error:" << _server.errorString();
    if (_server.serverError() != QAbstractSocket::AddressInUseError) return;
    if (_server.listenAfterDead(name, helper::checkFor(helper::ApplicationType::LoggerProcess))) {
        qCInfo(category, "Successfully removed used socket server, socket server is listening");
    } else {
        qCCritical(category) << "Failed to start socket server listening for the second time, error:"
                             << _server.errorString();
    }
}

void LocalSocketServer::onNewConnection() {
    while (auto* const client = _server.nextAdmitted(helper::checkFor())) {
        qCInfo(category, "New local socket connection.");
        const bool mayBeOwner =
            helper::isTrusted(clientOf(*client)) || !helper::isTrusted(GetCurrentProcessId());
        _clients[client] = {{}, mayBeOwner};
        connect(client, &QLocalSocket::readyRead, this, [this, client] { onReadyRead(client); });
        connect(client, &QLocalSocket::disconnected, this, [this, client] { onDisconnected(client); });
    }
}

void LocalSocketServer::onReadyRead(QLocalSocket* client) {
    auto& [reader, mayBeOwner] = _clients[client];
    for (std::string text;;) {
        switch (reader.read(*client, text)) {
            case frame::Reader::Result::Incomplete:
                return;
            case frame::Reader::Result::Corrupt:
                qCCritical(category, "A client sent a corrupt frame, closing its connection");
                return client->abort();
            case frame::Reader::Result::Text:
                if (text.empty()) continue;
                onEvent(text);
                if (mayBeOwner && !_owner && !_isEnding) identifyOwner(text, client);
        }
    }
}

void LocalSocketServer::onEvent(const std::string& event) {
    if (_simulatesCrash && event.find(crashMarker) != std::string::npos) std::abort();
    _collector.addEvent(event);
}

void LocalSocketServer::identifyOwner(const std::string& event, QLocalSocket* client) {
    rapidjson::Document document;
    if (persistence::readJson(event, document) || !document.IsObject()) return;
    const auto app = document.FindMember("app");
    if (app == document.MemberEnd() || !app->value.IsString()) return;
    const std::string name(app->value.GetString(), app->value.GetStringLength());
    const bool isOwnerName =
        std::find(std::begin(ownerNames), std::end(ownerNames), name) != std::end(ownerNames);
    if (!isOwnerName) return;
    qCInfo(category, "Identified owner process local socket. Owner Process: %s", name.c_str());
    _owner = client;
}

void LocalSocketServer::onDisconnected(QLocalSocket* client) {
    qCInfo(category, "Socket disconnected.");
    if (_clients.erase(client) == 0)
        qCWarning(category, "Could not remove socket connection from connection list.");
    client->deleteLater();
    if (client != _owner) return;
    _owner = nullptr;
    qCInfo(category, "Owner process died, time to quit.");
    end(30s);
}

void LocalSocketServer::onIdleTimeout() {
    if (_owner) return;
    qCInfo(category, "No connection arrived after startup for %d Ms, exit program",
           static_cast<int>(idleLimit.count()));
    end(30s);
}

void LocalSocketServer::onCloseRequested() {
    qCInfo(category, "Stopping application.");
    QTimer::singleShot(closeLimit, qApp, &QCoreApplication::quit);
    end(1s);
}

void LocalSocketServer::broadcastFailedRequest(const std::string& error) {
    qCInfo(category, "Broadcast failed request: %s", error.c_str());
    if (!_owner || !_owner->isOpen()) return;
    if (_owner->write(frame::fromText(error)) == -1) {
        qCCritical(category, "Local socket write error occured");
    } else {
        _owner->flush();
    }
}

// Reads what the clients have already written, then disconnects them. Later events wait in the clients for
// the next logger process.
void LocalSocketServer::end(std::chrono::seconds updaterLimit) {
    if (std::exchange(_isEnding, true)) return;
    _owner = nullptr;
    const QDeadlineTimer limit(lastReadLimitMs);
    for (auto* const client : _server.findChildren<QLocalSocket*>()) {
        while (!limit.hasExpired() && client->waitForReadyRead(silenceMs)) continue;
    }
    for (const auto& [client, about] : std::exchange(_clients, {})) {
        client->disconnect(this);
        client->close();
        client->deleteLater();
    }
    _server.close();
    _collector.finalFlush(updaterLimit);
}

} // namespace loggerprocess
