#pragma once

#include <cstdint>
#include <set>
#include <string>

namespace common {

// Configuration by key. Keys and values are UTF-8 text; the typed accessors convert.
class IParams {
public:
    enum class AccessLevel : int { ReadOnly, RemoveOnly, ReadWrite };

    virtual ~IParams() = default;

    // Hold several calls together. Only a stack of layers has a lock.
    virtual void lock() {}
    virtual void unlock() {}

    virtual AccessLevel accessLevel() const = 0;
    virtual bool isRegistry() const { return false; }
    virtual std::string getValue(const std::string& key, const std::string& defaultValue = {}) const = 0;
    // `persist` also writes the registry, where there is one.
    virtual bool setValue(const std::string& key, const std::string& value, bool persist = false) = 0;
    virtual bool hasValue(const std::string& key) const = 0;
    virtual bool removeValue(const std::string& key) = 0;
    virtual std::set<std::string> keys() const = 0;
    // One line for each key, values included: never for a log.
    virtual std::string dump() const;
    // The dump as a log may show it: keys only, every value as "***".
    virtual std::string maskedDump() const;

    // Any number but 0 is true. Text that is no number is false, and so is "true".
    bool getBool(const std::string& key, bool defaultValue) const;
    std::int32_t getInt(const std::string& key, std::int32_t defaultValue) const;
    std::int32_t getLong(const std::string& key, std::int32_t defaultValue) const;
    bool setBool(const std::string& key, bool value);

    // Copies every key but the excluded ones into a JSON parameter file, which is written once, whole.
    bool exportToJsonFile(const std::wstring& path, const std::set<std::string>& excludedKeys) const;
    // Copies those of the keys that have a value into the writable layers.
    void persistKeys(const std::set<std::string>& keys);
};

} // namespace common
