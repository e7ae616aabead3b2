#include "survey/control/editheights.h"

#include "foundation/undefined.h"
#include "job/raw/rawfields.h"
#include "job/replay/rawreplay.h"
#include "job/replay/recordedpoints.h"
#include "survey/control/recordline.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int nameField = 1, foresightField = 2;
constexpr int measuredField = 2, heightField = 4; // the last is the same in all these records
constexpr int degreeDecimals = 11; // files of older programs have packed angles, with fewer
constexpr QLatin1String roverAntenna("AH,DC2");

bool isPosition(const QString &line) { return isRecord(line, {"EP", "BP"}); }
bool isMeasured(const QString &line) { return isRecord(line, {"GS", "GK"}); }
bool isObservation(const QString &line) { return isRecord(line, {"SS", "TR", "OB", "SK"}); }
bool endsGroup(const QString &line) { return isMeasured(line) || isObservation(line) || isRecord(line, {"SP", "AP"}); }
/// They stand between a position and its point.
bool isBetween(const QString &line) { return isRecord(line, {"BL", "CV", "GO"}); }

QString nameOf(const QString &line) { return fieldOf(line, nameField).trimmed(); }

double height(const QString &line, int field = heightField) { return numberIn(line, field); }

int decimalsOf(const QString &line, int field)
{
    const QString value = line.section(u',', field, field);
    const qsizetype point = value.indexOf(u'.');
    return point < 0 ? 0 : int(value.size() - point - 1);
}

/// What is missing stays so.
QString raised(const QString &line, double by, int field = heightField)
{
    if (!isDefined(height(line, field)))
        return line;
    QStringList fields = line.split(u',');
    fields[field] = fields[field].left(2) + QString::number(height(line, field) + by, 'f', decimalsOf(line, field));
    return fields.join(u',');
}

Pnt placeOf(const QString &line) { return {height(line, eastField), height(line, northField), height(line)}; }

QString foresightOf(const QString &line) { return fieldOf(line, foresightField).trimmed(); }

std::optional<RecordedPoints::Told> readPoint(RecordedPoints &points, const QString &line)
{
    const QByteArray record = line.toUtf8();
    return points.read(RawFields(record), record);
}

/// The record by which the point of this one was measured; -1 when it was typed, computed or shot.
qsizetype measurementOf(const QStringList &lines, qsizetype line)
{
    RecordedPoints points;
    std::optional<RecordedPoints::Told> told;
    for (qsizetype at = 0; at <= line; ++at)
        told = readPoint(points, lines[at]);
    const qsizetype first = told ? Footing::lineOf(points.origin(told->point)) - 1 : -1;
    return first >= 0 && isMeasured(lines[first]) ? first : -1;
}

/// The position that belongs to a measured point; -1 for none.
qsizetype positionOf(const QStringList &lines, qsizetype measurement)
{
    for (qsizetype line = measurement - 1; line >= 0 && !endsGroup(lines[line]); --line)
        if (isPosition(lines[line]))
            return line;
    return -1;
}

/// Where the position was measured that this record may only tell again.
qsizetype originOf(const QStringList &lines, qsizetype position)
{
    const auto point = std::find_if(lines.begin() + position, lines.end(), endsGroup);
    if (point == lines.end() || !isMeasured(*point))
        return position;
    const qsizetype measurement = measurementOf(lines, point - lines.begin());
    return measurement < 0 || measurement > position ? position : positionOf(lines, measurement);
}

bool isSameAntenna(const QString &one, const QString &other)
{
    return height(one) == height(other) && height(one, measuredField) == height(other, measuredField);
}

/// Nothing was measured with it before the next one, which an earlier correction may have left so.
bool isUnusedAntenna(const QStringList &lines, qsizetype line)
{
    do
        ++line;
    while (line < lines.size() && !usesAntenna(lines, line) && !lines[line].startsWith(roverAntenna));
    return line < lines.size() && lines[line].startsWith(roverAntenna);
}

/// Goes through the records and raises those of a point that was measured with a wrong height, until it ends.
class RaisedPoints {
public:
    RaisedPoints(const QStringList &lines, const RawEdit &edit) : m_lines(lines), m_edit(edit) { }
    virtual ~RaisedPoints() = default;

