#include <sys/resource.h>

#include <csignal>
#include <optional>
#include <random>

#include <catch2/catch.hpp>

#include "agent/helpers/UnzipController.h"
#include "support/HelperPackage.h"
#include "support/HiddenArchive.h"
#include "support/LogLines.h"
#include "support/TestPlatform.h"

using solvane::unattended::UnzipController;
namespace fs = std::filesystem;

namespace {

constexpr char program[] = "tool.exe";

// An archive with the signed program, and one more entry of any name.
std::string withEntry(const std::string& name) {
    return "/usr/bin/python3 -c \"import zipfile, sys; z = zipfile.ZipFile(sys.argv[1], 'w'); "
           "z.write('tool.exe'); "
           "i = zipfile.ZipInfo('x'); i.filename = " +
           name + "; z.writestr(i, 'evil')\"";
}

// All files below a folder, with their contents.
std::map<std::string, std::string> filesIn(const fs::path& folder) {
    std::map<std::string, std::string> files;
    for (const auto& file : fs::recursive_directory_iterator(folder)) {
        const auto name = file.path().lexically_relative(folder).string();
        files[name] = file.is_regular_file() ? contentsOf(file.path()) : "folder";
    }
    return files;
}

class Unpacking {
public:
    Unpacking() {
        fs::create_directories(home / "1.0");
        fs::create_directories(home / "downloads/2.0");
        fs::create_directories(files / "bin/empty");
        std::ofstream(home / "1.0" / program) << "the present one";
        std::ofstream(files / program) << "#!/bin/sh\n";
        sign(files / program);
        std::minstd_rand random;
        std::string data(3'000'000, 'a');
        for (auto& byte : data) byte = static_cast<char>(random() >> 8);
        std::ofstream(files / "bin/data") << data << "\r\n";
    }

    bool unpack(const std::string& version = "2.0") {
        std::optional<bool> result;
        UnzipController controller(platform.scheduler().createTaskQueue("test"));
        controller.unzip(package, home / version, program, [&](bool isUnpacked) { result = isUnpacked; });
        REQUIRE(platform.runUntil([&] { return result.has_value(); }));
        CHECK_FALSE(fs::exists(package.parent_path()));
        return *result;
    }

    const LogLines log;
    TestPlatform platform;
    const fs::path home = platform.folder() / "module";
    const fs::path files = platform.folder() / "files";
    const fs::path package = home / "downloads/2.0/package.zip";
};

} // namespace

TEST_CASE("Packages of all usual makers are unpacked as they were") {
    Unpacking unpacking;
    const auto makers = GENERATE("zip -qr", "zip -qr0", "7zz a -tzip", "/usr/bin/python3 -m zipfile -c");
    pack(unpacking.files, unpacking.package, makers);
    const auto version = GENERATE("2.0", "1.0");
    REQUIRE(unpacking.unpack(version));
    CHECK(filesIn(unpacking.home / version) == filesIn(unpacking.files));
}

TEST_CASE(
    "A package that is signed as a whole may hold scripts, and nothing that its signature does not cover") {
    Unpacking unpacking;
    std::ofstream(unpacking.files / "part.py") << "print()\n";
    pack(unpacking.files, unpacking.package);
    sign(unpacking.package);
    const auto other = unpacking.platform.folder() / "other";
    fs::create_directory(other);
    fs::copy_file(unpacking.files / program, other / program);
    std::ofstream(other / "evil.so") << "evil";
    pack(other, other.string() + ".zip");
    hideInSignature(unpacking.package, contentsOf(other.string() + ".zip"));
    REQUIRE(unpacking.unpack());
    CHECK(filesIn(unpacking.home / "2.0") == filesIn(unpacking.files));
}

TEST_CASE("A package that is not whole, not ours or leads elsewhere changes nothing") {
    struct Case {
        const char* what;
        std::string command;
        std::string said;
    };
    const auto test = GENERATE_COPY(values<Case>({
        {"a damaged byte",
         "sh -c 'zip -qr0 \"$0\" . && printf b | dd of=\"$0\" bs=1 seek=1500000 conv=notrunc'",
         "Error: -105"},
        {"a damaged byte in what is compressed",
         "sh -c 'zip -qr \"$0\" . && printf bbbb | dd of=\"$0\" bs=1 seek=1500000 conv=notrunc'", "Unzip - "},
        {"a cut end", "sh -c 'zip -qr \"$0\" . && truncate -s -40 \"$0\"'", "Could not read zipfile"},
        {"no archive", "sh -c 'echo \"<html>\" >\"$0\"'", "Could not read zipfile"},
        {"no folders", "zip -qrD", "Could not open destination file"},
        {"a way up", withEntry("'../x'"), "would lie elsewhere"},
        {"a way up through a folder", withEntry("'bin/../../x'"), "would lie elsewhere"},
        {"a way up as on Windows", withEntry("'..' + chr(92) + 'x'"), "would lie elsewhere"},
        {"a place of its own", withEntry("'/x'"), "would lie elsewhere"},
        {"a place on a drive", withEntry("'C:' + chr(92) + 'x'"), "would lie elsewhere"},
        {"a long name", withEntry("'x' * 600"), "no proper name"},
        {"another signer",
         "sh -c '" + built("tools/sign-program") + " tool.exe " + built("authority/service.crt") + ' ' +
             built("authority/service.key") + " && zip -qr \"$0\" .'",
         "another signer"},
        {"no signer", "sh -c 'echo \"#!/bin/sh\" >tool.exe && zip -qr \"$0\" .'", "another signer"},
        {"a program that was changed", "sh -c 'sed -i s/bin/Bin/ tool.exe && zip -qr \"$0\" .'",
         "another signer"},
        {"a library of another signer beside the program",
         "sh -c 'cp /bin/true bin/part && zip -qr \"$0\" .'", "bin/part has another signer"},
        {"a script beside the program", "sh -c 'echo >Part.PS1 && zip -qr \"$0\" .'",
         "Part.PS1 has another signer"},
    }));
    INFO(test.what);
    Unpacking unpacking;
    pack(unpacking.files, unpacking.package, test.command);
    fs::remove_all(unpacking.files);
    CHECK_FALSE(unpacking.unpack());
    CHECK(unpacking.log.count(test.said) == 1);
    const std::map<std::string, std::string> before{
        {"1.0", "folder"}, {std::string("1.0/") + program, "the present one"}, {"downloads", "folder"}};
    CHECK(filesIn(unpacking.home) == before);
    CHECK_FALSE(fs::exists(unpacking.platform.folder() / "x"));
}

TEST_CASE("A disk that takes no more leaves what is there") {
    Unpacking unpacking;
    pack(unpacking.files, unpacking.package);
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit small{1'000'000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const bool isUnpacked = unpacking.unpack();
    setrlimit(RLIMIT_FSIZE, &before);
    CHECK_FALSE(isUnpacked);
    CHECK(unpacking.log.count("Could not write file") == 1);
    CHECK(filesIn(unpacking.home).size() == 3);
}
