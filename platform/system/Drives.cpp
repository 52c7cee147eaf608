#include <fstream>
#include <set>
#include <sstream>
#include <string>

#include "fileapi.h"
#include "text/Text.h"

namespace {

// As the kernel writes what would end a word: "\040" for a blank.
std::string unescaped(const std::string& word) {
    std::string text;
    for (std::size_t i = 0; i < word.size(); ++i) {
        if (word[i] == '\\' && i + 3 < word.size()) {
            text += static_cast<char>(std::stoi(word.substr(i + 1, 3), nullptr, 8));
            i += 3;
        } else {
            text += word[i];
        }
    }
    return text;
}

// Where whole disks are mounted, in the order of their names.
std::set<std::string> mountedDisks() {
    std::set<std::string> folders;
    std::ifstream mounts("/proc/self/mountinfo");
    for (std::string line; std::getline(mounts, line);) {
        std::istringstream words(line);
        std::string word, root, folder, source;
        words >> word >> word >> word >> root >> folder;
        while (words >> word && word != "-") continue;
        words >> word >> source;
        if (root == "/" && folder != "/" && source.rfind("/dev/", 0) == 0) folders.insert(unescaped(folder));
    }
    return folders;
}

} // namespace

DWORD GetLogicalDriveStringsW(DWORD length, LPWSTR buffer) {
    std::wstring names = L"/./";
    names += L'\0';
    for (const auto& folder : mountedDisks()) names += text::toWide(folder) + L'/' + L'\0';
    if (names.size() >= length) return static_cast<DWORD>(names.size() + 1);
    buffer[names.copy(buffer, names.size())] = L'\0';
    return static_cast<DWORD>(names.size());
}
