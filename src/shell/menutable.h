#pragma once

#include <span>

/// The entries of the main menu and of its pages.
enum class MenuId {
    MainPage,
    Projects,
    SettingsPage,
    MeasuringModes,
    SurveyPage,
    CalculationsPage,
    StakingPage,
    Roads,
    DataPage,
    ExchangePage,
    About,

    ProgramSettings,
    Units,
    Instrument,
    CoordinateSystem,
    Keys,
    JobInformation,

    KeyInPoints,
    Draw,
    UndoLastPoint,
    RawFile,
    History,
    Traverse,
    LocalTransformation,
    Pattern,
    AddComment,

    Inverse,
    TraverseIntersect,
    OffsetByMeasure,
    Offset,
    RotateTranslateScale,
    CurveCalculator,
    Area,
    Triangle,
    GeodeticCalculator,
    Calculator,
    Average,
    Volume,

    StakePoints,
    StakeLine,
    StakeSurface,
    StakingList,
    StakeRoad,
    CutSheet,
    StakeElevation,

    PointList,
    BackgroundLayers,
    Surfaces,
    Parcels,

    ImportPoints,
    ExportPoints,
    ImportDxf,
    ExportDxf,
    ImportLandXml,
    ExportLandXml,
    ImportTemplate,
    ExportTemplate,
    ExportFieldBook,
    ExportSdr,
    ExportRawFile,
    ImportShapefile,
    ExportShapefile,
    ExportDrawing,
    ImportCoordinateSystems,
    ExportCoordinateSystems,
    ExportCutSheet,
    ExportHistory,
};

/// What happens to the menu after the action of an entry.
enum class MenuFollowUp {
    Stays, // the main page is shown again
    StaysOnPage, // the page of the entry is shown again
    Closes,
    ClosesForTool, // comes back with the main page when the tool has ended
    ClosesForToolOfPage // comes back with the page of the entry when the tool has ended
};

struct MenuEntry {
    MenuId id;
    MenuId page; // the page that contains the entry
    int caption;
    const char *icon;
    MenuFollowUp then;
    const char *helpPage = nullptr; // help page, for an entry that opens another page
};

/// Returns all entries in the order of the menu.
std::span<const MenuEntry> menuTable();
