#include "common/params/WindowsParams.h"

#include "common/Files.h"
#include "common/params/MainFile.h"
#include "common/params/Parameters.h"
#include "common/params/Params.h"
#include "text/json/Json.h"
#include "text/json/JsonValue.h"

namespace common {
namespace {

const param::Parameter* const told[] = {
    &param::ApplicationType,    &param::ChatEnabled,   &param::ChatMessageSendingDisabled,
    &param::CompanyId,          &param::DeviceId,      &param::InstallationId,
    &param::IpcOverLocalSocket, &param::Lang,          &param::LogLevel,
    &param::MonitoringToken,    &param::MonitoringUrl, &param::Offline,
    &param::SessionSalt,        &param::Title,         &param::UiTheme,
    &param::UseDarkTheme,       &param::WebsiteUrl,    &param::WorkFolder};

std::filesystem::path fileIn(const std::filesystem::path& folder, const std::string& mainFile) {
    return folder / ("windows-" + mainFile);
}

std::map<std::string, std::string> read(const std::string& mainFile) {
    enum Priority { File = 1, Mandatory };
    Params params;
    params.addLayer(openMainFile(mainFile, IParams::AccessLevel::ReadOnly), File);
    // For a session, the parameters of its first start count most. For an agent, they count least.
    const bool isAgent = mainFile == agentFile;
    params.addLayer(openMandatoryFile(), isAgent ? 0 : Mandatory);
    std::map<std::string, std::string> values;
    for (const auto* const parameter : told) {
        if (params.hasValue(*parameter)) values[parameter->name] = params.getValue(*parameter);
    }
    // A technician can change these two later.
    const auto file = openMainFile(mainFile, IParams::AccessLevel::ReadOnly);
    if (file->getBool(param::ChatEnabled, false)) values[param::ChatEnabled.name] = "1";
    values[param::UseDarkTheme.name] = file->getValue(param::UseDarkTheme);
    return values;
}

} // namespace

WindowsParams::WindowsParams(const std::filesystem::path& folder, const std::string& mainFile) {
    const auto path = fileIn(folder, mainFile);
    std::error_code ignored;
    if (!std::filesystem::exists(path, ignored)) {
        for (const auto& [name, value] : read(mainFile)) setValue(name, value);
        return;
    }
    const JsonFileParams file(path, AccessLevel::ReadOnly);
    for (const auto* const parameter : told) {
        if (file.hasValue(*parameter)) setValue(*parameter, file.getValue(*parameter));
    }
}

bool WindowsParams::write(const std::filesystem::path& folder, const std::string& mainFile) {
    rapidjson::Document values;
    persistence::toJsonValue(read(mainFile), values, values.GetAllocator());
    const auto path = fileIn(folder, mainFile);
    if (replaceFile(path, persistence::toJsonText(values))) return true;
    // The old content may be a former session's.
    std::error_code ignored;
    std::filesystem::remove(path, ignored);
    return false;
}

} // namespace common
