#include "survey/control/wrongreach.h"

#include "job/tests/jobfixture.h"

namespace {

QString shotTo(const char *point)
{
    return QStringLiteral("SS,OPS1,FP%1,AR0.00000,ZE90.00000,SD50.0000,--").arg(point);
}

const QStringList day{"--Target: Round constant 0.0mm", "LS,HI1.500,HR1.600", "RS,PNK1,CR0.00000,ZE90.00000,SD50.0000",
    "RS,PNK2,CR90.00000,ZE90.00000,SD50.0000", "OC,OPS1", "BK,OPS1,BPK1,BS45.00000,BC0.00000", shotTo("A1"),
    shotTo("A2"), "LS,HI1.500,HR0.000", shotTo("Bolt"), "LS,HI1.500,HR1.600", shotTo("A3"),
    "--Target: Mini constant 17.5mm", shotTo("B1")};

/// What he is asked about, and in the end the records that are to be corrected.
struct Surveyor {
    bool knowsOfOthers = false; // that they were wrong, too
    QStringList asked = {};

    WrongReach reachOf(const QStringList &lines, const RecordedHeights &heights)
    {
        return {lines, heights, points, [this](WrongReach::Doubt doubt, const QStringList &names) {
                    const char *const of = doubt == WrongReach::FreeStation ? "station by "
                        : doubt == WrongReach::Backsight                    ? "back to "
                        : doubt == WrongReach::SiteFit                      ? "fit by "
                                                                            : "";
                    asked << of + names.join(' ');
                    return knowsOfOthers;
                }};
    }
    KnownPoints points = {};
};

} // namespace

TEST(WrongReach, AsksOfAllThatMayHaveBeenMeasuredWithTheValue)
{
    using enum WrongReach::Choice;
    using Lines = std::vector<qsizetype>;
    const RecordedHeights heights(day);
    const struct {
        const char *name;
        bool isPrism;
        WrongReach::Choice choice;
        Lines chosen;
        std::string asked;
        Lines right, wrong; // by the answer
        std::string askedIfWrong = ""; // then
    } rows[] = {
        {"one pole", false, OnePoint, {6}, "station by K1 K2", {6}, {2, 3, 5, 6, 7, 11, 13}, "|A2 A3 B1"},
        {"one pole on two points", false, Several, {6, 7}, "station by K1 K2|A3 B1", {6, 7}, {2, 3, 5, 6, 7, 11, 13}},
        {"a pole until the bolt", false, AndLater, {6}, "A3 B1|station by K1 K2", {6, 7}, {2, 3, 5, 6, 7, 11, 13}},
        {"a pole that was noticed at last", false, Latest, {13}, "A1 A2 A3|station by K1 K2", {13},
            {2, 3, 5, 6, 7, 11, 13}},
        {"one prism", true, OnePoint, {6}, "", {6}, {6}},
        {"a prism until the next one", true, AndLater, {6}, "Bolt A3|station by K1 K2", {6, 7}, {2, 3, 6, 7, 9, 11}},
        {"two prisms", true, Several, {6, 7}, "station by K1 K2", {6, 7}, {2, 3, 6, 7}},
    };
    for (const auto &row : rows) {
        for (const bool isWrongToo : {false, true}) {
            SCOPED_TRACE(std::string(row.name) + (isWrongToo ? ", wrong everywhere" : ", right elsewhere"));
            Surveyor surveyor{isWrongToo};
            for (const char *name : {"A1", "A2", "A3", "B1", "Bolt"})
                surveyor.points.add(name, 0, 0);
            WrongReach reach = surveyor.reachOf(day, heights);
            const HeightCorrection chosen{MeasuredHeight::Target, 1.8, row.chosen};
            const Lines found
                = row.isPrism ? reach.ofPrism(chosen, row.choice).lines : reach.ofHeight(chosen, row.choice).lines;
            EXPECT_EQ(found, isWrongToo ? row.wrong : row.right);
            EXPECT_EQ(surveyor.asked.join('|').toStdString(), row.asked + (isWrongToo ? row.askedIfWrong : ""));
        }
    }
}

