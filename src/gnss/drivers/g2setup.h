#pragma once

#include "gnss/data/receivermodel.h"
#include "gnss/profile/g2antenna.h"
#include "gnss/profile/g2profile.h"
#include "link/gpsserial.h"
#include "link/instrumentclock.h"

/// The settings for a driver: copies, made when connecting and after each change by the surveyor.
struct G2Setup {
    structProfileG2 Profile;
    ReceiverModelRecord Model;
    std::optional<G2Antenna> Antenna;
    InstrumentKind InstrumentType = InstrumentKind::GnssRover;
    bool SkipModemSetting = true; // give the receiver time to show that its correction link already works
    bool SwitchesBluetoothOff = false; // when the connection closes
    CorrectionServices Services;
    QString DemoFile; // recording to be played by a demo profile
    QString TraceFile;
    std::function<bool()> IsTraceWanted; // asked on the driver's thread
    CGPSSerial::PortNames PortNames; // asked on the driver's thread
    InstrumentClock Clock; // for all pauses and timeouts

    /// Returns whether the receiver is this model, or a later one that its driver treats like it. Drivers distinguish
    /// their models by this.
    bool is(quint32 model) const { return (Model.LikeModel ? Model.LikeModel : Profile.GNSSModel) == model; }
    /// In metres; `type` is an AntennaHeightType.
    double GetAntennaHeight(int type) const { return antennaHeight(Antenna, Profile.Antenna, type); }
};
