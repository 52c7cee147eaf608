#pragma once

#include <rapidjson/document.h>

#include <filesystem>
#include <map>
#include <unordered_map>

#include "common/logging/Logger.h"
#include "common/params/IParams.h"

namespace common {

// The parameters of a JSON file, one member each. Every change replaces the file at once; a value that is set
// as it stands costs nothing. A file that is missing, broken, huge or deeply nested gives an empty layer.
class JsonFileParams final : public IParams {
public:
    // A relative path is taken from the current directory, which is the work folder of a running client.
    // Where an old content is worse than none, the file goes when it can't be replaced.
    JsonFileParams(std::filesystem::path path, AccessLevel accessLevel, bool isOldWorse = false);

    using IParams::getValue;
    using IParams::hasValue;
    using IParams::removeValue;
    using IParams::setValue;
    AccessLevel accessLevel() const override { return _accessLevel; }
    std::string getValue(const std::string& key, const std::string& defaultValue = {}) const override;
    // Text that reads back the same is stored as a number.
    bool setValue(const std::string& key, const std::string& value, bool persist = false) override;
    bool hasValue(const std::string& key) const override;
    bool removeValue(const std::string& key) override;
    std::set<std::string> keys() const override;

    // Sets all of them and writes the file once.
    bool setValues(const std::map<std::string, std::string>& values);
    // The file is as it was until something is set.
    void forget(const std::string& key);

private:
    // Frees what is replaced: values change for as long as the client runs.
    using Document = rapidjson::GenericDocument<rapidjson::UTF8<>, rapidjson::CrtAllocator>;

    void load();
    // False when the value stands already.
    bool store(const std::string& key, const std::string& value);
    bool save();

    const std::filesystem::path _path;
    const AccessLevel _accessLevel;
    const bool _isOldWorse;
    Logger _logger;
    // What is written, in its order, and for quick reading the text of each value.
    Document _document;
    std::unordered_map<std::string, std::string> _texts;
    // False after a write that failed: the next one is for all that has changed since.
    bool _isSaved = true;
};

} // namespace common
