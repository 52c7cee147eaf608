#include "support/SupportSession.h"

#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <stdexcept>

#include "support/Customer.h"
#include "support/UserProxy.h"

namespace {

std::string downloadedClient() {
    return std::string("../users/") + getpwuid(geteuid())->pw_name +
           "/AppData/Local/Veyradesk Remote Support Applet/QDM00000001.tmp";
}

} // namespace

SupportSession::SupportSession(const Installation::Arguments& arguments, const ServerProcess* proxy, Way way,
                               Place place, const std::string& before)
    : client(place == Place::Programs ? "client" : downloadedClient()) {
    if (!before.empty()) client.play(before);
    trustAuthority();
    // With a proxy, use a name that only the proxy knows.
    const std::string host = proxy ? "service.test" : "127.0.0.1";
    if (proxy) setUserProxy("127.0.0.1:" + std::to_string(proxy->port()));
    const auto opened = backend.tell("open 123456");
    const auto session = opened.substr(opened.find("ID ") + 3, 32);
    const auto address = backend.url();
    const auto download = "curl -skH 'Host: " + host + address.substr(address.rfind(':')) + "' '" + address +
                          "/downloadApplet?" + (way == Way::Pin ? "pin=123456" : "session=" + session) +
                          "' > '" + (client.folder() / "params.json").string() + "'";
    if (std::system(download.c_str()) != 0) throw std::runtime_error("failed: " + download);
    if (client.waitForExit(client.start("VeyradeskService.exe", arguments)) != 0u)
        throw std::runtime_error("the client did not start");
}

bool SupportSession::isListedAs(const std::string& state) const {
    return Installation::waitFor([&] { return backend.tell("customers").find(state) != std::string::npos; });
}

bool SupportSession::says(const std::string& text) const {
    return Installation::waitFor([&] { return backend.tell("statuses 1").find(text) != std::string::npos; });
}

std::pair<int, int> SupportSession::copies(const std::string& line) const {
    const auto count = [&](const std::string& text) {
        int number = 0;
        for (auto at = text.find(line); at != std::string::npos; at = text.find(line, at + 1)) ++number;
        return number;
    };
    std::pair<int, int> found;
    Installation::waitFor([&] {
        std::string events;
        for (const auto& event : backend.sessionEvents()) events += event + '\n';
        found = {count(events), count(customer::play("look"))};
        return found.first > 0 && found.second > 0;
    });
    return found;
}

bool SupportSession::hasEnded() const {
    constexpr const char* programs[] = {"VeyradeskService.exe", "VeyradeskUi.exe",
                                        "VeyradeskProcessChecker.exe", "VeyradeskLoggerProcess.exe",
                                        "VeyradeskCrashHandler.exe"};
    return Installation::waitFor([&] {
        return std::all_of(std::begin(programs), std::end(programs),
                           [&](const char* program) { return client.running(program).empty(); });
    });
}

bool SupportSession::isRemoved() const {
    return Installation::waitFor([&] { return !std::filesystem::exists(client.folder()); });
}
