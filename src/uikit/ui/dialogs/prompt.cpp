#include "uikit/ui/dialogs/prompt.h"

#include "text_answers.h"
#include "text_foundation.h"
#include "text_uikit.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/staticex.h"
#include "uikit/ui/controls/touchscroll.h"
#include "uikit/ui/dialogs/buttonbar.h"
#include "uikit/ui/kitservices.h"

#include <QCheckBox>
#include <QKeyEvent>

CPrompt::CPrompt(const QString &title, int soundEvent, QWidget *parent)
    : CXGDialog(parent),
      m_soundEvent(soundEvent),
      m_heading(new RunningText(title, 22, 700, Tone::Text, this)),
      m_scroll(new TouchScroll(this)),
      m_message(new RunningText),
      m_check(new QCheckBox(this)),
      m_input(new CEditEx(this)),
      m_default(okButton())
{
    SetTitle(title);
    // The program's name as a title would tell the surveyor nothing.
    if (title == CLoadStr(text::ProgramName))
        m_heading->setText({});
    header()->hide();
    m_message->setAlignment(Qt::AlignTop | Qt::AlignLeft);
    m_scroll->setPage(m_message);
    m_check->hide();
    m_input->hide();
    m_input->Init(CEditEx::FromKeyPad, this);
    for (CBtn *button : {okButton(), cancelButton(), extraButton()})
        button->SetIcon({});
}

bool CPrompt::isChecked() const { return m_check->isChecked(); }
QString CPrompt::input() const { return m_input->text(); }

int CPrompt::DoPrompt(const QString &message, int defaultButton, const QString &checkBox)
{
    m_message->setText(message);
    m_default = defaultButton == Extra ? extraButton() : defaultButton ? okButton() : cancelButton();
    m_check->setText(checkBox);
    m_check->setVisible(!checkBox.isEmpty());
    m_input->setVisible(m_isEntry);
    return DoModal();
}

int CPrompt::Prompt(const QString &message, int firstIsDefault, const QString &checkBox)
{
    return DoPrompt(message, firstIsDefault, checkBox);
}

int CPrompt::PromptWithExtraButton(const QString &message, int defaultButton, const QString &checkBox)
{
    SetHeaderStyle(OkExtraCancel);
    return DoPrompt(message, defaultButton, checkBox);
}

int CPrompt::AskYesNo(
    const QString &message, int yesIsDefault, const QString &checkBox, const QString &yes, const QString &no)
{
    SetHeaderStyle(OkCancel);
    SetOkButton(yes.isEmpty() ? CLoadStr(text::Yes) : yes);
    SetCancelButton(no.isEmpty() ? CLoadStr(text::No) : no);
    return DoPrompt(message, yesIsDefault, checkBox);
}

bool CPrompt::confirmAction(const QString &question, int yes, int no)
{
    return AskYesNo(question, 1, {}, CLoadStr(yes), CLoadStr(no)) == 1;
}

bool CPrompt::confirmDestructive(const QString &question, int yes, int no)
{
    return AskYesNo(question, 0, {}, CLoadStr(yes), CLoadStr(no)) == 1;
}

int CPrompt::AskOkCancel(const QString &message, const QString &checkBox)
{
    SetHeaderStyle(OkCancel);
    SetOkButton(CLoadStr(text::ContinueNotice));
    return DoPrompt(message, 1, checkBox);
}

void CPrompt::ShowMessage(const QString &message, const QString &checkBox, const QString &button)
{
    m_kind = Caution;
    SetHeaderStyle(CancelOnly);
    SetCancelButton(button.isEmpty() ? CLoadStr(text::Continue) : button);
    DoPrompt(message, 0, checkBox);
}

void CPrompt::ShowNotice(const QString &message, const QString &checkBox, const QString &button)
{
    m_kind = Notice;
    SetHeaderStyle(CancelOnly);
    SetCancelButton(button.isEmpty() ? CLoadStr(text::ContinueNotice) : button);
    DoPrompt(message, 0, checkBox);
}

