#pragma once

#include "gnss/data/g2data.h"
#include <optional>

/// A file in the receiver's memory; its size is in kilobytes.
struct G2DataFile {
    QString Name;
    QDateTime Date = gpsTimeOrigin;
    int Size = 0;
    int Current = 0; // 1: the receiver is logging into it
};

/// Files and free space in the receiver's memory.
struct G2DataFileList {
    QString CurrentName; // name of the file being logged if `List` does not contain it
    std::optional<int> MemoryTotal; // kilobytes
    std::optional<int> MemoryFree;
    std::vector<G2DataFile> List;

    void AddFile(const G2DataFile &file) { List.push_back(file); }
    int GetFileCount() const { return int(List.size()); }
    const G2DataFile *GetFileAt(int index) const;
    void RemoveAllFiles() { List.clear(); }
    /// Marks the file with this name as being logged, ignoring case. If the list has no such file, CurrentName keeps
    /// the name.
    void SetCurrentFile(const QString &name);
    QString GetCurrentFileName() const;
    void Clear(); // keeps CurrentName
};

/// A mountpoint: one stream of corrections that an NTRIP caster offers.
struct G2DataNTRIPMountpoint {
    QString Mountpoint;
    QString Identifier;
    QString Format;
    QString FormatDetails;
    int FormatCode = 0; // a CorrectionFormat; 0 if unknown
    int Carrier = 0;
    QString NavSystem;
    QString Network;
    QString Country;
    double Latitude = 0;
    double Longitude = 0;
    int Nmea = 0; // 1: the caster needs the rover's position
    enum SolutionKind { SingleBase, NetworkOfBases };
    int Solution = NetworkOfBases;
    QString Generator;
    QString Compression = QStringLiteral("none");
    QString Authentication;
    QString Fee;
    QString Bitrate;
    QString Misc;

    void ClassifyFormat(); // sets FormatCode from Format
};

struct G2DataNTRIPSourcetable {
    QList<G2DataNTRIPMountpoint> List; // implicitly shared, so that copying thousands of entries is cheap
    QString Text;

    void AddMountpoint(G2DataNTRIPMountpoint mountpoint);
    void UpdateMountpoint(const G2DataNTRIPMountpoint &mountpoint); // replaces every entry of this name
    const G2DataNTRIPMountpoint *FindMountpoint(const QString &name) const;
    int GetCount() const { return int(List.size()); }
    const G2DataNTRIPMountpoint *GetMountpointAt(int index) const;
    void RemoveAll() { List.clear(); }
    void Clear() { *this = {}; }
};

struct G2DataLBandBeamConfig {
    QString Description;
    double Frequency = 0;
    int Longitude = 0; // satellite's longitude in degrees; some receiver families store the beam's data rate here
    QString Name;
};

/// Settings of a correction service received by satellite (L-band).
struct G2DataLBandConfig {
    QString SubscriberId;
    QString AccessText;
    QString AccessText2;
    int PppEnabled = 0;
    int ServiceSource = 0;
    int PppService = 0;
    enum Option { RapidRecovery = 1, RapidRecoveryMerit, PrimaryCasterAvailable, BackupCasterAvailable };
    std::array<int, 5> Options{0, 0, 7, 0, 0};
    double SelectedBeam = 0; // index in Beams, or a frequency in hertz where beams are selected by frequency
    std::array<int, 3> AssignValues{};
    double AssignValue2 = 0;
    int AssignValue3 = 0;
    int AutoSeed = 0;
    int DatumOffsetMode = 0;
    int Reserve = 2000;
    std::array<double, 3> DatumOffset{};
    std::array<int, 22> Extra{};
    std::vector<G2DataLBandBeamConfig> Beams;

    void AddBeam(const QString &name, double frequency, int longitude, const QString &description);
    void AddBeamCopy(const G2DataLBandBeamConfig &beam) { Beams.push_back(beam); }
    int GetBeamCount() const { return int(Beams.size()); }
    const G2DataLBandBeamConfig *GetBeamAt(int index) const;
    void RemoveAllBeams() { Beams.clear(); }
    void Clear() { *this = {}; }
};

/// An option of the receiver's radio: a channel, protocol, link rate, power or bandwidth.
struct G2RadioChoice {
    int Current = 0; // 1: currently set in the radio
    int Value = 0;
    QString Text;
    double Frequency = 0; // of a channel, in hertz; 0 if unknown
};

