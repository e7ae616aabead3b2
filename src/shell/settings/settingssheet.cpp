#include "shell/settings/settingssheet.h"

#include "foundation/text.h"
#include "project/settings/unitchoice.h"
#include "text_app_ui.h"
#include "text_document.h"
#include "text_settings.h"
#include "units/typedvalues.h"

#include <QFileInfo>

#include <cmath>

namespace {

using Entries = QList<SettingRow::Entry>;
using Taken = std::optional<Failure>;

constexpr int sixteenths = 16; // the value of lengthDecimals for feet and inches, which are rounded to 1/16 inch
constexpr int maxLengthDecimals = 6;
constexpr int maxAngleDecimals = 8;
constexpr int towardsPoint = 4; // values of referenceModeTotalStation and referenceModeGnss
constexpr int alongLine = 6;
constexpr int alongReferenceLine = 7;
constexpr int tipsOff = -1;

Entries numbersUpTo(int highest)
{
    Entries entries;
    for (int number = 0; number <= highest; ++number)
        entries.append({QString::number(number), number});
    return entries;
}

/// Returns a SettingRow::take function for a value that is never refused.
template <class Take> auto always(Take take)
{
    return [take](const QVariant &entered) -> Taken {
        take(entered);
        return std::nullopt;
    };
}

UnitChoice unitsOf(const ProgramSettings::Defaults &defaults)
{
    return {.distanceUnit = defaults.lengthUnit, .angleUnit = defaults.angleUnit};
}

} // namespace

SettingsSheet::SettingsSheet(
    const ProgramSettings &now, const MapSwitches &switches, const CSurveyUtility &units, const QStringList &languages)
    : settings(now),
      map(switches)
{
    if (settings.defaults.lengthDecimals > maxLengthDecimals)
        settings.defaults.lengthDecimals = UnitChoice().distanceDecimals;
    addDisplay();
    addOperation();
    addPointNames();
    addLabels();
    addDefaultUnits();
    addTotalStation();
    addGnss();
    addStaking(units);
    addAlignmentStaking(units);
    addSystem(languages);
}

SettingRow &SettingsSheet::row(int label)
{
    for (SettingBranch &branch : m_branches)
        for (SettingRow &each : branch.rows)
            if (each.label == label)
                return each;
    qFatal("The settings have no row %d.", label);
}

std::optional<SettingsSheet::Refusal> SettingsSheet::finish()
{
    const auto &program = settings.program;
    if (!program.alphaNumericIds && program.pointIdRangeMin >= program.pointIdRangeMax)
        return Refusal{text::SettingLowestNumber, CLoadStr(text::SettingRangeRefused)};
    if (!unitsOf(settings.defaults).hasDistanceDecimals())
        settings.defaults.lengthDecimals = sixteenths;
    return std::nullopt;
}

// ---- The kinds of rows

void SettingsSheet::addBranch(int label, SettingsPage page) { m_branches.push_back({label, page}); }

SettingRow &SettingsSheet::add(SettingRow row) { return m_branches.back().rows.emplace_back(std::move(row)); }

SettingRow &SettingsSheet::addSwitch(int label, bool &value, int info)
{
    return add({label, info, SettingRow::Switch, [&value] { return value; },
        always([&value](const QVariant &entered) { value = entered.toBool(); })});
}

template <class Value>
SettingRow &SettingsSheet::addChoice(int label, Value &value, std::vector<Listed> listed, int info)
{
    Entries entries;
    for (const Listed &entry : listed)
        entries.append({CLoadStr(entry.text), entry.value});
    return add({label, info, SettingRow::Choice, [&value] { return int(value); },
        always([&value](const QVariant &entered) { value = Value(entered.toInt()); }), [entries] { return entries; }});
}

SettingRow &SettingsSheet::addWhole(int label, int &value, int lowest, int highest, int info)
{
    const auto take = [=, &value](const QVariant &entered) -> Taken {
        bool isNumber = false;
        const int number = entered.toString().toInt(&isNumber);
        if (!isNumber || number < lowest || number > highest)
            return Failure{CLoadStr(text::SettingNeedsWholeNumber).arg(CLoadStr(label)).arg(lowest).arg(highest)};
        value = number;
        return std::nullopt;
    };
    return add(
        {label, info, SettingRow::WholeNumber, [&value] { return value ? QString::number(value) : QString(); }, take});
}

