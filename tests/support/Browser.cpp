#include "support/Browser.h"

#include <curl/curl.h>
#include <openssl/evp.h>
#include <rapidjson/document.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>
#include <unistd.h>

#include <chrono>
#include <fstream>
#include <memory>
#include <stdexcept>
#include <thread>

namespace {

using Value = rapidjson::Value;

std::string toText(const Value& value) {
    rapidjson::StringBuffer buffer;
    rapidjson::Writer<rapidjson::StringBuffer> writer(buffer);
    value.Accept(writer);
    return {buffer.GetString(), buffer.GetSize()};
}

std::string quoted(const std::string& text) {
    return toText(Value(rapidjson::StringRef(text.data(), text.size())));
}

// Sends a command of the WebDriver protocol, and returns the value of the answer. Without a body, it is a GET
// request.
rapidjson::Document call(const std::string& url, const std::string& body, const char* method = nullptr) {
    const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> request(curl_easy_init(), &curl_easy_cleanup);
    std::string answer;
    curl_easy_setopt(request.get(), CURLOPT_URL, url.c_str());
    curl_easy_setopt(request.get(), CURLOPT_NOPROXY, "*");
    curl_easy_setopt(request.get(), CURLOPT_TIMEOUT, 90L);
    if (!body.empty()) curl_easy_setopt(request.get(), CURLOPT_POSTFIELDS, body.c_str());
    if (method) curl_easy_setopt(request.get(), CURLOPT_CUSTOMREQUEST, method);
    curl_easy_setopt(request.get(), CURLOPT_WRITEDATA, &answer);
    curl_easy_setopt(
        request.get(), CURLOPT_WRITEFUNCTION, +[](char* data, size_t, size_t size, void* text) {
            static_cast<std::string*>(text)->append(data, size);
            return size;
        });
    if (const auto result = curl_easy_perform(request.get()); result != CURLE_OK)
        throw std::runtime_error(std::string("the browser does not answer: ") + curl_easy_strerror(result));

    rapidjson::Document document;
    document.Parse(answer.data(), answer.size());
    if (!document.IsObject() || !document.HasMember("value"))
        throw std::runtime_error("the browser answers: " + answer);
    rapidjson::Document value;
    value.CopyFrom(document["value"], value.GetAllocator());
    if (value.IsObject() && value.HasMember("error")) {
        const std::string message = value["message"].GetString();
        throw std::runtime_error("browser: " + message.substr(0, message.find("\n#")));
    }
    return value;
}

constexpr char downloadsName[] = "downloads";

std::string startSession(const ServerProcess& driver, int width, int height, bool hasDisplay) {
    // The browser ends with the driver, even when the driver is killed, and keeps all its files in this
    // folder.
    const auto options =
        R"({"capabilities": {"alwaysMatch": {
        "goog:loggingPrefs": {"browser": "ALL"},
        "timeouts": {"script": 60000},
        "goog:chromeOptions": {"args": [)" +
        std::string(hasDisplay ? "" : "\"headless=new\", ") + R"("remote-debugging-pipe", "disable-gpu",
            "disable-dev-shm-usage", "no-first-run", "allow-loopback-in-peer-connection",
            "disable-features=WebRtcHideLocalIpsWithMdns", "user-data-dir=)" +
        driver.folder().string() + R"(/profile", "window-size=)" + std::to_string(width) + ',' +
        std::to_string(height) + '"' + (geteuid() == 0 ? R"(, "no-sandbox")" : "") +
        R"(], "prefs": {"download.default_directory": ")" + (driver.folder() / downloadsName).string() +
        R"("}}}}})";
    const auto url = "http://127.0.0.1:" + std::to_string(driver.port()) + "/session";
    return url + '/' + call(url, options)["sessionId"].GetString();
}

} // namespace

Browser::Browser(int width, int height, const std::string& display)
    : _driver("env HOME=FOLDER TMPDIR=FOLDER DISPLAY=" + display +
              " setpriv --pdeathsig TERM chromedriver --port=PORT"),
      _session(startSession(_driver, width, height, !display.empty())) {}

Browser::~Browser() {
    try {
        call(_session, {}, "DELETE");
    } catch (const std::exception&) {
        // The browser has already ended.
    }
}

void Browser::open(const std::string& url) const {
    call(_session + "/url", R"({"url": )" + quoted(url) + '}');
}

void Browser::resize(int width, int height) const {
    call(_session + "/window/rect",
         R"({"width": )" + std::to_string(width) + R"(, "height": )" + std::to_string(height) + '}');
}

std::string Browser::run(const std::string& script) const {
    return toText(call(_session + "/execute/async", R"({"args": [], "script": )" + quoted(script) + '}'));
}

std::string Browser::waitFor(const std::string& expression) const {
    const auto value = run(R"(
        const done = arguments[0], latest = Date.now() + 30000;
        (function look() {
            let value;
            try { value = ()" +
                           expression + R"(); } catch (error) { value = undefined; }
            if (value || Date.now() > latest) done(value || null);
            else setTimeout(look, 20);
        })();)");
    if (value == "null")
        throw std::runtime_error("the page never had: " + expression + "\n" +
                                 run("arguments[0](document.body?.innerText)"));
    return value;
}

std::string Browser::find(const std::string& selector, const std::string& text) const {
    // If the element is only half visible, the driver may click on another one.
    const auto element =
        waitFor("[...document.querySelectorAll(" + quoted(selector) +
                ")].find(element => element.checkVisibility() && element.innerText.includes(" + quoted(text) +
                ") && (element.scrollIntoView({block: 'nearest'}), true))");
    rapidjson::Document reference;
    reference.Parse(element.c_str());
    return _session + "/element/" + reference.MemberBegin()->value.GetString();
}

void Browser::click(const std::string& selector, const std::string& text) const {
    while (true) {
        try {
            call(find(selector, text) + "/click", "{}");
            return;
        } catch (const std::runtime_error& error) {
            // The page has replaced the element meanwhile.
            if (std::string(error.what()).find("stale element") == std::string::npos) throw;
        }
    }
}

void Browser::type(const std::string& selector, const std::string& keys) const {
    call(find(selector) + "/value", R"({"text": )" + quoted(keys) + '}');
}

std::string Browser::text(const std::string& selector) const {
    return call(find(selector) + "/text", {}).GetString();
}

std::string Browser::log() const {
    std::string text;
    const auto entries = call(_session + "/se/log", R"({"type": "browser"})");
    for (const auto& entry : entries.GetArray()) {
        text += entry["message"].GetString() + std::string("\n");
    }
    return text;
}

std::filesystem::path Browser::download(const std::string& name) const {
    const auto file = _driver.folder() / downloadsName / name;
    // The browser gives the file this name when the download is complete.
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (!std::filesystem::exists(file)) {
        if (std::chrono::steady_clock::now() > end)
            throw std::runtime_error("the browser has not saved " + name);
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    return file;
}

void Browser::takePicture(const std::string& path) const {
    const std::string encoded = call(_session + "/screenshot", {}).GetString();
    std::string picture(encoded.size(), '\0');
    const int size = EVP_DecodeBlock(reinterpret_cast<unsigned char*>(picture.data()),
                                     reinterpret_cast<const unsigned char*>(encoded.data()),
                                     static_cast<int>(encoded.size()));
    std::ofstream(path, std::ios::binary).write(picture.data(), size);
}
