#include "gnss/ui/services/gpslogdlg.h"

#include "foundation/text.h"
#include "gnss/ui/receiverwait.h"
#include "instrument/ui/choicecombo.h"
#include "text_answers.h"
#include "text_gnss_services.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/lists/gridview.h"

namespace {

constexpr int firstMemoryQuestionMs = 1000, nextMemoryQuestionMs = 30000;

} // namespace

CGPSDlgLogCtrl::CGPSDlgLogCtrl(GnssContext &context, QWidget *parent)
    : CXGDialog(parent),
      m_context(context),
      m_gnss(context.gnss),
      m_logging(context.gnss)
{
    const ReceiverModelRecord &model = m_gnss.Config.Model;
    SetTitle(CLoadStr(text::LogTitle));
    SetHelpPage(QStringLiteral("GPS_Raw_Data_Logging.htm"));
    SetDoneButton();
    m_name = form()->addText(CLoadStr(text::LogNameLabel));
    m_rate = form()->addCombo(CLoadStr(text::LogRateLabel));
    m_format = form()->addCombo(CLoadStr(text::LogFormatLabel));
    m_autoStart = form()->addSwitch(CLoadStr(text::LogAutoStartLabel));
    m_memory = form()->addValues({{CLoadStr(text::LogMemoryFree)}, {CLoadStr(text::LogMemoryTotal)}});
    const QList<CBtn *> buttons = form()->addButtons({{CLoadStr(text::LogFilesButton), QStringLiteral("files")},
        {CLoadStr(text::LogFormatButton), QStringLiteral("eraser")}});
    m_files = buttons[0];
    m_formatStorage = buttons[1];
    m_files->setHidden(!model.LogAction1);
    m_formatStorage->setHidden(!model.LogAction2);
    ShowChoices(*m_rate, m_logging.rates());

    connect(m_rate, &QComboBox::activated, this,
        [this] { m_gnss.Config.Profile.RawLogging.RawLoggingRate = m_rate->GetSelectedData(); });
    connect(m_format, &QComboBox::activated, this, [this] {
        m_logging.format = m_format->GetSelectedData();
        UpdateLoggingState();
    });
    connect(m_autoStart, &SwitchBtn::clicked, this, &CGPSDlgLogCtrl::OnAutoStart);
    connect(m_files, &CBtn::clicked, this, &CGPSDlgLogCtrl::OnViewFiles);
    connect(m_formatStorage, &CBtn::clicked, this, &CGPSDlgLogCtrl::OnFormatStorage);
    connect(&m_memoryTimer, &QTimer::timeout, this, &CGPSDlgLogCtrl::OnTimer);
    connect(&m_gnss, &G2::refreshed, this, &CGPSDlgLogCtrl::showMemory);
    showMemory();
}

int CGPSDlgLogCtrl::DoModal()
{
    if (m_gnss.Config.Model.has(Trait::LogsByItsButton)) {
        CPrompt(title()).ShowNotice(CLoadStr(text::LogByReceiverOnly), {}, CLoadStr(text::LogByReceiverButton));
        return Cancel;
    }
    readState(false);
    const int result = CXGDialog::DoModal();
    m_context.host.SaveSettings();
    return result;
}

void CGPSDlgLogCtrl::readState(bool isAfterAction)
{
    RunReceiverTask(m_gnss, m_logging.readState(isAfterAction));
    form()->setShown(m_autoStart, m_logging.autoStart().has_value());
    m_autoStart->setChecked(m_logging.autoStart().value_or(false));
    UpdateLoggingState();
    m_memoryTimer.start(firstMemoryQuestionMs);
}

void CGPSDlgLogCtrl::UpdateLoggingState()
{
    const bool wasTyping = m_controls.mayName;
    m_controls = m_logging.UpdateLoggingState();
    if (!wasTyping || !m_controls.mayName)
        m_name->setText(m_controls.name);
    m_name->setEnabled(m_controls.mayName);
    m_rate->setEnabled(m_controls.mayChooseRate);
    ShowChoices(*m_format, m_logging.formats());
    if (m_format->count() > 0)
        m_logging.format = m_format->GetSelectedData();
    form()->setShown(m_format, m_format->count() > 0);
    m_format->setEnabled(!m_controls.isLogging);
    m_files->setEnabled(m_controls.mayList);
    m_formatStorage->setEnabled(m_controls.mayFormat);
    SetOkButton(CLoadStr(m_controls.isLogging ? text::LogStopButton : text::LogStartButton),
        QLatin1String(m_controls.isLogging ? "stop-circle" : "record-circle"));
    okButton()->setEnabled(m_controls.mayToggle);
}

void CGPSDlgLogCtrl::OnStartStop()
{
    if (!m_controls.isLogging)
        return start();
    if (RunReceiverTask(m_gnss, m_logging.stop(m_controls.name)))
        m_logging.remember(false, {});
    readState(true);
}

void CGPSDlgLogCtrl::start()
{
    const int rate = m_rate->GetSelectedData();
    if (m_logging.isTooSlowForTagging(rate)
        && CPrompt(title()).confirmAction(CLoadStr(text::LogRateTooSlow), text::AnswerChange, text::AnswerKeep))
        return;
    if (m_controls.mayName && !ValidateLogName())
        return;
    if (RunReceiverTask(m_gnss, m_logging.start(m_name->text(), rate)))
        m_logging.remember(true, m_name->text());
    readState(true);
}

