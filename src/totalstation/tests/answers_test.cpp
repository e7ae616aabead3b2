#include "foundation/text.h"
#include "text_totalstation.h"
#include "totalstation/levelbubble.h"
#include "totalstation/protocols/fields.h"
#include "totalstation/protocols/geocom/geocom.h"
#include <gtest/gtest.h>

using namespace t2;

TEST(Fields, ReadOnlyPlainNumbers)
{
    EXPECT_EQ(CountFields("", ','), 0);
    EXPECT_EQ(CountFields("a,,b", ','), 3);
    EXPECT_EQ(GetField("a,,b", ',', 1), QByteArray());
    EXPECT_FALSE(GetField("a,,b", ',', 3));
    EXPECT_EQ(GetFieldDouble("x,+12.5", ',', 1), 12.5);
    for (const char *field : {"1.2E3", " 1", "", "1.2.3", "-", "1-2"})
        EXPECT_FALSE(GetFieldDouble(QByteArray("x,") + field, ',', 1)) << field;
    EXPECT_EQ(GetFieldInt("-3.9", ',', 0), -3);
    EXPECT_FALSE(GetFieldInt("99999999999", ',', 0));
    EXPECT_FALSE(GetSubstring("123456", 4, 6));
    EXPECT_EQ(GetSubstringDouble("123456", 2, 4), 345);
    EXPECT_EQ(AppendXorChecksum("abc"), "abc096\x03");
    EXPECT_EQ(AppendSumChecksum("abc"), "abc38\x03");
}

TEST(ModelTable, HasEveryModelWithSoundCommands)
{
    ASSERT_EQ(modelTable().size(), 43);
    int checksums = 0;
    for (const ModelRecord &m : modelTable()) {
        SCOPED_TRACE(m.name.toStdString());
        EXPECT_EQ(findModel(m.id), &m);
        EXPECT_TRUE(m.family == Family::None || !GetMakeName(m.id).isEmpty()) << "nobody could choose it";
        EXPECT_EQ(m.family == Family::GeoCom, isGeoCom(m.id));
        QList<Slot> all{m.init, m.secondPortInit, m.afterConnect, m.secondPortStart, m.levelRead, m.angles,
            m.beforeDistance, m.distance, m.afterDistance, m.completeObservation, m.guideLightOff, m.guideLight3,
            m.searchEnd, m.secondPortSearch, m.secondPortSearchEnd, m.lockOff, m.status, m.fineAdjust, m.prismConstant,
            m.info};
        for (const EDMEntry &mode : m.edm)
            all += mode.command;
        if (m.family != Family::Robotic && m.family != Family::NonRobotic && m.family != Family::Nts)
            continue;
        for (const Slot &slot : all) {
            for (const QByteArray &part : slot.text.isEmpty() ? QByteArrayList() : splitCommand(slot.text, '\x03')) {
                const QByteArray sent = part.trimmed();
                EXPECT_EQ(sent, sent[0] == 2 ? AppendSumChecksum(sent.chopped(3)) : AppendXorChecksum(sent.chopped(4)));
                ++checksums;
            }
        }
    }
    EXPECT_GT(checksums, 100);
    EXPECT_EQ(findModel(0x20010)->init.text, QByteArray(1, '\0'));
    // The other EDM modes are off until an answer of the instrument switches them on.
    EXPECT_EQ(findModel(0x20010)->listEDMModes(), QList({0, 1}));
    EXPECT_EQ(findModel(model::TpsRobot)->listEDMModes(false, true), QList({5, 6}));
    EXPECT_EQ(findModel(model::TpsRobot)->GetEDMModeName(15), QString());
    EXPECT_FALSE(findModel(model::Zoom20)->IsMotorised());
    EXPECT_EQ(GetNextModelId(0x10004), model::FlexLine);
    EXPECT_EQ(GetNextModelId(model::Nova), noFurtherModel);
    EXPECT_EQ(GetMakeName(0x80000000), QString());
}

