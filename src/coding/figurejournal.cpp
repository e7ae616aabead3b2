// A step may change two tables: first that of the figures, then that of the points. If the program ends in between, a
// journal beside the figure table has the former figures, so that no line is lost for a change of the points that never
// happened.
#include "coding/figures.h"
#include "foundation/files/wholefile.h"
#include "job/points/pointstore.h"

#include <QBuffer>
#include <QDataStream>
#include <QFile>

#include <algorithm>

using Figures = std::vector<const figure_rec *>;

namespace {

constexpr quint32 journalMark = 0x464a3031;
constexpr auto streamVersion = QDataStream::Qt_6_0;

/// Returns an empty text for a null one, because the stream distinguishes them and the table does not.
QString text(const QString &text) { return text.isEmpty() ? QStringLiteral("") : text; }

/// Returns figures as bytes, sorted by id, with the names of their points but without coordinates. Equal bytes mean
/// equal figures.
QByteArray packed(std::vector<const figure_rec *> figures)
{
    // these are not in the table
    std::erase_if(figures, [](const figure_rec *figure) { return figure->vertices.empty(); });
    std::sort(figures.begin(), figures.end(), [](const figure_rec *a, const figure_rec *b) { return a->id < b->id; });
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    out.setVersion(streamVersion);
    for (const figure_rec *figure : figures) {
        out << figure->id << figure->index << figure->type << figure->status << text(figure->code) << text(figure->name)
            << quint32(figure->vertices.size());
        for (const PathVertex &vertex : figure->vertices)
            out << vertex.point.name << vertex.kind;
    }
    return bytes;
}

std::vector<std::unique_ptr<figure_rec>> unpacked(const QByteArray &bytes)
{
    std::vector<std::unique_ptr<figure_rec>> figures;
    QDataStream in(bytes);
    in.setVersion(streamVersion);
    while (!in.atEnd() && in.status() == QDataStream::Ok) {
        auto figure = CFigures::AllocFigure();
        quint32 count = 0;
        in >> figure->id >> figure->index >> figure->type >> figure->status >> figure->code >> figure->name >> count;
        for (; count > 0 && in.status() == QDataStream::Ok; --count) {
            Pnt point;
            int kind = Straight;
            in >> point.name >> kind;
            CFigures::NewVertex(*figure, point, kind);
        }
        figures.push_back(std::move(figure));
    }
    return in.status() == QDataStream::Ok ? std::move(figures) : std::vector<std::unique_ptr<figure_rec>>();
}

/// What the journal says about the step that was cut off.
struct Journal {
    QStringList gone; // points that the step was to delete or rename
    QByteArray before, after; // the figures that the step changed
    StepInDoubt step; // missing in the journals of earlier versions

    /// Returns nullopt if the file is incomplete.
    static std::optional<Journal> read(QIODevice &file);
    /// Returns whether the points are still as they were before the step.
    bool isLeftOver(const CSvPnts &points) const;
};

std::optional<Journal> Journal::read(QIODevice &file)
{
    QDataStream in(&file);
    in.setVersion(streamVersion);
    Journal journal;
    quint32 mark = 0;
    // The names are read one by one, because QDataStream would allocate a list for whatever number a damaged file
    // states.
    quint32 count = 0;
    for (in >> mark >> count; count > 0 && in.status() == QDataStream::Ok; --count)
        in >> journal.gone.emplace_back();
    in >> journal.before >> journal.after;
    if (in.status() != QDataStream::Ok || mark != journalMark)
        return std::nullopt;
    bool wasThere = false;
    Pnt former;
    in >> journal.step.witness >> wasThere >> former.x >> former.y >> former.z >> former.code;
    if (wasThere)
        journal.step.before = former;
    return journal;
}

bool Journal::isLeftOver(const CSvPnts &points) const
{
    if (gone.isEmpty())
        return !step.witness.isEmpty() && step.isUnchanged(points.pointRecord(step.witness));
    return std::ranges::all_of(gone, [&points](const QString &name) { return points.PointExists(name); });
}

} // namespace

QString CFigures::journalPath() const { return m_tablePath + QStringLiteral(".undo"); }

std::optional<Failure> CFigures::writeJournal(const std::vector<PointEvent> &events)
{
    // A figure that only got new points needs no journal: if those points are missing, its vertices are removed when
    // the project is opened.
    const bool isNeeded
        = std::any_of(m_step.begin(), m_step.end(), [](const auto &entry) { return entry.second.before != nullptr; })
        || std::any_of(
            events.begin(), events.end(), [](const PointEvent &point) { return point.kind == PointEvent::Changed; });
    if (!isNeeded)
        return std::nullopt;
    QStringList gone;
    for (const PointEvent &point : events) {
        const bool isGone = point.kind == PointEvent::Deleted || point.kind == PointEvent::Renamed;
        if (isGone && !m_points.PointExists(point.oldName())) // otherwise another point has taken its name
            gone << point.oldName();
    }
    Figures before, after;
    for (const auto &[figure, change] : m_step) {
        touch(*figure);
        if (!change.isNew)
            before.push_back(change.before.get());
        if (!change.removed)
            after.push_back(figure);
    }
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    out.setVersion(streamVersion);
    out << journalMark << gone << packed(before) << packed(after);
    const StepInDoubt step = m_points.witnessOf(events);
    const Pnt former = step.before.value_or(Pnt());
    out << step.witness << step.before.has_value() << former.x << former.y << former.z << former.code;
    m_hasJournal = true;
    return writeWholeFile(journalPath(), bytes);
}

void CFigures::removeJournal()
{
    if (m_staleInTable.isEmpty() && std::exchange(m_hasJournal, false))
        QFile::remove(journalPath());
}

Figures CFigures::currentRecords(const QByteArray &figures) const
{
    Figures present;
    for (const auto &figure : unpacked(figures)) {
        const figure_rec *same = FindFigureById(figure->id);
        if (same && std::ranges::find(present, same) == present.end())
            present.push_back(same);
    }
    return present;
}

bool CFigures::restoreFigures(const Figures &present, const QByteArray &before)
{
    for (const figure_rec *figure : present)
        drop(own(*figure));
    for (auto &figure : unpacked(before)) {
        for (PathVertex &vertex : figure->vertices)
            m_points.GetPointRecord(vertex.point, vertex.point.name);
        const int id = figure->id, index = figure->index;
        add(std::move(figure), id, index);
    }
    return finish();
}

bool CFigures::recoverFromJournal()
{
    QFile file(journalPath());
    if (!file.open(QIODevice::ReadOnly))
        return true;
    const auto journal = Journal::read(file);
    const bool isLeftOver = journal && journal->isLeftOver(m_points);
    // Figures of both lists are compared, because one that the step was to remove may still be there.
    const Figures present = isLeftOver ? currentRecords(journal->after + journal->before) : Figures();
    bool isSettled = true;
    // After a loss of power, the file may exist although its step was completed. Then the figures have changed since
    // and stay.
    if (isLeftOver && packed(present) == journal->after)
        isSettled = restoreFigures(present, journal->before);
    if (isSettled) // otherwise the next opening tries again
        file.remove();
    return isSettled;
}
