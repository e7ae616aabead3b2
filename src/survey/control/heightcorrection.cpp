#include "survey/control/heightcorrection.h"

#include "job/notes/recordwords.h"
#include "job/notes/replaynote.h"
#include "job/raw/recordline.h"
#include "job/raw/valuesbypoint.h"

#include <algorithm>
#include <array>
#include <ranges>

namespace {

using Of = MeasuredHeight::Of;

constexpr int measuredField = 2, trueField = 4; // antenna heights in AH records
constexpr int heightField = 4; // in EP records

bool isSightNote(const QString &record) { return record.startsWith(u"--SI,"); }
bool isSight(const QString &record) { return isRecord(record, {"RS", "RE"}); }
bool isPoint(const QString &record) { return isRecord(record, {"SS", "TR", "SK"}) || isSightNote(record); }
bool isUser(const QString &record, Of of)
{
    return of == MeasuredHeight::Antenna ? isRecord(record, "EP") : isPoint(record) || isSight(record);
}

bool isHeights(const QString &record, Of of)
{
    return of == MeasuredHeight::Antenna ? record.startsWith(u"AH,DC2") : isRecord(record, "LS");
}

int fieldOf(Of of)
{
    return of == MeasuredHeight::Instrument ? instrumentField
        : of == MeasuredHeight::Antenna     ? measuredField
                                            : targetField;
}

QString withNumber(const QString &record, int field, double value)
{
    QStringList fields = record.split(u',');
    if (field >= fields.size()) // a damaged record
        return record;
    const qsizetype point = fields[field].indexOf(u'.');
    const int decimals = std::max(3, point < 0 ? 0 : int(fields[field].size() - point - 1));
    const QString more = QString::number(value, 'f', 4);
    fields[field].truncate(2);
    if (isDefined(value))
        fields[field] += decimals == 3 && !more.endsWith(u'0') ? more : QString::number(value, 'f', decimals);
    return fields.join(u',');
}

/// Returns a record of heights with another height. The true height of an antenna changes by the same amount as the
/// measured one.
QString withHeight(const QString &heights, Of of, double height)
{
    const double by = height - numberIn(heights, fieldOf(of));
    const QString right = withNumber(heights, fieldOf(of), height);
    return of == MeasuredHeight::Antenna ? withNumber(right, trueField, numberIn(heights, trueField) + by) : right;
}

/// Divides the records into set-ups. A set-up begins with the heights of its station and backsight, a free station with
/// those of its first sight. Records that repeat a set-up don't begin another one.
class Setups {
public:
    explicit Setups(const QStringList &lines) : m_setups(std::size_t(lines.size()))
    {
        const QString again = ReplayNote{ReplayNote::SameSetup}.line();
        int setup = 0;
        // whether anything was measured in this set-up, and whether its records are being repeated
        bool isMeasured = true, isAgain = false;
        for (qsizetype line = 0; line < lines.size(); ++line) {
            const QString &record = lines[line];
            isAgain = isAgain || record == again;
            if (isMeasured && !isAgain
                && (isRecord(record, "LS") ? isBegun(lines, line) : isRecord(record, {"OC", "BK"}))) {
                ++setup;
                isMeasured = false;
            }
            if (isRecord(record, "BR"))
                isAgain = false;
            isMeasured = isMeasured || isRecord(record, {"SS", "TR", "SK", "RE", "BR"});
            m_setups[std::size_t(line)] = setup;
        }
    }
    /// Returns the lines of the set-up that contains `line`: the first one, and the one after the last.
    std::pair<qsizetype, qsizetype> around(qsizetype line) const
    {
        const auto [first, last] = std::ranges::equal_range(m_setups, m_setups[std::size_t(line)]);
        return {first - m_setups.begin(), last - m_setups.begin()};
    }

private:
    static bool isBegun(const QStringList &lines, qsizetype heights)
    {
        do {
            ++heights;
        } while (heights < lines.size() && isRemark(lines[heights]));
        return heights < lines.size() && isRecord(lines[heights], {"OC", "BK", "RS"});
    }

