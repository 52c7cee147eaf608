/*
 * Reads and changes settings by name, and adds certificates to the machine's ROOT store. Names go
 * through find first, so an unknown one is refused before a value is read or written.
 */
#include <openssl/pem.h>

#include <cstdio>

#include "Command.h"
#include "Table.h"
#include "platform/desktop/CompositionSetting.h"
#include "platform/security/OpenSsl.h"
#include "platform/state/Settings.h"
#include "wincrypt.h"

namespace {

using namespace platform;

// Returns a reference into the list of settings, not a copy. The name must match exactly.
const Setting& find(const std::string& name) {
    for (const auto& setting : settings()) {
        if (setting.name == name) return setting;
    }
    throw Refusal("there is no setting \"" + name + "\"; see: machine get");
}

void get(const Arguments& arguments) {
    if (!arguments.empty()) {
        std::puts(setting(find(arguments[0]).name).c_str());
        return;
    }
    std::vector<std::vector<std::string>> rows{{"SETTING", "VALUE", "MEANING"}};
    for (const auto& each : settings()) rows.push_back({each.name, setting(each.name), each.help});
    printTable(rows);
}

void set(const Arguments& arguments) {
    const auto& setting = find(arguments[0]);
    if (!setSetting(setting.name, arguments[1])) {
        throw Refusal(arguments[0] + " can't be \"" + arguments[1] + "\". It is " + setting.help);
    }
    // Announced only after the value is stored, so that whoever reacts finds the new one.
    if (arguments[0] == "composition") announceComposition();
}

// Adds all certificates of a PEM file.
void trust(const Arguments& arguments) {
    const openssl::Bio file(BIO_new_file(arguments[0].c_str(), "r"));
    // The loop ends at the first null, which comes at the end of the file, at a block that can't
    // be read, or at once if the file didn't open. Count tells whether there was anything to add.
    // Certificates added before a refusal stay in the store.
    int count = 0;
    while (const openssl::Certificate certificate{
        file ? PEM_read_bio_X509(file.get(), nullptr, nullptr, nullptr) : nullptr}) {
        // Starting from null makes i2d_X509 allocate the buffer. It is freed before the result is
        // checked, so the refusal doesn't leak it.
        BYTE* encoded = nullptr;
        const int size = i2d_X509(certificate.get(), &encoded);
        const bool added =
            size > 0 && CertAddEncodedCertificateToSystemStoreA("ROOT", encoded, static_cast<DWORD>(size));
        OPENSSL_free(encoded);
        if (!added) throw Refusal("the machine's store did not take the certificate");
        ++count;
    }
    if (count == 0) throw Refusal("there is no certificate in " + arguments[0]);
}

} // namespace

const std::vector<Command> settingCommands = {
    {"get", "[SETTING]", "what can be set, and how it stands", get},
    {"set", "SETTING VALUE", "choose how the machine and its user behave", set},
    {"trust", "CERTIFICATE", "trust the servers of an authority, given as a PEM file", trust},
};
