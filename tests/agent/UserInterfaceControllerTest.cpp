// The agent's side of the link to its tray.

#include "agent/UserInterfaceController.h"

#include <catch2/catch.hpp>

#include "common/params/ComputerParams.h"
#include "session/TestSession.h"
#include "support/TestMachine.h"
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

TEST_CASE("The tray offers its user what they have stored to sign in with, and to nobody else") {
    const TestMachine machine;
    common::ComputerParams params;
    const auto store = common::createSafeStore(params);
    TrayLink link;
    const solvane::unattended::UserInterfaceController agent(*store, link, params);
    const auto isOfferedAfter = [&](const std::wstring& user) {
        using interprocess::IIpcControllerClient;
        link.notify(&IIpcControllerClient::onIpcClientMessageReceived, ApplicationType::UnattendedUi,
                    persistence::json_serialize(StoreAutologonCredentials{
                        Sensitive<std::wstring>{user}, Sensitive<std::wstring>{L"Sesam"}}));
        link.heard.clear();
        link.notify(&IIpcControllerClient::onIpcClientConnected, "UnattendedUi");
        return !link.heard.empty();
    };
    CHECK_FALSE(isOfferedAfter(L"OFFICE\\Bertha"));
    CHECK(isOfferedAfter(common::wts::GetServedUserName()));
    // Who has stored theirs later has taken nobody's away.
    CHECK(isOfferedAfter(L"OFFICE\\Bertha"));
}
