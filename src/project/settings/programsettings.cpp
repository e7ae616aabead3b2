#include "project/settings/programsettings.h"

#include "foundation/files/freename.h"
#include "foundation/files/wholefile.h"
#include "foundation/text.h"
#include "project/projectfolder.h"
#include "project/settings/settingsfields.h"
#include "text_app.h"

#include <QFile>
#include <QFileInfo>

#include <algorithm>

namespace {

const QString shortcutGroup = QStringLiteral("SHORTCUTS");
const QString systemsGroup = QStringLiteral("COORDSYSLIST");
const QString versionGroup = QStringLiteral("VERSION");
const QString markedKey = QStringLiteral("HasEndMark"); // files of older programs have no end mark

// The groups in the order of the file. These templates serve for reading and for writing: Fields is SettingsReader or
// SettingsWriter, and Settings is constant for writing.
template <typename Fields, typename Settings> void programFields(Fields &f, Settings &s)
{
    auto &p = s.program;
    f.group("VERSION");
    f.field("VersionNumber", p.versionNumber, Take::Always);
    f.group("SETTINGS");
    f.field("DataPath", p.projectsFolder);
    f.field("RecentProject", p.recentProject);
    f.field("ExchangePath", p.exchangeFolder);
    f.field("Language", p.language);
    f.field("CheckLanguageVersion", p.checkLanguageVersion);
    f.field("TraceLog", p.traceLog);
    f.field("BluetoothOff", p.bluetoothOff);
    f.field("PrefixCode", p.prefixCode);
    f.field("StationFormat", p.stationFormat);
    f.field("StationInterval", p.stationInterval);
    f.field("OffsetInterval", p.offsetInterval);
    f.field("ForceTangential", p.forceTangential);
    f.field("DynamicHorizontal", p.dynamicHorizontal);
    f.field("DefaultMeasureMode", p.defaultMeasureMode);
    f.field("QuickMeasureMode", p.quickMeasureMode);
    f.field("TraverseReciprocate", p.traverseReciprocate);
    f.field("GPSRealTimeMaxAge", p.gpsRealTimeMaxAge);
    f.field("GPSAutoStats", p.gpsAutoStats);
    f.field("GPSAutoStore", p.gpsAutoStore);
    f.field("GPSPositionTagging", p.gpsPositionTagging);
    f.field("GPSPromptRawLogging", p.gpsPromptRawLogging);
    f.field("GPSSkipModemSetting", p.gpsSkipModemSetting);
    f.field("EP+Record", p.separatePrecisions);
    f.field("CoordinateOrder", p.coordinateOrder, Take::WhenNotZero);
    f.field("AlphaNumericIds", p.alphaNumericIds);
    f.field("PointIDRangeMin", p.pointIdRangeMin, Take::WhenNotZero);
    f.field("PointIDRangeMax", p.pointIdRangeMax, Take::WhenNotZero);
    f.field("PromptNewDesc", p.promptNewDesc);
    f.field("TimeStamp", p.timeStamp);
    f.field("StartTips", p.startTips, Take::WhenNotZero);
    f.field("ViewDebug", p.viewDebug);
    f.field("LogAutoLocator", p.logAutoLocator);
    double unused = -1;
    f.field("T2Test(seconds)", unused);
    f.field("ShowUnitSettings", p.showUnitSettings);
    f.field("ShowUseLastSetup", p.showUseLastSetup);
    f.field("ShowGPSRefSetup", p.showGpsRefSetup);
    f.field("RawFileKey", p.rawFileKey);
    f.field("AdminPassword", p.adminPassword);
}

template <typename Fields, typename Dxf> void dxfFields(Fields &f, Dxf &d)
{
    f.group("DXF");
    f.field("DXFExportPoints", d.points);
    f.field("DXFExportLines", d.lines);
    f.field("DXFExportContours", d.contours);
    f.field("DXFExportID", d.ids);
    f.field("DXFExportDesc", d.descriptions);
    f.field("DXFExportNote", d.notes);
    f.field("DXFExportElev", d.elevations);
    f.field("DXFExportIDLayer", d.idLayer);
    f.field("DXFExportDescLayer", d.descriptionLayer);
    f.field("DXFExportNoteLayer", d.noteLayer);
    f.field("DXFExportElevLayer", d.elevationLayer);
    f.field("DXFExportTextHgt", d.textHeight);
}

template <typename Fields, typename Display> void displayFields(Fields &f, Display &d)
{
    f.group("DISPLAY");
    f.field("DisplayTheme", d.theme, Take::Always);
    f.field("MapColour", d.mapColour, Take::WhenNotZero);
    f.field("ViewRes", d.viewResolution, Take::WhenNotZero);
    f.field("CoordinatesOriented", d.mapRotation);
    f.field("HUDFontSize", d.hudFontSize, Take::WhenNotZero);
    f.field("ObservationFontSize", d.observationFontSize, Take::WhenNotZero);
    f.field("LargeFont", d.largeFont);
    f.field("MenuShortcuts", d.menuShortcuts);
    f.field("InstControls", d.instrumentControls);
    f.field("SIPType", d.inputPanel, Take::WhenNotZero);
    f.field("MapToolbar", d.mapToolbar);
    f.field("ExtendedEditEnable", d.extendedEdit, Take::WhenNotZero);
    f.field("SurfaceColours", d.surfaceColours);
    f.field("SurfacePreserveTIN", d.surfacePreserveTin);
    f.field("LabelID", d.labelId);
    f.field("LabelDesc", d.labelDesc);
    f.field("LabelElev", d.labelElev);
    f.field("LabelLOD", d.labelLod);
    f.field("ResolutionTestH", d.resolutionTestH, Take::WhenNotZero);
    f.field("ResolutionTestV", d.resolutionTestV, Take::WhenNotZero);
}

template <typename Fields, typename Defaults> void defaultFields(Fields &f, Defaults &d)
{
    f.group("DEFAULTS");
    f.field("DefaultAutomap", d.automap);
    f.field("DefaultLengthUnit", d.lengthUnit);
    f.field("DefaultLengthPrec", d.lengthDecimals);
    f.field("DefaultAngleUnit", d.angleUnit);
    f.field("DefaultAnglePrec", d.angleDecimals);
    f.field("DefaultDirection", d.directionType);
    f.field("DefaultCorr", d.correction);
    f.field("DefaultScale", d.scaleFactor);
    f.field("OcID", d.occupiedName);
    f.field("OcDesc", d.occupiedDescription, Take::Always);
    f.field("OcX", d.occupiedEast);
    f.field("OcY", d.occupiedNorth);
    f.field("OcZ", d.occupiedElevation);
    f.field("OcIn", d.occupiedIn);
    f.field("BsID", d.backsightName);
    f.field("BsDesc", d.backsightDescription, Take::Always);
    f.field("DatumHorz", d.horizontalDatum);
    f.field("DatumVert", d.verticalDatum);
    f.field("GeoCalcHorz1", d.geoCalcHorizontal1, Take::Always);
    f.field("GeoCalcHorz2", d.geoCalcHorizontal2, Take::Always);
    f.field("GeoCalcVert1", d.geoCalcVertical1, Take::Always);
    f.field("GeoCalcVert2", d.geoCalcVertical2, Take::Always);
    bool usesNewBrowser = false;
    f.field("UseNewBrowse", usesNewBrowser);
    f.field("HeightPrism", d.prismHeight);
    f.field("HeightRL", d.reflectorlessHeight);
    f.field("HeightTemp", d.temporaryHeight);
    f.field("CurrentForesightIndex", d.foresightIndex, Take::WhenNotZero);
    f.field("CurrentBacksightIndex", d.backsightIndex, Take::WhenNotZero);
}

template <typename Fields, typename Staking> void stakingFields(Fields &f, Staking &s)
{
    f.group("STAKING");
    f.field("RefModeTS", s.referenceModeTotalStation, Take::Always);
    f.field("RefModeGS", s.referenceModeGnss, Take::Always);
    f.field("AddToId", s.addToId, Take::Always);
    f.field("Tolerance", s.tolerance);
    f.field("AutoDisto", s.autoDisto, Take::Always);
    f.field("CutSlope", s.cutSlope);
    f.field("FillSlope", s.fillSlope);
    f.field("RefPnt", s.referencePoint, Take::Always);
    f.field("RefLine1", s.referenceLine1, Take::Always);
    f.field("RefLine2", s.referenceLine2, Take::Always);
    f.field("Turn3D", s.turn3D);
    f.field("RoboticMode", s.roboticMode);
    f.field("LineMode", s.lineMode, Take::Always);
    f.field("FadeStakedOut", s.fadeStakedOut);
    f.field("ShowPointResultsDlg", s.showPointResults);
    f.field("ShowPointLayoutDlg", s.showPointLayout);
    f.field("StoreStakePoint", s.storeStakePoint);
    f.field("ShowStakedStoredPoints", s.showStakedStoredPoints);
    f.field("UseStakeList", s.useStakeList);
    f.field("SortStakeListById", s.sortStakeListById);
    f.field("SortStakeListByPath", s.sortStakeListByPath);
    f.field("FindNextNearest", s.findNextNearest);
}

template <typename Fields, typename Shortcuts> void shortcutFields(Fields &f, Shortcuts &s)
{
    f.group("SHORTCUTS");
    f.field("ShortcutsDisable", s.disabled);
    f.field("UserButton", s.userButton, Take::WhenNotZero);
}

bool endsWithSeparator(const QString &path)
{
    return path.endsWith(QLatin1Char('/')) || path.endsWith(QLatin1Char('\\'));
}

QString afterSeparator(const QString &path)
{
    return path.mid(std::max(path.lastIndexOf(QLatin1Char('/')), path.lastIndexOf(QLatin1Char('\\'))) + 1);
}

void readProgram(const IniStore &store, ProgramSettings &settings)
{
    auto &program = settings.program;
    const int measureMode = program.defaultMeasureMode;
    SettingsReader reader(store);
    programFields(reader, settings);
    if (store.config_getItemValue(QStringLiteral("SETTINGS"), QStringLiteral("DataPath")).isEmpty()) {
        const QString older = store.config_getItemValue(QStringLiteral("SETTINGS"), QStringLiteral("DataDir"));
        program.projectsFolder = older.isEmpty() ? program.projectsFolder : older;
    }
    if (!program.projectsFolder.isEmpty() && !endsWithSeparator(program.projectsFolder))
        program.projectsFolder += QLatin1Char('/');
    if (program.defaultMeasureMode != program.StoreAtOnce && program.defaultMeasureMode != program.CheckThenStore)
        program.defaultMeasureMode = measureMode;
    program.pointIdRangeMin = std::max(program.pointIdRangeMin, 1);
    program.pointIdRangeMax = std::max(program.pointIdRangeMax, 2);
}

void readDisplay(const IniStore &store, ProgramSettings::Display &display)
{
    const int white = store.config_getItemBoolValue(QStringLiteral("DISPLAY"), QStringLiteral("WhiteBackground"));
    if (white >= 0)
        display.mapColour = white ? display.WhiteMap : display.BlackMap;
    SettingsReader reader(store);
    displayFields(reader, display);
    display.viewResolution = std::min(display.viewResolution, 96);
    if (display.hudFontSize > 25 || display.observationFontSize > 18) { // impossible, as in a damaged file
        display.hudFontSize = 10;
        display.observationFontSize = 11;
    }
}

void readDefaults(const IniStore &store, ProgramSettings::Defaults &defaults)
{
    const ProgramSettings::Defaults before = defaults;
    SettingsReader reader(store);
    defaultFields(reader, defaults);
    const auto isGiven = [&](const char *key) {
        return !store.config_getItemValue(QStringLiteral("DEFAULTS"), QLatin1String(key)).isEmpty();
    };
    if (!isGiven("OcID"))
        defaults.occupiedDescription = before.occupiedDescription;
    if (!isGiven("BsID"))
        defaults.backsightDescription = before.backsightDescription;
    defaults.automap = afterSeparator(defaults.automap);
    constexpr int longestName = 36, longestDescription = 98;
    defaults.occupiedName.truncate(longestName);
    defaults.backsightName.truncate(longestName);
    defaults.occupiedDescription.truncate(longestDescription);
    defaults.backsightDescription.truncate(longestDescription);
}

void readShortcuts(const IniStore &store, ProgramSettings::Shortcuts &shortcuts)
{
    SettingsReader reader(store);
    shortcutFields(reader, shortcuts);
    for (ShortcutKey &key : shortcuts.keys) {
        bool isNumber = false;
        const int code = store.config_getItemValue(shortcutGroup, key.name).right(2).toInt(&isNumber, 16);
        if (isNumber)
            key.keyCode = code;
    }
}

void readStaking(const IniStore &store, ProgramSettings::Staking &staking)
{
    SettingsReader reader(store);
    stakingFields(reader, staking);
    // These two are on unless the file says otherwise.
    staking.turn3D = store.config_getItemBoolValue(QStringLiteral("STAKING"), QStringLiteral("Turn3D")) != 0;
    staking.roboticMode = store.config_getItemBoolValue(QStringLiteral("STAKING"), QStringLiteral("RoboticMode")) != 0;
    staking.cutSlope = staking.cutSlope == 0 ? 1 : staking.cutSlope;
    staking.fillSlope = staking.fillSlope == 0 ? 1 : staking.fillSlope;
    if (staking.sortStakeListByPath)
        staking.sortStakeListById = false;
}

QString systemKey(qsizetype index) { return QString::asprintf("CSList%02d", static_cast<int>(index)); }

void readSystems(const IniStore &store, QStringList &systems)
{
    const int count = store.config_getItemIntValue(systemsGroup, QStringLiteral("CSListCount"));
    if (count < 1)
        return;
    systems.clear();
    for (int i = 0; i < std::min(count, 10000); ++i) {
        if (const QString name = store.config_getItemValue(systemsGroup, systemKey(i)); !name.isEmpty())
            systems << name;
    }
}

void writeShortcuts(IniStore &store, const ProgramSettings::Shortcuts &shortcuts)
{
    SettingsWriter writer(store);
    shortcutFields(writer, shortcuts);
    for (const ShortcutKey &key : shortcuts.keys)
        store.config_setItemValue(
            shortcutGroup, key.name, QString::asprintf("0x%02X", static_cast<unsigned>(key.keyCode)));
}

void writeSystems(IniStore &store, QStringList systems)
{
    if (systems.isEmpty())
        systems << shippedSystem;
    store.config_setItemIntValue(systemsGroup, QStringLiteral("CSListCount"), static_cast<int>(systems.size()));
    for (qsizetype i = 0; i < systems.size(); ++i)
        store.config_setItemValue(systemsGroup, systemKey(i), systems[i]);
}

/// Returns whether the file was cut off. A power cut may also leave it empty or with zeros.
bool isDamaged(const QString &path, const IniStore &store)
{
    QFile file(path);
    const QByteArray bytes = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    const bool isMarked = store.config_getItemBoolValue(versionGroup, markedKey) == 1;
    return !bytes.endsWith('\n') || bytes.contains('\0') || (isMarked && !store.hasEndMark());
}

/// Keeps a copy of a damaged file, since the next save replaces it, and lost profiles may still be recovered from the
/// copy. Returns what to tell the surveyor.
Failure keepDamaged(const QString &path)
{
    const QString kept = freeNameForDamaged(path);
    if (QFileInfo(path).size() == 0 || !copyFile(path, kept))
        return Failure{CLoadStr(text::SettingsEmptied)};
    makePrivate(kept);
    return Failure{CLoadStr(text::SettingsDamaged).arg(kept)};
}

/// Removes an incomplete last line, and loads the file again. Half a line may hold a number that looks right: an
/// antenna height of 1.8 m may have become 1 m.
void dropCutLine(const QString &path, IniStore &store)
{
    QFile file(path);
    const QByteArray bytes = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    if (bytes.endsWith('\n') || !QFile::resize(path, bytes.lastIndexOf('\n') + 1))
        return;
    std::ignore = store.config_freeAll();
    store.config_setIniFileName(path);
    if (store.config_openIniFile())
        store.config_loadAllGroups();
}

} // namespace

