#include "corrections/giver.h"

#include "corrections/recordline.h"
#include "corrections/recordsahead.h"
#include "corrections/told.h"
#include "job/notes/keptelevation.h"
#include "job/raw/rawfile.h"

namespace {

constexpr int degreeDecimals = 11; // files of older programs have packed angles, with fewer

int decimalsOf(const QString &field)
{
    const qsizetype point = field.indexOf(u'.');
    return point < 0 ? 0 : int(field.size() - point - 1);
}

QString givenSince(ReplayNote note)
{
    note.text = QStringLiteral("Given");
    return note.line();
}

/// The record there gives its point another elevation than the sight to a benchmark above it, or its position.
void giveSince(Correction &correction, const QStringList &lines, qsizetype line)
{
    for (qsizetype above = line - 1; above >= 0 && lines[above].startsWith(u"--"); --above) {
        const QByteArray comment = lines[above].toUtf8();
        const auto note = ReplayNote::read(comment);
        if (note && note->kind == ReplayNote::InHeight)
            correction.given[above] = givenSince(*note);
        else if (!keptElevationIn(comment).isEmpty())
            correction.given[above].clear();
    }
    qsizetype sight = line - 1;
    while (sight >= 0 && isRemark(lines[sight]))
        --sight;
    for (; sight >= 0 && isRecord(lines[sight], "RE") && line > sight; --line) {
        auto note = ReplayNote::read(lines[line].toUtf8());
        if (!note || (note->kind != ReplayNote::Elevation && note->kind != ReplayNote::Benchmark))
            continue;
        correction.given[line] = givenSince(*note);
    }
}

/// Reads the job up to a record, and knows who gave what that one may tell again.
class Givers {
public:
    Givers(const CTDSRaw &raw, const QStringList &lines, qsizetype line, const QString &record,
        PositionConverter *positions)
        : m_lines(lines),
          m_line(line),
          m_before(lines[line].split(u',')),
          m_now(record.split(u',')),
          m_positions(positions),
          m_ahead(lines),
          m_job(raw, positions)
    {
        m_correction.given[line] = record;
    }
    Correction find();

private:
    void read(qsizetype line);
    bool isOther(int field) const { return m_now[field] != m_before[field]; }
    void giveAt(qsizetype giver, int field, int as);
    void giveStation();
    void giveBacksight();
    void giveInstrument();
    void givePlace();
    void givePosition(qsizetype point, const PntXYZ &move);
    void giveCircle();
    void raise(qsizetype giver, int field, double by);
    PntXYZ move(const std::optional<PntXYZ> &stands) const;

