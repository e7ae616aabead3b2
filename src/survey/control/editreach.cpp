#include "survey/control/editreach.h"

#include "coordsys/localtransformation.h"
#include "foundation/geometry/cogorecords.h"
#include "foundation/text.h"
#include "job/raw/computednote.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawlines.h"
#include "job/raw/replaynote.h"
#include "survey/control/editrepeats.h"
#include "survey/control/recordline.h"
#include "text_control.h"
#include "text_job.h"

#include <QSet>

#include <utility>

namespace {

QString field(const RawFields &fields, int index, const char (&key)[3])
{
    QString text;
    fields.text(index, key, text);
    return text.trimmed();
}

/// The name of the point that the record puts in its place; a set-up only repeats its station.
QString givenPoint(const QString &line)
{
    const QByteArray record = line.toUtf8();
    const RawFields fields(record);
    if (fields.is("SS") || fields.is("TR") || fields.is("OB"))
        return field(fields, 2, "FP");
    return fields.is("SP") || fields.is("GS") || fields.is("AP") ? field(fields, 1, "PN") : QString();
}

bool isGivenElsewhere(const QString &name, const QStringList &lines, qsizetype edited)
{
    for (qsizetype line = 0; line < lines.size(); ++line) {
        if (line != edited && givenPoint(lines[line]) == name)
            return true;
    }
    return false;
}

/// Follows a change from record to record.
class Reach {
public:
    explicit Reach(bool isInstrumentRaised) : m_isInstrumentRaised(isInstrumentRaised) { }
    void read(const QByteArray &line, bool isEdited);
    const QStringList &held() const { return m_held; }

private:
    void readComment(const QString &comment);
    void readComputed(const ComputedNote &note);
    void readLeg(const QString &end, bool isEdited);
    void readAdjusted(const QString &name);
    void readCoordinates(const RawFields &fields, const QString &name, bool isEdited);
    void hold(const QString &name);
    void rename(const QString &oldName, const QString &newName);
    void takeBackStep(const QString &name);
    bool isSetupChanged() const
    {
        return m_areHeightsChanged || m_isOrientationChanged || m_changed.contains(m_station)
            || m_changed.contains(m_backsight);
    }

    const bool m_isInstrumentRaised; // and not only the target
    QSet<QString> m_changed;
    QHash<QString, QList<bool>> m_wereChanged; // before each step that was not taken back
    QStringList m_held;
    QSet<QString> m_computed; // from what has changed, by the records that come next
    QString m_station, m_backsight, m_editedPoint;
    bool m_areHeightsChanged = false, m_isOrientationChanged = false;
    bool m_isResection = false, m_isResectionChanged = false; // its station is the next stored point
    bool m_isRepeated = false; // the next point is only told again
    QString m_replaced; // the next record gives it, also when that is a stake

