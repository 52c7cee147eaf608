/*
 * Opens the dialogs and ends them as a customer would, by button, key, mouse, closing or waiting,
 * and checks what the callback was told. The permission questions stand in one table, each with a
 * way to create it and the answers expected for its endings; several tests run through the whole
 * table, so a new question needs one entry there. Answers are collected as words in a vector,
 * which shows a missing or a second one as well as a wrong one. A yes counts only after a reading
 * time, so tests that allow something wait for that first. Other tests measure whether texts fit,
 * or put awkward names into them.
 */
#include <QFile>
#include <QLineEdit>
#include <QMessageBox>
#include <QRegularExpression>
#include <QScreen>
#include <QSettings>
#include <QTemporaryDir>
#include <QTimer>
#include <QTranslator>
#include <QTreeView>

#include "widgets/Appearance.h"
#include "widgets/WindowsFixture.h"
#include "widgets/dialogs/EndSessionConfirmationDialog.h"
#include "widgets/dialogs/FileDialog.h"
#include "widgets/dialogs/Notice.h"
#include "widgets/dialogs/PermissionDialogs.h"
#include "widgets/dialogs/ProxyCredentialsDialog.h"
#include "widgets/dialogs/UninstallConfirmationDialog.h"

namespace {

using Answers = std::vector<std::string>;

// 200 ms longer than the time in which a yes is not taken, so that a late timer does not fail the
// tests.
constexpr int readingMs = appearance::reading.count() + 200;

// Holds something like a placeholder and a tag, so each dialog made with it also shows whether one
// of them is interpreted.
constexpr char agent[] = "Ann %0 <img src=x>";

// The dialog that create returns writes into the vector it was given. The vector has to outlive it
// and is therefore declared first wherever this is used.
struct Question {
    const char* name;
    std::function<std::unique_ptr<Dialog>(Answers&)> create;
    // What is heard when it is allowed, refused or closed, and when nobody answers.
    std::string allowed, refused, late;
};

// Examples: (true, true) gives “yes, late” and (false, false) gives “no”.
std::string words(bool allowed, bool timedOut) {
    return std::string(allowed ? "yes" : "no") + (timedOut ? ", late" : "");
}

std::vector<Question> permissionQuestions() {
    // The inner function refers to the caller's vector and copies nothing. The functions below
    // hold hear itself by value, as they are called after this function has returned.
    const auto hear = [](Answers& answers) {
        return [&](bool allowed, bool timedOut) { answers.push_back(words(allowed, timedOut)); };
    };
    return {
        {"files",
         [=](Answers& answers) {
             return std::make_unique<FileBrowserPermissionDialog>(agent, hear(answers), nullptr);
         },
         "yes", "no", "no, late"},
        {"unattended",
         [=](Answers& answers) {
             return std::make_unique<UnattendedPermissionDialog>(agent, hear(answers), nullptr);
         },
         "yes", "no", "no, late"},
        {"control",
         [=](Answers& answers) {
             // The only entry for which silence means yes. The second argument says whether it was
             // refused before; with true, as in the next entry, silence means no.
             return std::make_unique<RemoteControlPermissionDialog>(agent, false, hear(answers), nullptr);
         },
         "yes", "no", "yes, late"},
        {"control after a no",
         [=](Answers& answers) {
             return std::make_unique<RemoteControlPermissionDialog>(agent, true, hear(answers), nullptr);
         },
         "yes", "no", "no, late"},
    };
}

// Looks for the role and not the text, so it does not depend on the wording. Null if no button has
// that role.
QPushButton* button(const Dialog& dialog, QDialogButtonBox::ButtonRole role) {
    auto* const box = dialog.findChild<QDialogButtonBox*>();
    for (auto* const button : box->buttons()) {
        if (box->buttonRole(button) == role) return qobject_cast<QPushButton*>(button);
    }
    return nullptr;
}

} // namespace

