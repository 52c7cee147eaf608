#include "PageFiles.h"

#include <fstream>
#include <iterator>

#include "ProgramFolder.h"

namespace {

constexpr std::pair<std::string_view, const char*> types[] = {
    {".html", "text/html; charset=utf-8"},
    {".css", "text/css; charset=utf-8"},
    {".js", "text/javascript; charset=utf-8"},
    {".svg", "image/svg+xml"},
    {".png", "image/png"},
    {".woff2", "font/woff2"},
};

// Refuses hidden files and paths that lead out of the folder.
bool isInside(const std::filesystem::path& name) {
    return name.is_relative() &&
           std::none_of(name.begin(), name.end(), [](const std::filesystem::path& part) {
               return part.empty() || part.native().front() == '.';
           });
}

} // namespace

Response answerPageFile(const Request& request) {
    const auto method = request.header().method();
    if (method != http::verb::get && method != http::verb::head) return {405, "The page can only be read.\n"};
    std::filesystem::path name = request.path().substr(std::min(pagePath.size(), request.path().size()));
    if (name.empty()) name = "index.html";

    const auto type = std::find_if(std::begin(types), std::end(types),
                                   [&](const auto& each) { return name.extension() == each.first; });
    std::ifstream file;
    if (type != std::end(types) && isInside(name))
        file.open(programFolder() / "page" / name, std::ios::binary);
    if (!file.is_open()) return {404, "The page has no such file.\n"};
    Response response{200, {std::istreambuf_iterator<char>(file), {}}};
    response.type = type->second;
    return response;
}
