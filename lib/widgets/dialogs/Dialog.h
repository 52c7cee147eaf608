#pragma once

#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>

// How wide a window has to be so that the customer can read its title.
int titleWidth(const QWidget& window);

// The base of every dialog, as large as its content and its title need. It opens in front. The keyboard's
// focus is on the dialog and on no button: the customer may be typing, and must not press one by accident.
class Dialog : public QDialog {
    Q_OBJECT

public:
    explicit Dialog(QWidget* parent);

    bool eventFilter(QObject* watched, QEvent* event) override;

protected:
    QLabel* createLogo();
    // Fills the dialog with the logo, the texts beside it, and a place for the buttons below.
    void createQuestion(const QString& text, const QString& first = {});
    // Adds a button to a question. Return presses it only when it has the focus.
    QPushButton* addButton(const QString& text, QDialogButtonBox::ButtonRole role);

    bool event(QEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    QLabel* createText(const char* name, const QString& text);
    void fit();

    QDialogButtonBox* _buttonBox = nullptr;
};