TEST_CASE_METHOD(WindowsFixture, "a question is answered once, however it ends") {
    for (const auto& question : permissionQuestions()) {
        INFO(question.name);
        const std::pair<std::string, std::function<void(Dialog&)>> ends[] = {
            {question.allowed,
             [](Dialog& dialog) {
                 // Before this time the click would do nothing. The refusals below need no such
                 // wait.
                 QTest::qWait(readingMs);
                 button(dialog, QDialogButtonBox::AcceptRole)->click();
             }},
            {question.refused, [](Dialog& dialog) { button(dialog, QDialogButtonBox::RejectRole)->click(); }},
            {question.refused, [](Dialog& dialog) { dialog.close(); }},
            {question.refused, [](Dialog& dialog) { QTest::keyClick(&dialog, Qt::Key_Escape); }},
            {question.late,
             [](Dialog& dialog) {
                 // A new interval starts a running timer again, so the dialog's own time runs out
                 // after 1 ms and the test need not sit through it.
                 dialog.findChild<QTimer*>()->setInterval(1);
                 CHECK(QTest::qWaitFor([&] { return !dialog.isVisible(); }));
             }},
        };
        for (const auto& [expected, end] : ends) {
            Answers answers;
            const auto dialog = question.create(answers);
            dialog->show();
            end(*dialog);
            // Closed once more after its end, with a moment for anything still pending: a second
            // answer would make the vector longer and fail the comparison.
            dialog->close();
            QTest::qWait(5);
            CHECK(answers == Answers{expected});
        }
    }
}

TEST_CASE_METHOD(WindowsFixture, "every question says for whom the answer is") {
    for (const auto& question : permissionQuestions()) {
        INFO(question.name);
        Answers answers;
        const auto dialog = question.create(answers);
        auto words = dialog->windowTitle();
        for (const auto* const label : dialog->findChildren<QLabel*>()) {
            // As plain text, the tag in the name cannot become an image.
            CHECK((label->textFormat() == Qt::PlainText || label->text().isEmpty()));
            // The bar keeps the end of one text and the start of the next from forming a match
            // together.
            words += '|' + label->text();
        }
        // Non-breaking blanks are made plain first, as they would not equal those in the expected
        // words.
        CHECK(words.replace(QChar::Nbsp, ' ').contains("“Ann %0 <img src=x>” is here to help"));
    }
}

TEST_CASE_METHOD(WindowsFixture, "what is typed for the chat grants nothing, and the keyboard can answer") {
    for (const auto& question : permissionQuestions()) {
        INFO(question.name);
        Answers answers;
        const auto dialog = question.create(answers);
        dialog->show();
        REQUIRE(QTest::qWaitForWindowActive(dialog.get()));
        // Sent to whatever has the focus, like the keys of somebody who was typing when the
        // question took the keyboard over.
        for (const auto key : {Qt::Key_Return, Qt::Key_Space, Qt::Key_Enter, Qt::Key_Y}) {
            QTest::keyClick(QApplication::focusWidget(), key);
        }
        // Empty means not refused either: the question is still open.
        CHECK(answers.empty());
        QTest::qWait(readingMs);
        // A single Tab has to reach the yes button, which can take the focus only now that it is
        // enabled.
        QTest::keyClick(dialog.get(), Qt::Key_Tab);
        CHECK(button(*dialog, QDialogButtonBox::AcceptRole)->hasFocus());
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        CHECK(answers == Answers{question.allowed});
    }
}

TEST_CASE_METHOD(WindowsFixture,
                 "who still clicks where a question opens has not allowed it, but can refuse it") {
    for (const auto& question : permissionQuestions()) {
        INFO(question.name);
        const bool isYes = GENERATE(true, false);
        Answers answers;
        const auto dialog = question.create(answers);
        dialog->show();
        REQUIRE(QTest::qWaitForWindowExposed(dialog.get()));
        const auto* const pressed =
            button(*dialog, isYes ? QDialogButtonBox::AcceptRole : QDialogButtonBox::RejectRole);
        // Clicks on the window at the button's place and not on the button itself, as a mouse
        // does: it counts what lies there and whether it is enabled.
        const auto click = [&] {
            QTest::mouseClick(dialog->windowHandle(), Qt::LeftButton, {},
                              pressed->mapTo(dialog.get(), pressed->rect().center()));
        };
        // It is grey until then.
        CHECK(pressed->isEnabled() == !isYes);
        click();
        CHECK(answers == (isYes ? Answers() : Answers{question.refused}));
        // A no has already ended the dialog with the first click.
        if (!isYes) continue;
        // Impatience starts no time anew.
        for (int ms = 0; ms < readingMs && answers.empty(); ms += 200) {
            // Clicks go on every 200 ms, closer together than the reading time. If each began that
            // time anew, the loop would end without an answer.
            QTest::qWait(200);
            click();
        }
        CHECK(answers == Answers{question.allowed});
    }
}

