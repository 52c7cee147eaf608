#include "widgets/WindowApplication.h"

#include <fontconfig/fontconfig.h>
#include <QAbstractButton>
#include <QAbstractNativeEventFilter>
#include <QDebug>
#include <QFont>
#include <QIcon>
#include <QKeyEvent>
#include <QLocale>
#include <QPointer>
#include <QTranslator>

#include "screen/input/InputDesktop.h"
#include "screen/input/InputHook.h"
#include "screen/input/Marker.h"
#include "sysinfoapi.h"
#include "widgets/LookTime.h"
#include "widgets/Resources.h"
#include "widgets/Room.h"
#include "widgets/WindowStyle.h"
#include "widgets/WritingPlace.h"
#include "widgets/dialogs/PermissionDialog.h"
#include "widgets/sharing/SessionFinisherBottomBar.h"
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
    // Numbers and quotation marks are those of the words around them.
    QLocale::setDefault(locale);
    // The words of message boxes and file dialogs.
    auto* const qtTexts = new QTranslator(&application);
    if (qtTexts->load(locale, "qtbase", "_", folder)) QCoreApplication::installTranslator(qtTexts);
    QCoreApplication::installTranslator(texts);

    constexpr char everywhere[] = "QMSG_UNATTENDED_ABOUT_COPYRIGHT";
    Q_ASSERT_X(QCoreApplication::translate("QObject", everywhere) != everywhere, "translations",
               "the build has left texts out");
}

// What presses a button, in every window.
class ButtonPresses final : public QObject {
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (watched->isWindowType()) return isHeld(*event);
        auto* const button = qobject_cast<QAbstractButton*>(watched);
        if (!button) return false;
        switch (event->type()) {
            case QEvent::KeyPress:
                return hear(*button, *static_cast<QKeyEvent*>(event));
            case QEvent::MouseButtonPress:
            case QEvent::MouseButtonDblClick:
            case QEvent::MouseButtonRelease:
                return hear(*button, *static_cast<QMouseEvent*>(event));
            default:
                return false;
        }
    }

private:
    // A key that is held down answers once, and not what it has opened.
    static bool isHeld(const QEvent& event) {
        if (event.type() != QEvent::KeyPress) return false;
        const auto& press = static_cast<const QKeyEvent&>(event);
        const auto key = press.key();
        return press.isAutoRepeat() && !(press.modifiers() & Qt::ShiftModifier) &&
               (key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Escape);
    }
    // Return does what the focused button says. By itself Qt asks a window's default button, and leaves out
    // those that are only an icon.
    static bool hear(QAbstractButton& button, const QKeyEvent& press) {
        if (press.key() != Qt::Key_Return && press.key() != Qt::Key_Enter) return false;
        if (!press.isAutoRepeat()) button.click();
        return true;
    }
    // A technician can exchange the mouse's buttons, also with the third, and the customer's clicks would do
    // nothing.
    static bool hear(QAbstractButton& button, const QMouseEvent& click) {
        if (click.button() != Qt::RightButton && click.button() != Qt::MiddleButton) return false;
        const auto held = click.type() == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
        QMouseEvent left(click.type(), click.localPos(), click.windowPos(), click.screenPos(), Qt::LeftButton,
                         held, click.modifiers());
        QCoreApplication::sendEvent(&button, &left);
        return true;
    }
};

// What is said in these windows is the customer's. So they hear nothing that a technician presses.
class IgnoresTechnicians final : public QAbstractNativeEventFilter {
public:
    bool nativeEventFilter(const QByteArray&, void* message, long*) override {
        if (static_cast<ULONG_PTR>(GetMessageExtraInfo(message)) != injectionMarker) return false;
        // An open menu gets what is meant for other programs, and would keep it from them.
        while (auto* const menu = QApplication::activePopupWidget()) {
            menu->close();
            if (menu->isVisible()) break;
        }
        return true;
    }
};

