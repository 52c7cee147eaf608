#pragma once

#include <filesystem>
#include <map>
#include <string>

#include "Request.h"

// Below this path, each program has its packages and a document that names the newest one.
inline constexpr char packagesPath[] = "/packages/";

// The programs that agents download, each by its name.
class Packages {
public:
    // Throws when the file does not exist. The file is read at each download.
    void offer(const std::string& name, const std::string& version, const std::filesystem::path& file);
    Response answer(const Request& request) const;

private:
    struct Package {
        std::string version;
        std::filesystem::path file;
    };

    std::map<std::string, Package, std::less<>> _all;
};
