#include "platform/machine/Services.h"

#include "platform/state/Database.h"
#include "platform/state/FoldCase.h"

namespace platform {
namespace {

constexpr auto columns =
    "SELECT id, name, display_name, command, dependencies, start, error_control, deleted,"
    " state, controls, exit_code, specific_exit_code, check_point, wait_hint,"
    " automatic, arguments, process, connected, supervisor FROM service ";

std::optional<ProcessKey> toProcess(const std::optional<std::int64_t>& number) {
    return number ? std::optional(ProcessKey::fromNumber(*number)) : std::nullopt;
}

Service readService(const database::Rows& rows) {
    const auto text = [&](int column) { return rows.get<std::wstring>(column); };
    const auto number = [&](int column) { return rows.get<DWORD>(column); };
    const auto flag = [&](int column) { return rows.get<bool>(column); };
    const auto process = [&](int column) { return toProcess(rows.get<std::optional<std::int64_t>>(column)); };
    const SERVICE_STATUS status{
        SERVICE_WIN32_OWN_PROCESS, number(8), number(9), number(10), number(11), number(12), number(13)};
    return {rows.get<ServiceId>(0),
            text(1),
            text(2),
            text(3),
            text(4),
            number(5),
            number(6),
            flag(7),
            status,
            flag(14),
            text(15),
            process(16),
            flag(17),
            process(18)};
}

std::optional<Service> first(database::Rows rows) {
    return rows.next() ? std::optional(readService(rows)) : std::nullopt;
}

} // namespace

std::vector<Service> services() {
    std::vector<Service> services;
    auto rows = database::query(std::string(columns) + "ORDER BY id");
    while (rows.next()) services.push_back(readService(rows));
    return services;
}

std::optional<Service> findService(ServiceId id) {
    return first(database::query(std::string(columns) + "WHERE id = ?", id));
}

std::optional<Service> findService(std::wstring_view name) {
    return first(database::query(std::string(columns) + "WHERE folded = ?", foldCase(name)));
}

std::optional<Service> findService(const ProcessKey& process) {
    return first(database::query(std::string(columns) + "WHERE process = ?", process.number()));
}

} // namespace platform