    const QStringList &m_lines;
    const qsizetype m_line;
    const QStringList m_before, m_now;
    PositionConverter *m_positions;
    const RecordsAhead m_ahead;
    JobSoFar m_job;
    QString m_sharedHeights; // by the first sight of a free station
    std::vector<qsizetype> m_sights, m_sightsToBacksight; // of a free station
    qsizetype m_instrument = -1, m_station = -1, m_setup = -1, m_modes = -1; // that gave these last
    QHash<QString, qsizetype> m_poles; // that gave such a target height, or antenna, last
    Correction m_correction;
    std::optional<PntXYZ> m_stands; // by now, the point that the record names
};

void Givers::read(qsizetype line)
{
    if (m_job.isMeanLeg()) // the instrument stands elsewhere
        return;
    const QString &record = m_lines[line];
    if (isRecord(record, "RS")) {
        m_sights.resize(m_job.hasSights() ? m_sights.size() : 0);
        m_sights.push_back(line);
    }
    const HeightsFor next = m_ahead.heightsFor(line);
    const auto isToldAgain = [&](int field) {
        for (const Told &told : toldIn(m_job, m_job, record, record, next)) {
            if (told.field == field)
                return std::abs(numberIn(record, field) - told.before) < told.rounding;
        }
        return false;
    };
    if (isRecord(record, "LS")) {
        if (!isToldAgain(instrumentField))
            m_instrument = line;
        if (!isToldAgain(targetField))
            m_poles.insert(sameNumber(record.section(u',', targetField, targetField)), line);
    } else if (isRecord(record, "AH")) {
        if (toldIn(m_job, m_job, record, record, next).empty())
            m_poles.insert(record, line);
    } else if (isRecord(record, "MO")) {
        if (m_modes < 0 || !isToldAgain(3) || !isToldAgain(4)) // the project has the first one's values already
            m_modes = line;
    } else if (isRecord(record, {"OC", "BK"})) {
        if (m_job.hasStayed({}, next))
            return;
        const bool isSetup = isRecord(record, "BK");
        m_sightsToBacksight.clear();
        for (const std::size_t sight : m_job.sightsToBacksight(record))
            m_sightsToBacksight.push_back(m_sights[sight]);
        m_station = isSetup && !m_job.occupied().isEmpty() ? m_station : line;
        m_setup = isSetup ? line : m_setup;
    } else if (m_job.sharesHeights(record)) {
        m_instrument = line;
        m_sharedHeights = m_job.heightsRecord();
    }
}

/// The field there gets what this one is to say.
void Givers::giveAt(qsizetype giver, int field, int as)
{
    if (giver < 0 || (giver == m_line && field == as) || !isOther(field))
        return;
    QString &record = m_correction.given.try_emplace(giver, m_lines[giver]).first->second;
    QStringList fields = record.split(u',');
    fields[as] = fields[as].left(2) + m_now[field].mid(2);
    record = fields.join(u',');
}

/// Also in the set-up itself: where no record tells the place of the right one by then, that of the station goes.
void Givers::giveStation()
{
    giveAt(m_station, 1, 1);
    qsizetype setup = std::max<qsizetype>(m_station, 0);
    while (setup < m_lines.size() && (isRemark(m_lines[setup]) || isRecord(m_lines[setup], "OC")))
        ++setup;
    if (m_station >= 0 && setup < m_lines.size() && isRecord(m_lines[setup], "BK"))
        giveAt(setup, 1, 1);
}

/// That of a free station was sighted for that, too.
void Givers::giveBacksight()
{
    giveAt(m_setup, 2, 2);
    for (const qsizetype sight : m_sightsToBacksight)
        giveAt(sight, 2, 1);
}

/// Where no record of its own gave it, it gets one.
void Givers::giveInstrument()
{
    if (m_instrument < 0 || isRecord(m_lines[m_instrument], "LS"))
        return giveAt(m_instrument, instrumentField, instrumentField);
    QStringList heights = m_sharedHeights.split(u',');
    if (isOther(instrumentField)) {
        heights[instrumentField] = m_now[instrumentField];
        m_correction.inserted.emplace_back(m_instrument, heights.join(u','));
    }
}

void Givers::raise(qsizetype giver, int field, double by)
{
    if (giver == m_line || by == 0)
        return;
    QString &record = m_correction.given.try_emplace(giver, m_lines[giver]).first->second;
    QStringList fields = record.split(u',');
    const double number = numberIn(record, field);
    if (isDefined(number))
        fields[field] = fields[field].left(2) + QString::number(number + by, 'f', decimalsOf(fields[field]));
    record = fields.join(u',');
    if (field == elevationField)
        giveSince(m_correction, m_lines, giver);
}

/// By how much the coordinates of the record are to change. Where its point stands elsewhere already, the surveyor
/// tells the place, and not the difference.
PntXYZ Givers::move(const std::optional<PntXYZ> &stands) const
{
    constexpr double rounding = 0.002;
    const auto by = [this](int field, std::optional<double> there) {
        const double now = numberIn(m_now.join(u','), field), before = numberIn(m_before.join(u','), field),
                     move = now - (there && std::abs(*there - before) > rounding ? *there : before);
        return isDefined(move) && now != before ? move : 0;
    };
    const auto at
        = [&stands](double PntXYZ::*which) { return stands ? std::optional((*stands).*which) : std::nullopt; };
    return {by(eastField, at(&PntXYZ::x)), by(northField, at(&PntXYZ::y)), by(elevationField, at(&PntXYZ::z))};
}

/// A point measured by GNSS lies where its position is.
void Givers::givePosition(qsizetype point, const PntXYZ &move)
{
    qsizetype position = point;
    while (position >= 0 && !isRecord(m_lines[position], "EP"))
        --position;
    if (position < 0)
        return;
    raise(position, elevationField, move.z);
    const QString &record = m_lines[position];
    if (!m_positions || (move.x == 0 && move.y == 0) || decimalsOf(record.section(u',', 2, 2)) != degreeDecimals)
        return;
    m_positions->follow(m_job.state());
    const auto from = m_positions->toProject(numberIn(record, northField), numberIn(record, eastField), 0);
    if (!from)
        return;
    const GeodeticPosition there = m_positions->toWgs84(*from),
                           right = m_positions->toWgs84({from->x + move.x, from->y + move.y, from->z});
    if (there.result == PositionFailed || right.result == PositionFailed)
        return;
    raise(position, northField, right.latitude - there.latitude);
    raise(position, eastField, right.longitude - there.longitude);
}

/// A point that was observed lies where its sight leads. Typed coordinates take the place of that.
void Givers::givePlace()
{
    const QString record = m_lines[m_line], name = fieldOf(record, 1);
    const PntXYZ move = this->move(m_job.isNoted(ReplayNote::Keep, name) ? m_job.place(name) : std::nullopt);
    if (m_now != m_before && m_job.isNoted(ReplayNote::TakeBack, name)) // whose record counts for other readers alone
        m_correction.inserted.emplace_back(m_line, ReplayNote{ReplayNote::Keep, name}.line());
    if (move.x == 0 && move.y == 0 && move.z == 0)
        return;
    const auto isNoted = [&](ReplayNote::Kind kind) { return m_job.isNoted(kind, name); };
    if (isRecord(record, {"AP", "SP"}) && move.z != 0)
        giveSince(m_correction, m_lines, m_line);
    const bool isOfFormerFile = m_job.isOfFormerFile(name),
               isElevation = !isOfFormerFile && (isNoted(ReplayNote::Elevation) || isNoted(ReplayNote::Benchmark)),
               isToldAgain = isOfFormerFile || isNoted(ReplayNote::Keep) || isNoted(ReplayNote::TakeBack)
        || (isElevation && (move.x != 0 || move.y != 0)),
               isMeasured = isRecord(record, {"GS", "GK"}),
               isByPosition = m_job.measured(name) && !m_job.followsInHeight(name);
    const ReplayPoints::Lines lines = m_job.linesOf(name);
    if (isMeasured && !isToldAgain)
        return givePosition(m_line, move);
    if (!isToldAgain && !isRecord(record, "OC") && !(isRecord(record, "AP") && isByPosition))
        return;
    if (lines.first > 0 && isByPosition)
        return givePosition(lines.first - 1, move);
    const bool isLevelled = lines.elevation != lines.place; // whatever its place is
    if (!isElevation && lines.place > 0 && (isLevelled || !lines.isObserved))
        raise(lines.elevation - 1, elevationField, move.z);
    if (lines.place > 0 && !lines.isObserved) {
        raise(lines.place - 1, northField, move.y);
        raise(lines.place - 1, eastField, move.x);
    } else if (isToldAgain && !(isLevelled && move.x == 0 && move.y == 0)) {
        m_correction.inserted.emplace_back(m_line, ReplayNote{ReplayNote::Replace, name}.line());
    }
}

Correction Givers::find()
{
    const QString &record = m_lines[m_line];
    if (m_before.size() != m_now.size() || m_before.front() != m_now.front())
        return m_correction;
    m_job.beginPass();
    m_stands = m_job.place(fieldOf(record, 1)); // the records have not told anything yet
    for (qsizetype line = 0; line < m_line; ++line) {
        read(line);
        m_job.read(m_lines[line]);
    }
    if (m_job.isMeanLeg())
        return m_correction;
    read(m_line);
    if (isRecord(record, "LS")) {
        giveInstrument();
        giveAt(m_poles.value(sameNumber(m_before[targetField]), -1), targetField, targetField);
    } else if (isRecord(record, "AH")) {
        for (int field = 1; field < m_now.size(); ++field)
            giveAt(m_poles.value(record, -1), field, field);
    } else if (isRecord(record, "MO")) {
        giveAt(m_modes, 3, 3);
        giveAt(m_modes, 4, 4);
    } else if (isRecord(record, {"OC", "BK", "BR"})) {
        giveStation();
        const bool wasMeasuredAgain = isRecord(record, "OC") && m_stands
            && Pnt(*m_stands).IsNear(recordedPlace(m_now.join(u',')), recordedPrecision * 2)
            && !m_job.isRecordedAt(fieldOf(record, 1), *m_stands); // since, and the station stood there
        if (isRecord(record, "OC") && !isOther(1) && !wasMeasuredAgain)
            givePlace();
        else if (!isRecord(record, "OC"))
            giveBacksight();
        if (isRecord(record, "BR"))
            giveCircle();
        for (const int field : {3, 4}) { // the azimuth and the circle's reading, where they were told again
            if (isRecord(record, "BK") && m_setup >= 0
                && m_lines[m_setup].section(u',', field, field) == m_before[field])
                giveAt(m_setup, field, field);
        }
    } else if (isRecord(record, {"SS", "TR", "SK", "RB", "RF", "RE"}) && m_job.setup().value(1) == m_before[1]) {
        giveStation();
        if (isRecord(record, "RB"))
            giveBacksight();
    } else if (isRecord(record, {"SP", "GS", "GK", "AP"}) && !isOther(1)) {
        givePlace();
    }
    return m_correction;
}

/// The set-up has the reading on face 1.
void Givers::giveCircle()
{
    constexpr int readingField = 3, circleField = 4;
    if (m_setup < 0 || !isOther(readingField))
        return;
    const double turn
        = m_job.angleIn(m_now.join(u','), readingField) - m_job.angleIn(m_before.join(u','), readingField);
    QString &setup = m_correction.given.try_emplace(m_setup, m_lines[m_setup]).first->second;
    QStringList fields = setup.split(u',');
    fields[circleField] = fields[circleField].left(2)
        + RawRecords(m_job.state(), {}).FormatAngle(normang(m_job.angleIn(setup, circleField) + turn));
    setup = fields.join(u',');
}

} // namespace

