#include "text/json/JsonObjectReader.h"

namespace persistence {

const JsonValue* JsonObjectReader::find(const char* name) const {
    if (!_source.IsObject()) return nullptr;
    const auto member = _source.FindMember(name);
    return member == _source.MemberEnd() ? nullptr : &member->value;
}

} // namespace persistence
