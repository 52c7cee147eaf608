#include "support/SecretSearch.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <sstream>

#include "support/Sanitized.h"
#include "text/Base64.h"
#include "text/Text.h"

namespace {

std::string read(const std::filesystem::path& path) {
    // The result is empty when the process has ended.
    std::ostringstream content;
    content << std::ifstream(path, std::ios::binary).rdbuf();
    return content.str();
}

template <typename Text>
std::string bytesOf(const Text& text) {
    return {reinterpret_cast<const char*>(text.data()), text.size() * sizeof(text[0])};
}

// The Base64 form of the bytes inside a longer text. It depends on the number of bytes before them.
// Characters that also contain neighbouring bytes are left out.
std::string inBase64(const std::string& bytes, std::size_t before) {
    const auto longer = std::string(before, '\0') + bytes;
    const auto text = common::util::base64Encode(longer.data(), longer.size());
    const auto start = (before * 8 + 5) / 6, end = longer.size() * 8 / 6;
    return text.substr(start, end - start);
}

} // namespace

SecretSearch::SecretSearch(const std::string& secret, std::chrono::milliseconds period) : _period(period) {
    const auto wide = text::toWide(secret);
    for (const auto& bytes : {secret, bytesOf(text::toUtf16(wide)), bytesOf(wide)}) {
        _forms.push_back(bytes);
        for (const std::size_t before : {0, 1, 2}) _forms.push_back(inBase64(bytes, before));
    }
    _watcher = std::thread([this] { watchCommandLines(); });
}

SecretSearch::~SecretSearch() {
    _isOver = true;
    _watcher.join();
}

bool SecretSearch::isIn(const std::string& text) const {
    return std::any_of(_forms.begin(), _forms.end(),
                       [&](const auto& form) { return text.find(form) != std::string::npos; });
}

std::vector<std::filesystem::path> SecretSearch::filesWith(const std::filesystem::path& folder,
                                                           int& searched) const {
    std::vector<std::filesystem::path> found;
    std::error_code error;
    for (std::filesystem::recursive_directory_iterator file(folder, error), end; !error && file != end;
         file.increment(error)) {
        std::error_code ignored;
        if (!file->is_regular_file(ignored)) continue;
        ++searched;
        if (isIn(read(file->path()))) found.push_back(file->path());
    }
    return found;
}

std::string SecretSearch::inMemoryOf(unsigned process) const {
    if (isSanitized) return {};
    const auto folder = "/proc/" + std::to_string(process);
    std::ifstream memory(folder + "/mem", std::ios::binary), regions(folder + "/maps");
    std::string found;
    for (std::string region; std::getline(regions, region);) {
        unsigned long start = 0, end = 0;
        char rights[5] = {};
        if (std::sscanf(region.c_str(), "%lx-%lx %4s", &start, &end, rights) != 3 || rights[1] != 'w')
            continue;
        std::string bytes(end - start, '\0');
        memory.clear();
        memory.seekg(static_cast<std::streamoff>(start));
        memory.read(bytes.data(), static_cast<std::streamsize>(bytes.size()));
        for (const auto& form : _forms) {
            for (auto at = bytes.find(form); at != std::string::npos; at = bytes.find(form, at + 1)) {
                auto text = bytes.substr(at - std::min<std::size_t>(at, 64), form.size() + 128);
                std::replace_if(
                    text.begin(), text.end(), [](unsigned char c) { return c < ' ' || c > '~'; }, '.');
                found += region.substr(0, region.find(' ')) + ' ' + text + '\n';
            }
        }
    }
    return found;
}

std::string SecretSearch::commandLine() const {
    return _isFound ? _commandLine : std::string();
}

void SecretSearch::watchCommandLines() {
    while (!_isOver && !_isFound) {
        std::error_code error;
        for (std::filesystem::directory_iterator process("/proc", error), end; !error && process != end;
             process.increment(error)) {
            auto line = read(process->path() / "cmdline");
            if (!isIn(line)) continue;
            _commandLine = std::move(line);
            _isFound = true;
            break;
        }
        std::this_thread::sleep_for(_period);
    }
}
