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

// Has the build's signer, or another one, sign a program.
inline void sign(const std::filesystem::path& program, const std::string& signer = "signer") {
    runInShell(built("tools/sign-program") + " '" + program.string() + "' " +
               built("authority/" + signer + ".crt") + ' ' + built("authority/" + signer + ".key"));
}

// A package of the agent's helpers, made of all files in a folder by one of the usual programs.
inline void pack(const std::filesystem::path& folder, const std::filesystem::path& package,
                 const std::string& command = "zip -qr") {
    runInShell("cd '" + folder.string() + "' && " + command + " '" + package.string() +
               "' . >/dev/null 2>&1");
}

// One whose program is tests/programs/Helper.cpp, with as much besides.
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
