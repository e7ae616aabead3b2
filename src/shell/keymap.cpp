#include "shell/keymap.h"

#include "shell/barmodes.h"
#include "text_app.h"

#include <Qt>

#include <algorithm>

namespace {

// The programmable buttons on the case of a tablet. Some devices report the first four with other codes.
constexpr int deviceButtons = 5;
constexpr int firstDeviceButton = 193;
constexpr int firstOtherCode = 203;

/// Returns the number of a button on the case, from 1; 0 for any other key.
int deviceButtonOf(int key)
{
    if (key >= firstDeviceButton && key < firstDeviceButton + deviceButtons)
        return key - firstDeviceButton + 1;
    return key >= firstOtherCode && key < firstOtherCode + deviceButtons - 1 ? key - firstOtherCode + 1 : 0;
}

} // namespace

const std::vector<KeyAction> &KeyMap::actions()
{
    static const std::vector<KeyAction> list{
        {KeyId::Measure, "MeasPnt", text::KeyForMeasPnt},
        {KeyId::QuickSideShot, "Sideshot(Auto)", text::KeyForSideshotAuto},
        {KeyId::SideShot, "Sideshot", text::KeyForSideshot},
        {KeyId::TemporaryShot, "TempObs", text::KeyForTempObs},
        {KeyId::DistanceOffset, "DistOffset", text::KeyForDistOffset},
        {KeyId::AngleOffset, "HorzAngOffset", text::KeyForHorzAngOffset},
        {KeyId::MultipleSets, "MultiSet", text::KeyForMultiSet},
        {KeyId::Resection, "Resection", text::KeyForResection},
        {KeyId::TargetHeight, "TargetHgt", text::KeyForTargetHgt},
        {KeyId::OccupyPoint, "OccupyPnt", text::KeyForOccupyPnt},
        {KeyId::CheckBacksight, "ChkBacksight", text::KeyForChkBacksight},
        {KeyId::CheckPoint, "ChkPnt", text::KeyForChkPnt},
        {KeyId::StakePoint, "StakePnt", text::KeyForStakePnt},
        {KeyId::StakingList, "StakeList", text::KeyForStakeList},
        {KeyId::Inverse, "Inverse", text::KeyForInverse},
        {KeyId::TraverseIntersect, "TravInter", text::KeyForTravInter},
        {KeyId::StationOffset, "StnOffset", text::KeyForStnOffset},
        {KeyId::Calculator, "Calculator", text::KeyForCalculator},
        {KeyId::CodeList, "AutomapLib", text::KeyForAutomapLib},
        {KeyId::FigureList, "FigureList", text::KeyForFigureList},
        {KeyId::KeyInPoints, "StorePnt", text::KeyForStorePnt},
        {KeyId::UndoLastPoint, "DeletePnt", text::KeyForDeletePnt},
        {KeyId::PointList, "CoordDB", text::KeyForCoordDB},
        {KeyId::AddComment, "AddComment", text::KeyForAddComment},
        {KeyId::RawFileView, "RawFileView", text::KeyForRawFileView},
        {KeyId::History, "COGOHistory", text::KeyForCOGOHistory},
        {KeyId::MainMenu, "MenuHome", text::KeyForMenuHome},
        {KeyId::MapLayers, "MapLayers", text::KeyForMapLayers},
        {KeyId::KeyPad, "SIP", text::KeyForSIP},
        {KeyId::EdmMode1, "EDMMode1", text::KeyForEDMMode1},
        {KeyId::EdmMode2, "EDMMode2", text::KeyForEDMMode2},
        {KeyId::EdmMode3, "EDMMode3", text::KeyForEDMMode3},
        {KeyId::EdmMode4, "EDMMode4", text::KeyForEDMMode4},
        {KeyId::EdmMode5, "EDMMode5", text::KeyForEDMMode5},
        {KeyId::EdmMode6, "EDMMode6", text::KeyForEDMMode6},
        {KeyId::EdmMode7, "EDMMode7", text::KeyForEDMMode7},
        {KeyId::EdmMode8, "EDMMode8", text::KeyForEDMMode8},
        {KeyId::PrismSearch, "PrismSrch", text::KeyForPrismSrch},
        {KeyId::PrismTracking, "PrismTrk", text::KeyForPrismTrk},
        {KeyId::TargetRecognition, "PrismATR", text::KeyForPrismATR},
        {KeyId::LaserPointer, "Laser", text::KeyForLaser},
        {KeyId::GuideLight, "EGL", text::KeyForEGL},
        {KeyId::Joystick, "Joystick", text::KeyForJoystick},
        {KeyId::Level, "Level", text::KeyForLevel},
        {KeyId::ChooseEdmMode, "EDM", text::KeyForEDM},
        {KeyId::Accept, "Positive", text::KeyForPositive},
        {KeyId::Cancel, "Negative", text::KeyForNegative},
        {KeyId::MeasureMode, "MeasMode", text::KeyForMeasMode},
    };
    return list;
}

int KeyMap::keyOf(KeyId action) const
{
    const auto &list = actions();
    const auto found
        = std::find_if(list.begin(), list.end(), [=](const KeyAction &entry) { return entry.id == action; });
    const auto index = std::size_t(found - list.begin());
    return index < m_settings.keys.size() ? m_settings.keys[index].keyCode : 0;
}

void KeyMap::bindWhenIdle(KeyId action, std::function<void()> run)
{
    bind(action, [run = std::move(run)](int barMode, int) {
        if (isIdleMode(barMode))
            run();
        return isIdleMode(barMode);
    });
}

bool KeyMap::HandleKey(int key, int barMode) const
{
    if (m_settings.disabled || key == 0)
        return false;
    const auto found = std::find_if(
        actions().begin(), actions().end(), [&](const KeyAction &entry) { return keyOf(entry.id) == key; });
    return found != actions().end() && RunAction(found->id, key, barMode);
}

bool KeyMap::RunAction(KeyId action, int key, int barMode) const
{
    const auto run = m_runs.find(action);
    return run != m_runs.end() && run->second(barMode, key);
}

bool KeyMap::FindShortcut(KeyId action, int key) const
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
    if (const int button = deviceButtonOf(key))
        return CLoadStr(text::KeyNameButton).arg(button);
    const auto found = names.find(key);
    return found != names.end() ? CLoadStr(found->second) : "0x" + QString::number(key, 16).toUpper();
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
    if (qtKey >= Qt::Key_Launch1 && qtKey < Qt::Key_Launch1 + deviceButtons)
        return firstDeviceButton + qtKey - Qt::Key_Launch1;
    const auto found = codes.find(qtKey);
    return found != codes.end() ? found->second : 0;
}

QString KeyMap::captionOf(const KeyAction &action) const
{
    const auto own = m_captions.find(action.id);
    const QString caption = own == m_captions.end() ? QString() : own->second();
    return caption.isEmpty() ? CLoadStr(action.text) : caption;
}
