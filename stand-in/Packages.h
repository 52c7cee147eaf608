#pragma once

#include <filesystem>
#include <map>
#include <string>

#include "Request.h"

// Below this path each program has its packages, and a document that names the newest.
inline constexpr char packagesPath[] = "/packages/";

// Programs that agents keep beside themselves, each under its own name.
class Packages {
public:
    // Throws when the file isn't there. It is read when somebody fetches it.
    void offer(const std::string& name, const std::string& version, const std::filesystem::path& file);
    Response answer(const Request& request) const;

private:
    struct Package {
        std::string version;
        std::filesystem::path file;
    };

    std::map<std::string, Package, std::less<>> _all;
};
