#include "survey/control/editrepeats.h"

#include "foundation/text.h"
#include "text_setup.h"

#include <algorithm>

namespace {

using Fields = QStringList; // as they stand in the record, the code first

constexpr int heightField = 1; // of LS
constexpr int stationField = 1, backsightField = 2; // of all that names a set-up
constexpr int circleField = 4, shotCircleField = 3; // of BK and of BR

bool is(const QString &line, const char (&code)[3]) { return line.startsWith(QLatin1String(code) + u','); }

bool givesPlace(const QString &line) { return is(line, "SP") || is(line, "GS") || is(line, "OC"); }

bool isAmongNotes(const QString &line) { return line.startsWith(u"--") || is(line, "JB"); }

bool isHeightsOfMeanLeg(const QStringList &lines, qsizetype line)
{
    if (!is(lines[line], "LS"))
        return false;
    while (--line >= 0 && isAmongNotes(lines[line])) {
        if (beginsMeanLeg(lines[line]))
            return true;
    }
    return false;
}

/// Heights and station stand before the record that begins the set-up.
qsizetype beginningSetup(const QStringList &lines, qsizetype line)
{
    while (line < lines.size() && (isAmongNotes(lines[line]) || is(lines[line], "LS") || is(lines[line], "OC")))
        ++line;
    return line < lines.size() && is(lines[line], "BK") ? line : -1;
}

qsizetype setupOf(const QStringList &lines, qsizetype line)
{
    for (qsizetype setup = beginningSetup(lines, line); line >= 0; --line)
        if (setup >= 0 || is(lines[line], "BK"))
            return setup >= 0 ? setup : line;
    return -1;
}

Fields backsightShot(const QStringList &lines, qsizetype setup)
{
    const auto shot = std::find_if_not(lines.begin() + setup + 1, lines.end(), isAmongNotes);
    return shot != lines.end() && is(*shot, "BR") ? shot->split(u',') : Fields();
}

double instrumentHeight(const QStringList &lines, qsizetype setup)
{
    return recordAbove(lines, setup, QLatin1String("LS")).split(u',').value(heightField).mid(2).toDouble();
}

/// A set-up is recorded again before each target of a set, and when the circle was turned.
bool isSameSetup(const QStringList &lines, qsizetype one, qsizetype other)
{
    Fields a = backsightShot(lines, one), b = backsightShot(lines, other);
    if (one == other || a.size() != 6 || b.size() != 6)
        return one == other;
    // Without a distance, the readings may be the same each morning.
    if (a[5].mid(2).toDouble() > 0)
        a[shotCircleField] = b[shotCircleField];
    else if (instrumentHeight(lines, one) != instrumentHeight(lines, other))
        return false;
    return a == b;
}

/// On the other face the reading is half a turn away, in whatever unit it is recorded.
QString circleLike(const QString &reading, const QString &before, const QString &now)
{
    const double apart = reading.mid(2).toDouble() - before.mid(2).toDouble(), half = std::abs(apart);
    if (half < 1e-9)
        return reading.left(2) + now.mid(2);
    constexpr double halfTurns[] = {180, 200, M_PI};
    if (std::ranges::none_of(halfTurns, [half](double turn) { return std::abs(half - turn) < 1e-5; }))
        return reading;
    const double turned = now.mid(2).toDouble() + half;
    const qsizetype decimals = std::max<qsizetype>(0, now.size() - 1 - now.indexOf(u'.'));
    return reading.left(2) + QString::number(turned < 2 * half ? turned : turned - 2 * half, 'f', int(decimals));
}

/// As the records above give its place. Empty for an observed point, which must go on following its observation.
QString stationRecord(const QStringList &lines, qsizetype line, const QString &station)
{
    while (--line >= 0) {
        const Fields fields = lines[line].split(u',');
        const bool isShot = is(lines[line], "SS") || is(lines[line], "TR") || is(lines[line], "OB");
        if (fields.value(isShot ? 2 : 1).mid(2) != station)
            continue;
        if (givesPlace(lines[line]) || is(lines[line], "AP"))
            return "OC,OP" + station + u',' + fields.mid(2).join(u',');
        if (isShot || is(lines[line], "DP"))
            break;
    }
    return {};
}

class Repeats {
public:
    Repeats(const QString &before, const QString &now) : m_before(before.split(u',')), m_now(now.split(u',')) { }

