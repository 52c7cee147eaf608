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
// The members are written in this order, under their own names. A record without members needs none, and one
// whose names differ has the same two functions written by hand. Read into a fresh record: a failure may
// leave it half read.
#define JSON_RECORD(Record, ...)             \
    JSON_WRITTEN_RECORD(Record, __VA_ARGS__) \
    JSON_READ_RECORD(Record, __VA_ARGS__)
// For a record that nobody here reads.
#define JSON_WRITTEN_RECORD(Record, ...)                                                   \
    bool toJsonValue(const Record& record, persistence::JsonValue& target,                 \
                     persistence::JsonAllocator& allocator) {                              \
        persistence::JsonObjectWriter members(target, allocator);                          \
        BOOST_PP_SEQ_FOR_EACH(JSON_RECORD_WRITE, _, BOOST_PP_VARIADIC_TO_SEQ(__VA_ARGS__)) \
        return members.ok();                                                               \
    }
// For a record that nobody here writes.
#define JSON_READ_RECORD(Record, ...)                                                     \
    bool fromJsonValue(const persistence::JsonValue& value, Record& record) {             \
        persistence::JsonObjectReader members(value);                                     \
        BOOST_PP_SEQ_FOR_EACH(JSON_RECORD_READ, _, BOOST_PP_VARIADIC_TO_SEQ(__VA_ARGS__)) \
        return value.IsObject() && members.ok();                                          \
    }
#define JSON_RECORD_WRITE(r, _, member) members.write(BOOST_PP_STRINGIZE(member), record.member);
#define JSON_RECORD_READ(r, _, member) members.read(BOOST_PP_STRINGIZE(member), record.member);

namespace persistence {

// A text that is an object with one member, `root`, which holds one of several records. Empty on failure.
template <typename Choice>
std::string serializeUnder(const char* root, const Choice& choice) {
    rapidjson::Document document(rapidjson::kObjectType);
    return JsonObjectWriter(document, document.GetAllocator()).write(root, choice).ok() ? toJsonText(document)
                                                                                        : std::string();
}

// False when the text is no JSON, or `root` no readable record; the destination then keeps its value. So it
// does when there is no such member, which is no failure.
template <typename Choice>
bool deserializeUnder(const char* root, const std::string& json, Choice& destination) {
    rapidjson::Document document;
    return !readJson(json, document) && JsonObjectReader(document).read(root, destination).ok();
}

} // namespace persistence
