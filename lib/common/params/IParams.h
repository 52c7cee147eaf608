#pragma once

#include <cstdint>
#include <filesystem>
#include <set>
#include <string>

#include "common/params/Parameters.h"

namespace common {

// Parameters: texts by name. Only code that puts layers together may use a name that is not in Parameters.h.
class IParams {
public:
    enum class AccessLevel : int { ReadOnly, RemoveOnly, ReadWrite };

    virtual ~IParams() = default;

    std::string getValue(const param::Parameter& parameter, const std::string& defaultValue = {}) const;
    bool getBool(const param::Flag& parameter, bool defaultValue) const;
    std::int32_t getInt(const param::Number& parameter, std::int32_t defaultValue) const;
    bool hasValue(const param::Parameter& parameter) const { return !getValue(parameter).empty(); }
    // `persist` also writes to the registry, where that is a layer.
    bool setValue(const param::Parameter& parameter, const std::string& value, bool persist = false) {
        return setValue(std::string(parameter.name), value, persist);
    }
    bool setBool(const param::Flag& parameter, bool value) { return setValue(parameter, value ? "1" : "0"); }
    bool removeValue(const param::Parameter& parameter) { return removeValue(std::string(parameter.name)); }
    // Writes all parameters into a JSON file, without the excluded ones.
    bool exportToJsonFile(const std::filesystem::path& path, const std::set<std::string>& excluded) const;

    // Keep other threads out between several calls. Only Params has a lock.
    virtual void lock() {}
    virtual void unlock() {}

    virtual AccessLevel accessLevel() const = 0;
    virtual bool isRegistry() const { return false; }
    virtual std::set<std::string> keys() const = 0;
    // One line for each parameter, with its value. It must not go to a log.
    virtual std::string dump() const;
    // The same for a log: every value is "***".
    virtual std::string maskedDump() const;

protected:
    // The texts of a layer, in UTF-8.
    virtual std::string getValue(const std::string& key, const std::string& defaultValue = {}) const = 0;
    virtual bool setValue(const std::string& key, const std::string& value, bool persist = false) = 0;
    virtual bool hasValue(const std::string& key) const = 0;
    virtual bool removeValue(const std::string& key) = 0;

    friend class Params;
    friend class ProcessParams;
};

} // namespace common
