#include "coordsys/localtransformation.h"
#include "corrections/correction.h"
#include "corrections/editedrecords.h"
#include "corrections/recordline.h"
#include "job/raw/gnsspointrecord.h"
#include "job/tests/jobfixture.h"

#include <set>

namespace {

/// By kind of record: the fields that nobody tells again. What stands neither here nor in told.cpp has been forgotten,
/// and would stay wrong after a correction.
const std::map<QString, std::set<int>> given{
    // The transformation was computed from these. Whoever corrects one is told.
    {"RP", {2, 3, 4}},
    // What rovers heard of their base stays. A word at the end corrects it.
    {"AH", {2, 4}},
    {"BP", {4}},
    // What was told at a stake.
    {"CF", {2, 5}},
    {"DE", {2, 3, 4}},
    {"SD", {1, 2, 3}},
    {"SL", {4}},
    {"SR", {4}},
};

/// What one crew has typed.
struct Typed {
    PntXYZ station{2000, 1000, 100};
    double instrument = 1.5, target = 1.6, antenna = 2, scale = 1;
};

/// All that a job can have on a day. On the second one everything is told again.
void work(Job &job, const Typed &typed, bool isAgain)
{
    CTDSRaw &raw = job.raw;
    const Pnt a = makePoint("A", typed.station.x, typed.station.y, typed.station.z),
              b = makePoint("B", 2100, 1000, 100), c = makePoint("C", 2050, 1050, 100),
              mark = makePoint("mark", 2000, 1000, 100 + typed.target - typed.instrument);
    const Shot shot{10, 90, 50, typed.target};
    job.state.scale.cogoCalc_setScaleFactor(typed.scale);
    job.state.orientation.instrumentHeight = typed.instrument;
    raw.WriteUnits(0, unit::Metre, unit::Dms, typed.scale, false);
    for (const Pnt &point : {a, b}) {
        if (isAgain)
            raw.WriteNote({ReplayNote::Keep, point.name});
        raw.WriteStorePoint(point);
    }
    if (isAgain)
        raw.WriteSameSetup();
    raw.WriteHeights(typed.instrument, typed.target, true);
    raw.WriteSetup(a, b, azm(a, b), shot);
    raw.WriteSideshot(a, c, shot);
    raw.WriteTraverse(a, c, shot, true);
    raw.WriteAzimuthShot(a, c, shot);
    raw.WriteRoundBacksight(a, b, shot);
    raw.WriteRoundForesight(a, c, shot);
    TscStat found;
    found.stake = {.design = a, .staked = b, .station = 10, .elevation = b.z, .offset = 1, .designElevation = a.z};
    for (const auto method : {TscStat::HorizontalAngleOffset, TscStat::VerticalAngleOffset, TscStat::DistanceOffset,
             TscStat::VerticalPlane, TscStat::StakedPoint, TscStat::StakedOffset, TscStat::StakedSlope}) {
        found.method = method;
        raw.WriteStakeRecords(found);
    }
    found.stake.offset = 0;
    raw.WriteStakeRecords(found); // without a hub
    raw.WriteStakeShot(a, c, shot);
    raw.WriteRemoteElevation(a, shot, 100);
    raw.WriteAddPoint(mark);
    raw.WriteDeletePoint("gone");

    GnssPointRecord epoch;
    epoch.latitude = 52, epoch.longitude = 5, epoch.height = 102 - typed.antenna;
    epoch.baseline = {1, 2, 3};
    epoch.covariance = {1, 2, 3, 4, 5, 6};
    epoch.offset = GnssPointRecord::Offset{.azimuth = 10, .slope = 20};
    for (const char *name : {"G", "K"}) {
        epoch.staked = *name == 'K';
        raw.WriteGnssStatistics(makePoint(name, 0, 0, epoch.height), typed.antenna, epoch);
    }
    raw.WriteAntenna(typed.antenna, typed.antenna, false, {});
    raw.WriteBasePosition(a, 52, 5, 50 + typed.station.z);

    raw.WriteCoordSys("UTM", "UTM83-12");
    raw.WriteTransform2D({});
    raw.WriteVerticalAdjust({}, "Ellipsoidal");
    structPntPairs pair = newPair("A");
    pair.point = a;
    std::tie(pair.sourceNorth, pair.sourceEast, pair.sourceElevation) = std::tuple(a.y, a.x, a.z);
    raw.WriteControlPoint(pair);
    raw.WriteReferencePoint(pair);
    if (!isAgain)
        return;
    raw.WriteHeights(1.4, 1.3, true); // on another tripod
    raw.WriteResectionObs("B", shot);
}

QStringList recordsOf(const Typed &typed, qsizetype *secondDay = nullptr)
{
    Job job;
    job.state.scale.dcalc_applyScaleFactor(true);
    work(job, typed, false);
    if (secondDay)
        *secondDay = job.written().count('\n');
    work(job, typed, true);
    QStringList lines;
    EXPECT_FALSE(readRawLines(job.raw, lines));
    return lines;
}

} // namespace

TEST(Told, ARecordSaysWhatItWouldHaveSaidOrItsValueWasGiven)
{
    qsizetype again = 0;
    const QStringList wrong = recordsOf({}, &again);
    const Typed right{{2010, 1020, 100.5}, 1.53, 1.67, 2.11, 0.9996};
    const QStringList lines = recordsOf(right);
    ASSERT_EQ(lines.size(), wrong.size());
    Correction correction;
    for (qsizetype line = 0; line < again; ++line) {
        if (wrong[line] != lines[line])
            correction.given.emplace(line, lines[line]);
    }
    Job job;
    job.state.scale.dcalc_applyScaleFactor(true);
    const QStringList after = correct(job.raw, wrong, correction, nullptr).change().after;
    for (qsizetype line = again; line < lines.size(); ++line) {
        const QStringList is = after[line].split(','), expected = lines[line].split(',');
        ASSERT_EQ(is.size(), expected.size()) << qPrintable(after[line]);
        const auto list = given.find(lines[line].left(2));
        for (int field = 0; field < is.size(); ++field) {
            EXPECT_TRUE(is[field] == expected[field] || (list != given.end() && list->second.contains(field)))
                << qPrintable(after[line]) << " for " << qPrintable(lines[line]) << ": is it given, or told again?";
        }
    }
}
