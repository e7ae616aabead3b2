#include "shell/menutable.h"

#include "text_app_ui.h"
#include "text_map3d.h"
#include "text_shell.h"

std::span<const MenuEntry> menuTable()
{
    using enum MenuId;
    static constexpr MenuEntry table[] = {
        {Projects, MainPage, text::MenuProjects, "folder2-open", MenuThen::Stays},
        {SettingsPage, MainPage, text::MenuSettings, "gear", MenuThen::Stays, "settings_menu.htm"},
        {MeasuringModes, MainPage, text::MenuMeasuringModes, "bullseye", MenuThen::Closes},
        {SurveyPage, MainPage, text::MenuSurvey, "geo-alt", MenuThen::Stays, "survey_traverse_menu.htm"},
        {CalculationsPage, MainPage, text::MenuCalculations, "calculator", MenuThen::Stays, "calculations_menu.htm"},
        {StakingPage, MainPage, text::MenuStaking, "stake", MenuThen::Stays, "staking_menu.htm"},
        {Roads, MainPage, text::MenuRoads, "signpost-split", MenuThen::ClosesForTool},
        {DataPage, MainPage, text::MenuData, "table", MenuThen::Stays, "data_management_menu.htm"},
        {ExchangePage, MainPage, text::MenuExchange, "arrow-left-right", MenuThen::Stays, "Import_Export_Menu.htm"},
        {About, MainPage, text::MenuAbout, "info-circle", MenuThen::Stays},

        {ProgramSettings, SettingsPage, text::MenuProgramSettings, "sliders", MenuThen::Stays},
        {Units, SettingsPage, text::MenuUnits, "rulers", MenuThen::Stays},
        {Instrument, SettingsPage, text::MenuInstrument, "rover", MenuThen::Stays},
        {CoordinateSystem, SettingsPage, text::MenuCoordinateSystem, "globe", MenuThen::Stays},
        {Keys, SettingsPage, text::MenuKeys, "keyboard", MenuThen::Stays},
        {JobInformation, SettingsPage, text::MenuJob, "info-circle", MenuThen::Stays},

        {KeyInPoints, SurveyPage, text::MenuStorePoints, "plus-circle", MenuThen::Stays},
        {Draw, SurveyPage, text::MenuDraw, "vector-pen", MenuThen::ClosesForTool},
        {UndoLastPoint, SurveyPage, text::MenuUndoPoint, "arrow-counterclockwise", MenuThen::Stays},
        {RawFile, SurveyPage, text::MenuRawFile, "journal-text", MenuThen::ClosesForTool},
        {History, SurveyPage, text::MenuHistory, "clock-history", MenuThen::Stays},
        {Traverse, SurveyPage, text::MenuTraverse, "diagram-2", MenuThen::ClosesForTool},
        {LocalTransformation, SurveyPage, text::MenuLocalTransformation, "pin-map", MenuThen::ClosesForTool},
        {Pattern, SurveyPage, text::MenuPattern, "grid-3x3-gap", MenuThen::ClosesForTool},
        {AddComment, SurveyPage, text::MenuAddComment, "chat-left-text", MenuThen::ClosesForTool},

        {Inverse, CalculationsPage, text::MenuInverse, "arrows-angle-expand", MenuThen::ClosesForTool},
        {TraverseIntersect, CalculationsPage, text::MenuTraverseIntersect, "intersect", MenuThen::ClosesForTool},
        {OffsetByMeasure, CalculationsPage, text::MenuOffsetByMeasure, "node-plus", MenuThen::ClosesForTool},
        {Offset, CalculationsPage, text::MenuOffset, "distribute-vertical", MenuThen::ClosesForTool},
        {RotateTranslateScale, CalculationsPage, text::MenuRotateTranslateScale, "arrow-clockwise",
            MenuThen::ClosesForTool},
        {CurveCalculator, CalculationsPage, text::MenuCurveCalculator, "curve", MenuThen::ClosesForTool},
        {Area, CalculationsPage, text::MenuArea, "pentagon", MenuThen::ClosesForTool},
        {Triangle, CalculationsPage, text::MenuTriangle, "triangle", MenuThen::ClosesForTool},
        {GeodeticCalculator, CalculationsPage, text::MenuGeoCalculator, "globe2", MenuThen::Stays},
        {Calculator, CalculationsPage, text::MenuCalculator, "calculator", MenuThen::Stays},
        {Average, CalculationsPage, text::MenuAverage, "align-center", MenuThen::ClosesForTool},
        {Volume, CalculationsPage, text::MenuVolume, "box", MenuThen::Closes},

        {StakePoints, StakingPage, text::MenuStakePoints, "stake", MenuThen::ClosesForTool},
        {StakeLine, StakingPage, text::MenuStakeLine, "slash-lg", MenuThen::ClosesForTool},
        {StakeSurface, StakingPage, text::MenuStakeSurface, "triangle", MenuThen::Closes},
        {StakingList, StakingPage, text::MenuStakingList, "list-check", MenuThen::ClosesForTool},
        {StakeRoad, StakingPage, text::MenuStakeRoad, "signpost-split", MenuThen::Closes},
        {CutSheet, StakingPage, text::MenuCutSheet, "clipboard-data", MenuThen::Stays},
        {StakeElevation, StakingPage, text::MenuStakeElevation, "arrow-bar-up", MenuThen::Closes},

        {PointList, DataPage, text::MenuDatabase, "list-ul", MenuThen::ClosesForTool},
        {BackgroundLayers, DataPage, text::MenuBackgroundLayers, "layers", MenuThen::ClosesForTool},
        {Surfaces, DataPage, text::MenuSurfaces, "triangle", MenuThen::Closes},
        {Parcels, DataPage, text::MenuParcels, "bounding-box", MenuThen::Closes},

        // In two columns, the points to read begin the first and those to write the second.
        {ImportPoints, ExchangePage, text::MenuImportPoints, "box-arrow-in-down", MenuThen::StaysOnPage},
        {ImportDxf, ExchangePage, text::MenuImportDxf, "box-arrow-in-down", MenuThen::ClosesForTool},
        {ImportLandXml, ExchangePage, text::MenuImportLandXml, "box-arrow-in-down", MenuThen::ClosesForTool},
        {ImportShapefile, ExchangePage, text::MenuImportShapefile, "box-arrow-in-down", MenuThen::StaysOnPage},
        {ImportCoordinateSystems, ExchangePage, text::MenuImportSystems, "box-arrow-in-down", MenuThen::StaysOnPage},
        {ExportCoordinateSystems, ExchangePage, text::MenuExportSystems, "box-arrow-up", MenuThen::StaysOnPage},
        {ImportTemplate, ExchangePage, text::MenuImportTemplate, "box-arrow-in-down", MenuThen::ClosesForToolOfPage},
        {ExportTemplate, ExchangePage, text::MenuExportTemplate, "box-arrow-up", MenuThen::ClosesForToolOfPage},
        {ExportDrawing, ExchangePage, text::MenuExportDrawing, "printer", MenuThen::StaysOnPage},
        {ExportPoints, ExchangePage, text::MenuExportPoints, "box-arrow-up", MenuThen::StaysOnPage},
        {ExportDxf, ExchangePage, text::MenuExportDxf, "box-arrow-up", MenuThen::StaysOnPage},
        {ExportLandXml, ExchangePage, text::MenuExportLandXml, "box-arrow-up", MenuThen::StaysOnPage},
        {ExportShapefile, ExchangePage, text::MenuExportShapefile, "box-arrow-up", MenuThen::StaysOnPage},
        {ExportFieldBook, ExchangePage, text::MenuExportFieldBook, "box-arrow-up", MenuThen::StaysOnPage},
        {ExportSdr, ExchangePage, text::MenuExportSdr, "box-arrow-up", MenuThen::StaysOnPage},
        {ExportRawFile, ExchangePage, text::MenuExportRawFile, "box-arrow-up", MenuThen::StaysOnPage},
        {ExportCutSheet, ExchangePage, text::MenuCutSheet, "clipboard-data", MenuThen::StaysOnPage},
        {ExportHistory, ExchangePage, text::MenuExportHistory, "box-arrow-up", MenuThen::StaysOnPage},
    };
    return table;
}