SettingRow &SettingsSheet::addAboveZero(int label, double &value, int decimals, int info)
{
    const auto take = [=, &value](const QVariant &entered) -> Taken {
        const double number = entered.toString().toDouble();
        if (!(number > 0) || !std::isfinite(number))
            return Failure{CLoadStr(text::SettingNeedsAboveZero).arg(CLoadStr(label))};
        value = number;
        return std::nullopt;
    };
    return add({label, info, SettingRow::Number, [=, &value] { return QString::number(value, 'f', decimals); }, take});
}

SettingRow &SettingsSheet::addText(int label, QString &value, SettingRow::Kind kind, int info)
{
    return add({label, info, kind, [&value] { return value; },
        always([&value](const QVariant &entered) { value = entered.toString(); })});
}

// ---- The branches

void SettingsSheet::addDisplay()
{
    constexpr int finestCurves = 96;
    auto &display = settings.display;
    addBranch(text::SettingsDisplay);
    addChoice(text::ScreenColours, display.mapColour,
        {{text::LightColours, display.WhiteMap}, {text::DarkColours, display.BlackMap}}, text::ScreenColoursInfo);
    addChoice(text::SettingMapTop, display.mapRotation, {{text::SettingNorth, 0}, {text::SettingSouth, 180}},
        text::SettingMapTopInfo);
    addWhole(text::SettingCurveSteps, display.viewResolution, 1, finestCurves, text::SettingCurveStepsInfo);
    addChoice(
        text::SettingCaptions, display.largeFont, {{text::SettingCaptionsPlain, 0}, {text::SettingCaptionsBold, 1}});
    addSwitch(text::SettingScaleBar, map.showsScaleBar, text::SettingUntilTheEnd);
}

void SettingsSheet::addOperation()
{
    auto &display = settings.display;
    addBranch(text::SettingsOperation);
    addChoice(text::TapOpensChoices, display.extendedEdit,
        {{text::NoTap, NoTap}, {text::OneTap, OneTap}, {text::TwoTaps, TwoTaps}}, text::TapOpensChoicesInfo);
    addSwitch(text::MenusHearKeys, display.menuShortcuts, text::MenusHearKeysInfo);
    addChoice(text::MeasuringBarPlace, display.instrumentControls, {{text::PlaceRight, 1}, {text::PlaceLeft, 0}});
    addSwitch(text::SettingMapToolbar, display.mapToolbar, text::SettingMapToolbarInfo);
    addSwitch(text::SettingPicksPoints, map.picksPoints, text::SettingUntilTheEnd);
    addSwitch(text::SettingPicksLines, map.picksLines, text::SettingUntilTheEnd);
}

void SettingsSheet::addPointNames()
{
    constexpr int highestName = std::numeric_limits<int>::max();
    auto &program = settings.program;
    const auto hasRange = [&program] { return !program.alphaNumericIds; };
    addBranch(text::SettingsPoints);
    addChoice(text::SettingCoordinateOrder, program.coordinateOrder,
        {{text::SettingNorthEast, NorthingFirst}, {text::SettingEastNorth, EastingFirst}, {text::SettingXY, PlainAxes}},
        text::SettingCoordinateOrderInfo);
    addSwitch(text::SettingLettersInNames, program.alphaNumericIds, text::SettingLettersInNamesInfo);
    addWhole(text::SettingLowestNumber, program.pointIdRangeMin, 1, highestName).isEnabled = hasRange;
    addWhole(text::SettingHighestNumber, program.pointIdRangeMax, 1, highestName).isEnabled = hasRange;
    addSwitch(text::SettingPrefixCode, program.prefixCode, text::SettingPrefixCodeInfo);
    addSwitch(text::SettingAskForNewCodes, program.promptNewDesc, text::SettingAskForNewCodesInfo);
    addSwitch(text::SettingTimeStamps, program.timeStamp, text::SettingTimeStampsInfo);
}

