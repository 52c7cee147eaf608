#include "system/SignCertificate.h"

#include <catch2/catch.hpp>
#include <cstdlib>
#include <fstream>
#include <iterator>

#include "platform/security/FileSignature.h"
#include "support/Built.h"
#include "support/Contents.h"
#include "support/TestMachine.h"

using common::util::getSignCertificate;
using platform::FileSignature;

namespace {

struct Signer {
    platform::openssl::Key key{EVP_EC_gen("P-256")};
    platform::openssl::Certificate certificate{X509_new()};

    // All signers have the same name and serial number: who wants to pass for another can choose both.
    Signer() {
        auto* name = X509_get_subject_name(certificate.get());
        X509_NAME_add_entry_by_txt(name, "CN", MBSTRING_ASC, reinterpret_cast<const unsigned char*>("Signer"),
                                   -1, -1, 0);
        X509_set_issuer_name(certificate.get(), name);
        ASN1_INTEGER_set(X509_get_serialNumber(certificate.get()), 1);
        X509_gmtime_adj(X509_getm_notBefore(certificate.get()), 0);
        X509_gmtime_adj(X509_getm_notAfter(certificate.get()), 3600);
        X509_set_pubkey(certificate.get(), key.get());
        X509_sign(certificate.get(), key.get(), EVP_sha256());
    }
};

struct ProgramFolder : TestMachine {
    std::filesystem::path write(const std::string& name, const std::string& content) const {
        std::ofstream(folder() / name, std::ios::binary) << content;
        return folder() / name;
    }

    std::filesystem::path write(const std::string& name, const std::string& content,
                                const Signer& signer) const {
        const auto path = write(name, content);
        REQUIRE(FileSignature::sign(path, signer.certificate.get(), signer.key.get()));
        return path;
    }
};

} // namespace

TEST_CASE("a signed program runs, and names its signer") {
    const ProgramFolder programs;
    const Signer signer;
    const auto one = programs.write("true", contentsOf("/bin/true"), signer);
    const auto other = programs.write("other", "another program", signer);

    std::filesystem::permissions(one, std::filesystem::perms::owner_all);
    CHECK(std::system(one.c_str()) == 0);
    CHECK_FALSE(getSignCertificate(one).empty());
    CHECK(getSignCertificate(one) == getSignCertificate(other));

    const auto foreign = programs.write("foreign", "another program", Signer());
    CHECK_FALSE(getSignCertificate(foreign).empty());
    CHECK(getSignCertificate(foreign) != getSignCertificate(one));
}

TEST_CASE("signing again replaces the signature") {
    const ProgramFolder programs;
    const Signer first, second;
    const auto program = programs.write("program", "program", first);
    const auto size = std::filesystem::file_size(program);
    const auto signedByFirst = getSignCertificate(program);

    REQUIRE(FileSignature::sign(program, second.certificate.get(), second.key.get()));
    CHECK(getSignCertificate(program) != signedByFirst);
    CHECK(std::filesystem::file_size(program) <
          size + 8); // the length of a signature varies by a byte or two
    REQUIRE(FileSignature::sign(program, first.certificate.get(), first.key.get()));
    CHECK(getSignCertificate(program) == signedByFirst);
}

TEST_CASE("a program with one changed, missing or added byte has no signer") {
    const ProgramFolder programs;
    const auto content = contentsOf(programs.write("program", "a short program", Signer()));

    for (std::size_t i = 0; i < content.size(); ++i) {
        auto changed = content;
        changed[i] ^= 1 << i % 8;
        INFO("byte " << i << " of " << content.size());
        REQUIRE(getSignCertificate(programs.write("changed", changed)).empty());
        REQUIRE(getSignCertificate(programs.write("cut", content.substr(0, i))).empty());
        REQUIRE(getSignCertificate(programs.write("headless", content.substr(i + 1))).empty());
    }
    CHECK(getSignCertificate(programs.write("longer", content + '\0')).empty());
    CHECK(getSignCertificate(programs.write("foreign", "other" + content)).empty());
}

TEST_CASE("what is not signed has no signer") {
    const ProgramFolder programs;
    CHECK(getSignCertificate(programs.write("plain", "a program")).empty());
    CHECK(getSignCertificate(programs.folder()).empty());
    CHECK(getSignCertificate(programs.folder() / "missing").empty());
    CHECK(getSignCertificate({}).empty());
}

TEST_CASE("all programs and libraries of an installation have one signer") {
    const std::filesystem::path installation = built("bin");
    const auto signer = getSignCertificate(installation / "VeyradeskProcessChecker.exe");
    CHECK_FALSE(signer.empty());
    for (const auto& file : std::filesystem::directory_iterator(installation)) {
        INFO(file.path());
        CHECK(getSignCertificate(file) == signer);
    }
}
