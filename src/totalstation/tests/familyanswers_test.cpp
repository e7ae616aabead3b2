// Tests of the parsers alone, with answers that the simulators do not send.
#include "totalstation/protocols/fields.h"
#include "totalstation/protocols/protocol.h"
#include <gtest/gtest.h>

using namespace t2;

namespace {

struct Parser {
    explicit Parser(Family family) : protocol(makeProtocol(family))
    {
        state.record = *std::ranges::find(modelTable(), family, &ModelRecord::family);
    }
    Verdict take(const QByteArray &waiting, const QByteArray &text, qint64 nowMs = 0)
    {
        return protocol->ParseResponse({text, waiting, settings, nowMs}, state);
    }

    std::unique_ptr<Protocol> protocol;
    DriverState state;
    DriverSettings settings;
};

QByteArray checked(const QByteArray &record) { return AppendXorChecksum(record).chopped(1); }

bool isSame(double a, double b) { return isDefined(a) ? std::abs(a - b) < 1e-7 : !isDefined(b); }

constexpr double none = undefined;

const struct {
    Family family;
    QByteArray waiting, answer;
    Shot shot;
} shots[] = {
    {Family::Gsi, "GET/M/WI21\r\n", "*21.024+0000000009030150 ", {90 + 30.25 / 60, none, none}},
    {Family::Gsi, "GET/M/WI21\r\n", "21.103+12345678 ", {123.45678, none, none}},
    {Family::Gsi, "GET/M/WI21\r\n", "*21.102+0000000020000000 ", {180, none, none}},
    {Family::Gsi, "GET/M/WI31\r\n", "31..06+00012345 ", {none, none, 1.2345}},
    {Family::Gsi8, "u\r\n", "110001+00000001 21.322+20000000 22.322+09364360 31..00+00030485 ",
        {180, 84.27924, 30.485}},
    {Family::Gsi8, "u\r\n",
        "*110002+00000000PILLAR 7 21.024+0000000003545100 22.024+0000000009117510 31...0+0000000000013825 ",
        {35.7527778, 91.2975, 13.825}},
    {Family::Srx, "Ea\r\n", "\nEa 1000,0,1.5,0,100.0,90.3000,45.0000\r", {45, 90.5, 30.48}},
    {Family::Rts, "Ef\r\n", "Ef 123456,3240000,1620000,0\r", {45, 90, 12.3456}},
    {Family::Rts, "Ef\r\n", "Ef 0,0,0,0,90.5,45.25,12.5,0,0,0\r", {45.25, 90.5, 12.5}},
    {Family::SetBasic, "\x11", "0012345 0903000 0450000", {45, 90.5, 12.345}},
    {Family::Robotic, "C31065\x03", checked("Q16000000-08000000000000m0100"), {315, 90, none}},
    {Family::Robotic, "C31065\x03", checked("Q09000000-00000000000000d0100"), {0, 90, none}},
    {Family::NonRobotic, "C067\x03", checked("'09000000-04530000d"), {314.5, 90, none}},
    {Family::NonRobotic, "C067\x03", "?000012345f", {none, none, 3.762756}},
    // Recorded from a real instrument that was set to gons
    {Family::Nts, "C067\x03\r\n", "?+00043575m0970930+1317260g+00043530t**+00+00111", {118.5534, 87.3837, 43.575}},
    {Family::Robot5600, "Angle\x04", "A,165=100.0000,166=50.0000", {90, 45, none}},
    {Family::Trigger, "RG\r\n", "7=90.3000\r\n8=45.0000\r\n9=12.345\r\n\x04", {90.5, 45, 12.345}},
    {Family::Basic, "a", "HHD 90.30.00 VVD 45.00.00 SLM 12.345\r", {90.5, 45, 12.345}},
    {Family::Basic, "02022\n", "HHM1600VCC 45.5SLF 100.0AIM 5\r", {90, 45.5, 30.48}},
    {Family::Series, "DISTANCE", "TCMSR SD:12345 A Bx", {none, none, 12.345}},
    {Family::Elta, "FMW\r\n", "Hz 123.4530 DMS|V1 90.0000 DMS", {123 + 45.5 / 60, 90, none}},
    {Family::Elta, "FMW\r\n", "Hz 1600 mil|V1 1600 mil", {90, 90, none}},
};

} // namespace

TEST(FamilyAnswers, GiveTheirValuesInDegreesAndMetres)
{
    for (const auto &row : shots) {
        SCOPED_TRACE(row.answer.toStdString());
        Parser parser(row.family);
        EXPECT_TRUE(parser.take(row.waiting, row.answer).completes);
        EXPECT_PRED2(isSame, parser.state.single.horizontal, row.shot.horizontal);
        EXPECT_PRED2(isSame, parser.state.single.zenith, row.shot.zenith);
        EXPECT_PRED2(isSame, parser.state.single.slope, row.shot.slope);
    }
}

TEST(FamilyAnswers, ADamagedCharacterNeverGivesAnotherValue)
{
    for (const auto &row : shots) {
        for (qsizetype at = 0; at < row.answer.size(); ++at) {
            if (!QChar::fromLatin1(row.answer[at]).isDigit())
                continue;
            const QByteArray damaged = QByteArray(row.answer).replace(at, 1, "x");
            Parser parser(row.family);
            if (!parser.take(row.waiting, damaged).completes || parser.state.status != Status::Good)
                continue;
            const Shot &got = parser.state.single;
            for (const auto value : {&Shot::horizontal, &Shot::zenith, &Shot::slope})
                EXPECT_TRUE(!isDefined(got.*value) || isSame(got.*value, row.shot.*value)) << damaged.toStdString();
        }
    }
}