// From K1 only the next station was measured. The last set-up is told again the next morning.
TEST(WrongReach, AsksOfATraverseWhoseFirstLegHadTheWrongPrism)
{
    const QString back = "BR,OPT1,BPK1,AR0.00000,ZE90.00000,SD80.0000";
    const QStringList lines{"--Target: Round constant 0.0mm", "LS,HI1.500,HR1.600", "OC,OPK1", "BK,OPK1,BPK2",
        "BR,OPK1,BPK2,AR0.00000,ZE90.00000,SD60.0000", "SS,OPK1,FPT1,AR50.00000,ZE90.00000,SD80.0000,--",
        "LS,HI1.470,HR1.600", "OC,OPT1", "BK,OPT1,BPK1", back, "SS,OPT1,FPA1,AR10.00000,ZE90.00000,SD20.0000,--",
        "SS,OPT1,FPA2,AR20.00000,ZE90.00000,SD20.0000,--", "--Target: Mini constant 17.5mm", "OC,OPT1", "BK,OPT1,BPK1",
        back, "SS,OPT1,FPB1,AR30.00000,ZE90.00000,SD20.0000,--"};
    const RecordedHeights heights(lines);
    for (const bool isWrongToo : {false, true}) {
        Surveyor surveyor{isWrongToo};
        WrongReach reach = surveyor.reachOf(lines, heights);
        const auto found = reach.ofPrism({MeasuredHeight::Target, 1.6, {5}}, WrongReach::AndLater).lines;
        EXPECT_EQ(found, (isWrongToo ? std::vector<qsizetype>{4, 5, 9, 10, 11, 15} : std::vector<qsizetype>{5}));
        EXPECT_EQ(surveyor.asked.join('|').toStdString(), isWrongToo ? "A1 A2|back to K2 K1" : "A1 A2|back to K2");
    }
}

// He has raised the station between two points, and the benchmark may have had another pole. Where that was right, he
// hears of other points with the value, and no more of the benchmark.
TEST(WrongReach, AsksOfTheBenchmarkThatWasSightedBetweenThePoints)
{
    const QString pole = "LS,HI1.500,HR2.000";
    const QStringList lines{pole, "OC,OPK1", "BK,OPK1,BPK2", "BR,OPK1,BPK2,AR0.00000,ZE90.00000,SD60.0000",
        "LS,HI1.500,HR1.600", "SS,OPK1,FPA1,AR10.00000,ZE90.00000,SD20.0000,--", pole,
        "SS,OPK1,FPA2,AR20.00000,ZE90.00000,SD20.0000,--", "RE,OPK1,FE100.000,ZE90.00000,SD20.0000,--Remote elev",
        "AP,PNK1,N 0.0000,E 0.0000,EL100.0000,--", "SS,OPK1,FPA3,AR30.00000,ZE90.00000,SD20.0000,--"};
    const RecordedHeights heights(lines);
    for (const bool isWrongToo : {false, true}) {
        Surveyor surveyor{isWrongToo};
        const HeightCorrection found
            = surveyor.reachOf(lines, heights).ofHeight({MeasuredHeight::Target, 2.15, {7}}, WrongReach::AndLater);
        EXPECT_EQ(surveyor.asked, QStringList("station by "));
        EXPECT_EQ(std::ranges::count(found.lines, 8), isWrongToo);
        EXPECT_TRUE(found.includes(7) && found.includes(10));
        const Correction correction = heights.correctionOf(found);
        EXPECT_FALSE(correction.beginsHere || correction.isOfThese);
        EXPECT_EQ(correction.settled.contains(6), !isWrongToo);
    }
}

// One pole stood on the backsight and on the points. Where another point had it rightly, the backsight may, too.
TEST(WrongReach, FindsTheBacksightThatHadThePoleOfItsPoints)
{
    const QStringList lines{"LS,HI1.500,HR2.000", "OC,OPK1", "BK,OPK1,BPK2",
        "BR,OPK1,BPK2,AR0.00000,ZE90.00000,SD60.0000", "SS,OPK1,FPA1,AR10.00000,ZE90.00000,SD20.0000,--",
        "SS,OPK1,FPA2,AR20.00000,ZE90.00000,SD20.0000,--"};
    const RecordedHeights heights(lines);
    HeightCorrection pole{MeasuredHeight::Target, 2.015, {5}};
    EXPECT_TRUE(heights.backsightsWith(pole).empty());
    pole.add({4});
    EXPECT_EQ(heights.backsightsWith(pole), (std::vector<qsizetype>{2, 3}));
    pole.add(heights.backsightsWith(pole));
    const Correction correction = heights.correctionOf(pole);
    EXPECT_EQ(correction.given, (std::map<qsizetype, QString>{{0, "LS,HI1.500,HR2.015"}}));
    EXPECT_TRUE(correction.settled.empty());
}

