#pragma once

#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <string>

#include "platform/security/OpenSsl.h"
#include "support/Contents.h"

// Hides data in a signed file among the attributes that the signature does not cover. The signature stays
// valid. The data is closer to the end of the file than all signed data.
inline void hideInSignature(const std::filesystem::path& file, const std::string& hidden) {
    using namespace platform::openssl;
    constexpr std::size_t hashSize = 32, footerSize = hashSize + 8 + 8;
    const auto content = contentsOf(file);
    const auto footer = content.size() - footerSize;
    std::size_t length = 0;
    for (std::size_t i = 8; i-- > 0;)
        length = length << 8 | static_cast<unsigned char>(content[footer + hashSize + i]);

    const auto* in = reinterpret_cast<const unsigned char*>(content.data() + footer - length);
    const Cms message(d2i_CMS_ContentInfo(nullptr, &in, static_cast<long>(length)));
    auto* const signer = sk_CMS_SignerInfo_value(CMS_get0_SignerInfos(message.get()), 0);
    if (CMS_unsigned_add1_attr_by_NID(signer, NID_pkcs9_unstructuredName, V_ASN1_OCTET_STRING, hidden.data(),
                                      static_cast<int>(hidden.size())) != 1)
        throw std::runtime_error("no room in the signature");

    std::string bytes(static_cast<std::size_t>(i2d_CMS_ContentInfo(message.get(), nullptr)), '\0');
    auto* out = reinterpret_cast<unsigned char*>(bytes.data());
    i2d_CMS_ContentInfo(message.get(), &out);
    std::string hash(hashSize, '\0');
    EVP_Digest(bytes.data(), bytes.size(), reinterpret_cast<unsigned char*>(hash.data()), nullptr,
               EVP_sha256(), nullptr);
    std::ofstream changed(file, std::ios::binary);
    changed << content.substr(0, footer - length) << bytes << hash;
    for (int shift = 0; shift < 64; shift += 8) changed.put(static_cast<char>(bytes.size() >> shift & 0xFF));
    changed << content.substr(content.size() - 8);
}
