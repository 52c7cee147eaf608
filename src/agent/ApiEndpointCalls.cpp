#include "agent/ApiEndpointCalls.h"

#include <chrono>
#include <utility>

#include "common/Constants.h"
#include "common/ParseJson.h"
#include "common/logging/Masking.h"
#include "deployment/Settings.h"
#include "qt-platform/IQtNetworkPlugin.h"
#include "system/Computer.h"
#include "text/Url.h"
#include "text/json/JsonRecord.h"

namespace solvane::unattended {
namespace {

// How often the log gets an error that a computer without modules has at each try.
constexpr std::chrono::hours onceADay{24};

// A text ends with its first NUL.
void cut(std::string& text) {
    text.resize(text.find('\0') == std::string::npos ? text.size() : text.find('\0'));
}

bool read(const std::string& json, ExternalFeatureModuleUpdateParams& params) {
    rapidjson::Document document;
    if (!persistence::parseJson(json, document) || !document.IsObject()) return false;
    const bool isRead =
        persistence::JsonObjectReader(document).read("version", params.version).read("url", params.url).ok();
    cut(params.version);
    cut(params.url);
    return isRead;
}

// Missing or wrong members stay empty. Such an entry has no valid signature.
ZeroTrustVaultEntry readEntry(const persistence::JsonValue& value) {
    ZeroTrustVaultEntry entry;
    persistence::JsonObjectReader(value)
        .read("id", entry.id)
        .read("userId", entry.userId)
        .read("addedAt", entry.addedAt)
        .read("verifiedById", entry.verifiedById)
        .read("lastSeenId", entry.lastSeenId)
        .read("requestorPublicKey", entry.requestorPublicKey)
        .read("requestorSignature", entry.requestorSignature)
        .read("verifierSignature", entry.verifierSignature)
        .read("blockchainSignature", entry.blockchainSignature)
        .read("operation", entry.operation)
        .read("keyType", entry.keyType)
        .read("version", entry.version);
    return entry;
}

} // namespace

const ApiEndpointCalls::Vaults ApiEndpointCalls::deployedVaults{
    {"prd", deployment::productionVaultUrl},
    {"stg", deployment::stageVaultUrl},
    {"dev", deployment::developmentVaultUrl},
    {"poc", deployment::developmentVaultUrl},
};

bool ApiEndpointCalls::isGiven(const std::string& url) {
    if (url.empty()) _logger.error("request url is empty");
    return !url.empty();
}

void ApiEndpointCalls::get(const std::string& url, OnReply onReply, OnError onError, const Headers& headers) {
    const auto number = _nextRequestNumber++;
    auto& query = *(_queries[number] = _platform.createHttpQuery());
    query.setOperation(IHttpQuery::Operation::Get);
    query.setUrl(url);
    for (const auto& [name, value] : headers) query.setHeader(name, value);
    query.setErrorHandler([url = common::maskUrl(url),
                           onError = std::move(onError)](IHttpQuery::Error error) { onError(url, error); });
    query.setFinishedHandler([this, number, onReply = std::move(onReply)](bool success) {
        const auto finished = std::move(_queries[number]);
        _queries.erase(number);
        if (success) onReply(finished->responseText());
    });
    query.execute();
}

template <typename Result>
ApiEndpointCalls::OnError ApiEndpointCalls::failure(const Answer<Result>& answer) {
    return [this, answer](const std::string& url, IHttpQuery::Error error) {
        _logger.error("Request failed with url %s. Error: %s:", url.c_str(), toString(error));
        answer(false, {});
    };
}

// Replies hold secrets, so the log gets only the length of a bad one.

bool ApiEndpointCalls::requestAppletDownloadParam(const std::string& baseUrl, const std::string& pinCode,
                                                  Answer<vdkcommands::DownloadApplet> answer) {
    if (!isGiven(baseUrl)) return false;
    const auto pin = pinCode.empty() ? "" : "pincode=" + common::util::urlEncode(pinCode) + '&';
    get(
        baseUrl + "/Unattended/api/v1/GetAppletDownloadParam?" + pin + "platform=win",
        [this, answer](const std::string& body) {
            vdkcommands::DownloadApplet reply;
            const bool isRead = fromJson(body, reply);
            if (!isRead)
                _logger.error("RequestAppletDownloadParam failed with bad response: %zu bytes", body.size());
            answer(isRead, reply);
        },
        [this, answer](const std::string& url, IHttpQuery::Error error) {
            _logger.error("Request failed with url %s. error: %s:", url.c_str(), toString(error));
            answer(error == IHttpQuery::Error::ContentNotFoundError, {});
        });
    return true;
}

bool ApiEndpointCalls::requestUnattendedUpdateParams(const std::string& baseUrl,
                                                     Answer<vdkcommands::UpdateYourself> answer) {
    if (!isGiven(baseUrl)) return false;
    get(
        baseUrl + "/Unattended/api/v1/GetUnattendedUpdateParam?version=" + common::clientVersion +
            "&platform=win",
        [this, answer](const std::string& body) {
            vdkcommands::UpdateYourself reply;
            if (body.empty()) {
                _logger.info("Shell version is up to date.");
                return answer(true, reply);
            }
            const bool isRead = fromJson(body, reply);
            if (isRead) {
                _logger.info(
                    "Update for Unattended component is needed! Current version is: %s. New version: %s.",
                    common::clientVersion, reply.NewVersion.c_str());
            } else {
                _logger.error("requestUnattendedUpdateParams failed with bad response: %zu bytes",
                              body.size());
            }
            answer(isRead, reply);
        },
        failure(answer));
    return true;
}

bool ApiEndpointCalls::requestRemoteExecutionUpdateParams(const std::string& url,
                                                          Answer<ExternalFeatureModuleUpdateParams> answer) {
    if (!isGiven(url)) return false;
    requestPackage(url, answer, failure(answer));
    return true;
}

bool ApiEndpointCalls::requestExternalFeatureModuleUpdateParams(
    const std::string& url, Answer<ExternalFeatureModuleUpdateParams> answer) {
    if (!isGiven(url)) return false;
    requestPackage(url, answer, [this, answer](const std::string& failedUrl, IHttpQuery::Error error) {
        logErrorRateLimited(_logger, onceADay, "Request failed with url %s. Error: %s:", failedUrl.c_str(),
                            toString(error));
        answer(false, {});
    });
    return true;
}

void ApiEndpointCalls::requestPackage(const std::string& url,
                                      const Answer<ExternalFeatureModuleUpdateParams>& answer,
                                      OnError onError) {
    const auto* const architecture = common::util::isWow64() ? "x64" : "x86";
    get(
        url + "win-" + architecture + "/latest.json",
        [this, answer](const std::string& body) {
            ExternalFeatureModuleUpdateParams params;
            const bool isRead = read(body, params);
            if (!isRead) {
                _logger.error("Requesting RemoteExecutionUpdateParams failed with bad response: %zu bytes",
                              body.size());
            }
            answer(isRead, params);
        },
        std::move(onError));
}

bool ApiEndpointCalls::requestZeroTrustVault(const std::string& environment, const std::string& accessToken,
                                             Answer<std::vector<ZeroTrustVaultEntry>> answer) {
    if (environment.empty()) {
        _logger.error("environment is missing");
        return false;
    }
    const auto vault = _vaults.find(environment);
    if (vault == _vaults.end()) {
        _logger.fatal("Zero trust backend is not known");
        return false;
    }
    get(vault->second + "/entries",
        [this, answer](const std::string& body) {
            rapidjson::Document document;
            std::vector<ZeroTrustVaultEntry> entries;
            if (!persistence::parseJson(body, document) || !document.IsArray()) {
                _logger.error("Requesting Zero Trust Vault failed with bad response: %zu bytes", body.size());
                return answer(false, entries);
            }
            for (const auto& value : document.GetArray()) entries.push_back(readEntry(value));
            if (entries.empty()) _logger.error("Zero Trust Vault is empty: '%s'", body.c_str());
            answer(!entries.empty(), entries);
        },
        failure(answer),
        {{"Authorization", "Bearer " + accessToken},
         {"X-Client-Version", std::string("Cpp/") + common::clientVersion}});
    return true;
}

bool ApiEndpointCalls::requestAwsHealthCheck(const std::string& healthUrl, const std::string& region,
                                             std::function<void(AwsRegionStatus status)> answer) {
    if (healthUrl.empty()) {
        _logger.error("aws health checking endpoint url is empty");
        return false;
    }
    get(
        healthUrl, [this, region, answer](const std::string& body) { answer(regionStatus(region, body)); },
        [this, answer](const std::string& url, IHttpQuery::Error error) {
            _logger.error("aws health check request failed with url %s. error: %s:", url.c_str(),
                          toString(error));
            answer(AwsRegionStatus::Unknown);
        });
    return true;
}

IApiEndpointCalls::AwsRegionStatus ApiEndpointCalls::regionStatus(const std::string& region,
                                                                  const std::string& json) {
    if (json.empty()) {
        _logger.error("healthy region json is empty");
        return AwsRegionStatus::Unknown;
    }
    rapidjson::Document document;
    if (const auto* const error = persistence::readJson(json, document)) {
        _logger.error("parse error occurred in health check json of %zu bytes, \nerror message: %s",
                      json.size(), error);
        return AwsRegionStatus::Unknown;
    }
    const auto* const found = document.IsObject() && document.HasMember(region) ? &document[region] : nullptr;
    if (!found) {
        _logger.error("Cannot find the region: %s in the health json", region.c_str());
        return AwsRegionStatus::Unknown;
    }
    if (!found->IsBool()) {
        _logger.error("the value of '%s' is not a boolean type", region.c_str());
        return AwsRegionStatus::Unknown;
    }
    return found->GetBool() ? AwsRegionStatus::Healthy : AwsRegionStatus::Unhealthy;
}

} // namespace solvane::unattended
