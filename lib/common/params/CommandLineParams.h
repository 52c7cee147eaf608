#pragma once

#include <initializer_list>
#include <memory>
#include <string>
#include <vector>

#include "common/params/MemoryParams.h"

namespace common {

// The switches of a command line: `-regsvc -WorkFolder C:\x` gives regsvc=1 and workfolder=C:\x. Keys are in
// lower case. Values can be removed, and not set.
class CommandLineParams final : public MemoryParams {
public:
    // The first argument is the program.
    explicit CommandLineParams(const std::vector<std::string>& arguments);
    static std::unique_ptr<CommandLineParams> create(const std::vector<std::string>& arguments);
    // The parameter's value for another program's command line. Empty for a value that begins with a dash:
    // the program would take it for another switch.
    static std::string argumentFor(const param::Parameter& parameter, const IParams& params);
    // A part of a command line with those parameters that have a value: ` -Lang "de"`.
    static std::wstring switchesFor(std::initializer_list<const param::Parameter*> told,
                                    const IParams& params);

    AccessLevel accessLevel() const override { return AccessLevel::RemoveOnly; }
};

} // namespace common
