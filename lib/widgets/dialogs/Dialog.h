#pragma once

#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QPointer>
#include <QPushButton>

// The base of every dialog. Opens in front, with the focus on the dialog itself: what somebody is typing
// elsewhere must not press a button here.
class Dialog : public QDialog {
    Q_OBJECT

public:
    explicit Dialog(QWidget* parent);

    // Opens over the middle of this window, as long as that is visible, and stays in front of it.
    void openOver(QWidget* window) { _window = window; }

protected:
    QLabel* createLogo();
    // Fills the dialog with the logo, a text beside it, and below them a box for the buttons.
    QDialogButtonBox* createQuestion(const QString& text);

    void showEvent(QShowEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    QPointer<QWidget> _window;
};
