#include "totalstation/ui/robot/robottools.h"

#include "foundation/text.h"
#include "job/jobstate.h"
#include "shell/barmodes.h"
#include "shell/keymap.h"
#include "shell/ui/workbench.h"
#include "text_robot.h"
#include "totalstation/totalstationinstrument.h"
#include "totalstation/ui/robot/joystickdlg.h"
#include "totalstation/ui/robot/radiodlg.h"
#include "totalstation/ui/robot/setangledlg.h"
#include "totalstation/ui/robot/settingdlg.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/editex.h"
#include "units/surveyutility.h"

using t2::ModelRecord;

namespace {

using Feature = bool (ModelRecord::*)() const;

void addTasks(TotalStationTools &tools)
{
    const auto add = [&tools](StationTask::Place place, int caption, const char *icon, Feature feature, auto run) {
        tools.addTask({place, [caption] { return CLoadStr(caption); }, icon,
            [&tools, feature] { return (tools.station().model().*feature)(); }, run});
    };
    add(StationTask::SetAngle, text::TurnTitle, "arrow-repeat", &ModelRecord::IsMotorised,
        [&tools] { CT2SetAngleDlg(tools).DoModal(); });
    add(StationTask::Joystick, text::JoystickTitle, "joystick", &ModelRecord::HasJoystick,
        [&tools] { CT2JoystickDlg(tools).DoModal(); });
    add(StationTask::SearchPage, text::SearchPageTitle, "search", &ModelRecord::CanSearch,
        [&tools] { CT2CfgSearchDlg(tools).DoModal(); });
    add(StationTask::SettingsTree, text::TreeTitle, "thermometer-half", &ModelRecord::HasCameraSettings,
        [&tools, units = std::make_shared<CT2SettingDlg::Units>()] { CT2SettingDlg(tools, *units).DoModal(); });
    tools.showRadioPage = [&tools] { CT2CfgRadioDlg(tools).DoModal(); };
}

void bindKeys(TotalStationTools &tools)
{
    const auto bind = [&tools](KeyId key, Feature feature, std::function<void()> run, bool needsSetup = false) {
        tools.bench().keys.bind(key, [&tools, feature, run, needsSetup](int barMode, int) {
            const bool isPossible = (isIdleMode(barMode) || barMode == StakeMode) && tools.isInUse()
                && !tools.instrument().isMeasuring() && (tools.station().model().*feature)()
                && !(needsSetup && tools.instrument().whyNotReady({.needsSetup = true}));
            if (isPossible)
                run();
            return isPossible;
        });
    };
    bind(KeyId::PrismSearch, &ModelRecord::CanSearch, [&tools] { tools.OnSearch(); });
    bind(KeyId::TargetRecognition, &ModelRecord::HasATR, [&tools] { tools.toggleAtr(); });
    bind(KeyId::LaserPointer, &ModelRecord::HasLaserPointer, [&tools] { tools.toggleLaser(); });
    bind(KeyId::GuideLight, &ModelRecord::HasEGL, [&tools] { tools.toggleGuideLight(); });
    bind(KeyId::Joystick, &ModelRecord::HasJoystick, [&tools] { CT2JoystickDlg(tools).DoModal(); });
    bind(
        KeyId::PrismTracking, &ModelRecord::HasContinuousMeasure, [&tools] { tools.OnTrack(); }, true);
}

} // namespace

void installRobotTools(TotalStationTools &tools)
{
    addTasks(tools);
    bindKeys(tools);
    tools.bench().subjects.make<RangefinderLink>(tools);
}

bool RangefinderLink::NoRangefinderLink() const
{
    return !m_tools.isInUse() || !m_tools.station().model().IsRangefinder();
}

QString RangefinderLink::GetRangefinderMenuText() const
{
    return CLoadStr(text::RangefinderWaiting).arg(m_tools.station().state().disto.deviceName);
}

QString RangefinderLink::GetRangefinderDistanceText() const
{
    return m_tools.bench().units.FormatDistance(m_metres, false, unit::Metre);
}

void RangefinderLink::SetRangefinderTarget(CEditEx *field)
{
    disconnect(m_waiting);
    if (!field)
        return;
    m_waiting = connect(
        &m_tools.station(), &T2::distoRead, field, [this, field](const T2DistoReading &reading, bool isDirection) {
            if (isDirection)
                return;
            m_metres = reading.distanceMetres;
            field->ReadingReady();
        });
}