bool CGPSDlgLogCtrl::ValidateLogName()
{
    const ReceiverModelRecord &model = m_gnss.Config.Model;
    auto problem = m_logging.ValidateLogName(m_name->text());
    G2Task listing = RawLogging::listFiles();
    listing.failure.clear();
    if (!problem && model.LogAction1 && RunReceiverTask(m_gnss, listing) && m_logging.isNameTaken(m_name->text())) {
        if (model.LogAppend)
            return CPrompt(title()).confirmAction(
                CLoadStr(text::LogAppendQuestion), text::AnswerAppend, text::AnswerCancel);
        problem = {CLoadStr(text::LogNameTaken)};
    }
    if (!problem)
        return true;
    CPrompt(title()).ShowMessage(problem->text);
    form()->refuse(m_name);
    if (problem->faultyCharacter >= 0)
        m_name->setSelection(int(problem->faultyCharacter), 1);
    return false;
}

void CGPSDlgLogCtrl::OnViewFiles()
{
    m_memoryTimer.stop();
    CGPSDlgLogView(m_gnss).DoModal();
    m_memoryTimer.start(firstMemoryQuestionMs);
}

void CGPSDlgLogCtrl::OnFormatStorage()
{
    m_memoryTimer.stop();
    QString question = CLoadStr(text::LogFormatQuestion);
    if (m_gnss.Config.Model.has(Trait::SlowFormatting))
        question += CLoadStr(text::LogFormatTakesLong);
    if (CPrompt(title()).confirmDestructive(question, text::AnswerFormat, text::AnswerCancel)
        && RunReceiverTask(m_gnss, m_logging.formatStorage()))
        PassingNotice::showText(CLoadStr(text::LogStorageFormatted));
    m_memoryTimer.start(firstMemoryQuestionMs);
}

void CGPSDlgLogCtrl::OnAutoStart()
{
    if (!RunReceiverTask(m_gnss, RawLogging::setAutoStart(m_autoStart->isChecked())))
        m_autoStart->setChecked(!m_autoStart->isChecked());
}

void CGPSDlgLogCtrl::OnTimer()
{
    m_memoryTimer.start(nextMemoryQuestionMs);
    m_gnss.Request([isKnown = m_isMemoryKnown](G2Base &driver) {
        const G2Verdict verdict = driver.QueryMemory();
        *isKnown = isAccepted(verdict);
        return verdict;
    });
}

void CGPSDlgLogCtrl::showMemory()
{
    const auto shown = [this](const std::optional<int> &kilobytes) {
        return *m_isMemoryKnown && kilobytes ? CLoadStr(text::LogMemoryValue).arg(*kilobytes)
                                             : CLoadStr(text::LogMemoryUnknown);
    };
    const G2DataFileList files = m_gnss.DriverState().Files;
    m_memory->setValue(0, shown(files.MemoryFree));
    m_memory->setValue(1, shown(files.MemoryTotal));
}

// ---- The logged files

CGPSDlgLogView::CGPSDlgLogView(G2 &gnss, QWidget *parent)
    : CXGDialog(parent),
      m_gnss(gnss),
      m_files({CLoadStr(text::LogFileName), CLoadStr(text::LogFileSize), CLoadStr(text::LogFileDate),
          CLoadStr(text::LogFileTime)}),
      m_grid(new GridView(&m_files))
{
    SetTitle(CLoadStr(text::LogFilesTitle));
    SetHelpPage(QStringLiteral("GPS_Raw_Data_Logging.htm"));
    SetHeaderStyle(OkExtraCancel);
    SetOkButton(CLoadStr(text::LogDeleteButton), QStringLiteral("trash"));
    SetExtraButton(CLoadStr(text::LogDeleteAllButton), QStringLiteral("trash3"));
    SetDoneButton();
    okButton()->setEnabled(gnss.Config.Model.LogFilesAction2);
    extraButton()->setEnabled(gnss.Config.Model.LogFilesAction1);
    m_grid->setEmptyText(CLoadStr(text::LogNoFiles));
    setContent(m_grid);
}

int CGPSDlgLogView::DoModal() { return FillFileList() ? CXGDialog::DoModal() : int(Cancel); }

bool CGPSDlgLogView::FillFileList()
{
    if (!RunReceiverTask(m_gnss, RawLogging::listFiles()))
        return false;
    const G2DataFileList files = m_gnss.DriverState().Files;
    QList<RowModel::Row> rows;
    for (const G2DataFile &file : files.List)
        rows.append({logFileTexts(file), {}, file.Current ? QStringLiteral("record-circle") : QString()});
    m_files.setRows(rows);
    return true;
}

void CGPSDlgLogView::OnDelete()
{
    if (m_grid->selectedRow() < 0)
        return CPrompt(title()).ShowMessage(CLoadStr(text::LogChooseFile));
    const QString name = m_files.text(m_grid->selectedRow(), 0);
    remove(name, CLoadStr(text::LogDeleteQuestion).arg(name));
}

void CGPSDlgLogView::OnDeleteAll() { remove(QStringLiteral("*"), CLoadStr(text::LogDeleteAllQuestion)); }

void CGPSDlgLogView::remove(const QString &name, const QString &question)
{
    if (!CPrompt(title()).confirmDestructive(question, text::AnswerDelete, text::AnswerKeep))
        return;
    RunReceiverTask(m_gnss, RawLogging(m_gnss).deleteFiles(name));
    if (!FillFileList())
        EndDialog(Cancel);
}
