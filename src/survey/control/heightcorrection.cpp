#include "survey/control/heightcorrection.h"

#include "job/notes/recordwords.h"
#include "job/notes/replaynote.h"
#include "job/raw/recordline.h"

#include <algorithm>
#include <ranges>

namespace {

using Of = MeasuredHeight::Of;

constexpr int measuredField = 2, trueField = 4; // of AH
constexpr int heightField = 4; // of EP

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
    const qsizetype point = fields[field].indexOf(u'.');
    const int decimals = std::max(3, point < 0 ? 0 : int(fields[field].size() - point - 1));
    const QString more = QString::number(value, 'f', 4);
    fields[field] = fields[field].left(2)
        + (decimals == 3 && !more.endsWith(u'0') ? more : QString::number(value, 'f', decimals));
    return fields.join(u',');
}

/// The antenna's true height follows the measured one.
QString withHeight(const QString &heights, Of of, double height)
{
    const double by = height - numberIn(heights, fieldOf(of));
    const QString right = withNumber(heights, fieldOf(of), height);
    return of == MeasuredHeight::Antenna ? withNumber(right, trueField, numberIn(heights, trueField) + by) : right;
}

/// A set-up begins with the heights of its station and backsight, and a free station with those of its first sight.
/// One that is told again has not begun anew.
class Setups {
public:
    explicit Setups(const QStringList &lines) : m_setups(std::size_t(lines.size()))
    {
        const QString again = ReplayNote{ReplayNote::SameSetup}.line();
        int setup = 0;
        bool isMeasured = true, isAgain = false; // anything since the last one began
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
    int operator[](qsizetype line) const { return m_setups[std::size_t(line)]; }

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
    const Setups setups(lines);
    for (qsizetype line = 0; line < lines.size(); ++line) {
        if (setups[line] == setups[setup] && isRecord(lines[line], "LS"))
            edits.changed.emplace(line, withHeight(lines[line], MeasuredHeight::Instrument, height));
    }
    return edits;
}

/// The receiver stood lower by so much, and so did its point, also where a later coordinate system has put that.
void lowerPosition(const QStringList &lines, qsizetype position, double by, RecordEdits &edits)
{
    edits.changed[position] = withNumber(lines[position], heightField, numberIn(lines[position], heightField) - by);
    qsizetype point = position + 1;
    while (point < lines.size() && !isRecord(lines[point], {"GS", "GK", "EP"}))
        ++point;
    if (point == lines.size() || isRecord(lines[point], "EP"))
        return;
    const QString name = ::fieldOf(lines[point], 1);
    const auto isGiven = [&](qsizetype line) {
        const auto note = line > 0 ? ReplayNote::read(lines[line - 1].toUtf8()) : std::nullopt;
        return note && note->name == name.trimmed() && !note->isOfPosition();
    };
    for (qsizetype line = point; line < lines.size(); ++line) {
        const bool isOfPoint = ::fieldOf(lines[line], 1) == name;
        if (line > point && isOfPoint && (isRecord(lines[line], {"GS", "SP", "DP"}) || isGiven(line)))
            return; // another point, or given since
        if (isOfPoint && (line == point || isRecord(lines[line], "AP")))
            edits.changed[line] = withNumber(lines[line], elevationField, numberIn(lines[line], elevationField) - by);
    }
}

} // namespace

MeasuredRun measuredIn(const QStringList &lines, qsizetype line)
{
    if (isRecord(lines[line], {"OC", "BK", "BR"}))
        return {MeasuredHeight::Instrument, heightAt(lines, line, MeasuredHeight::Instrument), {line}};
    // What stands around a measurement belongs to it, such as its statistics or the heights before it.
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
    const double height = isUser(lines[line], of) ? heightAt(lines, line, of) : undefined;
    return isDefined(height) ? MeasuredRun{of, height, {line}} : MeasuredRun();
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

MeasuredRun instrumentOf(const QStringList &lines, qsizetype line)
{
    const int step = isRecord(lines[line], "RS") ? 1 : -1; // above the set-up of a free station
    while (line >= 0 && line < lines.size() && !isRecord(lines[line], "BK"))
        line += step;
    return line < 0 || line == lines.size() ? MeasuredRun() : measuredIn(lines, line);
}

RecordEdits withHeight(const QStringList &lines, const MeasuredRun &run, double height)
{
    if (run.of == MeasuredHeight::Instrument)
        return withInstrumentHeight(lines, run.last(), height);
    RecordEdits edits;
    QString told, written; // heights in force before and after
    qsizetype unused = -1; // the last record of heights, with which nothing was measured yet
    for (qsizetype line = 0; line < lines.size(); ++line) {
        const QString &record = lines[line];
        if (isHeights(record, run.of)) {
            told = written = record;
            unused = line;
        }
        if (isRecord(record, "BR")) // the backsight keeps its own
            unused = -1;
        if (!isUser(record, run.of) || told.isEmpty())
            continue;
        const bool isWrong = std::ranges::binary_search(run.lines, line);
        const QString right = isWrong ? withHeight(told, run.of, height) : told;
        if (right != written && unused >= 0)
            edits.changed[unused] = right;
        else if (right != written)
            edits.inserted[aboveNotes(lines, line)] = right;
        written = right;
        unused = -1;
        if (isWrong && run.of == MeasuredHeight::Antenna)
            lowerPosition(lines, line, height - numberIn(told, measuredField), edits);
    }
    return edits;
}

RecordEdits withPositionLowered(const QStringList &lines, qsizetype position, double by)
{
    RecordEdits edits;
    lowerPosition(lines, position, by, edits);
    return edits;
}

RecordEdits withAntenna(const QStringList &lines, qsizetype heights, const QString &record)
{
    const auto change = [&](int field) { return numberIn(record, field) - numberIn(lines[heights], field); };
    const bool isTrueTyped = change(trueField) != 0;
    const double by = change(isTrueTyped ? trueField : measuredField);
    RecordEdits edits;
    edits.changed[heights] = isTrueTyped ? record : withNumber(record, trueField, numberIn(record, trueField) + by);
    for (qsizetype line = heights + 1; line < lines.size() && !isHeights(lines[line], MeasuredHeight::Antenna);
         ++line) {
        if (isUser(lines[line], MeasuredHeight::Antenna))
            lowerPosition(lines, line, by, edits);
    }
    return edits;
}

RecordEdits withPrismConstant(const QStringList &lines, const MeasuredRun &run, double by)
{
    RecordEdits edits;
    for (const qsizetype line : run.lines) {
        const int field = isRecord(lines[line], {"SS", "TR", "SK"}) ? 5 : 4;
        if (numberIn(lines[line], field) > 0)
            edits.changed[line] = withNumber(lines[line], field, numberIn(lines[line], field) + by);
    }
    return edits;
}
