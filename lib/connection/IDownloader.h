#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>

namespace common {

// Fetches files and small documents from the servers. Every call is answered once, on the main thread, unless
// the downloader is destroyed first.
class IDownloader {
public:
    // The path is empty when the file's name is not known yet.
    using Downloaded = std::function<void(bool success, const std::filesystem::path& path)>;
    // Gets the status 200 and the document, or the status 1 and an empty text.
    using Got = std::function<void(int status, const std::string& document)>;

    virtual ~IDownloader() = default;

    // Saves the file in the folder, under the name that the server gives. Tries six times in all. Callers
    // leave the number of tries at 0.
    virtual void download(const std::string& url, const std::filesystem::path& folder, Downloaded downloaded,
                          std::uint32_t tries = 0) = 0;
    // Removes the folder of the last failed download, if it is empty.
    virtual bool removeFailedDownload() = 0;
    virtual void get(const std::string& url, Got got) = 0;
};

} // namespace common
