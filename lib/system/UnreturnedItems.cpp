#include "system/UnreturnedItems.h"

#include <algorithm>
#include <utility>

#include "text/json/JsonRecord.h"

namespace common {

JSON_RECORD(UnreturnedItems::Item, id, name, isAfterChat, path, earlier, size, replacedTime, user)

namespace {

constexpr char member[] = "items";

} // namespace

UnreturnedItems::UnreturnedItems(ISafeStore& store, std::string key) : _store(store), _key(std::move(key)) {
    rapidjson::Document document;
    const auto kept = _store.getValue(_key);
    if (kept.empty() || persistence::readJson(kept, document)) return;
    persistence::JsonObjectReader(document).read(member, _items);
    _areKept = true;
}

void UnreturnedItems::add(Item item) {
    if (item.isAfterChat) item.earlier = _inChat[item.name];
    _items.push_back(std::move(item));
}

void UnreturnedItems::onChatKnown() {
    for (auto& item : _items) {
        if (!std::exchange(item.isAfterChat, true)) item.earlier = _inChat[item.name];
    }
    if (_areKept) keep();
}

std::string UnreturnedItems::onReturned(const std::string& name, const std::string& idInChat) {
    _inChat[name].push_back(idInChat);
    const auto found = std::find_if(_items.begin(), _items.end(), [&](const Item& item) {
        return item.isAfterChat && item.name == name &&
               std::find(item.earlier.begin(), item.earlier.end(), idInChat) == item.earlier.end();
    });
    if (found == _items.end()) return {};
    for (auto& other : _items) {
        if (other.isAfterChat && other.name == name) other.earlier.push_back(idInChat);
    }
    auto user = std::move(found->user);
    erase(found);
    return user;
}

const UnreturnedItems::Item* UnreturnedItems::find(const std::string& id) const {
    const auto found =
        std::find_if(_items.begin(), _items.end(), [&](const Item& item) { return item.id == id; });
    return found == _items.end() ? nullptr : &*found;
}

void UnreturnedItems::remove(const std::string& id) {
    if (const auto* const item = find(id)) erase(_items.begin() + (item - _items.data()));
}

void UnreturnedItems::erase(std::vector<Item>::iterator item) {
    _items.erase(item);
    if (_areKept) keep();
}

void UnreturnedItems::keep() {
    if (_items.empty()) {
        if (_areKept) _store.removeValue(_key);
        _areKept = _areKept && _store.hasValue(_key);
        return;
    }
    rapidjson::Document document(rapidjson::kObjectType);
    persistence::JsonObjectWriter(document, document.GetAllocator()).write(member, _items);
    _store.setValue(_key, persistence::toJsonText(document));
    // Also after a full disk: the next change has to replace the old content.
    _areKept = true;
}

} // namespace common
