// The total station's commands: in its two menus, on the measuring bar, and by keys.
#include "totalstation/ui/totalstationtools.h"

#include "instrument/ui/instrumenttools.h"
#include "mapview/ndcview.h"
#include "shell/barmodes.h"
#include "shell/keymap.h"
#include "shell/livesettings.h"
#include "shell/ui/subjects/pointtools.h"
#include "shell/ui/viewcontrolbar.h"
#include "shell/ui/workbench.h"
#include "text_answers.h"
#include "text_app.h"
#include "text_totalstation.h"
#include "text_totalstation_ui.h"
#include "text_uikit.h"
#include "totalstation/totalstationinstrument.h"
#include "totalstation/ui/level/t2leveldlg.h"
#include "totalstation/ui/pages/limitpages.h"
#include "totalstation/ui/pages/t2cfgmakedlg.h"
#include "totalstation/ui/targets/targetmanager.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/menupage.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/textpage.h"

#include <QApplication>

namespace {

constexpr int firstEntry = 60000; // menu results from here on are entries; smaller ones come from the page itself

std::function<QString()> says(int text)
{
    return [text] { return CLoadStr(text); };
}

/// Returns a caption that offers to switch off what is on, and to switch on what is off.
std::function<QString()> offers(const bool &isOn, int switchOff, int switchOn)
{
    return [&isOn, switchOff, switchOn] { return CLoadStr(isOn ? switchOff : switchOn); };
}

} // namespace

// ---- The menus

void TotalStationTools::addTask(StationTask task) { m_tasks.insert_or_assign(task.place, std::move(task)); }

void TotalStationTools::addOwnTasks()
{
    using enum StationTask::Place;
    const auto has = [this](bool (t2::ModelRecord::*feature)() const) {
        return [this, feature] { return (m_station.model().*feature)(); };
    };
    const t2::DriverState &state = m_station.state();
    addTask({MakePage, says(text::MakePageTitle), "plug", {}, [this] { CT2CfgMakeDlg(*this).DoModal(); }});
    addTask({EdmPage, says(text::EdmPageTitle), "rulers", {},
        [this] { CT2CfgEDMDlg(m_station, m_bench.units).DoModal(); }});
    addTask({TolerancePage, says(text::TolerancePageTitle), "sliders", {},
        [this] { CT2CfgToleranceDlg(m_station, m_bench.units).DoModal(); }});
    addTask({Targets, says(text::StationTargets), "prism", {}, [this] { ShowTargetManager(false); }});
    addTask({GuideLight, offers(state.isGuideLightOn, text::StationGuideLightOff, text::StationGuideLightOn),
        "lightbulb", has(&t2::ModelRecord::HasEGL), [this] { toggleGuideLight(); }});
    addTask({LaserPointer, offers(state.isLaserOn, text::StationLaserOff, text::StationLaserOn), "brightness-high",
        has(&t2::ModelRecord::HasLaserPointer), [this] { toggleLaser(); }});
    addTask({TargetRecognition, offers(state.isAtrOn, text::StationAtrOff, text::StationAtrOn), "bullseye",
        has(&t2::ModelRecord::HasATR), [this] { toggleAtr(); }});
    addTask({Follow,
        [this] { return CLoadStr(m_bench.map.IsFollowing() ? text::StationFollowOff : text::StationFollowOn); },
        "pin-map", has(&t2::ModelRecord::HasContinuousMeasure), [this] { toggleFollowing(); }});
    addTask(
        {Level, says(text::StationLevel), "record-circle", has(&t2::ModelRecord::HasLevel), [this] { ShowLevel(); }});
    addTask({Information, says(text::StationInformation), "info-circle", has(&t2::ModelRecord::HasInstrumentInfo),
        [this] { showInformation(); }});
    addTask({PointCheck, says(text::KeyForChkPnt), "check2-circle", [this] { return offersPointCheck(m_bench); },
        [this] { beginPointCheck(m_bench); }});
    addTask({StationTask::Disconnect, says(text::StationDisconnect), "x-circle", {}, [this] { this->Disconnect(); }});
}

const StationTask *TotalStationTools::chooseTask(
    int title, const QString &helpPage, std::span<const StationTask::Place> places)
{
    CMenuPage menu(CLoadStr(title), m_station.GetProfile().Name);
    menu.SetHelpPage(helpPage);
    menu.SetHeaderStyle(CXGDialog::BackOnly);
    for (const StationTask::Place place : places) {
        const auto found = m_tasks.find(place);
        if (found != m_tasks.end() && (!found->second.isOffered || found->second.isOffered()))
            menu.addEntry(found->second.caption(), found->second.icon, firstEntry + place);
    }
    const int result = menu.DoModal();
    return result >= firstEntry ? &m_tasks.at(StationTask::Place(result - firstEntry)) : nullptr;
}

