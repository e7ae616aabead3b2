#pragma once

#include "foundation/instrumentkind.h"
#include "gnss/data/modelids.h"
#include "kit/device/deviceports.h"
#include "link/serialportsettings.h"
#include <QByteArray>
#include <QList>
#include <QString>
#include <array>

/// How corrections reach the receiver: the values of CorrectionMode.
enum CorrectionLinkType {
    LinkNone = 1,
    LinkDevice = 2, // on a port of the receiver
    LinkRadio = 4,
    LinkModem = 8,
    LinkSbas = 16,
    LinkLBand = 32,
    LinkOwnService = 64, // this and the next are services that a receiver finds without settings
    LinkOtherOwnService = 128,
    LinkCdgps = 256, // set by frequency and data rate
    LinkPrecise = 512,
    LinkInternet = 1024, // the handheld's own
    LinkStarFire = 2048,
    LinkDirectPort = 4096, // the receiver's port is opened to its internal device
};

/// Where a modem or the handheld gets corrections, or a base leaves them: the values of MobileMode and InternetMode.
enum CorrectionSource {
    SourceDialUp = 2,
    SourceNetworkClient = 4,
    SourceNtripClient = 8,
    SourceNtripServer = 16,
    SourcePpp = 32,
    SourcePentax = 64,
    SourceNetworkServer = 128,
};

/// What is agreed with correction services and receiver makers, for all profiles. It is empty until someone enters it.
struct CorrectionServices {
    QString ServiceUsername;
    QString ServicePassword;
    QString ServiceCasterPassword;
    QString DataSocketAddress; // of a receiver's own network interface
    QString StarFirePrimaryCaster = {}; // HOST or HOST:PORT
    QString StarFireBackupCaster = {};
    QString SouthModemCode = {}; // eight digits that end the parameters of a South receiver's modem
    QString ReceiverUtility = {}; // the maker's program for the ProMark 100/200, on a handheld that has it
};

struct structAntennaSetupG2 {
    int AntModel = 0; // id in the antenna catalogue
    int AntModelOffset = 0; // index of its measuring point
    double AntHeight = 0; // as measured, metres
    double AntUser0APCL1 = 0; // the surveyor's own dimensions, millimetres
    QString AntUser0OffsetDesc;
    double AntUser0OffsetHorz = 0;
    double AntUser0OffsetVert = 0;

    bool operator==(const structAntennaSetupG2 &) const = default;
};

struct structReferenceG2 {
    QString ReferenceDesc;
    int ReferenceID = -1; // -1 any station
    double ReferenceLatitude = 0;
    double ReferenceLongitude = 0;
    double ReferenceHeight = 0;
};

struct structRadioG2 {
    int RadioModel = 1;
    int RadioChannel = 0;
    double RadioFrequency = 0;
    int RadioRate = 0;
    int RadioProtocol = 0;
    int RadioPower = 0;
    bool RadioAntennaExt = false;
};

struct structModemG2 {
    int MobileModel = 1;
    int MobileModelSubType = 0;
    int MobileMode = 1;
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
    // Shifts in metres, rotations in seconds of arc, scale in parts in a billion, and their change a year; that of
    // the shifts in millimetres.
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

/// What a position must fulfil to be measured.
struct structToleranceG2 {
    QString Desc;
    bool RealTime = true; // average epochs
    int Observations = 5; // so many
    int Solution = 2; // at least this solution type
    int SVs = 5; // at least so many satellites
    int SVMask = 10; // degrees above the horizon
    double PDOP = 4.0; // at most
    double StdDevHorz = 5.0; // at most, metres
    double StdDevVert = 5.0;
    bool PostProcess = false; // log raw data long enough
    int PPUsage = 0; // 0 always, 1 when averaging keeps failing, 2 when the surveyor starts it
    int PPTime4SV = 30; // minutes, by the fewest satellites seen
    int PPTime5SV = 25;
    int PPTime6SV = 20;
    int PPTime7SV = 15;
    int PPTime8SV = 10;
};

struct structAutoRecordG2 {
    bool AutoRecordMode = true; // by distance, else by time
    double AutoRecordDistance = 5.0; // metres
    int AutoRecordTime = 5; // seconds
};

/// All that is needed to reach, set up and use one receiver in one role.
struct structProfileG2 {
    QString GNSSProfile; // its name
    quint32 GNSSModel = receiver::BasicNmea;
    InstrumentKind GNSSMode = InstrumentKind::NotChosen;
    int GNSSPort = 0; // the receiver's port towards the handheld
    SerialPortSettings ReceiverPort;
    DevicePorts Devices; // behind the numbers of the handheld's ports
    structAntennaSetupG2 Antenna;
    structReferenceG2 Reference;
    int CorrectionMode = LinkNone;
    SerialPortSettings CorrectionPort;
    int CorrectionMsg = 4;
    int CorrectionMsgRTCM = 1;
    structRadioG2 Radio;
    structModemG2 Modem;
    bool MobileAntennaExt = false;
    structGsmG2 Gsm;
    int InternetDataPort = 0;
    int InternetMode = 8;
    structPppG2 Ppp;
    structNtripG2 Ntrip;
    structNetworkG2 Network;
    structPentaxNetG2 PentaxNet;
    structOmniStarG2 OmniStar;
    structLBandG2 LBand;
    structRawLoggingG2 RawLogging;
    int Tolerance = 0; // the active one of the three sets
    std::array<structToleranceG2, 3> Tolerances;
    structAutoRecordG2 AutoRecord;

    /// A CorrectionSource; 0 for the links that have none.
    int correctionSource() const
    {
        return CorrectionMode == LinkModem ? Modem.MobileMode : CorrectionMode == LinkInternet ? InternetMode : 0;
    }
    const structToleranceG2 &activeTolerance() const
    {
        return Tolerances[Tolerance >= 0 && Tolerance < 3 ? size_t(Tolerance) : 0];
    }
    structToleranceG2 &activeTolerance() { return Tolerances[Tolerance >= 0 && Tolerance < 3 ? size_t(Tolerance) : 0]; }
};
