#pragma once

#include <filesystem>

// Makes a copy of a module beside it, and deletes old copies that are not in use. Returns an empty path when
// the copy can't be made.
class CQDMDllDuplicator {
public:
    std::filesystem::path Duplicate(const std::filesystem::path& module) const;
};
