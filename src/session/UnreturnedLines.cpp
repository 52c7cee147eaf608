#include "session/UnreturnedLines.h"

#include <algorithm>
#include <utility>

#include "text/json/JsonObjectReader.h"
#include "text/json/JsonObjectWriter.h"

namespace solvane::service {
namespace {

constexpr char member[] = "lines";

} // namespace

UnreturnedLines::UnreturnedLines(common::ISafeStore& store, std::string key)
    : _store(store), _key(std::move(key)) {
    rapidjson::Document document;
    const auto kept = _store.getValue(_key);
    if (kept.empty() || persistence::readJson(kept, document)) return;
    persistence::JsonObjectReader(document).readStringList(member, _lines);
    _areKept = true;
}

void UnreturnedLines::forgetSession(common::ISafeStore& store) {
    for (const auto* const key : {chatKey, filesKey}) store.removeValue(key);
}

void UnreturnedLines::remove(const std::string& line) {
    const auto found = std::find(_lines.begin(), _lines.end(), line);
    if (found == _lines.end()) return;
    _lines.erase(found);
    if (_areKept) keep();
}

bool UnreturnedLines::has(const std::string& line) const {
    return std::find(_lines.begin(), _lines.end(), line) != _lines.end();
}

void UnreturnedLines::keep() {
    if (_lines.empty()) {
        if (std::exchange(_areKept, false)) _store.removeValue(_key);
        return;
    }
    rapidjson::Document document(rapidjson::kObjectType);
    persistence::JsonObjectWriter(document, document.GetAllocator()).writeStringList(member, _lines);
    _areKept = _store.setValue(_key, persistence::toJsonText(document));
}

} // namespace solvane::service
