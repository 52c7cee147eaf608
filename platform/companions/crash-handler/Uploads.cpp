/*
 * Sends the queued report files by HTTP on a detached thread and deletes each one that got a final
 * answer. run() alternates between a round of uploads and a wait, and finish() asks for one more
 * round and waits for its end. The mutex guards the two flags and is free during the uploads, so
 * that finish() can keep its limit. The thread is not joined and uses the object and its store, so
 * both must outlive it.
 */
#include "Uploads.h"

#include <curl/curl.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <openssl/ssl.h>
#include <sys/file.h>
#include <unistd.h>

#include <fstream>
#include <iterator>
#include <memory>
#include <thread>

#include "Report.h"
#include "platform/security/OpenSsl.h"
#include "wincrypt.h"

namespace {

using namespace std::chrono_literals;

// Taken and Refused are final, and the report leaves the queue. None means that a later attempt
// may succeed.
enum class Answer { Taken, Refused, None };

// Loads libcurl at the first upload. The library is larger than the rest of this program, which starts with
// every process of the client and usually has nothing to send.
class Curl {
    // Must stay the first member: the function pointers below are initialized after it, in order
    // of declaration, by searching it.
    void* const _library = dlopen("libcurl.so.4", RTLD_NOW);

    template <typename Function>
    Function* find(const char* name) const {
        return _library ? reinterpret_cast<Function*>(dlsym(_library, name)) : nullptr;
    }

public:
    // A missing library leaves every pointer null, so this covers that case, too.
    bool isThere() const { return init && cleanup && set && perform && getInfo && append && freeList; }

    decltype(&curl_easy_init) const init = find<decltype(curl_easy_init)>("curl_easy_init");
    decltype(&curl_easy_cleanup) const cleanup = find<decltype(curl_easy_cleanup)>("curl_easy_cleanup");
    decltype(&curl_easy_setopt) const set = find<decltype(curl_easy_setopt)>("curl_easy_setopt");
    decltype(&curl_easy_perform) const perform = find<decltype(curl_easy_perform)>("curl_easy_perform");
    decltype(&curl_easy_getinfo) const getInfo = find<decltype(curl_easy_getinfo)>("curl_easy_getinfo");
    decltype(&curl_slist_append) const append = find<decltype(curl_slist_append)>("curl_slist_append");
    decltype(&curl_slist_free_all) const freeList =
        find<decltype(curl_slist_free_all)>("curl_slist_free_all");
};

// Adds the authorities of the machine's certificate store to those of the computer.
CURLcode trustMachine(CURL*, void* context, void*) {
    X509_STORE* const trusted = SSL_CTX_get_cert_store(static_cast<SSL_CTX*>(context));
    const HCERTSTORE store = CertOpenSystemStoreA(0, "ROOT");
    if (!store) return CURLE_OK;
    PCCERT_CONTEXT next = nullptr;
    // Each call releases the previous certificate, and the loop ends with null, so nothing is left
    // to release.
    while ((next = CertEnumCertificatesInStore(store, next))) {
        // d2i_X509 moves the pointer it is given, so it gets a copy. It returns null for data that
        // it cannot read.
        const BYTE* encoded = next->pbCertEncoded;
        const platform::openssl::Certificate certificate(
            d2i_X509(nullptr, &encoded, static_cast<long>(next->cbCertEncoded)));
        if (certificate) X509_STORE_add_cert(trusted, certificate.get());
    }
    CertCloseStore(store, 0);
    return CURLE_OK;
}

std::size_t ignoreBody(const char*, std::size_t size, std::size_t count, void*) {
    // libcurl takes any other number as a failed write and would abort the transfer.
    return size * count;
}

Answer upload(const std::string& address, const std::string& report) {
    static const Curl curl;
    if (!curl.isThere()) return Answer::None;
    const std::unique_ptr<CURL, decltype(curl.cleanup)> transfer(curl.init(), curl.cleanup);
    const auto type = "Content-Type: multipart/form-data; boundary=" + Report::boundaryOf(report);
    // With an empty "Expect" header, the report is sent at once. Otherwise libcurl waits until the server
    // accepts its size.
    curl_slist* list = curl.append(nullptr, type.c_str());
    list = curl.append(list, "Expect:");
    const std::unique_ptr<curl_slist, decltype(curl.freeList)> headers(list, curl.freeList);
    // curl_easy_setopt is variadic and converts nothing, so each value must have the exact type of
    // its option, such as 10L for a long. The report and the headers are not copied and must exist
    // until the transfer ends.
    const auto set = [&](CURLoption option, auto value) { curl.set(transfer.get(), option, value); };
    set(CURLOPT_URL, address.c_str());
    set(CURLOPT_PROTOCOLS_STR, "http,https");
    set(CURLOPT_HTTPHEADER, headers.get());
    set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(report.size()));
    set(CURLOPT_POSTFIELDS, report.data());
    set(CURLOPT_CONNECTTIMEOUT, 10L);
    set(CURLOPT_TIMEOUT, 60L);
    set(CURLOPT_NOSIGNAL, 1L);
    set(CURLOPT_SSL_CTX_FUNCTION, trustMachine);
    set(CURLOPT_WRITEFUNCTION, ignoreBody);
    long status = 0;
    if (curl.perform(transfer.get()) != CURLE_OK) return Answer::None;
    curl.getInfo(transfer.get(), CURLINFO_RESPONSE_CODE, &status);
    if (status / 100 == 2) return Answer::Taken;
    // These are temporary: 503 / 100 is 5, so the report is kept. A 400 would come again for the
    // same report, so it counts as refused and does not block the queue.
    const bool isBusy = status == 408 || status == 429 || status / 100 == 5;
    return isBusy ? Answer::None : Answer::Refused;
}