void SettingsSheet::addLabels()
{
    constexpr int smallest = 5, largest = 25;
    auto &display = settings.display;
    addBranch(text::SettingsLabels, SettingsPage::Labels);
    addSwitch(text::LabelNames, display.labelId);
    addSwitch(text::LabelCodes, display.labelDesc);
    addSwitch(text::LabelElevations, display.labelElev);
    addSwitch(text::LabelsThinOut, display.labelLod, text::LabelsThinOutInfo);
    addWhole(text::LabelSize, display.hudFontSize, smallest, largest, text::LabelSizeInfo);
}

void SettingsSheet::addDefaultUnits()
{
    constexpr int scaleDecimals = 6;
    auto &defaults = settings.defaults;
    addBranch(text::SettingsNewProjects);
    addDefaultLengths();
    addDefaultAngles();
    addSwitch(text::SettingAskForUnits, settings.program.showUnitSettings, text::SettingAskForUnitsInfo);
    addChoice(text::SettingDirections, defaults.directionType,
        {{text::AzimuthFromNorth, NorthAzimuth}, {text::AzimuthFromSouth, SouthAzimuth},
            {text::QuadrantBearing, QuadrantBearing}});
    addAboveZero(text::SettingScaleFactor, defaults.scaleFactor, scaleDecimals).take
        = [&defaults](const QVariant &entered) -> Taken {
        const double factor = scaleFactorFrom(entered.toString());
        if (!isDefined(factor))
            return Failure{CLoadStr(text::SettingScaleRefused)};
        defaults.scaleFactor = factor;
        return std::nullopt;
    };
    addSwitch(text::SettingCurvature, defaults.correction, text::SettingCurvatureInfo);
}

void SettingsSheet::addDefaultLengths()
{
    auto &defaults = settings.defaults;
    const auto family = [&defaults] { return unitsOf(defaults).distanceFamily(); };
    const auto hasDecimals = [&defaults] { return unitsOf(defaults).hasDistanceDecimals(); };
    addChoice(text::SettingLengthUnit, defaults.lengthUnit,
        {{text::LandXmlMetre, unit::Metre}, {text::LandXmlFoot, unit::Foot}, {text::LandXmlSurveyFoot, unit::UsFoot}})
        .value
        = family;

    SettingRow &form = addChoice(text::SettingLengthForm, defaults.lengthUnit, {});
    form.isShown = [family] { return family() != unit::Metre; };
    form.entries = [family] {
        return Entries{{CLoadStr(text::DecimalFeet), family()}, {CLoadStr(text::FeetAndInches), family() + 1}};
    };

    SettingRow &decimals = addChoice(text::SettingLengthDecimals, defaults.lengthDecimals, {});
    decimals.isEnabled = hasDecimals;
    decimals.entries = [hasDecimals] {
        return hasDecimals() ? numbersUpTo(maxLengthDecimals) : Entries{{"1/16", sixteenths}};
    };
}

void SettingsSheet::addDefaultAngles()
{
    auto &defaults = settings.defaults;
    const auto family = [&defaults] { return unitsOf(defaults).angleFamily(); };
    addChoice(text::SettingAngleUnit, defaults.angleUnit,
        {{text::Degrees, unit::Dms}, {text::Gon, unit::Gon}, {text::AngleFamilyRadians, unit::Radian}})
        .value
        = family;

    SettingRow &form = addChoice(text::SettingAngleForm, defaults.angleUnit, {});
    form.isShown = [family] { return family() == unit::Dms; };
    form.entries = [] {
        return Entries{{"DDD°MM'SS.s\"", unit::Dms}, {"DDD°MM.m'", unit::DegreesMinutes}, {"DDD.d°", unit::Degrees}};
    };
    addChoice(text::SettingAngleDecimals, defaults.angleDecimals, {}).entries
        = [] { return numbersUpTo(maxAngleDecimals); };
}

