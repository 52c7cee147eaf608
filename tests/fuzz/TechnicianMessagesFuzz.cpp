// What the technician's page says on the data channel: mouse, keys and whatever else a browser can send.

#include "Examples.h"
#include "remote-control/FakeInputServer.h"
#include "remote-control/UserInputApplier.h"
#include "support/ManualTaskQueue.h"

namespace {

// Takes the applier's requests and does nothing. It is static below, since the applier keeps being
// used in all later runs.
struct Owner final : rc::IUserInputApplierDelegate {
    void requestCtrlAltDel() override {}
    void customerControllingAction(bool) override {}
    void sendPing() override {}
};

std::string payload(const std::string& type, const std::string& json) {
    return R"({"payload_type": ")" + type + R"(", "payload": )" + json + '}';
}

} // namespace

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maximum,
                                               unsigned seed) {
    // As with the session's messages, the JSON only describes the examples. The fuzzer works on
    // their binary form.
    static const Examples examples(
        SCHEMA, "rc.datachannel.ToCustomer",
        {payload("MouseEvent", R"({"action": 1, "position": {"x": 0.5, "y": -0.5}, "wheel_delta": 3})"),
         payload("CharacterEvent", R"({"text": "Gr\u00fc\u00dfe"})"),
         payload("TransportKeyEvent", R"({"released": true, "key_code": 65})"),
         payload("SelectMonitor", R"({"monitor_id": 1})"), payload("DataChannelTestPong", "{}"),
         payload("CtrlAltDel", R"({"ignored": false})"),
         payload("KeyboardEvent", R"({"action": 1, "key": 65, "character": 97, "modifier": 1})"),
         payload("DrawRectangle", R"({"x": 1, "y": 1, "width": 9, "height": 9, "red": 255})")});
    return examples.mutate(data, size, maximum, seed);
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static Owner owner;
    // The applier's unique_ptr owns the queue, and likewise the server. The references only let
    // each run reach them, so nothing here may delete them.
    static auto& queue = *new ManualTaskQueue;
    static auto& server = *new rc::FakeInputServer;
    static rc::UserInputApplier applier{std::unique_ptr<common::ITaskQueue>(&queue),
                                        std::unique_ptr<IQDMTerminalInputServer>(&server)};
    // The applier is set up once, in the first run, and its state then passes from input to input.
    static const bool isReady = [] {
        applier.setDelegate(&owner);
        applier.setScreenRects({{0, {100, 200, 900, 800}}});
        const bool isStarted = applier.init(1, 0);
        applier.setShown(true);
        return isStarted;
    }();
    if (!isReady) std::abort();

    // The channel carries Base64. Encoding the input here lets every mutation get past that layer
    // to the message itself, which may still be refused.
    const rc::ReceivedMessage message(common::util::base64Encode(data, size).c_str());
    if (message) applier.onDataChannelMessage(*message);
    // The work that this message left in the queue belongs to this run, so that a crash is blamed
    // on the right input.
    queue.settle();
    // The server is shared by all runs, so its log would grow without end.
    server.log.clear();
    return 0;
}
