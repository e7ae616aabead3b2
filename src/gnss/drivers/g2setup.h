#pragma once

#include "gnss/data/receivermodel.h"
#include "gnss/profile/g2antenna.h"
#include "gnss/profile/g2profile.h"
#include "link/gpsserial.h"
#include "link/instrumentclock.h"

/// What a driver works with: copies, made when it is connected and again when the surveyor changes something.
struct G2Setup {
    structProfileG2 Profile;
    ReceiverModelRecord Model;
    std::optional<G2Antenna> Antenna;
    InstrumentKind InstrumentType = InstrumentKind::GnssRover;
    bool SkipModemSetting = true; // give the receiver time to show that its correction link works already
    bool SwitchesBluetoothOff = false; // when the connection closes
    CorrectionServices Services;
    QString DemoFile; // the recording that a demo profile plays
    QString TraceFile;
    std::function<bool()> IsTraceWanted; // asked on the driver's thread
    CGPSSerial::PortNames PortNames; // asked on the driver's thread
    InstrumentClock Clock; // of pauses and of waits for an answer

    /// How a family's driver tells its models apart: this one, or a later one that works like it.
    bool is(quint32 model) const { return (Model.LikeModel ? Model.LikeModel : Profile.GNSSModel) == model; }
    /// Metres; see AntennaHeightType.
    double GetAntennaHeight(int type) const { return antennaHeight(Antenna, Profile.Antenna, type); }
};
