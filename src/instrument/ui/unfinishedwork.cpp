#include "instrument/ui/unfinishedwork.h"

#include "foundation/files/wholefile.h"
#include "instrument/instruments.h"
#include "project/ui/dialogquestions.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/workbench.h"
#include "text_answers.h"
#include "text_instrument.h"
#include "uikit/ui/dialogs/prompt.h"

#include <QFile>
#include <QJsonDocument>

UnfinishedWork::UnfinishedWork(Workbench &bench, Instruments &instruments) : m_bench(bench), m_instruments(instruments)
{
    instruments.askToGoOn = [](const QString &mode, const QString &question) {
        return CPrompt(mode).AskYesNo(question, 1, {}, CLoadStr(text::AnswerGoOn), CLoadStr(text::AnswerEnd)) == 1;
    };
    m_keepTimer.setSingleShot(true);
    connect(&m_keepTimer, &QTimer::timeout, this, &UnfinishedWork::keep);
    connect(&instruments, &Instruments::changed, &m_keepTimer, qOverload<>(&QTimer::start));
    // A method may show its page with the shot while the instrument is still busy.
    connect(&instruments, &Instruments::measured, &m_keepTimer, qOverload<>(&QTimer::start));
    connect(&bench.project, &CQuillmarkDoc::opened, this, &UnfinishedWork::load);
    connect(&bench.project, &CQuillmarkDoc::closing, this, &UnfinishedWork::forget);
    connect(&bench.frame, &CMainFrame::closing, this, &UnfinishedWork::forget);
    connect(&bench.frame, &CMainFrame::cameToRest, this, &UnfinishedWork::offer);
}

QString UnfinishedWork::path() const { return m_bench.project.MakeProjectPath(QStringLiteral("_measuring.json")); }

void UnfinishedWork::load()
{
    QFile file(path());
    m_kept = file.open(QIODevice::ReadOnly) ? QJsonDocument::fromJson(file.readAll()).object() : QJsonObject();
    m_isOffered = m_kept.isEmpty();
    m_isClosing = false;
}

/// Once the questions about instrument and set-up are answered.
void UnfinishedWork::offer()
{
    if (m_bench.project.isOpen() && !std::exchange(m_isOffered, true))
        m_instruments.takeBack(QJsonObject(m_kept)); // which keep() changes meanwhile
}

void UnfinishedWork::keep()
{
    if (!m_bench.project.isOpen() || !m_isOffered || m_isClosing)
        return;
    const QJsonObject held = m_instruments.heldWork();
    if (std::exchange(m_kept, held) == held)
        return;
    if (held.isEmpty())
        QFile::remove(path());
    else if (const auto failure = writeWholeFile(path(), QJsonDocument(held).toJson()))
        m_bench.questions.tell(CLoadStr(text::InstrumentTitle), failure->text);
}

/// The surveyor has agreed to lose it, or has finished it.
void UnfinishedWork::forget()
{
    if (std::exchange(m_isClosing, true) || !m_isOffered)
        return;
    QFile::remove(path());
    m_kept = {};
}
