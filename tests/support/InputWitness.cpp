#include "support/InputWitness.h"

#include <fstream>
#include <map>
#include <stdexcept>

#include "support/Installation.h"
#include "support/ScreenSession.h"

namespace {

// Reads the output of xinput. Each event begins with its type. The device and the key or button follow.
std::string read(const std::filesystem::path& file) {
    static const std::map<int, std::string> signs{{13, "+"}, {14, "-"}, {15, "+b"}, {16, "-b"}, {17, "m"}};
    std::string events;
    std::ifstream stream(file);
    auto sign = signs.end();
    bool isPlayed = false;
    for (std::string line; std::getline(stream, line) && !stream.eof();) {
        // Played events come from devices with these numbers.
        if (line.rfind("EVENT type ", 0) == 0) sign = signs.find(std::atoi(line.c_str() + 11));
        if (line.find("device:") != std::string::npos) {
            isPlayed = line.find("(4)") != std::string::npos || line.find("(5)") != std::string::npos;
        }
        const auto detail = line.find("detail: ");
        if (detail == std::string::npos || !isPlayed || sign == signs.end()) continue;
        events += sign->second + (sign->first == 17 ? "" : line.substr(detail + 8)) + ' ';
    }
    return events;
}

} // namespace

InputWitness::InputWitness(const std::filesystem::path& folder)
    : _file(folder / "witness"),
      _program(popen(("setpriv --pdeathsig TERM stdbuf -oL xinput test-xi2 --root > " + _file.string() +
                      " & read end")
                         .c_str(),
                     "we"),
               &pclose) {
    std::string moves;
    const bool isThere = Installation::waitFor([&] {
        runOnHost("xdotool mousemove_relative 1 1");
        moves += "m ";
        return !read(_file).empty();
    });
    if (!isThere) throw std::runtime_error("nobody sees what is played");
    // Wait for the last event, but not long: moves from before the program listened never arrive.
    Installation::waitFor([&] { return read(_file).size() >= moves.size(); }, std::chrono::seconds(1));
    _told = read(_file).size();
}

std::string InputWitness::next(const std::string& expected) {
    Installation::waitFor([&] { return read(_file).size() >= _told + expected.size(); },
                          std::chrono::seconds(10));
    const auto text = read(_file).substr(_told);
    _told += text.size();
    return text;
}