    /// By the height of one position, or from the edit on by that of the antenna.
    QStringList raise(qsizetype position, double by);
    QStringList raiseAll(const QString &antenna, double by);
    QStringList raiseEach(const QHash<qsizetype, double> &positions);

protected:
    virtual QString raisedRecord(qsizetype line, double by) { return raised(m_lines[line], by); }
    const QStringList &lines() const { return m_lines; }

private:
    void readFrom(qsizetype first);
    void read(qsizetype line);
    void readAntenna(qsizetype line);
    void readPosition(qsizetype line);
    void raisePoint(qsizetype line, const RecordedPoints::Told &told);
    void raiseStation(qsizetype line);
    void raiseLine(qsizetype line, double by)
    {
        if (by != 0 && (m_edit.kind != RawEdit::Replace || line != m_edit.line))
            m_lines[line] = raisedRecord(line, by);
    }

    struct Raised {
        double by = 0;
        Pnt before = {};
    };
    QStringList m_lines;
    const RawEdit &m_edit;
    RecordedPoints m_points;
    QHash<Footing::Value, Raised> m_raised;
    QHash<qsizetype, double> m_positions;
    double m_byAntenna = 0;
    QString m_antenna; // as it was recorded
    double m_byPosition = 0; // of the next point
    qsizetype m_position = -1; // likewise
};

QStringList RaisedPoints::raise(qsizetype position, double by)
{
    for (qsizetype line = 0; line <= position; ++line)
        readPoint(m_points, m_lines[line]);
    raiseLine(position, by);
    m_byPosition = by;
    m_position = position;
    readFrom(position + 1);
    return m_lines;
}

QStringList RaisedPoints::raiseAll(const QString &antenna, double by)
{
    const qsizetype first = m_edit.line + (m_edit.kind == RawEdit::Replace);
    for (qsizetype line = 0; line < first; ++line)
        readPoint(m_points, m_lines[line]);
    m_antenna = antenna;
    m_byAntenna = by;
    readFrom(first);
    return m_lines;
}

QStringList RaisedPoints::raiseEach(const QHash<qsizetype, double> &positions)
{
    m_positions = positions;
    readFrom(0);
    return m_lines;
}

void RaisedPoints::readFrom(qsizetype first)
{
    for (qsizetype line = first; line < m_lines.size(); ++line)
        read(line);
}

void RaisedPoints::read(qsizetype line)
{
    const QString record = m_lines[line];
    const auto told = readPoint(m_points, record);
    if (record.startsWith(roverAntenna))
        readAntenna(line);
    else if (isPosition(record))
        readPosition(line);
    else if (told)
        raisePoint(line, *told);
    else if (isMeasured(record)) // a stake that was only recorded
        raiseLine(line, m_byPosition);
    else if (isRecord(record, "OC"))
        raiseStation(line);
    if (endsGroup(record)) {
        m_position = -1;
        m_byPosition = 0;
    }
}

/// The program writes the height again after a restart.
void RaisedPoints::readAntenna(qsizetype line)
{
    if (m_byAntenna != 0 && isSameAntenna(m_lines[line], m_antenna))
        m_lines[line] = m_edit.record();
    else if (!isUnusedAntenna(m_lines, line))
        m_byAntenna = 0;
}

void RaisedPoints::readPosition(qsizetype line)
{
    m_position = line;
    m_byPosition = isRecord(m_lines[line], "EP") ? m_byAntenna + m_positions.value(line) : 0;
    raiseLine(line, m_byPosition);
}

void RaisedPoints::raisePoint(qsizetype line, const RecordedPoints::Told &told)
{
    const QString record = m_lines[line];
    Raised &point = m_raised[m_points.origin(told.point)];
    if (told.beginning == RecordedPoints::NewPoint || told.beginning == RecordedPoints::OtherPoint)
        point.by = isMeasured(record) ? m_byPosition : 0;
    else if (m_position >= 0) // told again with a position that was measured then
        raiseLine(m_position, point.by - m_byPosition);
    point.before = placeOf(record);
    raiseLine(line, point.by);
}

/// A set-up may repeat coordinates that were corrected since.
void RaisedPoints::raiseStation(qsizetype line)
{
    const auto station = m_raised.constFind(m_points.origin(m_points.named().find(nameOf(m_lines[line]))));
    if (station != m_raised.cend() && placeOf(m_lines[line]).IsNear(station->before, 1e-4))
        raiseLine(line, station->by);
}

struct NoPoints : PointSource {
    std::optional<Pnt> pointRecord(const QString &) const override { return std::nullopt; }
};

