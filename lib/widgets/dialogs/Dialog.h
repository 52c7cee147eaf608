#pragma once

#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QPointer>
#include <QPushButton>

// The base of every dialog. Has the size of its content, and room for its title. Opens in front, with the
// focus on the dialog itself: what somebody is typing elsewhere must not press a button here. Whoever had the
// keyboard has it again afterwards.
class Dialog : public QDialog {
    Q_OBJECT

public:
    explicit Dialog(QWidget* parent);

    // Opens over the middle of this window, as long as that is visible, and stays in front of it.
    void openOver(QWidget* window);

    void done(int result) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

protected:
    QLabel* createLogo();
    // Fills the dialog with the logo, a text beside it, and below them a box for the buttons. What comes
    // first has lines of its own.
    QDialogButtonBox* createQuestion(const QString& text, const QString& first = {});
    // One whose yes can't be taken back. So it is never what a hasty Return says.
    void createGraveQuestion(const QString& text, const QString& yes, const QString& no);

    bool event(QEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    QLabel* createText(const char* name, const QString& text);
    void fit();
    bool goBack() const;
    bool isOverWindow() const;
    void findRoom();

    QPointer<QWidget> _window;
    // Another question, or the choice of a file.
    QPointer<QWidget> _interrupted;
};