    bool m_isLegChanged = false; // the last one
    bool m_isMeanLeg = false; // the next one
    QString m_raisedStation; // whose elevation rests on the heights of the set-up that comes next
    bool m_isBenchmarkChanged = false; // its station is the next adjusted point
    bool m_isTraverseChanged = false; // a leg or a closing point, and so the shares of all in the misclosure
    bool m_isAdjustment = false;
    QStringList m_adjusted; // by it
};

/// What the comment says after the words of this text; empty for another comment.
QString toldBy(int text, const QString &comment)
{
    const QString words = QLatin1String("--") + CLoadStr(text).section(u'%', 0, 0);
    return comment.startsWith(words) ? comment.mid(words.size()) : QString();
}

void Reach::hold(const QString &name)
{
    if (!m_held.contains(name))
        m_held << name;
}

void Reach::rename(const QString &oldName, const QString &newName)
{
    if (m_changed.remove(oldName))
        m_changed << newName;
    if (m_held.removeAll(oldName))
        m_held << newName;
    if (m_editedPoint == oldName)
        m_editedPoint = newName;
    m_wereChanged.insert(newName, m_wereChanged.take(oldName));
}

void Reach::takeBackStep(const QString &name)
{
    QList<bool> &steps = m_wereChanged[name];
    if (steps.isEmpty())
        return;
    m_isRepeated = true;
    if (steps.takeLast())
        m_changed << name;
    else
        m_changed.remove(name);
}

void Reach::readComment(const QString &comment)
{
    const auto is = [&comment](int text) { return comment == QLatin1String("--") + CLoadStr(text); };
    if (beginsMeanLeg(comment)) {
        m_isMeanLeg = true;
    } else if (is(text::TravCloseTitle)) {
        m_isTraverseChanged = m_isAdjustment = false;
        m_adjusted.clear();
    } else if (is(text::TravCoordinatesNote) || is(text::TravAnglesNote) || is(text::TravElevationsNote)) {
        m_isAdjustment = true;
    } else if (m_changed.contains(toldBy(text::TravPointNote, comment))
        || m_changed.contains(toldBy(text::TravStationNote, comment))) {
        m_isTraverseChanged = true;
    }
}

void Reach::readComputed(const ComputedNote &note)
{
    const auto isMoved = [this](const QString &base) { return m_changed.contains(base) || m_held.contains(base); };
    if (std::ranges::any_of(note.bases, isMoved))
        m_computed << note.point;
}

void Reach::readLeg(const QString &end, bool isEdited)
{
    if (!std::exchange(m_isMeanLeg, false)) {
        m_isLegChanged = isEdited || m_areHeightsChanged;
        return;
    }
    m_raisedStation = end;
    if (m_isLegChanged)
        hold(end);
}

void Reach::readAdjusted(const QString &name)
{
    const bool isHeld = std::exchange(m_isBenchmarkChanged, false) || m_changed.contains(name);
    if (!m_isAdjustment) {
        if (isHeld)
            hold(name);
        return;
    }
    m_adjusted << name;
    m_isTraverseChanged |= isHeld || m_held.contains(name);
    if (m_isTraverseChanged) {
        for (const QString &adjusted : std::exchange(m_adjusted, {}))
            hold(adjusted);
    }
}

void Reach::read(const QByteArray &line, bool isEdited)
{
    if (const auto computed = ComputedNote::read(line))
        return readComputed(*computed);
    if (line.startsWith("--") && !ReplayNote::isNote(line))
        return readComment(recordText(line));
    const RawFields fields(line);
    const bool isShot = fields.is("SS") || fields.is("TR")
        || (fields.is("SK") && !m_replaced.isEmpty() && m_replaced == field(fields, 2, "FP"));
    if (!fields.is("JB") && !fields.is("LS")) // heights go in above the note in the end
        m_replaced.clear();
    if (const auto note = ReplayNote::isNote(line) ? ReplayNote::read(line) : std::nullopt) {
        m_replaced = note->kind == ReplayNote::Replace ? note->name : QString();
        m_isRepeated = note->kind == ReplayNote::Keep || note->kind == ReplayNote::Rename;
        if (note->kind == ReplayNote::Restore)
            m_held.removeAll(note->name);
        else if (note->kind == ReplayNote::Rename)
            rename(note->name, note->text);
        else if (note->kind == ReplayNote::Step)
            m_wereChanged[note->name] << m_changed.contains(note->name);
        else if (note->kind == ReplayNote::TakeBack)
            takeBackStep(note->name);
    } else if (fields.is("LS")) {
        m_areHeightsChanged = isEdited;
    } else if (fields.is("BK") || fields.is("BR")) {
        m_isOrientationChanged = isEdited || (m_isOrientationChanged && fields.is("BR")); // both tell one set-up
        m_station = field(fields, 1, "OP");
        m_backsight = field(fields, 2, "BP");
        if (std::exchange(m_raisedStation, {}) == m_station && m_areHeightsChanged)
            hold(m_station);
    } else if (isShot) {
        if (isEdited || isSetupChanged())
            m_changed << field(fields, 2, "FP");
        else
            m_changed.remove(field(fields, 2, "FP"));
        if (fields.is("TR"))
            readLeg(field(fields, 2, "FP"), isEdited);
    } else if (fields.is("OB")) { // drawn from another point, which takes it along
        if (isEdited || m_changed.contains(field(fields, 1, "OP")))
            m_changed << field(fields, 2, "FP");
        else
            m_changed.remove(field(fields, 2, "FP"));
    } else if (fields.is("RE")) {
        m_isBenchmarkChanged = isEdited || m_areHeightsChanged;
    } else if (fields.is("SK") && (isEdited || isSetupChanged())) {
        hold(field(fields, 2, "FP"));
    } else if (fields.is("RS")) {
        m_isResection = true;
        m_isResectionChanged |= isEdited || m_areHeightsChanged || m_changed.contains(field(fields, 1, "PN"));
    } else if (fields.is("OC")) {
        readCoordinates(fields, field(fields, 1, "OP"), isEdited);
    } else if (fields.is("SP") || fields.is("GS") || fields.is("AP")) {
        if (!std::exchange(m_isRepeated, false) || isEdited)
            readCoordinates(fields, field(fields, 1, "PN"), isEdited);
    }
}

void Reach::readCoordinates(const RawFields &fields, const QString &name, bool isEdited)
{
    if (isEdited) {
        m_changed << name;
        m_editedPoint = fields.is("AP") ? QString() : name;
    } else if (fields.is("AP")) {
        readAdjusted(name);
    } else if (fields.is("OC") && name == m_editedPoint) {
        hold(name);
    } else if (!fields.is("OC")) {
        m_changed.remove(name);
        if (std::exchange(m_isResection, false) && m_isInstrumentRaised)
            m_raisedStation = name;
        if (std::exchange(m_isResectionChanged, false) || m_computed.remove(name))
            hold(name);
    }
}

} // namespace

