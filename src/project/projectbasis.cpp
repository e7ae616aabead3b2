// What coordinates depend on is changed here and nowhere else, apart from replays, which read what was recorded.
#include "project/basischange.h"
#include "project/projectsession.h"

#include "datamodel/xml/enumerations.h"
#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/jobstate.h"
#include "job/notes/computednote.h"
#include "job/notes/replaynote.h"
#include "job/notes/sitemove.h"
#include "text_answers.h"
#include "text_app.h"

#include <QHash>

#include <utility>

namespace {

bool isReducedOtherwise(const UnitChoice &one, const UnitChoice &other)
{
    return one.scaleFactor != other.scaleFactor || one.correction != other.correction;
}

/// Those that were moved by lengths on the ground, unless that was undone.
class MovesByLengths {
public:
    void read(const ReplayNote &note)
    {
        if (note.kind != ReplayNote::Remember && note.kind != ReplayNote::Restore)
            return;
        const auto move = SiteMove::fromText(note.text);
        const bool counts = move && move->lengths != SiteMove::None;
        if (!counts && !m_moves.contains(note.name))
            return;
        auto &[before, now] = m_moves[note.name];
        if (note.kind == ReplayNote::Restore)
            now = before;
        else
            before = std::exchange(now, now || counts);
    }
    bool contains(const QString &point) const { return m_moves.value(point).second; }

private:
    QHash<QString, std::pair<bool, bool>> m_moves; // before the last one, and now
};

/// Measured, or computed or moved by distances. A calculation notes whether it counts them.
std::optional<Failure> findPointsByLengths(const CSvPnts &points, const CTDSRaw &records, QStringList &found)
{
    QHash<QString, bool> counted;
    MovesByLengths moves;
    auto failure = records.readRecords([&](qint64, QByteArrayView record, bool) {
        if (const auto note = ComputedNote::read(record))
            counted[note->point] = note->countsLengths;
        else if (const auto step = ReplayNote::read(record))
            moves.read(*step);
    });
    for (const CgPoint *each : points.collection()->points()) {
        const auto &point = static_cast<const CgPointQM &>(*each);
        const int role = point.getRole();
        const bool isObserved
            = role == EnumSurveyRoleType::measured || role == EnumSurveyRoleType::storedDuringStakeOut;
        const bool isComputed = role == EnumSurveyRoleType::calculated || role == EnumSurveyRoleType::userEnteredPoint;
        const bool counts = isComputed && counted.value(point.getName(), role == EnumSurveyRoleType::calculated);
        if (((isObserved || counts) && !point.hasGeodetic()) || moves.contains(point.getName()))
            found << point.getName();
    }
    return failure;
}

} // namespace

std::optional<Failure> CQuillmarkDoc::changeBasis(BasisChange change)
{
    QStringList byLengths;
    if (change.units && isReducedOtherwise(units(), *change.units))
        if (auto failure = findPointsByLengths(m_points, rawFile(), byLengths))
            return failure;
    if (!byLengths.isEmpty()
        && !m_questions.askToDo(m_place.name,
            CLoadStr(text::ReduceOtherwiseQuestion).arg(namedPoints(byLengths, mostListed)),
            {text::AnswerChange, text::AnswerKeep})) {
        change.units->scaleFactor = units().scaleFactor;
        change.units->correction = units().correction;
    }
    for (ProjectPart *part : m_parts) {
        if (auto failure = part->prepareBasis(change))
            return failure;
    }
    RawRecords records = rawFile().records();
    for (const QString &note : change.notes)
        records.WriteLine(note);
    writeBasis(records, change);
    if (auto failure = rawFile().Append(records))
        return failure;
    putInForce(change);
    return std::nullopt;
}

void CQuillmarkDoc::writeBasis(RawRecords &records, const BasisChange &change) const
{
    if (const auto &units = change.units)
        records.WriteUnits(
            units->directionType, units->distanceUnit, units->angleUnit, units->scaleFactor, units->correction);
    if (change.system)
        records.WriteCoordSys(change.systemGroup, change.system->systemKey);
    if (change.fit)
        records.WriteTransform2D(*change.fit);
    if (change.system || change.fit)
        records.WriteVerticalAdjust(
            change.fit.value_or(m_job->station.localization), change.system ? change.system->geoidName : m_job->geoid);
    // Without its note the next opening would take the shift of the system before.
    if (change.system && !(change.system->datumShift.isEmpty() && system().datumShift.isEmpty()))
        records.WriteNote({ReplayNote::DatumShift, {}, change.system->datumShift});
    for (const structPntPairs &pair : change.pairs)
        records.WriteReferencePoint(pair);
}

UnitChoice CQuillmarkDoc::units() const
{
    UnitChoice choice = UnitChoice::of(m_job->units, 0);
    choice.correction = m_job->curvature;
    choice.scaleFactor = m_job->scale.cogoCalc_getScaleFactor();
    return choice;
}

ProjectSystem CQuillmarkDoc::system() const
{
    return {m_job->coordinateSystem, m_job->geoid, m_job->datumShift.value_or(m_settings.datumShift)};
}

void CQuillmarkDoc::putInForce(const BasisChange &change)
{
    if (change.units) {
        m_job->orientation.SetDirectionType(m_job->units, change.units->directionType);
        change.units->applyTo(m_job->units, 0);
        m_job->curvature = change.units->correction;
        m_job->scale.cogoCalc_setScaleFactor(change.units->scaleFactor);
        takeProgramSettings();
    }
    if (change.system) {
        m_job->coordinateSystem = change.system->systemKey;
        m_job->geoid = change.system->geoidName;
        m_job->datumShift = change.system->datumShift;
    }
    if (!change.pairs.empty())
        m_job->localizationPoints = change.pairs;
    if (change.fit)
        m_job->station.localization = *change.fit;
    for (ProjectPart *part : m_parts)
        part->followBasis();
    followLengthUnit();
    SaveProjectIni();
}
