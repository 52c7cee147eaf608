// A file with parameters, from the servers or damaged on the disk. After a change it still has what was in
// it.

#include <cstdlib>
#include <fstream>
#include <map>

#include "Examples.h"
#include "common/params/JsonFileParams.h"
#include "support/TestMachine.h"

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maximum,
                                               unsigned seed) {
    // These are raw literals, so the escapes, among them a surrogate pair, reach the parser as
    // they stand.
    static const Examples examples(
        {R"({"SessionId":"4711","Port":8443,"ChatEnabled":1,"List":[1,{"a":null}]})",
         R"({"a":"Gr\u00fc\u00df\ud83d\ude00","b":-1.5e3,"c":true,"":""})"});
    return examples.mutate(data, size, maximum, seed);
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static const TestMachine machine;
    const auto file = machine.folder() / "params.json";
    std::ofstream(file, std::ios::binary).write(reinterpret_cast<const char*>(data), size);

    // A new object reads the file each time, so the result shows what is on the disk and not what
    // another object remembers.
    const auto read = [&] {
        common::JsonFileParams params(file.wstring(), common::IParams::AccessLevel::ReadWrite);
        std::map<std::string, std::string> values;
        for (const auto& key : params.keys()) values[key] = params.getValue(key);
        return values;
    };
    auto expected = read();
    // This object still lives at the second read, so the value must be in the file when setValue
    // returns.
    common::JsonFileParams params(file.wstring(), common::IParams::AccessLevel::ReadWrite);
    if (!params.setValue("own", "value", true)) std::abort();
    // If the input already has this key, its value is replaced. An input that yields no keys must
    // end with this one alone.
    expected["own"] = "value";
    if (read() != expected) std::abort();
    return 0;
}
