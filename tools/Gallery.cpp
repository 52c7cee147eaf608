// Saves a picture of every window that the customer can see. See the help of the program.

#include <QApplication>
#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTextStream>
#include <list>

#include "EveryWindow.h"
#include "Options.h"
#include "widgets/WindowApplication.h"
#include "widgets/theme/ThemeController.h"

namespace {

constexpr char help[] = R"(Saves a picture of every window that the customer can see.

  gallery FOLDER [LANGUAGE ...]

  In both themes, at three scales, and in all languages or the given ones: en de es fr it hu pt-br. The
  folder's index.html shows them side by side. It needs no display, and has one of 800x800 pixels: at larger
  scales the sharing bar is the short one, for want of room.
)";

// These three lists span the picture sets: 2 themes, 7 languages and 3 scales give 42 folders.
// With one chosen language there are 6.
const QStringList languages{"en", "de", "es", "fr", "it", "hu", "pt-br"};
const QStringList themes{"light", "dark"};
const QStringList scales{"1", "1.5", "2"};

// Runs in a child process and makes one set. The arguments are those that takeAll() passes:
// "--one", the folder, the theme and the language. The scale comes through the environment.
int takePictures(char** arguments) {
    const QString folder(arguments[2]);
    const QString theme(arguments[3]);
    UiTheme::loadBuiltInTheme(theme == "dark");
    // Qt gets to see only the program's name, not the arguments meant for this function.
    int count = 1;
    const auto application = createWindowApplication(count, arguments, arguments[4]);
    // The font of a normal display. Without a display, Qt would choose another one.
    QApplication::setFont(QFont("Sans Serif", QApplication::font().pointSize()));
    const ThemeController controller(UiTheme::loaded(), UiTheme::defaults());
    QApplication::setPalette(controller.palette());
    showEveryWindow(controller, folder, [&](QWidget& window, const QString& name) {
        window.grab().save(QDir(folder).filePath(name + ".png"));
    });
    return 0;
}

// The links are relative, so the whole folder can be moved. QDir sorts by name, which gives the
// pictures the same order in each set.
void writeIndex(const QDir& folder, const QStringList& sets) {
    QFile file(folder.filePath("index.html"));
    if (!file.open(QIODevice::WriteOnly)) return;
    QTextStream page(&file);
    page << "<!DOCTYPE html><meta charset=\"utf-8\"><title>The customer's windows</title>\n"
            "<style>body{background:#888;font:14px sans-serif}img{margin:8px;vertical-align:top}</style>\n";
    for (const auto& set : sets) {
        page << "<h2>" << set << "</h2>\n";
        for (const auto& picture : QDir(folder.filePath(set)).entryList({"*.png"})) {
            page << "<img title=\"" << picture << "\" src=\"" << set << '/' << picture << "\">\n";
        }
    }
}

// Starts all sets of one theme at once and waits for them before the next theme, so at most 21
// processes run with the built-in languages.
int takeAll(const QString& program, const QDir& folder, const QStringList& chosenLanguages) {
    QStringList sets;
    // A QProcess can be neither copied nor moved, and a list never moves its elements.
    std::list<QProcess> running;
    bool allWell = true;
    for (const auto& theme : themes) {
        for (const auto& language : chosenLanguages) {
            for (const auto& scale : scales) {
                const auto set = theme + '-' + language + '-' + scale;
                sets.append(set);
                QDir(folder).mkpath(set);
                auto& process = running.emplace_back();
                // Qt reads these variables when an application starts, so each scale needs a
                // process of its own.
                auto environment = QProcessEnvironment::systemEnvironment();
                environment.insert("QT_QPA_PLATFORM", "offscreen");
                environment.insert("QT_SCALE_FACTOR", scale);
                environment.insert("QT_FONT_DPI", "96");
                environment.insert("QT_LOGGING_RULES", "*=false");
                process.setProcessEnvironment(environment);
                process.setProcessChannelMode(QProcess::ForwardedChannels);
                process.start(program, {"--one", folder.filePath(set), theme, language});
            }
        }
        // The old value of allWell stands last on purpose: if it came first, one failure would
        // skip the waiting for the others, and clear() would end them early.
        for (auto& process : running)
            allWell = process.waitForFinished(-1) && process.exitCode() == 0 && allWell;
        running.clear();
    }
    writeIndex(folder, sets);
    return allWell ? 0 : 1;
}

} // namespace

int main(int count, char** arguments) {
    // Has to come before the search for options, which would reject "--one" because of its dash.
    if (count == 5 && QString(arguments[1]) == "--one") return takePictures(arguments);
    const bool hasOptions =
        std::any_of(arguments, arguments + count, [](const char* each) { return *each == '-'; });
    if (count < 2 || hasOptions) return showHelp(help, count, arguments);
    QCoreApplication application(count, arguments);
    auto chosen = application.arguments().mid(2);
    if (chosen.isEmpty()) chosen = languages;
    return takeAll(QCoreApplication::applicationFilePath(), QDir(arguments[1]), chosen);
}
