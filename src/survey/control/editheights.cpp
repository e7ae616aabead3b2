#include "survey/control/editheights.h"

#include "foundation/undefined.h"
#include "job/raw/replaynote.h"

#include <QHash>

#include <algorithm>
#include <cmath>

namespace {

constexpr int nameField = 1, measuredField = 2, heightField = 4; // the last is the same in all these records
constexpr QLatin1String roverAntenna("AH,DC2");

template <std::size_t count> bool isOneOf(const QString &line, const char *const (&codes)[count])
{
    return std::ranges::any_of(codes, [&](const char *code) { return line.startsWith(QLatin1String(code) + u','); });
}

bool isPosition(const QString &line) { return isOneOf(line, {"EP", "BP"}); }
bool isMeasured(const QString &line) { return isOneOf(line, {"GS", "GK"}); }
bool isObservation(const QString &line) { return isOneOf(line, {"SS", "TR", "OB", "SK"}); }
bool endsGroup(const QString &line) { return isMeasured(line) || isObservation(line) || isOneOf(line, {"SP", "AP"}); }
/// They stand between a position and its point.
bool isBetween(const QString &line) { return isOneOf(line, {"BL", "CV", "GO"}); }
bool isNote(const QString &line) { return line.startsWith(u"--") || line.startsWith(u"JB,"); }

QString nameOf(const QString &line) { return line.section(u',', nameField, nameField).mid(2).trimmed(); }

double height(const QString &line, int field = heightField)
{
    bool isNumber = false;
    const double value = line.section(u',', field, field).mid(2).toDouble(&isNumber);
    return isNumber ? value : undefined;
}

QString raised(const QString &line, double by, int field = heightField)
{
    QStringList fields = line.split(u',');
    const QString value = fields.value(field).mid(2);
    const qsizetype point = value.indexOf(u'.');
    const int decimals = point < 0 ? 0 : int(value.size() - point - 1);
    fields[field] = fields[field].left(2) + QString::number(height(line, field) + by, 'f', decimals);
    return fields.join(u',');
}

QString foresightOf(const QString &line) { return line.section(u',', 2, 2).mid(2).trimmed(); }

/// The record by which the point of this one was measured; -1 when it was typed, computed or shot.
qsizetype measurementOf(const QStringList &lines, qsizetype line)
{
    QString name = nameOf(lines[line]);
    int takenBack = 0; // steps between which the point was another one
    for (; line >= 0; --line) {
        const QString &record = lines[line];
        const auto note = ReplayNote::read(record.toUtf8());
        if (note && note->name == name && note->kind == ReplayNote::TakeBack)
            ++takenBack;
        if (note && note->name == name && note->kind == ReplayNote::Step && --takenBack < 0)
            return -1;
        if (takenBack > 0)
            continue;
        if (isMeasured(record) && nameOf(record) == name)
            return line;
        if (note && note->kind == ReplayNote::Rename && note->text == name)
            name = note->name;
        else if ((note && note->kind == ReplayNote::Replace && note->name == name)
            || (record.startsWith(u"DP,") && nameOf(record) == name)
            || (isObservation(record) && foresightOf(record) == name))
            return -1;
    }
    return -1;
}

/// The position that belongs to a measured point; -1 for none.
qsizetype positionOf(const QStringList &lines, qsizetype measurement)
{
    for (qsizetype line = measurement - 1; line >= 0 && !endsGroup(lines[line]); --line)
        if (isPosition(lines[line]))
            return line;
    return -1;
}

/// Goes through the records and raises those of a point that was measured with a wrong height, until it ends.
class RaisedPoints {
public:
    RaisedPoints(const QStringList &lines, const RawEdit &edit) : m_lines(lines), m_edit(edit) { }

    /// By the height of one position, or from the edit on by that of the antenna.
    QStringList raise(qsizetype position, double by);
    QStringList raiseAll(double by);

private:
    void read(qsizetype line);
    void readNote(const ReplayNote &note);
    void readPlace(qsizetype line);
    void raiseLine(qsizetype line, double by)
    {
        if (m_edit.kind != RawEdit::Replace || line != m_edit.line)
            m_lines[line] = raised(m_lines[line], by);
    }

