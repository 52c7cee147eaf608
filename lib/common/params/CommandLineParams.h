#pragma once

#include <initializer_list>
#include <memory>
#include <string>
#include <vector>

#include "common/params/MemoryParams.h"

namespace common {

// The switches of a command line: `-regsvc -WorkFolder C:\x` gives regsvc=1 and workfolder=C:\x. Keys are
// kept in lower case. Values can be removed, never set.
class CommandLineParams final : public MemoryParams {
public:
    // The first argument is the program.
    explicit CommandLineParams(const std::vector<std::string>& arguments);
    static std::unique_ptr<CommandLineParams> create(const std::vector<std::string>& arguments);
    // What a program can be told after the parameter's switch. Empty for a value that would be the next
    // switch: who may set the one could set all others by it.
    static std::string argumentFor(const param::Parameter& parameter, const IParams& params);
    // The part of a command line that tells a program those that have a value: ` -Lang "de"`.
    static std::wstring switchesFor(std::initializer_list<const param::Parameter*> told,
                                    const IParams& params);

    AccessLevel accessLevel() const override { return AccessLevel::RemoveOnly; }
};

} // namespace common
