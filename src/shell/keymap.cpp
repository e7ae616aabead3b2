#include "shell/keymap.h"

#include "text_app.h"

#include <Qt>

#include <algorithm>

const std::vector<KeyAction> &KeyMap::actions()
{
    static const std::vector<KeyAction> list{
        {1, "MeasPnt", text::KeyForMeasPnt},
        {2, "Sideshot(Auto)", text::KeyForSideshotAuto},
        {3, "Sideshot", text::KeyForSideshot},
        {4, "TempObs", text::KeyForTempObs},
        {5, "DistOffset", text::KeyForDistOffset},
        {6, "HorzAngOffset", text::KeyForHorzAngOffset},
        {7, "MultiSet", text::KeyForMultiSet},
        {8, "Resection", text::KeyForResection},
        {9, "TargetHgt", text::KeyForTargetHgt},
        {10, "OccupyPnt", text::KeyForOccupyPnt},
        {11, "ChkBacksight", text::KeyForChkBacksight},
        {12, "ChkPnt", text::KeyForChkPnt},
        {13, "StakePnt", text::KeyForStakePnt},
        {14, "StakeList", text::KeyForStakeList},
        {15, "Inverse", text::KeyForInverse},
        {16, "TravInter", text::KeyForTravInter},
        {17, "StnOffset", text::KeyForStnOffset},
        {18, "Calculator", text::KeyForCalculator},
        {19, "AutomapLib", text::KeyForAutomapLib},
        {20, "FigureList", text::KeyForFigureList},
        {22, "StorePnt", text::KeyForStorePnt},
        {23, "DeletePnt", text::KeyForDeletePnt},
        {24, "CoordDB", text::KeyForCoordDB},
        {25, "AddComment", text::KeyForAddComment},
        {26, "RawFileView", text::KeyForRawFileView},
        {27, "COGOHistory", text::KeyForCOGOHistory},
        {28, "MenuHome", text::KeyForMenuHome},
        {38, "MapLayers", text::KeyForMapLayers},
        {29, "SIP", text::KeyForSIP},
        {30, "EDMMode1", text::KeyForEDMMode1},
        {31, "EDMMode2", text::KeyForEDMMode2},
        {32, "EDMMode3", text::KeyForEDMMode3},
        {33, "EDMMode4", text::KeyForEDMMode4},
        {34, "EDMMode5", text::KeyForEDMMode5},
        {35, "EDMMode6", text::KeyForEDMMode6},
        {36, "EDMMode7", text::KeyForEDMMode7},
        {37, "EDMMode8", text::KeyForEDMMode8},
        {39, "PrismSrch", text::KeyForPrismSrch},
        {44, "PrismTrk", text::KeyForPrismTrk},
        {40, "PrismATR", text::KeyForPrismATR},
        {41, "Laser", text::KeyForLaser},
        {42, "EGL", text::KeyForEGL},
        {43, "Joystick", text::KeyForJoystick},
        {45, "Level", text::KeyForLevel},
        {46, "EDM", text::KeyForEDM},
        {47, "Positive", text::KeyForPositive},
        {48, "Negative", text::KeyForNegative},
        {49, "MeasMode", text::KeyForMeasMode},
    };
    return list;
}

int KeyMap::keyOf(int action) const
{
    const auto &list = actions();
    const auto found
        = std::find_if(list.begin(), list.end(), [=](const KeyAction &entry) { return entry.id == action; });
    const auto index = std::size_t(found - list.begin());
    return index < m_settings.keys.size() ? m_settings.keys[index].keyCode : 0;
}

bool KeyMap::HandleKey(int key, int barMode) const
{
    if (m_settings.disabled || key == 0)
        return false;
    const auto found = std::find_if(
        actions().begin(), actions().end(), [&](const KeyAction &entry) { return keyOf(entry.id) == key; });
    return found != actions().end() && RunAction(found->id, key, barMode);
}

bool KeyMap::RunAction(int action, int key, int barMode) const
{
    const auto run = m_runs.find(action);
    return run != m_runs.end() && run->second(barMode, key);
}

bool KeyMap::FindShortcut(int action, int key) const
{
    return !m_settings.disabled && key != 0 && keyOf(action) == key;
}

QString KeyMap::KeyName(int key)
{
    static const std::map<int, int> names{
        {0, text::KeyNameNoKey},
        {13, text::KeyNameEnter},
        {27, text::KeyNameEscape},
        {9, text::KeyNameTab},
        {8, text::KeyNameBackspace},
        {16, text::KeyNameShift},
        {17, text::KeyNameCtrl},
        {18, text::KeyNameAlt},
        {32, text::KeyNameSpace},
        {35, text::KeyNameEnd},
        {36, text::KeyNameHome},
        {45, text::KeyNameInsert},
        {46, text::KeyNameDelete},
        {33, text::KeyNamePageUp},
        {34, text::KeyNamePageDown},
        {37, text::KeyNameLeft},
        {38, text::KeyNameUp},
        {39, text::KeyNameRight},
        {40, text::KeyNameDown},
    };
    if ((key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z'))
        return QString(QChar(key));
    if (key >= 112 && key <= 123)
        return QStringLiteral("F%1").arg(key - 111);
    const auto found = names.find(key);
    return found != names.end() ? CLoadStr(found->second) : QStringLiteral("0x%1").arg(key, 0, 16);
}

int KeyMap::codeOf(int qtKey)
{
    static const std::map<int, int> codes{{Qt::Key_Return, 13}, {Qt::Key_Enter, 13}, {Qt::Key_Escape, 27},
        {Qt::Key_Tab, 9}, {Qt::Key_Backspace, 8}, {Qt::Key_Shift, 16}, {Qt::Key_Control, 17}, {Qt::Key_Alt, 18},
        {Qt::Key_Space, 32}, {Qt::Key_PageUp, 33}, {Qt::Key_PageDown, 34}, {Qt::Key_End, 35}, {Qt::Key_Home, 36},
        {Qt::Key_Left, 37}, {Qt::Key_Up, 38}, {Qt::Key_Right, 39}, {Qt::Key_Down, 40}, {Qt::Key_Insert, 45},
        {Qt::Key_Delete, 46}};
    if ((qtKey >= Qt::Key_0 && qtKey <= Qt::Key_9) || (qtKey >= Qt::Key_A && qtKey <= Qt::Key_Z))
        return qtKey;
    if (qtKey >= Qt::Key_F1 && qtKey <= Qt::Key_F12)
        return 112 + qtKey - Qt::Key_F1;
    const auto found = codes.find(qtKey);
    return found != codes.end() ? found->second : 0;
}