std::vector<ShortcutKey> ProgramSettings::Shortcuts::defaultKeys()
{
    constexpr struct {
        const char *name;
        int keyCode;
    } keys[] = {{"MeasPnt", 13}, {"Sideshot(Auto)", 73}, {"Sideshot", 74}, {"TempObs", 75}, {"DistOffset", 69},
        {"HorzAngOffset", 65}, {"MultiSet", 77}, {"Resection", 82}, {"TargetHgt", 84}, {"OccupyPnt", 79},
        {"ChkBacksight", 78}, {"ChkPnt", 81}, {"StakePnt", 83}, {"StakeList", 90}, {"Inverse", 66}, {"TravInter", 67},
        {"StnOffset", 89}, {"Calculator", 70}, {"AutomapLib", 68}, {"FigureList", 76}, {"StorePnt", 87},
        {"DeletePnt", 0}, {"CoordDB", 80}, {"AddComment", 88}, {"RawFileView", 85}, {"COGOHistory", 86},
        {"MenuHome", 72}, {"MapLayers", 8}, {"SIP", 0}, {"EDMMode1", 49}, {"EDMMode2", 50}, {"EDMMode3", 0},
        {"EDMMode4", 0}, {"EDMMode5", 0}, {"EDMMode6", 0}, {"EDMMode7", 0}, {"EDMMode8", 0}, {"PrismSrch", 0},
        {"PrismTrk", 0}, {"PrismATR", 0}, {"Laser", 0}, {"EGL", 0}, {"Joystick", 0}, {"Level", 0}, {"EDM", 0},
        {"Positive", 0}, {"Negative", 0}, {"MeasMode", 0}};
    std::vector<ShortcutKey> list;
    for (const auto &key : keys)
        list.push_back({QLatin1String(key.name), key.keyCode});
    return list;
}

