#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include <flatbuffers/idl.h>
#include <flatbuffers/util.h>

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t maximum);

// Whole messages for the fuzzer to spoil, so that it need not find their form by chance. A program that has
// some defines LLVMFuzzerCustomMutator with `mutate`.
class Examples {
public:
    explicit Examples(std::vector<std::string> bytes) : _bytes(std::move(bytes)) {}
    // Messages of a schema, written as JSON.
    Examples(const char* schema, const char* root, const std::vector<std::string>& texts) {
        flatbuffers::Parser parser;
        std::string definitions;
        if (!flatbuffers::LoadFile(schema, false, &definitions) || !parser.Parse(definitions.c_str()) ||
            !parser.SetRootType(root))
            fail(parser.error_);
        for (const auto& text : texts) {
            if (!parser.Parse(text.c_str())) fail(text + ": " + parser.error_);
            _bytes.emplace_back(reinterpret_cast<const char*>(parser.builder_.GetBufferPointer()),
                                parser.builder_.GetSize());
        }
    }

    std::size_t mutate(std::uint8_t* data, std::size_t size, std::size_t maximum, unsigned seed) const {
        if (size < 2 || seed % 100 == 0) {
            const auto& example = _bytes[seed / 100 % _bytes.size()];
            size = std::min(example.size(), maximum);
            std::copy_n(example.begin(), size, data);
        }
        return LLVMFuzzerMutate(data, size, maximum);
    }

private:
    [[noreturn]] static void fail(const std::string& reason) {
        std::fprintf(stderr, "an example can't be made: %s\n", reason.c_str());
        std::abort();
    }

    std::vector<std::string> _bytes;
};
