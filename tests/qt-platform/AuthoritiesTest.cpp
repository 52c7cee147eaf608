/*
 * Checks which certificate authorities the platform's network classes accept, with real TLS
 * servers on localhost. Two authorities are made with openssl; one is mounted over the system's
 * certificates, the other stays unknown. An HTTP query, a WebSocket and an upload then each
 * connect to a server of their own, and their three verdicts are compared as one array. The mount
 * has to come before the platform and the servers start, so that they see it.
 */
#include <sched.h>
#include <sys/mount.h>

#include <array>
#include <atomic>
#include <catch2/catch.hpp>
#include <cstdlib>
#include <filesystem>
#include <optional>
#include <string>

#include "support/Built.h"
#include "support/ServerProcess.h"
#include "support/TestPlatform.h"

namespace fs = std::filesystem;

namespace {

// The parentheses make the redirection cover a whole chain of commands, not just its last one.
// True only if the chain exits with 0.
bool run(const std::string& command) {
    return std::system(("(" + command + ") > /dev/null 2>&1").c_str()) == 0;
}

// An authority that the build does not know, with a certificate for a server of this computer.
class OtherAuthority {
public:
    OtherAuthority() {
        const auto issued = run("cd " + _folder.string() +
                                " && openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -noenc"
                                " -subj '/CN=Another authority' -keyout ca.key -out ca.crt"
                                " && openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -noenc"
                                " -subj /CN=localhost -addext subjectAltName=DNS:localhost"
                                " -addext basicConstraints=critical,CA:false -CA ca.crt -CAkey ca.key"
                                " -keyout service.key -out service.crt");
        REQUIRE(issued);
    }
    // The folder belongs to this object alone, hence no copies: the first one destroyed would
    // delete the files of the other.
    ~OtherAuthority() { fs::remove_all(_folder); }
    OtherAuthority(const OtherAuthority&) = delete;
    OtherAuthority& operator=(const OtherAuthority&) = delete;

    // Replaces the authorities of this computer's system, for this process and its children. Returns false
    // without the rights for it.
    bool becomeSystems() const {
        const auto certificates = _folder / "certificates";
        fs::create_directory(certificates);
        fs::copy_file(_folder / "ca.crt", certificates / "ca.pem");
        // OpenSSL finds authorities in a folder by links named after a hash of their subject,
        // which this creates.
        REQUIRE(run("openssl rehash " + certificates.string()));
        // The order matters: first an own mount namespace, then private propagation, so that the
        // bind mount doesn't reach the rest of the computer. Without the rights unshare fails, and
        // nothing is mounted.
        return unshare(CLONE_NEWNS) == 0 && mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
               mount(certificates.c_str(), "/etc/ssl/certs", nullptr, MS_BIND, nullptr) == 0;
    }
    // A path without its ending, since the key and the certificate differ only in .key and .crt.
    std::string certificate() const { return _folder / "service"; }

private:
    // mkdtemp writes the name that it chose into the pattern, which is then the folder's path.
    static fs::path makeFolder() {
        auto pattern = (fs::temp_directory_path() / "authority-XXXXXX").string();
        REQUIRE(mkdtemp(pattern.data()));
        return pattern;
    }

    const fs::path _folder = makeFolder();
};

// Whether an HTTP query, a WebSocket and an upload trust a server with this certificate. Each has a separate
// server, since a server handles one connection at a time.
std::array<bool, 3> areSatisfied(TestPlatform& platform, const std::string& certificate) {
    const auto queried = startTlsServer(certificate), linked = startTlsServer(certificate),
               filled = startTlsServer(certificate);
    const auto address = [](const ServerProcess& server) {
        return "https://localhost:" + std::to_string(server.port());
    };
    const auto query = platform->createHttpQuery();
    // Empty until the query has finished, which tells a failure from an answer still to come.
    std::optional<bool> result;
    query->setUrl(address(queried) + "/configuration");
    query->setFinishedHandler([&](bool success) { result = success; });
    query->execute();
    REQUIRE(platform.runUntil([&] { return result.has_value(); }));

    // The server does not speak WebSocket, but this only matters after the check of the certificate.
    const auto socket = platform->createWebSocket();
    // Trusted unless a TLS error is reported. The connection ends in both cases, so its end is
    // what to wait for.
    bool isTrusted = true, isOver = false;
    socket->setSslErrorsHandler([&](const auto&) { isTrusted = false; });
    socket->setDisconnectedHandler([&] { isOver = true; });
    socket->open(address(linked) + "/missing");
    REQUIRE(platform.runUntil([&] { return isOver; }));

    const auto upload = platform->createHttpQuery();
    std::atomic<bool> isSent = false;
    // Still true from the WebSocket; without the reset the next wait would end at once.
    isOver = false;
    upload->setUrl(address(filled));
    upload->setUploadProgressHandler([&](const auto&) { isSent = true; });
    upload->setFinishedHandler([&](bool) { isOver = true; });
    upload->transferFile(built("authority/authority.crt"));
    // Progress shows that the server was accepted, so the end of the upload needn't be awaited. A
    // refused upload ends without any.
    REQUIRE(platform.runUntil([&] { return isSent || isOver; }));
    return {*result, isTrusted, isSent};
}

constexpr std::array trusted{true, true, true}, refused{false, false, false};

} // namespace

TEST_CASE("The computer's authorities and the machine's are trusted, and no others") {
    const OtherAuthority systems, strangers;
    // Comes before the platform, since unshare affects only the calling thread and what it starts
    // afterwards.
    const bool knowsSystems = systems.becomeSystems();
    TestPlatform platform;
    trustAuthority();
    CHECK(areSatisfied(platform, "service") == trusted);
    if (knowsSystems) {
        CHECK(areSatisfied(platform, systems.certificate()) == trusted);
    } else {
        WARN("the computer's authorities can't be played here");
    }
    // Made just like the other authority but never mounted, so a refusal can only come from its
    // being unknown.
    CHECK(areSatisfied(platform, strangers.certificate()) == refused);
}
