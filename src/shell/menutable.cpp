#include "shell/menutable.h"

#include "text_app_ui.h"
#include "text_map3d.h"
#include "text_shell.h"

std::span<const MenuEntry> menuTable()
{
    using enum MenuId;
    static constexpr MenuEntry table[] = {
        {Projects, MainPage, text::MenuProjects, "folder2-open", MenuFollowUp::Stays},
        {SettingsPage, MainPage, text::MenuSettings, "gear", MenuFollowUp::Stays, "settings_menu.htm"},
        {MeasuringModes, MainPage, text::MenuMeasuringModes, "bullseye", MenuFollowUp::Closes},
        {SurveyPage, MainPage, text::MenuSurvey, "geo-alt", MenuFollowUp::Stays, "survey_traverse_menu.htm"},
        {CalculationsPage, MainPage, text::MenuCalculations, "calculator", MenuFollowUp::Stays,
            "calculations_menu.htm"},
        {StakingPage, MainPage, text::MenuStaking, "stake", MenuFollowUp::Stays, "staking_menu.htm"},
        {Roads, MainPage, text::MenuRoads, "signpost-split", MenuFollowUp::ClosesForTool},
        {DataPage, MainPage, text::MenuData, "table", MenuFollowUp::Stays, "data_management_menu.htm"},
        {ExchangePage, MainPage, text::MenuExchange, "arrow-left-right", MenuFollowUp::Stays, "Import_Export_Menu.htm"},
        {About, MainPage, text::MenuAbout, "info-circle", MenuFollowUp::Stays},

        {ProgramSettings, SettingsPage, text::MenuProgramSettings, "sliders", MenuFollowUp::Stays},
        {Units, SettingsPage, text::MenuUnits, "rulers", MenuFollowUp::Stays},
        {Instrument, SettingsPage, text::MenuInstrument, "rover", MenuFollowUp::Stays},
        {CoordinateSystem, SettingsPage, text::MenuCoordinateSystem, "globe", MenuFollowUp::Stays},
        {Keys, SettingsPage, text::MenuKeys, "keyboard", MenuFollowUp::Stays},
        {JobInformation, SettingsPage, text::MenuJob, "info-circle", MenuFollowUp::Stays},

        {KeyInPoints, SurveyPage, text::MenuStorePoints, "plus-circle", MenuFollowUp::Stays},
        {Draw, SurveyPage, text::MenuDraw, "vector-pen", MenuFollowUp::ClosesForTool},
        {UndoLastPoint, SurveyPage, text::MenuUndoPoint, "arrow-counterclockwise", MenuFollowUp::Stays},
        {RawFile, SurveyPage, text::MenuRawFile, "journal-text", MenuFollowUp::ClosesForTool},
        {History, SurveyPage, text::MenuHistory, "clock-history", MenuFollowUp::Stays},
        {Traverse, SurveyPage, text::MenuTraverse, "diagram-2", MenuFollowUp::ClosesForTool},
        {LocalTransformation, SurveyPage, text::MenuLocalTransformation, "pin-map", MenuFollowUp::ClosesForTool},
        {Pattern, SurveyPage, text::MenuPattern, "grid-3x3-gap", MenuFollowUp::ClosesForTool},
        {AddComment, SurveyPage, text::MenuAddComment, "chat-left-text", MenuFollowUp::ClosesForTool},

        {Inverse, CalculationsPage, text::MenuInverse, "arrows-angle-expand", MenuFollowUp::ClosesForTool},
        {TraverseIntersect, CalculationsPage, text::MenuTraverseIntersect, "intersect", MenuFollowUp::ClosesForTool},
        {OffsetByMeasure, CalculationsPage, text::MenuOffsetByMeasure, "node-plus", MenuFollowUp::ClosesForTool},
        {Offset, CalculationsPage, text::MenuOffset, "distribute-vertical", MenuFollowUp::ClosesForTool},
        {RotateTranslateScale, CalculationsPage, text::MenuRotateTranslateScale, "arrow-clockwise",
            MenuFollowUp::ClosesForTool},
        {CurveCalculator, CalculationsPage, text::MenuCurveCalculator, "curve", MenuFollowUp::ClosesForTool},
        {Area, CalculationsPage, text::MenuArea, "pentagon", MenuFollowUp::ClosesForTool},
        {Triangle, CalculationsPage, text::MenuTriangle, "triangle", MenuFollowUp::ClosesForTool},
        {GeodeticCalculator, CalculationsPage, text::MenuGeoCalculator, "globe2", MenuFollowUp::Stays},
        {Calculator, CalculationsPage, text::MenuCalculator, "calculator", MenuFollowUp::Stays},
        {Average, CalculationsPage, text::MenuAverage, "align-center", MenuFollowUp::ClosesForTool},
        {Volume, CalculationsPage, text::MenuVolume, "box", MenuFollowUp::Closes},

        {StakePoints, StakingPage, text::MenuStakePoints, "stake", MenuFollowUp::ClosesForTool},
        {StakeLine, StakingPage, text::MenuStakeLine, "slash-lg", MenuFollowUp::ClosesForTool},
        {StakeSurface, StakingPage, text::MenuStakeSurface, "triangle", MenuFollowUp::Closes},
        {StakingList, StakingPage, text::MenuStakingList, "list-check", MenuFollowUp::ClosesForTool},
        {StakeRoad, StakingPage, text::MenuStakeRoad, "signpost-split", MenuFollowUp::Closes},
        {CutSheet, StakingPage, text::MenuCutSheet, "clipboard-data", MenuFollowUp::Stays},
        {StakeElevation, StakingPage, text::MenuStakeElevation, "arrow-bar-up", MenuFollowUp::Closes},

        {PointList, DataPage, text::MenuDatabase, "list-ul", MenuFollowUp::ClosesForTool},
        {BackgroundLayers, DataPage, text::MenuBackgroundLayers, "layers", MenuFollowUp::ClosesForTool},
        {Surfaces, DataPage, text::MenuSurfaces, "triangle", MenuFollowUp::Closes},
        {Parcels, DataPage, text::MenuParcels, "bounding-box", MenuFollowUp::Closes},

        // Ordered for two columns: ImportPoints begins the first, ExportPoints the second.
        {ImportPoints, ExchangePage, text::MenuImportPoints, "box-arrow-in-down", MenuFollowUp::StaysOnPage},
        {ImportDxf, ExchangePage, text::MenuImportDxf, "box-arrow-in-down", MenuFollowUp::ClosesForTool},
        {ImportLandXml, ExchangePage, text::MenuImportLandXml, "box-arrow-in-down", MenuFollowUp::ClosesForTool},
        {ImportShapefile, ExchangePage, text::MenuImportShapefile, "box-arrow-in-down", MenuFollowUp::StaysOnPage},
        {ImportCoordinateSystems, ExchangePage, text::MenuImportSystems, "box-arrow-in-down",
            MenuFollowUp::StaysOnPage},
        {ExportCoordinateSystems, ExchangePage, text::MenuExportSystems, "box-arrow-up", MenuFollowUp::StaysOnPage},
        {ImportTemplate, ExchangePage, text::MenuImportTemplate, "box-arrow-in-down",
            MenuFollowUp::ClosesForToolOfPage},
        {ExportTemplate, ExchangePage, text::MenuExportTemplate, "box-arrow-up", MenuFollowUp::ClosesForToolOfPage},
        {ExportDrawing, ExchangePage, text::MenuExportDrawing, "printer", MenuFollowUp::StaysOnPage},
        {ExportPoints, ExchangePage, text::MenuExportPoints, "box-arrow-up", MenuFollowUp::StaysOnPage},
        {ExportDxf, ExchangePage, text::MenuExportDxf, "box-arrow-up", MenuFollowUp::StaysOnPage},
        {ExportLandXml, ExchangePage, text::MenuExportLandXml, "box-arrow-up", MenuFollowUp::StaysOnPage},
        {ExportShapefile, ExchangePage, text::MenuExportShapefile, "box-arrow-up", MenuFollowUp::StaysOnPage},
        {ExportFieldBook, ExchangePage, text::MenuExportFieldBook, "box-arrow-up", MenuFollowUp::StaysOnPage},
        {ExportSdr, ExchangePage, text::MenuExportSdr, "box-arrow-up", MenuFollowUp::StaysOnPage},
        {ExportRawFile, ExchangePage, text::MenuExportRawFile, "box-arrow-up", MenuFollowUp::StaysOnPage},
        {ExportCutSheet, ExchangePage, text::MenuCutSheet, "clipboard-data", MenuFollowUp::StaysOnPage},
        {ExportHistory, ExchangePage, text::MenuExportHistory, "box-arrow-up", MenuFollowUp::StaysOnPage},
    };
    return table;
}
