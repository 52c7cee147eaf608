#pragma once

#include <functional>
#include <map>
#include <utility>

namespace solvane::service {

// What is done with the members of one union of the protocol. A row names the member's table:
//
//     UnionHandlers<CustomerCommand, CustomerCommandTraits> commands;
//     commands.on<SetBlankScreen>([](const SetBlankScreen& command) { ... });
//
// Whatever else the handlers are to know follows the table.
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

    // A verified buffer may still name a member and hold none.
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
