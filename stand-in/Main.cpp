// Plays the servers for the client, for developers and tests. See the help of the program.

#include <sys/resource.h>

#include <boost/asio/io_context.hpp>
#include <boost/asio/signal_set.hpp>
#include <csignal>
#include <cstdio>
#include <cstring>

#include "Commands.h"
#include "Connection.h"
#include "Input.h"
#include "Link.h"
#include "ProgramFolder.h"
#include "text/Number.h"

namespace {

constexpr unsigned short usualPort = 8443;

struct Options {
    std::optional<unsigned short> port;
    bool takesPlain = false;
    bool endsWithInput = false;
    std::string folder;
    std::string machine;
};

void printHelp(std::FILE* out) {
    std::fprintf(out, R"(Stands in for the service's servers on a port of 127.0.0.1, and prints what arrives.

  service [--port N] [--plain] [--keep FOLDER] [--machine FOLDER] [--end-with-input]

  --port N           otherwise 8443, or a free one if that is taken; 0 takes a free one
  --plain            clients may come without TLS too
  --keep FOLDER      keep log batches, their events, crash reports, sessions and devices there
  --machine FOLDER   the simulated machine that the page shows
  --end-with-input   end when the standard input does

It takes links under every path, and these requests:

  GET  /download/NAME?size=BYTES     POST /api/sendEventsV2     log batches
  POST /upload                       POST /api/dump?token=...   crash reports
  POST /Applet/api/Sessions/v1/InitPrivateSession               a customer's PIN
  GET  /downloadApplet?pin=PIN       the same customer's params.json; or ?session=ID,
                                     or neither for a new session with an agent
  GET  /downloadUnattended           the package of the unattended agent, which keeps a link here; also
                                     under /downloadUpdate
  GET  /unattendedSettings?code=CODE what one of them begins with

http://127.0.0.1:8443/ is the technician's page, for a browser on this computer.

Type a command while it runs, or send it: curl --data "answer 503" http://127.0.0.1:8443/control/

%s)",
                 commandHelp().c_str());
}

bool read(int count, char** values, Options& options) {
    for (int i = 1; i < count; ++i) {
        const std::string name = values[i];
        const char* const value = i + 1 < count ? values[i + 1] : nullptr;
        if (name == "--plain") {
            options.takesPlain = true;
        } else if (name == "--end-with-input") {
            options.endsWithInput = true;
        } else if (name == "--keep" && value) {
            options.folder = values[++i];
        } else if (name == "--machine" && value) {
            options.machine = values[++i];
        } else if (name == "--port" && value) {
            const auto port = text::toNumber<unsigned short>(values[++i]);
            if (!port) return false;
            options.port = *port;
        } else {
            return false;
        }
    }
    return true;
}

// Each client needs a file descriptor. The usual limit is 1024.
void allowManyClients() {
    rlimit limit{};
    if (getrlimit(RLIMIT_NOFILE, &limit) != 0) return;
    limit.rlim_cur = limit.rlim_max;
    setrlimit(RLIMIT_NOFILE, &limit);
}

void run(const Options& options) {
    // A TLS handshake needs a large stack. Only the used part costs memory.
    const boost::coroutines::attributes stackSize(256 << 10);
    net::io_context context(1);
    const auto service = std::make_shared<Service>(context.get_executor(), options.folder);
    service->takesPlain = options.takesPlain;
    if (!options.machine.empty()) service->machine.choose(options.machine);
    if (!options.folder.empty()) std::filesystem::create_directories(options.folder);
    const auto authority = programFolder().parent_path() / "authority";
    service->tls.use_certificate_chain_file(authority / "service.crt");
    service->tls.use_private_key_file(authority / "service.key", net::ssl::context::pem);

    const auto take = [&](tcp::socket socket) {
        net::spawn(
            context,
            [service, socket = std::move(socket)](Yield yield) mutable {
                serve(service, std::move(socket), yield);
            },
            stackSize);
    };
    try {
        service->listener.open(options.port.value_or(usualPort), take);
    } catch (const beast::system_error& error) {
        if (options.port || error.code() != net::error::address_in_use) throw;
        service->listener.open(0, take);
    }
    std::printf("The service is at https://127.0.0.1:%u; \"help\" lists what you can tell it.\n",
                service->listener.port());

    net::signal_set signals(context, SIGINT, SIGTERM);
    signals.async_wait([&](beast::error_code, int) { context.stop(); });
    const Input input(
        [&](std::string line) {
            net::spawn(context, [service, line = std::move(line)](Yield yield) {
                try {
                    std::printf("%s", obey(*service, line, yield).c_str());
                } catch (const std::runtime_error& error) {
                    std::printf("%s\n", error.what());
                }
            });
        },
        [&] {
            // After the commands that were entered before the end of the input.
            if (options.endsWithInput) net::post(context, [&] { context.stop(); });
        });
    context.run();

    // Gives the links time to say goodbye.
    context.restart();
    service->listener.refuse();
    for (const auto& [number, link] : service->links) link->close();
    service->page.close();
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(1);
    while (!service->links.empty() && std::chrono::steady_clock::now() < end) context.run_one_until(end);
}

} // namespace

int main(int count, char** values) {
    Options options;
    if (count == 2 && (!std::strcmp(values[1], "--help") || !std::strcmp(values[1], "-h"))) {
        printHelp(stdout);
        return 0;
    }
    if (!read(count, values, options)) {
        printHelp(stderr);
        return 2;
    }
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    // The program goes on when the reader of its output ends, and when it runs in the background of a
    // terminal.
    std::signal(SIGPIPE, SIG_IGN);
    std::signal(SIGTTIN, SIG_IGN);
    allowManyClients();
    try {
        run(options);
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "service: %s\n", error.what());
        return 1;
    }
}
