#include "system/SafeStoreWin.h"

#include "common/ParseJson.h"
#include "common/params/Parameters.h"
#include "dpapi.h"
#include "ntsecapi.h"
#include "text/Base64.h"
#include "text/Text.h"
#include "text/json/JsonValue.h"
#include "windows.h"

namespace common {
namespace {

// The bytes of a text, as Windows expects them. Windows does not change them.
DATA_BLOB blobOf(const std::string& text) {
    return {static_cast<DWORD>(text.size()), reinterpret_cast<BYTE*>(const_cast<char*>(text.data()))};
}

std::string take(DATA_BLOB output) {
    std::string bytes(reinterpret_cast<char*>(output.pbData), output.cbData);
    LocalFree(output.pbData);
    return bytes;
}

std::optional<std::string> protect(const std::string& text, const std::string& entropy, DWORD flags) {
    const auto data = blobOf(text);
    const auto key = blobOf(entropy);
    DATA_BLOB output{};
    if (!CryptProtectData(&data, nullptr, &key, nullptr, nullptr, flags, &output)) return std::nullopt;
    return take(output);
}

std::optional<std::string> unprotect(const std::string& bytes, const std::string& entropy) {
    const auto data = blobOf(bytes);
    const auto key = blobOf(entropy);
    DATA_BLOB output{};
    if (!CryptUnprotectData(&data, nullptr, &key, nullptr, nullptr, 0, &output)) return std::nullopt;
    return take(output);
}

// Windows' store of secrets. Only administrators may open it.
class PrivateData {
public:
    explicit PrivateData(DWORD access) {
        const LSA_OBJECT_ATTRIBUTES attributes{};
        if (LsaOpenPolicy(nullptr, &attributes, access, &_policy) != STATUS_SUCCESS) _policy = nullptr;
    }
    ~PrivateData() {
        if (_policy) LsaClose(_policy);
    }
    PrivateData(const PrivateData&) = delete;
    PrivateData& operator=(const PrivateData&) = delete;

    std::string read(const std::wstring& name) const {
        const auto key = stringOf(name);
        LSA_UNICODE_STRING* data = nullptr;
        if (!_policy || LsaRetrievePrivateData(_policy, &key, &data) != STATUS_SUCCESS || !data) return {};
        auto text = text::toUtf8({data->Buffer, data->Length / sizeof(wchar_t)});
        LsaFreeMemory(data);
        return text;
    }

    void remove(const std::wstring& name) const {
        const auto key = stringOf(name);
        if (_policy) LsaStorePrivateData(_policy, &key, nullptr);
    }

private:
    static LSA_UNICODE_STRING stringOf(const std::wstring& text) {
        const auto size = static_cast<WORD>(text.size() * sizeof(wchar_t));
        return {size, size, const_cast<wchar_t*>(text.data())};
    }

    LSA_HANDLE _policy = nullptr;
};

} // namespace

std::unique_ptr<ISafeStore> createSafeStore(IParams& params) {
    return std::make_unique<SafeStoreWin>(params, params.getValue(param::HostId),
                                          params.getValue(param::Salt));
}

SafeStoreWin::SafeStoreWin(IParams& params, const std::string& hostId, const std::string& salt, Reader reader)
    : _params(params),
      _legacyKeyName(L"SafeStoreWinKey" + text::toWide(salt)),
      _entropy(hostId + salt),
      _reader(reader) {}

std::string SafeStoreWin::getValue(const std::string& key, const std::string& defaultValue) const {
    const auto content = load();
    const auto found = content.find(key);
    return found == content.end() ? defaultValue : found->second;
}

bool SafeStoreWin::setValue(const std::string& key, const std::string& value, bool) {
    auto content = load();
    content[key] = value;
    return save(content);
}

bool SafeStoreWin::hasValue(const std::string& key) const {
    return load().count(key) > 0;
}

bool SafeStoreWin::removeValue(const std::string& key) {
    auto content = load();
    return content.erase(key) > 0 && save(content);
}

std::set<std::string> SafeStoreWin::keys() const {
    std::set<std::string> keys;
    for (const auto& [key, value] : load()) keys.insert(key);
    return keys;
}

SafeStoreWin::Content SafeStoreWin::load() const {
    auto json = readJson();
    if (json.empty()) json = takeOverLegacySecret();
    if (json.empty()) return {};

    rapidjson::Document document;
    Content content;
    if (!persistence::parseJson(json, document) || !persistence::fromJsonValue(document, content)) return {};
    return content;
}

bool SafeStoreWin::save(const Content& content) {
    if (content.empty()) {
        _params.removeValue(param::Encrypted);
        return !_params.hasValue(param::Encrypted);
    }
    rapidjson::Document document;
    return persistence::toJsonValue(content, document, document.GetAllocator()) &&
           writeJson(persistence::toJsonText(document));
}

std::string SafeStoreWin::readJson() const {
    try {
        const auto bytes = util::base64DecodeToBytes(_params.getValue(param::Encrypted));
        return unprotect({bytes.begin(), bytes.end()}, _entropy).value_or("");
    } catch (const std::exception&) {
        return {}; // not Base64
    }
}

bool SafeStoreWin::writeJson(const std::string& json) const {
    const auto bytes = protect(json, _entropy, _reader == Reader::Machine ? CRYPTPROTECT_LOCAL_MACHINE : 0);
    return bytes && _params.setValue(param::Encrypted, util::base64Encode(bytes->data(), bytes->size()));
}

std::string SafeStoreWin::takeOverLegacySecret() const {
    const auto json = PrivateData(POLICY_GET_PRIVATE_INFORMATION).read(_legacyKeyName);
    if (json.empty()) return {};
    // The old secret is the only copy until the new one can be read.
    if (writeJson(json) && readJson() == json) {
        PrivateData(POLICY_CREATE_SECRET | POLICY_GET_PRIVATE_INFORMATION).remove(_legacyKeyName);
    }
    return json;
}

} // namespace common
