#include "platform/security/Sealing.h"

#include <fcntl.h>
#include <openssl/crypto.h>
#include <openssl/hmac.h>
#include <openssl/rand.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <filesystem>

#include "platform/security/OpenSsl.h"
#include "platform/state/MachineFolder.h"
#include "platform/state/PrivateFolder.h"
#include "platform/system/File.h"
#include "text/Text.h"

namespace platform {
namespace {

// A key that is erased from memory at its end.
struct Key : std::array<std::uint8_t, 32> {
    Key() : array{} {}
    Key(const Key&) = default;
    Key& operator=(const Key&) = default;
    ~Key() { OPENSSL_cleanse(data(), size()); }
};

// The layout of encrypted data: version, salt, encrypted text, tag.
constexpr std::uint8_t form = 1;
constexpr std::size_t saltSize = 32;
constexpr std::size_t headSize = 1 + saltSize;
constexpr std::size_t tagSize = 16;

std::filesystem::path keyFile(const std::wstring& sid) {
    return machineFolder() / "keys" / text::toUtf8(sid);
}

std::optional<Key> readKey(const std::filesystem::path& path) {
    const File file(open(path.c_str(), O_RDONLY | O_CLOEXEC));
    Key key;
    if (file.descriptor() < 0) return std::nullopt;
    if (read(file.descriptor(), key.data(), key.size()) != static_cast<ssize_t>(key.size()))
        return std::nullopt;
    return key;
}

bool writeKey(const std::filesystem::path& path, const Key& key) {
    const File file(open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR));
    return file.descriptor() >= 0 &&
           write(file.descriptor(), key.data(), key.size()) == static_cast<ssize_t>(key.size()) &&
           fsync(file.descriptor()) == 0;
}

// Several processes may create the key at the same time. The first one that links its complete file to the
// account's name wins, and the others use that key.
std::optional<Key> makeKey(const std::filesystem::path& path) {
    std::error_code error = makePrivateFolder(path.parent_path());
    Key key;
    if (RAND_bytes(key.data(), static_cast<int>(key.size())) != 1) return std::nullopt;
    auto draft = path;
    draft += "." + std::to_string(gettid());
    std::filesystem::remove(draft, error); // of a process that died here
    const bool written = writeKey(draft, key);
    if (written) std::filesystem::create_hard_link(draft, path, error);
    std::filesystem::remove(draft, error);
    return written ? readKey(path) : std::nullopt;
}

// Derives a separate key for each content.
std::optional<Key> contentKey(const Key& accountKey, const std::uint8_t* salt, std::string_view context) {
    Bytes input(salt, salt + saltSize);
    input.insert(input.end(), context.begin(), context.end());
    Key key;
    const bool made = HMAC(EVP_sha256(), accountKey.data(), static_cast<int>(accountKey.size()), input.data(),
                           input.size(), key.data(), nullptr) != nullptr;
    return made ? std::optional(key) : std::nullopt;
}

// Encrypts or decrypts with AES-256-GCM. Each key is used only once, so the nonce can be constant.
bool crypt(bool encrypt, const Key& key, const std::uint8_t* in, std::size_t size, std::uint8_t* out,
           std::uint8_t* tag) {
    constexpr std::array<std::uint8_t, 12> nonce{};
    const openssl::Cipher aes(EVP_CIPHER_CTX_new());
    int written = 0;
    return aes &&
           EVP_CipherInit_ex(aes.get(), EVP_aes_256_gcm(), nullptr, key.data(), nonce.data(), encrypt) &&
           EVP_CipherUpdate(aes.get(), out, &written, in, static_cast<int>(size)) &&
           (encrypt || EVP_CIPHER_CTX_ctrl(aes.get(), EVP_CTRL_GCM_SET_TAG, tagSize, tag) > 0) &&
           EVP_CipherFinal_ex(aes.get(), out + written, &written) &&
           (!encrypt || EVP_CIPHER_CTX_ctrl(aes.get(), EVP_CTRL_GCM_GET_TAG, tagSize, tag) > 0);
}

} // namespace

std::optional<Bytes> seal(const std::wstring& sid, std::string_view context, const Bytes& content) {
    const auto path = keyFile(sid);
    auto accountKey = readKey(path);
    if (!accountKey) accountKey = makeKey(path);
    if (!accountKey) return std::nullopt;

    Bytes sealed(headSize + content.size() + tagSize);
    sealed[0] = form;
    auto* const salt = sealed.data() + 1;
    if (RAND_bytes(salt, saltSize) != 1) return std::nullopt;
    const auto key = contentKey(*accountKey, salt, context);
    auto* const out = sealed.data() + headSize;
    if (!key || !crypt(true, *key, content.data(), content.size(), out, out + content.size()))
        return std::nullopt;
    return sealed;
}

std::optional<Bytes> unseal(const std::wstring& sid, std::string_view context, const Bytes& sealed) {
    if (sealed.size() < headSize + tagSize || sealed[0] != form) return std::nullopt;
    const auto accountKey = readKey(keyFile(sid));
    if (!accountKey) return std::nullopt;

    const auto key = contentKey(*accountKey, sealed.data() + 1, context);
    Bytes content(sealed.size() - headSize - tagSize);
    Bytes tag(sealed.end() - tagSize, sealed.end());
    if (!key || !crypt(false, *key, sealed.data() + headSize, content.size(), content.data(), tag.data())) {
        return std::nullopt;
    }
    return content;
}

} // namespace platform
