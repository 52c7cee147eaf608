#pragma once

#include <chrono>
#include <string>
#include <utility>
#include <vector>

#include "support/TestPlatform.h"

using Events = std::vector<std::string>;

// A WebSocket that stores its events.
struct NotingSocket {
    explicit NotingSocket(RunningPlatform& platform)
        : platform(platform), socket(platform->createWebSocket()) {
        const auto note = [this](const std::string& event) { events.push_back(event); };
        socket->setConnectedHandler([=](const std::string& host, auto, const auto&, const auto&) {
            note(host.empty() ? "connected" : "connected through a proxy");
        });
        socket->setDisconnectedHandler([=] { note("disconnected"); });
        socket->setErrorHandler([=](auto error) { note(toString(error)); });
        socket->setSslErrorsHandler([=](const auto& codes) {
            for (const auto code : codes) note("TLS " + std::to_string(static_cast<int>(code)));
        });
        socket->setBinaryMessageReceivedHandler([=](const std::vector<std::uint8_t>& message) {
            note("bytes " + std::string(message.begin(), message.end()));
        });
        socket->setTextMessageReceivedHandler([=](const std::string& text) { note("text " + text); });
        socket->setBinaryMessageSentHandler(
            [this](bool complete) { answers.push_back(complete ? "sent" : "not sent"); });
        socket->setTextMessageSentHandler(
            [this](bool complete) { answers.push_back(complete ? "text sent" : "text not sent"); });
        socket->setPongHandler([=](auto, const std::vector<std::uint8_t>& payload) {
            note("pong " + std::string(payload.begin(), payload.end()));
        });
        socket->setProxyAuthenticationRequiredHandler([=](const std::string& host, auto port) {
            note("proxy " + host + ":" + std::to_string(port) + " asks");
        });
    }
    IWebSocket* operator->() const { return socket.get(); }

    // Waits for this number of events and a little longer, and returns all events.
    Events next(std::size_t count = 1) {
        platform.runUntil([&] { return events.size() >= count; });
        platform.runUntil([] { return false; }, std::chrono::milliseconds(50));
        return std::exchange(events, {});
    }

    RunningPlatform& platform;
    Events events;
    // The results of sent messages.
    Events answers;
    QtOwned<IWebSocket> socket;
};
