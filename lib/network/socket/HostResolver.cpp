/*
 * Answers each lookup through its completion: a numeric address at once from the event loop, a
 * name through the system resolver. For a name, the resolver and a timer race on a shared query,
 * and the first to end delivers the result. The completion is never called inside Lookup itself.
 */
#include "network/socket/HostResolver.h"

#include <boost/asio/post.hpp>
#include <boost/asio/steady_timer.hpp>

#include "network/socket/SocketStream.h"

namespace network {
namespace {

using boost::asio::ip::tcp;
using Error = boost::system::error_code;

struct Query {
    Query(boost::asio::io_context& loop, HostResolver::Completion completion)
        : resolver(loop), limit(loop), completion(std::move(completion)) {}

    // Called with the answer and at the time limit. Only the first call counts.
    void finish(const Error& error, const std::vector<ResolvedEndpoint>& endpoints) {
        // After the resolver's answer, this ends the wait for the limit, whose handler then gets
        // an error and does nothing. If the timer has already expired, its handler still comes,
        // but finds no completion.
        limit.cancel();
        if (const auto done = std::exchange(completion, nullptr)) done(error, endpoints);
    }

    tcp::resolver resolver;
    boost::asio::steady_timer limit;
    HostResolver::Completion completion;
};

} // namespace

void HostResolver::Lookup(const std::string& host, std::uint16_t port, std::chrono::milliseconds limit,
                          Completion completion) {
    Error isName;
    const auto address = boost::asio::ip::make_address(host, isName);
    if (!isName) {
        // Posted, so that a caller sees the same order of events for an address as for a name.
        return boost::asio::post(_loop, [=, completion = std::move(completion)] {
            completion({}, {ResolvedEndpoint(address, port)});
        });
    }
    common::Logger("HostResolver").debug("Resolving address %s", host.c_str());
    const auto query = std::make_shared<Query>(_loop, [=](const Error& error, const auto& endpoints) {
        common::Logger logger("HostResolver");
        if (error) {
            logger.error("Address resolution failed when connecting to <%s:%d>; reason: %s", host.c_str(),
                         port, ErrorReason(error).c_str());
        }
        for (std::size_t i = 0; i < endpoints.size(); ++i)
            logger.debug("[%zu]%s", i + 1, endpoints[i].address().to_string().c_str());
        completion(error, endpoints);
    });
    query->limit.expires_after(limit);
    // Both handlers hold the query. After a timeout it lives on until the resolver returns, and
    // that late answer is dropped.
    query->limit.async_wait([query](const Error& error) {
        if (!error) query->finish(boost::asio::error::timed_out, {});
    });
    query->resolver.async_resolve(host, std::to_string(port), tcp::resolver::numeric_service,
                                  [query](const Error& error, const tcp::resolver::results_type& results) {
                                      query->finish(error, {results.begin(), results.end()});
                                  });
}

} // namespace network
