#include "test-port/InputServer.h"

#include <utility>

#include "test-port/TestPort.h"

namespace testport {
namespace {

class InputServer final : public IQDMTerminalInputServer {
public:
    explicit InputServer(std::unique_ptr<IQDMTerminalInputServer> server) : _server(std::move(server)) {}

    bool Start() override { return _server->Start(); }
    void Stop() override { _server->Stop(); }
    DWORD WaitForStop() override { return _server->WaitForStop(); }
    void EnableLocalInput(bool isEnabled) override { _server->EnableLocalInput(isEnabled); }
    void SetLocalInputPriority(bool isOn) override { _server->SetLocalInputPriority(isOn); }
    DWORD OnKeyboardEvent(const CQDMKeyboardEventArgs& event) override {
        const auto result = _server->OnKeyboardEvent(event);
        if (result == QDMSuccess) {
            TestPort::instance().tell(interprocess::ipcmessages::RCEventApplied{
                static_cast<std::uint32_t>(event.character), static_cast<std::uint32_t>(event.key),
                (event.action & 1) != 0});
        }
        return result;
    }
    DWORD OnMouseEvent(const CQDMMouseEventArgs& event) override { return _server->OnMouseEvent(event); }
    DWORD GenerateCtrlAltDel(DWORD guardCode) override { return _server->GenerateCtrlAltDel(guardCode); }
    void SwapAltCmdKeys(bool isOn) override { _server->SwapAltCmdKeys(isOn); }
    void SetRawScancodeMode(bool isOn) override { _server->SetRawScancodeMode(isOn); }
    bool ReleasePressedButtons() override { return _server->ReleasePressedButtons(); }
    bool IsHolding() override { return _server->IsHolding(); }

private:
    const std::unique_ptr<IQDMTerminalInputServer> _server;
};

} // namespace

std::unique_ptr<IQDMTerminalInputServer> createInputServer() {
    return std::make_unique<InputServer>(CreateTerminalInputServer());
}

} // namespace testport