Correction correctionOf(
    const CTDSRaw &raw, const QStringList &lines, qsizetype line, const QString &record, PositionConverter *positions)
{
    return Givers(raw, lines, line, record, positions).find();
}

namespace {

/// A step that moved a point, by the line of its record, and who gave its place until then.
using Moves = std::map<qint64, std::pair<ReplayPoints::Lines, SiteMove>>;

void givePlace(Correction &correction, const QStringList &lines, const ReplayPoints::Lines &given, const PntXYZ &right)
{
    const auto isOther = [&](qint64 giver, int field, double value) {
        return !(std::abs(numberIn(lines[giver - 1], field) - value) < 2 * recordedPrecision);
    };
    const auto give = [&](qint64 giver, int field, double value) {
        QString &record = correction.given.try_emplace(giver - 1, lines[giver - 1]).first->second;
        QStringList fields = record.split(u',');
        if (!isOther(giver, field, value))
            return;
        fields[field] = fields[field].left(2) + QString::number(toStored(value), 'f', decimalsOf(fields[field]));
        record = fields.join(u',');
    };
    if (!given.isObserved) {
        give(given.place, northField, right.y);
        give(given.place, eastField, right.x);
    }
    const bool isLevelled = isOther(given.elevation, elevationField, right.z);
    if (isLevelled)
        giveSince(correction, lines, given.elevation - 1);
    if (isLevelled || given.elevation == given.place) // else it goes on to follow a benchmark
        give(given.elevation, elevationField, right.z);
    else
        correction.levelled.push_back(given.elevation - 1);
}

} // namespace

