#include "survey/control/traverseadjustment.h"

#include "job/notes/computednote.h"
#include "job/notes/recordwords.h"
#include "job/raw/rawfile.h"
#include "job/raw/recordline.h"
#include "text_job.h"

// The comment has this form, with the kinds of closing (CK) and adjustment (AK) as numbers:
// "--Adjusted,PNend,OPlast station,SNclosing station,BPclosing point,AZazimuth,CK0,AK0"
static const QString noteBegin = QStringLiteral("--Adjusted,PN");

int TraverseAdjustment::text() const
{
    constexpr int texts[] = {text::TravAnglesNote, text::TravCoordinatesNote, text::TravElevationsNote};
    return texts[kind];
}

std::vector<Pnt> TraverseAdjustment::adjust(const Traverse &measured) const
{
    return kind == Angles     ? measured.adjustedByAngles()
        : kind == Coordinates ? measured.adjustedByCompassRule()
                              : measured.adjustedElevations();
}

void TraverseAdjustment::write(RawRecords &records, const std::vector<Pnt> &adjusted) const
{
    const auto nameOf = [](const std::optional<Pnt> &point) { return asRecordText(point.value_or(Pnt()).name); };
    const QString azimuth
        = isDefined(closing.typedAzimuth) ? QString::number(closing.typedAzimuth, 'g', 17) : QString();
    records.putLine(
        QString(noteBegin + asRecordText(traverse.last()) + ",OP" + asRecordText(traverse[traverse.size() - 2]) + ",SN"
            + nameOf(closing.station) + ",BP" + nameOf(closing.backsight) + ",AZ" + azimuth + ",CK"
            + QString::number(closing.kind) + ",AK" + QString::number(kind))
            .toUtf8());
    constexpr QLatin1StringView words[]
        = {recordWords::anglesAdjusted, recordWords::coordinatesAdjusted, recordWords::elevationsAdjusted};
    records.WriteLine(words[kind]);
    for (const Pnt &point : adjusted)
        writeComputedNote(
            records, {point.name, {traverse.first(), nameOf(closing.station), nameOf(closing.backsight)}});
    for (const Pnt &point : adjusted)
        records.WriteAddPoint(point);
}

RecordEdits withoutAdjustments(const QStringList &lines, const QStringList &points)
{
    RecordEdits edits;
    QStringList names;
    for (const QString &point : points)
        names << asRecordText(point).trimmed();
    for (qsizetype note = 0; note < lines.size(); ++note) {
        if (!lines[note].startsWith(noteBegin))
            continue;
        std::map<qsizetype, QString> adjusted;
        bool hasPoints = false, isOfThese = false;
        for (qsizetype line = note + 1; line < lines.size(); ++line) {
            // A point that was typed right after the adjustment has a note that says so, and stays.
            const bool isPoint = isRecord(lines[line], "AP") && !isTypedPlace(lines, line);
            if (!isPoint && (hasPoints || !isRemark(lines[line])))
                break;
            hasPoints |= isPoint;
            isOfThese |= isPoint && names.contains(fieldOf(lines[line], 1).trimmed());
            if (isPoint || ComputedNote::read(lines[line].toUtf8()))
                adjusted.emplace(line, QString());
        }
        if (!isOfThese)
            continue;
        edits.changed.merge(adjusted);
        edits.changed.emplace(note, QString()); // left in the file, it would seem to belong to the points after it
    }
    return edits;
}
