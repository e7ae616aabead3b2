#include "project/nextnamerecord.h"

#include "foundation/pointnames.h"
#include "job/jobstate.h"
#include "job/notes/nextnamenote.h"
#include "job/renamedpoint.h"
#include "project/projectsession.h"

NextNameRecord::NextNameRecord(CQuillmarkDoc &project) : QObject(&project), m_project(project)
{
    m_pause.setSingleShot(true);
    connect(&m_pause, &QTimer::timeout, this, &NextNameRecord::note);
    connect(&project, &CQuillmarkDoc::opened, this, &NextNameRecord::begin);
    connect(&project, &CQuillmarkDoc::closing, this, [this] { m_hasBegun = false; });
    connect(&project.points(), &CSvPnts::pointsChanged, this, &NextNameRecord::follow);
    connect(&project.nextPointId(), &NextPointId::changed, this, [this] { m_pause.start(); });
}

void NextNameRecord::begin()
{
    m_hasBegun = true;
    m_last = m_project.job().lastPointName;
    m_noted.clear();
    if (const QString next = m_project.nextPointId().GetNextPointIdString(); next != told())
        m_noted = next;
}

void NextNameRecord::follow(const std::vector<PointNews> &news)
{
    eachRenamed(news, [this](const QString &from, const QString &to) { m_last = m_last == from ? to : m_last; });
    for (const PointNews &point : news) {
        const bool isGiven = point.kind == PointNews::Added || point.kind == PointNews::Changed;
        if (isGiven && PointOrigin::replayed(point.role).movesNextName()) {
            m_last = point.name;
            m_noted.clear();
        }
    }
    m_pause.start();
}

/// The next name by the records. The name of a point that was deleted since would be given again.
QString NextNameRecord::told() const
{
    QString next = m_noted.isEmpty() ? m_last : m_noted;
    if (m_project.points().PointExists(next))
        CPntNames().IncrementName(next);
    return next;
}

void NextNameRecord::note()
{
    const QString next = m_project.nextPointId().GetNextPointIdString();
    if (!m_hasBegun || next.isEmpty() || next == told())
        return;
    CTDSRaw &raw = m_project.rawFile();
    if (raw.findAgain())
        return; // whoever stores the point is told
    RawRecords records = raw.records();
    records.putLine(nextNameNote(next));
    if (const auto failure = raw.Append(records); failure && raw.failed)
        raw.failed(*failure);
    m_noted = next;
}