// A technician can bring these windows the keyboard, by closing what had it, too. Who was typing there and
// goes on without a look has neither read what is asked here nor means their password for the chat: it is
// dropped until they pause.
class IgnoresWhoTypesOn final : public QObject {
public:
    explicit IgnoresWhoTypesOn(QGuiApplication& application) : QObject(&application) {
        connect(&application, &QGuiApplication::applicationStateChanged, this, [this](auto state) {
            if (state != Qt::ApplicationActive) return;
            auto& place = WritingPlace::get();
            const bool isBrought = areOthersAtWork();
            // Programs may take their time to close, and who types doesn't notice.
            _isTypingOn = !place.isHere() && (isBrought || place.isGone());
            _look.begin(isBrought ? lookMs : letterMs);
            if (!_isTypingOn) place.come();
        });
        connect(&application, &QGuiApplication::focusWindowChanged, this, [this] { _unread = nullptr; });
    }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (!watched->isWindowType()) return false;
        if (event->type() == QEvent::MouseButtonPress) {
            _isTypingOn = false;
            _unread = nullptr;
        }
        if (event->type() != QEvent::KeyPress) return false;
        const auto& key = static_cast<const QKeyEvent&>(*event);
        // The last keys of a form would say yes there.
        auto* const window = QApplication::activeWindow();
        const bool isQuestion =
            qobject_cast<PermissionDialog*>(window) || qobject_cast<SessionFinisherBottomBar*>(window);
        if (isQuestion && (_isTypingOn || (writes(key) && _hand.isInUse()))) _unread = window;
        _isTypingOn &= !_look.isOver();
        if (_isTypingOn) _look.begin(lookMs);
        // A no lets nobody in.
        return (_isTypingOn || (window && _unread == window)) && key.key() != Qt::Key_Escape;
    }

private:
    // Who writes or pastes has not begun to read. No answer takes more than these keys.
    static bool writes(const QKeyEvent& key) {
        const auto text = key.text();
        return !text.isEmpty() && !QStringLiteral("\t\r\n \x1b").contains(text[0]);
    }
    // Whether somebody else has touched the computer since the customer did.
    bool areOthersAtWork() const {
        constexpr int sameTouchMs = 1000;
        LASTINPUTINFO last{sizeof last, 0};
        return GetLastInputInfo(&last) &&
               static_cast<int>(last.dwTime - static_cast<DWORD>(_hand.GetLastLocalTick())) > sameTouchMs;
    }

    static constexpr int lookMs = 2000;
    // From one key to the next. Who has closed the window needs longer to begin in another one.
    static constexpr int letterMs = 700;

    const CQDMTerminalInputHookHelper _hand{this};
    bool _isTypingOn = false;
    LookTime _look;
    // A question that has been written into. They are heard there once they come back to it.
    QPointer<QWidget> _unread;
};

// Users who take turns at the computer share its screen, and may see the windows of one who is away.
class IgnoresStrangers final : public QObject {
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject*, QEvent* event) override {
        switch (event->type()) {
            case QEvent::MouseButtonPress:
            case QEvent::MouseButtonRelease:
            case QEvent::MouseButtonDblClick:
            case QEvent::KeyPress:
                return !isDesktopThere();
            default:
                return false;
        }
    }
};

} // namespace

std::unique_ptr<QApplication> createWindowApplication(int& argumentCount, char** argumentValues,
                                                      const std::string& language) {
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QCoreApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    QGuiApplication::setHighDpiScaleFactorRoundingPolicy(Qt::HighDpiScaleFactorRoundingPolicy::PassThrough);
    // With a small file among the user's own, a technician could have every text written in other letters.
    FcConfigEnableHome(FcFalse);
    // Nor in letters too small to read.
    if (GetDpiForSystem() <= USER_DEFAULT_SCREEN_DPI)
        qputenv("QT_FONT_DPI", QByteArray::number(USER_DEFAULT_SCREEN_DPI));
    // Nothing here draws with OpenGL, whose drivers take their time and memory.
    qputenv("QT_XCB_GL_INTEGRATION", "none");
    auto application = std::make_unique<QApplication>(argumentCount, argumentValues);
    static IgnoresTechnicians technicians;
    application->installNativeEventFilter(&technicians);
    registerResources();
    QApplication::setStyle(new WindowStyle);
    application->installEventFilter(new ButtonPresses(application.get()));
    new WritingPlace(*application);
    // Who comes last is asked first.
    application->installEventFilter(new IgnoresStrangers(application.get()));
    application->installEventFilter(new IgnoresWhoTypesOn(*application));
    keepWindowsInRoom(*application);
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
