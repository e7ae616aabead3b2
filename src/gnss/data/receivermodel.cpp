#include "gnss/data/receivermodel.h"

#include "foundation/files/resourcetable.h"
#include <algorithm>

namespace {

template <class Array, class List> void fill(Array &array, const List &list)
{
    std::copy_n(list.begin(), std::min<size_t>(array.size(), size_t(list.size())), array.begin());
}

constexpr std::pair<const char *, Trait> traitNames[] = {
    {"BeamLock", Trait::BeamLock},
    {"DataSocket", Trait::DataSocket},
    {"DifferentialBaseline", Trait::DifferentialBaseline},
    {"HemisphereService", Trait::HemisphereService},
    {"HiddenAntenna", Trait::HiddenAntenna},
    {"ListsBeams", Trait::ListsBeams},
    {"LogsByItsButton", Trait::LogsByItsButton},
    {"MakersUtility", Trait::MakersUtility},
    {"ManyPhones", Trait::ManyPhones},
    {"MissingMedium", Trait::MissingMedium},
    {"ModemCode", Trait::ModemCode},
    {"NamesItsLogs", Trait::NamesItsLogs},
    {"NamesRinexLogs", Trait::NamesRinexLogs},
    {"NetworkTypes", Trait::NetworkTypes},
    {"OmniStar", Trait::OmniStar},
    {"PlainNmea", Trait::PlainNmea},
    {"PortSetup", Trait::PortSetup},
    {"PreciseLBand", Trait::PreciseLBand},
    {"RadioAntennas", Trait::RadioAntennas},
    {"RadioDialog", Trait::RadioDialog},
    {"SeedState", Trait::SeedState},
    {"ServiceOutlastsCorrections", Trait::ServiceOutlastsCorrections},
    {"SlowDialUp", Trait::SlowDialUp},
    {"SlowFormatting", Trait::SlowFormatting},
    {"StarFire", Trait::StarFire},
    {"TelitModem", Trait::TelitModem},
};

Trait traitOf(const QString &name)
{
    for (const auto &[known, trait] : traitNames)
        if (name == QLatin1String(known))
            return trait;
    qFatal("The table of receivers has an unknown trait: %s", qPrintable(name));
}

ReceiverModelRecord readModel(const ResourceTable &table, int row)
{
    ReceiverModelRecord model;
    model.ModelCode = table.number(row, "ModelCode");
    model.Maker = table.text(row, "Maker");
    model.Name = table.text(row, "Name");
    model.Modes = int(table.number(row, "Modes"));
    model.Flag = int(table.number(row, "Flag"));
    model.PortOptions = table.text(row, "PortOptions").toLatin1();
    model.AutoBaud = int(table.number(row, "AutoBaud"));
    fill(model.PortNames, table.texts(row, "PortNames"));
    fill(model.InfoLabels, table.texts(row, "InfoLabels"));
    fill(model.AntennaIds, table.numbers(row, "AntennaIds"));
    model.OutputRates = int(table.number(row, "OutputRates"));
    model.LinkModes = int(table.number(row, "LinkModes"));
    model.RadioPorts = int(table.number(row, "RadioPorts"));
    model.RadioPortSettable = int(table.number(row, "RadioPortSettable"));
    model.InternalRadioPorts = int(table.number(row, "InternalRadioPorts"));
    model.ModemPorts = int(table.number(row, "ModemPorts"));
    model.InternetPorts = int(table.number(row, "InternetPorts"));
    model.ExternalPorts = int(table.number(row, "ExternalPorts"));
    model.BaudOptions = table.text(row, "BaudOptions").toLatin1();
    model.ParityOption = int(table.number(row, "ParityOption"));
    model.DataBitsOption = int(table.number(row, "DataBitsOption"));
    model.StopBitsOption = int(table.number(row, "StopBitsOption"));
    model.FlowOptions = table.text(row, "FlowOptions").toLatin1();
    model.CorrectionFormats = int(table.number(row, "CorrectionFormats"));
    model.Rtcm2Contents = int(table.number(row, "Rtcm2Contents"));
    model.RadioModels = int(table.number(row, "RadioModels"));
    model.RadioPortModels = int(table.number(row, "RadioPortModels"));
    model.RadioAntennaExtOption = int(table.number(row, "RadioAntennaExtOption"));
    model.ModemModels = int(table.number(row, "ModemModels"));
    model.ModemAntennaExtOption = int(table.number(row, "ModemAntennaExtOption"));
    model.MobileModes = int(table.number(row, "MobileModes"));
    model.ModemPageOptions = int(table.number(row, "ModemPageOptions"));
    model.InternetModes = int(table.number(row, "InternetModes"));
    model.InternetDataRoutes = int(table.number(row, "InternetDataRoutes"));
    model.RouteValue = int(table.number(row, "RouteValue"));
    fill(model.SolutionNames, table.texts(row, "SolutionNames"));
    fill(model.SolutionQuality, table.numbers(row, "SolutionQuality"));
    fill(model.SolutionNames2, table.texts(row, "SolutionNames2"));
    fill(model.SolutionQuality2, table.numbers(row, "SolutionQuality2"));
    model.RawFormats = int(table.number(row, "RawFormats"));
    model.NativeFormatName = table.text(row, "NativeFormatName");
    model.LogFileNameLength = int(table.number(row, "LogFileNameLength"));
    model.LogRates = int(table.number(row, "LogRates"));
    model.LogAction1 = int(table.number(row, "LogAction1"));
    model.LogAction2 = int(table.number(row, "LogAction2"));
    model.LogAppend = int(table.number(row, "LogAppend"));
    model.LogAutoStart = int(table.number(row, "LogAutoStart"));
    model.LogFilesAction1 = int(table.number(row, "LogFilesAction1"));
    model.LogFilesAction2 = int(table.number(row, "LogFilesAction2"));
    model.LogCurrentFile = int(table.number(row, "LogCurrentFile"));
    model.SolutionTypes = int(table.number(row, "SolutionTypes"));
    model.ElevationMaskOption = int(table.number(row, "ElevationMaskOption"));
    model.RoverReferenceId = int(table.number(row, "RoverReferenceId"));
    model.BaseReferenceId = int(table.number(row, "BaseReferenceId"));
    model.TaskMenuExtra = int(table.number(row, "TaskMenuExtra"));
    for (const QString &trait : table.texts(row, "Traits"))
        model.give(traitOf(trait));
    model.LikeModel = quint32(table.number(row, "LikeModel"));
    return model;
}

} // namespace

