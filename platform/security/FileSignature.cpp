#include "platform/security/FileSignature.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

namespace platform {
namespace {

constexpr std::string_view mark = "SIGNED-1";
constexpr std::uint64_t hashSize = 32;
constexpr std::uint64_t footerSize = hashSize + sizeof(std::uint64_t) + mark.size();
// Far more than a message with one certificate needs. A damaged length must not lead to reading the whole
// program.
constexpr std::uint64_t largestMessage = 64 * 1024;

constexpr unsigned messageFlags = CMS_DETACHED | CMS_BINARY;

struct Trailer {
    std::uint64_t programSize;
    std::string message;
};

// The data after the message.
std::string makeFooter(const std::string& message) {
    std::string footer(hashSize, '\0');
    EVP_Digest(message.data(), message.size(), reinterpret_cast<unsigned char*>(footer.data()), nullptr,
               EVP_sha256(), nullptr);
    for (int shift = 0; shift < 64; shift += 8) footer += static_cast<char>(message.size() >> shift & 0xFF);
    return footer.append(mark);
}

std::uint64_t messageSize(std::string_view footer) {
    std::uint64_t size = 0;
    for (int i = 7; i >= 0; --i) size = size << 8 | static_cast<std::uint8_t>(footer[hashSize + i]);
    return size;
}

std::uint64_t sizeOf(std::istream& file) {
    const auto end = file.seekg(0, std::ios::end).tellg();
    return end < 0 ? 0 : static_cast<std::uint64_t>(end);
}

std::optional<std::string> readAt(std::istream& file, std::uint64_t position, std::uint64_t size) {
    std::string bytes(size, '\0');
    file.clear();
    if (!file.seekg(static_cast<std::streamoff>(position))) return std::nullopt;
    if (!file.read(bytes.data(), static_cast<std::streamsize>(size))) return std::nullopt;
    return bytes;
}

std::optional<Trailer> readTrailer(std::istream& file) {
    const auto size = sizeOf(file);
    if (size < footerSize) return std::nullopt;
    const auto footer = readAt(file, size - footerSize, footerSize);
    if (!footer) return std::nullopt;
    const auto length = messageSize(*footer);
    if (length > largestMessage || length > size - footerSize) return std::nullopt;
    const auto programSize = size - footerSize - length;
    auto message = readAt(file, programSize, length);
    if (!message || *footer != makeFooter(*message)) return std::nullopt;
    return Trailer{programSize, std::move(*message)};
}

// Gives OpenSSL the first bytes of a file in pieces, so that the file can be large.
class ProgramReader {
public:
    ProgramReader(std::istream& file, std::uint64_t size) : _file(file), _left(size) {
        _file.clear();
        _file.seekg(0);
    }

    openssl::Bio bio() {
        static BIO_METHOD* const method = [] {
            auto* made = BIO_meth_new(BIO_get_new_index() | BIO_TYPE_SOURCE_SINK, "program");
            BIO_meth_set_read(made, [](BIO* bio, char* out, int size) {
                return static_cast<ProgramReader*>(BIO_get_data(bio))->read(out, size);
            });
            BIO_meth_set_ctrl(made, [](BIO*, int, long, void*) { return 0L; });
            return made;
        }();
        openssl::Bio bio(BIO_new(method));
        BIO_set_data(bio.get(), this);
        BIO_set_init(bio.get(), 1);
        return bio;
    }

private:
    // Returns 0 at the end, and -1 when the file has become shorter.
    int read(char* out, int size) {
        const auto wanted = static_cast<std::streamsize>(std::min<std::uint64_t>(_left, std::max(size, 0)));
        if (!_file.read(out, wanted)) return -1;
        _left -= static_cast<std::uint64_t>(wanted);
        return static_cast<int>(wanted);
    }

    std::istream& _file;
    std::uint64_t _left;
};

std::string encode(CMS_ContentInfo* message) {
    const int size = i2d_CMS_ContentInfo(message, nullptr);
    if (size <= 0) return {};
    std::string bytes(static_cast<std::size_t>(size), '\0');
    auto* out = reinterpret_cast<unsigned char*>(bytes.data());
    i2d_CMS_ContentInfo(message, &out);
    return bytes;
}

// No other data may follow the message.
openssl::Cms decode(const std::string& bytes) {
    auto* in = reinterpret_cast<const unsigned char*>(bytes.data());
    const auto* end = in + bytes.size();
    openssl::Cms message(d2i_CMS_ContentInfo(nullptr, &in, static_cast<long>(bytes.size())));
    return in == end ? std::move(message) : nullptr;
}

} // namespace

std::optional<FileSignature> FileSignature::find(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    const auto trailer = readTrailer(file);
    if (!trailer) return std::nullopt;
    auto message = decode(trailer->message);
    if (!message) return std::nullopt;
    return FileSignature(std::move(file), trailer->programSize, std::move(message));
}

bool FileSignature::sign(const std::filesystem::path& path, X509* certificate, EVP_PKEY* key) {
    std::ifstream signedBefore(path, std::ios::binary);
    if (const auto old = readTrailer(signedBefore)) {
        std::error_code error;
        std::filesystem::resize_file(path, old->programSize, error);
        if (error) return false;
    }

    const openssl::Bio program(BIO_new_file(path.c_str(), "rb"));
    if (!program) return false;
    const openssl::Cms message(
        CMS_sign(certificate, key, nullptr, program.get(), messageFlags | CMS_NOSMIMECAP));
    if (!message) return false;
    const auto bytes = encode(message.get());

    std::ofstream file(path, std::ios::binary | std::ios::app);
    file << bytes << makeFooter(bytes);
    file.close();
    return !bytes.empty() && file.good();
}

FileSignature::FileSignature(std::ifstream file, std::uint64_t programSize, openssl::Cms message)
    : _file(std::move(file)), _programSize(programSize), _message(std::move(message)) {}

openssl::Certificate FileSignature::verifiedSigner() {
    ProgramReader program(_file, _programSize);
    return verify(program.bio().get(), 0);
}

bool FileSignature::hasSignerOf(FileSignature& other) {
    const auto signer = verifiedSigner(), others = other.verifiedSigner();
    return signer && others && X509_cmp(signer.get(), others.get()) == 0;
}

openssl::Certificate FileSignature::signer() const {
    const openssl::Bio nothing(BIO_new_mem_buf("", 0));
    return verify(nothing.get(), CMS_NO_CONTENT_VERIFY);
}

openssl::Certificate FileSignature::verify(BIO* program, unsigned flags) const {
    // The certificate's chain is not checked: there is no common authority, and a signature stays valid after
    // the certificate has expired.
    flags |= messageFlags | CMS_NO_SIGNER_CERT_VERIFY;
    if (CMS_verify(_message.get(), nullptr, nullptr, program, nullptr, flags) != 1) return nullptr;

    const openssl::CertificateList signers(CMS_get0_signers(_message.get()));
    // With several signers it would be unclear whose program this is.
    if (!signers || sk_X509_num(signers.get()) != 1) return nullptr;
    openssl::Certificate signer(sk_X509_value(signers.get(), 0));
    X509_up_ref(signer.get());
    return signer;
}

} // namespace platform
