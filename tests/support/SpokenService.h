#pragma once

#include <chrono>
#include <cstdio>
#include <fstream>
#include <optional>
#include <set>
#include <stdexcept>
#include <thread>

#include "interprocess/IpcMessage.h"
#include "support/Built.h"
#include "support/Installation.h"

// Plays the main process for the client's windows. The test decides what it says.
class SpokenService {
public:
    explicit SpokenService(const Installation& client) : SpokenService(installIn(client)) {}
    // `client` is the folder of an installation that already has this program.
    explicit SpokenService(const std::filesystem::path& client) : _output(client / "heard.txt") {
        _input =
            popen(("exec '" + (client / name).string() + "' > '" + _output.string() + "'").c_str(), "we");
    }
    ~SpokenService() { pclose(_input); }
    SpokenService(const SpokenService&) = delete;
    SpokenService& operator=(const SpokenService&) = delete;

    void say(const interprocess::ipcmessages::IpcMessage& message) const {
        std::fputs((persistence::json_serialize(message) + '\n').c_str(), _input);
        std::fflush(_input);
    }

    bool hasWindows() const {
        return Installation::waitFor([&] { return find("AttendedUi is here"); }, std::chrono::seconds(20));
    }

    // Waits for the next message of this kind from the windows.
    template <typename Record>
    Record hear() {
        std::optional<Record> heard;
        Installation::waitFor([&] { return (heard = next<Record>()).has_value(); }, std::chrono::seconds(20));
        if (!heard) throw std::runtime_error("the windows say nothing of the kind");
        return *heard;
    }
    template <typename Record>
    bool hearsNothing(std::chrono::milliseconds time) {
        std::this_thread::sleep_for(time);
        return !next<Record>();
    }

private:
    static constexpr char name[] = "VeyradeskService.exe";
    static std::filesystem::path installIn(const Installation& client) {
        client.install(built("tests/SpokenService"), name);
        return client.folder();
    }
    bool find(const std::string& text) const {
        std::ifstream file(_output);
        for (std::string line; std::getline(file, line);) {
            if (line == text) return true;
        }
        return false;
    }

    template <typename Record>
    std::optional<Record> next() {
        std::ifstream file(_output);
        std::size_t number = 0;
        for (std::string line; std::getline(file, line) && !file.eof(); ++number) {
            if (_taken.count(number) || line.empty() || line.front() != '{') continue;
            const auto message = persistence::json_deserialize(line);
            if (!message || !std::holds_alternative<Record>(*message)) continue;
            _taken.insert(number);
            return std::get<Record>(*message);
        }
        return std::nullopt;
    }

    const std::filesystem::path _output;
    std::FILE* _input;
    std::set<std::size_t> _taken;
};

// A chat message of the technician.
inline interprocess::ipcmessages::ChatMessage chat(const std::string& id, const std::string& text) {
    interprocess::ipcmessages::ChatMessage message;
    message.messageId = id;
    message.sender = "Ann";
    message.message.value = text;
    return message;
}
