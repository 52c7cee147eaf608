/*
 * Builds a modal dialog in its constructor alone: three selectable labels from top to bottom, then
 * an OK button that accepts it. The base class fits the window's size to this layout.
 */
#include "widgets/dialogs/AboutDialog.h"

#include <QVBoxLayout>

#include "common/Constants.h"
#include "widgets/Texts.h"

namespace {

constexpr int spacing = 16;

} // namespace

AboutDialog::AboutDialog(const std::string& companyId, const std::string& environment) : Dialog(nullptr) {
    setObjectName(metaObject()->className());
    setModal(true);
    setWindowTitle(tr("QMSG_PRODUCT_ABOUT"));

    auto* const layout = new QVBoxLayout(this);
    layout->setSpacing(spacing);
    layout->setContentsMargins(spacing, spacing, spacing, spacing);
    const auto add = [&](const char* name, const QString& text) {
        auto* const label = new QLabel(this);
        label->setObjectName(name);
        // As plain text, the two values appear literally even if they contain markup, and the line
        // breaks and two-space indents of the second label survive.
        label->setTextFormat(Qt::PlainText);
        label->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
        label->setText(text);
        layout->addWidget(label);
    };
    add("versionLabel", fill(tr("QMSG_UNATTENDED_ABOUT_VERSION"), {common::clientVersion}));
    add("additionalInfoLabel",
        tr("QMSG_UNATTENDED_ABOUT_ADDITIONAL_INFO") + "\n  " +
            fill(tr("QMSG_UNATTENDED_ABOUT_COMPANY_ID"), {QString::fromStdString(companyId)}) + "\n  " +
            fill(tr("QMSG_UNATTENDED_ABOUT_ENVIRONMENT"), {QString::fromStdString(environment)}));
    add("copyrightLabel", tr("QMSG_UNATTENDED_ABOUT_COPYRIGHT"));

    // This box doesn't come from createQuestion, so the base class's filter isn't installed on it
    // and Qt can make OK the default button, which Return presses.
    auto* const buttonBox = new QDialogButtonBox(this);
    buttonBox->setObjectName("buttonBox");
    buttonBox->addButton(tr("QMSG_OK"), QDialogButtonBox::AcceptRole);
    connect(buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
    layout->addWidget(buttonBox);
}
