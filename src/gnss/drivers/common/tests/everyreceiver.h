#pragma once

#include "gnss/drivers/common/g2commanded.h"
#include "support/receiverrig.h"
#include <cmath>

/// A receiver model in the tests that all families must pass. Each family lists its models in its own tests:
///     INSTANTIATE_TEST_SUITE_P(Family, EveryReceiver, testing::Values(ReceiverRow{...}), nameOfRow);
struct ReceiverRow {
    const char *name;
    quint32 model;
    int format = FormatRtcm3;
    int bestSolution = SOLUTION_FIXED;
    bool isBase = true;
    bool namesStation = true; // a base can be given its station number
    bool hasModem = false; // with an NTRIP client
    bool knowsAntenna = false; // the receiver has the antenna's calibration, see ReceiverWorld
    /// Refuses, ignores and cancels each command in turn. One of several models with the same commands is sufficient.
    bool failsEveryStep = false;
    double resolution = 0.001; // metres
    /// Changes the profile or the simulated world, for a model that takes no corrections from a device on its second
    /// port.
    void (*prepare)(ReceiverRig &) = nullptr;
    /// An operation that changes a setting of the receiver, and fails if its first command fails.
    G2Verdict (*setting)(G2Base &) = [](G2Base &driver) { return driver.SetPositionMode(); };
    int attempts = 1; // how often that operation sends its only command
    /// Correction sources to be tried through the handheld's internet connection, each with its data port: 2, or 0 for
    /// the receiver's own port.
    std::vector<std::pair<CorrectionSource, int>> internetSources = {};
};

inline void PrintTo(const ReceiverRow &row, std::ostream *out) { *out << row.name; }
inline std::string nameOfRow(const testing::TestParamInfo<ReceiverRow> &row) { return row.param.name; }

class EveryReceiver : public testing::TestWithParam<ReceiverRow> { };

/// The test rig for a row. Its antenna height is a slant height to the rim of the antenna.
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

/// Sets up the profile for the receiver's modem and the simulated caster. Its passwords must not appear in any trace.
void useModem(ReceiverRig &rig);
