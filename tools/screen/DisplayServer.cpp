/*
 * Starts an X server and returns its display and key file. The key is written first, because the
 * server gets the file's path on its command line. Xephyr is tried if there is a display to show
 * its window on, then Xvfb if that gave nothing. The server chooses its own display number and
 * reports it through a pipe.
 */
#include "DisplayServer.h"

#include <fcntl.h>
#include <openssl/rand.h>
#include <spawn.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <stdexcept>

namespace {

// Writes the key file for X programs. The entry is valid for every display. Numbers have two bytes, with the
// higher one first.
void writeKey(const std::string& path) {
    // The higher byte of the length is fixed at zero, so a text can have at most 255 bytes. The 18
    // letters of the protocol's name get the bytes 0 and 18.
    const auto withLength = [](const std::string& text) {
        return '\0' + std::string(1, char(text.size())) + text;
    };
    std::string key(16, '\0');
    if (RAND_bytes(reinterpret_cast<unsigned char*>(key.data()), static_cast<int>(key.size())) != 1)
        throw std::runtime_error("there is no key for the screen");
    ::unlink(path.c_str());
    // Makes the new file readable for its owner only. The old file had to go first, since it would
    // have kept its own permissions. The mask belongs to the whole process, so it is put back at
    // once.
    const auto mask = ::umask(077);
    std::ofstream file(path, std::ios::binary);
    ::umask(mask);
    file << "\xFF\xFF" << withLength("") << withLength("") << withLength("MIT-MAGIC-COOKIE-1")
         << withLength(key);
    if (!file.flush()) throw std::runtime_error("can't write " + path);
}

// Starts the X server and returns its display. Empty when the server has ended instead.
std::string startAndAsk(std::vector<std::string> arguments) {
    int ends[2];
    // Close-on-exec keeps the pipe's own descriptors out of the started program; the copy made as
    // its standard output stays open. The writing end must also be closed here, or the read below
    // would never see the end of a server that died.
    if (::pipe2(ends, O_CLOEXEC) != 0) return {};
    const bool isStarted = startCompanion(std::move(arguments), ends[1]);
    ::close(ends[1]);
    std::string number;
    // Waits for a whole line: "5" and a line break become ":5". If the program ends without
    // writing, the number stays empty.
    for (char c; isStarted && ::read(ends[0], &c, 1) == 1 && c != '\n';) number += c;
    ::close(ends[0]);
    return number.empty() ? "" : ':' + number;
}

} // namespace

bool startCompanion(std::vector<std::string> arguments, int output) {
    // setpriv asks the kernel to send TERM when the parent ends, then becomes the program. The
    // parent is the thread that made this call, so that thread must live as long as the companion
    // is needed.
    std::vector<std::string> line = {"setpriv", "--pdeathsig", "TERM", "--"};
    line.insert(line.end(), arguments.begin(), arguments.end());
    std::vector<char*> pointers;
    // The pointers lead into the strings of line, which must not change until the spawn. The list
    // has to end with null.
    for (auto& argument : line) pointers.push_back(argument.data());
    pointers.push_back(nullptr);

    posix_spawn_file_actions_t streams;
    posix_spawn_file_actions_init(&streams);
    posix_spawn_file_actions_addopen(&streams, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    posix_spawn_file_actions_addopen(&streams, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
    if (output >= 0) {
        posix_spawn_file_actions_adddup2(&streams, output, STDOUT_FILENO);
    } else {
        posix_spawn_file_actions_addopen(&streams, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
    }
    const int error = posix_spawnp(nullptr, pointers[0], &streams, nullptr, pointers.data(), environ);
    posix_spawn_file_actions_destroy(&streams);
    return error == 0;
}

DisplayServer startDisplayServer(const std::string& size, const std::string& title, const std::string& folder,
                                 const std::string& missingExtension) {
    const auto authority = folder + "/screen-key";
    writeKey(authority);
    // Descriptor 1 is the standard output, which startAndAsk has connected to its pipe.
    std::vector<std::string> common = {"-displayfd", "1", "-auth", authority, "-nolisten", "tcp", "-noreset"};
    if (!missingExtension.empty()) common.insert(common.end(), {"-extension", missingExtension});
    const auto start = [&](std::vector<std::string> arguments) {
        arguments.insert(arguments.end(), common.begin(), common.end());
        return startAndAsk(std::move(arguments));
    };
    std::string display;
    if (const char* host = std::getenv("DISPLAY"); host && *host)
        display = start({"Xephyr", "-screen", size, "-title", title, "-no-host-grab"});
    // Xvfb needs the depth as well: "1280x800" becomes "1280x800x24", while "1280x800x16" has a
    // second x and stays as it is.
    const bool hasDepth = std::count(size.begin(), size.end(), 'x') > 1;
    if (display.empty()) display = start({"Xvfb", "-screen", "0", hasDepth ? size : size + "x24"});
    return {display, authority};
}