    std::vector<int> m_setups;
};

double heightAt(const QStringList &lines, qsizetype line, Of of)
{
    while (line >= 0 && !isHeights(lines[line], of))
        --line;
    return line < 0 ? undefined : numberIn(lines[line], fieldOf(of));
}

RecordEdits withInstrumentHeight(const QStringList &lines, qsizetype setup, double height)
{
    RecordEdits edits;
    const auto [first, last] = setupAround(lines, setup);
    for (qsizetype line = first; line < last; ++line) {
        if (isRecord(lines[line], "LS"))
            edits.changed.emplace(line, withHeight(lines[line], MeasuredHeight::Instrument, height));
    }
    return edits;
}

/// Lowers GNSS positions and their points, also where a later coordinate system has placed them. Pairs of a local
/// transformation that were measured there are lowered as well.
class LoweredPositions {
public:
    LoweredPositions(const QStringList &lines, RecordEdits &edits) : m_lines(lines), m_edits(edits) { }

    void lower(const std::map<qsizetype, double> &positions)
    {
        for (qsizetype line = positions.empty() ? m_lines.size() : positions.begin()->first; line < m_lines.size();
             ++line) {
            const auto by = positions.find(line);
            const QByteArray record = m_lines[line].toUtf8();
            const auto given = m_points.read(record);
            m_pairs.readNote(record);
            if (isRecord(m_lines[line], "EP")) {
                m_by = by == positions.end() ? 0 : by->second;
                lower(line, heightField, m_by);
            } else if (isRecord(m_lines[line], {"GS", "GK"})) {
                const Lowered point{m_lines[line], std::exchange(m_by, 0)};
                if (given)
                    m_points.insert(m_points.name, point);
                lower(line, elevationField, point.by);
            } else if (given == ReplayNote::Keep && !isTypedPlace(m_lines, line)) {
                lower(line, elevationField, m_points.value(m_points.name).by);
            } else if (given) {
                m_points.remove(m_points.name); // its coordinates were given later
            } else if (isRecord(m_lines[line], "RP")) {
                readPair(line);
            }
            m_isPairGiven = isRecord(m_lines[line], "CT") || (m_isPairGiven && isRemark(m_lines[line]));
        }
    }

private:
    struct Lowered {
        QString record;
        double by = 0;
    };

    void lower(qsizetype line, int field, double by)
    {
        if (const double lowered = numberIn(m_lines[line], field) - by; by != 0 && isDefined(lowered))
            m_edits.changed[line] = withNumber(m_lines[line], field, lowered);
    }
    /// Lowers a pair of the local transformation with its position. Without a CT record above it, it is a known pair in
    /// another coordinate system.
    void readPair(qsizetype line)
    {
        const QString &record = m_lines[line], name = ::fieldOf(record, 1).trimmed();
        const auto known = m_pairs.constFind(name);
        double by = std::exchange(m_by, 0);
        for (const Lowered &point : std::as_const(m_points))
            if (by == 0 && m_isPairGiven && point.by != 0 && hasCoordinatesOf(point.record, record))
                by = point.by;
        if (by == 0 && known != m_pairs.cend() && (!m_isPairGiven || known->record == record))
            by = known->by;
        m_pairs.insert(name, {record, by});
        lower(line, elevationField, by);
    }
    static bool hasCoordinatesOf(const QString &point, const QString &pair)
    {
        constexpr double rounding = 0.0001;
        return std::ranges::all_of(std::array{2, 3, elevationField},
            [&](int field) { return std::abs(numberIn(point, field) - numberIn(pair, field)) <= rounding; });
    }
    const QStringList &m_lines;
    RecordEdits &m_edits;
    double m_by = 0; // how much the last position was lowered, until its point or pair follows
    ValuesByPoint<Lowered> m_points, m_pairs; // a pair may have been taken from one of the points
    bool m_isPairGiven = false; // a CT record, which gives the usage of a pair, stands above
};

} // namespace

std::pair<qsizetype, qsizetype> setupAround(const QStringList &lines, qsizetype line)
{
    return Setups(lines).around(line);
}

HeightGroup measuredIn(const QStringList &lines, qsizetype line, const MeasuredHeight &known)
{
    const auto heightOf
        = [&](Of of) { return known.of == of && isDefined(known.height) ? known.height : heightAt(lines, line, of); };
    if (isRecord(lines[line], {"OC", "BK", "BR"}))
        return {MeasuredHeight::Instrument, heightOf(MeasuredHeight::Instrument), {line}};
    // Remarks and heights before a measurement belong to it. So do the statistics after it.
    while (line < lines.size() - 1 && (isRemark(lines[line]) || isRecord(lines[line], {"LS", "AH"}))
        && !isSightNote(lines[line]))
        ++line;
    if (isRecord(lines[line], {"GS", "GK", "BL", "CV", "GO"})) {
        do {
            --line;
        } while (line >= 0 && (isRemark(lines[line]) || isRecord(lines[line], {"BL", "CV", "GO"})));
        if (line < 0 || !isRecord(lines[line], "EP"))
            return {};
    }
    const Of of = isRecord(lines[line], "EP") ? MeasuredHeight::Antenna : MeasuredHeight::Target;
    const double height = isUser(lines[line], of) ? heightOf(of) : undefined;
    return isDefined(height) ? HeightGroup{of, height, {line}} : HeightGroup();
}

