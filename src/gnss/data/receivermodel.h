#pragma once

#include <QByteArray>
#include <QString>
#include <array>
#include <vector>

/// What is special about a receiver model, beyond what the numbers of its record say. The table names them.
enum class Trait {
    BeamLock, // tells for how long it has tracked the beam of a correction service
    DataSocket, // takes corrections over its own network connection
    DifferentialBaseline, // its vector belongs to a solution by code corrections, too
    HemisphereService, // tells its subscription to a correction service in another way
    HiddenAntenna, // keeps the dimensions of its antenna to itself
    ListsBeams, // tells which satellites of a correction service it can hear
    LogsByItsButton, // and by nothing else
    MakersUtility, // built into a handheld that may have the maker's program for it
    ManyPhones, // knows several makes of mobile phones
    MissingMedium, // tells by a failed question that it has nothing to log on
    ModemCode, // its modem wants a code of the maker's
    NamesItsLogs, // the next one itself, and none without a card
    NamesRinexLogs,
    NetworkTypes, // asks a network for a certain kind of corrections
    OmniStar,
    PlainNmea, // takes no commands
    PortSetup, // can set up its port for the handheld
    PreciseLBand,
    RadioAntennas, // the radio has two
    RadioDialog, // the radio is set in a dialog of its own
    SeedState, // tells how its position engine was seeded
    ServiceOutlastsCorrections, // a service's solution stays good when the corrections are old
    SlowDialUp,
    SlowFormatting, // of its storage
    StarFire,
    TelitModem,
};

/// What one receiver model is and can do. Masks hold the bits that a profile stores.
struct ReceiverModelRecord {
    quint32 ModelCode = 0; // high 16 bits the maker, low 16 bits the model
    QString Maker;
    QString Name;
    int Modes = 0; // 4 rover, 16 reference
    int Flag = 0;
    QByteArray PortOptions; // '1' where a receiver port can be the one to the handheld
    int AutoBaud = 0; // speed that an automatic search sets; 0: no search that sets it
    std::array<QString, 10> PortNames;
    std::array<QString, 28> InfoLabels; // of G2DataHardware's texts
    std::array<int, 4> AntennaIds{}; // 0 none
    int OutputRates = 0; // 1, 2, 4: 1 Hz, 2 Hz, 5 Hz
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
    int RawFormats = 0; // 0: logs no raw data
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
    quint32 Traits = 0; // a bit each
    quint32 LikeModel = 0; // its driver treats it as this older model

    bool has(Trait trait) const { return Traits >> int(trait) & 1; }
    void give(Trait trait) { Traits |= 1u << int(trait); }
};

struct ReceiverMaker {
    quint32 Code = 0;
    QString Name;
};

/// All models, in the order of the model list.
const std::vector<ReceiverModelRecord> &ReceiverModelTable();
/// All makers, in the order in which they are offered.
const std::vector<ReceiverMaker> &receiverMakers();
/// Null: the code belongs to no model.
const ReceiverModelRecord *findReceiverModel(quint32 modelCode);
/// False also for a code that belongs to no model.
bool hasTrait(quint32 modelCode, Trait trait);
