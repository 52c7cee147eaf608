#pragma once

#include <filesystem>

// Makes a copy of a module beside it, so that the module itself can be replaced while programs use it. Copies
// that were left behind go on this occasion. Empty when there can be no copy.
class CQDMDllDuplicator {
public:
    std::filesystem::path Duplicate(const std::filesystem::path& module) const;
};
