#include "shell/ui/subjects/keymapdlg.h"

#include "text_answers.h"
#include "text_app_ui.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/lists/gridview.h"

#include <QKeyEvent>
#include <QVBoxLayout>

#include <algorithm>

CKeyMapDlg::CKeyMapDlg(const KeyMap &map, ProgramSettings::Shortcuts &settings, QWidget *parent)
    : CXGDialog(parent),
      m_map(map),
      m_settings(settings),
      m_working(settings),
      m_rows(new RowModel({CLoadStr(text::KeyActionColumn), CLoadStr(text::KeyColumn)}, this)),
      m_list(new GridView(m_rows)),
      m_off(new SwitchBtn(CLoadStr(text::ShortcutsOff), settings.disabled))
{
    SetTitle(CLoadStr(text::KeyMapTitle));
    SetHelpPage("Keyboard_Shortcuts.htm");
    SetOkButton(CLoadStr(text::SaveKeys), "check-lg");

    // Every dialog handles these actions itself, so they are offered although no tool has bound them.
    constexpr KeyId dialogActions[] = {KeyId::KeyPad, KeyId::Accept, KeyId::Cancel};
    for (int i = 0; i < int(KeyMap::actions().size()); ++i) {
        const KeyId id = KeyMap::actions()[std::size_t(i)].id;
        if (map.isBound(id) || std::ranges::find(dialogActions, id) != std::end(dialogActions))
            m_entries.push_back(i);
    }

    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(8);
    auto *buttons = new QHBoxLayout;
    buttons->setSpacing(8);
    const std::pair<int, int> commands[] = {{Assign, text::AssignKey}, {Clear, text::ClearKey},
        {UserButton, text::UserButtonAction}, {Defaults, text::DefaultKeys}};
    for (const auto &[command, caption] : commands) {
        auto *button = new CBtn(CLoadStr(caption), {});
        connect(button, &CBtn::clicked, this, [this, command = command] { OnCommand(command); });
        buttons->addWidget(button, 1);
    }
    layout->addLayout(buttons);
    layout->addWidget(m_list, 1);
    layout->addWidget(m_off);
    setContent(page);
    connect(m_list, &GridView::chosen, this, [this] { capture(true); });
    showRows();
    m_list->selectRow(0);
}

void CKeyMapDlg::showRows()
{
    QList<RowModel::Row> rows;
    for (const int entry : m_entries) {
        const KeyAction &action = KeyMap::actions()[std::size_t(entry)];
        rows.append({.texts = {m_map.captionOf(action), KeyMap::KeyName(m_working.keys[std::size_t(entry)].keyCode)},
            .data = entry,
            .icon = action.id == KeyId(m_working.userButton) ? QStringLiteral("star-fill") : QString()});
    }
    const int selected = m_list->selectedRow();
    m_rows->setRows(rows);
    if (selected >= 0)
        m_list->selectRow(selected);
}

int CKeyMapDlg::selectedEntry() const
{
    const int row = m_list->selectedRow();
    return row < 0 ? -1 : m_rows->rowData(row).toInt();
}

void CKeyMapDlg::setKey(int entry, int key)
{
    m_working.keys[std::size_t(entry)].keyCode = key;
    showRows();
}

void CKeyMapDlg::capture(bool isOn)
{
    if (isOn && selectedEntry() < 0)
        return;
    m_isCapturing = isOn;
    SetSubtitle(isOn ? CLoadStr(text::PressKeyFor).arg(m_rows->text(m_list->selectedRow(), 0)) : QString());
    m_list->setEnabled(!isOn);
    okButton()->setEnabled(!isOn);
}

bool CKeyMapDlg::PreTranslateMessage(QKeyEvent *event)
{
    if (!m_isCapturing || event->type() != QEvent::KeyPress)
        return CXGDialog::PreTranslateMessage(event);
    const int key = KeyMap::codeOf(event->key()), entry = selectedEntry();
    const bool movesRing = event->key() == Qt::Key_Tab && m_map.isBound(KeyMap::actions()[std::size_t(entry)].id);
    if (key == 0 || movesRing)
        return true;
    capture(false);
    const bool isShared = std::ranges::any_of(m_working.keys, [&](const ShortcutKey &other) {
        return other.keyCode == key && &other != &m_working.keys[std::size_t(entry)];
    });
    setKey(entry, key);
    if (isShared)
        CPrompt(title()).ShowMessage(CLoadStr(text::KeyIsShared).arg(KeyMap::KeyName(key)));
    return true;
}

void CKeyMapDlg::OnCommand(int command)
{
    const int entry = selectedEntry();
    if (command == Assign) {
        capture(true);
    } else if (command == Clear && entry >= 0) {
        setKey(entry, 0);
    } else if (command == UserButton && entry >= 0) {
        m_working.userButton = int(KeyMap::actions()[std::size_t(entry)].id);
        showRows();
    } else if (command == Defaults) {
        if (!CPrompt(title()).confirmAction(CLoadStr(text::DefaultKeysQuestion), text::AnswerReset, text::AnswerCancel))
            return;
        m_working.keys = ProgramSettings::Shortcuts::defaultKeys();
        showRows();
    }
}

void CKeyMapDlg::OnOK()
{
    m_working.disabled = m_off->isChecked();
    m_settings = m_working;
    CXGDialog::OnOK();
}

void CKeyMapDlg::OnCancel() { m_isCapturing ? capture(false) : CXGDialog::OnCancel(); }
