#pragma once

#include <functional>
#include <map>
#include <utility>

namespace solvane::service {

// The handlers for the members of a union of the protocol. Each row names the table of a member:
//
//     UnionHandlers<CustomerCommand, CustomerCommandTraits> commands;
//     commands.on<SetBlankScreen>([](const SetBlankScreen& command) { ... });
//
// `Context` are further arguments of each handler.
template <typename Member, template <typename> class Traits, typename... Context>
class UnionHandlers {
public:
    enum class Result { Handled, NoHandler, TableMissing };

    template <typename Table, typename Handler>
    void on(Handler handler) {
        constexpr Member member = Traits<Table>::enum_value;
        _handlers[member] = [handler = std::move(handler)](const void* table, Context... context) {
            handler(*static_cast<const Table*>(table), context...);
        };
    }

    // A verified buffer can still name a member whose table is missing.
    Result handle(Member member, const void* table, Context... context) const {
        const auto found = _handlers.find(member);
        if (found == _handlers.end()) return Result::NoHandler;
        if (!table) return Result::TableMissing;
        found->second(table, context...);
        return Result::Handled;
    }

private:
    std::map<Member, std::function<void(const void* table, Context... context)>> _handlers;
};

} // namespace solvane::service
