#include "agent-ui/Controller.h"

#include <catch2/catch.hpp>
#include <vector>

#include "agent-ui/UnattendedUiMain.h"

using namespace interprocess::ipcmessages;
using namespace solvane::unattended;
using helper::ApplicationType;

namespace {

using Calls = std::vector<std::string>;

struct FakeTray final : IUnattendedUiProvider {
    void setConnectionState(ConnectionState state) override {
        calls.push_back("link " + std::to_string(static_cast<int>(state)));
    }
    void credentialsStored() override { calls.push_back("stored"); }
    void credentialsRevoked() override { calls.push_back("revoked"); }
    void sessionStateChanged(bool isRunning) override {
        calls.push_back(isRunning ? "session" : "no session");
    }
    void showProxyCredentialsDialog(
        const std::string& proxy,
        std::function<void(bool, const std::wstring&, const std::wstring&)> onResult) override {
        calls.push_back("proxy " + proxy);
        answerProxy = std::move(onResult);
    }
    void showAppletDownloadMessage(AppletDownloadStatus status) override {
        calls.push_back("download " + std::to_string(static_cast<int>(status)));
    }
    void hideTrayIcon() override {}

    Calls calls;
    std::function<void(bool, const std::wstring&, const std::wstring&)> answerProxy;
};

struct FakeLinks final : interprocess::IIpcController {
    bool start() override { return true; }
    bool send(const ApplicationType& to, const std::string& json) override {
        CHECK(to == ApplicationType::Unattended);
        sent.push_back(*persistence::json_deserialize(json));
        return true;
    }
    void connectToService(const std::string&) override {}
    void disconnectApplication(const ApplicationType&, bool) override {}
    // What is sent so is lost when the agent is away.
    bool sendSync(const ApplicationType&, const std::string&) override { return false; }
    void disable() override {}

    void hear(ApplicationType from, const IpcMessage& message) {
        notify(&interprocess::IIpcControllerClient::onIpcClientMessageReceived, from,
               persistence::json_serialize(message));
    }

    std::vector<IpcMessage> sent;
};

} // namespace

TEST_CASE("The tray shows what its agent tells, and nobody else") {
    FakeTray tray;
    FakeLinks links;
    const auto note = [&](const char* what) { return [&tray, what] { tray.calls.emplace_back(what); }; };
    const Controller controller(tray, links, ApplicationType::Unattended, note("quit"), note("uninstall"));
    const auto from = GENERATE(ApplicationType::Unattended, ApplicationType::ProcessChecker);
    using Link = ConnectionStateChanged::State;
    using Download = AppletDownloadStatus::Status;
    for (const IpcMessage& message : std::vector<IpcMessage>{
             ConnectionStateChanged{Link::Online}, ConnectionStateChanged{Link::Offline},
             ConnectionStateChanged{Link::Reconnecting}, ConnectionStateChanged{static_cast<Link>(9)},
             AutologonCredentialsStored{}, AutologonCredentialsRevoked{}, SessionStateChanged{true},
             AppletDownloadStatus{Download::Failed}, ProxyPasswordRequest{"proxy:3128", {}}, QuitRequest{}}) {
        links.hear(from, message);
    }
    CHECK(tray.calls == (from == ApplicationType::Unattended
                             ? Calls{"link 0", "link 2", "link 1", "stored", "revoked", "session",
                                     "download 2", "proxy proxy:3128", "quit"}
                             : Calls{}));
}

TEST_CASE("What the user does in the tray reaches an agent that comes back") {
    FakeTray tray;
    FakeLinks links;
    auto controller = std::make_unique<Controller>(
        tray, links, ApplicationType::Unattended, [] {}, [] {});
    auto& user = *tray.delegate();
    user.storeCredentials(L"PC\\ann", L"geheim");
    user.revokeCredentials();
    user.joinSession("123456789");
    links.hear(ApplicationType::Unattended, ProxyPasswordRequest{"proxy:3128", {}});
    tray.answerProxy(true, {}, {});
    REQUIRE(links.sent.size() == 4);
    CHECK(std::get<StoreAutologonCredentials>(links.sent[0]).password->value == L"geheim");
    CHECK(std::holds_alternative<RevokeAutologonCredentials>(links.sent[1]));
    CHECK(std::get<CustomerJoinSessionRequest>(links.sent[2]).pinCode == "123456789");
    CHECK(std::get<ProxyPasswordResponse>(links.sent[3]).cancelled);

    // An agent that hangs may have read it, and end without having done it.
    const auto connect = [&] {
        links.notify(&interprocess::IIpcControllerClient::onIpcClientConnected,
                     helper::toString(ApplicationType::Unattended));
    };
    connect();
    REQUIRE(links.sent.size() == 5);
    CHECK(std::holds_alternative<RevokeAutologonCredentials>(links.sent[4]));
    links.hear(ApplicationType::Unattended, AutologonCredentialsRevoked{});
    connect();

    // The dialog may outlive it.
    controller.reset();
    CHECK_FALSE(tray.hasDelegate());
    tray.answerProxy(false, L"ann", L"geheim");
    CHECK(links.sent.size() == 5);
}

TEST_CASE("The About box names the installation of the service that an address belongs to") {
    CHECK(environmentOf("https://stage-help.example") == UnattendedEnvironment::Stage);
    CHECK(environmentOf("https://dev-stage-help.example") == UnattendedEnvironment::Dev);
    CHECK(environmentOf("https://dev01-help.example") == UnattendedEnvironment::Dev);
    CHECK(environmentOf("https://127.0.0.1:8443") == UnattendedEnvironment::Local);
    CHECK(environmentOf("https://help.example") == UnattendedEnvironment::Prod);
    CHECK(environmentOf("") == UnattendedEnvironment::Prod);
}
