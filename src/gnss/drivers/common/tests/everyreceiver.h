#pragma once

#include "gnss/drivers/common/g2commanded.h"
#include "support/receiverrig.h"
#include <cmath>

/// One model in the test that all families pass. A family lists its rows in its own tests:
///     INSTANTIATE_TEST_SUITE_P(Family, EveryReceiver, testing::Values(ReceiverRow{...}), nameOfRow);
struct ReceiverRow {
    const char *name;
    quint32 model;
    int format = FormatRtcm3;
    int bestSolution = SOLUTION_FIXED;
    bool isBase = true;
    bool namesStation = true; // a base is told its number
    bool hasModem = false; // with an NTRIP client
    bool knowsAntenna = false; // see ReceiverWorld
    /// Each command is refused, swallowed and cancelled in turn. One model of those that share their commands is
    /// enough.
    bool failsEveryStep = false;
    double resolution = 0.001; // metres
    /// Changes the profile or the world for a model that takes no corrections from a device on its second port.
    void (*prepare)(ReceiverRig &) = nullptr;
    /// Any operation that changes something in the receiver, and fails when its first command does.
    G2Verdict (*setting)(G2Base &) = [](G2Base &driver) { return driver.SetPositionMode(); };
    int attempts = 1; // of that operation's only command
    /// The sources that are tried through the handheld, each with a data port: 2, or 0 for the receiver's own.
    std::vector<std::pair<CorrectionSource, int>> internetWays = {};
};

inline void PrintTo(const ReceiverRow &row, std::ostream *out) { *out << row.name; }
inline std::string nameOfRow(const testing::TestParamInfo<ReceiverRow> &row) { return row.param.name; }

class EveryReceiver : public testing::TestWithParam<ReceiverRow> { };

/// The rig of a row, with a slant height to the antenna's rim.
struct EveryReceiverRig : ReceiverRig {
    explicit EveryReceiverRig(const ReceiverRow &row, InstrumentKind role = InstrumentKind::GnssRover,
        SimulatedLine::Kind line = SimulatedLine::Tcp)
        : ReceiverRig(row.model, role, line),
          row(row)
    {
        setup.Profile.CorrectionMsg = row.format;
        setup.Profile.CorrectionMsgRTCM = 4;
        setup.Profile.Antenna.AntModelOffset = 1;
        setup.Antenna->FromReceiver = row.knowsAntenna;
        receiver.with([&](ReceiverWorld &world) { world.knowsAntenna = row.knowsAntenna; });
        setPole(1.8);
        if (row.prepare)
            row.prepare(*this);
    }
    WorldFormat format() const
    {
        return row.format == FormatRtcm2 ? WorldFormat::Rtcm2
            : row.format == FormatRtcm3  ? WorldFormat::Rtcm3
                                         : WorldFormat::Cmr;
    }
    void setPole(double metres)
    {
        receiver.with([&](ReceiverWorld &world) { world.poleHeight = metres; });
        setup.Profile.Antenna.AntHeight = std::hypot(metres + 0.0606, 0.089);
    }
    void moveTo(const WorldPlace &mark)
    {
        receiver.with([&](ReceiverWorld &world) { world.mark = mark; });
    }
    void setCorrections(bool on)
    {
        receiver.with([&](ReceiverWorld &world) { world.onAir = on ? format() : WorldFormat::None; });
    }
    testing::AssertionResult measures(int solutions = ~SOLUTION_NONE)
    {
        return measuresMark(solutions, row.resolution);
    }
    testing::AssertionResult broadcastsAntenna()
    {
        const ReceiverWorld world = receiver.world();
        if (!world.broadcast || world.broadcast->format != format())
            return testing::AssertionFailure() << "nothing is broadcast in this format";
        const double misfit = world.broadcast->antenna.metresTo(world.antenna());
        return misfit <= row.resolution ? testing::AssertionSuccess()
                                        : testing::AssertionFailure() << misfit << " m off";
    }

    const ReceiverRow &row;
};

/// Sets the profile to the receiver's modem and the world's caster, with the secrets that no trace may show.
void useModem(ReceiverRig &rig);