    bool isOfOneKind() const { return m_before.size() == m_now.size() && m_before.first() == m_now.first(); }
    QString follow(const QStringList &lines, qsizetype at) const;

private:
    void take(Fields &fields, int field) const
    {
        if (fields.value(field) == m_before[field])
            fields[field] = m_now[field];
    }
    void followSetup(Fields &fields) const;

    Fields m_before, m_now;
};

void Repeats::followSetup(Fields &fields) const
{
    const bool isStart = fields.first() == u"BK", wasStart = m_before.first() == u"BK";
    take(fields, stationField);
    if (isStart || fields.first() == u"BR" || fields.first() == u"RB")
        take(fields, backsightField);
    if (!isStart && fields.first() != u"BR")
        return;
    if (isStart && wasStart)
        take(fields, shotCircleField); // there it is the azimuth
    const int circle = isStart ? circleField : shotCircleField, edited = wasStart ? circleField : shotCircleField;
    if (fields.size() > circle && m_before[edited] != m_now[edited])
        fields[circle] = circleLike(fields[circle], m_before[edited], m_now[edited]);
}

QString Repeats::follow(const QStringList &lines, qsizetype at) const
{
    const QString &line = lines[at];
    Fields fields = line.split(u',');
    if (m_before.first() == u"LS") {
        if (is(line, "LS") && fields.value(heightField).mid(2).toDouble() == m_before[heightField].mid(2).toDouble())
            fields[heightField] = m_now[heightField];
    } else if (is(line, "OC") && m_before[stationField] != m_now[stationField]) {
        const QString station = stationRecord(lines, at, m_now[stationField].mid(2));
        return station.isEmpty() || fields.value(1) != m_before[stationField] ? line : station;
    } else if (const char *const kinds[] = {"BK", "BR", "SS", "TR", "SK", "RB", "RF", "RE"};
               std::ranges::any_of(kinds, [&](const char *kind) { return fields.first() == QLatin1String(kind); })) {
        followSetup(fields);
    }
    return fields.join(u',');
}

/// Each set-up on a point tells its coordinates again, and would put it back where it was.
QStringList withStationsMoved(QStringList lines, qsizetype line, const Fields &before, const Fields &now)
{
    constexpr int firstCoordinate = 2, coordinates = 3;
    if (before.size() < firstCoordinate + coordinates || before.size() != now.size()
        || before[1].mid(2) != now[1].mid(2))
        return lines;
    for (++line; line < lines.size(); ++line) {
        Fields fields = is(lines[line], "OC") ? lines[line].split(u',') : Fields();
        if (fields.size() < before.size() || fields[1].mid(2) != before[1].mid(2)
            || !std::equal(before.begin() + firstCoordinate, before.begin() + firstCoordinate + coordinates,
                fields.begin() + firstCoordinate))
            continue;
        std::copy_n(now.begin() + firstCoordinate, coordinates, fields.begin() + firstCoordinate);
        lines[line] = fields.join(u',');
    }
    return lines;
}

} // namespace

bool beginsMeanLeg(const QString &line) { return line == QLatin1String("--") + CLoadStr(text::SetupReciprocalNote); }

QStringList withRepeats(const QStringList &lines, const RawEdit &edit)
{
    const bool isInserted = edit.kind == RawEdit::InsertHeights;
    const QString before = isInserted ? recordAbove(lines, edit.line - 1, QLatin1String("LS")) : lines.value(edit.line);
    if (edit.kind == RawEdit::Replace && givesPlace(before) && givesPlace(edit.record()))
        return withStationsMoved(lines, edit.line, before.split(u','), edit.record().split(u','));
    const Repeats repeats(before, edit.record());
    const bool isRepeated = is(before, "LS") || is(before, "BK") || is(before, "BR");
    const qsizetype setup = isRepeated && edit.changesPoints() ? setupOf(lines, edit.line) : -1;
    if (setup < 0 || !repeats.isOfOneKind())
        return lines;
    QStringList changed = lines;
    qsizetype line = edit.line + !isInserted;
    if (!is(before, "LS"))
        for (line = setup; line > 0 && beginningSetup(lines, line - 1) == setup;)
            --line;
    for (; line < lines.size(); ++line) {
        if (const qsizetype next = beginningSetup(lines, line); next >= 0 && !isSameSetup(lines, setup, next))
            break;
        if ((line != edit.line || isInserted) && !isHeightsOfMeanLeg(lines, line))
            changed[line] = repeats.follow(lines, line);
    }
    return changed;
}
