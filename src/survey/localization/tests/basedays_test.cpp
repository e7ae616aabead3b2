// Days with an own base, whose place is known better from day to day. The truth is known here: each point lies where it
// truly is, or was named before.
#include "coordsys/earthcentred.h"
#include "coordsys/gpsposition.h"
#include "job/jobstate.h"
#include "job/notes/computednote.h"
#include "job/replay/rawreplay.h"
#include "job/replay/stakedplaces.h"
#include "kit/geodesy/dictionary.h"
#include "project/baserecords.h"
#include "project/basischange.h"
#include "project/projectcoordsys.h"
#include "project/tests/baseedit.h"
#include "project/tests/projectfixture.h"
#include "survey/control/rawedit.h"
#include "survey/localization/sitefit.h"

#include <cmath>
#include <random>

namespace {

GeodeticPosition raised(GeodeticPosition place, double metres)
{
    place.height += metres;
    return place;
}

/// A project with a base and a rover. Lengths are metres, but for those of the project.
struct Lot {
    explicit Lot(int unit)
    {
        project.setDictionary(&dictionary);
        EXPECT_TRUE(project.CreateProject(office.folderOfProject()));
        UnitChoice units = project.units();
        units.setDistanceUnit(unit);
        EXPECT_FALSE(project.changeBasis({.units = units}));
        EXPECT_FALSE(coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
        toShown = project.job().units.ConvertDistance(1, unit::Metre, unit::Display);
    }

    // The truth
    GeodeticPosition at(double east, double north, double up = 0) const
    {
        const ProjectPositions grid = coordSys.positionsOnGrid();
        const PntXYZ middle = grid.toProject(mark.latitude, mark.longitude, mark.height).point;
        return grid.toWgs84({middle.x + east * toShown, middle.y + north * toShown, middle.z + up * toShown});
    }
    PntXYZ onSite(const GeodeticPosition &place) const
    {
        return TransformPoint(
            site, coordSys.positionsOnGrid().toProject(place.latitude, place.longitude, place.height).point);
    }

    // The work
    void measure(const QString &name, const GeodeticPosition &truly)
    {
        truth[name] = truly;
        const GeodeticPosition found = shifted(truly, difference(earthCentred(sent), earthCentred(antenna)));
        GnssPointRecord record;
        record.latitude = found.latitude;
        record.longitude = found.longitude;
        record.height = found.height;
        record.realTime = GnssPointRecord::RealTime{.epochs = 5, .solution = "RTK fixed"};
        if (tellsBase) {
            record.reference = GnssPointRecord::Reference{"1", sent.latitude, sent.longitude, sent.height, "RTCM3"};
        } else {
            const PntXYZ vector = difference(earthCentred(raised(found, 2)), earthCentred(sent));
            record.baseline = {vector.x, vector.y, vector.z};
        }
        Pnt point(coordSys.positions().toProject(found.latitude, found.longitude, found.height).point);
        point.name = name;
        RawRecords records = project.rawFile().records();
        record.staked = name.isEmpty();
        records.WriteGnssStatistics(point, 2 * toShown, record);
        if (name.isEmpty()) { // only recorded
            ASSERT_FALSE(project.rawFile().Append(records));
            return;
        }
        const GnssPosition position{found.latitude, found.longitude, found.height * toShown};
        ASSERT_FALSE(project.points().AddOrReplacePoint({.record = point,
                                                            .origin = PointOrigin::measured(PointOrigin::OfGround),
                                                            .replace = true,
                                                            .position = position},
            records));
        if (!isOfSite)
            named << name;
    }
    /// Four typed points and their pairs.
    void fitToControl()
    {
        SiteFit fit(project);
        for (const auto &[name, place] : {std::pair("K1", at(-700, -600, 3)), {"K2", at(650, -700, -9)},
                 {"K3", at(720, 610, 14)}, {"K4", at(-640, 690, 1)}}) {
            Pnt control(onSite(place));
            control.name = name;
            ASSERT_FALSE(project.points().AddOrReplacePoint({.record = control, .origin = PointOrigin::typed()}));
            const QString measured = QString("M") + name;
            measure(measured, place);
            const auto position = *project.points().positionOf(*project.points().FindPoint(measured));
            const PntXYZ source = coordSys.positionsOnGrid()
                                      .toProject(position.latitude, position.longitude, position.height / toShown)
                                      .point;
            ASSERT_FALSE(fit.storePair(name, source, PairBoth));
        }
        ASSERT_FALSE(fit.transformation().SolveFromPairs({}));
        apply(fit);
    }
    void apply(SiteFit &fit)
    {
        SiteFit::Effect effect;
        ASSERT_FALSE(fit.apply(positions, &effect));
        named = effect.ofOtherBases;
    }
    void apply()
    {
        SiteFit fit(project);
        apply(fit);
    }

    /// What the surveyor enters; the base sends it from now on.
    BaseEffect say(BaseWord word)
    {
        BaseEffect effect;
        const auto problem = base.preview(word, effect);
        EXPECT_FALSE(problem) << qPrintable(problem->text);
        named << effect.left;
        isOfSite = effect.fitsSite;
        const auto failure = base.record(word);
        EXPECT_FALSE(failure) << qPrintable(failure->text);
        sent = raised(word.mark, word.antennaHeight);
        return effect;
    }
    BaseReference lastSaid() const
    {
        std::vector<BaseRecords::Base> bases;
        EXPECT_FALSE(base.bases(bases));
        return bases.empty() ? BaseReference() : bases.back().reference;
    }
    BaseEffect average(const PntXYZ &error, double height, BaseNote::How how = BaseNote::Anew)
    {
        return say({.mark = raised(shifted(antenna, error), -height),
            .antennaHeight = height,
            .measuredHeight = height,
            .isAverage = true,
            .how = how,
            .of = lastSaid()});
    }
    BaseEffect known(const GeodeticPosition &place, double height, BaseNote::How how)
    {
        return say({.mark = place, .antennaHeight = height, .measuredHeight = height, .how = how, .of = lastSaid()});
    }

    double missOf(const QString &name) const
    {
        const auto point = const_cast<CQuillmarkDoc &>(project).points().pointRecord(name);
        return lengthOf(difference(point.value_or(Pnt()), onSite(truth.at(name)))) / toShown;
    }
    /// Of all points that nobody was told of, metres.
    double worstMiss() const
    {
        double worst = 0;
        for (const auto &[name, place] : truth) {
            const double miss = missOf(name);
            if (!named.contains(name) && !(miss <= worst)) {
                worst = miss;
                worstName = name;
            }
        }
        return worst;
    }

    Office office;
    geodesy::Dictionary dictionary;
    CGPSPosition positions{dictionary};
    CQuillmarkDoc project{office.settings, office.settingsFile(), office.surveyor};
    ProjectCoordSys coordSys{project, positions, office.surveyor, [] {}};
    BaseRecords base{project};
    double toShown = 1;
    bool tellsBase = true; // the rover; else only the vector from there

    GeodeticPosition mark{PositionConverted, 49.25, -116.5, 600, {}};
    GeodeticPosition antenna = raised(mark, 1.5);
    GeodeticPosition sent;
    LocalTransformation site; // from the true grid
    std::map<QString, GeodeticPosition> truth;
    QStringList named;
    bool isOfSite = true; // what is measured now
    mutable QString worstName;
};

constexpr double right = 0.005;

} // namespace

TEST(BaseDays, AveragedThenKnownThenCorrected)
{
    for (const int unit : {int(unit::Metre), int(unit::UsFoot)}) {
        for (const bool isFitted : {false, true}) {
            SCOPED_TRACE(testing::Message() << "unit " << unit << (isFitted ? ", fitted" : ", on the grid"));
            Lot lot(unit);
            if (isFitted) {
                const PntXYZ middle = lot.onSite(lot.mark);
                lot.site = {middle.x, middle.y, 5000, 10000, 1.23, 0.9998, 12};
            }
            lot.average({5, -4, 6}, 1.5);
            lot.measure("T1", lot.at(512, -433, 22));
            if (isFitted) {
                lot.fitToControl();
                EXPECT_LT(lot.worstMiss(), right) << qPrintable(lot.worstName);
            }

            BaseEffect effect = lot.known(lot.mark, 1.5, BaseNote::SameMark);
            EXPECT_EQ(effect.carriesFit, isFitted);
            EXPECT_EQ(effect.movedPoints, isFitted ? 0 : 1);
            lot.measure("T1again", lot.at(512, -433, 22));
            EXPECT_LT(lot.worstMiss(), right) << qPrintable(lot.worstName);
            lot.apply();
            EXPECT_LT(lot.worstMiss(), right) << qPrintable(lot.worstName);

            // The third day begins with a slip in the mark's height, and with another tripod.
            lot.antenna = raised(lot.mark, 1.7);
            lot.known(raised(lot.mark, 0.15), 1.7, BaseNote::SameMark);
            lot.measure("T2", lot.at(-300, 80, 5));
            lot.known(lot.mark, 1.7, BaseNote::SameBase);
            lot.measure("T2again", lot.at(-300, 80, 5));
            EXPECT_LT(lot.worstMiss(), right) << qPrintable(lot.worstName);
            lot.apply();
            EXPECT_LT(lot.worstMiss(), right) << qPrintable(lot.worstName);
            ASSERT_TRUE(lot.project.OnOpenDocument(lot.office.folderOfProject()));
            lot.measure("T1", lot.at(512, -433, 22));
            ASSERT_FALSE(lot.project.Replay(ReplayMode::RecomputeAll));
            EXPECT_LT(lot.worstMiss(), right) << qPrintable(lot.worstName);
            EXPECT_TRUE(lot.named.isEmpty()) << qPrintable(lot.named.join(' '));
        }
    }
}

TEST(BaseDays, StakesThatAreNoPointsGoAlongWithTheirBase)
{
    Lot lot(unit::Metre);
    lot.average({0.3, -0.2, 0.4}, 1.5);
    const GeodeticPosition peg = lot.at(30, 40, 2);
    lot.measure("", peg);
    lot.known(lot.mark, 1.5, BaseNote::SameBase);
    QHash<qint64, Pnt> places;
    const auto converter = lot.project.recordedPositions();
    ASSERT_FALSE(readStakedPlaces(lot.project.points(), lot.project.job().units, converter.get(), places));
    ASSERT_EQ(places.size(), 1);
    EXPECT_LT(lengthOf(difference(*places.begin(), lot.onSite(peg))), right);
}

TEST(BaseDays, APointThatWasLevelledKeepsWhatItGotByThat)
{
    Lot lot(unit::Metre);
    lot.known(raised(lot.mark, 0.15), 1.5, BaseNote::Anew);
    lot.measure("T1", lot.at(512, -433, 22));
    Pnt levelled = *lot.project.points().pointRecord("T1");
    levelled.z += 0.007;
    RawRecords records = lot.project.rawFile().records();
    records.WriteAddPoint(levelled);
    ASSERT_FALSE(lot.project.Adjust(records));
    lot.known(lot.mark, 1.5, BaseNote::SameBase);
    EXPECT_NEAR(lot.project.points().pointRecord("T1")->z, levelled.z - 0.15, 0.0005);
}

// The second of three days on a monument was spent on the one beside it.
TEST(BaseDays, OnlyTheDayOnAnotherMonumentGoesThere)
{
    Lot lot(unit::Metre);
    const GeodeticPosition beside = lot.at(0.3, 0.2, 0.1);
    for (const auto &[name, place] : {std::pair("M1", lot.mark), {"M2", beside}}) {
        Pnt point(lot.onSite(place));
        point.name = name;
        ASSERT_FALSE(lot.project.points().AddOrReplacePoint({.record = point, .origin = PointOrigin::typed()}));
    }
    const auto work = [&lot](const QString &name, const GeodeticPosition &stand, BaseNote::How how) {
        lot.antenna = raised(stand, 1.5);
        lot.say({.mark = lot.mark,
            .antennaHeight = 1.5,
            .measuredHeight = 1.5,
            .point = "M1",
            .how = how,
            .of = lot.lastSaid()});
        lot.measure(name, lot.at(512, -433, 22));
    };
    work("first", lot.mark, BaseNote::Anew);
    work("second", beside, BaseNote::SameMark);
    qint64 line = 0;
    QString record;
    ASSERT_FALSE(lot.project.rawFile().readRecords([&](qint64 at, QByteArrayView text, bool) {
        if (text.startsWith("BP,PNM1"))
            std::tie(line, record) = std::pair(at, QString::fromUtf8(text));
    }));
    work("third", lot.mark, BaseNote::SameMark);
    EXPECT_GT(lot.missOf("second"), 0.3);

    std::optional<BaseWord> word;
    ASSERT_FALSE(lot.base.readCorrection(line, record.replace("PNM1", "PNM2"), word));
    ASSERT_TRUE(word);
    const BaseEffect effect = lot.say(*word);
    EXPECT_EQ(effect.movedPoints, 1);
    EXPECT_TRUE(effect.remarks.join(' ').contains("on the former mark: 2.")) << qPrintable(effect.remarks.join(' '));
    EXPECT_LT(lot.worstMiss(), right) << qPrintable(lot.worstName);
    lot.apply();
    EXPECT_LT(lot.worstMiss(), right) << qPrintable(lot.worstName);
    EXPECT_TRUE(lot.named.isEmpty()) << qPrintable(lot.named.join(' '));
}

// The surveyor finds the wrong height in his field book.
TEST(BaseDays, AnAveragedBasesHeightIsCorrectedBeforeOrAfterItsMarkIsKnown)
{
    for (const bool isKnownFirst : {true, false}) {
        for (const bool isNewFile : {true, false}) {
            SCOPED_TRACE(testing::Message() << (isKnownFirst ? "after" : "before") << (isNewFile ? ", new file" : ""));
            Lot lot(unit::UsFoot);
            lot.antenna = raised(lot.mark, 1.7);
            lot.average({1.3, -0.9, 2.1}, 1.8);
            lot.measure("T1", lot.at(20, 10, -1));
            lot.office.surveyor.review = [&](ProjectFiles &files) {
                files.rawFile = lot.office.file("Tuesday.raw");
                files.startsNewRawFile = isNewFile;
            };
            if (isNewFile)
                ASSERT_TRUE(lot.project.OnOpenDocument(lot.office.folderOfProject()));
            const auto correctHeight = [&lot] {
                std::vector<BaseRecords::Base> bases;
                ASSERT_FALSE(lot.base.bases(bases));
                lot.say(BaseRecords::withHeight(bases.front(), 1.7, 1.7));
            };
            if (!isKnownFirst)
                correctHeight();
            lot.antenna = raised(lot.mark, 1.65);
            lot.known(lot.mark, 1.65, BaseNote::SameMark);
            lot.measure("T2", lot.at(30, 40, -0.5));
            if (isKnownFirst)
                correctHeight();
            EXPECT_LT(lot.worstMiss(), right) << qPrintable(lot.worstName);
            ASSERT_FALSE(lot.project.Replay(ReplayMode::RecomputeAll));
            EXPECT_LT(lot.worstMiss(), right) << qPrintable(lot.worstName);
            EXPECT_TRUE(lot.named.isEmpty()) << qPrintable(lot.named.join(' '));
        }
    }
}

// The total station may stand on it next.
TEST(BaseDays, ACorrectedPlaceNamesTheKnownPointThatStaysAtTheOldOne)
{
    Lot lot(unit::Metre);
    const GeodeticPosition wrong = lot.at(0.3, 0.2, 0.1);
    Pnt point(lot.onSite(wrong));
    point.name = "M1";
    ASSERT_FALSE(lot.project.points().AddOrReplacePoint({.record = point, .origin = PointOrigin::typed()}));
    lot.antenna = raised(lot.mark, 1.5);
    lot.say({.mark = wrong, .antennaHeight = 1.5, .measuredHeight = 1.5, .point = "M1"});
    lot.measure("T1", lot.at(512, -433, 22));
    const auto height = correctLast(lot.project, "AH,DC1", {{"MA", 1.6}, {"RA", 1.6}}),
               place = correctLast(lot.project, "BP,",
                   {{"LA", lot.mark.latitude}, {"LN", lot.mark.longitude}, {"HT", lot.mark.height}});
    ASSERT_TRUE(height && place);
    BaseEffect along;
    ASSERT_FALSE(lot.base.preview(*height, along));
    EXPECT_EQ(along.left, QStringList()) << "the mark stays";
    std::vector<BaseRecords::Base> bases;
    ASSERT_FALSE(lot.base.basesOn({"M1"}, bases));
    ASSERT_EQ(bases.size(), 1u);
    const BaseWord atItsPoint = BaseRecords::withHeight(bases[0], 1.6, 1.6);
    EXPECT_EQ(atItsPoint.of.number, height->of.number);
    EXPECT_EQ(atItsPoint.mark.height, height->mark.height);
    EXPECT_EQ(atItsPoint.antennaHeight, height->antennaHeight);
    EXPECT_EQ(lot.say(*place).left, QStringList("M1"));
    EXPECT_LT(lot.worstMiss(), right) << qPrintable(lot.worstName);
}

// A pair was measured by the network, and later a base was set up on that control point.
TEST(BaseDays, APairStaysWithTheBaseThatItWasMeasuredFrom)
{
    Lot lot(unit::Metre);
    lot.known(lot.at(5000, 0), 1.5, BaseNote::Anew);
    lot.antenna = raised(lot.at(5000, 0), 1.5);
    lot.fitToControl();
    const GeodeticPosition control = lot.at(-700, -600, 3);
    lot.antenna = raised(control, 1.5);
    lot.known(raised(control, 0.3), 1.5, BaseNote::Anew); // mistyped
    Pnt mark(lot.onSite(control));
    mark.name = "BASE";
    lot.project.rawFile().WriteGnssPoint(mark);
    lot.measure("T", lot.at(100, 480, -5));
    const BaseEffect effect = lot.known(control, 1.5, BaseNote::SameBase);
    EXPECT_FALSE(effect.carriesFit || effect.needsNewFit);
    EXPECT_EQ(effect.movedPoints, 2) << "with the mark";
    EXPECT_LT(lot.worstMiss(), right) << qPrintable(lot.worstName);
}

// The fit has taken up the wrong heights of the base's antenna and of the rover's pole, so all points are right. They
// stay when both are corrected, also while the site waits for a new fit under another geoid.
TEST(BaseDays, WhatAFitHasPlacedStaysWhicheverHeightIsCorrected)
{
    const QTemporaryDir mapping;
    ASSERT_TRUE(QFile::copy("/usr/share/proj/egm96_15.gtx", mapping.filePath("egm96.gtx")));
    const QStringList heights{"base", "pole"};
    for (const auto &[isOtherGeoid, isAverage] : {std::pair(false, false), {true, false}, {false, true}}) {
        for (const QStringList &corrected : {heights, QStringList(heights.rbegin(), heights.rend())}) {
            SCOPED_TRACE(corrected.join(", ").toStdString() + (isOtherGeoid ? " under another geoid" : "")
                + (isAverage ? ", control measured twice" : ""));
            Lot lot(unit::Metre);
            ASSERT_TRUE(lot.dictionary.openFolder(mapping.path()));
            lot.coordSys.convertHeights = [] {};
            lot.known(lot.mark, 1.6, BaseNote::Anew);
            const auto work
                = [&lot](const char *name, const GeodeticPosition &place) { lot.measure(name, raised(place, 0.1)); };
            SiteFit fit(lot.project);
            for (const auto &[name, place] :
                {std::pair("K1", lot.at(-700, -600, 3)), {"K2", lot.at(650, -700, -9)}, {"K3", lot.at(-640, 690, 1)}}) {
                Pnt control(lot.onSite(place));
                control.name = name;
                ASSERT_FALSE(
                    lot.project.points().AddOrReplacePoint({.record = control, .origin = PointOrigin::typed()}));
                work("M", place);
                Pnt measured = *lot.project.points().pointRecord("M");
                if (isAverage) {
                    work("M2", shifted(place, {0.008, -0.006, 0.004}));
                    const Pnt second = *lot.project.points().pointRecord("M2");
                    static_cast<PntXYZ &>(measured)
                        = {(measured.x + second.x) / 2, (measured.y + second.y) / 2, (measured.z + second.z) / 2};
                    RawRecords records = lot.project.rawFile().records();
                    writeComputedNote(records, {.point = "MEAN", .bases = {"M", "M2"}});
                    ASSERT_FALSE(lot.project.rawFile().Append(records));
                }
                ASSERT_FALSE(fit.storePair(name, measured, PairBoth));
            }
            ASSERT_FALSE(fit.transformation().SolveFromPairs({}));
            lot.apply(fit);
            const GeodeticPosition peg = lot.at(-200, 100, 5);
            const double elevation = lot.onSite(peg).z;
            work("T", peg);
            if (isOtherGeoid)
                ASSERT_FALSE(lot.coordSys.ChangeProjectSystem({"UTM83-11", "egm96.gtx", {}}));
            for (const QString &height : corrected) {
                if (height == heights.front()) {
                    std::vector<BaseRecords::Base> bases;
                    ASSERT_FALSE(lot.base.bases(bases));
                    lot.say(BaseRecords::withHeight(bases.front(), 1.5, 1.5));
                } else {
                    CTDSRaw &raw = lot.project.rawFile();
                    QStringList lines;
                    ASSERT_FALSE(readRawLines(raw, lines));
                    const qsizetype line = lines.indexOf(QRegularExpression("^AH,DC2.*"));
                    const RawEdit edit{.line = line,
                        .text = QString(lines[line]).replace("RA2.000", "RA2.100"),
                        .positions = lot.project.recordedPositions(),
                        .takesAlike = true};
                    ASSERT_FALSE(applyRawEdit(raw, edit, lines));
                    ASSERT_FALSE(lot.project.Replay(ReplayMode::RecomputeAll));
                }
                EXPECT_NEAR(lot.project.points().pointRecord("T")->z, elevation, right) << qPrintable(height);
            }
            SiteFit anew(lot.project);
            ASSERT_FALSE(anew.transformation().SolveFromPairs({}));
            lot.apply(anew);
            EXPECT_NEAR(lot.project.points().pointRecord("T")->z, elevation, right) << "fitted anew";
        }
    }
}

// Each crew has fitted its own averaged base to the same control. Their file was taken into our project, and then ours
// is used again.
TEST(BaseDays, AFitIsThatOfTheFileInUseWhateverAnotherCrewHasFitted)
{
    Lot ours(unit::Metre), theirs(unit::Metre);
    for (const auto &[lot, error, point] :
        {std::tuple(&ours, PntXYZ{1.3, -0.9, 2.1}, "T"), {&theirs, PntXYZ{-0.7, 1.6, -1.1}, "U"}}) {
        lot->average(error, 1.5);
        lot->fitToControl();
        lot->measure(point, lot->at(10, 20, 3));
    }
    const QString own = ours.project.rawFile().fileName();
    ours.office.write("crew2.raw", theirs.office.read(QFileInfo(theirs.project.rawFile().fileName()).fileName()));
    for (const bool isTheirs : {true, false}) {
        ours.office.surveyor.review = [&](ProjectFiles &files) {
            files.rawFile = isTheirs ? ours.office.file("crew2.raw") : own;
            files.recomputesPoints = isTheirs;
        };
        ASSERT_TRUE(ours.project.OnOpenDocument(ours.office.folderOfProject()));
        ASSERT_FALSE(ours.coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
    }
    ours.truth["U"] = theirs.truth["U"];
    ASSERT_LT(ours.worstMiss(), right) << qPrintable(ours.worstName);

    ours.project.job().now = [] { return QDateTime::currentDateTime().addDays(1); };
    ours.project.rawFile().WriteJob(true);
    for (const char *control : {"K1", "K2", "K3", "K4"}) {
        Pnt corrected = *ours.project.points().pointRecord(control);
        corrected.x += 0.1;
        ASSERT_FALSE(ours.project.points().AddOrReplacePoint(
            {.record = corrected, .origin = PointOrigin::asBefore(), .replace = true}));
    }
    SiteFit fit(ours.project);
    ASSERT_FALSE(fit.transformation().SolveFromPairs({}));
    ours.apply(fit);
    EXPECT_TRUE(ours.named.contains("U") && !ours.named.contains("T")) << qPrintable(ours.named.join(' '));
    EXPECT_NEAR(ours.missOf("T"), 0.1, right);
    EXPECT_LT(ours.missOf("U"), right);
    for (const Lot *lot : {&ours, &theirs}) {
        bool fitsSite = false;
        ASSERT_FALSE(ours.base.findFit(lot->sent, fitsSite));
        EXPECT_EQ(fitsSite, lot == &ours);
    }
}

// Theirs hears our base, and its project knows nothing of it. What they measured before the base was corrected comes
// after that, on two evenings.
TEST(BaseDays, AnotherCrewsRoverIsAsRightAsOurBase)
{
    for (const bool isAverage : {false, true}) {
        for (const bool isCorrectedFirst : {false, true}) {
            SCOPED_TRACE(testing::Message() << (isAverage ? "averaged" : "wrong height") << isCorrectedFirst);
            Lot ours(unit::Metre), theirs(unit::Metre);
            ours.antenna = theirs.antenna = raised(ours.mark, 1.7);
            if (isAverage)
                ours.average({1.3, -0.9, 2.1}, 1.7);
            else
                ours.known(ours.mark, 1.5, BaseNote::Anew);
            theirs.sent = ours.sent;
            ours.measure("T", ours.at(100, 50, 3));
            const auto correctBase = [&ours] {
                std::vector<BaseRecords::Base> bases;
                ASSERT_FALSE(ours.base.basesOfProject(bases));
                ours.say({.mark = ours.mark,
                    .antennaHeight = 1.7,
                    .measuredHeight = 1.7,
                    .how = BaseNote::SameBase,
                    .of = bases.front().reference});
            };
            if (isCorrectedFirst)
                correctBase();
            for (const char *point : {"U", "V"}) {
                theirs.measure(point, theirs.at(-60, 80, 2));
                ours.truth[point] = theirs.truth[point];
                ours.office.surveyor.review = [&theirs](ProjectFiles &files) {
                    files.rawFile = theirs.project.rawFile().fileName();
                    files.recomputesPoints = true;
                };
                ASSERT_TRUE(ours.project.OnOpenDocument(ours.office.folderOfProject()));
                ASSERT_FALSE(ours.coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
                if (isCorrectedFirst)
                    EXPECT_LT(ours.worstMiss(), right) << qPrintable(ours.worstName);
            }
            if (!isCorrectedFirst)
                correctBase();
            EXPECT_LT(ours.worstMiss(), right) << qPrintable(ours.worstName);
            ASSERT_FALSE(ours.project.Replay(ReplayMode::RecomputeAll));
            EXPECT_LT(ours.worstMiss(), right) << qPrintable(ours.worstName);
        }
    }
}

// They have copied the project with the base, and measure from it, too. It is corrected before their file comes, or
// after.
TEST(BaseDays, ABaseThatAnotherCrewHasCopiedIsCorrectedForBoth)
{
    for (const bool isNewFile : {false, true}) {
        for (const bool isCorrectedFirst : {false, true}) {
            SCOPED_TRACE(testing::Message() << (isNewFile ? "new file " : "copied file ") << isCorrectedFirst);
            Lot ours(unit::Metre), theirs(unit::Metre);
            ours.project.rawFile().WriteJob(true);
            ours.antenna = theirs.antenna = raised(ours.mark, 1.7);
            ours.known(ours.mark, 1.5, BaseNote::Anew);
            theirs.sent = ours.sent;
            ours.measure("T", ours.at(100, 50, 3));
            theirs.project.OnCloseDocument();
            QDir(theirs.office.folderOfProject()).removeRecursively();
            ASSERT_TRUE(QDir().mkpath(theirs.office.folderOfProject()));
            for (const QString &file : QDir(ours.office.folderOfProject()).entryList(QDir::Files))
                ASSERT_TRUE(QFile::copy(ours.office.file(file), theirs.office.file(file)));
            theirs.office.surveyor.review = [&](ProjectFiles &files) {
                files.startsNewRawFile = isNewFile;
                files.rawFile = isNewFile ? theirs.office.file("crew2.raw") : files.rawFile;
            };
            ASSERT_TRUE(theirs.project.OnOpenDocument(theirs.office.folderOfProject()));
            ASSERT_FALSE(theirs.coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
            theirs.measure("U", theirs.at(-60, 80, 2));
            ours.truth["U"] = theirs.truth["U"];

            const auto correctBase = [&ours] {
                std::vector<BaseRecords::Base> bases;
                ASSERT_FALSE(ours.base.bases(bases));
                ours.say(BaseRecords::withHeight(bases.back(), 1.7, 1.7));
            };
            if (isCorrectedFirst)
                correctBase();
            ours.office.surveyor.review = [&theirs](ProjectFiles &files) {
                files.rawFile = theirs.project.rawFile().fileName();
                files.recomputesPoints = true;
            };
            ASSERT_TRUE(ours.project.OnOpenDocument(ours.office.folderOfProject()));
            ASSERT_FALSE(ours.coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
            if (!isCorrectedFirst)
                correctBase();
            EXPECT_LT(ours.worstMiss(), right) << qPrintable(ours.worstName);
            ASSERT_FALSE(ours.project.Replay(ReplayMode::RecomputeAll));
            EXPECT_LT(ours.worstMiss(), right) << qPrintable(ours.worstName);
        }
    }
}

// The second base was given the place that a wrong control point had brought its own, right one to. Where the site was
// only fitted to a level, its rover has found the control point in the same place.
TEST(BaseDays, OnAKnownPointStaysThereWhenTheControlOfTheFitIsCorrected)
{
    for (const int usage : {PairBoth, PairVertical}) {
        SCOPED_TRACE(usage);
        Lot lot(unit::UsFoot);
        const GeodeticPosition control = lot.at(600, -200, 7), other = lot.at(-350, 420, 12);
        const auto type = [&lot](const QString &name, const GeodeticPosition &place) {
            Pnt point(lot.onSite(place));
            point.name = name;
            ASSERT_FALSE(lot.project.points().AddOrReplacePoint(
                {.record = point, .origin = PointOrigin::typed(), .replace = lot.project.points().PointExists(name)}));
        };
        const auto fitTo = [&lot, usage](const char *name, const GeodeticPosition &measured) {
            SiteFit fit(lot.project);
            ASSERT_FALSE(fit.storePair(name,
                lot.coordSys.positionsOnGrid().toProject(measured.latitude, measured.longitude, measured.height).point,
                usage));
            ASSERT_FALSE(fit.transformation().SolveFromPairs({}));
            lot.apply(fit);
        };
        const auto setUpOn = [&lot](const char *name, const GeodeticPosition &truly) {
            const Pnt point = *lot.project.points().pointRecord(name);
            lot.antenna = raised(truly, 1.5);
            lot.say({.mark = lot.coordSys.positions().toWgs84(point),
                .antennaHeight = 1.5,
                .measuredHeight = 1.5,
                .point = name,
                .isOnGrid = true});
        };
        const auto correctRecord = [&lot](const QString &name, const GeodeticPosition &place) {
            CTDSRaw &raw = lot.project.rawFile();
            QStringList lines;
            ASSERT_FALSE(readRawLines(raw, lines));
            const qsizetype line = lines.indexOf(QRegularExpression("^SP,PN" + name + ",.*"));
            const PntXYZ point = lot.onSite(place);
            const QString record
                = QString::asprintf("SP,PN%s,N %.4f,E %.4f,EL%.4f,--", qPrintable(name), point.y, point.x, point.z);
            ASSERT_FALSE(
                applyRawEdit(raw, {.line = line, .text = record, .positions = lot.project.recordedPositions()}, lines));
            ASSERT_FALSE(lot.project.Replay(ReplayMode::RecomputeAll));
        };
        const GeodeticPosition mistyped = raised(usage == PairBoth ? shifted(control, {0.2, 0.1, 0}) : control, 0.3);
        type("K", mistyped);
        type("M1", lot.mark);
        type("M2", other);
        setUpOn("M1", lot.mark);
        lot.measure("KM", control);
        fitTo("K", control);
        setUpOn("M2", other);
        lot.measure("T2", lot.at(-300, 80, 5));
        lot.measure("KC", control);
        EXPECT_LT(lot.missOf("T2"), right);

        for (const GeodeticPosition &place : {control, mistyped, control, mistyped}) {
            correctRecord("K", place);
            EXPECT_LT(lot.missOf("T2"), right);
        }
        type("K", control);
        fitTo("K", control);
        EXPECT_LT(lot.worstMiss(), right) << qPrintable(lot.worstName);
        EXPECT_TRUE(lot.named.isEmpty());
    }
}

// The site was fitted to four marks, one of them mistyped, and the base stands elsewhere each day.
TEST(BaseDays, OnAPointOfTheSiteFitsIt)
{
    for (const bool isAverage : {true, false}) {
        for (const QStringList &stands : {QStringList{"K2", "P1"}, {"P0", "P1"}, {"P0", "K2"}}) {
            SCOPED_TRACE(testing::Message()
                << (isAverage ? "averaged" : "known") << ", then on " << qPrintable(stands.join(", ")));
            Lot lot(unit::Metre);
            const PntXYZ middle = lot.onSite(lot.mark);
            lot.site = {middle.x, middle.y, 5000, 10000, 20, 0.9998, 12};
            if (isAverage)
                lot.average({1.3, -0.9, 2.1}, 1.5);
            else
                lot.known(lot.mark, 1.5, BaseNote::Anew);
            lot.fitToControl();
            const auto fitAgain = [&lot](double east) {
                Pnt control = *lot.project.points().pointRecord("K3");
                control.x += east;
                ASSERT_FALSE(lot.project.points().AddOrReplacePoint(
                    {.record = control, .origin = PointOrigin::asBefore(), .replace = true}));
                SiteFit fit(lot.project);
                ASSERT_FALSE(fit.transformation().SolveFromPairs({}));
                lot.apply(fit);
            };
            fitAgain(0.4);
            lot.measure("P0", lot.at(-210, 130, 4));
            lot.truth["K2"] = lot.at(650, -700, -9);
            for (const QString &stand : stands) {
                const Pnt point = *lot.project.points().pointRecord(stand);
                lot.antenna = raised(lot.truth.at(stand), 1.6);
                lot.say({.mark = lot.coordSys.positions().toWgs84(point),
                    .antennaHeight = 1.6,
                    .measuredHeight = 1.6,
                    .point = stand,
                    .isOnGrid = stand == "K2"});
                EXPECT_TRUE(lot.isOfSite);
                const int day = int(stands.indexOf(stand)) + 1;
                lot.measure(QStringLiteral("P%1").arg(day), lot.at(-300 + 200 * day, 80, 5));
            }
            SiteFit none(lot.project);
            none.transformation().SetParameters({});
            lot.apply(none);
            fitAgain(-0.4);
            EXPECT_LT(lot.worstMiss(), right) << qPrintable(lot.worstName);
            EXPECT_TRUE(lot.named.isEmpty()) << qPrintable(lot.named.join(' '));
        }
    }
}

// Today's corrections come from another network, so the site is fitted to a mark that was measured before.
TEST(BaseDays, WhatTheSiteIsFittedToStays)
{
    for (const int usage : {PairBoth, PairHorizontal, PairVertical}) {
        SCOPED_TRACE(usage);
        Lot lot(unit::Metre);
        lot.known(lot.mark, 1.5, BaseNote::Anew);
        lot.measure("K", lot.at(600, -200, 7));
        lot.measure("T", lot.at(-300, 80, 5));
        const PntXYZ control = *lot.project.points().pointRecord("K"), other = *lot.project.points().pointRecord("T");
        const PntXYZ off{0.04, -0.03, 0.08};
        SiteFit fit(lot.project);
        ASSERT_FALSE(fit.storePair("K", {control.x + off.x, control.y + off.y, control.z + off.z}, usage));
        ASSERT_FALSE(fit.transformation().SolveFromPairs({}));
        lot.apply(fit);
        const PntXYZ move = difference(*lot.project.points().pointRecord("T"), other);
        EXPECT_NEAR(move.x, usesPlan(usage) ? -off.x : 0, 0.001);
        EXPECT_NEAR(move.z, usesHeight(usage) ? -off.z : 0, 0.001);
        EXPECT_LT(lengthOf(difference(*lot.project.points().pointRecord("K"), control)), 0.001);
    }
}

// Each day has an average of its own, tied to the same monument. Nothing else tells that it was one mark.
TEST(BaseDays, InFilesOfEarlierVersionsAreJoinedByTheirMonument)
{
    Lot lot(unit::Metre);
    const PntXYZ middle = lot.onSite(lot.mark);
    lot.site = {middle.x, middle.y, 5000, 10000, 0, 1, 12};
    Pnt monument(lot.onSite(lot.mark));
    monument.name = "K1";
    monument.z -= 0.15; // mistyped
    ASSERT_FALSE(lot.project.points().AddOrReplacePoint({.record = monument, .origin = PointOrigin::typed()}));
    CTDSRaw &raw = lot.project.rawFile();
    for (const PntXYZ &error : {PntXYZ{5, -4, 6}, {-1, 3, 2}}) {
        const GeodeticPosition average = shifted(lot.mark, error);
        raw.WriteAntenna(1.5, 1.5, false, {});
        raw.WriteBasePosition(std::nullopt, average.latitude, average.longitude, average.height);
        lot.sent = raised(average, 1.5);
        SiteFit fit(lot.project);
        ASSERT_FALSE(fit.storePair("K1",
            lot.coordSys.positionsOnGrid().toProject(average.latitude, average.longitude, average.height).point,
            PairBoth));
        ASSERT_FALSE(fit.transformation().SolveFromPairs({}));
        ASSERT_FALSE(fit.recordParameters());
        lot.measure(error.x > 0 ? "T1" : "T1again", lot.at(512, -433, 22));
    }
    monument.z += 0.15;
    ASSERT_FALSE(lot.project.points().AddOrReplacePoint(
        {.record = monument, .origin = PointOrigin::asBefore(), .replace = true}));
    SiteFit fit(lot.project);
    ASSERT_FALSE(fit.transformation().SolveFromPairs({}));
    lot.apply(fit);
    EXPECT_LT(lot.worstMiss(), right) << qPrintable(lot.worstName);
    EXPECT_TRUE(lot.named.isEmpty());
}

namespace {

/// Several days as chance has them. Heights and places are mistyped and corrected, and the base is left running with
/// what it was told before.
class RandomDays {
public:
    explicit RandomDays(unsigned seed) : m_random(seed), m_lot(pick(2) ? unit::Metre : unit::UsFoot)
    {
        m_lot.tellsBase = pick(2);
        m_isTied = pick(3) == 0;
        const PntXYZ middle = m_lot.onSite(m_mark);
        m_lot.site = {middle.x, middle.y, 5000, 10000, some(30), 1 + some(0.0005), some(20)};
        if (m_isTied) {
            m_lot.site.rotation = 0;
            m_lot.site.scale = 1;
        }
    }

    void run()
    {
        averageAnew(true);
        work(2);
        if (m_isTied)
            tieToMark();
        else
            m_lot.fitToControl();
        work(2);
        if (!m_isTied || m_typed == m_height)
            look("the first day");
        correctHeight();
        look("its height");
        for (int day = 1 + pick(3); day > 0; --day) {
            setTripod(true);
            if (pick(3) == 0)
                takePlaceOfMark();
            else
                know();
            work(2);
            correctHeight();
            correctPlace();
            look("a day on");
        }
        if (pick(2))
            workByNetwork();
        if (pick(2))
            workFromOtherMark();
    }

private:
    double some(double most) { return std::uniform_real_distribution<double>(-most, most)(m_random); }
    int pick(int count) { return int(m_random() % unsigned(count)); }
    PntXYZ someWay(double most) { return {some(most), some(most), some(most)}; }
    GeodeticPosition somewhere() { return m_lot.at(some(800), some(800), some(30)); }
    static double rounded(double height) { return std::round(height * 1000) / 1000; }

    void look(const char *when)
    {
        EXPECT_LT(m_lot.worstMiss(), right) << when << ": " << qPrintable(m_lot.worstName);
        m_lot.apply();
        EXPECT_LT(m_lot.worstMiss(), right) << when << ", applied: " << qPrintable(m_lot.worstName);
        for (const QString &name : std::as_const(m_lot.named))
            EXPECT_GT(m_lot.missOf(name), right) << when << ", a false alarm: " << qPrintable(name);
    }
    QStringList work(int count)
    {
        QStringList names;
        for (; count > 0; --count) {
            names << QString("T%1").arg(++m_points);
            m_lot.measure(names.last(), somewhere());
        }
        return names;
    }
    void setTripod(bool mayErr)
    {
        m_height = rounded(1.5 + some(0.4));
        m_typed = mayErr && pick(2) ? rounded(m_height + some(0.3)) : m_height;
        m_lot.antenna = raised(m_mark, m_height);
    }
    void averageAnew(bool mayErr)
    {
        setTripod(mayErr);
        m_isAverage = m_isOwnAverage = true;
        m_isSlip = false;
        m_lot.average(someWay(6), m_typed);
    }
    /// The base's mark is a control point of the site.
    void tieToMark()
    {
        Pnt control(m_lot.onSite(m_mark));
        control.name = "K1";
        ASSERT_FALSE(m_lot.project.points().AddOrReplacePoint({.record = control, .origin = PointOrigin::typed()}));
        const GeodeticPosition said = present();
        SiteFit fit(m_lot.project);
        const PntXYZ source
            = m_lot.coordSys.positionsOnGrid().toProject(said.latitude, said.longitude, said.height).point;
        ASSERT_FALSE(fit.storePair("K1", source, PairBoth));
        ASSERT_FALSE(fit.transformation().SolveFromPairs({}));
        m_lot.apply(fit);
    }
    /// A second average is not used.
    void takePlaceOfMark()
    {
        m_isOwnAverage = false;
        say(BaseNote::SameMark, present());
    }
    void know()
    {
        m_isAverage = m_isOwnAverage = false;
        m_isSlip = pick(2);
        say(BaseNote::SameMark, m_isSlip ? shifted(m_mark, someWay(2)) : m_mark);
    }
    /// As the records have it.
    GeodeticPosition present() const
    {
        std::vector<BaseRecords::Base> bases;
        EXPECT_FALSE(m_lot.base.bases(bases));
        return bases.back().mark;
    }
    void say(BaseNote::How how, const GeodeticPosition &place)
    {
        m_lot.say({.mark = place,
            .antennaHeight = m_typed,
            .measuredHeight = m_typed,
            .isAverage = m_isAverage,
            .how = how,
            .of = m_lot.lastSaid()});
    }
    /// An antenna that was averaged stays where it is, and its mark moves.
    void correctHeight()
    {
        if (m_typed == m_height)
            return;
        const GeodeticPosition mark = m_isOwnAverage ? raised(present(), m_typed - m_height) : present();
        m_typed = m_height;
        if (pick(2))
            correct([&] { say(BaseNote::SameBase, mark); });
        else
            correct([&] {
                editRecord("AH,DC1", {{"MA", m_height * m_lot.toShown}, {"RA", m_height * m_lot.toShown}});
            });
    }
    void correctPlace()
    {
        if (!std::exchange(m_isSlip, false))
            return;
        if (pick(2))
            correct([&] { say(BaseNote::SameBase, m_mark); });
        else
            correct([&] {
                editRecord(
                    "BP,", {{"LA", m_mark.latitude}, {"LN", m_mark.longitude}, {"HT", m_mark.height * m_lot.toShown}});
            });
    }
    void editRecord(const QByteArray &kind, const std::map<QString, double> &numbers)
    {
        const auto word = correctLast(m_lot.project, kind, numbers);
        ASSERT_TRUE(word);
        m_lot.say(*word);
    }
    /// For some time the base goes on with what it was told before, as the surveyor knows.
    void correct(const std::function<void()> &correction)
    {
        const GeodeticPosition before = m_lot.sent;
        correction();
        const GeodeticPosition now = std::exchange(m_lot.sent, before);
        m_lot.named << work(pick(2));
        m_lot.sent = now;
    }
    void workByNetwork()
    {
        const auto sent = m_lot.sent, antenna = m_lot.antenna;
        m_lot.sent = m_lot.antenna = m_lot.at(3000, 2000, 40);
        m_lot.named << work(2);
        m_lot.sent = sent;
        m_lot.antenna = antenna;
        look("a network");
    }
    void workFromOtherMark()
    {
        m_mark = somewhere();
        setTripod(false);
        m_isAverage = pick(2);
        if (m_isAverage)
            averageAnew(false);
        else
            say(BaseNote::Anew, m_mark);
        work(2);
        look("another mark");
        if (m_isAverage) {
            know();
            work(1);
            correctPlace();
            look("the other mark is known");
        }
    }

    std::mt19937 m_random;
    Lot m_lot;
    GeodeticPosition m_mark = m_lot.mark;
    double m_height = 0, m_typed = 0;
    bool m_isAverage = false, m_isOwnAverage = false, m_isSlip = false, m_isTied = false;
    int m_points = 0;
};

} // namespace

TEST(BaseDays, HoldWhateverIsLearnedOfTheBase)
{
    const int jobs = qEnvironmentVariableIntValue("QUILLMARK_DAYS");
    for (unsigned seed = 0; seed < unsigned(jobs ? jobs : 12); ++seed) {
        SCOPED_TRACE(testing::Message() << "seed " << seed);
        RandomDays(seed).run();
    }
}

namespace {

/// A total station works on the rover's points, which are deleted and typed over since. Each day may have a raw data
/// file of its own, and the surveyor goes back to a former one for a correction.
class MixedDays {
public:
    explicit MixedDays(unsigned seed) : m_random(seed), m_lot(pick(2) ? unit::Metre : unit::UsFoot) { }

    void run()
    {
        setUp();
        for (int steps = 10 + pick(20); steps > 0; --steps) {
            const int step = pick(12);
            if (step == 0)
                setUp();
            else if (step < 4)
                measure();
            else if (step < 7)
                shoot();
            else if (step < 9)
                giveUpPoint();
            else if (step == 9)
                open(QString("day%1.raw").arg(m_files.size()), true);
            else
                correct();
        }
        while (correct()) {
        }
        look("corrected");
        ASSERT_FALSE(m_lot.project.Replay(ReplayMode::RecomputeAll));
        look("recomputed");
    }

private:
    struct Setup {
        int mark = 0;
        double height = 0, typed = 0; // of the antenna
    };
    struct Mark {
        GeodeticPosition place;
        bool isAverage = false;
    };

    int pick(int count) { return int(m_random() % unsigned(count)); }
    double some(double most) { return std::uniform_real_distribution<double>(-most, most)(m_random); }
    GeodeticPosition markOf(int mark) const { return m_lot.at(900 * mark, 0, 10 * mark); }

    void setUp()
    {
        const int mark = pick(3);
        const double height = 1.3 + 0.01 * double(m_setups.size());
        const bool isKnown = m_marks.contains(mark);
        if (!isKnown || pick(3) == 0) {
            const bool isOff = pick(2);
            m_marks[mark]
                = {isOff ? shifted(markOf(mark), {some(0.5), some(0.5), some(0.5)}) : markOf(mark), isOff && !isKnown};
        }
        m_setups.push_back({mark, height, pick(2) ? height + 0.2 : height});
        m_lot.antenna = raised(markOf(mark), height);
        BaseWord word = wordOn(m_setups.back());
        if (isKnown)
            word.of
                = find([&](const Setup &setup) { return setup.mark == mark; }).value_or(BaseRecords::Base()).reference;
        word.how = isKnown ? BaseNote::SameMark : BaseNote::Anew;
        record(word);
        m_lot.sent = raised(word.mark, word.antennaHeight);
    }
    BaseWord wordOn(const Setup &setup) const
    {
        const auto &[place, isAverage] = m_marks.at(setup.mark);
        return {.mark = place, .antennaHeight = setup.typed, .measuredHeight = setup.typed, .isAverage = isAverage};
    }
    void record(const BaseWord &word)
    {
        const auto failure = m_lot.base.record(word);
        EXPECT_FALSE(failure) << qPrintable(failure->text);
    }
    /// Each height was typed once.
    std::optional<BaseRecords::Base> find(const std::function<bool(const Setup &)> &isWanted) const
    {
        std::vector<BaseRecords::Base> bases;
        EXPECT_FALSE(m_lot.base.bases(bases));
        for (const BaseRecords::Base &base : bases) {
            for (const Setup &setup : m_setups) {
                if (std::abs(setup.typed - base.antennaHeight) < 0.002 && isWanted(setup))
                    return base;
            }
        }
        return std::nullopt;
    }

    /// One slip; false where there is none.
    bool correct()
    {
        const auto isWrong = [this](const Setup &setup) {
            return setup.typed != setup.height
                || metresBetween(m_marks.at(setup.mark).place, markOf(setup.mark)) > 0.001;
        };
        const auto wrong = std::ranges::find_if(m_setups, isWrong);
        if (wrong == m_setups.end())
            return false;
        const QString last = m_files.back();
        if (const QString file = m_files[pick(int(m_files.size()))]; file != last)
            open(file, false);
        const auto isThis = [&](const Setup &setup) { return &setup == &*wrong; };
        auto base = find(isThis);
        if (!base) { // it was set up later
            open(last, false);
            base = find(isThis);
        }
        EXPECT_TRUE(base);
        Mark &mark = m_marks[wrong->mark];
        if (wrong->typed != wrong->height) {
            wrong->typed = wrong->height;
            const BaseWord word
                = BaseRecords::withHeight(base.value_or(BaseRecords::Base()), wrong->height, wrong->height);
            EXPECT_TRUE(mark.isAverage || metresBetween(word.mark, mark.place) < 0.001) << "a known mark stays";
            mark.place = word.mark;
            record(word);
        } else {
            mark = {markOf(wrong->mark)};
            BaseWord word = wordOn(*wrong);
            word.how = BaseNote::SameBase;
            word.of = base.value_or(BaseRecords::Base()).reference;
            record(word);
        }
        const Setup &present = m_setups.back(); // is started again
        m_lot.sent = raised(m_marks.at(present.mark).place, present.typed);
        if (QFileInfo(m_lot.project.rawFile().fileName()).fileName() != last)
            open(last, false);
        return true;
    }
    void open(const QString &file, bool isNew)
    {
        m_lot.office.surveyor.review = [this, file, isNew](ProjectFiles &chosen) {
            chosen.rawFile = m_lot.office.file(file);
            chosen.startsNewRawFile = isNew;
        };
        ASSERT_TRUE(m_lot.project.OnOpenDocument(m_lot.office.folderOfProject()));
        ASSERT_FALSE(m_lot.coordSys.ChangeProjectSystem({"UTM83-11", "Ellipsoidal", {}}));
        if (isNew)
            m_files << file;
    }

    void measure()
    {
        const QString name = QString("T%1").arg(m_lot.truth.size() + m_givenUp.size());
        m_lot.measure(name, m_lot.at(some(800), some(800), some(30)));
    }
    /// At 45 degrees and 30 m from a point that the rover has measured, in the direction of another one.
    static PntXYZ sighted(const PntXYZ &from, const PntXYZ &to)
    {
        PntXYZ place = traversed(from, azm(from, to) + 45, 30);
        place.z = from.z;
        return place;
    }
    void shoot()
    {
        if (m_lot.truth.size() < 2)
            return;
        const auto from = std::next(m_lot.truth.begin(), pick(int(m_lot.truth.size()) - 1)), to = std::next(from);
        const Pnt station = *m_lot.project.points().pointRecord(from->first),
                  backsight = *m_lot.project.points().pointRecord(to->first);
        Pnt corner(sighted(station, backsight));
        corner.name = QString("E%1").arg(m_shots.size());
        m_shots[corner.name] = sighted(m_lot.onSite(from->second), m_lot.onSite(to->second));
        RawRecords records = m_lot.project.rawFile().records();
        records.WriteHeights(0, 0, true);
        records.WriteSetup(station, backsight, azm(station, backsight), {0, 90, dist(station, backsight)});
        records.WriteSideshot(station, corner, {45, 90, 30});
        ASSERT_FALSE(m_lot.project.points().AddOrReplacePoint(
            {.record = corner, .origin = PointOrigin::measured(PointOrigin::OfGround)}, records));
    }
    /// It was cleared up, or is in the office's list now.
    void giveUpPoint()
    {
        if (m_lot.truth.empty())
            return;
        const auto point = std::next(m_lot.truth.begin(), pick(int(m_lot.truth.size())));
        CSvPnts &points = m_lot.project.points();
        Pnt listed = *points.pointRecord(point->first);
        listed.y += 0.004;
        if (pick(2))
            ASSERT_TRUE(points.DeletePoint(point->first, false));
        else
            ASSERT_FALSE(points.AddOrReplacePoint({.record = listed, .origin = PointOrigin::typed(), .replace = true}));
        m_givenUp << point->first;
        m_lot.truth.erase(point);
    }

    void look(const char *when)
    {
        EXPECT_LT(m_lot.worstMiss(), right) << when << ": " << qPrintable(m_lot.worstName);
        for (const auto &[name, place] : m_shots) {
            const auto point = m_lot.project.points().pointRecord(name);
            EXPECT_TRUE(point && point->IsNear(place, right * m_lot.toShown)) << when << ": " << qPrintable(name);
        }
    }

    std::mt19937 m_random;
    Lot m_lot;
    std::map<int, Mark> m_marks; // as they are known
    std::vector<Setup> m_setups;
    QStringList m_files{"Job7.raw"};
    std::map<QString, PntXYZ> m_shots;
    QStringList m_givenUp;
};

} // namespace

TEST(BaseDays, TakeAlongWhatATotalStationMeasuredFromTheRoversPoints)
{
    const int jobs = qEnvironmentVariableIntValue("QUILLMARK_DAYS");
    for (unsigned seed = 0; seed < unsigned(jobs ? jobs : 12); ++seed) {
        SCOPED_TRACE(testing::Message() << "seed " << seed);
        MixedDays(seed).run();
    }
}