void TotalStationTools::ShowConfigurationMenu()
{
    using enum StationTask::Place;
    constexpr StationTask::Place places[] = {MakePage, Targets, EdmPage, TolerancePage, SearchPage};
    const bool wasConnected = m_station.IsConnected();
    while (const StationTask *task
        = chooseTask(text::StationConfiguration, QStringLiteral("Total_Station_Configuration.htm"), places)) {
        task->run();
        if (!wasConnected && m_station.IsConnected())
            break;
    }
    m_bench.settings.save();
}

void TotalStationTools::ShowInstrumentMenu()
{
    using enum StationTask::Place;
    constexpr StationTask::Place places[] = {GuideLight, LaserPointer, TargetRecognition, Follow, Level, SetAngle,
        Joystick, Information, EdmPage, TolerancePage, SearchPage, SettingsTree, PointCheck, StationTask::Disconnect};
    if (const StationTask *task = chooseTask(text::StationTasks, QStringLiteral("Instrument_Settings.htm"), places)) {
        task->run();
        m_bench.settings.save();
    }
}

void TotalStationTools::showInformation()
{
    const QString title = CLoadStr(text::StationInformation);
    if (!run(CLoadStr(text::T2ReadingInfo), [this](T2::Done done) { return m_station.GetInstrumentInfo(done); }))
        return;
    CTextDlg dialog;
    dialog.SetHeaderStyle(CXGDialog::OkOnly);
    dialog.SetOkButton(CLoadStr(text::Done));
    dialog.DoModal(title, m_station.infoText(), true);
}

// ---- Switches

void TotalStationTools::toggleAtr()
{
    run(CLoadStr(text::StationWorking),
        [this](T2::Done done) { return m_station.SetATR(!m_station.state().isAtrOn, done); });
}

void TotalStationTools::toggleLaser()
{
    run(CLoadStr(text::StationWorking),
        [this](T2::Done done) { return m_station.SetLaserPointer(!m_station.state().isLaserOn, done); });
}

void TotalStationTools::toggleGuideLight()
{
    run(CLoadStr(text::StationWorking),
        [this](T2::Done done) { return m_station.SetGuideLight(!m_station.state().isGuideLightOn, done); });
}

void TotalStationTools::toggleFollowing()
{
    m_bench.map.SetFollowing(!m_bench.map.IsFollowing());
    m_bench.viewBar.button(CViewControlDlg::Follow)->setChecked(m_bench.map.IsFollowing());
}

bool TotalStationTools::isTrackOn() const
{
    return m_station.model().HasContinuousMeasure() ? m_station.state().isTracking : m_bench.map.IsFollowing();
}

void TotalStationTools::OnTrack()
{
    if (!m_station.model().HasContinuousMeasure())
        return toggleFollowing();
    m_shownTypedShot.reset();
    run(CLoadStr(text::StationWorking),
        [this](T2::Done done) { return m_station.SetContinuousMeasure(!isTrackOn(), done); });
}

// ---- The search

void TotalStationTools::OnSearch()
{
    if (m_station.state().isSearching)
        return;
    if (m_secondPress.isActive()) {
        m_secondPress.stop();
        if (CPrompt(CLoadStr(text::T2Caption))
                .confirmAction(CLoadStr(text::StationSearchAnother), text::AnswerSearch, text::AnswerCancel))
            search(t2::SearchKind::WithoutLock);
    } else if (m_station.state().lock != t2::Lock::Locked) {
        search(m_nextSearch);
    } else if (t2::IsPowerSearchMode(m_station.GetProfile().Search.Mode)) {
        m_secondPress.start(QApplication::doubleClickInterval());
    } else {
        releaseLock();
    }
}

void TotalStationTools::search(t2::SearchKind kind)
{
    m_nextSearch = t2::SearchKind::Search;
    const QString title = CLoadStr(text::StationSearching);
    if (m_station.model().IsReflectorlessEDMMode(m_station.GetEDMModeIndex()))
        return CPrompt(CLoadStr(text::T2Caption)).ShowMessage(CLoadStr(text::StationSearchNeedsPrism));
    if (!run(title, [this](T2::Done done) { return m_station.SendEDMMode(done); }))
        return;
    const T2Result result = wait(title, [&](T2::Done done) { return m_station.SearchPrism(kind, done); });
    if (!result.isGood())
        showFailure(result);
}

