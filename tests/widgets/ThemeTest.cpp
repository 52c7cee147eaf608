#include <QFile>
#include <QPainter>
#include <QStyleOption>

#include "support/LogLines.h"
#include "widgets/Resources.h"
#include "widgets/WindowsFixture.h"
#include "widgets/theme/ThemeLoader.h"

using UiTheme::Tables;

namespace {

struct Loaded {
    Tables tables;
    bool isLoaded = false;
};

Loaded load(const char* json) {
    rapidjson::Document document;
    REQUIRE(persistence::readJson(json, document) == nullptr);
    Loaded result;
    ThemeLoader loader;
    loader.addElementVisitor(UiTheme::createColorVisitor(result.tables));
    loader.addElementVisitor(UiTheme::createFontVisitor(result.tables));
    loader.addElementVisitor(UiTheme::createAssetVisitor(result.tables));
    result.isLoaded = loader.loadFromJson(document);
    return result;
}

} // namespace

TEST_CASE("a theme's colours are read as people write them") {
    const auto [text, red, green, blue, alpha] = GENERATE(table<std::string, int, int, int, int>({
        {"ffC900", 0xff, 0xc9, 0x00, 0xff},
        {"0000001A", 0, 0, 0, 0x1a},
        {"zzzzzz", 0, 0, 0, 0xff},
        {"12zzzz", 0, 0, 0x12, 0xff},
    }));
    const auto json = R"([{"type":"color","name":"c","value":")" + text + R"("}])";
    const auto color = load(json.c_str()).tables.colors.at("c");
    CHECK(color.red == red);
    CHECK(color.green == green);
    CHECK(color.blue == blue);
    CHECK(color.alpha == alpha);
}

TEST_CASE("what a theme has wrong costs no more than itself") {
    const auto result = load(R"([7, {}, {"type":5}, {"type":"color"}, {"type":"shadow","name":"s"},
        {"type":"color","name":6}, {"type":"color","name":"a"}, {"type":"color","name":"a","value":1},
        {"type":"color","name":"a","value":"#ffffff"}, {"type":"asset","name":"i"},
        {"type":"font","name":"f","family":"Sans","size":12.5},
        {"type":"font","name":"g","family":"Sans","size":12,"bold":1,"italic":true},
        {"type":"color","name":"b","value":"000000"}, {"type":"color","name":"b","value":"010203"}])");
    CHECK(result.isLoaded);
    REQUIRE(result.tables.colors.size() == 1);
    CHECK(result.tables.colors.at("b").blue == 3);
    CHECK(result.tables.assets.empty());
    REQUIRE(result.tables.fonts.size() == 1);
    CHECK_FALSE(result.tables.fonts.at("g").bold);
    CHECK(result.tables.fonts.at("g").italic);

    CHECK(load("[]").isLoaded);
    CHECK_FALSE(load(R"({"type":"color"})").isLoaded);
    CHECK_FALSE(load(R"("[]")").isLoaded);
}

TEST_CASE_METHOD(WindowsFixture, "in both themes every image is there and every text can be read") {
    const bool isDark = GENERATE(false, true);
    REQUIRE(UiTheme::loadBuiltInTheme(isDark));
    for (const auto& [name, path] : UiTheme::defaults().assets) {
        INFO(path);
        CHECK_FALSE(QPixmap(":/qtPlatform/" + QString::fromStdString(path)).isNull());
    }
    const ThemeController shown(UiTheme::defaults(), Tables());
    const std::pair<const char*, const char*> texts[] = {
        {"Chat.AgentMessageForeground", "Chat.AgentMessageBackground"},
        {"Chat.CustomerMessageForeground", "Chat.CustomerMessageBackground"},
        {"Chat.MessageBoxForeground", "Chat.MessageBoxBackground"},
        {"Chat.ButtonForeground", "Chat.WindowBackground"},
        {"Chat.DownloadButtonForeground", "Chat.DownloadButtonBackground"},
    };
    for (const auto& [ink, paper] : texts) {
        INFO(ink);
        CHECK(contrast(shown.color(ink), shown.color(paper)) >= 4.5);
    }
    const auto palette = shown.palette();
    CHECK(contrast(palette.color(QPalette::WindowText), palette.color(QPalette::Window)) >= 4.5);
    CHECK(contrast(palette.color(QPalette::Text), palette.color(QPalette::Base)) >= 4.5);
    CHECK(contrast(palette.color(QPalette::HighlightedText), palette.color(QPalette::Highlight)) >= 4.5);
}

TEST_CASE_METHOD(WindowsFixture, "what a customer's theme leaves out is as in the light one") {
    const auto own = load(R"([{"type":"color","name":"Chat.ButtonHover","value":"0000001A"},
                              {"type":"asset","name":"Chat.Logo","value":"solvane.png"}])")
                         .tables;
    REQUIRE(UiTheme::loadBuiltInTheme(false));
    const ThemeController shown(own, UiTheme::defaults());
    CHECK(shown.color("Chat.ButtonHover") == QColor(0, 0, 0, 26));
    CHECK(shown.asset("Chat.Logo") == ":/qtPlatform/solvane.png");
    CHECK(shown.color("Chat.MessageBoxForeground") == Qt::black);
    CHECK(shown.asset("Chat.EndSession") == ":/qtPlatform/chat/exit.svg");
    CHECK(shown.color("Chat.Unheard") == Qt::red);
    CHECK(shown.asset("Chat.Unheard").isEmpty());
}

TEST_CASE_METHOD(WindowsFixture, "no theme hides what a button says under the mouse") {
    rapidjson::Document document;
    persistence::readJson(R"([{"type":"color","name":"Chat.ButtonHover","value":"000000"}])", document);
    REQUIRE(UiTheme::loadTheme(document));
    QStyleOptionButton option;
    option.rect = {0, 0, 40, 40};
    option.state = QStyle::State_Enabled | QStyle::State_MouseOver;
    option.palette.setColor(QPalette::Button, Qt::white);
    QImage picture(option.rect.size(), QImage::Format_RGB32);
    QPainter painter(&picture);
    QApplication::style()->drawPrimitive(QStyle::PE_PanelButtonCommand, &option, &painter);
    painter.end();
    CHECK(picture.pixelColor(20, 20) != Qt::white);
    CHECK(contrast(Qt::black, picture.pixelColor(20, 20)) >= 4.5);
}

TEST_CASE("every branding's images are in the program") {
    registerResources();
    for (const auto* const name :
         {"vdklogo.png", "vdkicon.ico", "solvane.png", "solvane-dark.png", "solvanelogo.png",
          "solvaneicon.ico", "tarrow.svg", "tarrowicon.ico", "veyra.png", "veyra-dark.png"}) {
        INFO(name);
        CHECK(QFile::exists(QString(":/qtPlatform/") + name));
    }
}
