#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>

namespace common {

// Fetches files and small documents from the service. Every call is answered once, on the main thread, unless
// the downloader goes before.
class IDownloader {
public:
    // The path is empty when no name was known yet.
    using Downloaded = std::function<void(bool success, const std::filesystem::path& path)>;
    // 200 with the document, or 1 and nothing.
    using Got = std::function<void(int status, const std::string& document)>;

    virtual ~IDownloader() = default;

    // Puts the file into the folder, under the name that the server gives. After a failure it tries again,
    // until the sixth; a caller begins with 0 tries.
    virtual void download(const std::string& url, const std::filesystem::path& folder, Downloaded downloaded,
                          std::uint32_t tries = 0) = 0;
    // Removes the folder of the last download that was given up, if it is empty.
    virtual bool removeFailedDownload() = 0;
    virtual void get(const std::string& url, Got got) = 0;
};

} // namespace common
