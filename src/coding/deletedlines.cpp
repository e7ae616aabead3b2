// Lines whose points were deleted, and what becomes of them when the points are back.
#include "coding/figures.h"
#include "coding/packedfigures.h"
#include "datamodel/samecode.h"
#include "datamodel/xml/enumerations.h"
#include "foundation/files/wholefile.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/points/pointstore.h"
#include "text_coding.h"

#include <QDataStream>
#include <QFile>

#include <algorithm>

using Figures = std::vector<const figure_rec *>;

namespace {

constexpr std::size_t mostDeletions = 50; // also of points that were only taken back
constexpr quint32 deletionsMark = 0x464a3032;
constexpr auto streamVersion = QDataStream::Qt_6_0;

QSet<QString> namesIn(const figure_rec &line)
{
    QSet<QString> names;
    for (const PathVertex &vertex : line.vertices)
        names << vertex.point.name;
    return names;
}

Figures all(const std::vector<std::unique_ptr<figure_rec>> &lines)
{
    Figures figures;
    for (const auto &line : lines)
        figures.push_back(line.get());
    return figures;
}

QByteArray renamed(const QByteArray &figures, const QString &name, const QString &newName)
{
    const auto lines = unpacked(figures);
    for (const auto &line : lines) {
        for (PathVertex &vertex : line->vertices) {
            if (vertex.point.name == name)
                vertex.point.name = newName;
        }
    }
    return packed(all(lines));
}

/// Each of these that is a part of one of the lines.
Figures partsOf(const std::vector<std::unique_ptr<figure_rec>> &lines, const Figures &figures)
{
    std::vector<QSet<QString>> points;
    for (const auto &line : lines)
        points.push_back(namesIn(*line));
    Figures parts;
    std::ranges::copy_if(figures, std::back_inserter(parts), [&points](const figure_rec *figure) {
        return std::ranges::any_of(points, [figure](const QSet<QString> &names) {
            return std::ranges::all_of(
                figure->vertices, [&names](const PathVertex &vertex) { return names.contains(vertex.point.name); });
        });
    });
    return parts;
}

/// This is the last corner present, and the point lay behind it. A closed line ends before the side that closes it.
bool isBehindLast(const QString &point, const figure_rec &line, const auto &isPresent, const QString &last)
{
    const auto end = line.vertices.begin() + std::ptrdiff_t(line.pointCount());
    const auto behind = std::find_if(std::reverse_iterator(end), line.vertices.rend(), isPresent).base();
    return behind != line.vertices.begin() && std::prev(behind)->point.name == last
        && std::ranges::find(behind, end, point, [](const PathVertex &vertex) { return vertex.point.name; }) != end;
}

/// In the notes of earlier deletions, once another point of the name was deleted, too.
QString formerName(const QString &name) { return name + u'\n'; }

} // namespace

void CFigures::Deletion::setLines(const Figures &linesBefore, const Figures &linesAfter)
{
    ofLines.clear();
    for (const figure_rec *line : linesBefore)
        ofLines |= namesIn(*line);
    before = packed(linesBefore);
    after = packed(linesAfter);
}

void CFigures::Deletion::rename(const QString &name, const QString &newName)
{
    if (gone.contains(name))
        gone.insert(newName, gone.take(name));
    if (!ofLines.remove(name))
        return;
    ofLines << newName;
    before = renamed(before, name, newName);
    after = renamed(after, name, newName);
}

QString CFigures::deletionsPath() const { return m_tablePath + QStringLiteral(".deleted"); }

/// A point may be missed the next morning.
void CFigures::saveDeletions()
{
    if (!std::exchange(m_hasNewDeletions, false) || !isOpen())
        return;
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    out.setVersion(streamVersion);
    out << deletionsMark << quint32(m_deletions.size());
    for (const Deletion &deletion : m_deletions) {
        out << quint32(deletion.gone.size());
        for (const auto &[name, place] : deletion.gone.asKeyValueRange())
            out << name << place.x << place.y << place.z;
        out << deletion.before << deletion.after << quint32(deletion.known.size());
        for (const int line : deletion.known)
            out << line;
    }
    const auto failure
        = m_deletions.empty() ? removeWholeFile(deletionsPath()) : writeWholeFile(deletionsPath(), bytes);
    if (failure)
        m_questions.tell(CLoadStr(text::FiguresTitle), failure->text);
}

