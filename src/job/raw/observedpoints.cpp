#include "job/raw/observedpoints.h"

#include "job/raw/computednote.h"
#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"
#include "job/raw/replaynote.h"

#include <QHash>

#include <algorithm>
#include <vector>

namespace {

/// Follows which shot gives each point its place. Names are as records have them.
class Observations {
public:
    void read(QByteArrayView line)
    {
        if (ReplayNote::isNote(line)) {
            m_isRepeated = m_isReplaced = m_isMoved = false;
            if (const auto note = ReplayNote::read(line))
                readNote(*note);
            return;
        }
        if (const auto computed = ComputedNote::read(line))
            m_bases[computed->point] << computed->bases;
        const RawFields fields(line);
        if (fields.isComment() || fields.is("JB") || fields.is("EP"))
            return;
        readRecord(fields);
        m_isRepeated = m_isRepeated && fields.is("DP"); // a renamed point has one under each name
        m_isReplaced = m_isMoved = false;
    }

    QStringList from(const QSet<QString> &stations) const
    {
        QStringList points;
        for (auto shot = m_shots.begin(); shot != m_shots.end(); ++shot) {
            const auto isMoved = [&](const QString &base) { return base != shot.key() && stations.contains(base); };
            // A mean may have taken the place of a point that it was computed from.
            if (stations.contains(shot->station) || std::ranges::any_of(shot->bases, isMoved))
                points << shot.key();
        }
        std::ranges::sort(points, {}, [this](const QString &name) { return m_shots.value(name).order; });
        return points;
    }

    QSet<QString> fromFormerStations() const
    {
        QSet<int> present;
        for (const Shot &shot : m_shots)
            present << shot.order;
        QSet<QString> points;
        for (auto shot = m_shots.begin(); shot != m_shots.end(); ++shot) {
            int base = shot->stationOrder;
            while (base > 0 && !m_all[base].isGnss)
                base = m_all[base].stationOrder;
            if (base > 0 && !present.contains(base))
                points << shot.key();
        }
        return points;
    }

private:
    struct Shot {
        QString station; // empty for a point that was not observed
        int stationOrder = 0; // which point had the station's name then
        bool isGnss = false;
        int order = 0; // tells this point from others of its name
        QStringList bases = {}; // that it was computed from
    };

    void readNote(const ReplayNote &note)
    {
        const QString name = inRecord(note.name), newName = inRecord(note.text);
        if (note.kind == ReplayNote::Step) {
            m_former[name] << m_shots.value(name);
        } else if (note.kind == ReplayNote::TakeBack && !m_former[name].isEmpty()) {
            m_shots.insert(name, m_former[name].takeLast());
            m_isRepeated = true;
        } else if (note.kind == ReplayNote::Rename) {
            m_shots.insert(newName, m_shots.take(name));
            m_former.insert(newName, m_former.take(name));
            for (Shot &shot : m_shots) {
                shot.station = shot.station == name ? newName : shot.station;
                std::ranges::replace(shot.bases, name, newName);
            }
            m_isRepeated = true;
        } else if (note.kind == ReplayNote::Keep) {
            m_isRepeated = true;
        }
        m_isReplaced = note.kind == ReplayNote::Replace;
        m_isMoved = note.kind == ReplayNote::Move;
    }

    void readRecord(const RawFields &fields)
    {
        QString point, station;
        if (fields.is("SS") || fields.is("TR") || fields.is("OB") || (fields.is("SK") && m_isReplaced)) {
            fields.text(1, "OP", station);
            fields.text(2, "FP", point);
        } else if (fields.is("SP") || fields.is("GS") || fields.is("AP") || fields.is("DP")
            || (fields.is("GK") && m_isReplaced)) {
            fields.text(1, "PN", point);
        }
        if (!point.isEmpty() && !m_isRepeated)
            give(point.trimmed(), station.trimmed(), fields);
    }

    void give(const QString &point, const QString &station, const RawFields &fields)
    {
        Shot &shot = m_shots[point];
        const bool isAdjusted = fields.is("AP") && !m_isReplaced && !m_isMoved && shot.order > 0;
        const bool isGnss = fields.is("GS") || fields.is("GK") || (shot.isGnss && (isAdjusted || m_isMoved));
        const int stationOrder = station.isEmpty() ? 0 : m_shots.value(station).order;
        shot = {station, stationOrder, isGnss, isAdjusted ? shot.order : int(m_all.size()), m_bases.take(point)};
        if (isAdjusted)
            m_all[shot.order] = shot;
        else
            m_all.push_back(shot);
    }

    QHash<QString, Shot> m_shots;
    QHash<QString, QList<Shot>> m_former; // before the steps that can be taken back
    QHash<QString, QStringList> m_bases; // of the points that come next
    bool m_isRepeated = false; // the next record only tells its point again
    bool m_isReplaced = false; // the next record begins another point
    bool m_isMoved = false; // likewise, with the GNSS position that it had
    std::vector<Shot> m_all{Shot()}; // by order
};

std::optional<Failure> read(const CTDSRaw &raw, Observations &observations)
{
    return raw.readRecords(
        [&](qint64, QByteArrayView line, bool isDamaged) { isDamaged ? void() : observations.read(line); });
}

} // namespace

std::optional<Failure> readPointsObservedFrom(const CTDSRaw &raw, const QSet<QString> &stations, QStringList &points)
{
    Observations observations;
    const auto failure = read(raw, observations);
    QSet<QString> names;
    for (const QString &station : stations)
        names << inRecord(station);
    points = observations.from(names);
    return failure;
}

std::optional<Failure> readPointsOfFormerStations(const CTDSRaw &raw, QSet<QString> &points)
{
    Observations observations;
    const auto failure = read(raw, observations);
    points = observations.fromFormerStations();
    return failure;
}
