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

bool loadBuiltIn(const char* path, Tables& tables) {
    registerResources();
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return false;
    rapidjson::Document document;
    return !persistence::readJson(file.readAll().toStdString(), document) && load(document, tables);
}

} // namespace

const Tables& loaded() {
    return loadedTables();
}

const Tables& defaults() {
    static const Tables tables = [] {
        Tables light;
        loadBuiltIn(":/themes/light.json", light);
        return light;
    }();
    return tables;
}

bool loadTheme(const persistence::JsonValue& document) {
    return load(document, loadedTables());
}

bool loadBuiltInTheme(bool dark) {
    return loadBuiltIn(dark ? ":/themes/dark.json" : ":/themes/light.json", loadedTables());
}

} // namespace UiTheme
