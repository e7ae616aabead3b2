#pragma once

#include "foundation/instrumentkind.h"
#include "gnss/data/modelids.h"
#include "kit/device/deviceports.h"
#include "link/serialportsettings.h"
#include <QByteArray>
#include <QList>
#include <QString>
#include <array>

/// How corrections reach the receiver: the values of a profile's CorrectionMode.
enum CorrectionLinkType {
    LinkNone = 1,
    LinkDevice = 2, // from a device on a receiver port
    LinkRadio = 4,
    LinkModem = 8,
    LinkSbas = 16,
    LinkLBand = 32,
    LinkOwnService = 64, // this and the next: services that a receiver finds without settings
    LinkOtherOwnService = 128,
    LinkCdgps = 256, // tuned by frequency and data rate
    LinkPrecise = 512,
    LinkInternet = 1024, // the handheld's internet connection
    LinkStarFire = 2048,
    LinkDirectPort = 4096, // the receiver's port is connected directly to its internal device
};

/// Where a modem or the handheld gets corrections from, or where a base sends them: the values of a profile's
/// MobileMode and InternetMode.
enum CorrectionSource {
    SourceNone = 1,
    SourceDialUp = 2,
    SourceNetworkClient = 4,
    SourceNtripClient = 8,
    SourceNtripServer = 16,
    SourcePpp = 32,
    SourcePentax = 64,
    SourceNetworkServer = 128,
};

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

/// The values of a profile's CorrectionMsg, and the bits of ReceiverModelRecord::CorrectionFormats.
enum CorrectionFormat {
    FormatUnchanged = -1,
    FormatRtcm2 = 1,
    FormatRtcm3 = 2,
    FormatCmr = 4,
    FormatCmrPlus = 8,
    FormatLeica = 16,
    FormatJps = 32, // of Javad and Topcon
    FormatDbn = 64, // of Ashtech
    FormatNct = 128, // of NavCom
    FormatLeica4G = 512,
    FormatRox = 1024, // of Hemisphere
    FormatAutomatic = 2048,
    FormatScmrx = 4096,
    FormatGeoMaxX = 8192,
    FormatNovatelX = 0x4000,
};

/// What a base sends in RTCM 2: the values of a profile's CorrectionMsgRTCM.
enum Rtcm2Content { Rtcm2Rtk = 1, Rtcm2Dgps = 2, Rtcm2Both = 4 };

/// Values of a profile's Baud that are no baud rates. SearchAndSetBaud then sets the rate that the model prefers.
enum BaudSearch { SearchBaud = 0, SearchAndSetBaud = 1 };

/// The values of a profile's MobileModel.
enum ModemType { MobilePhone = 2, GsmModem = 4, CdmaModem = 8 };

/// Services by satellite: the bits of a profile's OmniStarMode.
enum OmniStarService { OmniStarVbs = 2, OmniStarHp = 4 };

/// Access data for correction services and receiver manufacturers, shared by all profiles. Empty until somebody enters
/// them.
struct CorrectionServices {
    QString ServiceUsername;
    QString ServicePassword;
    QString ServiceCasterPassword;
    QString DataSocketAddress; // HOST:PORT of a receiver's own network interface
    QString StarFirePrimaryCaster = {}; // HOST or HOST:PORT
    QString StarFireBackupCaster = {};
    QString SouthModemCode = {}; // eight digits that end the modem parameters of a South receiver
    QString ReceiverUtility = {}; // path of the manufacturer's program for the ProMark 100/200, if the handheld has it
};

struct structAntennaSetupG2 {
    int AntModel = 0; // id in the antenna catalogue
    int AntModelOffset = 0; // index of the measuring point
    double AntHeight = 0; // as measured, metres
    double AntUser0APCL1 = 0; // dimensions entered by the surveyor, in millimetres
    QString AntUser0OffsetDesc;
    double AntUser0OffsetHorz = 0;
    double AntUser0OffsetVert = 0;

    bool operator==(const structAntennaSetupG2 &) const = default;
};

struct structReferenceG2 {
    QString ReferenceDesc;
    int ReferenceID = -1; // -1: any station
    double ReferenceLatitude = 0;
    double ReferenceLongitude = 0;
    double ReferenceHeight = 0;
};

struct structRadioG2 {
    int RadioModel = 1;
    int RadioChannel = 0;
    double RadioFrequency = 0; // megahertz
    int RadioRate = 0;
    int RadioProtocol = 0;
    int RadioPower = 0;
    bool RadioAntennaExt = false;
};

struct structModemG2 {
    int MobileModel = 1;
    int MobileModelSubType = 0;
    int MobileMode = SourceNone;
    QString MobileDialNumber;
    int MobileDialDelay = 1;
    int MobileDialRetry = 3;
    std::array<QString, 5> MobileATInit;
    QString MobileATDial;
    QString MobileATHangup;
    QString MobileATEscape;
};

struct structGsmG2 {
    QString GSMPIN;
    QString GSMPUK;
    int GSMDataRate = 0;
    int GSMProtocol = 0;
    int GSMElement = 0;
    int GSMBand = 0;
    QString GSMAPN;
    QString GSMUsername;
    QString GSMPassword;
};

struct structPppG2 {
    QString PPPIPAddress;
    quint16 PPPPort = 0;
};

