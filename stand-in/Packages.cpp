#include "Packages.h"

#include <fstream>
#include <memory>

#include "Json.h"
#include "Refused.h"

namespace {

constexpr std::size_t pieceSize = 256 << 10;

Response give(const std::filesystem::path& path) {
    const auto file = std::make_shared<std::ifstream>(path, std::ios::binary);
    if (!*file) return {404, "The package is gone.\n"};
    Response response;
    response.type = "application/octet-stream";
    response.fileName = path.filename().string();
    response.size = std::filesystem::file_size(path);
    response.read = [file, piece = std::string(pieceSize, '\0')](std::uint64_t offset) mutable {
        file->clear();
        file->seekg(static_cast<std::streamoff>(offset));
        file->read(piece.data(), static_cast<std::streamsize>(piece.size()));
        return std::string_view(piece.data(), static_cast<std::size_t>(file->gcount()));
    };
    return response;
}

} // namespace

void Packages::offer(const std::string& name, const std::string& version, const std::filesystem::path& file) {
    if (!std::filesystem::is_regular_file(file)) throw Refused("there is no file " + file.string());
    _all[name] = {version, std::filesystem::absolute(file)};
}

// Answers /packages/NAME/ARCHITECTURE/latest.json, and the path that this document names.
Response Packages::answer(const Request& request) const {
    const auto name = request.path().substr(std::char_traits<char>::length(packagesPath));
    const auto found = _all.find(name.substr(0, name.find('/')));
    if (found == _all.end()) return {404, "Nothing is offered under this name.\n"};
    const auto address = packagesPath + found->first + "/package";
    if (request.path() == address) return give(found->second.file);
    if (request.path().find("/latest.json") == std::string::npos) return {404, "There is nothing here.\n"};
    Response response{200,
                      Json{{"version", found->second.version}, {"url", request.address() + address}}.text()};
    response.type = "application/json";
    return response;
}
