#include "job/raw/observedpoints.h"

#include "job/raw/rawfields.h"
#include "job/raw/rawfile.h"
#include "job/raw/replaynote.h"

#include <QHash>

#include <algorithm>

namespace {

/// Follows which shot gives each point its place. Names are as records have them.
class Observations {
public:
    void read(QByteArrayView line)
    {
        if (ReplayNote::isNote(line)) {
            m_isRepeated = false;
            if (const auto note = ReplayNote::read(line))
                readNote(*note);
            return;
        }
        const RawFields fields(line);
        if (fields.isComment() || fields.is("JB") || fields.is("EP"))
            return;
        readRecord(fields);
        m_isRepeated = m_isRepeated && fields.is("DP"); // a renamed point has one under each name
    }

    QStringList from(const QString &station) const
    {
        QStringList points;
        for (auto shot = m_shots.begin(); shot != m_shots.end(); ++shot) {
            if (shot->station == station)
                points << shot.key();
        }
        std::ranges::sort(points, {}, [this](const QString &name) { return m_shots.value(name).order; });
        return points;
    }

private:
    struct Shot {
        QString station; // empty for a point that was not observed
        int order = 0;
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
            for (Shot &shot : m_shots)
                shot.station = shot.station == name ? newName : shot.station;
            m_isRepeated = true;
        } else if (note.kind == ReplayNote::Keep) {
            m_isRepeated = true;
        }
    }

    void readRecord(const RawFields &fields)
    {
        QString point, station;
        if (fields.is("SS") || fields.is("TR") || fields.is("OB")) {
            fields.text(1, "OP", station);
            fields.text(2, "FP", point);
        } else if (fields.is("SP") || fields.is("GS") || fields.is("AP") || fields.is("DP")) {
            fields.text(1, "PN", point);
        }
        if (!point.isEmpty() && !m_isRepeated)
            m_shots.insert(point.trimmed(), {station.trimmed(), ++m_count});
    }

    QHash<QString, Shot> m_shots;
    QHash<QString, QList<Shot>> m_former; // before the steps that can be taken back
    bool m_isRepeated = false; // the next record only tells its point again
    int m_count = 0;
};

} // namespace

std::optional<Failure> readPointsObservedFrom(const CTDSRaw &raw, const QString &station, QStringList &points)
{
    Observations observations;
    const auto failure = raw.readRecords(
        [&](qint64, QByteArrayView line, bool isDamaged) { isDamaged ? void() : observations.read(line); });
    points = observations.from(inRecord(station));
    return failure;
}
