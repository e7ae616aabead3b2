// The part of RawReplay that evaluates comments.
#include "job/notes/computednote.h"
#include "job/notes/recordwords.h"
#include "job/notes/reprocessednote.h"
#include "job/notes/storednote.h"
#include "job/replay/rawreplay.h"
#include "job/replay/replaypoints.h"

using namespace recordWords;

void RawReplay::readComment(QByteArrayView line)
{
    if (const auto sight = SightNote::read(line))
        m_sight = sight;
    if (const auto depth = DepthNote::read(line))
        m_depth = depth;
    if (line.startsWith("--VS,PA"))
        readWall(RawFields(line.sliced(2)));
    if (const auto base = BaseNote::read(line))
        m_baseNote = base;
    if (const auto base = readPositionBase(line))
        m_positionBase = *base;
    if (const auto deleted = recomputes() ? StoredNote::read(line) : std::nullopt)
        m_result.deletedPlaces.insert(m_project.nameInRecords(deleted->point), deleted->place);
    if (const auto computed = ComputedNote::read(line); computed && !computed->point.isEmpty())
        readComputed(*computed);
    if (!m_result.bases.isEmpty() && line.startsWith("--GNSS Statistics RT: ")) {
        const qsizetype reference = line.indexOf("Ref");
        m_reference = reference < 0 ? QByteArray("none") : line.sliced(reference).toByteArray();
        m_baseline.reset();
    }
    if (isComment(line, reciprocalLeg))
        m_isMeanLeg = true;
    if (int corrected = 0; recomputes() && line.startsWith(reprocessedNote)) {
        m_placesAll = line.endsWith(reprocessedAll);
        RawFields(line).number(2, "NR", corrected) ? followBases(corrected) : reprocess();
    }
    readUseOfSight(line);
}

/// Notes from which points the next record's point was computed. If that is a station with an elevation from a
/// benchmark, only remembers the benchmark, since this elevation is computed again.
void RawReplay::readComputed(const ComputedNote &note)
{
    const QString point = m_project.nameInRecords(note.point);
    QStringList bases;
    for (const QString &base : note.bases)
        bases << m_project.nameInRecords(base);
    if (m_benchmark && m_benchmark->station == point) {
        m_benchmarkPoint = bases.value(0);
    } else {
        m_result.computedFrom[point] += bases;
        m_computedNext.insert(point);
    }
}

void RawReplay::readWall(Fields fields)
{
    QByteArrayView first, second;
    if (fields.text(1, "PA", first) && fields.text(2, "PB", second))
        m_wall = {nameOf(first), nameOf(second)};
}