TEST_CASE_METHOD(WindowsFixture, "a hasty Return never says what can't be taken back") {
    int answers = 0;
    // Counts only a yes; Return may well say no here.
    EndSessionConfirmationDialog end([&](bool isYes) { answers += isYes; }, nullptr);
    UninstallConfirmationDialog uninstall([&] { ++answers; });
    QWidget window;
    auto* const cancel = createNotice({}, "Cancel this file?", QMessageBox::Yes | QMessageBox::No, &window);
    QObject::connect(cancel, &QMessageBox::buttonClicked,
                     [&](auto* button) { answers += cancel->buttonRole(button) == QMessageBox::YesRole; });
    // No reading time is waited for: Return comes as soon as each dialog is shown. The counter is
    // shared and stays 0 only if none of the three takes it for a yes.
    for (auto* const dialog : std::initializer_list<QDialog*>{&end, &uninstall, cancel}) {
        dialog->show();
        QTest::keyClick(dialog, Qt::Key_Return);
    }
    CHECK(answers == 0);
}

TEST_CASE_METHOD(WindowsFixture, "a question may be a single word, however long") {
    struct Word final : Dialog {
        explicit Word(const QString& text) : Dialog(nullptr) { createQuestion(text); }
    };
    // Goes from no text at all to 60 wide letters, which have no blank at which they could be
    // wrapped.
    for (const auto& text : {QString(), QString("?"), QString("Really?"), QString(60, 'W')}) {
        const Word dialog(text);
        const auto* const label = dialog.findChild<QLabel*>("dialogLabel");
        // A word that cannot be wrapped is cut off if the label is narrower than it.
        CHECK(label->width() >= label->fontMetrics().horizontalAdvance(text));
    }
}

TEST_CASE_METHOD(WindowsFixture,
                 "a technician's name is shown as it is, and never as a part of the question") {
    // Gives the title and the question with a bar between them, so that one comparison covers both
    // places where the name stands.
    const auto ask = [](const std::string& name) {
        const RemoteControlPermissionDialog dialog(
            name, false, [](bool, bool) {}, nullptr);
        const auto* const text = dialog.findChild<QLabel*>("dialogLabel");
        CHECK(text->textFormat() == Qt::PlainText);
        return QString(dialog.windowTitle() + '|' + text->text()).replace(QChar::Nbsp, ' ');
    };
    CHECK(ask("%1 <b>Ann</b>") ==
          "“%1 <b>Ann</b>” is here to help|Do you allow “%1 <b>Ann</b>” to control your device?");
    // Contains quotation marks of several kinds and words that read like a question of ours. If
    // its marks were kept, the quotation would seem to end early and the rest to be our text.
    const QString thief = "us to end this session now? If you choose \"Not now\", ” the thief « goes ''on";
    for (const char* const language : {"en", "de", "es", "fr", "it", "hu", "pt-BR"}) {
        INFO(language);
        QTranslator texts;
        REQUIRE(texts.load(QLocale(language), "strings", "_", ":/localization"));
        QCoreApplication::installTranslator(&texts);
        // Splitting at the quoted name leaves our own words in this language: those before the
        // first name, those between the two and those after the second.
        const auto ours = ask("Ann").split("“Ann”");
        const auto asked = ask(thief.toStdString());
        // Taken out before the next language installs its own.
        QCoreApplication::removeTranslator(&texts);
        // Between our own words there are two names, each in its marks, and no other mark.
        REQUIRE(ours.size() == 3);
        // One pair of marks in the title and one in the question; those in the name itself must
        // not have survived.
        CHECK(asked.count("“") == 2);
        CHECK(asked.count("”") == 2);
        // Our words are escaped, since the question mark in them would otherwise be part of the
        // pattern. Between the marks anything may stand except another quotation mark.
        CHECK(asked.contains(QRegularExpression('^' + QRegularExpression::escape(ours[0]) + "“[^“”\"«]+”" +
                                                QRegularExpression::escape(ours[1]) + "“[^“”\"«]+”" +
                                                QRegularExpression::escape(ours[2]) + '$')));
    }
}