void SettingsSheet::addTotalStation()
{
    auto &program = settings.program;
    addBranch(text::SettingsTotalStation);
    addChoice(text::SettingMeasureMode, program.defaultMeasureMode,
        {{text::SettingStoreChecked, program.CheckThenStore}, {text::SettingStoreAtOnce, program.StoreAtOnce}},
        text::SettingMeasureModeInfo);
    addSwitch(text::SettingQuickMeasure, program.quickMeasureMode, text::SettingQuickMeasureInfo);
    addSwitch(text::SettingReciprocal, program.traverseReciprocate, text::SettingReciprocalInfo);
    addSwitch(text::SettingOfferLastSetup, program.showUseLastSetup, text::SettingOfferLastSetupInfo);
}

void SettingsSheet::addGnss()
{
    auto &program = settings.program;
    addBranch(text::SettingsGnss);
    addSwitch(text::SettingPrecisions, program.separatePrecisions, text::SettingPrecisionsInfo);
    addSwitch(text::SettingTagging, program.gpsPositionTagging, text::SettingTaggingInfo);
    addSwitch(text::SettingAutoStats, program.gpsAutoStats, text::SettingAutoStatsInfo);
    addSwitch(text::SettingAutoStore, program.gpsAutoStore, text::SettingAutoStoreInfo);
    addAboveZero(text::SettingCorrectionAge, program.gpsRealTimeMaxAge, 1, text::SettingCorrectionAgeInfo);
    addSwitch(text::SettingAskForLogging, program.gpsPromptRawLogging, text::SettingAskForLoggingInfo);
    addSwitch(text::SettingSkipLink, program.gpsSkipModemSetting, text::SettingSkipLinkInfo);
    addSwitch(text::SettingOfferBaseSetup, program.showGpsRefSetup, text::SettingOfferBaseSetupInfo);
}

void SettingsSheet::addStaking(const CSurveyUtility &units)
{
    constexpr int slopeDecimals = 3;
    auto &staking = settings.staking;
    addBranch(text::SettingsStaking, SettingsPage::Staking);
    add({text::SettingStakeTolerance, text::SettingStakeToleranceInfo, SettingRow::Number,
        [&] { return units.FormatDistance(units.fromMetres(staking.tolerance)); },
        [&](const QVariant &entered) -> Taken {
            const auto length = units.RecallDistance(entered.toString(), 0, 0, false);
            if (!length || !(*length > 0))
                return Failure{CLoadStr(text::SettingNeedsAboveZero).arg(CLoadStr(text::SettingStakeTolerance))};
            staking.tolerance = units.toMetres(*length);
            return std::nullopt;
        }});
    addStakingReferences();
    addText(text::SettingAddToName, staking.addToId, SettingRow::Text, text::SettingAddToNameInfo);
    addChoice(
        text::SettingTurn, staking.turn3D, {{text::SettingTurn2D, 0}, {text::SettingTurn3D, 1}}, text::SettingTurnInfo);
    addChoice(text::SettingLineMode, staking.lineMode,
        {{text::SettingLineNearest, 0}, {text::SettingLineStations, 1}, {text::SettingLineSquare, 2}},
        text::SettingLineModeInfo);
    addSwitch(text::SettingRobotic, staking.roboticMode, text::SettingRoboticInfo);
    for (const auto &[label, slope] :
        {std::pair(text::SettingCutSlope, &staking.cutSlope), {text::SettingFillSlope, &staking.fillSlope}})
        addAboveZero(label, *slope, slopeDecimals, text::SettingSlopeInfo).take
            = [slope, label](const QVariant &entered) -> Taken {
            const auto run = readSideSlope(entered.toString());
            if (!run)
                return Failure{CLoadStr(text::SettingSlopeRefused).arg(CLoadStr(label))};
            *slope = *run;
            return std::nullopt;
        };
    // The stake-out knows the surfaces, and replaces the functions of this row.
    add({text::SettingStakeSurface, text::SettingStakeSurfaceInfo, SettingRow::Choice, [] { return 0; },
        always([](const QVariant &) {}),
        [] {
            return Entries{{CLoadStr(text::SettingNoSurface), 0}};
        }});
    addStakingSwitches();
}

