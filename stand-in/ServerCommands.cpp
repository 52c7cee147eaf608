#include <charconv>

#include "Command.h"
#include "Commands.h"
#include "Link.h"

namespace {

// Returns one open link, or all of them.
std::vector<std::shared_ptr<Socket>> chosenLinks(Service& service, std::string_view which) {
    std::vector<std::shared_ptr<Socket>> chosen;
    for (const auto& [number, link] : service.links) {
        if (which == "all" || which == std::to_string(number)) chosen.push_back(link->shared_from_this());
    }
    if (which != "all" && chosen.empty()) throw Refused("there is no link " + std::string(which));
    return chosen;
}

std::string counted(const std::vector<std::shared_ptr<Socket>>& links) {
    return std::to_string(links.size()) + (links.size() == 1 ? " link\n" : " links\n");
}

std::string status(Service& service, std::string_view, Yield) {
    const auto& behaviour = service.behaviour;
    std::string text;
    if (service.listener.isRefusing()) text += "refuses connections\n";
    if (behaviour.isSilent()) text += "is silent\n";
    if (behaviour.refusal) text += "answers " + std::to_string(behaviour.refusal->status) + '\n';
    if (behaviour.delay.count()) text += "answers after " + std::to_string(behaviour.delay.count()) + " ms\n";
    if (behaviour.echoes) text += "echoes\n";
    int heartbeats = 0;
    for (const auto& device : service.devices.all()) heartbeats += device->heartbeats();
    if (heartbeats > 0) text += "heartbeats: " + std::to_string(heartbeats) + '\n';
    if (service.page.isOpen()) text += "open pages: " + std::to_string(service.page.windows()) + '\n';
    return text + "links: " + std::to_string(service.links.size()) +
           "\nlog batches: " + std::to_string(service.monitoring.batches()) +
           "\nevents: " + std::to_string(service.monitoring.events()) +
           "\ncrash reports: " + std::to_string(service.monitoring.crashReports()) + '\n';
}

std::string links(Service& service, std::string_view, Yield) {
    std::string text;
    for (const auto& [number, link] : service.links)
        text += std::to_string(number) + ' ' + link->name() + '\n';
    return text;
}

std::string sendText(Service& service, std::string_view arguments, Yield) {
    const auto chosen = chosenLinks(service, takeWord(arguments));
    for (const auto& link : chosen) link->send({std::string(arguments), false});
    return "sent on " + counted(chosen);
}

std::string toBytes(std::string_view digits) {
    std::string bytes;
    for (; !digits.empty(); digits.remove_prefix(2)) {
        unsigned char byte = 0;
        const auto begin = digits.data();
        if (digits.size() < 2 || std::from_chars(begin, begin + 2, byte, 16).ptr != begin + 2) {
            throw Refused("bytes are written as pairs of hexadecimal digits");
        }
        bytes += static_cast<char>(byte);
    }
    return bytes;
}

std::string sendBytes(Service& service, std::string_view arguments, Yield) {
    const auto chosen = chosenLinks(service, takeWord(arguments));
    const auto bytes = toBytes(arguments);
    for (const auto& link : chosen) link->send({bytes, true});
    return "sent on " + counted(chosen);
}

std::string flood(Service& service, std::string_view arguments, Yield yield) {
    const auto chosen = chosenLinks(service, takeWord(arguments));
    const auto end =
        std::chrono::steady_clock::now() + std::chrono::seconds(toNumber(takeWord(arguments), 1, 3600));
    const auto bytes = toBytes(arguments);
    std::size_t sent = 0;
    while (std::chrono::steady_clock::now() < end) {
        for (const auto& link : chosen) {
            link->send({bytes, true});
            link->waitForQueue(1, yield);
            sent += bytes.size();
        }
    }
    return std::to_string(sent >> 20) + " MB sent on " + counted(chosen);
}

std::string echo(Service& service, std::string_view, Yield) {
    service.behaviour.echoes = true;
    return "links send back what they receive\n";
}

std::string give(Service& service, std::string_view members, Yield) {
    service.behaviour.parameters = members;
    return members.empty() ? "new sessions get the usual parameters\n"
                           : "new sessions get these parameters too\n";
}

std::string closeLinks(Service& service, std::string_view which, Yield) {
    const auto chosen = chosenLinks(service, which.empty() ? "all" : which);
    for (const auto& link : chosen) link->close();
    return "closing " + counted(chosen);
}

std::string cutLinks(Service& service, std::string_view which, Yield) {
    const auto chosen = chosenLinks(service, which.empty() ? "all" : which);
    if (which.empty()) ++service.behaviour.cuts;
    for (const auto& link : chosen) link->cut();
    return "cut " + counted(chosen);
}

std::string answerWith(Service& service, std::string_view arguments, Yield) {
    const auto status = toNumber(takeWord(arguments), 200, 599);
    if (!arguments.empty() && arguments != "close") throw Refused("only \"close\" can follow the status");
    service.behaviour.refusal = Behaviour::Refusal{status, arguments == "close"};
    return "answers " + std::to_string(status) + '\n';
}

std::string late(Service& service, std::string_view milliseconds, Yield) {
    service.behaviour.delay = std::chrono::milliseconds(toNumber(milliseconds, 0, 3'600'000));
    return "answers after " + std::string(milliseconds) + " ms\n";
}

std::string silent(Service& service, std::string_view, Yield) {
    service.behaviour.setSilent(true);
    return "is silent\n";
}

std::string refuse(Service& service, std::string_view seconds, Yield) {
    std::optional<std::chrono::seconds> time;
    if (!seconds.empty()) time.emplace(toNumber(seconds, 1, 86'400));
    service.listener.refuse(time);
    return "refuses connections\n";
}

std::string back(Service& service, std::string_view, Yield) {
    service.listener.accept();
    service.behaviour.refusal.reset();
    service.behaviour.delay = {};
    service.behaviour.echoes = false;
    service.behaviour.parameters.clear();
    service.behaviour.setSilent(false);
    return "is back\n";
}

std::string tellMachine(Service& service, std::string_view command, Yield yield) {
    return service.machine.tell(command, yield);
}

std::string help(Service&, std::string_view, Yield) {
    return commandHelp();
}

} // namespace

const std::vector<Command> serverCommands = {
    {"status", "", "how it behaves, and what has arrived so far", status, true},
    {"links", "", "the open links", links, true},
    {"send", "LINK TEXT", "send a text message on a link, or on \"all\"", sendText},
    {"send-bytes", "LINK HEX", "send a binary message", sendBytes},
    {"flood", "LINK SECONDS HEX", "send a binary message again and again, as fast as it is read", flood},
    {"echo", "", "send back what arrives on links", echo},
    {"give", "[MEMBERS]", "put \"NoDel\":1 or such into all that a session or an agent begins with", give},
    {"close", "[LINK]", "close all links, or one", closeLinks},
    {"cut", "[LINK]", "the same without a goodbye; all with the files on their way", cutLinks},
    {"answer", "STATUS [close]",
     "answer every request with a page: 503, ..., or 200 as a hotel does; and close the connection",
     answerWith},
    {"late", "MILLISECONDS", "wait before each answer", late},
    {"silent", "", "answer nothing, and say nothing on links", silent},
    {"refuse", "[SECONDS]", "refuse new connections", refuse},
    {"back", "", "behave again", back},
    {"machine", "COMMAND", "let the customer lock the screen, kill a program, ...", tellMachine},
    {"help", "", "this list", help, true},
};
