#include "job/raw/measuredheight.h"

#include "job/footing/namedpoints.h"
#include "job/notes/basenote.h"
#include "job/notes/checknote.h"
#include "job/notes/formerfilenote.h"
#include "job/notes/keptelevation.h"
#include "job/notes/recordwords.h"
#include "job/notes/sightnote.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"
#include "job/raw/rawwriter.h"

#include <QSet>

#include <algorithm>
#include <unordered_map>

namespace {

/// Goes through the records and follows some points by their names. The others cost next to nothing, so that this can
/// be asked whenever a point is shown.
class HeightSearch {
public:
    explicit HeightSearch(const QSet<QString> &names) : m_names(names) { }
    void read(qint64 line, QByteArrayView record);
    /// Also those that the points had before. With more than it was asked for, the records must be read again.
    const QSet<QString> &names() const { return m_names; }
    std::optional<MeasuredHeight> heightOf(const QString &name) const;

private:
    void readComment(QByteArrayView record);
    QString pointIn(QByteArrayView record) const;
    void readPoint(qint64 line, QByteArrayView record, const QString &name);
    void readSetup(qint64 line, const RawFields &fields);
    void readBase(qint64 line, const RawFields &fields);
    std::optional<MeasuredHeight> measuredBy(qint64 line, const RawFields &fields, const QString &name) const;

