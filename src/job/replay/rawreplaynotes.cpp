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
        m_result.deleted.insert(m_project.nameInRecords(deleted->point), *deleted);
    // The elevation from a benchmark is computed again.
    if (const auto computed = m_benchmark ? ComputedNote::read(line) : std::nullopt;
        computed && m_project.nameInRecords(computed->point) == m_benchmark->station)
        m_benchmarkPoint = m_project.nameInRecords(computed->bases.value(0));
    if (!m_result.bases.isEmpty() && line.startsWith("--GNSS Statistics RT: ")) {
        const qsizetype reference = line.indexOf("Ref");
        m_reference = reference < 0 ? QByteArray("none") : line.sliced(reference).toByteArray();
        m_baseline.reset();
    }
    m_isMeanNext |= isComment(line, reciprocalLeg);
    if (int corrected = 0; recomputes() && line.startsWith(reprocessedNote)) {
        m_placesAll = line.endsWith(reprocessedAll);
        RawFields(line).number(2, "NR", corrected) ? followBases(corrected) : reprocess();
    }
    readUseOfSight(line);
}

void RawReplay::readWall(Fields fields)
{
    QByteArrayView first, second;
    if (fields.text(1, "PA", first) && fields.text(2, "PB", second))
        m_wall = {nameOf(first), nameOf(second)};
}
