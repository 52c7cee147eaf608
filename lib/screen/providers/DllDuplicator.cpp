#include "screen/providers/DllDuplicator.h"

#include <chrono>
#include <cstdio>

namespace fs = std::filesystem;

namespace {

constexpr int mostCopies = 1000;
// A new copy may belong to another process that has not loaded it yet.
constexpr auto loadingTime = std::chrono::minutes(1);

void removeOldCopies(const fs::path& folder, const std::string& beginning) {
    std::error_code error;
    for (fs::directory_iterator file(folder, error), end; !error && file != end; file.increment(error)) {
        const auto name = file->path().filename().string();
        const bool isCopy = name.size() == beginning.size() + 7 && name.rfind(beginning, 0) == 0 &&
                            file->path().extension() == ".dll";
        std::error_code ignored;
        if (!isCopy || fs::file_time_type::clock::now() - file->last_write_time(ignored) < loadingTime)
            continue;
        fs::remove(file->path(), ignored);
    }
}

} // namespace

fs::path CQDMDllDuplicator::Duplicate(const fs::path& module) const {
    std::error_code ignored;
    if (!fs::exists(module, ignored)) return module;
    const auto beginning = module.stem().string() + "-Clone";
    removeOldCopies(module.parent_path(), beginning);
    for (int i = 0; i < mostCopies; ++i) {
        char end[16];
        std::snprintf(end, sizeof end, "%03d.dll", i);
        const auto copy = module.parent_path() / (beginning + end);
        // Never write into an existing copy: a process that uses it would crash.
        std::error_code failure;
        if (fs::copy_file(module, copy, fs::copy_options::none, failure)) return copy;
        if (failure != std::errc::file_exists) break;
    }
    return {};
}
