#pragma once

#include <rapidjson/document.h>

#include <filesystem>
#include <map>
#include <unordered_map>

#include "common/logging/Logger.h"
#include "common/params/IParams.h"

namespace common {

// The parameters in a JSON file. Each change writes the file at once. A file that is missing, broken, too
// long or nested too deeply gives no parameters.
class JsonFileParams final : public IParams {
public:
    // A relative path begins at the current directory, which is the client's work folder. With `isOldWorse`,
    // the file is removed when it can't be replaced.
    JsonFileParams(std::filesystem::path path, AccessLevel accessLevel, bool isOldWorse = false);

    using IParams::getValue;
    using IParams::hasValue;
    using IParams::removeValue;
    using IParams::setValue;
    AccessLevel accessLevel() const override { return _accessLevel; }
    std::string getValue(const std::string& key, const std::string& defaultValue = {}) const override;
    // Text that is a number is stored as one.
    bool setValue(const std::string& key, const std::string& value, bool persist = false) override;
    bool hasValue(const std::string& key) const override;
    bool removeValue(const std::string& key) override;
    std::set<std::string> keys() const override;

    // Sets several values and writes the file once.
    bool setValues(const std::map<std::string, std::string>& values);
    // Removes a value from memory. The next change writes the file without it.
    void forget(const std::string& key);

private:
    // This allocator frees replaced values: they change for as long as the client runs.
    using Document = rapidjson::GenericDocument<rapidjson::UTF8<>, rapidjson::CrtAllocator>;

    void load();
    // Returns false when the value is the same already.
    bool store(const std::string& key, const std::string& value);
    bool save();

    const std::filesystem::path _path;
    const AccessLevel _accessLevel;
    const bool _isOldWorse;
    Logger _logger;
    // The file's content in its order, and each value as text for quick reading.
    Document _document;
    std::unordered_map<std::string, std::string> _texts;
    // False after a failed write: the next one then writes these changes, too.
    bool _isSaved = true;
};

} // namespace common