std::optional<Correction> correctionOfPlaces(
    const CTDSRaw &raw, const QStringList &lines, const std::vector<Pnt> &points, PositionConverter *positions)
{
    ShotsAlone alone(lines, raw.progress()); // most of a large file, and nothing rests on them
    JobSoFar job(raw, positions);
    job.beginPass();
    QSet<QString> names;
    for (const Pnt &point : points)
        names.insert(point.name);
    Moves moves;
    for (qsizetype line = 0; line < lines.size(); ++line) {
        if (const QString name = isRecord(lines[line], "AP") ? job.nameIn(fieldOf(lines[line], 1)) : QString();
            names.contains(name)) {
            if (const auto moving = job.moving(fieldOf(lines[line], 1)))
                moves.emplace(line + 1, std::pair(job.linesOf(name), moving->move));
        }
        job.read(alone.contains(line) ? QString() : lines[line]);
    }
    Correction correction{.alone = std::move(alone)};
    for (const Pnt &point : points) {
        ReplayPoints::Lines given = job.linesOf(point.name);
        const auto isLevelledThere = [&] {
            const auto now = job.place(point.name);
            return given.elevation != given.place && now && isAtPlaceInPlan(*now, point);
        };
        if (given.place <= 0 || (given.isObserved && !isLevelledThere()))
            continue;
        PntXYZ right = point;
        givePlace(correction, lines, given, right);
        // It was wrong before it was moved with the site, too.
        for (auto move = moves.find(given.place); move != moves.end(); move = moves.find(given.place)) {
            const auto &[before, step] = move->second;
            if (before.place <= 0 || before.isObserved)
                break;
            right = step.reversed().placeAfter(right);
            if (given.elevation != given.place) // which it has got since
                right.z = numberIn(lines[before.elevation - 1], elevationField);
            given = before;
            givePlace(correction, lines, given, right);
        }
    }
    return correction.given.empty() ? std::nullopt : std::optional(std::move(correction));
}
