#pragma once

#include <string>

#include <boost/preprocessor/seq/for_each.hpp>
#include <boost/preprocessor/stringize.hpp>
#include <boost/preprocessor/variadic/to_seq.hpp>

#include "text/json/JsonObjectReader.h"
#include "text/json/JsonObjectWriter.h"

// The one line that a record needs for its JSON form, in a .cpp and in the record's own namespace:
//
//     JSON_RECORD(OpenUrlRequest, browser, url)
//
// The members are written in this order, under their own names. A record without members needs no such line.
// For a record with other names in JSON, write the two functions by hand. Always read into a new record:
// after a failure it may be half read.
#define JSON_RECORD(Record, ...)             \
    JSON_WRITTEN_RECORD(Record, __VA_ARGS__) \
    JSON_READ_RECORD(Record, __VA_ARGS__)
// For a record that the client only writes.
#define JSON_WRITTEN_RECORD(Record, ...)                                                   \
    bool toJsonValue(const Record& record, persistence::JsonValue& target,                 \
                     persistence::JsonAllocator& allocator) {                              \
        persistence::JsonObjectWriter members(target, allocator);                          \
        BOOST_PP_SEQ_FOR_EACH(JSON_RECORD_WRITE, _, BOOST_PP_VARIADIC_TO_SEQ(__VA_ARGS__)) \
        return members.ok();                                                               \
    }
// For a record that the client only reads.
#define JSON_READ_RECORD(Record, ...)                                                     \
    bool fromJsonValue(const persistence::JsonValue& value, Record& record) {             \
        persistence::JsonObjectReader members(value);                                     \
        BOOST_PP_SEQ_FOR_EACH(JSON_RECORD_READ, _, BOOST_PP_VARIADIC_TO_SEQ(__VA_ARGS__)) \
        return value.IsObject() && members.ok();                                          \
    }
#define JSON_RECORD_WRITE(r, _, member) members.write(BOOST_PP_STRINGIZE(member), record.member);
#define JSON_RECORD_READ(r, _, member) members.read(BOOST_PP_STRINGIZE(member), record.member);

namespace persistence {

// Reads a JSON object with one member, `root`, that holds one of several records. Returns an empty choice on
// failure.
template <typename Choice>
std::string serializeUnder(const char* root, const Choice& choice) {
    rapidjson::Document document(rapidjson::kObjectType);
    return JsonObjectWriter(document, document.GetAllocator()).write(root, choice).ok() ? toJsonText(document)
                                                                                        : std::string();
}

// Returns false when the text is no JSON or `root` is no readable record. The destination then keeps its
// value. It also keeps it when there is no member `root`, which is no failure.
template <typename Choice>
bool deserializeUnder(const char* root, const std::string& json, Choice& destination) {
    rapidjson::Document document;
    return !readJson(json, document) && JsonObjectReader(document).read(root, destination).ok();
}

} // namespace persistence
