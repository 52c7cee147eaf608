#include "Attachments.h"

#include <fcntl.h>
#include <rapidjson/document.h>
#include <rapidjson/prettywriter.h>
#include <rapidjson/stringbuffer.h>
#include <sys/stat.h>
#include <unistd.h>

#include <fstream>

#include "text/Secrets.h"

namespace {

constexpr std::uint64_t largest = 1024 * 1024;

void mask(rapidjson::Value& value) {
    if (value.IsArray()) {
        for (auto& element : value.GetArray()) mask(element);
    } else if (value.IsObject()) {
        for (auto& member : value.GetObject()) {
            if (text::isSecret(member.name.GetString())) {
                member.value = "***";
            } else {
                mask(member.value);
            }
        }
    }
}

std::string masked(std::string json) {
    constexpr std::string_view byteOrderMark = "\xEF\xBB\xBF";
    if (json.compare(0, byteOrderMark.size(), byteOrderMark) == 0) json.erase(0, byteOrderMark.size());
    rapidjson::Document document;
    if (document.Parse<rapidjson::kParseIterativeFlag>(json.data(), json.size()).HasParseError()) {
        return "(no valid JSON, " + std::to_string(json.size()) + " bytes)";
    }
    mask(document);
    rapidjson::StringBuffer text;
    rapidjson::PrettyWriter<rapidjson::StringBuffer> writer(text);
    document.Accept(writer);
    return {text.GetString(), text.GetSize()};
}

} // namespace

std::string readAttachment(const std::filesystem::path& path) {
    const bool isJson = path.extension() == ".json";
    // Other users may write in the folder of a log. They could put a link there, or a pipe that never
    // answers.
    const int own = open(path.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    struct stat status {};
    const bool isOwn = fstat(own, &status) == 0 && S_ISREG(status.st_mode) && status.st_nlink == 1;
    std::ifstream file;
    if (isOwn) file.open("/proc/self/fd/" + std::to_string(own), std::ios::binary | std::ios::ate);
    if (own >= 0) close(own);
    if (!file.is_open()) return "(could not be read)";
    const auto size = static_cast<std::uint64_t>(file.tellg());
    file.seekg(isJson || size <= largest ? 0 : static_cast<std::streamoff>(size - largest));
    std::string content(std::istreambuf_iterator<char>(file), {});
    return isJson ? masked(std::move(content)) : content;
}