// Prevents other handlers from sending the same reports.
class FolderLock {
public:
    // Locking the folder itself needs no lock file, which would be listed among the reports. The
    // call waits until another handler has closed its descriptor or ended.
    explicit FolderLock(const std::filesystem::path& folder)
        : _folder(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
        flock(_folder, LOCK_EX);
    }
    ~FolderLock() { close(_folder); }
    FolderLock(const FolderLock&) = delete;
    FolderLock& operator=(const FolderLock&) = delete;

private:
    const int _folder;
};

} // namespace

Uploads::Uploads(const ReportStore& store, std::string address)
    : _store(store), _address(std::move(address)) {
    // Started in the body, when all members that run() uses are initialized.
    std::thread([this] { run(); }).detach();
}

void Uploads::finish(std::chrono::seconds limit) {
    std::unique_lock lock(_mutex);
    _isLastRound = true;
    _changed.notify_all();
    // Waiting releases the mutex, which run() needs to set the flag. At the limit this returns
    // even if an upload is still going on.
    _changed.wait_for(lock, limit, [this] { return _isDone; });
}

void Uploads::run() {
    std::unique_lock lock(_mutex);
    for (bool isLast = false; !isLast;) {
        // Read before the round. If finish() is called during the uploads, this is still false,
        // the wait below ends at once, and another round sends what was added meanwhile.
        isLast = _isLastRound;
        lock.unlock();
        uploadAll();
        lock.lock();
        if (!isLast) _changed.wait_for(lock, 10min, [this] { return _isLastRound; });
    }
    _isDone = true;
    _changed.notify_all();
}

void Uploads::uploadAll() const {
    if (!_store.uploadsEnabled() || _store.pendingUploads().empty()) return;
    const FolderLock lock(_store.folders.uploads);
    // The list is read again under the lock, since another handler may have sent the reports while
    // this one waited.
    for (const auto& path : _store.pendingUploads()) {
        std::ifstream file(path, std::ios::binary);
        const std::string report(std::istreambuf_iterator<char>(file), {});
        // The next report would probably fail as well, perhaps after a minute each. Leave the rest
        // for the next round.
        if (upload(_address, report) == Answer::None) return;
        std::error_code ignored;
        std::filesystem::remove(path, ignored);
    }
}