TEST(GeoComAnswers, OnlyAWholeReplyToTheWaitingRequestCounts)
{
    const std::optional<Status> ignored;
    const struct {
        const char *waiting, *reply;
        std::optional<Status> status;
        bool hasShot = false;
    } rows[] = {
        {"2108,2108", "%R1P,0,2108:0,1.5707963267948966,1.5707963267948966,100.0", Status::Good, true},
        {"2117,2117", "%R1P,0,2117:1284,1.5707963267948966,1.5707963267948966,100.0", Status::Good, true},
        {"2108,2108", "%R1P,0,2108:1284,1.57,1.57,100.0", Status::NotLevel},
        {"2108,2108", "%R1P,0,2108:1292", Status::NoDistance},
        {"2108,2108", "%R1P,3081,2108:0,1.57,1.57,100.0", Status::Error},
        {"2108,2108", "%R1P,0,2108:0,1.57,1.57,0.0", Status::Good},
        {"2107,2107", "%R1P,0,2108:1292,1.57,1.57,100.0", ignored},
        {"0,5", "%R1P,0,4:0", ignored},
        {"2108,2108", "%R1P,0,2108:0,1.57,1.57", ignored},
        {"2108,2108", "%R1P,0,2108:0,1.57,1.57,10,5", ignored},
        {"2108,2108", "%R1P,0,2108:0,157,1.57,100.0", ignored},
        {"2108,2108", "%R1Q,0,2108:0,1.57,1.57,100.0", ignored},
        {"9013,9013", "%R1P,0,9013:8714", Status::NotFound},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(row.reply);
        DriverState state;
        const Answer answer{row.reply, compose("%%R1Q,%s:\r\n", row.waiting), {}};
        EXPECT_EQ(GeoCom().ParseResponse(answer, state).completes, row.status.has_value());
        EXPECT_EQ(state.status, row.status);
        EXPECT_EQ(isDefined(state.tracking.slope), row.hasShot);
        EXPECT_TRUE(!row.hasShot || std::abs(state.tracking.zenith - 90) < 1e-12);
    }
}

TEST(ErrorTexts, TakeTheInstrumentsCodeWhereItIsKnown)
{
    for (const auto &[code, number] : {std::pair(0, 14001), {1283, 14133}, {2305, 14155}, {13060, 14227}}) {
        EXPECT_EQ(GetReturnCodeText(model::Zoom20, code), CLoadStr(number));
        EXPECT_TRUE(CLoadStr(number).contains(u"(code %1)"_qs.arg(code)));
    }
    EXPECT_EQ(GetErrorText({Status::NoDistance, 1283}, model::TpsRobot), CLoadStr(14133));
    EXPECT_EQ(GetErrorText({Status::NoDistance, 1283}, model::Srx), CLoadStr(text::T2NoDistance));
    EXPECT_EQ(GetErrorText({Status::NoDistance, 11}, model::TpsRobot), CLoadStr(text::T2NoDistance));
}

TEST(PrismConstant, IsAddedOnlyWhereTheInstrumentDoesNotAndAPrismIsMeasured)
{
    DriverSettings settings;
    settings.target.SetPrismConstant(-30);
    const Shot shot{0, 90, 100};
    EXPECT_DOUBLE_EQ(settings.completed(shot, *findModel(model::Srx)).slope, 99.97);
    EXPECT_DOUBLE_EQ(settings.completed(shot, *findModel(model::Zoom20)).slope, 100);
    settings.edmMode = 3; // a reflectorless mode
    EXPECT_DOUBLE_EQ(settings.completed(shot, *findModel(model::Srx)).slope, 100);
}

TEST(LevelBubble, PlacesBubblesAndJudgesTilts)
{
    CLevelBubbleLogic level;
    EXPECT_FALSE(level.ComputeBubble(30) || level.CheckTolerance(6));
    level.ReadLevel({.crossTilt = 0.01, .lengthTilt = 0});
    EXPECT_EQ(level.ComputeBubble(30)->circle, QPoint(0, 3));
    EXPECT_EQ(level.ComputeBubble(30)->vials, QPoint(0, 6));
    level.ReadLevel({.crossTilt = 0, .lengthTilt = 0.2});
    EXPECT_EQ(level.ComputeBubble(30)->circle, QPoint(-45, 0));
    level.SetInverted(true);
    EXPECT_EQ(level.ComputeBubble(30)->vials, QPoint(40, 0));
    level.ReadLevel({.crossTilt = 0.1000001, .lengthTilt = -0.1});
    EXPECT_FALSE(level.CheckTolerance(6));
    EXPECT_TRUE(level.IsOutOfToleranceY() && !level.IsOutOfToleranceX());
    EXPECT_EQ(level.FormatTilt(4.74 / 3600), u"0°00'04.5\"");
    EXPECT_EQ(level.FormatTilt(4.76 / 3600), u"0°00'05.0\"");
    EXPECT_EQ(level.FormatTilt(-59.8 / 3600), u"-0°01'00.0\"");
}
