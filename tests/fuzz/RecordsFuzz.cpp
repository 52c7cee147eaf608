// The texts that come in from outside as JSON: what processes say to each other, and what the servers tell
// the agent. What can be read is written as what it was.

#include "Examples.h"
#include "agent/BackendMessages.h"
#include "interprocess/IpcMessage.h"
#include "interprocess/queues/Command.h"
#include "platform/media/SignalText.h"

namespace {

using interprocess::ipcmessages::AnyMessage;
using interprocess::ipcmessages::IpcMessage;

// Makes one default record for each alternative of AnyMessage, so a new alternative gets its
// example without a change here.
template <std::size_t... Index>
std::vector<std::string> allRecords(std::index_sequence<Index...>) {
    return {persistence::json_serialize(IpcMessage(std::variant_alternative_t<Index, AnyMessage>()))...};
}

// Tries the text on a fresh record of each type. The results are dropped: most texts fit none of
// the types, and all that counts is that reading survives them.
template <typename... Records>
void readEach(const std::string& text) {
    const auto read = [&](auto record) { solvane::unattended::vdkcommands::fromJson(text, record); };
    (read(Records()), ...);
}

void mustBe(bool holds) {
    if (!holds) std::abort();
}

} // namespace

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maximum,
                                               unsigned seed) {
    // The lambda runs once, when the first mutation is asked for. The texts written by hand are
    // for the readers that AnyMessage does not cover.
    static const Examples examples([] {
        auto all = allRecords(std::make_index_sequence<std::variant_size_v<AnyMessage>>());
        all.push_back(R"({"command":{"id":"aB3","$":"Ping"}})");
        all.push_back(R"({"command":{"to":"a","from":"b","$":"ConnectTo"}})");
        all.push_back(R"({"Type":"DownloadApplet","DownloadUrl":"u","Version":"1","Forced":1})");
        all.push_back(R"({"Type":"Reconnect","Url":"u"})");
        all.push_back(R"({"type": "offer", "data": "v=0"})");
        return all;
    }());
    return examples.mutate(data, size, maximum, seed);
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string text(reinterpret_cast<const char*>(data), size);

    // The input itself is not compared, since it may have other spaces, another order or unknown
    // fields. The first writing settles the form, and reading that and writing it again must
    // change nothing.
    if (const auto message = persistence::json_deserialize(text)) {
        const auto again = persistence::json_serialize(*message);
        const auto reread = persistence::json_deserialize(again);
        mustBe(reread && persistence::json_serialize(*reread) == again);
    }
    interprocess::protocol::Command command;
    if (fromJson(text, command)) {
        const auto again = toJson(command);
        // The command is read over itself, so its first form has to be kept as text before.
        mustBe(fromJson(again, command) && toJson(command) == again);
    }
    using namespace solvane::unattended::vdkcommands;
    readEach<MessageType, DownloadApplet, CompanyTokenAccepted, UpdateYourself, SetDeviceName,
             UpdateDeviceToken, Reconnect>(text);
    // Passed as a C string, the text ends at its first zero byte here, unlike for the readers
    // above.
    platform::media::readSignal(text.c_str());
    return 0;
}