const std::vector<ReceiverModelRecord> &ReceiverModelTable()
{
    static const std::vector<ReceiverModelRecord> models = [] {
        const ResourceTable table(":/gnss/receivers.tsv");
        std::vector<ReceiverModelRecord> read;
        for (int row = 0; row < table.rowCount(); ++row)
            read.push_back(readModel(table, row));
        return read;
    }();
    return models;
}

const std::vector<ReceiverMaker> &receiverMakers()
{
    static const std::vector<ReceiverMaker> makers = [] {
        const ResourceTable table(":/gnss/makers.tsv");
        std::vector<ReceiverMaker> read;
        for (int row = 0; row < table.rowCount(); ++row)
            read.push_back({table.number(row, "Code"), table.text(row, "Name")});
        return read;
    }();
    return makers;
}

const ReceiverModelRecord *findReceiverModel(quint32 modelCode)
{
    const auto &models = ReceiverModelTable();
    const auto found = std::find_if(
        models.begin(), models.end(), [modelCode](const auto &model) { return model.ModelCode == modelCode; });
    return found == models.end() ? nullptr : &*found;
}

bool hasTrait(quint32 modelCode, Trait trait)
{
    const ReceiverModelRecord *model = findReceiverModel(modelCode);
    return model && model->has(trait);
}
