#include "Service.h"

#include "Link.h"

namespace {

constexpr std::size_t keptArrivals = 200;

// The time as JavaScript counts it.
std::int64_t milliseconds(std::chrono::system_clock::time_point time) {
    return std::chrono::duration_cast<std::chrono::milliseconds>(time.time_since_epoch()).count();
}

} // namespace

Service::Service(const net::any_io_executor& executor, const std::filesystem::path& folder)
    : behaviour(executor),
      monitoring(folder),
      listener(executor, [this] { tellState(); }),
      sessions(page, folder),
      devices(page, folder),
      machine(executor, page) {
    page.greet([this](const auto& tell) {
        tell(state());
        for (const auto& arrival : _arrivals) tell(arrival);
    });
}

void Service::report(const Arrival& arrival) {
    print(arrival);
    _arrivals.push_back({{"event", "arrival"},
                         {"time", milliseconds(std::chrono::system_clock::now())},
                         {"what", arrival.what},
                         {"name", arrival.name},
                         {"size", arrival.size.value_or(0)},
                         {"note", arrival.note}});
    page.tell(_arrivals.back());
    if (_arrivals.size() > keptArrivals) _arrivals.pop_front();
}

void Service::tellState() {
    if (page.isOpen()) page.tell(state());
}

Json Service::state() const {
    std::vector<Json> open;
    for (const auto& [number, link] : links) {
        open.push_back({{"number", number}, {"name", link->name()}, {"since", milliseconds(link->since())}});
    }
    return {{"event", "servers"},
            {"links", open},
            {"refuses", listener.isRefusing()},
            {"silent", behaviour.isSilent()},
            {"status", behaviour.refusal ? behaviour.refusal->status : 0},
            {"delay", behaviour.delay.count()},
            {"echoes", behaviour.echoes}};
}
