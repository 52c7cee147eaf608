#include "common/params/JsonFileParams.h"

#include <rapidjson/prettywriter.h>
#include <rapidjson/stringbuffer.h>

#include <boost/assert.hpp>
#include <cmath>
#include <filesystem>
#include <iterator>

#include "common/Files.h"
#include "text/Number.h"
#include "text/Text.h"
#include "text/json/Json.h"

namespace common {

namespace fs = std::filesystem;

namespace {

constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";

// The client's own files have fewer levels.
constexpr int mostLevels = 10;

// Six significant digits, whatever the locale.
std::string toText(double number) {
    char digits[32];
    const auto end =
        std::to_chars(std::begin(digits), std::end(digits), number, std::chars_format::general, 6).ptr;
    return {digits, end};
}

template <typename Value>
std::string toText(const Value& value) {
    switch (value.GetType()) {
        case rapidjson::kNullType:
            return {};
        case rapidjson::kFalseType:
            return "false";
        case rapidjson::kTrueType:
            return "true";
        case rapidjson::kStringType:
            return {value.GetString(), value.GetStringLength()};
        case rapidjson::kNumberType:
            return value.IsInt64()    ? std::to_string(value.GetInt64())
                   : value.IsUint64() ? std::to_string(value.GetUint64())
                                      : toText(value.GetDouble());
        default:
            break;
    }
    rapidjson::StringBuffer json;
    rapidjson::PrettyWriter writer(json);
    value.Accept(writer);
    return {json.GetString(), json.GetSize()};
}

// Text is stored as a number only when that gives the same text again. The PIN 012345, version 1.10 and a
// computer called NAN stay texts.
template <typename Value, typename Allocator>
Value toJson(const std::string& key, const std::string& text, Allocator& allocator) {
    if (key != "DeviceName" && key != "Labels") {
        const auto integer = text::toNumber<std::int64_t>(text);
        if (integer && std::to_string(*integer) == text) return Value(*integer);
        const auto large = text::toNumber<std::uint64_t>(text);
        if (large && std::to_string(*large) == text) return Value(*large);
        const auto real = text::toNumber<double>(text);
        if (real && std::isfinite(*real) && toText(*real) == text) return Value(*real);
    }
    return Value(text, allocator);
}

} // namespace

JsonFileParams::JsonFileParams(fs::path path, AccessLevel accessLevel, bool isOldWorse)
    : _path(std::move(path)), _accessLevel(accessLevel), _isOldWorse(isOldWorse), _logger("JsonFileParams") {
    load();
}

void JsonFileParams::load() {
    std::error_code ignored;
    if (!fs::exists(_path, ignored))
        _logger.info("The input file does not exist. Filename: %s", _path.c_str());
    if (_accessLevel == AccessLevel::ReadOnly)
        _logger.debug("Opening input file in read-only mode: %s", _path.c_str());
    if (_path.empty()) {
        _logger.error("The input file path is empty.");
    } else {
        auto content = readFile(_path);
        if (content.compare(0, byteOrderMark.size(), byteOrderMark) == 0)
            content.erase(0, byteOrderMark.size());
        rapidjson::Document parsed;
        if (const auto error = persistence::readJson(content, parsed, mostLevels)) {
            _logger.warning("Parse error occured in file %s, error message: %s", _path.c_str(), error);
        }
        _document.CopyFrom(parsed, _document.GetAllocator());
    }
    if (!_document.IsObject()) {
        _logger.debug("The parsed json is not an object, setting it as an object. Filename: %s",
                      _path.c_str());
        _document.SetObject();
    }
    for (const auto& member : _document.GetObject())
        _texts.emplace(toText(member.name), toText(member.value));
}

std::string JsonFileParams::getValue(const std::string& key, const std::string& defaultValue) const {
    const auto found = _texts.find(key);
    return found == _texts.end() ? defaultValue : found->second;
}

bool JsonFileParams::hasValue(const std::string& key) const {
    return _texts.count(key) != 0;
}

std::set<std::string> JsonFileParams::keys() const {
    std::set<std::string> keys;
    for (const auto& [key, text] : _texts) keys.insert(key);
    return keys;
}

bool JsonFileParams::setValue(const std::string& key, const std::string& value, bool) {
    return setValues({{key, value}});
}

bool JsonFileParams::setValues(const std::map<std::string, std::string>& values) {
    if (_accessLevel != AccessLevel::ReadWrite) {
        for (const auto& [key, value] : values) {
            _logger.warning("JsonParams cannot modify value in read-only mode: %s", key.c_str());
        }
        BOOST_ASSERT_MSG(false, "JsonParams value can't be modified in read-only mode");
        return false;
    }
    for (const auto& [key, value] : values) _isSaved &= !store(key, value);
    return _isSaved || save();
}

void JsonFileParams::forget(const std::string& key) {
    _texts.erase(key);
    while (_document.EraseMember(key)) {
    }
}

bool JsonFileParams::store(const std::string& key, const std::string& value) {
    auto& allocator = _document.GetAllocator();
    auto json = toJson<Document::ValueType>(key, value, allocator);
    const auto member = _document.FindMember(key);
    if (member != _document.MemberEnd() && member->value == json) return false;
    _texts[key] = toText(json);
    if (member != _document.MemberEnd()) {
        member->value = std::move(json);
    } else {
        _document.AddMember(Document::ValueType(key, allocator), std::move(json), allocator);
    }

    if (value.empty()) {
        _logger.error("Cannot find recently added key: %s", key.c_str());
    } else {
        _logger.debug("Value added successfully: %s, ***", key.c_str());
    }
    return true;
}

bool JsonFileParams::removeValue(const std::string& key) {
    if (_accessLevel == AccessLevel::ReadOnly) {
        _logger.warning("JsonParams cannot remove value in read-only mode: %s", key.c_str());
        BOOST_ASSERT_MSG(false, "JsonParams value can't be removed in read-only mode");
        return false;
    }
    if (!hasValue(key)) return false;
    forget(key);
    return save();
}

bool JsonFileParams::save() {
    rapidjson::StringBuffer json;
    rapidjson::PrettyWriter writer(json);
    _document.Accept(writer);
    json.Put('\n');
    _isSaved = replaceFile(_path, {json.GetString(), json.GetSize()});
    if (_isSaved) return true;
    std::error_code ignored;
    if (_isOldWorse) fs::remove(_path, ignored);
    _logger.error("Cannot save content into file: %s", _path.c_str());
    return false;
}

} // namespace common
