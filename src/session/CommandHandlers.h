#pragma once

#include <optional>
#include <utility>

#include "common/logging/ILogger.h"
#include "consent/TechnicianRights.h"
#include "session/UnionHandlers.h"

namespace solvane::service {

using consent::Right;

// For a command that neither changes anything nor tells anything about the customer.
inline constexpr std::optional<Right> noRight;

// UnionHandlers for the commands of a technician. Each row names the right that the command needs, and can
// say what happens without the right:
//
//     commands.on<InjectVDKV4Credentials>(Right::Control, [](const auto&) { ... });
template <typename Member, template <typename> class Traits>
class CommandHandlers {
public:
    using Result = typename UnionHandlers<Member, Traits>::Result;

    // Both must outlive the object.
    CommandHandlers(const consent::TechnicianRights& rights, common::ILogger& logger)
        : _rights(rights), _logger(logger) {}

    template <typename Table, typename Handler>
    void on(std::optional<Right> right, Handler handler) {
        on<Table>(right, std::move(handler), [](const Table&) {});
    }
    template <typename Table, typename Handler, typename Refusal>
    void on(std::optional<Right> right, Handler handler, Refusal refuse) {
        _handlers.template on<Table>(
            [this, right, handler = std::move(handler), refuse = std::move(refuse)](const Table& table) {
                if (!right || _rights.may(*right)) return handler(table);
                _logger.warning("This is refused: the customer does not allow it now");
                refuse(table);
            });
    }

    Result handle(Member member, const void* table) const { return _handlers.handle(member, table); }

private:
    const consent::TechnicianRights& _rights;
    common::ILogger& _logger;
    UnionHandlers<Member, Traits> _handlers;
};

} // namespace solvane::service