void SettingsSheet::addStakingReferences()
{
    auto &staking = settings.staking;
    const Listed north{text::SettingNorth, 0}, point{text::SettingTowardsPoint, towardsPoint},
        line{text::SettingAlongLine, alongLine}, referenceLine{text::SettingAlongReferenceLine, alongReferenceLine};
    addChoice(text::SettingReferenceTotalStation, staking.referenceModeTotalStation,
        {north, {text::SettingTowardsInstrument, 1}, {text::SettingFromInstrument, 2}, point, line, referenceLine},
        text::SettingReferenceInfo);
    addChoice(text::SettingReferenceGnss, staking.referenceModeGnss, {north, point, line, referenceLine},
        text::SettingReferenceInfo);
    const auto addPoint = [&](int label, QString &name, int mode) {
        addText(label, name, SettingRow::PointName).isShown = [&staking, mode] {
            return staking.referenceModeTotalStation == mode || staking.referenceModeGnss == mode;
        };
    };
    addPoint(text::SettingReferencePoint, staking.referencePoint, towardsPoint);
    addPoint(text::SettingReferenceLineFrom, staking.referenceLine1, alongReferenceLine);
    addPoint(text::SettingReferenceLineTo, staking.referenceLine2, alongReferenceLine);
}

void SettingsSheet::addStakingSwitches()
{
    auto &staking = settings.staking;
    addSwitch(text::SettingFadeStaked, staking.fadeStakedOut);
    addSwitch(text::SettingShowStakePoint, staking.showPointLayout);
    addSwitch(text::SettingShowStakeResults, staking.showPointResults);
    addSwitch(text::SettingStoreStaked, staking.storeStakePoint, text::SettingStoreStakedInfo);
    addSwitch(text::SettingShowStakedStored, staking.showStakedStoredPoints);
    addSwitch(text::SettingUseStakeList, staking.useStakeList);
    addSwitch(text::SettingNextNearest, staking.findNextNearest);
}

void SettingsSheet::addAlignmentStaking(const CSurveyUtility &units)
{
    auto &program = settings.program;
    addBranch(text::SettingsAlignments, SettingsPage::AlignmentStaking);
    // Until the surveyor chooses a format, it depends on the unit of the project.
    const auto present = [&program, defaultFormat = UnitChoice::of(units, 0).defaultStationFormat()] {
        return program.stationFormat.value_or(defaultFormat);
    };
    const Entries formats{{CLoadStr(text::SettingStationThousands), StationsByThousand},
        {CLoadStr(text::SettingStationHundreds), StationsByHundred},
        {CLoadStr(text::SettingStationPlain), PlainStations}};
    add({text::SettingStationForm, 0, SettingRow::Choice, present, always([&program, present](const QVariant &entered) {
             if (entered.toInt() != present())
                 program.stationFormat = entered.toInt();
         }),
        [formats] { return formats; }});
    addSwitch(text::SettingForceTangential, program.forceTangential, text::SettingForceTangentialInfo);
    addSwitch(text::SettingDynamicHorizontal, program.dynamicHorizontal, text::SettingDynamicHorizontalInfo);
}

void SettingsSheet::addSystem(const QStringList &libraries)
{
    auto &program = settings.program;
    const QStringList languages = QStringList{plainEnglish} + libraries;
    Entries names;
    for (const QString &language : languages)
        names.append({QFileInfo(language).completeBaseName(), int(names.size())});
    addBranch(text::SettingsSystem);
    add({text::Language, text::LanguageInfo, SettingRow::Choice,
        [&program, languages] { return std::max(0, int(languages.indexOf(program.language))); },
        always([&program, languages](const QVariant &entered) { program.language = languages.value(entered.toInt()); }),
        [names] { return names; }});
    // While tips are on, startTips is the number of the next one.
    add({text::TipsAtStart, 0, SettingRow::Switch, [&program] { return program.startTips > 0; },
        always([&program, next = std::max(1, program.startTips)](
                   const QVariant &entered) { program.startTips = entered.toBool() ? next : tipsOff; })});
    addSwitch(text::SettingTraceLog, program.traceLog, text::SettingTraceLogInfo);
    add({text::SettingBluetooth, 0, SettingRow::Switch, [&program] { return !program.bluetoothOff; },
        always([&program](const QVariant &entered) { program.bluetoothOff = !entered.toBool(); })});
}
