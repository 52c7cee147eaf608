#include "widgets/WindowApplication.h"

#include <QDebug>
#include <QFont>
#include <QIcon>
#include <QLocale>
#include <QTranslator>

#include "widgets/Resources.h"
#include "widgets/WindowStyle.h"
#include "wingdi.h"

namespace {

constexpr int fontSize = 8;
constexpr char catalogue[] = "strings";
constexpr char folder[] = ":/localization";

bool load(QTranslator& translator, const QLocale& locale) {
    qInfo() << "Loading translation file for" << locale << "from" << catalogue;
    return translator.load(locale, catalogue, "_", folder);
}

void loadTexts(QApplication& application, const std::string& language) {
    QLocale locale(language.empty() ? "en" : QString::fromStdString(language));
    auto* const texts = new QTranslator(&application);
    if (load(*texts, locale)) {
        qInfo("Translation file loaded");
    } else {
        qWarning("Cannot load translation file for locale, loading default");
        locale = QLocale("en");
        if (!load(*texts, locale)) {
            qCritical("Cannot load default translation file");
            return;
        }
        qInfo("Default translation file loaded");
    }
    // The words of message boxes and file dialogs.
    auto* const qtTexts = new QTranslator(&application);
    if (qtTexts->load(locale, "qtbase", "_", folder)) QCoreApplication::installTranslator(qtTexts);
    QCoreApplication::installTranslator(texts);

    constexpr char everywhere[] = "QMSG_UNATTENDED_ABOUT_COPYRIGHT";
    Q_ASSERT_X(QCoreApplication::translate("QObject", everywhere) != everywhere, "translations",
               "the build has left texts out");
}

} // namespace

std::unique_ptr<QApplication> createWindowApplication(int& argumentCount, char** argumentValues,
                                                      const std::string& language) {
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QCoreApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    QGuiApplication::setHighDpiScaleFactorRoundingPolicy(Qt::HighDpiScaleFactorRoundingPolicy::PassThrough);
    auto application = std::make_unique<QApplication>(argumentCount, argumentValues);
    registerResources();
    QApplication::setStyle(new WindowStyle);
    auto font = QApplication::font();
    font.setPointSize(fontSize);
    QApplication::setFont(font);
    QApplication::setWindowIcon(QIcon(productIconPath));
    loadTexts(*application, language);
    QGuiApplication::setApplicationDisplayName(QCoreApplication::translate("QObject", "QMSG_ATTENDED_TITLE"));
    QObject::connect(application.get(), &QCoreApplication::aboutToQuit, [] { qInfo("About to quit.."); });
    return application;
}

bool hasScreen() {
    POINT pointer{};
    return GetCursorPos(&pointer);
}
