#pragma once

#include "coordsys/shippedsystem.h"
#include "foundation/baseapp.h"
#include "foundation/failure.h"
#include "foundation/undefined.h"
#include "units/unitcodes.h"

#include <QString>
#include <QStringList>

#include <functional>
#include <optional>
#include <vector>

class IniStore;

/// The language setting if the surveyor wants English although other languages are installed.
inline const QString plainEnglish = QStringLiteral("English");

/// A key bound to an action of the keyboard shortcut map.
struct ShortcutKey {
    QString name; // also the entry's key in the settings file
    int keyCode = 0;
};

/// The program's own settings, in the groups of the settings file. Code that needs a value receives it from its caller;
/// to change a setting, change it here and save.
struct ProgramSettings {
    struct Program { // SETTINGS
        QString versionNumber;
        QString projectsFolder; // ends with a separator
        QString recentProject;
        QString exchangeFolder; // where files were last exchanged with the office; empty for the project's own folder
        QString language;
        bool checkLanguageVersion = true;
        bool traceLog = false;
        bool bluetoothOff = true;
        bool prefixCode = false;
        /// A StationFormat. Without a value, stations are written in the usual form for the length unit.
        std::optional<int> stationFormat;
        double stationInterval = 10;
        double offsetInterval = 1;
        bool forceTangential = true;
        bool dynamicHorizontal = true;
        enum AfterShot { StoreAtOnce = 1, CheckThenStore = 2 };
        int defaultMeasureMode = CheckThenStore; // an AfterShot, which is also the number of a MeasureMode
        bool quickMeasureMode = false;
        bool traverseReciprocate = false;
        double gpsRealTimeMaxAge = 5; // seconds
        bool gpsAutoStats = false;
        bool gpsAutoStore = false;
        bool gpsPositionTagging = false;
        bool gpsPromptRawLogging = true;
        bool gpsSkipModemSetting = true;
        bool separatePrecisions = true; // write the precisions of northing and easting separately in EP records
        int coordinateOrder = NorthingFirst;
        bool alphaNumericIds = true;
        int pointIdRangeMin = 1;
        int pointIdRangeMax = 999999;
        bool promptNewDesc = true;
        bool timeStamp = false;
        int startTips = 1;
        bool viewDebug = false;
        bool logAutoLocator = false;
        bool showUnitSettings = true;
        bool showUseLastSetup = true;
        bool showGpsRefSetup = true;
        QString rawFileKey = QStringLiteral("pZ7kR2mV"); // of enciphered raw data files, 8 characters
        QString adminPassword = QStringLiteral("Tq4wXe");
    } program;

    struct DxfExport {
        bool points = true;
        bool lines = true;
        bool contours = true;
        bool ids = false;
        bool descriptions = false;
        bool notes = false;
        bool elevations = false;
        QString idLayer = QStringLiteral("PNT_ID");
        QString descriptionLayer = QStringLiteral("PNT_DESC");
        QString noteLayer = QStringLiteral("PNT_NOTE");
        QString elevationLayer = QStringLiteral("PNT_ELEV");
        double textHeight = 0.2;
    } dxf;

    struct Display {
        int theme = 0;
        enum MapColour { BlackMap = 1, WhiteMap = 2 };
        int mapColour = WhiteMap;
        int viewResolution = 10;
        double mapRotation = 0;
        int hudFontSize = 7;
        int observationFontSize = 11;
        bool largeFont = false;
        bool menuShortcuts = false;
        bool instrumentControls = true;
        static constexpr int ownKeyPad = 1;
        int inputPanel = ownKeyPad;
        bool mapToolbar = false;
        int extendedEdit = TwoTaps;
        bool surfaceColours = true;
        bool surfacePreserveTin = true;
        bool labelId = true;
        bool labelDesc = false;
        bool labelElev = false;
        bool labelLod = true;
        int resolutionTestH = 640;
        int resolutionTestV = 480;

        bool operator==(const Display &) const = default;
        int backgroundLevel() const { return mapColour == BlackMap ? 0 : 255; }
    } display;

    struct Defaults { // what a new project begins with
        QString automap;
        int lengthUnit = unit::Metre;
        int lengthDecimals = 3;
        int angleUnit = unit::Dms;
        int angleDecimals = 0;
        int directionType = NorthAzimuth;
        bool correction = false; // earth curvature and refraction
        double scaleFactor = 1;
        QString occupiedName = QStringLiteral("1");
        QString occupiedDescription;
        double occupiedEast = 100;
        double occupiedNorth = 100;
        double occupiedElevation = 100;
        QString occupiedIn; // the unit and the system of these coordinates
        QString backsightName;
        QString backsightDescription;
        QString horizontalDatum; // empty until the surveyor sets one, since a wrong system would not be noticed
        QString verticalDatum = QStringLiteral("Ellipsoidal");
        QString geoCalcHorizontal1;
        QString geoCalcHorizontal2;
        QString geoCalcVertical1;
        QString geoCalcVertical2;
        double prismHeight = 0;
        double reflectorlessHeight = 0;
        double temporaryHeight = 0;
        int foresightIndex = 0;
        int backsightIndex = 0;
    } defaults;

    struct Shortcuts {
        bool disabled = false;
        int userButton = 24;
        std::vector<ShortcutKey> keys = defaultKeys();
        static std::vector<ShortcutKey> defaultKeys();
    } shortcuts;

    struct Staking {
        int referenceModeTotalStation = 1;
        int referenceModeGnss = 0;
        QString addToId;
        double tolerance = 0.03; // metres
        bool autoDisto = false;
        double cutSlope = 1;
        double fillSlope = 1;
        QString referencePoint;
        QString referenceLine1;
        QString referenceLine2;
        bool turn3D = true;
        bool roboticMode = true;
        int lineMode = 0;
        bool fadeStakedOut = false;
        bool showPointResults = true;
        bool showPointLayout = true;
        bool storeStakePoint = false;
        bool showStakedStoredPoints = true;
        bool useStakeList = false;
        bool sortStakeListById = true;
        bool sortStakeListByPath = false;
        bool findNextNearest = false;
    } staking;

    QStringList coordinateSystems{shippedSystem};
};

/// These read and write further groups of the same file, such as those of the instruments.
using ReadGroups = std::function<void(const IniStore &)>;
using WriteGroups = std::function<void(IniStore &)>;

/// Reads the file into the present settings; those that it does not have keep their values. Creates a missing file. A
/// damaged file is read as far as possible, and a failure returned.
[[nodiscard]] std::optional<Failure> loadProgramSettings(
    const QString &path, ProgramSettings &settings, const ReadGroups &others = {});

/// Replaces the whole file. Groups and keys that this program does not know are kept.
[[nodiscard]] std::optional<Failure> saveProgramSettings(
    const QString &path, const ProgramSettings &settings, const WriteGroups &others = {});
