#include "system/ForeignCode.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <string_view>

#include "system/SignCertificate.h"
#include "text/IgnoreCase.h"

namespace common::util {

namespace fs = std::filesystem;

namespace {

// Windows decides by the first bytes. These are programs and libraries of all systems, scripts that name
// their interpreter, and Java's classes.
constexpr std::string_view beginnings[] = {"MZ",
                                           "\x7F"
                                           "ELF",
                                           "#!", "\xCA\xFE\xBA\xBE"};
// An interpreter decides by the end of the name.
constexpr const char* endings[] = {".bat", ".cmd",  ".com",  ".cpl", ".dll", ".exe", ".hta", ".inf", ".jar",
                                   ".js",  ".jse",  ".lnk",  ".msc", ".msi", ".msp", ".mst", ".ocx", ".pl",
                                   ".ps1", ".psd1", ".psm1", ".py",  ".pyc", ".pyd", ".pyw", ".rb",  ".reg",
                                   ".scr", ".sh",   ".so",   ".sys", ".vbe", ".vbs", ".wsc", ".wsf", ".wsh"};

bool isCode(const fs::path& path) {
    const auto ending = path.extension().string();
    if (std::any_of(std::begin(endings), std::end(endings),
                    [&](const char* name) { return equalsIgnoringCase(ending, name); }))
        return true;
    char start[4] = {};
    std::ifstream file(path, std::ios::binary);
    // A file that can't be read counts as code.
    if (!file.is_open()) return true;
    file.read(start, sizeof(start));
    const std::string_view read(start, static_cast<std::size_t>(file.gcount()));
    return std::any_of(std::begin(beginnings), std::end(beginnings), [&](std::string_view beginning) {
        return read.substr(0, beginning.size()) == beginning;
    });
}

} // namespace

fs::path findForeignCode(const fs::path& folder) {
    std::error_code error;
    for (fs::recursive_directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error)) {
        if (!entry->is_directory(error) && isCode(entry->path()) && !hasOwnSigner(entry->path()))
            return entry->path();
    }
    return error ? folder : fs::path();
}

} // namespace common::util
