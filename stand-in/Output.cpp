#include "Output.h"

#include <chrono>
#include <cstdio>
#include <ctime>
#include <string_view>

namespace {

std::string timeOfDay() {
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    const auto milliseconds = std::chrono::duration_cast<std::chrono::milliseconds>(now).count();
    const std::time_t seconds = milliseconds / 1000;
    std::tm local{};
    localtime_r(&seconds, &local);
    char text[24];
    std::snprintf(text, sizeof(text), "%02d:%02d:%02d.%03d", local.tm_hour, local.tm_min, local.tm_sec,
                  static_cast<int>(milliseconds % 1000));
    return text;
}

std::string readable(std::uint64_t size) {
    if (size < 1000) return std::to_string(size) + " B ";
    double value = static_cast<double>(size);
    const char* unit = "";
    for (const char* next : {"kB", "MB", "GB", "TB"}) {
        if (value < 999.95) break;
        value /= 1000;
        unit = next;
    }
    char text[32];
    std::snprintf(text, sizeof(text), "%.1f %s", value, unit);
    return text;
}

// Shortens the text to a line, and removes control characters that a terminal would execute.
std::string harmless(std::string text) {
    constexpr std::size_t longest = 200;
    if (text.size() > longest) text = text.substr(0, longest) + "...";
    for (char& c : text) {
        if (c < ' ' || c > '~') c = '?';
    }
    return text;
}

} // namespace

void print(const Arrival& arrival) {
    char line[800];
    const int length =
        std::snprintf(line, sizeof(line), "%s  %-8s %-44s %10s  %-16s  %s", timeOfDay().c_str(),
                      harmless(arrival.what).c_str(), harmless(arrival.name).c_str(),
                      arrival.size ? readable(*arrival.size).c_str() : "", arrival.client.c_str(),
                      harmless(arrival.note).c_str());
    const std::string_view text(line, static_cast<std::size_t>(length));
    std::printf("%.*s\n", static_cast<int>(text.find_last_not_of(' ') + 1), line);
}
