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

/// What follows an entry's action.
enum class MenuFollowUp {
    Stays, // the main page is shown again
    StaysOnPage, // for the next of the same kind
    Closes,
    ClosesForTool, // and comes back when the tool has ended
    ClosesForToolOfPage // and comes back with the page that the tool was chosen on
};

struct MenuEntry {
    MenuId id;
    MenuId page; // on which it stands
    int caption;
    const char *icon;
    MenuFollowUp then;
    const char *helpPage = nullptr; // of an entry that leads to a page
};

/// In the menu's order.
std::span<const MenuEntry> menuTable();
