#include "support/ScreenSession.h"

#include <stdexcept>

#include "support/Built.h"
#include "support/ServerProcess.h"

ScreenSession::ScreenSession(const std::string& screenSize, const std::string& settings, Client kind)
    : _screen(screenSize) {
    trustAuthority();
    backend.tell("open 123456");
    const auto parameters = client.folder() / "params.json";
    backend.download("/downloadApplet?pin=123456", parameters);
    if (!settings.empty()) runOnHost("sed -i 's/^{/{" + settings + ",/' '" + parameters.string() + "'");
    const bool isWhole = kind == Client::Whole;
    if (isWhole) client.install(built("bin/VeyradeskUi.exe"), "VeyradeskUi.exe");
    const auto arguments =
        kind != Client::Played ? Installation::Arguments{"-regsvc"} : Installation::Arguments{};
    if (client.waitForExit(client.start("VeyradeskService.exe", arguments)) != 0u ||
        !Installation::waitFor(
            [&] { return backend.tell("customers").find("arrived") != std::string::npos; })) {
        throw std::runtime_error("the customer does not come into the session");
    }
}

ScreenPage::ScreenPage(const StandIn& backend, const std::string& display)
    : _backend(backend), _browser(1500, 1000, display) {
    reload();
    if (backend.tell("customers").find("arrived") != std::string::npos) _browser.click("button", "Pick up");
}

void ScreenPage::reload() const {
    _browser.open("about:blank");
    _browser.open(_backend.pageUrl());
}

void ScreenPage::sees(const std::string& size, int x, int y, int colour, int tolerance) const {
    const auto number = [](int value) { return std::to_string(value); };
    _browser.waitFor(R"((() => {
        const video = document.querySelector('#screen video');
        if (!video.checkVisibility({visibilityProperty: true})) return false;
        const pixel = new OffscreenCanvas(1, 1).getContext('2d');
        pixel.drawImage(video, )" +
                     number(x) + ", " + number(y) + R"(, 1, 1, 0, 0, 1, 1);
        const seen = pixel.getImageData(0, 0, 1, 1).data;
        return `${video.videoWidth}x${video.videoHeight}` === ')" +
                     size + "' && [" + number(colour >> 16) + ", " + number(colour >> 8 & 0xFF) + ", " +
                     number(colour & 0xFF) + "].every((value, i) => Math.abs(value - seen[i]) < " +
                     number(tolerance) + "); })()");
}

void ScreenPage::isTold(const std::string& reason) const {
    _browser.waitFor(
        "document.querySelector('#screen .reason').innerText.includes(\"" + reason +
        "\") && !document.querySelector('#screen video').checkVisibility({visibilityProperty: true})");
}

void ScreenPage::choose(const std::string& monitor) const {
    _browser.waitFor(R"((() => {
        const list = document.querySelector('#screen select');
        list.value = [...list.options].find(option => option.text.startsWith(')" +
                     monitor + R"(')).value;
        list.onchange();
        return true;
    })())");
}

void ScreenPage::savePicture(const std::string& file) const {
    const auto address = _browser.waitFor(R"((() => {
        const video = document.querySelector('#screen video'), canvas = document.createElement('canvas');
        Object.assign(canvas, {width: video.videoWidth, height: video.videoHeight});
        canvas.getContext('2d').drawImage(video, 0, 0);
        return canvas.toDataURL();
    })())");
    // The text is "data:image/png;base64,..." in quotes.
    const auto start = address.find(',') + 1;
    const std::unique_ptr<std::FILE, decltype(&pclose)> decoder(popen(("base64 -d > " + file).c_str(), "w"),
                                                                &pclose);
    std::fwrite(address.data() + start, 1, address.size() - start - 1, decoder.get());
}