    struct Raised {
        double by = 0;
        double before = undefined;
    };
    QStringList m_lines;
    const RawEdit &m_edit;
    QHash<QString, Raised> m_points;
    QHash<QString, QList<Raised>> m_former; // before steps that may be taken back
    QString m_takenBack; // the next record of this point only tells again what it was
    double m_byAntenna = 0;
    double m_byPosition = 0; // of the next point
};

QStringList RaisedPoints::raise(qsizetype position, double by)
{
    raiseLine(position, by);
    m_byPosition = by;
    for (qsizetype line = position + 1; line < m_lines.size(); ++line)
        read(line);
    return m_lines;
}

QStringList RaisedPoints::raiseAll(double by)
{
    m_byAntenna = by;
    for (qsizetype line = m_edit.line + (m_edit.kind == RawEdit::Replace); line < m_lines.size(); ++line)
        read(line);
    return m_lines;
}

void RaisedPoints::read(qsizetype line)
{
    const QString &record = m_lines[line];
    if (record.startsWith(u"--")) {
        if (const auto note = ReplayNote::read(record.toUtf8()))
            readNote(*note);
    } else if (record.startsWith(roverAntenna)) {
        m_byAntenna = 0;
    } else if (isPosition(record)) {
        m_byPosition = record.startsWith(u"EP") ? m_byAntenna : 0;
        if (m_byPosition != 0)
            raiseLine(line, m_byPosition);
    } else if (record.startsWith(u"DP,")) {
        m_points.remove(nameOf(record));
        m_takenBack.clear();
    } else if (isObservation(record)) {
        m_points.remove(foresightOf(record));
        m_byPosition = 0;
    } else if (endsGroup(record) || record.startsWith(u"OC,")) {
        readPlace(line);
    }
}

void RaisedPoints::readNote(const ReplayNote &note)
{
    if (note.kind == ReplayNote::Step) {
        m_former[note.name] << m_points.take(note.name);
    } else if (note.kind == ReplayNote::TakeBack) {
        QList<Raised> &former = m_former[note.name];
        const Raised before = former.isEmpty() ? Raised() : former.takeLast();
        if (before.by != 0)
            m_points[note.name] = before;
        m_takenBack = note.name;
    } else if (note.kind == ReplayNote::Replace) {
        m_points.remove(note.name);
    } else if (note.kind == ReplayNote::Rename && m_points.contains(note.name)) {
        m_points[note.text] = m_points.take(note.name);
    }
}

void RaisedPoints::readPlace(qsizetype line)
{
    const QString record = m_lines[line], name = nameOf(record);
    if (std::exchange(m_takenBack, {}) == name && !name.isEmpty()) {
        m_byPosition = 0;
    } else if (isMeasured(record)) {
        const double by = std::exchange(m_byPosition, 0);
        m_points.remove(name);
        if (by == 0)
            return;
        m_points[name] = {by};
    }
    const auto point = m_points.find(name);
    if (point == m_points.end())
        return;
    // A set-up may repeat coordinates that were corrected since.
    const bool isRepeat = std::abs(height(record) - point->before) < 1e-4;
    if (record.startsWith(u"OC,") && !isRepeat)
        return;
    point->before = height(record);
    raiseLine(line, point->by);
}

} // namespace

QStringList withGnssHeights(const QStringList &lines, const RawEdit &edit)
{
    const QString now = edit.record(),
                  before
        = edit.kind == RawEdit::Replace ? lines.value(edit.line) : recordAbove(lines, edit.line - 1, roverAntenna);
    const double by = height(now) - height(before);
    if (!edit.changesPoints() || now.left(2) != before.left(2) || !(std::abs(by) > 1e-6))
        return lines;
    if (before.startsWith(roverAntenna) && now.startsWith(roverAntenna))
        return RaisedPoints(lines, edit).raiseAll(-by);
    const bool isPoint = (isMeasured(before) || before.startsWith(u"AP,")) && nameOf(before) == nameOf(now);
    const qsizetype measurement = isPoint ? measurementOf(lines, edit.line) : -1;
    const qsizetype position = isPosition(before) ? edit.line : measurement < 0 ? -1 : positionOf(lines, measurement);
    return position < 0 ? lines : RaisedPoints(lines, edit).raise(position, by);
}

RawEdit editOfHeights(const QStringList &lines, qsizetype line)
{
    qsizetype position = line;
    while (position + 1 < lines.size() && (isNote(lines[position]) || lines[position].startsWith(roverAntenna)))
        ++position;
    if (isMeasured(lines[position]) || isBetween(lines[position]))
        position = positionOf(lines, position);
    if (position < 0 || !isPosition(lines[position])) {
        const QString heights = recordAbove(lines, line, QLatin1String("LS"));
        return {RawEdit::InsertHeights, line, heights.isEmpty() ? QStringLiteral("LS,HI0.000,HR0.000") : heights};
    }
    // A base, and a file without the antenna's height, have the height of the position itself.
    const QString antenna = recordAbove(lines, position, roverAntenna);
    return antenna.isEmpty() || lines[position].startsWith(u"BP") ? RawEdit{RawEdit::Replace, position, lines[position]}
                                                                  : RawEdit{RawEdit::InsertHeights, position, antenna};
}

QString withTrueHeight(const QString &before, const QString &heights)
{
    const double by = height(heights, measuredField) - height(before, measuredField);
    const bool isMeasuredOnly = heights.startsWith(u"AH,") && height(heights) == height(before);
    return isMeasuredOnly && std::abs(by) > 1e-6 ? raised(heights, by) : heights;
}
