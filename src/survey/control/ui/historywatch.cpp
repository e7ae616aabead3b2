#include "survey/control/ui/historywatch.h"

#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "job/raw/rawmemory.h"
#include "project/cogohistory.h"
#include "project/projectsession.h"
#include "shell/report.h"
#include "shell/ui/tools/toolresults.h"
#include "shell/ui/workbench.h"
#include "text_control.h"
#include "text_setup.h"

#include <QRegularExpression>

#include <algorithm>

/// Those of which it tells; how many these are. Of a whole project that has moved, the surveyor is to find them.
static qsizetype putUsedFirst(QStringList &points, const QString &history)
{
    static const QRegularExpression betweenNames(QStringLiteral("[\\s,:;()]+"));
    QSet<QStringView> told;
    for (const QStringView word : QStringView(history).split(betweenNames))
        told << word;
    const auto others
        = std::ranges::stable_partition(points, [&told](const QString &name) { return told.contains(name); });
    return others.begin() - points.begin();
}

HistoryWatch::HistoryWatch(Workbench &bench) : m_bench(bench), m_taken(bench.points, bench.job)
{
    connect(&bench.points, &CSvPnts::pointsChanged, this, &HistoryWatch::note);
    connect(&bench.points, &CSvPnts::pointsReplaced, this, [this] {
        m_changed.clear();
        m_deleted.clear();
        m_names.clear();
        m_taken.clear();
    });
}

void HistoryWatch::note(const std::vector<PointNews> &news)
{
    if (!QFile::exists(cogoHistoryFile(m_bench.project.place()))) // nothing was calculated yet
        return;
    Progress::Part work(m_bench.points.raw().progress(), 0.5);
    for (const PointNews &point : news) {
        work.step(std::size_t(&point - news.data()), news.size());
        if (point.kind == PointNews::Deleted)
            m_deleted << point.name;
        const TakenNames::Taken taken = m_taken.taken(point); // the history knows a point by its name
        const auto &before = taken ? taken.before : point.before;
        const auto now = before ? m_bench.points.pointRecord(point.name) : std::nullopt;
        if (!now || now->IsNear(*before, 2 * recordedPrecision) || m_names.contains(point.name))
            continue;
        m_changed << point.name;
        m_names << point.name;
    }
    if (isDue())
        writeSoon();
}

void HistoryWatch::writeSoon()
{
    if (!std::exchange(m_isToWrite, true))
        QMetaObject::invokeMethod(this, &HistoryWatch::write, Qt::QueuedConnection);
}

void HistoryWatch::write()
{
    m_isToWrite = false;
    const QString history = isDue() ? readCogoHistory(m_bench.project.place()) : QString();
    QStringList changed = std::exchange(m_changed, {}), deleted = std::exchange(m_deleted, {});
    const QSet<QString> names = std::exchange(m_names, {});
    if (history.isEmpty())
        return;
    deleted.removeIf([this](const QString &name) { return m_bench.points.PointExists(name); }); // it was replaced
    const auto noteOf = [&history](int wording, QStringList &points) {
        const qsizetype used = putUsedFirst(points, history);
        return CLoadStr(wording).arg(shortList(points, std::max(used, mostListed)));
    };
    const auto isLast = [&history](const QString &note) { return history.endsWith(note.section(u'\n', 1) + u'\n'); };
    if (!deleted.isEmpty())
        AppendCogoHistory(m_bench, noteOf(text::HistoryOfDeleted, deleted));
    if (changed.isEmpty())
        return;
    const QString note = noteOf(text::HistoryBeforeRecompute, changed),
                  occupied = u'\n' + CLoadStr(text::SetupOccupied) + ": ";
    QStringList stations; // that were computed: their report has the old place
    for (const QString &report : history.split(occupied).sliced(1)) {
        const QString name = report.section(u'\n', 0, 0);
        const auto point = names.contains(name) ? m_bench.points.pointRecord(name) : std::nullopt;
        if (point)
            stations << u'\n' + name + QStringLiteral("  ") + coordinatesText(m_bench.units, *point);
    }
    stations.removeDuplicates();
    if (!stations.isEmpty() || !isLast(note))
        AppendCogoHistory(m_bench, note + stations.join(QString()));
}