/// Tells the surveyor about a failure. If the search settings are the cause, offers to change them.
void TotalStationTools::showFailure(const T2Result &result)
{
    const QString title = CLoadStr(text::T2Caption);
    if (result.question() == t2::Question::ChangeSearchSettings && m_tasks.contains(StationTask::SearchPage)) {
        if (CPrompt(title).confirmAction(result.message, text::AnswerChange, text::AnswerNotNow))
            m_tasks.at(StationTask::SearchPage).run();
    } else if (!result.message.isEmpty()) {
        CPrompt(title).ShowMessage(result.message);
    }
}

void TotalStationTools::releaseLock()
{
    if (run(CLoadStr(text::T2Unlocking), [this](T2::Done done) { return m_station.SetLockMode(false, done); }))
        m_nextSearch = t2::SearchKind::LockFirst;
}

// ---- Targets and EDM mode

void TotalStationTools::OnTarget() { ShowTargetManager(m_station.GetSight() == T2::Backsight); }

void TotalStationTools::ShowTargetManager(bool isForBacksight)
{
    const double height = instrument().targetHeight(Want::Foresight);
    if (CTargetManager(*this, isForBacksight).DoModal() != CXGDialog::Ok)
        return;
    if (instrument().targetHeight(Want::Foresight) != height)
        emit instrument().targetHeightChanged();
    if (!m_station.IsConnected())
        return;
    const QString title = CLoadStr(text::T2SettingEDMMode);
    if (run(title, [this](T2::Done done) { return m_station.SendEDMMode(done); }) && m_station.state().isTracking)
        run(title, [this](T2::Done done) { return m_station.SendPrismDefinition(done); });
}

void TotalStationTools::ShowLevel() { CT2LevelDlg(*this).DoModal(); }

// Stores the mode in the target, because each measurement takes it from there.
bool TotalStationTools::SetEDMMode(int mode)
{
    CTarget *target = m_station.GetCurrentTarget(m_station.GetSight());
    if (!target || !m_station.model().edmMode(mode)
        || m_station.model().IsReflectorlessEDMMode(mode) == target->IsPrism())
        return false;
    target->SetEDMMode(mode);
    m_station.ApplyTargetEDMMode();
    saveTargets(m_station.targets());
    return true;
}

void TotalStationTools::ChooseEDMMode()
{
    const CTarget *target = m_station.GetCurrentTarget(m_station.GetSight());
    const bool isPrism = !target || target->IsPrism();
    CMenuPage menu(CLoadStr(text::StationEdmMode), target ? target->GetName() : QString());
    menu.SetHelpPage(QStringLiteral("distance_mode.htm"));
    menu.SetHeaderStyle(CXGDialog::BackOnly);
    for (const int mode : m_station.model().listEDMModes(isPrism, !isPrism))
        menu.addEntry(m_station.model().GetEDMModeName(mode),
            mode == m_station.GetEDMModeIndex() ? "check-circle-fill" : "circle", firstEntry + mode);
    if (const int result = menu.DoModal(); result >= firstEntry)
        SetEDMMode(result - firstEntry);
}

// ---- Keys

void TotalStationTools::bindKeys()
{
    const auto bind = [this](KeyId key, std::function<bool()> action) {
        m_bench.keys.bind(key, [this, action](int barMode, int) {
            return (isIdleMode(barMode) || barMode == StakeMode) && isInUse() && !instrument().isMeasuring()
                && action();
        });
    };
    bind(KeyId::TargetHeight, [this] { return OnTarget(), true; });
    bind(KeyId::Level, [this] { return m_station.model().HasLevel() && (ShowLevel(), true); });
    for (int mode = 0; mode <= int(KeyId::EdmMode8) - int(KeyId::EdmMode1); ++mode) {
        const auto key = KeyId(int(KeyId::EdmMode1) + mode);
        bind(key, [this, mode] { return SetEDMMode(mode); });
        m_bench.keys.setCaption(key, [this, mode] {
            const QString name = m_station.model().GetEDMModeName(mode);
            return name.isEmpty() ? name : CLoadStr(text::StationKeyForEdmMode).arg(name);
        });
    }
    m_bench.keys.bind(KeyId::ChooseEdmMode, [this](int, int) { return isInUse() && (ChooseEDMMode(), true); });
}
