// The agent's side of the link to its tray.

#include "agent/UserInterfaceController.h"

#include <catch2/catch.hpp>

#include "common/params/ComputerParams.h"
#include "session/TestSession.h"
#include "support/TestMachine.h"
#include "system/AutologonCredentials.h"
#include "system/Sessions.h"

using namespace interprocess::ipcmessages;
using helper::ApplicationType;

namespace {

struct TrayLink final : testsession::FakeLinks {
    bool sendSync(const ApplicationType&, const std::string& json) override {
        heard.push_back(*persistence::json_deserialize(json));
        return true;
    }

    std::vector<IpcMessage> heard;
};

} // namespace

TEST_CASE("The tray offers its user what they have stored to sign in with, and touches nobody else's") {
    const TestMachine machine;
    common::ComputerParams params;
    const auto store = common::createSafeStore(params);
    TrayLink link;
    const solvane::unattended::UserInterfaceController agent(*store, link, params);
    const auto isOffered = [&] {
        link.heard.clear();
        link.notify(&interprocess::IIpcControllerClient::onIpcClientConnected, "UnattendedUi");
        return !link.heard.empty();
    };
    common::AutologonCredentials credentials(*store);
    credentials.keep(L"OFFICE\\Bertha", L"Sesam");
    CHECK_FALSE(isOffered());
    // Anybody's tray can name somebody else.
    link.notify(&interprocess::IIpcControllerClient::onIpcClientMessageReceived,
                ApplicationType::UnattendedUi,
                persistence::json_serialize(StoreAutologonCredentials{
                    Sensitive<std::wstring>{L"OFFICE\\Bertha"}, Sensitive<std::wstring>{L"wrong"}}));
    CHECK(isOffered());
    credentials.forget(common::wts::GetServedUserName());
    REQUIRE(credentials.all().size() == 1u);
    CHECK(credentials.all().front().password == L"Sesam");
}

TEST_CASE("Who has closed the question for a proxy's password is not asked again, and the next user is") {
    const TestMachine machine;
    common::ComputerParams params;
    const auto store = common::createSafeStore(params);
    TrayLink link;
    solvane::unattended::UserInterfaceController agent(*store, link, params);
    const auto isAsked = [&] {
        link.heard.clear();
        agent.send(ProxyPasswordRequest{"proxy:3128", {}});
        return !link.heard.empty();
    };
    CHECK(isAsked());
    link.notify(&interprocess::IIpcControllerClient::onIpcClientMessageReceived,
                ApplicationType::UnattendedUi,
                persistence::json_serialize(ProxyPasswordResponse{{}, {}, {}, true}));
    CHECK_FALSE(isAsked());
    link.notify(&interprocess::IIpcControllerClient::onIpcClientConnected, "UnattendedUi");
    CHECK(isAsked());
}