/// What it tells is held against the lines before one of them comes back, so an old file does no harm.
void CFigures::readDeletions()
{
    QFile file(deletionsPath());
    if (!file.open(QIODevice::ReadOnly))
        return;
    QDataStream in(&file);
    in.setVersion(streamVersion);
    quint32 mark = 0, count = 0;
    in >> mark >> count;
    const auto isGood = [&] { return mark == deletionsMark && in.status() == QDataStream::Ok; };
    for (; count > 0 && isGood(); --count) {
        Deletion deletion;
        QString name;
        PntXYZ place;
        quint32 entries = 0;
        for (in >> entries; entries > 0 && isGood(); --entries) {
            in >> name >> place.x >> place.y >> place.z;
            deletion.gone.insert(name, place);
        }
        in >> deletion.before >> deletion.after;
        int line = 0;
        for (in >> entries; entries > 0 && isGood(); --entries) {
            in >> line;
            deletion.known << line;
        }
        const auto before = unpacked(deletion.before), after = unpacked(deletion.after);
        deletion.setLines(all(before), all(after));
        if (isGood())
            m_deletions.push_back(std::move(deletion));
    }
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

bool CFigures::putBack(const std::vector<const figure_rec *> &present, const QByteArray &before,
    const VertexTest &isGone, QByteArray *back)
{
    // The line being drawn is one of them, or a part of one.
    const bool isDrawn = std::ranges::find(present, m_active) != present.end();
    const std::vector<PathVertex> drawn = isDrawn ? m_active->vertices : std::vector<PathVertex>();
    const int emptied = m_active ? 0 : m_emptied;
    QHash<QString, VertexId> ends;
    for (const figure_rec *figure : present) {
        if (const FigureVertex end = figure->last())
            ends.insert(end->point.name, end->id);
        drop(own(*figure));
    }
    std::vector<figure_rec *> restored;
    for (auto &figure : unpacked(before)) {
        for (PathVertex &vertex : figure->vertices)
            m_points.GetPointRecord(vertex.point, vertex.point.name);
        const int id = figure->id, index = formerIndex(figure->code, figure->index);
        figure_rec *line = add(std::move(figure), id, index);
        if (!line)
            continue;
        restored.push_back(line);
        for (const PathVertex &vertex : line->vertices) {
            if (const VertexId former = ends.take(vertex.point.name))
                m_renewedEnds.insert(former, vertex.id);
        }
        const auto isHere = [line](const PathVertex &vertex) { return line->hasPoint(vertex.point.name); };
        if (!m_active && !line->isClosed() && (isDrawn ? std::ranges::all_of(drawn, isHere) : id == emptied))
            m_active = line;
    }
    removeVertices(restored, isGone);
    Figures pieces;
    for (const auto &[figure, change] : m_step) {
        if (!change.removed)
            pieces.push_back(figure);
    }
    if (m_active && m_active->vertices.size() == 1 && std::ranges::count(pieces, m_active) > 0)
        m_rests.insert(m_active->id);
    if (back)
        *back = packed(pieces);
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
    const QSet<QString> names = namesIn(line);
    const auto runsAlong = [&names](const PathVertex &from, const PathVertex &to) {
        return names.contains(from.point.name) && names.contains(to.point.name);
    };
    QSet<int> seen = known;
    for (const QString &name : names) {
        for (const figure_rec *other : usersOf(name)) {
            const bool isNew = !seen.contains(other->id) && isSameCode(other->code, line.code);
            seen << other->id;
            if (isNew && std::ranges::adjacent_find(other->vertices, runsAlong) != other->vertices.end())
                return other;
        }
    }
    return nullptr;
}

/// A line that was gone as a whole is measured anew. Neighbours that had a side in common with it, and still have
/// points of their own, wait for that side: for each of them, the new lines that are not its successors.
QHash<const figure_rec *, QSet<int>> CFigures::newNeighbours(
    const Deletion &deletion, const std::vector<std::unique_ptr<figure_rec>> &lines) const
{
    const auto stands = [&deletion](const figure_rec &line, const figure_rec &successor) {
        return std::ranges::any_of(line.vertices, [&, names = namesIn(successor)](const PathVertex &vertex) {
            return !deletion.gone.contains(vertex.point.name) && !names.contains(vertex.point.name);
        });
    };
    const auto side = [](const figure_rec &line, std::size_t end) {
        return std::minmax({line.vertices[end - 1].point.name, line.vertices[end].point.name});
    };
    QHash<std::pair<QString, QString>, const figure_rec *> sides;
    for (const auto &line : lines) {
        const figure_rec *successor = successorOf(*line, deletion.known);
        if (!successor || stands(*line, *successor))
            continue;
        for (std::size_t end = 1; end < line->vertices.size(); ++end)
            sides.insert(side(*line, end), successor);
    }
    QHash<const figure_rec *, QSet<int>> found;
    for (const auto &line : lines) {
        QSet<const figure_rec *> others;
        for (std::size_t end = 1; !sides.isEmpty() && end < line->vertices.size(); ++end)
            others << sides.value(side(*line, end));
        others.remove(nullptr);
        for (const figure_rec *other : std::as_const(others)) {
            if (isSameCode(other->code, line->code) && stands(*line, *other))
                found[line.get()] << other->id;
        }
    }
    return found;
}

/// What an earlier deletion has left is changed by this one: from now on both are one.
bool CFigures::join(const Deletion &earlier, Deletion &latest) const
{
    const auto left = unpacked(earlier.after), changed = unpacked(latest.before), now = unpacked(latest.after);
    const auto isIn = [](const auto &lines, const figure_rec *figure) {
        return std::ranges::any_of(lines, [figure](const auto &line) { return line->id == figure->id; });
    };
    if (std::ranges::none_of(left, [&](const auto &line) { return isIn(changed, line.get()); }))
        return false;
    Figures untouched, wereThere, others;
    for (const auto &line : left) {
        if (const figure_rec *present = isIn(changed, line.get()) ? nullptr : FindFigureById(line->id))
            untouched.push_back(present);
    }
    wereThere = untouched;
    for (const auto &line : changed)
        (isIn(left, line.get()) ? wereThere : others).push_back(line.get());
    if (packed(wereThere) != earlier.after) // the surveyor has changed them since
        return false;
    latest.known = earlier.known | linesAlong(packed(others));
    for (const auto &line : now) {
        untouched.push_back(line.get());
        latest.known << line->id;
    }
    const auto lines = unpacked(earlier.before);
    for (const auto &line : lines)
        others.push_back(line.get());
    latest.setLines(others, untouched);
    latest.gone.insert(earlier.gone);
    return true;
}

void CFigures::noteDeletion(const std::vector<PointNews> &news, const Figures &before, const Figures &after)
{
    Deletion latest;
    latest.setLines(before, after);
    latest.known = linesAlong(latest.before);
    for (const PointNews &point : news) {
        if (point.kind == PointNews::Deleted)
            latest.gone.insert(point.name, *point.before);
    }
    m_hasNewDeletions = true;
    std::erase_if(m_deletions, [&](const Deletion &earlier) { return join(earlier, latest); });
    m_deletions.push_front(std::move(latest));
    m_deletions.resize(std::min(m_deletions.size(), mostDeletions));
}

/// Another point that had the name is about to go, too. Until now it was told from this one by being there.
void CFigures::retire(const QString &name)
{
    const auto found
        = std::ranges::find_if(m_deletions, [&name](const Deletion &deletion) { return deletion.gone.contains(name); });
    if (found == m_deletions.end())
        return;
    m_hasNewDeletions = true;
    retire(formerName(name));
    for (auto deletion = found; deletion != m_deletions.end(); ++deletion)
        deletion->rename(name, formerName(name));
}

/// Lines that were gone before them wait for these points, too.
void CFigures::noteGone(const std::vector<PointNews> &news)
{
    for (const PointNews &point : news) {
        if (point.kind == PointNews::Added && !m_goneLast.contains(point.name))
            m_goneLast.clear();
        if (point.kind != PointNews::Deleted)
            continue;
        m_goneLast << point.name;
        m_back.remove(point.name);
        retire(point.name);
        for (Deletion &deletion : m_deletions) {
            if (!deletion.ofLines.contains(point.name))
                continue;
            deletion.gone.insert(point.name, *point.before);
            m_hasNewDeletions = true;
        }
    }
}

/// From now on, in what was noted while the point was there, or before another one has got its name.
void CFigures::renameNoted(const QString &name, const QString &newName)
{
    for (Deletion &deletion : m_deletions) {
        if (deletion.gone.contains(name))
            return;
        m_hasNewDeletions |= deletion.ofLines.contains(name);
        deletion.rename(name, newName);
    }
}

void CFigures::renameDeleted(const QString &name, const Pnt &now)
{
    // Of several that had the name, the one that lay there.
    auto found = m_deletions.end();
    QString noted;
    double nearest = 0;
    for (auto deletion = m_deletions.begin(); deletion != m_deletions.end(); ++deletion) {
        for (const auto &[gone, place] : deletion->gone.asKeyValueRange()) {
            const double away = dist(place, now);
            if (gone.section(u'\n', 0, 0) != name || (found != m_deletions.end() && !(away < nearest)))
                continue;
            found = deletion;
            noted = gone;
            nearest = away;
        }
    }
    for (; found != m_deletions.end(); ++found) {
        found->rename(noted, now.name);
        m_hasNewDeletions = true;
    }
}

/// Of the lines that had these points, those that have lost them for good.
QStringList CFigures::labelsWithout(
    const QSet<QString> &points, const Deletion &deletion, const std::vector<std::unique_ptr<figure_rec>> &lines) const
{
    const Figures pieces = presentOf(deletion.after);
    const auto neighbours = newNeighbours(deletion, lines);
    QStringList labels;
    for (const auto &line : lines) {
        const figure_rec *now = deletion.known.contains(line->id) ? FindFigureById(line->id) : nullptr;
        const figure_rec *successor = successorOf(*line, deletion.known | neighbours.value(line.get()));
        const auto isLost = [&](const QString &name) {
            const auto hasIt = [&name](const figure_rec *each) { return each && each->hasPoint(name); };
            const auto isOther = [&](const PathVertex &vertex) {
                return vertex.point.name != name && line->hasPoint(vertex.point.name);
            };
            const auto isInPiece = [&](const figure_rec *piece) { // and not in another line with this corner
                return hasIt(piece) && std::ranges::any_of(piece->vertices, isOther);
            };
            return hasIt(line.get()) && !hasIt(now) && !hasIt(successor) && std::ranges::none_of(pieces, isInPiece);
        };
        if (std::ranges::any_of(points, isLost))
            labels << GetFigureLabel(now ? now : successor ? successor : line.get());
    }
    return labels;
}

/// The lines of these points, in the place of what was left of them. One that was changed, or has a successor, stays as
/// it is. Answers those that lack the points.
QStringList CFigures::bringBack(Deletion &deletion, const QSet<QString> &points)
{
    auto lines = unpacked(deletion.before);
    const auto isGone = [&deletion](const PathVertex &vertex) { return deletion.gone.contains(vertex.point.name); };
    const auto isKnown
        = [&](const PathVertex &vertex) { return isGone(vertex) || m_points.PointExists(vertex.point.name); };
    const bool isWhole
        = std::ranges::all_of(lines, [&](const auto &line) { return std::ranges::all_of(line->vertices, isKnown); });
    const Figures present = presentOf(deletion.after);
    if (!isWhole || packed(present) != deletion.after)
        return labelsWithout(points, deletion, lines);
    const auto neighbours = newNeighbours(deletion, lines);
    const auto returning = std::stable_partition(lines.begin(), lines.end(),
        [&](const auto &line) { return successorOf(*line, deletion.known | neighbours.value(line.get())) != nullptr; });
    std::vector<std::unique_ptr<figure_rec>> back(
        std::make_move_iterator(returning), std::make_move_iterator(lines.end()));
    lines.erase(returning, lines.end());
    const QStringList lacking = labelsWithout(points, deletion, lines);
    for (const QSet<int> &others : neighbours)
        deletion.known |= others;
    QByteArray pieces;
    putBack(partsOf(back, present), packed(all(back)), isGone, &pieces);
    for (const figure_rec *piece : presentOf(pieces)) {
        for (Deletion &each : m_deletions) // nobody has drawn it since
            each.known << piece->id;
    }
    std::erase_if(back, [&](const auto &line) { return std::ranges::none_of(line->vertices, isGone); });
    deletion.setLines(all(back), partsOf(back, presentOf(pieces)));
    return lacking;
}

QStringList CFigures::RejoinPoints(const QStringList &points)
{
    m_back |= QSet<QString>(points.begin(), points.end());
    return rejoin(points);
}

QStringList CFigures::rejoin(const QStringList &points)
{
    QStringList lacking;
    for (Deletion &deletion : m_deletions) {
        QSet<QString> back;
        for (const QString &name : points) {
            if (m_points.PointExists(name) && deletion.gone.remove(name))
                back << name;
        }
        if (back.isEmpty())
            continue;
        lacking << bringBack(deletion, back);
        m_hasNewDeletions = true;
    }
    std::erase_if(m_deletions, [](const Deletion &deletion) { return deletion.gone.isEmpty(); });
    saveDeletions();
    return lacking;
}

QStringList CFigures::linesWithout(const QString &point) const
{
    QStringList labels;
    for (const Deletion &deletion : m_deletions) {
        for (const QString &name : {point, formerName(point)}) {
            if (deletion.gone.contains(name))
                labels << labelsWithout({name}, deletion, unpacked(deletion.before));
        }
    }
    labels.removeDuplicates();
    return labels;
}

/// What is measured now may be another mark that has got the free number.
bool CFigures::isSameCorner(const QString &point, int role)
{
    const QStringList labels = role == EnumSurveyRoleType::measured ? linesWithout(point) : QStringList();
    return labels.isEmpty()
        || m_questions.askToDo(CLoadStr(text::FiguresTitle),
            CLoadStr(text::LinesRejoinQuestion).arg(point, someNames(labels)), {text::LinesRejoin, text::LinesStay});
}

CFigures::CornerAgain CFigures::cornerAgain(const QString &point, int role, const figure_rec *joined, bool isDrawing)
{
    m_cornerAgain = {};
    const QStringList lacking = linesWithout(point);
    const auto lineIn = [&](const Deletion &deletion) -> std::optional<CornerAgain> {
        if (!deletion.gone.contains(point))
            return std::nullopt;
        const Figures present = presentOf(deletion.after);
        const bool isPieceJoined = joined && std::ranges::count(present, joined) > 0;
        const auto isLeft = [&](const PathVertex &vertex) { return !deletion.gone.contains(vertex.point.name); };
        const auto isPresent = [this](const PathVertex &vertex) { return m_points.PointExists(vertex.point.name); };
        std::optional<CornerAgain> other;
        for (const auto &line : unpacked(deletion.before)) {
            const auto isOfLine = [&](const PathVertex &vertex) { return line->hasPoint(vertex.point.name); };
            if (!line->hasPoint(point) || std::ranges::none_of(line->vertices, isLeft))
                continue;
            if (isPieceJoined && std::ranges::any_of(joined->vertices, isOfLine)) {
                // Unless it is not the only corner that is lacking, and all can come back as they were.
                const bool isOneOfMany
                    = lacking.size() > 1 || present.size() > 1 || !joined->hasPoint(line->vertices.front().point.name);
                const bool goesOn = isDrawing && !(isOneOfMany && packed(present) == deletion.after)
                    && !line->isClosed() && isBehindLast(point, *line, isPresent, joined->last()->point.name);
                return CornerAgain{goesOn ? 0 : joined->id};
            }
            const FigureVertex end = GetLastVertex(joined); // none where it waits for its first point
            const auto stands
                = [&](const figure_rec *piece) { return piece != joined && piece->hasPoint(end->point.name); };
            const bool isAnew = end && isOfLine(*end) && std::ranges::none_of(present, stands);
            if (!other && !isAnew)
                other = {line->id, m_goneLast.contains(point) ? QString() : GetFigureLabel(line.get())};
        }
        return other;
    };
    std::optional<CornerAgain> answer;
    for (auto deletion = m_deletions.begin(); !answer && deletion != m_deletions.end(); ++deletion)
        answer = lineIn(*deletion);
    const CornerAgain found = answer.value_or(CornerAgain());
    if (found.line == 0 || m_points.PointExists(point) || lacking.isEmpty())
        return {};
    const bool isSame = isSameCorner(point, role);
    m_cornerAgain = {point, isSame};
    return isSame ? found : CornerAgain();
}

void CFigures::followCorner(const Pnt &mark)
{
    if (const QString left = m_cornerAgain.second ? followAnew({mark}) : QString(); !left.isEmpty())
        m_questions.tell(CLoadStr(text::FiguresTitle), left);
}

bool CFigures::isToRejoin(const QString &point)
{
    const CgPoint *now = m_points.FindPoint(point);
    if (!now || m_back.contains(point))
        return false;
    const auto [corner, isSameAsSaid] = std::exchange(m_cornerAgain, {});
    const bool isSaid = corner == point && !linesWithout(point).isEmpty(); // else it has joined the line that lacked it
    const bool isSame = isSaid ? isSameAsSaid : isSameCorner(point, now->getRole());
    for (Deletion &deletion : m_deletions) {
        if (isSame && deletion.gone.contains(formerName(point)))
            deletion.rename(formerName(point), point);
    }
    return isSame;
}

QString CFigures::followAnew(const std::vector<Pnt> &marks)
{
    QStringList names, labels;
    for (const Pnt &mark : marks) {
        if (isToRejoin(mark.name))
            names << mark.name;
        const CgPoint *renamed = m_points.GetPointById(mark.id); // the former one, if it is still there
        const bool isOther = renamed && renamed->getName() != mark.name
            && linesThrough(mark.name).empty() // else they may only have got one another's names
            && isAtPlace(mark, {renamed->getEasting(), renamed->getNorthing(), renamed->getElevation()});
        for (const figure_rec *line : isOther ? linesThrough(renamed->getName()) : std::vector<const figure_rec *>())
            labels << GetFigureLabel(line);
    }
    labels += rejoin(names);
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
            deletion.after = packed(all(others));
            m_hasNewDeletions = true;
        }
        drop(*rest);
    }
    finish();
}
