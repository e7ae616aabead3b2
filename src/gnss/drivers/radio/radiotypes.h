#pragma once

#include "gnss/data/g2lists.h"

/// The values of a profile's RadioModel.
enum RadioType {
    RadioSoh = 2, // binary commands that begin with SOH, 16 channels
    RadioPdl = 4,
    RadioSatel = 8,
    RadioSatelByChannel = 0x10,
    RadioSatelBehindReceiver = 0x20,
    RadioSatelByOffset = 0x40,
    RadioIntuicom = 0x80,
    RadioHopping = 0x100,
    RadioModule = 0x200,
    RadioDigital = 0x400,
    RadioPacificCrest = 0x800,
    RadioPacificCrestDirect = 0x1000,
    RadioPacificCrestByPort = 0x2000, // tuned by frequency on port 2, else by channel
    RadioRfm = 0x4000,
    RadioTransceiver = 0x8000,
    RadioPacketChannels = 0x10000,
    RadioPacketFrequency = 0x20000,
    RadioNetwork = 0x40000,
    RadioEightChannels = 0x80000,
    RadioChannelTable = 0x100000,
    RadioUhf = 0x200000,
    RadioTwoBands = 0x400000,
    RadioTwoTunings = 0x800000,
    RadioMicrohard = 0x1000000,
    RadioAdl = 0x2000000,
};

inline constexpr double hertzInMegahertz = 1e6;

/// Returns the greatest whole dBm that doesn't exceed the power.
int wholeDbm(int milliwatts);

/// Options of radios, as lists without a current entry.
namespace radiolists {

G2RadioChoices of(std::initializer_list<std::pair<int, const char *>> entries);
/// Returns the numbers from `first` to `last`. Their texts show the number plus `shift`.
G2RadioChoices numbers(int first, int last, int shift = 0);
G2RadioChoices sohProtocols();
G2RadioChoices pacificCrestBandwidths(); // hertz
/// Returns the usual steps from the least to the greatest power, in milliwatts.
G2RadioChoices powersBetween(int least, int greatest);

} // namespace radiolists