void CPrompt::prepareInput(const QString &message, const QString &initial)
{
    m_isEntry = true;
    m_kind = Entry;
    if (okButton()->text() == CLoadStr(text::Accept))
        SetOkButton(CLoadStr(text::AnswerUse));
    m_message->setText(message);
    m_input->setAccessibleName(title());
    m_input->setText(initial);
    m_input->show();
}

int CPrompt::PromptInput(const QString &message, const QString &initial, int maximumLength)
{
    if (maximumLength > 0)
        m_input->setMaxLength(maximumLength);
    prepareInput(message, initial);
    const int result = DoPrompt(message, 0, {});
    m_isEntry = false;
    return result;
}

void CPrompt::addHelpButton()
{
    m_help = new CBtn({}, QStringLiteral("question-circle"), this);
    m_help->setRole(CBtn::Flat);
    m_help->setFocusPolicy(Qt::TabFocus);
    m_help->setAccessibleName(CLoadStr(text::Help));
    m_help->show();
    connect(m_help, &CBtn::clicked, this, &CPrompt::ShowHelp);
}

void CPrompt::OnInitDialog()
{
    if (!m_help && !helpPage().isEmpty())
        addHelpButton();
    const bool hasFirst = headerStyle() != CancelOnly && headerStyle() != BackOnly;
    setFirstField(m_isEntry ? static_cast<QWidget *>(m_input) : hasFirst ? m_default : cancelButton());
    if (hasFirst && !m_isEntry)
        setPrimaryButton(m_default);
    arrange();
    KitServices::current().PlaySoundEvent(m_soundEvent);
}

int CPrompt::DoModal()
{
    // A question that could not be shown returns Failed, which must not count as a yes.
    const int result = CXGDialog::DoModal();
    return result == Cancel || result == Failed ? 0 : result;
}

bool CPrompt::PreTranslateMessage(QKeyEvent *key)
{
    if (m_isEntry && m_input->hasFocus() && (key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter)) {
        OnOK();
        return true;
    }
    return CXGDialog::PreTranslateMessage(key);
}

void CPrompt::arrange()
{
    const bool isAlone = m_heading->text().isEmpty() && m_check->isHidden() && m_input->isHidden();
    m_message->setAlignment(Qt::AlignLeft | (isAlone ? Qt::AlignVCenter : Qt::AlignTop));
    m_place = sheet::place(*this, *buttonBar(), {m_heading, m_scroll, m_check, m_input}, m_help);
    update();
}

void CPrompt::paintEvent(QPaintEvent *)
{
    const char *icon = m_kind == Caution ? "exclamation-triangle-fill" : m_kind == Entry ? "pencil" : "info-circle";
    sheet::paint(*this, m_place, QLatin1String(icon), m_kind == Caution ? Tone::Amber : Tone::AccentSoft);
}

CDlgPromptInput::CDlgPromptInput(QWidget *parent) : CPrompt({}, 4, parent) { }

int CDlgPromptInput::DoModal() { return CXGDialog::DoModal(); }

void CDlgPromptInput::OnInitDialog()
{
    prepareInput(QStringList(lines.begin(), lines.end()).join(u'\n').trimmed(), value);
    CPrompt::OnInitDialog();
}

void CDlgPromptInput::OnOK()
{
    if (input().size() > maximumLength) {
        CPrompt(title()).ShowMessage(CLoadStr(text::InputTooLong).arg(maximumLength));
        return;
    }
    value = input();
    CPrompt::OnOK();
}

bool confirmDiscardMeasured(const CXGDialog &page)
{
    // No question if another page is visible below, such as that of the receiver or of a method: it still has the
    // measurement.
    const auto pages = page.parentWidget()->findChildren<CXGDialog *>(Qt::FindDirectChildrenOnly);
    return std::ranges::any_of(pages, [&](const CXGDialog *other) { return other != &page && other->isVisible(); })
        || CPrompt(page.title()).confirmDestructive(CLoadStr(text::DropMeasured), text::AnswerDrop, text::KeepEditing);
}