    QSet<QString> m_names;
    NamedPoints m_points;
    std::unordered_map<NamedPoints::Value, MeasuredHeight> m_heights;
    QHash<QString, MeasuredHeight> m_stations, m_backsights, m_bases; // of the last set-up
    QByteArray m_target, m_antenna, m_baseAntenna; // the records in force
    qint64 m_position = 0; // of the next point
    std::optional<ReplayNote> m_note, m_nextNote; // on the next record, and on the one after it
    std::optional<SightNote> m_sight;
    QString m_keptElevation; // of this point, by the next record
    bool m_isMean = false;
    qint64 m_resection = 0, m_benchmark = 0; // the last sight, by which the next point, a station, is found or raised
    bool m_isOfBase = false; // the next position is that of its mark, which a new file tells like a rover's
    bool m_isLaterFile = false;
    QSet<QString> m_given; // since it began
};

bool isOne(QByteArrayView record, std::initializer_list<const char *> codes)
{
    return record.size() > 3 && std::ranges::any_of(codes, [record](const char *code) {
        return record[0] == code[0] && record[1] == code[1];
    });
}

void HeightSearch::readComment(QByteArrayView record)
{
    if (const auto base = readHeardBase(record))
        m_isOfBase = base->isMark;
    else if (recordWords::isComment(record, recordWords::reciprocalLeg))
        m_isMean = true;
    else if (CheckNote::isNote(record))
        m_position = 0;
    else if (record.startsWith("--SI,"))
        m_sight = SightNote::read(record);
    else if (isFormerFileNote(record)) {
        m_isLaterFile = true;
        m_given.clear();
    }
    if (const QString kept = keptElevationIn(record); !kept.isEmpty())
        m_keptElevation = kept;
    if (!ReplayNote::isNote(record))
        return;
    m_note = ReplayNote::read(record);
    if (!m_note)
        return;
    if (m_note->kind == ReplayNote::Rename) {
        m_note->text = inRecord(m_note->text);
        if (m_names.contains(m_note->text))
            m_names.insert(m_note->name);
        for (auto *setups : {&m_stations, &m_backsights, &m_bases}) {
            setups->remove(m_note->text);
            if (setups->contains(m_note->name))
                setups->insert(m_note->text, setups->take(m_note->name));
        }
    }
    if (m_names.contains(m_note->name) && !m_points.read(*m_note))
        m_note->kind = ReplayNote::Replace; // of a step that is in no record
}

/// Empty for a record that gives none.
QString HeightSearch::pointIn(QByteArrayView record) const
{
    const bool isShot = isOne(record, {"SS", "TR", "SK", "OB"});
    if (!isShot && !isOne(record, {"SP", "GS", "GK", "AP", "DP"}))
        return {};
    const qsizetype begin = (isShot ? record.indexOf(',', 3) + 1 : 3) + 2, end = record.indexOf(',', begin);
    return begin < 5 ? QString() : recordText(record.sliced(begin, (end < 0 ? record.size() : end) - begin)).trimmed();
}

void HeightSearch::read(qint64 line, QByteArrayView record)
{
    if (record.startsWith("--"))
        return readComment(record);
    if (record.startsWith("JB,"))
        return;
    if (record.startsWith("LS,"))
        m_target = record.toByteArray();
    else if (record.startsWith("AH,DC2"))
        m_antenna = record.toByteArray();
    else if (record.startsWith("AH,DC1"))
        m_baseAntenna = record.toByteArray();
    else if (record.startsWith("BP,"))
        readBase(line, RawFields(record));
    else if (record.startsWith("EP,"))
        m_position = std::exchange(m_isOfBase, false) ? 0 : line;
    else if (isOne(record, {"BK", "BR"}))
        readSetup(line, RawFields(record));
    else if (const QString name = pointIn(record); m_names.contains(name))
        readPoint(line, record, name);
    if (isOne(record, {"GS", "GK", "SS", "TR", "SK"})) {
        m_position = 0;
        m_isMean = false;
    }
    if (!record.startsWith("LS,")) {
        m_resection = record.startsWith("RS,") ? line : 0;
        m_benchmark = record.startsWith("RE,") ? line : 0;
    }
    m_note = std::exchange(m_nextNote, std::nullopt);
    m_sight.reset();
    m_keptElevation.clear();
}

void HeightSearch::readSetup(qint64 line, const RawFields &fields)
{
    const RawFields heights(m_target);
    const auto note = [&](auto &setups, int point, const char(&key)[3], MeasuredHeight found, const char(&height)[3]) {
        QString name;
        if (fields.text(point, key, name) && m_names.contains(name.trimmed())
            && heights.number(found.of == MeasuredHeight::Instrument ? 1 : 2, height, found.height)
            && isDefined(found.height))
            setups.insert(name.trimmed(), found);
    };
    double distance = 0;
    if (fields.is("BK"))
        note(m_stations, 1, "OP", {.of = MeasuredHeight::Instrument, .line = line}, "HI");
    else if (fields.number(5, "SD", distance) && distance > 0) // to a prism
        note(m_backsights, 2, "BP", {.of = MeasuredHeight::Backsight, .line = line}, "HR");
}

void HeightSearch::readBase(qint64 line, const RawFields &fields)
{
    m_position = 0;
    QString name;
    MeasuredHeight found{.of = MeasuredHeight::Base, .line = line};
    if (fields.text(1, "PN", name) && m_names.contains(name.trimmed())
        && RawFields(m_baseAntenna).number(2, "MA", found.height) && isDefined(found.height))
        m_bases.insert(name.trimmed(), found);
}

void HeightSearch::readPoint(qint64 line, QByteArrayView record, const QString &name)
{
    const RawFields fields(record);
    const auto isNoted = [&](ReplayNote::Kind kind) { return m_note && m_note->kind == kind && m_note->name == name; };
    if (fields.is("DP")) {
        if (isNoted(ReplayNote::Rename)) {
            m_nextNote = ReplayNote{ReplayNote::Keep, m_note->text};
            return;
        }
        m_points.remove(name);
        for (auto *setups : {&m_stations, &m_backsights, &m_bases})
            setups->remove(name);
        return;
    }
    const bool isOther = isNoted(ReplayNote::Replace), isStake = fields.is("SK") || fields.is("GK");
    if (isNoted(ReplayNote::Keep) || isNoted(ReplayNote::TakeBack) || (isStake && !isOther))
        return;
    const auto before = m_heights.find(m_points.find(name));
    const bool isOfFormerFile
        = m_isLaterFile && !m_given.contains(name) && !(m_note && m_note->name == name && !m_note->isOfPosition());
    m_given.insert(name);
    if (isOfFormerFile && before != m_heights.end())
        return;
    // Its receiver's position goes with a point that is moved, and an observation stands against typed coordinates.
    const auto stays = [&](bool isAntenna) {
        return isNoted(ReplayNote::Move) ? isAntenna : fields.is("AP") || (fields.is("SP") && !m_sight && !isAntenna);
    };
    const bool isStationRaised = m_benchmark > 0 && isNoted(ReplayNote::Benchmark) && before != m_heights.end()
        && before->second.of == MeasuredHeight::Instrument;
    if (before != m_heights.end() && !isStationRaised
        && (m_keptElevation == name || (!isOther && stays(before->second.of == MeasuredHeight::Antenna))))
        return;
    if (const auto height = measuredBy(line, fields, name)) {
        m_points.begin(name, Footing::valueAt(line));
        m_heights[Footing::valueAt(line)] = *height;
    } else {
        m_points.beginPlain(name);
    }
}

std::optional<MeasuredHeight> HeightSearch::measuredBy(qint64 line, const RawFields &fields, const QString &name) const
{
    const bool isRaised = m_note && m_note->kind == ReplayNote::Benchmark;
    MeasuredHeight station{.of = MeasuredHeight::Instrument,
        .line = isRaised      ? m_benchmark
            : fields.is("SP") ? m_resection
                              : 0};
    if (station.line > 0 && RawFields(m_target).number(1, "HI", station.height) && isDefined(station.height))
        return station;
    const bool isReceived = fields.is("GS") || fields.is("GK"),
               isShot = fields.is("SS") || fields.is("TR") || fields.is("SK")
        || (fields.is("SP") && m_sight && m_sight->point == name);
    if (m_isMean || (!isShot && !(isReceived && m_position > 0)))
        return std::nullopt;
    MeasuredHeight found{
        .of = isReceived ? MeasuredHeight::Antenna : MeasuredHeight::Target, .line = isReceived ? m_position : line};
    const QByteArray &heights = isReceived ? m_antenna : m_target;
    const bool isRead = isReceived ? RawFields(heights).number(2, "MA", found.height)
                                   : RawFields(heights).number(2, "HR", found.height);
    return isRead && isDefined(found.height) ? std::optional(found) : std::nullopt;
}

std::optional<MeasuredHeight> HeightSearch::heightOf(const QString &name) const
{
    if (const auto found = m_heights.find(m_points.find(name)); found != m_heights.end())
        return found->second;
    for (const auto *setups : {&m_stations, &m_backsights, &m_bases}) {
        if (const auto found = setups->constFind(name); found != setups->cend())
            return *found;
    }
    return std::nullopt;
}

} // namespace

QHash<QString, MeasuredHeight> findMeasuredHeights(const RecordSource &records, const QStringList &points)
{
    QSet<QString> names;
    for (const QString &point : points)
        names << inRecord(point).trimmed();
    std::optional<HeightSearch> search;
    do {
        names = search ? search->names() : names;
        search.emplace(names);
        const auto read = [&search](qint64 line, QByteArrayView record, bool isDamaged) {
            if (!isDamaged)
                search->read(line, record);
        };
        if (records(read))
            return {};
    } while (search->names() != names);
    QHash<QString, MeasuredHeight> heights;
    for (const QString &point : points) {
        if (const auto height = search->heightOf(inRecord(point).trimmed()))
            heights.insert(point, *height);
    }
    return heights;
}

QHash<QString, MeasuredHeight> findMeasuredHeights(const CTDSRaw &raw, const QStringList &points)
{
    return findMeasuredHeights([&raw](const CTDSRaw::Reader &reader) { return raw.readRecords(reader); }, points);
}