TEST_CASE_METHOD(WindowsFixture,
                 "a dialog is wide enough for its title, also for one that comes later, and for its text") {
    // Measures the title in bold and with the program's name behind it, which takes more room than
    // the title alone.
    const auto hasRoom = [](QDialog& dialog) {
        settle();
        auto font = QApplication::font("QMdiSubWindowTitleBar");
        font.setBold(true);
        const auto whole = dialog.windowTitle() + " \u2014 " + QGuiApplication::applicationDisplayName();
        return dialog.width() > QFontMetrics(font).horizontalAdvance(whole) + 100;
    };
    for (const auto& question : permissionQuestions()) {
        INFO(question.name);
        Answers answers;
        const auto dialog = question.create(answers);
        dialog->show();
        CHECK(hasRoom(*dialog));
    }
    // However long a technician's name is, which stands in the title, too.
    UnattendedPermissionDialog wide(
        "WWWWWWWW WWWWWWWWWW WWWWWWWWWWWW WWWWWWWWWWWWW", [](bool, bool) {}, nullptr);
    wide.show();
    settle();
    for (const char* const name : {"firstLabel", "dialogLabel"}) {
        const auto* const label = wide.findChild<QLabel*>(name);
        // heightForWidth is what the wrapped text needs at this width; with less, its last lines
        // would be cut off.
        CHECK(label->height() >= label->heightForWidth(label->width()));
    }
    ProxyCredentialsDialog entry([](bool, const std::wstring&, const std::wstring&) {}, nullptr);
    entry.show();
    CHECK(hasRoom(entry));
    // Changed while the dialog is open, so it has to widen then and not only when it is first
    // shown.
    entry.setWindowTitle("A title that is longer than the fields below");
    CHECK(hasRoom(entry));
    auto* const notice = createNotice("A title", "Yes.", QMessageBox::Ok, &entry);
    openBeside(notice);
    CHECK(hasRoom(*notice));

    const QString text = "A text that takes more room than such a title, and stands on one line.";
    auto* const longer = createNotice("A title", text, QMessageBox::Ok, &entry);
    openBeside(longer);
    settle();
    const auto* const label = longer->findChild<QLabel*>("qt_msgbox_label");
    // Measured as a single line: a notice that is just wide enough for its title would wrap this
    // text.
    CHECK(label->width() >= label->fontMetrics().horizontalAdvance(text));
}

TEST_CASE_METHOD(WindowsFixture, "no name in a text is taken for markup, nor the file opened that it names") {
    const QTemporaryDir files;
    const auto path = files.filePath("a.png");
    // A real image, 300 pixels high. If the notice loaded it, it could not stay below the 200 that
    // are checked in the end.
    REQUIRE(QImage(300, 300, QImage::Format_RGB32).save(path));
    QWidget window;
    window.show();
    auto* const notice =
        createNotice({}, "Cancelled by <img src=file:" + path + "> himself", QMessageBox::Ok, &window);
    openBeside(notice);
    CHECK(notice->height() < 200);
}

TEST_CASE_METHOD(WindowsFixture, "a proxy gets both credentials, or hears that there are none") {
    std::vector<std::wstring> answers;
    ProxyCredentialsDialog dialog(
        [&](bool isCancelled, const std::wstring& user, const std::wstring& password) {
            // On cancelling, user and password are appended, so a plain “cancelled” in the checks
            // below proves that both were empty.
            answers.push_back(isCancelled ? L"cancelled" + user + password : user + L":" + password);
        },
        nullptr);
    // The placeholder in the proxy's name has to come out as it is.
    dialog.setProxyInfo("proxy-%1:3128");
    CHECK(dialog.findChild<QLabel*>("titleLabel")->text() == "Enter your proxy information. (proxy-%1:3128)");
    auto* const user = dialog.findChild<QLineEdit*>("userLineEdit");
    auto* const password = dialog.findChild<QLineEdit*>("passwordLineEdit");

    dialog.show();
    user->setText("ann");
    // The password is still empty: nothing is answered, a notice appears, and the dialog remains
    // for a second try.
    dialog.findChild<QPushButton*>("confirmButton")->click();
    CHECK(answers.empty());
    auto* const notice = dialog.findChild<QMessageBox*>();
    REQUIRE(notice);
    CHECK(notice->text() == "Enter your username and password to continue.");
    notice->close();
    // Holds a letter outside ASCII, which must reach the callback unchanged.
    password->setText("гeheim");
    dialog.findChild<QPushButton*>("confirmButton")->click();
    CHECK(answers == std::vector<std::wstring>{L"ann:гeheim"});

    const std::function<void()> cancels[] = {
        [&] { dialog.findChild<QPushButton*>("cancelButton")->click(); },
        [&] { dialog.close(); },
        [&] { QTest::keyClick(&dialog, Qt::Key_Escape); },
    };
    // The same dialog is opened again after each end. Its fields are filled anew, so a cancel that
    // passed them on would be seen, as would a second answer.
    for (const auto& cancel : cancels) {
        answers.clear();
        dialog.show();
        user->setText("ann");
        password->setText("secret");
        cancel();
        CHECK(answers == std::vector<std::wstring>{L"cancelled"});
    }
}

