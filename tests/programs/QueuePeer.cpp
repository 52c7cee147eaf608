// Speaks with the client over its message queues, and knows nothing of it but what lies in them: the queue
// library's files in the folder of the first argument, and the bytes of a frame. It plays "AttendedUi" to the
// "Attended" of the installation "test", and writes to its file 3 what it has
// waited for.
#define BOOST_INTERPROCESS_SHARED_DIR_FUNC
#define BOOST_INTERPROCESS_ENABLE_TIMEOUT_WHEN_LOCKING
// A lock on a queue that stays taken for 500 ms throws, instead of blocking for ever after its
// holder has died.
#define BOOST_INTERPROCESS_TIMEOUT_WHEN_LOCKING_DURATION_MS 500
#include <boost/interprocess/detail/workaround.hpp>
#undef BOOST_INTERPROCESS_POSIX_SHARED_MEMORY_OBJECTS
#include <boost/date_time/posix_time/posix_time_types.hpp>
#include <boost/interprocess/ipc/message_queue.hpp>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <thread>

using namespace boost::interprocess;

namespace {

std::string folder;

void say(const std::string& line) {
    dprintf(3, "%s\n", line.c_str());
}

// Writes the lowest byte first: number(300, 4) gives 2C 01 00 00.
std::string number(std::uint64_t value, int bytes) {
    std::string text;
    for (; bytes > 0; --bytes, value >>= 8) text += static_cast<char>(value & 0xFF);
    return text;
}

std::string text(const std::string& value) {
    return number(value.size(), 4) + value;
}

// Behind the two names come 11 bytes: sync, eight of id, toListener and a last flag, here 0. The
// payload follows behind its own length.
std::string frame(const std::string& to, const std::string& payload, bool sync, int id, bool toListener) {
    return text("AttendedUi") + text(to) + number(sync, 1) + number(id, 8) + number(toListener, 1) +
           number(0, 1) + text(payload);
}

// Opens the client's queue anew each time, which throws while there is none. A full queue is tried
// again every 5 ms, without limit.
void send(const std::string& bytes) {
    message_queue inbox(open_only, "test_Attended");
    while (!inbox.try_send(bytes.data(), bytes.size(), 0))
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
}

// Answers every Ping on the way.
void waitFor(message_queue& own, const std::string& expected) {
    std::string buffer(16'384, '\0');
    while (true) {
        std::size_t size = 0;
        unsigned priority = 0;
        // Set anew for each message, so the 20 seconds limit the silence between two messages and
        // not the whole wait.
        const auto deadline =
            boost::posix_time::microsec_clock::universal_time() + boost::posix_time::seconds(20);
        if (!own.timed_receive(buffer.data(), buffer.size(), size, priority, deadline)) {
            say("nothing with " + expected);
            std::exit(1);
        }
        const std::string bytes = buffer.substr(0, size);
        // The two names, the flags and the number.
        const std::string start = text("Attended") + text("AttendedUi");
        // The 15 are 11 bytes of flags and number and 4 of the payload's length. The names take 12
        // + 14 = 26, so the payload starts at 41.
        const std::string payload = bytes.substr(start.size() + 15);
        const bool isAcknowledgement = bytes[start.size()] == 1 && bytes[start.size() + 10] == 1;
        if (bytes.compare(0, start.size(), start) != 0) say("That is for somebody else.");
        // Swaps only the 10 characters of the type, so the Pong keeps the rest of its Ping. A Ping
        // is answered even if it is what the caller waits for.
        if (const auto ping = payload.find(R"("$":"Ping")"); ping != std::string::npos) {
            std::string answer = payload;
            send(frame("Attended", answer.replace(ping, 10, R"("$":"Pong")"), false, 1, false));
        }
        if (payload.find("ConnectRejected") != std::string::npos) {
            say("rejected");
            std::exit(0);
        }
        if (payload.find(expected) == std::string::npos) continue;
        return say((isAcknowledgement ? "acknowledged " : "") + expected);
    }
}

// The argument lands in a string within a string, so it must have no quotes or backslashes.
std::string data(const std::string& json) {
    return R"({"command":{"json":"{\"data\":{\"id\":\"0123456789\",\"json\":\")" + json +
           R"(\",\"$\":\"Message\"}}","$":"Data"}})";
}

} // namespace

void boost::interprocess::ipcdetail::get_shared_dir(std::string& result) {
    result = folder;
}

int main(int argc, char** argv) {
    if (argc < 2) return 1;
    folder = argv[1];
    // A leftover would make create_only throw. The own queue has to exist before ConnectTo goes
    // out, or there is nowhere to answer to.
    message_queue::remove("test_AttendedUi");
    message_queue own(create_only, "test_AttendedUi", 100, 16'384);

    send(frame("Attended", R"({"command":{"to":"Attended","from":"AttendedUi","$":"ConnectTo"}})", false, 1,
               true));
    waitFor(own, "ConnectAccepted");
    waitFor(own, "Ping");

    // Each costs a line in the log, and nothing else.
    const auto whole = frame("Attended", data("cut"), false, 2, false);
    send("");
    // These end within the first length (1 and 3), the sender's name (7), the receiver's name (20)
    // and the payload's length (40).
    for (const std::size_t size : {1, 3, 7, 20, 40}) send(whole.substr(0, size));
    // Claims a name of 4,294,967,295 bytes, of which 10 follow.
    send(number(0xFFFFFFFF, 4) + "AttendedUi");
    send(frame("ProcessChecker", data("not-yours"), false, 3, false));
    send(frame("Attended", std::string(16'000, '['), false, 4, false));
    send(frame("Attended", R"({"command":{"id":5,"$":"Ping"}})", false, 5, false));
    for (int i = 0; i < 300; ++i) send(frame("Attended", "no command", i % 2 == 0, i, i % 3 == 0));

    // The answer to this shows that the client still works after all of the above.
    send(frame("Attended", data("hello"), false, 6, false));
    waitFor(own, "welcome");
    send(frame("Attended", data("are-you-there"), true, 7, false));
    waitFor(own, "are-you-there");
    send(frame("Attended", R"({"command":{"$":"Disconnect"}})", false, 8, false));
    waitFor(own, "Shutdown");
}
