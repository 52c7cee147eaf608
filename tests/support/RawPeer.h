#pragma once

#include <cstdio>
#include <memory>
#include <string>

// Runs a Python script at the other end of a local socket. The script only knows the form of a message.
// `path` is the socket's file, `receive(connection)` reads a message, and `frame(text)` makes one.
class RawPeer {
public:
    RawPeer(const std::string& socketPath, const std::string& script,
            const std::string& interpreter = "python3")
        : _output(
              popen((interpreter + " -c '" + prelude + script + "' '" + socketPath + "' 2>&1").c_str(), "r"),
              &pclose) {}

    // The next line of its output. It is empty when the script has ended.
    std::string readLine() {
        std::string line;
        for (int c; (c = std::fgetc(_output.get())) != EOF && c != '\n';) line += static_cast<char>(c);
        return line;
    }

private:
    static constexpr const char* prelude = R"(
import os, socket, struct, sys, time
path = sys.argv[1]
def frame(text):
    data = text.encode("utf-16-be")
    return struct.pack(">I", len(data)) + data
def receive(connection):
    size = connection.recv(4, socket.MSG_WAITALL)
    return size + connection.recv(struct.unpack(">I", size)[0], socket.MSG_WAITALL) if size else b""
def say(text):
    print(text, flush=True)
def listen():
    server = socket.socket(socket.AF_UNIX)
    server.bind(path)
    server.listen()
    say("listening")
    return server
def connect(): # waits until there is a server
    for _ in range(1000):
        connection = socket.socket(socket.AF_UNIX)
        if connection.connect_ex(path) == 0: return connection
        time.sleep(0.02)
)";

    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> _output;
};