TEST_CASE_METHOD(WindowsFixture, "who chooses a file can read how large and how old each is") {
    const QTemporaryDir settings, folder;
    // Qt keeps the widths of the last time.
    QSettings::setPath(QSettings::NativeFormat, QSettings::UserScope, settings.path());
    QFile file(folder.filePath("photo.jpeg"));
    REQUIRE(file.open(QIODevice::WriteOnly));
    // Large enough for the size column to have several digits to show.
    file.resize(123'456);
    const std::unique_ptr<QFileDialog> dialog(createFileDialog(nullptr));
    dialog->setDirectory(folder.path());
    dialog->show();
    const auto* const files = dialog->findChild<QTreeView*>("treeView");
    // The model reads the folder in the background, so the file turns up only after a while.
    REQUIRE(QTest::qWaitFor([&] { return files->model()->rowCount(files->rootIndex()) == 1; }));
    settle();
    // Starts behind the name in column 0. The cast is needed because QTreeView makes
    // sizeHintForColumn protected, while it is public in the base class.
    for (int column = 1; column < files->model()->columnCount(); ++column)
        CHECK(files->columnWidth(column) >=
              static_cast<const QAbstractItemView*>(files)->sizeHintForColumn(column));
}

TEST_CASE_METHOD(WindowsFixture, "what a file dialog asks keeps nobody from the other windows") {
    const QTemporaryDir folder;
    QFile file(folder.filePath("report.pdf"));
    REQUIRE(file.open(QIODevice::WriteOnly));
    const bool isSaving = GENERATE(true, false);
    const std::unique_ptr<QFileDialog> dialog(createFileDialog(nullptr));
    if (isSaving) dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->setDirectory(folder.path());
    // Both choices raise a question: saving names a file that already exists, opening one that
    // does not.
    dialog->selectFile(isSaving ? "report.pdf" : "missing.pdf");
    QStringList chosen;
    QObject::connect(dialog.get(), &QFileDialog::fileSelected, [&](const QString& path) { chosen << path; });
    dialog->show();
    const auto decide = [&](QMessageBox::StandardButton answer) {
        // Called through the base class, as accept is protected in QFileDialog. It has to return
        // while the question is still open; one that ran its own loop would stop the test here.
        static_cast<QDialog&>(*dialog).accept();
        CHECK(QApplication::activeModalWidget() == nullptr);
        const auto questions = dialog->findChildren<QMessageBox*>();
        REQUIRE(questions.size() == 1);
        questions.front()->button(answer)->click();
        // An answered box stays a child of the dialog until its deletion is carried out. Doing
        // that now lets the next call find exactly one question again.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    };
    if (isSaving) {
        // A no leads back to the dialog with nothing chosen, and accepting again has to ask again.
        decide(QMessageBox::No);
        CHECK(dialog->isVisible());
        CHECK(chosen.isEmpty());
        decide(QMessageBox::Yes);
        CHECK(chosen == QStringList{file.fileName()});
    } else {
        // For a missing file there is only OK, and the dialog stays open for another choice.
        decide(QMessageBox::Ok);
        CHECK(dialog->isVisible());
        CHECK(chosen.isEmpty());
    }
}
