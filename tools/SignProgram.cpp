// Signs a program in the same way as the build: sign-program PROGRAM CERTIFICATE KEY. The certificate and the
// key are in PEM form.

#include <openssl/err.h>
#include <openssl/pem.h>

#include <cstdio>

#include "platform/security/FileSignature.h"

using namespace platform;

int main(int count, char** arguments) {
    if (count != 4) {
        std::fprintf(stderr, "usage: sign-program PROGRAM CERTIFICATE KEY\n");
        return 2;
    }
    const openssl::Bio certificateFile(BIO_new_file(arguments[2], "r"));
    const openssl::Bio keyFile(BIO_new_file(arguments[3], "r"));
    const openssl::Certificate certificate(
        PEM_read_bio_X509(certificateFile.get(), nullptr, nullptr, nullptr));
    const openssl::Key key(PEM_read_bio_PrivateKey(keyFile.get(), nullptr, nullptr, nullptr));
    if (certificate && key && FileSignature::sign(arguments[1], certificate.get(), key.get())) return 0;

    std::fprintf(stderr, "sign-program: %s was not signed\n", arguments[1]);
    ERR_print_errors_fp(stderr);
    return 1;
}
