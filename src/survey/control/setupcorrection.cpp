#include "survey/control/setupcorrection.h"

#include "corrections/giver.h"
#include "corrections/recordline.h"
#include "corrections/setuprecord.h"
#include "job/jobstate.h"
#include "job/raw/rawfile.h"
#include "survey/control/rawedit.h"

std::optional<Correction> correctionOfLastSetup(const CTDSRaw &raw, const QStringList &lines, const SetupRecord &right,
    const JobState &job, bool isReadingTyped, PositionConverter *positions)
{
    constexpr int stationField = 1, backsightField = 2, azimuthField = 3, circleField = 4, fieldsOfSetup = 5;
    constexpr double sameHeight = 0.0006;
    qsizetype setup = lines.size() - 1, heights = -1;
    while (setup >= 0 && !isRecord(lines[setup], "BK"))
        --setup;
    QStringList fields = lines.value(setup).split(u',');
    if (fields.size() < fieldsOfSetup)
        return std::nullopt;
    const COrientate &orientation = right.orientation;
    const RawRecords records(job, {});
    const auto tell = [&fields](int field, const QString &text) { fields[field] = fields[field].left(2) + text; };
    tell(stationField, inRecord(orientation.GetOccupiedPoint().value_or(Pnt()).name));
    if (const auto backsight = orientation.GetBacksightPoint())
        tell(backsightField, inRecord(backsight->name));
    else
        tell(backsightField, QStringLiteral("0"));
    tell(azimuthField, records.FormatAngle(orientation.backsightAzimuth));
    if (isReadingTyped)
        tell(circleField, records.FormatAngle(onFaceOne(orientation.backsightShot).horizontal));
    const QString record = fields.join(u',');
    if (!newSetupPoints(lines, {RawEdit::Replace, setup, record}).isEmpty())
        return std::nullopt;
    Correction correction = correctionOf(raw, lines, setup, record, positions);

    for (heights = setup; heights >= 0 && !isRecord(lines[heights], "LS");)
        --heights;
    if (heights >= 0 && std::abs(numberIn(lines[heights], 1) - orientation.instrumentHeight) > sameHeight) {
        QStringList told = lines[heights].split(u',');
        told[1] = told[1].left(2) + QString::number(orientation.instrumentHeight, 'f', 4);
        Correction ofHeight = correctionOf(raw, lines, heights, told.join(u','), positions);
        correction.given.merge(ofHeight.given);
        correction.inserted.insert(correction.inserted.end(), ofHeight.inserted.begin(), ofHeight.inserted.end());
        std::ranges::stable_sort(correction.inserted, {}, &std::pair<qsizetype, QString>::first);
    }
    return correction;
}
