#include "totalstation/models/modelrecord.h"

#include "foundation/files/resourcetable.h"
#include "foundation/text.h"
#include "text_totalstation.h"
#include <QMap>
#include <algorithm>

namespace t2 {

namespace {

using Record = ModelRecord;

const QMap<QString, Family> families{{"none", Family::None}, {"GeoCOM", Family::GeoCom}, {"GSI", Family::Gsi},
    {"GSI-8", Family::Gsi8}, {"Disto", Family::Disto}, {"Robotic", Family::Robotic},
    {"Non-Robotic", Family::NonRobotic}, {"SET", Family::Set}, {"SRX", Family::Srx}, {"SET Basic", Family::SetBasic},
    {"5600 Robot", Family::Robot5600}, {"5600", Family::Plain5600}, {"Basic", Family::Basic},
    {"Trigger", Family::Trigger}, {"Series", Family::Series}, {"Elta", Family::Elta}, {"Impulse", Family::Impulse},
    {"NTS", Family::Nts}, {"RTS", Family::Rts}};

const QMap<QString, Slot Record::*> slotsByName{{"init", &Record::init}, {"second-port init", &Record::secondPortInit},
    {"after-connect", &Record::afterConnect}, {"second-port start", &Record::secondPortStart},
    {"level check", &Record::levelCheck}, {"level read", &Record::levelRead}, {"level start", &Record::levelStart},
    {"level stop", &Record::levelStop}, {"angles", &Record::angles}, {"before distance", &Record::beforeDistance},
    {"distance", &Record::distance}, {"after distance", &Record::afterDistance},
    {"complete observation", &Record::completeObservation}, {"laser off", &Record::laserOff},
    {"laser on", &Record::laserOn}, {"guide light off", &Record::guideLightOff},
    {"guide light 1", &Record::guideLight1}, {"guide light 2", &Record::guideLight2},
    {"guide light 3", &Record::guideLight3}, {"search", &Record::search}, {"search end", &Record::searchEnd},
    {"second-port search", &Record::secondPortSearch}, {"second-port search end", &Record::secondPortSearchEnd},
    {"lock off", &Record::lockOff}, {"lock on", &Record::lockOn}, {"status", &Record::status},
    {"ATR off", &Record::atrOff}, {"ATR on", &Record::atrOn}, {"lock query", &Record::lockQuery},
    {"fine adjust", &Record::fineAdjust}, {"turn", &Record::turn}, {"set angle", &Record::setAngle},
    {"continuous stop", &Record::continuousStop}, {"continuous start", &Record::continuousStart},
    {"continuous read", &Record::continuousRead}, {"EDM read", &Record::edmRead}, {"prism EDM", &Record::prismEDM},
    {"reflectorless EDM", &Record::reflectorlessEDM}, {"prism constant", &Record::prismConstant},
    {"info", &Record::info}, {"exit", &Record::exit}, {"second-port exit", &Record::secondPortExit}};

using Values = QMap<QString, double>;

QByteArray unescaped(const QString &cell)
{
    QByteArray bytes = cell.toLatin1().replace("\\r", "\r").replace("\\n", "\n");
    for (qsizetype at = 0; (at = bytes.indexOf("\\x", at)) >= 0; ++at)
        bytes.replace(at, 4, QByteArray::fromHex(bytes.mid(at + 2, 2)));
    return bytes;
}

Values readValues(const ResourceTable &commands, int row)
{
    Values values;
    for (const QString &pair : commands.texts(row, "values"))
        values.insert(pair.section(u'=', 0, 0), pair.section(u'=', 1).toDouble());
    return values;
}

Slot readSlot(const ResourceTable &commands, int row, const Values &values)
{
    const QString use = commands.text(row, "use");
    return {.use = use == u"send" ? Slot::Send
            : use == u"unsent"    ? Slot::Unsent
                                  : Slot::Off,
        .text = unescaped(commands.text(row, "text")),
        .timeoutSeconds = int(values["timeout"]),
        .isResent = values.contains("resend"),
        .delaySeconds = values["delay"],
        .settleSeconds = int(values["settle"]),
        .attempts = int(values["attempts"]),
        .breakSeconds = int(values["break"])};
}

/// Reads the properties of the whole model that the table lists among the values of some slots.
void readTraits(Record &record, const Slot &slot, const Values &values)
{
    if (&slot == &record.levelStop) {
        record.showsLevelInToolbar = values.contains("levelInToolbar");
        record.hasPlummetControl = values.contains("plummet");
    } else if (&slot == &record.secondPortSearchEnd) {
        record.searchModes = int(values["searchModes"]);
    } else if (&slot == &record.edmRead) {
        record.sendsEDMModeEveryTime = values.contains("everyTime");
    } else if (&slot == &record.prismConstant) {
        record.zeroesConstantOnlyAtConnect = values.contains("onlyAtConnect");
        record.hasConstantInNote = values.contains("inNote");
    } else if (&slot == &record.info) {
        record.hasCamera = values.contains("camera");
    }
}

void readCommand(Record &record, const ResourceTable &commands, int row)
{
    const QString name = commands.text(row, "slot");
    const Values values = readValues(commands, row);
    if (const auto member = slotsByName.value(name)) {
        record.*member = readSlot(commands, row, values);
        return readTraits(record, record.*member, values);
    }
    bool isMode = false;
    const int mode = name.section(u"EDM "_qs, 1).toInt(&isMode);
    if (!isMode || !Record::IsValidEDMMode(mode))
        qFatal("The table of commands names an unknown slot: %s", qPrintable(name));
    record.edm[size_t(mode)] = {commands.text(row, "name"), commands.text(row, "shortName"),
        readSlot(commands, row, values), values.contains("reflectorless")};
}

void readCommands(Record &record, const QString &model, const ResourceTable &models, const ResourceTable &commands)
{
    for (int row = 0; row < models.rowCount(); ++row)
        if (models.text(row, "name") == model && !models.text(row, "like").isEmpty())
            readCommands(record, models.text(row, "like"), models, commands);
    const QString modelColumn = "model";
    for (int row = 0; row < commands.rowCount(); ++row)
        if (commands.text(row, modelColumn) == model)
            readCommand(record, commands, row);
}

Record readModel(const ResourceTable &models, int row)
{
    Record record;
    record.id = models.number(row, "id");
    record.name = models.text(row, "name");
    const QString family = models.text(row, "family");
    if (!families.contains(family))
        qFatal("The table of models names an unknown family: %s", qPrintable(family));
    record.family = families.value(family);
    record.baud = int(models.number(row, "baud"));
    record.dataBits = int(models.number(row, "dataBits"));
    record.stopBits = int(models.number(row, "stopBits"));
    record.parity = int(models.number(row, "parity"));
    record.framing = int(models.number(row, "framing"));
    record.separator = *unescaped(models.text(row, "separator")).constData();
    record.terminators = unescaped(models.text(row, "terminators"));
    record.timeoutSeconds = int(models.number(row, "timeout"));
    record.retries = int(models.number(row, "retries"));
    record.isDistanceOnly = models.texts(row, "traits").contains(u"distanceOnly");
    record.hasJoystick = models.texts(row, "traits").contains(u"joystick");
    return record;
}

QList<Record> readTable()
{
    const ResourceTable models(":/totalstation/models.tsv");
    const ResourceTable commands(":/totalstation/commands.tsv");
    QList<Record> table;
    for (int row = 0; row < models.rowCount(); ++row) {
        table += readModel(models, row);
        readCommands(table.last(), table.last().name, models, commands);
    }
    return table;
}

} // namespace

const QList<ModelRecord> &modelTable()
{
    static const QList<ModelRecord> table = readTable();
    return table;
}

const ModelRecord *findModel(ModelId id)
{
    const auto found = std::ranges::find(modelTable(), id, &ModelRecord::id);
    return found == modelTable().end() ? nullptr : &*found;
}

QString GetModelName(ModelId id) { return findModel(id) ? findModel(id)->name : QString(); }

// The makes in the order in which they are offered, with the numbers of their names. The name Stonex is not translated.
static constexpr std::pair<ModelId, int> makeNames[]
    = {{0x200000, text::T2MakeTrigger}, {0x1000000, text::T2MakeRangefinder}, {0x10000, text::T2MakeTps},
        {0x20000000, text::T2MakeDisto}, {0x400000, text::T2MakeSeries}, {0x100000, text::T2MakeBasic},
        {0x40000, text::T2MakeSet}, {0x2000000, text::T2MakeNts}, {0x20000, text::T2MakeRobotic},
        {0x80000, text::T2Make5600}, {0x800000, text::T2MakeElta}, {0x4000000, text::T2MakeRts},
        {0x8000000, text::T2Make300R}, {0x10000000, text::T2MakeZoom}, {0x40000000, 0}};

std::vector<ModelId> makes()
{
    std::vector<ModelId> ids;
    for (const auto &[id, name] : makeNames)
        ids.push_back(id);
    return ids;
}

QString GetMakeName(ModelId id)
{
    const auto make = std::ranges::find(makeNames, makeOf(id), &std::pair<ModelId, int>::first);
    if (make == std::end(makeNames))
        return {};
    return make->second ? CLoadStr(make->second) : QStringLiteral("Stonex");
}

ModelId GetNextModelId(ModelId id)
{
    ModelId next = noFurtherModel;
    for (const ModelRecord &record : modelTable())
        if (makeOf(record.id) == makeOf(id) && record.id > id)
            next = std::min(next, record.id);
    return next;
}

} // namespace t2