struct structNtripG2 {
    QString NTRIPIPAddress;
    quint16 NTRIPPort = 0;
    QString NTRIPUsername;
    QString NTRIPPassword;
    QString NTRIPCasterMountpoint;
    int NTRIPCasterFormat = 0;
    bool NTRIPCasterNMEA = false;
    int NTRIPNetworkType = 0;
};

struct structNetworkG2 {
    QString NetworkIPAddress;
    quint16 NetworkPort = 0;
    QString NetworkUsername;
    QString NetworkPassword;
    bool NetworkNMEA = false;
    int NetworkType = 0;
};

struct structPentaxNetG2 {
    QString PentaxNetIPAddress;
    quint16 PentaxNetPort = 0;
    QString PentaxNetBaseID;
};

struct structOmniStarG2 {
    int OmniStarMode = 1;
    std::array<int, 12> Omnistar{};
};

struct structLBandG2 {
    bool LBandSourceAutoSwitch = false;
    int LBandSourceMP = 0;
    double LBandBeamFrequency = 0;
    int LBandChannelSelection = 0;
    int LBandUserDefSatID = 0;
    double LBandUserDefSatFreq = 0;
    int LBandDatumTransMode = 0;
    int LBandDatumRefYear = 2000;
    // Datum shift: translations in metres, rotations in arc seconds, scale in parts per billion. The rates are changes
    // per year; those of the translations are in millimetres.
    double LBandDatumTransX = 0;
    double LBandDatumTransY = 0;
    double LBandDatumTransZ = 0;
    double LBandDatumTransRx = 0;
    double LBandDatumTransRy = 0;
    double LBandDatumTransRz = 0;
    double LBandDatumTransScale = 0;
    double LBandDatumTransXRate = 0;
    double LBandDatumTransYRate = 0;
    double LBandDatumTransZRate = 0;
    double LBandDatumTransRxRate = 0;
    double LBandDatumTransRyRate = 0;
    double LBandDatumTransRzRate = 0;
    double LBandDatumTransScaleRate = 0;
};

struct structRawLoggingG2 {
    QString RawLoggingFilename;
    int RawLoggingRate = 16;
    bool RawLoggingActive = false;
};

/// When a measurement for post-processing logs raw data: the values of PPUsage.
enum PostProcessUsage { LogAlways, LogIfAveragingFails, LogStartedByHand };

/// The quality that positions must have, and how long a point is occupied.
struct structToleranceG2 {
    QString Desc;
    bool RealTime = true; // average epochs
    int Observations = 5; // number of epochs
    int Solution = 2; // poorest solution type accepted
    int SVs = 5; // fewest satellites accepted
    int SVMask = 10; // degrees above the horizon
    double PDOP = 4.0; // greatest value accepted
    double StdDevHorz = 5.0; // greatest standard deviation accepted, in metres
    double StdDevVert = 5.0;
    bool PostProcess = false; // log raw data for the times below
    int PPUsage = LogAlways;
    int PPTime4SV = 30; // minutes to log, by the fewest satellites observed
    int PPTime5SV = 25;
    int PPTime6SV = 20;
    int PPTime7SV = 15;
    int PPTime8SV = 10;
};

struct structAutoRecordG2 {
    bool AutoRecordMode = true; // true: by distance, false: by time
    double AutoRecordDistance = 5.0; // metres
    int AutoRecordTime = 5; // seconds
};

/// All settings for connecting, setting up and using one receiver in one role.
struct structProfileG2 {
    QString GNSSProfile; // name of the profile
    quint32 GNSSModel = receiver::BasicNmea;
    InstrumentKind GNSSMode = InstrumentKind::NotChosen;
    int GNSSPort = 0; // receiver port that connects to the handheld
    SerialPortSettings ReceiverPort;
    DevicePorts Devices; // devices behind the handheld's port numbers
    structAntennaSetupG2 Antenna;
    structReferenceG2 Reference;
    int CorrectionMode = LinkNone;
    SerialPortSettings CorrectionPort;
    int CorrectionMsg = FormatCmr;
    int CorrectionMsgRTCM = Rtcm2Rtk;
    structRadioG2 Radio;
    structModemG2 Modem;
    bool MobileAntennaExt = false;
    structGsmG2 Gsm;
    int InternetDataPort = 0;
    int InternetMode = SourceNtripClient;
    structPppG2 Ppp;
    structNtripG2 Ntrip;
    structNetworkG2 Network;
    structPentaxNetG2 PentaxNet;
    structOmniStarG2 OmniStar;
    structLBandG2 LBand;
    structRawLoggingG2 RawLogging;
    int Tolerance = 0; // index of the active tolerance set
    std::array<structToleranceG2, 3> Tolerances;
    structAutoRecordG2 AutoRecord;

    /// Returns the CorrectionSource of a link by modem or internet; 0 for other links.
    int correctionSource() const
    {
        return CorrectionMode == LinkModem ? Modem.MobileMode : CorrectionMode == LinkInternet ? InternetMode : 0;
    }
    const structToleranceG2 &activeTolerance() const { return Tolerances[activeSet()]; }
    structToleranceG2 &activeTolerance() { return Tolerances[activeSet()]; }

private:
    /// A base keeps its limits in the first set, and its surveyor cannot choose another one.
    size_t activeSet() const
    {
        return GNSSMode != InstrumentKind::GnssReference && Tolerance >= 0 && Tolerance < 3 ? size_t(Tolerance) : 0;
    }
};
