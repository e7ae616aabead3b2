#include "gnss/base/basecontroller.h"
#include "gnss/drivers/common/tests/everyreceiver.h"
#include "gnss/profile/g2config.h"
#include <QTcpSocket>

namespace {

using Fault = SimulatedReceiver::Fault;
constexpr G2Verdict accepted = G2Verdict::Accepted;
constexpr double metresPerDegree = 111250;
const WorldPlace nextSite{51.107, -115.359, 1325}; // 2 km from the first site

GeodeticPosition north(const WorldPlace &place, double metres, double up = 0)
{
    GeodeticPosition moved;
    moved.latitude = place.latitude + metres / metresPerDegree;
    moved.longitude = place.longitude;
    moved.height = place.height + up;
    return moved;
}

/// A base with the surveyor's settings, and the status that all windows show.
struct BaseRig : EveryReceiverRig {
    explicit BaseRig(const ReceiverRow &row) : EveryReceiverRig(row, InstrumentKind::GnssReference) { }

    BaseStatus check()
    {
        config.Profile = setup.Profile;
        config.ReportedAntenna = setup.Antenna;
        config.ReportedAntenna->Id = setup.Profile.Antenna.AntModel;
        return {config, driver().State()};
    }
    WorldPlace mark() const { return receiver.world().mark; }
    /// Returns nullopt while the receiver has no position that it measured itself.
    std::optional<bool> isTooFarFrom(const GeodeticPosition &position)
    {
        const auto misfit = misfitOf(position, data);
        return misfit ? std::optional(misfit->isTooFar()) : std::nullopt;
    }
    /// Returns the antenna position that rovers receive; nullopt if nothing is sent. The simulated receiver encodes
    /// RTCM 3 only, so other formats are read from its state.
    std::optional<WorldPlace> heard()
    {
        const std::optional<Broadcast> sent = receiver.world().broadcast;
        if (!sent || format() != WorldFormat::Rtcm3)
            return sent ? std::optional(sent->antenna) : std::nullopt;
        ReceiverWorld rover;
        QTcpSocket line;
        line.connectToHost("127.0.0.1", quint16(receiver.dataPortName().section(':', -1).toInt()));
        for (int tries = 0; tries < 100 && !rover.receivedBasePosition; ++tries) {
            receiver.sendEpochNow();
            line.waitForReadyRead(20);
            rover.takeCorrections(line.readAll());
        }
        return rover.receivedBasePosition ? std::optional(rover.receivedBasePosition->antenna) : std::nullopt;
    }
    testing::AssertionResult sendsTheTruth()
    {
        const std::optional<WorldPlace> antenna = heard();
        if (!antenna)
            return testing::AssertionFailure() << "nothing is sent";
        const double misfit = antenna->metresTo(receiver.world().antenna());
        return misfit <= row.resolution && check().isSending() && !check().isOutdated() ? testing::AssertionSuccess()
                                                                                        : testing::AssertionFailure()
                << misfit << " m off, sending " << check().isSending() << ", outdated " << check().isOutdated();
    }
    testing::AssertionResult isSilent()
    {
        return !receiver.world().broadcast && !check().isRunning()
            ? testing::AssertionSuccess()
            : testing::AssertionFailure() << "running " << check().isRunning();
    }
    /// Returns the average of four epochs, like the page for an averaged position; nullopt if none was accepted.
    std::optional<GeodeticPosition> average()
    {
        BaseAverage average({});
        for (int epoch = 0; epoch < 4; ++epoch)
            if (const auto next = nextPosition())
                average.take(*next);
        return average.epochCount() ? std::optional(average.mean()) : std::nullopt;
    }
    G2LinkRequest requestFor(const GeodeticPosition &position) const
    {
        return {G2LinkTask::Reference, {}, position.latitude, position.longitude, position.height, 17};
    }

    CGPSConfig config;
};

} // namespace

