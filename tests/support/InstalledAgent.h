#pragma once

#include <filesystem>
#include <fstream>
#include <string>

#include "support/Installation.h"

// The agent of company 1234567 on a new simulated machine, without a session.
class InstalledAgent : public Installation {
public:
    static constexpr char program[] = "VeyradeskUnattended.exe";
    static constexpr char tray[] = "VeyradeskUnattendedUi.exe";

    // `url` is the address of the servers. By default, it leads nowhere.
    explicit InstalledAgent(const std::string& url = "https://127.0.0.1:9", const std::string& more = {})
        : Installation("Veyradesk Remote Support Unattended/1234567") {
        std::filesystem::remove(folder() / "params.json");
        std::ofstream(folder() / "unattended.json")
            << R"({"CompanyId":"1234567","CompanyToken":"company-token-c5e1","MonitoringToken":"token",)"
            << R"("BaseUrl":")" << url << R"(","WebsiteUrl":")" << url << '"' << more << '}';
    }
};
