#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>
#include <stdexcept>
#include <string>

#include "common/Constants.h"
#include "support/Built.h"
#include "support/Contents.h"

inline void runInShell(const std::string& command) {
    if (std::system(command.c_str()) != 0) throw std::runtime_error("failed: " + command);
}

// Signs a program with a certificate of the build.
inline void sign(const std::filesystem::path& program, const std::string& signer = "signer") {
    runInShell(built("tools/sign-program") + " '" + program.string() + "' " +
               built("authority/" + signer + ".crt") + ' ' + built("authority/" + signer + ".key"));
}

// Makes a package for the agent's helpers from all files in a folder.
inline void pack(const std::filesystem::path& folder, const std::filesystem::path& package,
                 const std::string& command = "zip -qr") {
    runInShell("cd '" + folder.string() + "' && " + command + " '" + package.string() +
               "' . >/dev/null 2>&1");
}

// Makes a package with the program tests/programs/Helper.cpp and `ballast` random bytes.
inline void packHelper(const std::string& program, const std::filesystem::path& package,
                       std::size_t ballast = 0) {
    const auto folder = package.string() + ".files";
    std::filesystem::create_directories(folder);
    std::filesystem::copy_file(built("tests/Helper"), folder + '/' + program);
    std::minstd_rand random;
    std::ofstream file(folder + "/ballast", std::ios::binary);
    for (std::size_t i = 0; i < ballast; ++i) file.put(static_cast<char>(random() >> 8));
    file.close();
    std::filesystem::remove(package);
    pack(folder, package);
    std::filesystem::remove_all(folder);
}