/// The coordinate systems of the records, one after the other.
class RecordedSystems {
public:
    RecordedSystems(const QStringList &lines, PositionConverter &positions) : m_lines(lines), m_positions(positions)
    {
        m_replay.beginPass();
    }
    /// As it was when this record was written. To be asked from the first to the last.
    PositionConverter &at(qsizetype line)
    {
        for (; m_next < line; ++m_next)
            m_replay.read(m_lines[m_next].toUtf8());
        m_positions.follow(m_replay.state());
        return m_positions;
    }

private:
    const QStringList m_lines;
    PositionConverter &m_positions;
    const NoPoints m_noPoints;
    RawReplay m_replay{m_noPoints, JobState(), ReplayMode::RestoreState};
    qsizetype m_next = 0;
};

struct Position {
    static Position of(const QString &line) { return {height(line, northField), height(line, eastField)}; }
    double latitude = undefined;
    double longitude = undefined;
};

/// The same for one that was measured at a wrong place. It lies elsewhere in each system that its records name.
class ShiftedPoint : public RaisedPoints {
public:
    ShiftedPoint(const QStringList &lines, const RawEdit &edit, const Position &from, const Position &to)
        : RaisedPoints(lines, edit),
          m_systems(lines, *edit.positions),
          m_from(from),
          m_to(to)
    {
    }

protected:
    QString raisedRecord(qsizetype line, double) override
    {
        const QString &record = lines()[line];
        if (isPosition(record))
            return raised(raised(record, m_to.latitude - m_from.latitude, northField),
                m_to.longitude - m_from.longitude, eastField);
        PositionConverter &system = m_systems.at(line);
        const auto from = system.toProject(m_from.latitude, m_from.longitude, 0),
                   to = system.toProject(m_to.latitude, m_to.longitude, 0);
        return from && to ? raised(raised(record, to->y - from->y, northField), to->x - from->x, eastField) : record;
    }

private:
    RecordedSystems m_systems;
    const Position m_from, m_to;
};

bool isElsewhere(const QString &before, const QString &now)
{
    const double least = isPosition(before) ? 1e-10 : 1e-5;
    return std::abs(height(now, northField) - height(before, northField)) > least
        || std::abs(height(now, eastField) - height(before, eastField)) > least;
}

/// Where it was measured that the edited record tells; -1 where that was not by GNSS.
qsizetype positionOfEdited(const QStringList &lines, const RawEdit &edit)
{
    const QString &before = lines[edit.line], now = edit.record();
    if (isPosition(before))
        return originOf(lines, edit.line);
    const bool isPoint = (isMeasured(before) || isRecord(before, "AP")) && nameOf(before) == nameOf(now);
    const qsizetype measurement = isPoint ? measurementOf(lines, edit.line) : -1;
    return measurement < 0 ? -1 : positionOf(lines, measurement);
}

QStringList withGnssPlaces(const QStringList &lines, const RawEdit &edit)
{
    const QString before = lines.value(edit.line), now = edit.record();
    if (edit.kind != RawEdit::Replace || !edit.positions || now.left(2) != before.left(2) || !isElsewhere(before, now))
        return lines;
    const qsizetype position = positionOfEdited(lines, edit);
    if (position < 0 || decimalsOf(lines[position], northField) != degreeDecimals)
        return lines;
    Position from = Position::of(before), to = Position::of(now);
    if (!isPosition(before)) {
        PositionConverter &system = RecordedSystems(lines, *edit.positions).at(edit.line);
        const GeodeticPosition there = system.toWgs84(placeOf(before)), corrected = system.toWgs84(placeOf(now));
        if (there.result == PositionFailed || corrected.result == PositionFailed)
            return lines;
        from = {there.latitude, there.longitude};
        to = {corrected.latitude, corrected.longitude};
    }
    return ShiftedPoint(lines, edit, from, to).raise(position, 1);
}

} // namespace

static QStringList withGnssHeights(const QStringList &lines, const RawEdit &edit)
{
    const QString now = edit.record(),
                  before
        = edit.kind == RawEdit::Replace ? lines.value(edit.line) : recordAbove(lines, edit.line - 1, roverAntenna);
    const double by = height(now) - height(before);
    if (!edit.changesPoints() || now.left(2) != before.left(2) || !(std::abs(by) > 1e-6))
        return lines;
    if (before.startsWith(roverAntenna) && now.startsWith(roverAntenna))
        return RaisedPoints(lines, edit).raiseAll(before, -by);
    const qsizetype position = edit.kind == RawEdit::Replace ? positionOfEdited(lines, edit) : -1;
    return position < 0 ? lines : RaisedPoints(lines, edit).raise(position, by);
}

QStringList withPositionsRaised(const QStringList &lines, const QHash<qsizetype, double> &raised)
{
    return raised.isEmpty() ? lines : RaisedPoints(lines, {.kind = RawEdit::InsertHeights}).raiseEach(raised);
}

