#include "project/settings/projectsettings.h"

#include "foundation/files/overwriteguard.h"
#include "foundation/files/spelling.h"
#include "foundation/text.h"
#include "project/settings/settingsfields.h"
#include "text_app.h"

#include <algorithm>

namespace {

const QString filesGroup = QStringLiteral("FILES");
const QString layersGroup = QStringLiteral("LAYERS");
constexpr const char *jobKeys[]
    = {"CrewMembers", "InstrumentName", "InstrumentSN", "Temperature", "Pressure", "PPM", "Note1", "Note2"};
constexpr int longestJobText = 64;
// One more than the highest number of an entry. All numbers are tried, since lists from other programs may have gaps.
constexpr int maxLayers = 1000;

bool isSeparator(QChar letter) { return letter == QLatin1Char('/') || letter == QLatin1Char('\\'); }

qsizetype lastSeparator(const QString &path)
{
    return std::max(path.lastIndexOf(QLatin1Char('/')), path.lastIndexOf(QLatin1Char('\\')));
}

QString fileNameOf(const QString &path) { return path.mid(lastSeparator(path) + 1); }

QString layerKey(const char *name, int number) { return QLatin1String(name) + QString::asprintf("%02d", number); }

template <typename Fields, typename Grid> void gridFields(Fields &f, Grid &g)
{
    f.group("SETTINGS");
    f.field("GridHorzOriginX", g.originX);
    f.field("GridHorzOriginY", g.originY);
    f.field("GridHorzOriginZ", g.originZ);
    f.field("GridHorzLengthX", g.lengthX);
    f.field("GridHorzLengthY", g.lengthY);
    f.field("GridHorzIntervalX", g.intervalX);
    f.field("GridHorzIntervalY", g.intervalY);
}

template <typename Fields, typename Surfaces> void surfaceFields(Fields &f, Surfaces &s)
{
    f.group("SETTINGS");
    f.field("SurfaceContourInterval", s.contourInterval);
    f.field("SurfaceMinimumElevation", s.minimumElevation);
    f.field("SurfaceGridSize", s.gridSize);
    f.field("SurfaceMaximumSide", s.maximumSide);
    f.field("SurfaceUsesGrid", s.usesGrid);
    f.field("SurfaceOfPoints", s.pointsDisplay);
    f.field("SurfacesShown", s.shown);
    f.field("SurfaceStaked", s.staked);
}

struct UnitKey {
    const char *key;
    std::optional<int> ProjectSettings::*value;
};
constexpr UnitKey unitKeys[]
    = {{"LengthUnit", &ProjectSettings::lengthUnit}, {"LengthPrec", &ProjectSettings::lengthDecimals},
        {"AngleUnit", &ProjectSettings::angleUnit}, {"AnglePrec", &ProjectSettings::angleDecimals}};

void readFiles(
    const IniStore &store, const ProjectPlace &place, const QString &projectsFolder, ProjectSettings &settings)
{
    const auto value = [&](const char *key) { return store.config_getItemValue(filesGroup, QLatin1String(key)); };
    const QString automap = value("FCF");
    settings.automapSource = automap.isEmpty() ? automap : asSpelledOnDisk(projectsFolder + fileNameOf(automap));
    settings.featureLibrary = asSpelledOnDisk(value("FEATURELIST"));
    const QString raw = fileNameOf(value("RAW"));
    const int mode = store.config_getItemIntValue(filesGroup, QStringLiteral("RAWEncrypt"));
    settings.rawFile = raw.isEmpty() ? place.file(QStringLiteral(".raw")) : asSpelledOnDisk(place.folder + raw);
    settings.rawMode = raw.isEmpty() || mode == 1 ? RawMode::NotChosen
        : mode == 2                               ? RawMode::Enciphered
                                                  : RawMode::Plain;
    const QString units = value("Units");
    if (units == QLatin1String("METERS") || units == QLatin1String("FEET") || units == QLatin1String("USFEET"))
        settings.lengthUnit = units == QLatin1String("METERS") ? 1 : units == QLatin1String("FEET") ? 2 : 4;
}

void readLayers(const IniStore &store, const ProjectPlace &place, std::vector<ProjectLayer> &layers)
{
    const auto add = [&](const QString &file, const QString &state) {
        if (!file.isEmpty())
            layers.push_back({asSpelledOnDisk(lastSeparator(file) < 0 ? place.folder + file : file), state});
    };
    // Older files have one entry for a design file, and one for a drawing.
    const QString design = store.config_getItemValue(filesGroup, QStringLiteral("LXML"));
    add(design.isEmpty() ? store.config_getItemValue(filesGroup, QStringLiteral("LandXML")) : design, {});
    add(store.config_getItemValue(filesGroup, QStringLiteral("DXF")), {});
    for (int i = 0; i < maxLayers; ++i)
        add(store.config_getItemValue(layersGroup, layerKey("File", i)),
            store.config_getItemValue(layersGroup, layerKey("Conf", i)));
}

void clearItem(IniStore &store, const QString &group, const QString &key)
{
    if (!store.config_getItemValue(group, key).isEmpty())
        store.config_setItemValue(group, key, {});
}

QString withoutProjectFolder(const QString &file, const ProjectPlace &place)
{
    const QString inside = file.startsWith(place.folder) ? file.mid(place.folder.size()) : file;
    return lastSeparator(inside) < 0 ? inside : file;
}

void writeLayers(IniStore &store, const ProjectPlace &place, const std::vector<ProjectLayer> &layers)
{
    SettingsWriter writer(store);
    writer.group("LAYERS");
    for (int i = 0; i < maxLayers; ++i) {
        const bool isUsed = i < static_cast<int>(layers.size());
        const QString file = layerKey("File", i), state = layerKey("Conf", i);
        if (isUsed) {
            writer.field(qPrintable(file), withoutProjectFolder(layers[i].file, place));
            writer.field(qPrintable(state), layers[i].state);
        } else {
            clearItem(store, layersGroup, file);
            clearItem(store, layersGroup, state);
        }
    }
}

void writeFiles(IniStore &store, const ProjectSettings &settings)
{
    SettingsWriter writer(store);
    writer.group("FILES");
    writer.field("ProjectType", QStringLiteral("QM2004"));
    writer.field("FCF", settings.automapSource);
    writer.field("FEATURELIST", settings.featureLibrary);
    writer.field("RAW", fileNameOf(settings.rawFile));
    writer.field("RAWEncrypt", static_cast<int>(settings.rawMode));
    for (const char *old : {"Units", "LXML", "LandXML", "DXF"})
        clearItem(store, filesGroup, QLatin1String(old));
}

} // namespace

