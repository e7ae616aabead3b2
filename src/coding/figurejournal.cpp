// A step may change two tables: that of the figures, then that of the points. Should the program end
// in between, a file beside the figures tells how they were, so that no line is lost for a change that never happened.
#include "coding/figures.h"
#include "datamodel/samecode.h"
#include "datamodel/xml/enumerations.h"
#include "foundation/files/wholefile.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "text_coding.h"

#include <QBuffer>
#include <QDataStream>
#include <QFile>

#include <algorithm>

namespace {

constexpr quint32 journalMark = 0x464a3031;
constexpr std::size_t mostDeletions = 20;
constexpr auto streamVersion = QDataStream::Qt_6_0;

using Figures = std::vector<const figure_rec *>;

/// The stream tells an empty text from none; the table doesn't.
QString text(const QString &text) { return text.isEmpty() ? QStringLiteral("") : text; }

QByteArray packed(Figures figures)
{
    std::erase_if(figures, [](const figure_rec *figure) { return figure->vertices.empty(); }); // the table has none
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

/// What the file tells of the step that was under way.
struct Journal {
    QStringList gone; // points that it was to delete or to rename
    QByteArray before, after; // the figures that it changed
    StepInDoubt step; // earlier versions did not name it

    /// Nothing from a file that is not whole.
    static std::optional<Journal> read(QIODevice &file);
    /// The points are as they were before the step.
    bool isLeftOver(const CSvPnts &points) const;
};

std::optional<Journal> Journal::read(QIODevice &file)
{
    QDataStream in(&file);
    in.setVersion(streamVersion);
    Journal journal;
    quint32 mark = 0;
    // Name by name: the stream would make room for as many as a spoiled count says.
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

std::optional<Failure> CFigures::writeJournal(const std::vector<PointNews> &news)
{
    // A figure that only grows by new points needs none: without its point a vertex is dropped when the project is
    // opened.
    const bool isNeeded
        = std::any_of(m_step.begin(), m_step.end(), [](const auto &entry) { return entry.second.before != nullptr; })
        || std::any_of(
            news.begin(), news.end(), [](const PointNews &point) { return point.kind == PointNews::Changed; });
    if (!isNeeded)
        return std::nullopt;
    QStringList gone;
    for (const PointNews &point : news) {
        if (point.kind == PointNews::Deleted || point.kind == PointNews::Renamed)
            gone << (point.kind == PointNews::Deleted ? point.name : point.oldName());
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
    const StepInDoubt step = m_points.witnessOf(news);
    const Pnt former = step.before.value_or(Pnt());
    out << step.witness << step.before.has_value() << former.x << former.y << former.z << former.code;
    m_hasJournal = true;
    if (!news.empty() && news.front().kind == PointNews::Deleted && !news.front().isUndo) {
        for (Deletion &earlier : m_deletions)
            earlier.back.subtract(QSet<QString>(gone.begin(), gone.end()));
        m_deletions.push_front({gone, packed(before), packed(after), linesAlong(packed(before))});
        m_deletions.resize(std::min(m_deletions.size(), mostDeletions));
    }
    return writeWholeFile(journalPath(), bytes);
}

void CFigures::removeJournal()
{
    if (std::exchange(m_hasJournal, false))
        QFile::remove(journalPath());
}

std::vector<const figure_rec *> CFigures::presentOf(const QByteArray &figures) const
{
    Figures present;
    for (const auto &figure : unpacked(figures)) {
        const figure_rec *same = FindFigureById(figure->id);
        if (same && std::ranges::find(present, same) == present.end())
            present.push_back(same);
    }
    return present;
}

bool CFigures::settleJournal()
{
    QFile file(journalPath());
    if (!file.open(QIODevice::ReadOnly))
        return true;
    const auto journal = Journal::read(file);
    const bool isLeftOver = journal && journal->isLeftOver(m_points);
    // Those of both sides count: a figure that the step was to remove may be there still.
    const Figures present = isLeftOver ? presentOf(journal->after + journal->before) : Figures();
    bool isSettled = true;
    // The file may have outlived its step by a loss of power. Then the figures have gone on since.
    if (isLeftOver && packed(present) == journal->after)
        isSettled = putBack(present, journal->before);
    if (isSettled) // else it is tried again next time
        file.remove();
    return isSettled;
}

bool CFigures::putBack(const std::vector<const figure_rec *> &present, const QByteArray &before)
{
    // The line being drawn is one of them, or a part of one.
    const bool isDrawn = std::ranges::find(present, m_active) != present.end();
    const std::vector<PathVertex> drawn = isDrawn ? m_active->vertices : std::vector<PathVertex>();
    const int emptied = m_active ? 0 : m_emptied;
    for (const figure_rec *figure : present)
        drop(own(*figure));
    for (auto &figure : unpacked(before)) {
        for (PathVertex &vertex : figure->vertices)
            m_points.GetPointRecord(vertex.point, vertex.point.name);
        const int id = figure->id, index = formerIndex(figure->code, figure->index);
        figure_rec *restored = add(std::move(figure), id, index);
        if (!restored)
            continue;
        const auto isHere = [restored](const PathVertex &vertex) { return restored->hasPoint(vertex.point.name); };
        if (!m_active && (isDrawn ? std::ranges::all_of(drawn, isHere) : id == emptied))
            m_active = restored;
    }
    return finish();
}

/// The lines that run through points of these figures.
QSet<int> CFigures::linesAlong(const QByteArray &figures) const
{
    QSet<int> lines;
    for (const auto &figure : unpacked(figures)) {
        for (const PathVertex &vertex : figure->vertices) {
            for (const figure_rec *line : usersOf(vertex.point.name))
                lines << line->id;
        }
    }
    return lines;
}

/// A line that lost its points may have been measured or drawn anew since, whole or in part.
const figure_rec *CFigures::successorOf(const figure_rec &line, const QSet<int> &known) const
{
    QSet<QString> names;
    for (const PathVertex &vertex : line.vertices)
        names << vertex.point.name;
    const auto runsAlong = [&names](const PathVertex &from, const PathVertex &to) {
        return names.contains(from.point.name) && names.contains(to.point.name);
    };
    QSet<int> seen = known;
    for (const QString &name : std::as_const(names)) {
        for (const figure_rec *other : usersOf(name)) {
            const bool isNew = !seen.contains(other->id) && isSameCode(other->code, line.code);
            seen << other->id;
            if (isNew && std::ranges::adjacent_find(other->vertices, runsAlong) != other->vertices.end())
                return other;
        }
    }
    return nullptr;
}

/// Of the lines that had these points, those that have lost them for good.
QStringList CFigures::labelsWithout(const QSet<QString> &points, const Deletion &deletion) const
{
    QStringList labels;
    for (const auto &line : unpacked(deletion.before)) {
        const figure_rec *now = FindFigureById(line->id), *successor = successorOf(*line, deletion.known);
        const auto isLost = [&](const QString &name) {
            return line->hasPoint(name) && !(now && now->hasPoint(name)) && !(successor && successor->hasPoint(name));
        };
        if (std::ranges::any_of(points, isLost))
            labels << GetFigureLabel(now ? now : successor ? successor : line.get());
    }
    return labels;
}

/// Its lines, in the place of what was left of them. One that has a successor stays as it is.
void CFigures::bringBack(const Deletion &deletion, const std::vector<const figure_rec *> &present)
{
    auto lines = unpacked(deletion.before);
    std::erase_if(lines, [&](const auto &line) { return successorOf(*line, deletion.known) != nullptr; });
    Figures back, left;
    for (const auto &line : lines)
        back.push_back(line.get());
    std::ranges::copy_if(present, std::back_inserter(left), [&back](const figure_rec *piece) {
        return std::ranges::any_of(back, [piece](const figure_rec *line) {
            return std::ranges::all_of(
                piece->vertices, [line](const PathVertex &vertex) { return line->hasPoint(vertex.point.name); });
        });
    });
    putBack(left, packed(back));
}

void CFigures::renameDeleted(const QString &name, const QString &newName)
{
    const auto renamed = [&](const QByteArray &figures) {
        const auto lines = unpacked(figures);
        Figures all;
        for (const auto &line : lines) {
            for (PathVertex &vertex : line->vertices) {
                if (vertex.point.name == name)
                    vertex.point.name = newName;
            }
            all.push_back(line.get());
        }
        return packed(all);
    };
    const auto isItsOwn
        = [&name](const Deletion &deletion) { return deletion.gone.contains(name) && !deletion.back.contains(name); };
    // Earlier ones mean the same point.
    for (auto deletion = std::ranges::find_if(m_deletions, isItsOwn); deletion != m_deletions.end(); ++deletion) {
        std::ranges::replace(deletion->gone, name, newName);
        deletion->before = renamed(deletion->before);
        deletion->after = renamed(deletion->after);
    }
}

QStringList CFigures::RejoinPoints(const QStringList &points)
{
    QSet<QString> back(points.begin(), points.end());
    back.removeIf([this](const QString &name) { return !m_points.PointExists(name); });
    const auto isWhole = [this](const auto &line) {
        return std::ranges::all_of(
            line->vertices, [this](const PathVertex &vertex) { return m_points.PointExists(vertex.point.name); });
    };
    QStringList changed;
    bool isLaterGone = false;
    for (auto deletion = m_deletions.begin(); deletion != m_deletions.end();) {
        for (const QString &name : std::as_const(deletion->gone)) {
            if (back.contains(name))
                deletion->back << name;
        }
        const bool areBack = deletion->back.size() == deletion->gone.size(),
                   isComplete = areBack && std::ranges::all_of(unpacked(deletion->before), isWhole);
        const Figures present = presentOf(deletion->after);
        const bool isUnchanged = isComplete && packed(present) == deletion->after;
        isLaterGone |= !isComplete;
        if (isUnchanged)
            bringBack(*deletion, present);
        if (isUnchanged || !isLaterGone)
            changed << labelsWithout(deletion->back, *deletion);
        deletion = isUnchanged || !isLaterGone ? m_deletions.erase(deletion) : std::next(deletion);
    }
    return changed;
}

/// What was measured since may be another mark that has got the free number.
bool CFigures::isToRejoin(const QString &point)
{
    const CgPoint *now = m_points.FindPoint(point);
    if (!now || now->getRole() != EnumSurveyRoleType::measured)
        return now;
    QStringList labels;
    for (const Deletion &deletion : m_deletions) {
        if (deletion.gone.contains(point) && !deletion.back.contains(point))
            labels << labelsWithout({point}, deletion);
    }
    labels.removeDuplicates();
    return labels.isEmpty()
        || m_questions.askToDo(CLoadStr(text::FiguresTitle),
            CLoadStr(text::LinesRejoinQuestion).arg(point, someNames(labels)), {text::LinesRejoin, text::LinesStay});
}

QString CFigures::followAnew(const std::vector<Pnt> &marks)
{
    QStringList names, labels;
    for (const Pnt &mark : marks) {
        if (isToRejoin(mark.name))
            names << mark.name;
        const CgPoint *renamed = m_points.GetPointById(mark.id); // the former one, if it is still there
        const bool isOther = renamed && renamed->getName() != mark.name
            && isAtPlace(mark, {renamed->getEasting(), renamed->getNorthing(), renamed->getElevation()});
        for (const figure_rec *line : isOther ? linesThrough(renamed->getName()) : std::vector<const figure_rec *>())
            labels << GetFigureLabel(line);
    }
    labels += RejoinPoints(names);
    labels.removeDuplicates();
    return labels.isEmpty() ? QString() : CLoadStr(text::LinesLackPoint).arg(someNames(labels));
}

/// Its deleted points may come back, and bring the line with them.
void CFigures::leaveFigure()
{
    SetActiveFigure(0);
    for (const int id : std::exchange(m_rests, {})) {
        figure_rec *rest = m_byId.value(id);
        if (!rest || rest->vertices.size() != 1)
            continue;
        for (Deletion &deletion : m_deletions) {
            auto others = unpacked(deletion.after);
            std::erase_if(others, [id](const auto &line) { return line->id == id; });
            Figures left;
            for (const auto &line : others)
                left.push_back(line.get());
            deletion.after = packed(left);
        }
        drop(*rest);
    }
    finish();
}