std::optional<Failure> loadProgramSettings(const QString &path, ProgramSettings &settings, const ReadGroups &others)
{
    if (!QFileInfo::exists(path))
        return saveProgramSettings(path, settings);
    makePrivate(path);
    IniStore store;
    store.config_setIniFileName(path);
    std::optional<Failure> damage;
    if (store.config_openIniFile() && store.config_loadAllGroups()) {
        if (isDamaged(path, store)) {
            damage = keepDamaged(path);
            dropCutLine(path, store);
        }
        readProgram(store, settings);
        SettingsReader reader(store);
        dxfFields(reader, settings.dxf);
        readDisplay(store, settings.display);
        readDefaults(store, settings.defaults);
        readShortcuts(store, settings.shortcuts);
        readStaking(store, settings.staking);
        readSystems(store, settings.coordinateSystems);
        if (others)
            others(store);
    }
    std::ignore = store.config_freeAll();
    return damage;
}

std::optional<Failure> saveProgramSettings(
    const QString &path, const ProgramSettings &settings, const WriteGroups &others)
{
    IniStore store;
    store.config_setIniFileName(path);
    if (store.config_openIniFile())
        store.config_loadAllGroups();
    store.config_setItemBoolValue(versionGroup, markedKey, true);
    SettingsWriter writer(store);
    programFields(writer, settings);
    dxfFields(writer, settings.dxf);
    displayFields(writer, settings.display);
    defaultFields(writer, settings.defaults);
    writeShortcuts(store, settings.shortcuts);
    stakingFields(writer, settings.staking);
    writeSystems(store, settings.coordinateSystems);
    if (others)
        others(store);
    makePrivate(path); // instruments keep passwords in it
    store.config_openIniFileForWrite();
    store.config_wrtAllGroupsToIniFile();
    store.writeEndMark();
    return store.config_closeFile();
}
