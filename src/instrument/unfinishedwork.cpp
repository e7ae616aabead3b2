#include "instrument/unfinishedwork.h"

#include "foundation/files/overwriteguard.h"
#include "foundation/files/wholefile.h"
#include "instrument/instruments.h"
#include "project/projectsession.h"

#include <QFile>
#include <QJsonDocument>

UnfinishedWork::UnfinishedWork(CQuillmarkDoc &project, Instruments &instruments)
    : m_project(project),
      m_instruments(instruments)
{
    m_keepTimer.setSingleShot(true);
    m_retryTimer.setSingleShot(true);
    m_retryTimer.setInterval(1000); // the memory card may have been put back
    connect(&m_keepTimer, &QTimer::timeout, this, &UnfinishedWork::keep);
    connect(&m_retryTimer, &QTimer::timeout, this, &UnfinishedWork::keep);
    connect(&instruments, &Instruments::changed, &m_keepTimer, qOverload<>(&QTimer::start));
    // A method may show a page with the shot while its measurement is still running, so changed() would come too late.
    connect(&instruments, &Instruments::measured, &m_keepTimer, qOverload<>(&QTimer::start));
    connect(&instruments, &Instruments::targetHeightChanged, &m_keepTimer, qOverload<>(&QTimer::start));
    connect(&project, &CQuillmarkDoc::opened, this, &UnfinishedWork::load);
    connect(&project, &CQuillmarkDoc::closing, this, &UnfinishedWork::forget);
}

QString UnfinishedWork::path() const { return m_project.MakeProjectPath(QStringLiteral("_measuring.json")); }

void UnfinishedWork::load()
{
    guardFile(path());
    QFile file(path());
    m_saved = file.open(QIODevice::ReadOnly) ? QJsonDocument::fromJson(file.readAll()).object() : QJsonObject();
    m_refused = {};
    m_isRestored = m_saved.isEmpty();
    m_isClosing = false;
}

void UnfinishedWork::restore()
{
    if (m_project.isOpen() && !std::exchange(m_isRestored, true))
        m_instruments.restoreWork(QJsonObject(m_saved)); // a copy, because keep() changes m_saved meanwhile
}

void UnfinishedWork::keep()
{
    if (!m_project.isOpen() || !m_isRestored || m_isClosing)
        return;
    const QJsonObject unsaved = m_instruments.unsavedWork();
    if (m_saved == unsaved)
        return;
    const auto failure
        = unsaved.isEmpty() ? removeWholeFile(path()) : writeWholeFile(path(), QJsonDocument(unsaved).toJson());
    const bool wasReported = std::exchange(m_refused, failure ? unsaved : QJsonObject()) == unsaved;
    if (!failure) {
        m_saved = unsaved;
        return;
    }
    m_retryTimer.start();
    if (!wasReported)
        emit m_instruments.failed(failure->text);
}

void UnfinishedWork::forget()
{
    if (std::exchange(m_isClosing, true) || !m_isRestored)
        return;
    std::ignore = removeWholeFile(path());
    m_saved = {};
}
