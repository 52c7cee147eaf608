#include "sspi.h"

#include <gssapi/gssapi_ext.h>

#include <cstdlib>
#include <cstring>
#include <string>

#include "platform/system/Object.h"
#include "text/Text.h"

namespace {

using platform::Object;

gss_OID_desc ntlm{10, const_cast<char*>("\x2b\x06\x01\x04\x01\x82\x37\x02\x02\x0a")};

// Releases the library's objects.
struct Credentials final : Object {
    ~Credentials() override {
        OM_uint32 minor;
        gss_release_cred(&minor, &id);
    }
    gss_cred_id_t id = GSS_C_NO_CREDENTIAL;
};
struct Context final : Object {
    ~Context() override {
        OM_uint32 minor;
        gss_delete_sec_context(&minor, &id, GSS_C_NO_BUFFER);
        gss_release_name(&minor, &server);
    }
    gss_ctx_id_t id = GSS_C_NO_CONTEXT;
    gss_name_t server = GSS_C_NO_NAME;
};

template <typename T>
std::shared_ptr<T> find(const SecHandle* handle) {
    return handle ? platform::objectOf<T>(reinterpret_cast<HANDLE>(handle->dwLower)) : nullptr;
}
SecHandle toHandle(std::shared_ptr<Object> object) {
    return {reinterpret_cast<ULONG_PTR>(platform::openHandle(std::move(object))), 0};
}
SECURITY_STATUS release(SecHandle* handle) {
    platform::closeHandle(reinterpret_cast<HANDLE>(handle->dwLower));
    *handle = {};
    return SEC_E_OK;
}

gss_name_t toName(std::string text, gss_OID type) {
    gss_buffer_desc buffer{text.size(), text.data()};
    gss_name_t name = GSS_C_NO_NAME;
    OM_uint32 minor;
    gss_import_name(&minor, &buffer, type, &name);
    return name;
}

std::string toText(LPCWSTR text, ULONG length) {
    return text ? text::toUtf8({text, length}) : std::string();
}

SECURITY_STATUS statusOf(OM_uint32 major) {
    switch (GSS_ROUTINE_ERROR(major)) {
        case GSS_S_COMPLETE:
            return major & GSS_S_CONTINUE_NEEDED ? SEC_I_CONTINUE_NEEDED : SEC_E_OK;
        case GSS_S_DEFECTIVE_TOKEN:
            return SEC_E_INVALID_TOKEN;
        case GSS_S_NO_CRED:
            return SEC_E_NO_CREDENTIALS;
        default:
            return SEC_E_INTERNAL_ERROR;
    }
}

} // namespace

SECURITY_STATUS AcquireCredentialsHandleW(LPCWSTR, LPCWSTR, ULONG, void*,
                                          const SEC_WINNT_AUTH_IDENTITY_W* identity, void*, void*,
                                          CredHandle* handle, void*) {
    const auto credentials = std::make_shared<Credentials>();
    if (identity) {
        const auto domain = toText(identity->Domain, identity->DomainLength);
        const auto user = toText(identity->User, identity->UserLength);
        auto password = toText(identity->Password, identity->PasswordLength);
        gss_name_t name = toName(domain.empty() ? user : domain + '\\' + user, GSS_C_NT_USER_NAME);
        gss_buffer_desc secret{password.size(), password.data()};
        gss_OID_set_desc mechanisms{1, &ntlm};
        OM_uint32 minor;
        const auto major =
            gss_acquire_cred_with_password(&minor, name, &secret, GSS_C_INDEFINITE, &mechanisms,
                                           GSS_C_INITIATE, &credentials->id, nullptr, nullptr);
        gss_release_name(&minor, &name);
        if (GSS_ERROR(major)) return statusOf(major);
    }
    *handle = toHandle(credentials);
    return SEC_E_OK;
}

SECURITY_STATUS FreeCredentialsHandle(CredHandle* credentials) {
    return release(credentials);
}

SECURITY_STATUS InitializeSecurityContextW(CredHandle* credentialsHandle, CtxtHandle* contextHandle, LPCWSTR,
                                           ULONG requirements, ULONG, ULONG, SecBufferDesc* input, ULONG,
                                           CtxtHandle* newContext, SecBufferDesc* output, ULONG* attributes,
                                           void*) {
    const auto credentials = find<Credentials>(credentialsHandle);
    if (!credentials || credentials->id == GSS_C_NO_CREDENTIAL) return SEC_E_LOGON_DENIED;
    auto context = find<Context>(contextHandle);
    const bool isNew = !context;
    if (isNew) {
        context = std::make_shared<Context>();
        context->server = toName("HTTP@proxy", GSS_C_NT_HOSTBASED_SERVICE);
    }
    // Up to confidentiality, the bits have the same meaning in both interfaces.
    const OM_uint32 flags =
        (requirements & (GSS_C_MUTUAL_FLAG | GSS_C_REPLAY_FLAG | GSS_C_SEQUENCE_FLAG | GSS_C_CONF_FLAG)) |
        (requirements & ISC_REQ_INTEGRITY ? GSS_C_INTEG_FLAG : 0);
    gss_buffer_desc received{}, token{};
    if (input) received = {input->pBuffers->cbBuffer, input->pBuffers->pvBuffer};
    OM_uint32 minor;
    const auto major = gss_init_sec_context(&minor, credentials->id, &context->id, context->server, &ntlm,
                                            flags, GSS_C_INDEFINITE, GSS_C_NO_CHANNEL_BINDINGS, &received,
                                            nullptr, &token, attributes, nullptr);
    auto& next = *output->pBuffers;
    next = {static_cast<ULONG>(token.length), SECBUFFER_TOKEN, nullptr};
    if (token.length > 0) {
        next.pvBuffer = std::malloc(token.length);
        std::memcpy(next.pvBuffer, token.value, token.length);
    }
    gss_release_buffer(&minor, &token);
    const auto status = statusOf(major);
    if (status >= 0 && isNew) *newContext = toHandle(context);
    return status;
}

SECURITY_STATUS DeleteSecurityContext(CtxtHandle* context) {
    return release(context);
}

SECURITY_STATUS FreeContextBuffer(void* buffer) {
    std::free(buffer);
    return SEC_E_OK;
}
