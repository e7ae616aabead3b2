#include "points/ui/pointcodes.h"

#include "foundation/somenames.h"
#include "foundation/writtennumbers.h"
#include "job/points/codechange.h"
#include "points/ui/codechoice.h"
#include "points/ui/pointcontext.h"
#include "points/ui/storedialogs.h"
#include "project/projectcoding.h"
#include "text_job_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/buttongrid.h"
#include "uikit/ui/forms/form.h"

PointCodesDlg::PointCodesDlg(PointContext &context, const QStringList &names, QWidget *parent)
    : CXGDialog(parent),
      m_context(context),
      m_names(names),
      m_before(sharedCode(context.points, names).value_or(QString()))
{
    SetTitle(CLoadStr(text::CodesTitle).arg(withThousands(names.size())));
    SetOkButton(CLoadStr(text::CodesChange).arg(withThousands(names.size())));
    SetHelpPage(QStringLiteral("coordinate_database.htm"));
    m_code = form()->addText(CLoadStr(text::FieldCode), m_before);
    m_choice = new CodeChoice(m_code, form());
    m_choice->setCodes(proposedCodes(context.coding.codes()));
    connect(m_choice, &CodeChoice::changed, this, [this] { m_zone = 0; });
    auto *more = new ButtonGrid(1);
    connect(more->add(CLoadStr(text::ButtonCodes), QStringLiteral("list-ul")), &CBtn::clicked, this,
        &PointCodesDlg::chooseCode);
    form()->addWidget(more);
    form()->addNote(joinFirstNames(names));
    setFirstField(m_code);
}

bool PointCodesDlg::PreTranslateMessage(QKeyEvent *key)
{
    return (m_code->hasFocus() && m_choice->take(key)) || CXGDialog::PreTranslateMessage(key);
}

void PointCodesDlg::chooseCode()
{
    const auto code = m_context.ShowAutomapListDlg(m_code->text(), this);
    if (!code)
        return;
    m_code->setText(*code);
    m_code->selectAll();
    m_zone = m_context.coding.codes().featureOf(*code).zoneNumber;
}

/// If the field has its original content again, nothing changes. For points with different codes, that is an empty
/// field, and typing and deleting a letter must not remove all their codes.
void PointCodesDlg::OnOK()
{
    const QString typed = m_code->text().trimmed();
    if (typed == m_before)
        return CXGDialog::OnOK();
    Pnt parted;
    setTypedCode(parted, typed);
    const QString code = parted.code;
    if (const auto failure = checkCode(code)) {
        CPrompt(title()).ShowMessage(failure->text);
        return form()->refuse(m_code);
    }
    StoreDialogs questions(m_context, title());
    if (!questions.confirmUnknownCode(code))
        return form()->refuse(m_code);
    if (const auto failure = changeCodes(m_context.points, m_names, typed, m_zone))
        return CPrompt(title()).ShowMessage(failure->text);
    const QString count = withThousands(m_names.size());
    PassingNotice::showText(
        code.isEmpty() ? CLoadStr(text::CodesRemoved).arg(count) : CLoadStr(text::CodesChanged).arg(count, code));
    CXGDialog::OnOK();
}