struct G2RadioChoices {
    int whenNone = -1; // what GetCurrent() returns if no entry is current
    std::vector<G2RadioChoice> List;

    void Add(int value, const QString &text, int current, double frequency = 0);
    const G2RadioChoice *GetAt(int index) const;
    /// Makes the entries with this value current and all others not. Returns false if there are none.
    bool Select(int value);
    /// Selects `value`. If the list lacks it, it is added as `text` or, without a text, as its number.
    void Set(int value, const QString &text = {});
    int GetCurrent() const;
    const G2RadioChoice *GetCurrentEntry() const; // nullptr if no entry is current
};

/// Settings of the receiver's radio, with the options for each.
struct G2DataRadioConfig {
    enum Tuning { TunedByFrequency = 1, TunedByChannel = 2 };
    int Status = 0; // a Tuning, for radios that support both
    QString Label1;
    QString Value1;
    QString Label2;
    QString Value2;
    double Frequency = 0; // hertz
    int Scrambling = 0;
    int Fec = 0;
    enum SquelchLevel { HighSquelch, ModerateSquelch, LowSquelch, NoSquelch };
    int Squelch = HighSquelch;
    int Repeater = 0;
    std::array<int, 4> Values{}; // first value: 1 for the external antenna
    int Power = 0; // milliwatts, or the radio's code for a power level
    int MinimumPower = 0; // milliwatts; 0 if unknown
    int MaximumPower = 0;
    int Modulation = 0;
    int Band = 0; // 400 or 900 MHz, for a radio that is built for either
    double LowerFrequency = 0; // hertz; range of a radio that is tuned in steps of its bandwidth
    double UpperFrequency = 0;
    G2RadioChoices Protocols;
    G2RadioChoices Channels;
    G2RadioChoices LinkRates;
    G2RadioChoices Powers{0, {}};
    G2RadioChoices Bandwidths{0, {}};

    void Reset() { *this = {}; }

    void AddChannel(int channel, const QString &text, double frequency, int current)
    {
        Channels.Add(channel, text, current, frequency);
    }
    int GetChannelCount() const { return int(Channels.List.size()); }
    const G2RadioChoice *GetChannelAt(int index) const { return Channels.GetAt(index); }
    bool SelectChannel(int value) { return Channels.Select(value); }
    int GetCurrentChannel() const { return Channels.GetCurrent(); }
    void RemoveAllChannels() { Channels.List.clear(); }

    void AddProtocol(int value, const QString &text, int current) { Protocols.Add(value, text, current); }
    int GetProtocolCount() const { return int(Protocols.List.size()); }
    const G2RadioChoice *GetProtocolAt(int index) const { return Protocols.GetAt(index); }
    bool SelectProtocol(int value) { return Protocols.Select(value); }
    int GetCurrentProtocol() const { return Protocols.GetCurrent(); }
    void RemoveAllProtocols() { Protocols.List.clear(); }

    void AddLinkRate(int value, const QString &text, int current) { LinkRates.Add(value, text, current); }
    int GetLinkRateCount() const { return int(LinkRates.List.size()); }
    const G2RadioChoice *GetLinkRateAt(int index) const { return LinkRates.GetAt(index); }
    bool SelectLinkRate(int value) { return LinkRates.Select(value); }
    int GetCurrentLinkRate() const { return LinkRates.GetCurrent(); }

    void AddPower(int value, const QString &text, int current) { Powers.Add(value, text, current); }
    int GetPowerCount() const { return int(Powers.List.size()); }
    const G2RadioChoice *GetPowerAt(int index) const { return Powers.GetAt(index); }
    bool SelectPower(int value) { return Powers.Select(value); }
    int GetCurrentPower() const { return Powers.GetCurrent(); }
    void RemoveAllPowers() { Powers.List.clear(); }

    void AddBandwidth(int value, const QString &text, int current) { Bandwidths.Add(value, text, current); }
    int GetBandwidthCount() const { return int(Bandwidths.List.size()); }
    const G2RadioChoice *GetBandwidthAt(int index) const { return Bandwidths.GetAt(index); }
    bool SelectBandwidth(int value) { return Bandwidths.Select(value); }
    int GetCurrentBandwidth() const { return Bandwidths.GetCurrent(); }
    void RemoveAllBandwidths() { Bandwidths.List.clear(); }
};
