#include "Answers.h"

#include <fstream>
#include <iterator>

#include "FileAnswers.h"
#include "ProgramFolder.h"
#include "text/Number.h"

namespace {

// /download/NAME?size=N: a file of this name and size. Its bytes count from 0 to 250 again and again.
Response download(Service&, Request& request) {
    const auto name = request.path().substr(request.path().find('/', 1) + 1);
    const auto wanted = request.value("size").value_or("1000000");
    const auto size = text::toNumber<std::uint64_t>(wanted);
    const bool isName = std::none_of(name.begin(), name.end(), [](char c) { return c >= 0 && c < ' '; });
    if (!size || !isName) return {400, "Ask for /download/NAME?size=BYTES.\n"};

    Response file;
    file.type = "application/octet-stream";
    file.fileName = name;
    file.size = *size;
    file.body.resize(251 * 1024);
    for (std::size_t i = 0; i < file.body.size(); ++i) file.body[i] = static_cast<char>(i % 251);
    return file;
}

// Accepts any data, and answers with its size.
Response upload(Service&, Request& request) {
    request.receiveBody([](std::string_view) {});
    return {200, std::to_string(request.bodySize()) + "\n"};
}

Response takeLogBatch(Service& service, Request& request) {
    return service.monitoring.takeBatch(request);
}

Response takeCrashReport(Service& service, Request& request) {
    return service.monitoring.takeCrashReport(request);
}

Response admit(Service& service, Request& request) {
    return service.sessions.admit(request);
}

// Adds the parameters from the command "give", as an attacker with control over the servers could.
Response withMore(const std::string& parameters, Response response) {
    if (response.status == 200 && !parameters.empty()) response.body.insert(1, parameters + ',');
    return response;
}

Response sessionParameters(Service& service, Request& request) {
    return withMore(service.behaviour.parameters, service.sessions.parameters(request));
}

Response unattendedSettings(Service& service, Request& request) {
    return withMore(service.behaviour.parameters, service.devices.settings(request));
}

Response updateParameters(Service& service, Request& request) {
    return service.devices.update(request);
}

Response parametersAddress(Service& service, Request& request) {
    return service.sessions.parametersAddress(request);
}

// With ?update, returns the next version. With ?altered, one byte of it is changed. Both packages are
// separate targets of the build.
Response unattendedPackage(Service& service, Request& request) {
    Response response;
    response.fileName = "unattended-updater.exe";
    response.type = "application/octet-stream";
    const bool isUpdate = request.value("update").has_value();
    std::ifstream file(service.devices.package(isUpdate), std::ios::binary);
    response.body.assign(std::istreambuf_iterator<char>(file), {});
    if (response.body.empty()) return {404, "The package has not been built: unattended-updater\n"};
    if (request.value("altered")) response.body[response.body.size() / 2] ^= 1;
    response.onSent = [&service, isUpdate] { service.devices.onPackageSent(isUpdate); };
    return response;
}

Response helperPackage(Service& service, Request& request) {
    return service.packages.answer(request);
}

struct Endpoint {
    http::verb method;
    std::string_view path; // a path that ends with "/" includes everything below it
    Response (*answer)(Service&, Request&);
};

constexpr Endpoint endpoints[] = {
    {http::verb::get, "/download/", download},
    {http::verb::post, "/upload", upload},
    {http::verb::put, "/upload", upload},
    {http::verb::post, "/api/sendEventsV2", takeLogBatch},
    {http::verb::post, "/api/dump", takeCrashReport},
    {http::verb::post, "/Applet/api/Sessions/v1/InitPrivateSession", admit},
    // Some clients have an address of the servers that ends with a slash.
    {http::verb::post, "//Applet/api/Sessions/v1/InitPrivateSession", admit},
    {http::verb::get, "/downloadApplet", sessionParameters},
    {http::verb::get, packagePath, unattendedPackage},
    {http::verb::get, "/downloadUpdate", unattendedPackage},
    {http::verb::get, packagesPath, helperPackage},
    {http::verb::get, "/unattendedSettings", unattendedSettings},
    {http::verb::get, "/Unattended/api/v1/GetAppletDownloadParam", parametersAddress},
    {http::verb::get, "/Unattended/api/v1/GetUnattendedUpdateParam", updateParameters},
    {http::verb::put, "/Transfer/Upload", takeClientsFile},
    {http::verb::get, "/Transfer/Download", giveClientTechniciansFile},
};

} // namespace

Response answer(Service& service, Request& request) {
    auto method = request.header().method();
    if (method == http::verb::head) method = http::verb::get;
    bool isKnown = false;
    for (const auto& endpoint : endpoints) {
        const auto asked =
            std::string_view(request.path())
                .substr(0, endpoint.path.back() == '/' ? endpoint.path.size() : std::string::npos);
        const bool isMeant = asked == endpoint.path;
        if (isMeant && endpoint.method == method) return endpoint.answer(service, request);
        isKnown |= isMeant;
    }
    if (isKnown) return {405, "It is there, but not for this method.\n"};
    return {404, "There is nothing here.\n"};
}