TEST_P(EveryReceiver, AsABaseTellsEverySlipBeforeItSendsAWrongPosition)
{
    if (!GetParam().isBase)
        return;
    BaseRig rig(GetParam());
    ASSERT_EQ(rig.connect(), accepted);

    // A receiver may still report the position of its previous set-up as a base.
    ASSERT_TRUE(rig.nextPosition());
    EXPECT_EQ(rig.isTooFarFrom(north(rig.mark(), 0)), std::nullopt);
    ASSERT_EQ(rig.driver().MeasureOwnPosition(), accepted);
    EXPECT_EQ(rig.isTooFarFrom(north(rig.mark(), 800)), false);
    EXPECT_EQ(rig.isTooFarFrom(north(rig.mark(), 901)), true);

    ASSERT_EQ(rig.driver().BecomeBase(rig.baseRequest()), accepted);
    ASSERT_TRUE(rig.sendsTheTruth());

    // First the antenna height changes, then its measuring point.
    rig.setPole(2.345);
    rig.driver().SetSetup(rig.setup);
    rig.driver().SendAntenna();
    EXPECT_TRUE(rig.check().isOutdated());
    ASSERT_EQ(rig.driver().BecomeBase(rig.baseRequest()), accepted);
    ASSERT_TRUE(rig.sendsTheTruth());
    rig.setup.Profile.Antenna.AntModelOffset = 0;
    EXPECT_TRUE(rig.check().isOutdated());
    rig.setup.Profile.Antenna.AntHeight = 2.345;
    EXPECT_FALSE(rig.check().isOutdated()); // the same height above the mark, measured to another point
    rig.setup.Profile.Antenna.AntHeight = 2;
    rig.receiver.with([](ReceiverWorld &world) { world.poleHeight = 2; });
    rig.driver().SetSetup(rig.setup);
    rig.driver().SendAntenna();

    // The base is moved to another site: it reports the position it was given, not where it stands.
    rig.moveTo(nextSite);
    ASSERT_TRUE(rig.nextPosition());
    EXPECT_EQ(rig.isTooFarFrom(north(nextSite, 0)), std::nullopt);
    EXPECT_FALSE(rig.average());
    ASSERT_EQ(rig.driver().MeasureOwnPosition(), accepted);
    EXPECT_TRUE(rig.isSilent());
    EXPECT_EQ(rig.isTooFarFrom(north(nextSite, 0)), false);
    EXPECT_EQ(rig.isTooFarFrom(north({51.089, -115.359, 1310}, 0)), true);
    const std::optional<GeodeticPosition> mean = rig.average();
    ASSERT_TRUE(mean);
    ASSERT_EQ(rig.driver().BecomeBase(rig.requestFor(*mean)), accepted);
    EXPECT_TRUE(rig.sendsTheTruth());
}

TEST_P(EveryReceiver, AsABaseSendsNothingOfAnEarlierConnection)
{
    if (!GetParam().isBase)
        return;
    BaseRig rig(GetParam());
    const int own = GetParam().format == FormatCmrPlus ? FormatCmr : GetParam().format;
    int other = own;
    for (const int format : {FormatRtcm2, FormatRtcm3, FormatCmr})
        if (format != own && rig.setup.Model.CorrectionFormats & format)
            other = format;
    rig.setup.Profile.CorrectionMsg = other;
    ASSERT_EQ(rig.connect(), accepted);
    ASSERT_EQ(rig.driver().BecomeBase(rig.requestFor(north(rig.mark(), 800))), accepted);
    ASSERT_TRUE(rig.receiver.world().broadcast);
    rig.destroyDriver();
    rig.setup.Profile.CorrectionMsg = GetParam().format;
    ASSERT_EQ(rig.connect(), accepted);
    for (int round = 0; round < 2; ++round) {
        ASSERT_EQ(rig.driver().BecomeBase(rig.baseRequest()), accepted);
        EXPECT_TRUE(rig.sendsTheTruth());
        rig.destroyDriver();
        ASSERT_EQ(rig.connect(), accepted);
        ASSERT_EQ(rig.driver().MeasureOwnPosition(), accepted);
        EXPECT_TRUE(rig.isSilent());
    }
}
// One command at a time is refused or lost while the base is being stopped.
TEST_P(EveryReceiver, AsABaseIsNotAveragedUntilItHasLeftItsLastPosition)
{
    if (!GetParam().isBase)
        return;
    int commands = 1;
    for (int step = 1; step <= commands; ++step) {
        for (const Fault fault : {Fault::Refuse, Fault::Ignore}) {
            BaseRig rig(GetParam());
            ASSERT_EQ(rig.connect(), accepted);
            ASSERT_EQ(rig.driver().BecomeBase(rig.baseRequest()), accepted);
            rig.moveTo(nextSite);
            const int before = rig.receiver.commandCount();
            rig.receiver.fail(step, fault);
            const bool hasLeft = isAccepted(rig.driver().BecomeRover());
            commands = std::max(commands, rig.receiver.commandCount() - before);
            SCOPED_TRACE(testing::Message() << (fault == Fault::Refuse ? "refused: " : "lost: ")
                                            << rig.receiver.commands().value(before + step - 1).toStdString());
            EXPECT_EQ(rig.check().isRunning(), !hasLeft);
            if (!hasLeft) {
                EXPECT_FALSE(rig.check().isSending()); // as far as the program knows
                EXPECT_FALSE(rig.average());
                ASSERT_EQ(rig.driver().BecomeRover(), accepted);
            }
            EXPECT_TRUE(rig.isSilent());
            const std::optional<GeodeticPosition> mean = rig.average();
            ASSERT_TRUE(mean);
            EXPECT_LT(nextSite.metresTo({mean->latitude, mean->longitude, mean->height}), GetParam().resolution);
        }
        if (!GetParam().failsEveryStep && step == 6)
            break;
    }
}