std::vector<qsizetype> antennasAlike(const QStringList &lines, const RawEdit &edit)
{
    const bool isInserted = edit.kind == RawEdit::InsertHeights;
    const QString before = isInserted ? recordAbove(lines, edit.line - 1, roverAntenna) : lines.value(edit.line);
    if (!edit.changesPoints() || !before.startsWith(roverAntenna) || !edit.record().startsWith(roverAntenna)
        || isSameAntenna(before, edit.record()))
        return {};
    std::vector<qsizetype> alike;
    bool hasOther = false;
    for (qsizetype line = edit.line + !isInserted; line < lines.size(); ++line) {
        if (!lines[line].startsWith(roverAntenna))
            continue;
        const bool isSame = isSameAntenna(lines[line], before);
        hasOther = hasOther || (!isSame && !isUnusedAntenna(lines, line));
        if (hasOther && isSame)
            alike.push_back(line);
    }
    return alike;
}

QStringList withGnssRecords(const QStringList &lines, const RawEdit &edit)
{
    return withGnssHeights(withGnssPlaces(lines, edit), edit);
}

/// The shot of a stake is told again as a point, for programs that do not take it for one. Its heights are those of
/// the shot.
static qsizetype shotOfStake(const QStringList &lines, qsizetype line)
{
    const auto isBeside = [&lines](qsizetype at) { return isRemark(lines[at]) || isRecord(lines[at], "LS"); };
    qsizetype told = line;
    while (told + 1 < lines.size() && isRemark(lines[told]))
        ++told;
    qsizetype shot = told - 1;
    while (shot > 0 && isBeside(shot))
        --shot;
    const bool isTold = shot >= 0 && isRecord(lines[told], "SP") && isRecord(lines[shot], "SK")
        && foresightOf(lines[shot]) == nameOf(lines[told]);
    return isTold ? std::min(line, shot) : line;
}

/// Heights that are put behind it have no bearing on anything.
static qsizetype lastMeasurement(const QStringList &lines)
{
    qsizetype line = lines.size() - 1;
    while (line >= 0 && !usesPole(lines, line) && !usesAntenna(lines, line))
        --line;
    return line;
}

RawEdit editOfHeights(const QStringList &lines, qsizetype line)
{
    if (isRecord(lines[line], "LS") || lines[line].startsWith(roverAntenna))
        return {RawEdit::Replace, line, lines[line]};
    if (isRemark(lines[line]) || isRecord(lines[line], "MO")) {
        if (const qsizetype last = lastMeasurement(lines); last >= 0)
            line = std::min(line, last);
    }
    line = shotOfStake(lines, line);
    qsizetype position = line;
    while (position + 1 < lines.size() && (isRemark(lines[position]) || lines[position].startsWith(roverAntenna)))
        ++position;
    if (isMeasured(lines[position]) || isBetween(lines[position]))
        position = positionOf(lines, position);
    if (position < 0 || !isPosition(lines[position])) {
        const QString heights = recordAbove(lines, line, QLatin1String("LS"));
        return {RawEdit::InsertHeights, line, heights.isEmpty() ? QStringLiteral("LS,HI0.000,HR0.000") : heights};
    }
    // A base, and a file without the antenna's height, have the height of the position itself.
    const QString antenna = recordAbove(lines, position, roverAntenna);
    return antenna.isEmpty() || isRecord(lines[position], "BP") ? RawEdit{RawEdit::Replace, position, lines[position]}
                                                                : RawEdit{RawEdit::InsertHeights, position, antenna};
}

bool usesPole(const QStringList &lines, qsizetype line)
{
    const qsizetype finder = finderOf(lines, line);
    return isRecord(lines[line], {"SS", "TR", "SK", "RE", "RS", "BK", "BR"})
        || (finder >= 0 && lines[finder].startsWith(u"--SI,"));
}

bool usesAntenna(const QStringList &lines, qsizetype line)
{
    if (!isRecord(lines[line], "EP"))
        return false;
    do
        ++line;
    while (line < lines.size() && (isRemark(lines[line]) || isBetween(lines[line])));
    return line == lines.size() || !onlyTellsAgain(lines, line);
}

QString withTrueHeight(const QString &before, const QString &heights)
{
    const double by = height(heights, measuredField) - height(before, measuredField);
    const bool isMeasuredOnly = isRecord(heights, "AH") && height(heights) == height(before);
    return isMeasuredOnly && std::abs(by) > 1e-6 ? raised(heights, by) : heights;
}
