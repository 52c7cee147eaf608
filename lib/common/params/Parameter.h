#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// What there is to know about each parameter. All of them stand in one table: ParameterTable.inc.
namespace param {

inline constexpr auto smallest = std::numeric_limits<std::int32_t>::min();
inline constexpr auto largest = std::numeric_limits<std::int32_t>::max();

// Who may set a parameter beside the client itself, which may set each: by its command lines, and in its
// files.
enum By : unsigned {
    Nobody = 0,
    // In the "params.json" that a session begins with.
    Servers = 1,
    // In the settings that an agent is installed with. They come from the servers, too.
    Installer = 2,
    // In the registry.
    Administrator = 4,
    // By "/diag set_param", for as long as the session's process runs.
    Technician = 8,

    Agents = Installer | Administrator,
    Givers = Servers | Agents,
    Anybody = Givers | Technician,
};

enum Copied {
    // It belongs to one start of a process, or is renewed where it stands.
    Never,
    // "mandatory.json" keeps what it was at the first start.
    Once,
    // It is the installation's: each start writes it into the main process's file, too, and an agent tells it
    // to its sessions.
    Always,
};

class Parameter {
public:
    // The whole table.
    static const std::vector<const Parameter*>& all();
    // Null for a key that has no row.
    static const Parameter* find(std::string_view name);

    // Whether the value is of the type, and within its limits.
    bool accepts(const std::string& value) const;
    // The one that a text begins with, as a stream reads it: the nearest that fits.
    static std::optional<std::int32_t> numberIn(const std::string& value);
    bool isNumber() const { return _type == Type::Flag || _type == Type::Number; }
    bool isSetBy(By who) const { return (_by & who) != 0; }

    const char* const name;
    const Copied copied;

protected:
    enum class Type { Flag, Number, Text, Name };

    constexpr Parameter(const char* name, unsigned by, Copied copied, Type type, std::int32_t least,
                        std::int32_t most)
        : name(name), copied(copied), _by(by), _type(type), _least(least), _most(most) {}

private:
    const unsigned _by;
    const Type _type;
    const std::int32_t _least;
    const std::int32_t _most;
};

// Each number but 0 is true.
struct Flag : Parameter {
    constexpr Flag(const char* name, unsigned by, Copied copied)
        : Parameter(name, by, copied, Type::Flag, smallest, largest) {}
};

struct Number : Parameter {
    constexpr Number(const char* name, std::int32_t least, std::int32_t most, unsigned by, Copied copied)
        : Parameter(name, by, copied, Type::Number, least, most) {}
};

struct Text : Parameter {
    constexpr Text(const char* name, std::int32_t longest, unsigned by, Copied copied)
        : Parameter(name, by, copied, Type::Text, 0, longest) {}
};

// Letters, digits, dashes and underscores: it becomes part of the name of a file, a service or a socket.
struct Name : Parameter {
    constexpr Name(const char* name, std::int32_t longest, unsigned by, Copied copied)
        : Parameter(name, by, copied, Type::Name, 1, longest) {}
};

} // namespace param