QString pointMeasuredIn(const QStringList &lines, qsizetype line)
{
    const QString &record = lines[line];
    if (isRecord(record, {"SS", "TR", "SK"}))
        return ::fieldOf(record, 2).trimmed();
    while (isRecord(lines[line], "EP") && line < lines.size() - 1) {
        do {
            ++line;
        } while (line < lines.size() - 1 && !isRecord(lines[line], {"GS", "GK", "EP"}));
        return isRecord(lines[line], {"GS", "GK"}) ? ::fieldOf(lines[line], 1).trimmed() : QString();
    }
    return isRecord(record, "RE") ? QString() : ::fieldOf(isSightNote(record) ? record.sliced(2) : record, 1).trimmed();
}

HeightGroup instrumentOf(const QStringList &lines, qsizetype line)
{
    const int step = isRecord(lines[line], "RS") ? 1 : -1; // the sights of a free station stand above its set-up
    while (line >= 0 && line < lines.size() && !isRecord(lines[line], "BK"))
        line += step;
    return line < 0 || line == lines.size() ? HeightGroup() : measuredIn(lines, line);
}

RecordEdits withHeight(const QStringList &lines, const HeightGroup &run, double height)
{
    if (run.of == MeasuredHeight::Instrument)
        return withInstrumentHeight(lines, run.last(), height);
    RecordEdits edits;
    std::map<qsizetype, double> lowered;
    QString recorded, corrected; // the heights that apply here, as recorded and as corrected
    qsizetype unused = -1; // line of the last record of heights, while no measurement has used it; otherwise -1
    for (qsizetype line = 0; line < lines.size(); ++line) {
        const QString &record = lines[line];
        if (isHeights(record, run.of)) {
            recorded = corrected = record;
            unused = line;
        }
        if (isRecord(record, "BR")) // the backsight shot keeps its heights, so their record can't be changed
            unused = -1;
        if (!isUser(record, run.of) || recorded.isEmpty())
            continue;
        const bool isWrong = std::ranges::binary_search(run.lines, line);
        const QString right = isWrong ? withHeight(recorded, run.of, height) : recorded;
        if (right != corrected && unused >= 0)
            edits.changed[unused] = right;
        else if (right != corrected)
            edits.inserted[aboveNotes(lines, line)] = right;
        corrected = right;
        unused = -1;
        if (isWrong && run.of == MeasuredHeight::Antenna)
            lowered.emplace(line, height - numberIn(recorded, measuredField));
    }
    LoweredPositions(lines, edits).lower(lowered);
    return edits;
}

RecordEdits lowerPosition(const QStringList &lines, qsizetype record, double by)
{
    RecordEdits edits;
    if (const HeightGroup run = measuredIn(lines, record, {MeasuredHeight::Antenna, 0}); !run.lines.empty())
        LoweredPositions(lines, edits).lower({{run.last(), by}});
    return edits;
}

RecordEdits withAntenna(const QStringList &lines, qsizetype heights, const QString &record)
{
    const auto change = [&](int field) { return numberIn(record, field) - numberIn(lines[heights], field); };
    const bool isTrueTyped = change(trueField) != 0;
    const double by = change(isTrueTyped ? trueField : measuredField);
    RecordEdits edits;
    edits.changed[heights] = isTrueTyped ? record : withNumber(record, trueField, numberIn(record, trueField) + by);
    std::map<qsizetype, double> lowered;
    for (qsizetype line = heights + 1; line < lines.size() && !isHeights(lines[line], MeasuredHeight::Antenna);
         ++line) {
        if (isUser(lines[line], MeasuredHeight::Antenna))
            lowered.emplace(line, by);
    }
    LoweredPositions(lines, edits).lower(lowered);
    return edits;
}

RecordEdits withPrismConstant(const QStringList &lines, const HeightGroup &run, double by)
{
    RecordEdits edits;
    for (const qsizetype line : run.lines) {
        const int field = isRecord(lines[line], {"SS", "TR", "SK"}) ? 5 : 4;
        if (numberIn(lines[line], field) > 0)
            edits.changed[line] = withNumber(lines[line], field, numberIn(lines[line], field) + by);
    }
    return edits;
}