// The day's pole stood on the marks, too. One pair was taken before there was a fit, the other one under it. For two
// more the point got other coordinates first: by a geoid, which the records of the point need not tell, and by another
// coordinate system.
TEST(WrongReach, AsksOfThePairsThatWereTakenFromMeasuredPoints)
{
    const QString position = "EP,TM1,LA51,LN-115,HT10.0000,RH0,RV0";
    const QStringList lines{"AH,DC2,MA2.000,ME2,RA2.000", position, "GS,PNC1,N 100.0000,E 200.0000,EL10.0000,--",
        "RP,PNM1,N 100.00004,E 200.00002,EL10.00001,--", position, "GS,PNC3,N 400.0000,E 200.0000,EL50.0000,--",
        position, "GS,PNC4,N 500.0000,E 200.0000,EL50.0000,--", "AP,PNC4,N 600.0000,E 700.0000,EL10.0000,--",
        "RP,PNM3,N 400.00003,E 200.00001,EL10.00001,--", "RP,PNM4,N 600.00003,E 700.00001,EL10.00001,--",
        "HA,N 0.0000,E 0.0000,TH5.0000,TE0.0000,RT0.000000000,SC1.0000000000",
        "VA,PV3,N 0.0000,E 0.0000,LZ0.4000,SO0.00000,SA0.00000,GNEllipsoidal", position,
        "GS,PNC2,N 305.0000,E 200.0000,EL10.4000,--", position, "GS,PNQ,N 205.0000,E 200.0000,EL10.4000,--",
        "RP,PNM2,N 300.0000,E 200.0000,EL10.0000,--"};
    const RecordedHeights heights(lines);
    for (const bool isWrongToo : {false, true}) {
        Surveyor surveyor{isWrongToo};
        WrongReach reach = surveyor.reachOf(lines, heights);
        const auto found = reach.ofHeight({MeasuredHeight::Antenna, 2.2, {15}}, WrongReach::AndLater).lines;
        EXPECT_EQ(found, (isWrongToo ? std::vector<qsizetype>{1, 4, 6, 13, 15} : std::vector<qsizetype>{15}));
        EXPECT_EQ(surveyor.asked.join('|').toStdString(), "fit by C1 C3 C4 C2");
    }
    const QStringList more = lines + QStringList{position, "GS,PNR,N 215.0000,E 200.0000,EL10.4000,--"};
    const RecordedHeights heightsOfMore(more);
    Surveyor surveyor;
    surveyor.reachOf(more, heightsOfMore).ofHeight({MeasuredHeight::Antenna, 2.2, {18}}, WrongReach::Latest);
    EXPECT_EQ(surveyor.asked.join('|').toStdString(), "fit by C1 C3 C4 C2|Q");
}

TEST(WrongReach, AsksOfEachFreeStationThatAChosenPointWasMeasuredFrom)
{
    QStringList lines = day;
    lines << "LS,HI1.550,HR1.600"
          << "RS,PNK1,CR0.00000,ZE90.00000,SD40.0000"
          << "RS,PNK3,CR90.00000,ZE90.00000,SD40.0000"
          << "OC,OPS2"
          << "BK,OPS2,BPK1,BS45.00000,BC0.00000"
          << "SS,OPS2,FPC1,AR0.00000,ZE90.00000,SD50.0000,--";
    const RecordedHeights heights(lines);
    Surveyor surveyor{true};
    for (const char *name : {"A1", "A2", "A3", "B1", "C1"})
        surveyor.points.add(name, 0, 0);
    const HeightCorrection chosen{MeasuredHeight::Target, 1.75, {6, 7, 11, 13, 19}};
    const HeightCorrection found = surveyor.reachOf(lines, heights).ofHeight(chosen, WrongReach::Several);
    EXPECT_EQ(surveyor.asked, QStringList("station by K1 K2 K3"));
    EXPECT_EQ(found.lines, (std::vector<qsizetype>{2, 3, 5, 6, 7, 11, 13, 15, 16, 18, 19}));
}
