#include "platform/state/PendingDeletions.h"

#include <filesystem>
#include <sstream>

#include "platform/state/Registry.h"
#include "text/Text.h"

namespace platform {
namespace {

constexpr auto sessionManager = L"SYSTEM\\CurrentControlSet\\Control\\Session Manager";
constexpr auto pendingDeletions = L"PendingFileRenameOperations";
constexpr std::wstring_view nativePath = L"\\??\\";

std::filesystem::path toPath(std::string native) {
    const auto prefix = text::toUtf8(nativePath);
    return native.rfind(prefix, 0) == 0 ? native.substr(prefix.size()) : native;
}

} // namespace

void deleteAtRestart(const std::wstring& path) {
    database::Transaction transaction;
    const auto key = registry::createKey(registry::localMachine, sessionManager)->id;
    auto list = registry::findValue(key, pendingDeletions)
                    .value_or(registry::Value{pendingDeletions, REG_MULTI_SZ, {}});
    // Remove the final zero of the list, since a new entry follows.
    if (!list.data.empty()) list.data.pop_back();
    const auto entry = text::toUtf8(std::wstring(nativePath) + path);
    list.data.insert(list.data.end(), entry.begin(), entry.end());
    list.data.insert(list.data.end(), 3, 0);
    registry::setValue(key, list);
    transaction.commit();
}

// The list has pairs of a path and its new name. The new name is empty for a deletion.
void deletePendingFiles() {
    const auto key = registry::findKey(registry::localMachine, sessionManager);
    const auto list = key ? registry::findValue(*key, pendingDeletions) : std::nullopt;
    if (!list) return;
    std::istringstream pairs({list->data.begin(), list->data.end()});
    std::string path, newName;
    while (std::getline(pairs, path, '\0') && !path.empty() && std::getline(pairs, newName, '\0')) {
        std::error_code ignored;
        if (newName.empty()) std::filesystem::remove(toPath(path), ignored);
    }
    registry::deleteValue(*key, pendingDeletions);
}

} // namespace platform
