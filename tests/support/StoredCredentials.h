#pragma once

#include <fstream>
#include <iterator>
#include <string>

#include "common/params/ComputerParams.h"
#include "common/params/Parameters.h"
#include "platform/state/Settings.h"
#include "support/ActAs.h"
#include "support/Installation.h"
#include "system/SafeStoreWin.h"
#include "system/SystemInformation.h"
#include "text/Base64.h"
#include "text/Text.h"

// Stores a user's name and password for a session, as the agent does. The client must not run yet.
inline void storeCredentials(const Installation& client, const std::string& user,
                             const std::string& password) {
    const auto toBase64 = [](const std::string& text) {
        const auto units = text::toUtf16(text::toWide(text));
        return common::util::base64Encode(units.data(), units.size() * sizeof(char16_t));
    };
    const auto path = client.folder() / "params.json";
    std::ifstream file(path);
    const std::string content(std::istreambuf_iterator<char>(file), {});
    const auto start = content.find(R"("Salt": ")") + 9;
    const auto salt = content.substr(start, content.find('"', start) - start);
    common::ComputerParams params;
    const ActAs system(platform::systemIdentity());
    common::SafeStoreWin store(params, common::computeHostId(), salt);
    store.setValue("CredentialsStored", "1");
    store.setValue("Username", toBase64(text::toUtf8(platform::computerName()) + '\\' + user));
    store.setValue("Password", toBase64(password));
    std::ofstream(path) << R"({"Encrypted":")" + params.getValue(param::Encrypted) + "\"," +
                               content.substr(1);
}

// Replaces the tools program by one that hangs at its start.
inline void installHangingTools(const Installation& client) {
    const auto tools = client.folder() / "VeyradeskTools32.exe";
    std::filesystem::remove(tools);
    std::ofstream(tools) << "#!/bin/sh\nkill -STOP $$\n";
}
