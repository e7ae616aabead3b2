#include "gnss/ui/services/gpsterminaldlg.h"

#include "foundation/text.h"
#include "text_gnss.h"
#include "text_gnss_services.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/touchscroll.h"
#include "uikit/ui/dialogs/filebrowse.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"

#include <QKeyEvent>
#include <QPlainTextEdit>

namespace {

constexpr int scriptCommand = CXGDialog::Extra + 1;
constexpr int maxLines = 5000;

} // namespace

CGPSDlgTerminal::CGPSDlgTerminal(G2 &gnss, TerminalMemory &memory, QWidget *parent)
    : CXGDialog(parent),
      m_gnss(gnss),
      m_memory(memory),
      m_output(new QPlainTextEdit)
{
    SetTitle(CLoadStr(text::ReceiverTerminal));
    SetHelpPage(QStringLiteral("gps-command-console.htm"));
    SetHeaderStyle(OkExtraCancel);
    SetOkButton(CLoadStr(text::TerminalSend), QStringLiteral("send"));
    SetExtraButton(CLoadStr(text::TerminalClear), QStringLiteral("eraser"));
    addButton(CLoadStr(text::TerminalScript), QStringLiteral("file-earmark-text"), scriptCommand);
    SetDoneButton();
    m_output->setReadOnly(true);
    m_output->setTextInteractionFlags(Qt::NoTextInteraction);
    m_output->setMaximumBlockCount(maxLines);
    scrollByDragging(*m_output);
    if (!memory.shown.isEmpty())
        m_output->appendPlainText(memory.shown);
    auto *entry = new CForm;
    m_command = entry->addText(CLoadStr(text::TerminalCommand));
    m_history = entry->addCombo(CLoadStr(text::TerminalHistory));
    entry->fitHeight();
    setContent({m_output, entry}, m_output);
    setFirstField(m_command);
    connect(m_history, &QComboBox::textActivated, m_command, &QLineEdit::setText);
    showHistory();
}

int CGPSDlgTerminal::DoModal()
{
    m_terminal = std::make_unique<Terminal>(m_gnss, m_memory);
    connect(m_terminal.get(), &Terminal::received, m_output, &QPlainTextEdit::appendPlainText);
    connect(m_terminal.get(), &Terminal::historyChanged, this, &CGPSDlgTerminal::showHistory);
    m_gnss.Request([](G2Base &driver) {
        driver.OpenTerminal();
        return G2Verdict::Accepted;
    });
    const int result = CXGDialog::DoModal();
    m_terminal.reset();
    m_memory.shown = m_output->toPlainText();
    m_gnss.Request([title = title()](G2Base &driver) {
        const G2Verdict verdict = driver.CloseTerminal();
        if (verdict == G2Verdict::Refused || verdict == G2Verdict::NoAnswer)
            driver.Notify(title, CLoadStr(text::TerminalOutputNotStarted));
        return verdict;
    });
    return result;
}

bool CGPSDlgTerminal::PreTranslateMessage(QKeyEvent *key)
{
    if (!m_command->hasFocus() || (key->key() != Qt::Key_Return && key->key() != Qt::Key_Enter))
        return CXGDialog::PreTranslateMessage(key);
    SendCommand();
    return true;
}

void CGPSDlgTerminal::showHistory()
{
    m_history->clear();
    m_history->addItems(m_memory.history);
}

void CGPSDlgTerminal::SendCommand()
{
    if (const auto failure = m_terminal->SendCommand(m_command->text()))
        CPrompt(title()).ShowMessage(failure->text);
    m_command->setFocus();
    m_command->selectAll();
}

void CGPSDlgTerminal::OnCommand(int command)
{
    if (command == scriptCommand)
        importScript();
    else
        m_output->clear();
}

void CGPSDlgTerminal::importScript()
{
    CFileBrowse browser;
    browser.SetTitle(CLoadStr(text::TerminalScriptTitle));
    browser.SetOptions(CFileBrowse::Open);
    if (!m_memory.scriptFolder.isEmpty())
        browser.SetStartFolder(m_memory.scriptFolder);
    if (browser.DoModal() != Ok)
        return;
    m_memory.scriptFolder = browser.GetChosenFolder();
    if (const auto failure = m_terminal->playScript(browser.GetPathName()))
        CPrompt(title()).ShowMessage(failure->text);
}