/// Where a set-up has got another station, the record tells that one's place, but does not move it.
static bool isOtherStation(const QString &record, const QString &before)
{
    return record.startsWith(u"OC,") && record.section(u',', 1, 1) != before.section(u',', 1, 1);
}

/// Nothing for records without coordinates.
static std::optional<Pnt> placeIn(const QString &line)
{
    const QByteArray record = line.toUtf8();
    const RawFields fields(record);
    Pnt place;
    const bool isPlace = isRecord(line, {"GS", "GK", "AP", "RP"}) && fields.number(2, "N ", place.y)
        && fields.number(3, "E ", place.x) && fields.number(4, "EL", place.z);
    return isPlace ? std::optional(place) : std::nullopt;
}

QStringList pairsOutOfReach(const QStringList &lines, const QStringList &changed, const RawEdit &edit)
{
    if (!edit.changesPoints())
        return {};
    constexpr double rounding = 0.001;
    const auto lineAfter = [&](qsizetype line) {
        return edit.kind == RawEdit::Replace && line == edit.line ? edit.record() : changed[line];
    };
    QList<Pnt> corrected;
    QMap<QString, bool> pairs; // as they were recorded last
    bool isConverted = false; // the next pair is only told again, in another coordinate system
    bool isOfOtherSystem = false, isOfOtherGeoid = false; // than its record names from now on
    const auto isRenamed
        = [&](qsizetype line, int field) { return fieldOf(lineAfter(line), field) != fieldOf(lines[line], field); };
    for (qsizetype line = 0; line < lines.size(); ++line) {
        if (isRecord(lines[line], "CS"))
            isOfOtherSystem = isRenamed(line, 3);
        else if (isRecord(lines[line], "VA"))
            isOfOtherGeoid = isRenamed(line, 7);
        isConverted = isRecord(lines[line], {"CS", "VA"})
            || (isConverted && (isRecord(lines[line], "RP") || lines[line].startsWith("--")));
        if (isRecord(lines[line], "CT") && fieldOf(lines[line], 2) == QString::number(PairDeleted))
            pairs.remove(fieldOf(lines[line], 1));
        const bool isPair = isRecord(lines[line], "RP");
        const auto before = isPair || lineAfter(line) != lines[line] ? placeIn(lines[line]) : std::nullopt;
        if (!before)
            continue;
        if (isPair) {
            const auto isOfPair = [&before](const Pnt &place) { return place.IsNear(*before, rounding); };
            bool &isHeld = pairs[fieldOf(lines[line], 1)];
            isHeld = isOfOtherSystem || isOfOtherGeoid || (isConverted && isHeld)
                || std::ranges::any_of(corrected, isOfPair);
        } else if (const auto now = placeIn(lineAfter(line)); !now || !now->IsNear(*before, rounding)) {
            corrected << *before;
        }
    }
    return pairs.keys(true);
}

QStringList pointsOutOfReach(const QStringList &lines, const QStringList &changed, const RawEdit &edit)
{
    if (!edit.changesPoints())
        return {};
    const QString before = recordAbove(lines, edit.line, QLatin1String("LS"));
    Reach reach(before.section(u',', 1, 1) != edit.record().section(u',', 1, 1));
    for (qsizetype line = 0; line < lines.size(); ++line) {
        if (line == edit.line && edit.kind == RawEdit::InsertHeights)
            reach.read(edit.record().toUtf8(), true);
        const bool isEdited = edit.changesLine(line);
        const bool isRepeat = changed[line] != lines[line] && !isOtherStation(changed[line], lines[line]);
        reach.read(changed[line].toUtf8(), isEdited || isRepeat);
    }
    return reach.held();
}

QString pointWithoutRecord(const QStringList &lines, const RawEdit &edit)
{
    const QString name = edit.kind == RawEdit::Replace ? givenPoint(lines.value(edit.line)) : QString();
    if (name.isEmpty() || givenPoint(edit.record()) == name)
        return {};
    return isGivenElsewhere(name, lines, edit.line) ? QString() : name;
}

QStringList newSetupPoints(const QStringList &lines, const RawEdit &edit)
{
    const QByteArray before = lines.value(edit.line).toUtf8(), now = edit.record().toUtf8();
    const RawFields old(before), fields(now);
    if (edit.kind != RawEdit::Replace || now.startsWith("--") || fields.is("OC"))
        return {};
    QStringList names;
    const QString station = field(fields, 1, "OP"), backsight = field(fields, 2, "BP");
    if (station != field(old, 1, "OP"))
        names << station;
    if (backsight != field(old, 2, "BP") && backsight != u"0") // the records' word for a set-up by azimuth
        names << backsight;
    names.removeIf([&](const QString &name) { return isGivenElsewhere(name, lines, edit.line); });
    return names;
}
