#include "widgets/WindowApplication.h"

#include <QAbstractButton>
#include <QAbstractNativeEventFilter>
#include <QDebug>
#include <QFont>
#include <QIcon>
#include <QKeyEvent>
#include <QLocale>
#include <QTranslator>

#include "screen/input/Marker.h"
#include "widgets/Resources.h"
#include "widgets/Room.h"
#include "widgets/WindowStyle.h"
#include "wingdi.h"
#include "winuser.h"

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
    // For numbers and quotation marks.
    QLocale::setDefault(locale);
    // The words of message boxes and file dialogs.
    auto* const qtTexts = new QTranslator(&application);
    if (qtTexts->load(locale, "qtbase", "_", folder)) QCoreApplication::installTranslator(qtTexts);
    QCoreApplication::installTranslator(texts);

    constexpr char everywhere[] = "QMSG_UNATTENDED_ABOUT_COPYRIGHT";
    Q_ASSERT_X(QCoreApplication::translate("QObject", everywhere) != everywhere, "translations",
               "the build has left texts out");
}

// Return presses the button that has the focus. Qt would press the window's default button.
class ReturnPresses final : public QObject {
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (event->type() != QEvent::KeyPress) return false;
        auto* const button = qobject_cast<QAbstractButton*>(watched);
        const auto& press = *static_cast<QKeyEvent*>(event);
        if (!button || (press.key() != Qt::Key_Return && press.key() != Qt::Key_Enter)) return false;
        if (!press.isAutoRepeat()) button->click();
        return true;
    }
};

// Keeps the technician's mouse and keys from these windows: only the customer answers questions here.
class IgnoresTechnicians final : public QAbstractNativeEventFilter {
public:
    bool nativeEventFilter(const QByteArray&, void* message, long*) override {
        if (static_cast<ULONG_PTR>(GetMessageExtraInfo(message)) != injectionMarker) return false;
        // An open menu gets all mouse and keys, and the technician could use no other program.
        while (auto* const menu = QApplication::activePopupWidget()) {
            menu->close();
            if (menu->isVisible()) break;
        }
        return true;
    }
};

} // namespace

std::unique_ptr<QApplication> createWindowApplication(int& argumentCount, char** argumentValues,
                                                      const std::string& language) {
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QCoreApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    QGuiApplication::setHighDpiScaleFactorRoundingPolicy(Qt::HighDpiScaleFactorRoundingPolicy::PassThrough);
    // No window draws with OpenGL, whose drivers would take time and memory.
    qputenv("QT_XCB_GL_INTEGRATION", "none");
    auto application = std::make_unique<QApplication>(argumentCount, argumentValues);
    static IgnoresTechnicians technicians;
    application->installNativeEventFilter(&technicians);
    registerResources();
    QApplication::setStyle(new WindowStyle);
    application->installEventFilter(new ReturnPresses(application.get()));
    keepWindowsInRoom(*application);
    // A blinking cursor wakes the computer six times a second, for as long as the chat has the keyboard.
    QApplication::setCursorFlashTime(0);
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
