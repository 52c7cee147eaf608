#include "text/json/JsonObjectWriter.h"

namespace persistence {

JsonObjectWriter::JsonObjectWriter(JsonValue& target, JsonAllocator& allocator)
    : _target(target), _allocator(allocator) {
    if (!target.IsObject()) target.SetObject();
}

void JsonObjectWriter::add(const char* name, JsonValue& value) {
    _target.AddMember(rapidjson::StringRef(name), value, _allocator);
}

} // namespace persistence
