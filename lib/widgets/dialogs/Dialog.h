#pragma once

#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QPointer>
#include <QPushButton>

#include "windef.h"

// The base of every dialog. Has the size of its content, and room for its title. Opens in front, with the
// focus on the dialog itself: what somebody is typing elsewhere must not press a button here. One that shows
// without activating takes the keyboard once nobody has touched it for two seconds. Whoever had it has it
// again afterwards.
class Dialog : public QDialog {
    Q_OBJECT

public:
    explicit Dialog(QWidget* parent);

    // Opens over the middle of this window, as long as that is visible, and stays in front of it.
    void openOver(QWidget* window);
    // This one is asked in its place.
    void replace(Dialog& other);

    void done(int result) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

protected:
    QLabel* createLogo();
    // Fills the dialog with the logo, a text beside it, and below them a box for the buttons. What comes
    // first has lines of its own.
    QDialogButtonBox* createQuestion(const QString& text, const QString& first = {});
    // One whose yes can't be taken back. So it is never what a hasty Return says.
    void createGraveQuestion(const QString& text, const QString& yes, const QString& no);
    // What is written after a rest, too, was meant for where the customer was.
    void typeOn(QKeyEvent& event);

    bool event(QEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    void takeKeyboardAtRest();
    QLabel* createText(const char* name, const QString& text);
    void fit();
    bool isOverWindow() const;
    void findRoom();

    QPointer<QWidget> _window;
    // Had the keyboard, and may be another program's.
    HWND _interrupted = nullptr;
    // Where in these windows.
    QPointer<QWidget> _interruptedEntry;
};
