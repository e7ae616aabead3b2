// What a replay notes of its records: which values each of them used.
#include "coordsys/localtransformation.h"
#include "job/raw/computednote.h"
#include "job/raw/footingnotes.h"
#include "job/raw/rawreplay.h"

namespace {

/// One of those that a point on a wall was found from. The sights of a room come before there is a set-up.
bool isSightOfLine(QByteArrayView comment)
{
    return comment.startsWith("--HI") && comment.contains(",AR")
        && (comment.endsWith(" of Line") || comment.endsWith("--Angle Offset"));
}

} // namespace

void RawReplay::noteComment(QByteArrayView line)
{
    if (const auto computed = ComputedNote::read(line)) {
        for (const QString &base : computed->bases)
            m_footing->useForPoint(m_project.nameInRecords(computed->point), m_project.nameInRecords(base));
    } else if (isSightOfLine(line)) { // with heights of its own
        noteSetup();
        m_footing->giveToNextPoint();
    }
}

void RawReplay::noteSetup()
{
    m_footing->use({FootingNotes::Setup, FootingNotes::Units});
    m_footing->usePoint(m_station);
    m_footing->usePoint(m_backsight);
}

void RawReplay::noteShot(const QString &station, bool isByAzimuth)
{
    m_footing->use({FootingNotes::Units});
    m_footing->usePoint(station);
    if (isByAzimuth)
        return;
    if (station == m_station)
        noteSetup();
    m_footing->use({FootingNotes::InstrumentHeight, FootingNotes::TargetHeight});
}

/// Of records that a replay needs for nothing else.
void RawReplay::noteOther(Fields fields)
{
    QByteArrayView name;
    if (fields.is("AH")) {
        if (fields.has(1, "DC") && fields.text(1, "DC", name) && name == "2") // the rover's
            m_footing->give(FootingNotes::Antenna);
        return;
    }
    // A benchmark gives its station the height, so that one is not what it rests on.
    if (fields.is("RS") && fields.text(1, "PN", name))
        m_footing->usePoint(nameOf(name));
    m_footing->use({FootingNotes::Units, FootingNotes::InstrumentHeight, FootingNotes::TargetHeight});
    m_footing->giveToNextPoint();
}

void RawReplay::noteFit()
{
    m_footing->use({FootingNotes::Fit});
    for (const structPntPairs &pair : m_state.localizationPoints)
        m_footing->usePoint(pair.usage == PairNotUsed ? QString() : pair.point.name);
    m_footing->give(FootingNotes::Fit);
}
