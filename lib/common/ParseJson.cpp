#include "common/ParseJson.h"

#include "common/logging/Logger.h"

namespace persistence {

bool parseJson(const std::string& json, rapidjson::Document& document) {
    const auto error = readJson(json, document);
    if (!error) return true;
    common::Logger("persistence::json_deserialize")
        .error("Unable to convert json: *** (%zu bytes), error: %s", json.size(), error);
    return false;
}

} // namespace persistence