TEST(FamilyAnswers, WhatIsCutOrImpossibleIsNoShot)
{
    const std::tuple<Family, QByteArray, QByteArray> rows[] = {
        {Family::Gsi, "GET/M/WI21\r\n", "21.104+0903015"},
        {Family::Gsi, "GET/M/WI22\r\n", "21.104+09030150 "},
        {Family::Gsi, "GET/M/WI22\r\n", "22.104+09075150 "},
        {Family::Gsi8, "u\r\n", "21.322+20000000 22.322+09364360 31..09+00030485 "},
        {Family::Gsi8, "u\r\n", "21.104+0000000009030150 22.104+0000000009030150 31..06+0000000000012345 "},
        {Family::Gsi8, "u\r\n", "*21.104+09030150 22.104+09030150 31..06+00012345 "},
        {Family::Set, "Ea\r\n", "Ea 0000,0,1.5,0,100.0,90.3000,45.30\r"},
        {Family::Set, "Ea\r\n", "\x06"},
        {Family::Set, QByteArray(1, 0), "Ea 0000,0000,1.5,0,100.0,90.3000,45.3000\r"},
        {Family::SetBasic, "\x11", "0012345 0903000 04500"},
        {Family::Robotic, "C12064\x03", checked("Q+000123456m09000000+04500000x00010")},
        {Family::Robotic, "C31065\x03", checked("Q09000000+04500000000000d0100").replace("045", "046")},
        {Family::Nts, "C067\x03\r\n", "?+00043675m0970930+1317260g+00043530t**+00+00111"},
        {Family::Nts, "C067\x03\r\n", "?+00043575m0970930+13172"},
        {Family::Robot5600, "Angle\x04", "A,165=100.0000"},
        {Family::Trigger, "RG\r\n", "7=90.3000\r\n8=45.1"},
        {Family::Basic, "a", "HHD 90.30.00 HHD 1.00.00 VVD 45.00.00 SLM 12.345\r"},
        {Family::Elta, "FMS\r\n", "Hz 123.4530 DMS|V1 90.0000 DMS"},
    };
    for (const auto &[family, waiting, answer] : rows) {
        Parser parser(family);
        EXPECT_FALSE(parser.take(waiting, answer).completes && parser.state.status == Status::Good)
            << answer.toStdString();
    }
}

TEST(FamilyAnswers, RefusalsTakeFeaturesAway)
{
    Parser gsi(Family::Gsi);
    for (const char *command : {"SET/36/0\r\n", "SET/80/0\r\n", "PASSWORD\r\n"})
        EXPECT_TRUE(gsi.take(command, "@E127").completes);
    const ModelRecord &record = gsi.state.record;
    EXPECT_TRUE(!record.HasLaserPointer() && record.HasEGL() && record.IsMotorised());
    gsi.take("SET/35/0\r\n", "@E127");
    gsi.take("GSI/EXTEND\r\n", "@E127");
    EXPECT_FALSE(record.HasEGL() || record.IsMotorised() || record.HasJoystick());

    Parser rts(Family::Rts);
    rts.take("Ee\r\n", "Ee 0,0,0,0,90.0000,0.0000,0.0224,0.0224\r");
    rts.take("Ea\r\n", "Ea 0,0,0,0,10.0,90.0000,0.0000\r");
    EXPECT_EQ(rts.state.status, Status::NotLevel);
}

TEST(FamilyAnswers, TheSettingsOfTheNumberedCommandsAreRead)
{
    Parser basic(Family::Basic);
    EXPECT_TRUE(basic.take("03010\n", "Setting1:1:2:1:2:3\r").completes);
    EXPECT_TRUE(basic.take("f", "TEF 68 PRM 760 PPM -3 PSM 0\r").completes);
    const T2EDMConfig &config = basic.state.edmConfig;
    EXPECT_NEAR(config.temperatureCelsius, 20, 1e-9);
    EXPECT_NEAR(config.pressureHectopascals, 1013.25, 1e-3);
    EXPECT_EQ(std::tuple(config.ppm, config.words[11], config.words[13], config.words[12]), std::tuple(-3, 1, 2, 3));
    basic.take({},
        "X_leveling_-0\xDF"
        "01'305\"\r");
    EXPECT_NEAR(basic.state.level.crossTilt, -90.5 / 3600, 1e-9);
    basic.take("a", "Er:Target is too close\r");
    EXPECT_EQ(basic.state.statusDetail, 2);
}

TEST(FamilyAnswers, ADistanceMeterIsConfirmedOnlyWhileAWindowWaits)
{
    Parser disto(Family::Disto);
    EXPECT_TRUE(disto.take({}, "31..09+00050600").acknowledgement.isEmpty());
    EXPECT_NEAR(disto.state.disto.distanceMetres, 1.6764, 1e-9);
    disto.settings.isDistoAwaited = true;
    const Verdict key = disto.take({}, "50....+00000006");
    EXPECT_EQ(key.event, Verdict::DistoDirection);
    EXPECT_EQ(key.acknowledgement, "cfm\r\n");
    EXPECT_EQ(disto.state.disto.direction, 90);
    EXPECT_EQ(Parser(Family::Impulse).take({}, "$PLTIT,HV,12.3,M*00").event, Verdict::Nothing);
}
