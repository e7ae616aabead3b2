#include "instrument/ui/instprofdlg.h"

#include "foundation/text.h"
#include "instrument/ui/choicecombo.h"
#include "text_answers.h"
#include "text_instrument.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"

CInstProfDlg::CInstProfDlg(std::vector<InstrumentKindEntry> kinds, InstrumentKind type,
    std::function<void(InstrumentKind)> setType, std::function<bool()> mayChange,
    const std::function<bool()> &isAdministrator, QWidget *parent)
    : CXGDialog(parent),
      m_kinds(std::move(kinds)),
      m_setType(std::move(setType)),
      m_mayChange(std::move(mayChange)),
      m_isAdministrator(isAdministrator())
{
    SetTitle(CLoadStr(text::InstrumentTitle));
    SetHelpPage(QStringLiteral("Select_Instrument.htm"));
    SetDoneButton();
    QList<std::pair<QString, QString>> captions;
    for (const InstrumentKindEntry &kind : m_kinds)
        captions.append({kind.caption, kind.icon});
    constexpr int inARow = 3;
    for (int first = 0; first < captions.size(); first += inARow)
        m_kindButtons += form()->addButtons(captions.mid(first, inARow));
    for (int i = 0; i < m_kindButtons.size(); ++i) {
        m_kindButtons[i]->setCheckable(true);
        m_kindButtons[i]->setIconAbove(true);
        connect(m_kindButtons[i], &CBtn::clicked, this, [this, i] { choose(std::size_t(i)); });
        if (m_kinds[std::size_t(i)].type == type)
            m_kind = std::size_t(i);
    }
    m_profile = form()->addCombo(CLoadStr(text::InstrumentProfile));
    const QList<CBtn *> actions = form()->addButtons({{CLoadStr(text::NewProfile), "plus-lg"},
        {CLoadStr(text::EditProfile), "pencil"}, {CLoadStr(text::DeleteProfile), "trash"}});
    m_new = actions[0];
    m_edit = actions[1];
    m_delete = actions[2];
    connect(m_new, &CBtn::clicked, this, &CInstProfDlg::newProfile);
    connect(m_edit, &CBtn::clicked, this, [this] { editProfile(kind().edit); });
    connect(m_delete, &CBtn::clicked, this, &CInstProfDlg::deleteProfile);
    connect(m_profile, &QComboBox::activated, this, &CInstProfDlg::chooseProfile);
    Refresh();
}

void CInstProfDlg::choose(std::size_t index)
{
    if (index != m_kind && m_mayChange()) {
        kind().disconnect();
        m_kind = index;
        m_setType(kind().type);
    }
    Refresh();
}

void CInstProfDlg::chooseProfile()
{
    const int chosen = m_profile->GetSelectedData();
    const ChoiceList profiles = kind().profiles();
    if (profiles.selected >= 0 && profiles.choices[std::size_t(profiles.selected)].data == chosen)
        return;
    if (m_mayChange()) {
        kind().disconnect();
        kind().select(chosen);
    }
    Refresh();
}

void CInstProfDlg::Refresh()
{
    for (int i = 0; i < m_kindButtons.size(); ++i)
        m_kindButtons[i]->setChecked(std::size_t(i) == m_kind);
    const ChoiceList profiles = kind().profiles ? kind().profiles() : ChoiceList();
    ShowChoices(*m_profile, profiles);
    const bool hasProfiles = !profiles.choices.empty();
    form()->setShown(m_profile, bool(kind().profiles));
    for (CBtn *button : {m_new, m_edit, m_delete})
        button->setVisible(bool(kind().profiles));
    m_new->setEnabled(m_isAdministrator && kind().add);
    m_delete->setEnabled(m_isAdministrator && kind().remove && hasProfiles);
    m_edit->setEnabled(hasProfiles);
    UpdateConnectButton();
}

void CInstProfDlg::UpdateConnectButton()
{
    if (!kind().instrument)
        SetOkButton(CLoadStr(text::WithoutInstrument), QStringLiteral("check-lg"));
    else if (kind().isConnected())
        SetOkButton(CLoadStr(text::DisconnectInstrument), QStringLiteral("x-circle"));
    else
        SetOkButton(CLoadStr(text::ConnectInstrument), QStringLiteral("plug"));
    okButton()->setEnabled(!kind().profiles || m_profile->count() > 0);
    CBtn *next = kind().isConnected() ? cancelButton() : okButton();
    setPrimaryButton(next);
    setFirstField(next);
}

void CInstProfDlg::newProfile()
{
    CPrompt box(CLoadStr(text::NewProfileTitle));
    box.SetOkButton(CLoadStr(text::AnswerAdd));
    for (QString name = CLoadStr(text::NewProfileName);
         box.PromptInput(CLoadStr(text::NewProfileQuestion), name, 100) == 1;) {
        name = box.input().trimmed();
        // Refuse the beginning of an existing name, because such names are hard to tell apart in the list.
        const int similar = m_profile->findText(name, Qt::MatchStartsWith);
        if (name.isEmpty() || similar >= 0) {
            CPrompt(title()).ShowMessage(name.isEmpty()
                    ? CLoadStr(text::ProfileNameEmpty)
                    : CLoadStr(text::ProfileNameTaken).arg(m_profile->itemText(similar), name));
            continue;
        }
        if (!m_mayChange())
            return;
        kind().disconnect();
        kind().add(name);
        return editProfile(kind().chooseDevice);
    }
}

void CInstProfDlg::deleteProfile()
{
    if (m_profile->count() == 1) {
        CPrompt(title()).ShowMessage(CLoadStr(text::LastProfileStays));
        return;
    }
    const QString question = CLoadStr(text::DeleteProfileQuestion).arg(m_profile->currentText());
    if (!CPrompt(title()).confirmDestructive(question, text::DeleteProfile, text::KeepProfile) || !m_mayChange())
        return;
    kind().disconnect();
    kind().remove(m_profile->GetSelectedData());
    Refresh();
}

void CInstProfDlg::editProfile(const std::function<void()> &edit)
{
    const bool wasConnected = kind().isConnected();
    edit(); // disconnects if it changes the connection settings
    if (!wasConnected && kind().isConnected())
        return Finish();
    Refresh();
    (kind().isConnected() ? cancelButton() : okButton())->setFocus();
}

void CInstProfDlg::Finish() { EndDialog(Cancel); }

void CInstProfDlg::OnOK()
{
    if (kind().isConnected()) {
        kind().disconnect();
        Refresh();
    } else if (kind().connect()) {
        CXGDialog::OnOK();
    } else {
        Refresh();
    }
}
