#pragma once

#include <QByteArray>
#include <QString>
#include <array>
#include <vector>

/// A peculiarity of a receiver model that the numbers in its record do not express. The receiver table uses the same
/// names.
enum class Trait {
    BeamLock, // reports how long it has tracked the beam of a correction service
    DataSocket, // takes corrections over a network connection of its own
    DifferentialBaseline, // its baseline vector is also valid for a DGPS solution
    HemisphereService, // reports its subscription to a correction service in Hemisphere's form
    HiddenAntenna, // does not report the dimensions of its antenna
    ListsBeams, // reports which beams of a correction service it can receive
    LogsByItsButton, // logs raw data only when its button is pressed
    MakersUtility, // part of a handheld that may have the manufacturer's utility program
    ManyPhones, // supports several makes of mobile phone
    MissingMedium, // reports missing storage by refusing the query for the current log
    ModemCode, // its modem needs a code from the manufacturer
    NamesItsLogs, // chooses the name of the next log itself; no name means no memory card
    NamesRinexLogs,
    NetworkTypes, // requests a certain type of network corrections
    OmniStar,
    PlainNmea, // sends NMEA sentences and takes no commands
    PortSetup, // can set up its port towards the handheld
    PreciseLBand,
    RadioAntennas, // its radio has an internal and an external antenna
    RadioDialog, // its radio is set up in a separate dialog
    SeedState, // reports how its position engine was seeded
    ServiceOutlastsCorrections, // a service's solution stays valid when the corrections are too old
    SlowDialUp,
    SlowFormatting, // formatting its storage takes long
    StarFire,
    TelitModem,
};

/// How often a receiver can report its position: the bits of ReceiverModelRecord::OutputRates.
enum G2OutputRate { OutputAt1Hz = 1, OutputAt2Hz = 2, OutputAt5Hz = 4 };

/// Properties and abilities of a receiver model. Masks consist of the same bits that a profile stores.
struct ReceiverModelRecord {
    quint32 ModelCode = 0; // upper 16 bits: manufacturer, lower 16 bits: model
    QString Maker;
    QString Name;
    int Modes = 0; // the numbers of InstrumentKind as bits
    int Flag = 0;
    QByteArray PortOptions; // '1' for each receiver port that can connect to the handheld
    int AutoBaud = 0; // baud rate to set after the search for the receiver; 0: set none
    std::array<QString, 10> PortNames;
    std::array<QString, 28> InfoLabels; // captions for the texts of G2DataHardware
    std::array<int, 4> AntennaIds{}; // ids in the antenna catalogue; 0 if unused
    int OutputRates = 0;
    int LinkModes = 0;
    int RadioPorts = 0;
    int RadioPortSettable = 0;
    int InternalRadioPorts = 0;
    int ModemPorts = 0;
    int InternetPorts = 0;
    int ExternalPorts = 0;
    QByteArray BaudOptions;
    int ParityOption = 0;
    int DataBitsOption = 0;
    int StopBitsOption = 0;
    QByteArray FlowOptions;
    int CorrectionFormats = 0;
    int Rtcm2Contents = 0;
    int RadioModels = 0;
    int RadioPortModels = 0;
    int RadioAntennaExtOption = 0;
    int ModemModels = 0;
    int ModemAntennaExtOption = 0;
    int MobileModes = 0;
    int ModemPageOptions = 0;
    int InternetModes = 0;
    int InternetDataRoutes = 0;
    int RouteValue = 0;
    std::array<QString, 3> SolutionNames; // of solution types 1024, 512, 256
    std::array<int, 3> SolutionQuality{};
    std::array<QString, 3> SolutionNames2; // of solution types 16384, 8192, 4096
    std::array<int, 3> SolutionQuality2{};
    int RawFormats = 0; // RawLogging::Format bits; 0 if it cannot log raw data
    QString NativeFormatName;
    int LogFileNameLength = 0;
    int LogRates = 0;
    int LogAction1 = 0;
    int LogAction2 = 0;
    int LogAppend = 0;
    int LogAutoStart = 0;
    int LogFilesAction1 = 0;
    int LogFilesAction2 = 0;
    int LogCurrentFile = 0;
    int SolutionTypes = 0;
    int ElevationMaskOption = 0;
    int RoverReferenceId = 0;
    int BaseReferenceId = 0;
    int TaskMenuExtra = 0;
    quint32 Traits = 0; // one bit for each Trait
    quint32 LikeModel = 0; // code of an older model that the driver treats it like; 0 if none

    bool has(Trait trait) const { return Traits >> int(trait) & 1; }
    void give(Trait trait) { Traits |= 1u << int(trait); }
};

struct ReceiverMaker {
    quint32 Code = 0;
    QString Name;
};

/// Returns all models, in the order in which lists show them.
const std::vector<ReceiverModelRecord> &ReceiverModelTable();
/// Returns all manufacturers, in the order in which lists show them.
const std::vector<ReceiverMaker> &receiverMakers();
/// Returns the model with this code, or nullptr.
const ReceiverModelRecord *findReceiverModel(quint32 modelCode);
/// Returns whether the model has this trait; false if the code is unknown.
bool hasTrait(quint32 modelCode, Trait trait);