ProjectPlace ProjectPlace::of(const QString &projectFolder)
{
    QString folder = projectFolder;
    while (folder.size() > 1 && isSeparator(folder.back()))
        folder.chop(1);
    folder = asSpelledOnDisk(folder);
    const qsizetype separator = lastSeparator(folder);
    ProjectPlace place{folder.left(separator + 1), folder + QLatin1Char('/'), folder.mid(separator + 1)};
    // Folder and files may have the accents of the name in different Unicode forms, after the files were copied to a
    // new folder. The name is taken as the settings file has it.
    const QString settings = asSpelledOnDisk(place.file(QStringLiteral(".ini")));
    place.name = settings.sliced(place.folder.size()).chopped(4);
    return place;
}

std::optional<Failure> loadProjectSettings(
    const ProjectPlace &place, const QString &programProjectsFolder, ProjectSettings &settings)
{
    IniStore store;
    guardFile(place.file(QStringLiteral(".ini")));
    store.config_setIniFileName(place.file(QStringLiteral(".ini")));
    if (!store.config_openIniFile() || !store.config_loadAllGroups())
        return Failure{CLoadStr(text::ProjectSettingsNotRead).arg(place.file(QStringLiteral(".ini")))};
    settings = {};
    readFiles(store, place, programProjectsFolder, settings);
    SettingsReader reader(store);
    reader.group("JOB");
    for (std::size_t i = 0; i < settings.jobTexts.size(); ++i)
        reader.field(jobKeys[i], settings.jobTexts[i], Take::Always);
    for (const auto &[key, value] : unitKeys) {
        if (!store.config_getItemValue(QStringLiteral("SETTINGS"), QLatin1String(key)).isEmpty())
            settings.*value = store.config_getItemIntValue(QStringLiteral("SETTINGS"), QLatin1String(key));
    }
    gridFields(reader, settings.grid);
    surfaceFields(reader, settings.surfaces);
    reader.field("DatumShift", settings.datumShift);
    reader.field("FixesSiteScale", settings.fixesSiteScale);
    reader.field("ShiftsSiteHeightsOnly", settings.shiftsSiteHeightsOnly);
    reader.field("CoordinatesOriented", settings.mapRotation);
    reader.field("NextCode", settings.nextCode);
    reader.field("LineButton", settings.lineButton);
    reader.field("ActiveLine", settings.activeLine);
    readLayers(store, place, settings.layers);
    return std::nullopt;
}

static void write(IniStore &store, const ProjectPlace &place, const ProjectSettings &settings)
{
    writeFiles(store, settings);
    SettingsWriter writer(store);
    writer.group("JOB");
    for (std::size_t i = 0; i < settings.jobTexts.size(); ++i)
        writer.field(jobKeys[i], settings.jobTexts[i].left(longestJobText));
    writer.group("SETTINGS");
    for (const auto &[key, value] : unitKeys) {
        if (settings.*value)
            writer.field(key, *(settings.*value));
    }
    writer.field("DatumShift", settings.datumShift);
    writer.field("FixesSiteScale", settings.fixesSiteScale);
    writer.field("ShiftsSiteHeightsOnly", settings.shiftsSiteHeightsOnly);
    if (isDefined(settings.mapRotation))
        writer.field("CoordinatesOriented", settings.mapRotation);
    writer.field("NextCode", settings.nextCode);
    writer.field("LineButton", settings.lineButton);
    writer.field("ActiveLine", settings.activeLine);
    if (isDefined(settings.grid.originX))
        gridFields(writer, settings.grid);
    surfaceFields(writer, settings.surfaces);
    writeLayers(store, place, settings.layers);
}

QString textOfProjectSettings(const ProjectPlace &place, const ProjectSettings &settings)
{
    IniStore store;
    write(store, place, settings);
    return store.text();
}

std::optional<Failure> saveProjectSettings(const ProjectPlace &place, const ProjectSettings &settings)
{
    IniStore store;
    store.config_setIniFileName(place.file(QStringLiteral(".ini")));
    if (store.config_openIniFile())
        store.config_loadAllGroups();
    write(store, place, settings);
    store.config_openIniFileForWrite();
    store.config_wrtAllGroupsToIniFile();
    return store.config_closeFile();
}
