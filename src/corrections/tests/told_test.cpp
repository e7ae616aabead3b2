#include "coordsys/localtransformation.h"
#include "corrections/recordline.h"
#include "corrections/recordsahead.h"
#include "corrections/told.h"
#include "job/tests/jobfixture.h"

#include <set>

namespace {

/// By kind of record: the fields that nobody tells elsewhere. What stands neither here nor in told.cpp has been
/// forgotten, and would stay wrong after a correction.
const std::map<QString, std::set<int>> given{
    {"MO", {1, 2, 5, 6}}, // units belong to the file
    {"LS", {}},
    {"OC", {5}},
    {"BK", {4}},
    {"BR", {4, 5}},
    {"SS", {2, 3, 4, 5, 6}},
    {"TR", {2, 3, 4, 5, 6}},
    {"OB", {1, 2, 3, 4, 5, 6}},
    {"RB", {3, 4, 5, 6, 7}},
    {"RF", {2, 3, 4, 5, 6, 7}},
    {"RS", {1, 2, 3, 4}},
    {"RE", {2, 3, 4, 5}},
    {"SP", {1, 2, 3, 4, 5}}, // typed; what else it may be stands in the other cases
    {"AP", {1, 2, 3, 4, 5}},
    {"DP", {1}},
    {"CS", {1, 2, 3, 4}},
    {"HA", {1, 2, 3, 4, 5, 6}},
    {"VA", {1, 2, 3, 4, 5, 6, 7}},
    {"CT", {1, 2, 3, 4}},
    {"RP", {1, 2, 3, 4, 5}},
};

} // namespace

TEST(Told, LeavesNoFieldOfAnyRecordToChance)
{
    Job job;
    job.state.scale.dcalc_applyScaleFactor(true);
    const Pnt a = makePoint("A", 1000, 2000, 100), b = makePoint("B", 1100, 2000, 100),
              c = makePoint("C", 1050, 2050, 100);
    const Shot shot{10, 90, 50, 1.6};
    for (int day = 0; day < 2; ++day) { // on the second all is told again
        job.raw.WriteUnits(0, unit::Metre, unit::Dms, 1, false);
        job.raw.WriteStorePoint(a);
        job.raw.WriteStorePoint(b);
        job.raw.WriteSameSetup();
        job.raw.WriteHeights(1.5, 1.6, true);
        job.raw.WriteSetup(a, b, 90, shot);
        job.raw.WriteSideshot(a, c, shot);
        job.raw.WriteTraverse(a, c, shot, true);
        job.raw.WriteAzimuthShot(a, c, shot);
        job.raw.WriteRoundBacksight(a, b, shot);
        job.raw.WriteRoundForesight(a, c, shot);
        job.raw.WriteResectionObs("B", shot);
        job.raw.WriteRemoteElevation(a, shot, 100);
        job.raw.WriteAddPoint(a);
        job.raw.WriteDeletePoint("gone");
        job.raw.WriteCoordSys("UTM", "UTM83-12");
        job.raw.WriteTransform2D({});
        job.raw.WriteVerticalAdjust({}, "Ellipsoidal");
        job.raw.WriteControlPoint(newPair("A"));
        job.raw.WriteReferencePoint(newPair("A"));
    }
    const QStringList lines = QString::fromUtf8(job.written()).split('\n', Qt::SkipEmptyParts);
    const RecordsAhead ahead(lines);
    JobSoFar reader(job.raw, nullptr);
    reader.beginPass();
    std::map<QString, std::set<int>> told;
    for (qsizetype line = 0; line < lines.size(); ++line) {
        const HeightsFor next = ahead.heightsFor(line);
        const QString &record = lines[line];
        for (const auto &fields : {namesIn(reader, reader, record, next), toldIn(reader, reader, record, record, next)})
            for (const Told &each : fields)
                told[record.left(2)].insert(each.field);
        reader.read(record);
    }
    for (const QString &record : lines) {
        const QString kind = record.left(2);
        if (isRemark(record))
            continue;
        ASSERT_TRUE(given.contains(kind)) << qPrintable(record) << ": is it given, or told again?";
        for (int field = 1; field <= record.count(','); ++field)
            EXPECT_TRUE(given.at(kind).contains(field) || told[kind].contains(field))
                << qPrintable(record) << ", " << field;
    }
}
