#include "widgets/theme/UiTheme.h"

#include <QFile>

#include "widgets/Resources.h"
#include "widgets/theme/ThemeLoader.h"

namespace UiTheme {
namespace {

Tables& loadedTables() {
    static Tables tables;
    return tables;
}

bool load(const persistence::JsonValue& document, Tables& tables) {
    ThemeLoader loader;
    loader.addElementVisitor(createColorVisitor(tables));
    loader.addElementVisitor(createFontVisitor(tables));
    loader.addElementVisitor(createAssetVisitor(tables));
    return loader.loadFromJson(document);
}

Tables& builtInTables() {
    static Tables tables;
    return tables;
}

} // namespace

const Tables& loaded() {
    return loadedTables();
}

const Tables& defaults() {
    if (builtInTables().colors.empty()) loadBuiltInTheme(false);
    return builtInTables();
}

bool loadTheme(const persistence::JsonValue& document) {
    return load(document, loadedTables());
}

bool loadBuiltInTheme(bool dark) {
    registerResources();
    QFile file(dark ? ":/themes/dark.json" : ":/themes/light.json");
    if (!file.open(QIODevice::ReadOnly)) return false;
    rapidjson::Document document;
    return !persistence::readJson(file.readAll().toStdString(), document) && load(document, builtInTables());
}

} // namespace UiTheme
