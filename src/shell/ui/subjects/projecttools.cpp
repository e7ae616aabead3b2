#include "shell/ui/subjects/projecttools.h"

#include "drawing/ndcmodel.h"
#include "foundation/somenames.h"
#include "job/raw/recordedunits.h"
#include "kit/device/devicefolders.h"
#include "mapview/ndcview.h"
#include "project/basischange.h"
#include "project/projectcoding.h"
#include "project/projectcoordsys.h"
#include "project/projectlist.h"
#include "project/projectsession.h"
#include "project/ui/dialogquestions.h"
#include "project/ui/jobpage.h"
#include "project/ui/memorycheck.h"
#include "project/ui/projectmanager.h"
#include "project/ui/projectprogress.h"
#include "project/ui/unitspage.h"
#include "shell/livesettings.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/subjects/coordsystools.h"
#include "shell/ui/subjects/settingstools.h"
#include "shell/ui/workbench.h"
#include "text_app_ui.h"
#include "text_foundation.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"

#include <QDir>

#include <algorithm>

namespace {

/// Returns the projects folder. If it is missing, for instance with its memory card, tells the surveyor and returns the
/// program's own folder. The setting changes only when a project is opened there, since the card may be back at the
/// next start.
QString findProjectsFolder(Workbench &bench)
{
    const QString &folder = bench.settings->program.projectsFolder;
    if (QDir(folder).exists())
        return folder;
    CPrompt(CLoadStr(text::ProgramName))
        .ShowMessage(CLoadStr(text::ProjectsFolderGone).arg(folder, bench.folders.projects));
    QDir().mkpath(bench.folders.projects);
    return bench.folders.projects;
}

/// Writes the job record with which each session begins. Returns false, and tells the surveyor why, if that fails.
bool recordJob(Workbench &bench)
{
    CTDSRaw &raw = bench.project.rawFile();
    RawRecords records = raw.records();
    records.WriteJob(true);
    const auto failure = raw.Append(records);
    if (failure)
        CPrompt(bench.project.place().name).ShowMessage(failure->text);
    return !failure;
}

/// Changes the project's units. Returns false if they could not be recorded; the previous units then remain.
bool takeUnits(Workbench &bench, const UnitChoice &choice)
{
    const auto failure = bench.project.changeBasis({.units = choice});
    if (failure && !failure->text.isEmpty())
        CPrompt(bench.project.place().name).ShowMessage(failure->text);
    bench.map.UpdateSafe();
    return !failure;
}

void keepAsDefault(Workbench &bench, const UnitChoice &choice, bool isNewProject)
{
    // A new project has no coordinate system yet, so its axes point north.
    UnitChoice forNew = choice;
    if (bench.units.AxesPointSouth())
        forNew.directionType = forReversedAxes(forNew.directionType);
    auto &defaults = bench.settings->defaults;
    defaults.lengthUnit = choice.distanceUnit;
    defaults.lengthDecimals = choice.distanceDecimals;
    defaults.angleUnit = choice.angleUnit;
    defaults.angleDecimals = choice.angleDecimals;
    defaults.directionType = forNew.directionType;
    defaults.correction = choice.correction;
    defaults.scaleFactor = choice.scaleFactor;
    forNew.applyTo(bench.units, 1);
    if (!bench.settings.saveOnRequest())
        return;
    if (!isNewProject)
        return PassingNotice::showText(CLoadStr(text::DefaultsSaved));
    CPrompt notice(CLoadStr(text::DefaultsTitle));
    notice.SetHelpPage("save_as_default_settings.htm");
    notice.ShowNotice(CLoadStr(text::DefaultsSaved), CLoadStr(text::DoNotAskUnits));
    if (notice.isChecked()) {
        bench.settings->program.showUnitSettings = false;
        bench.settings.save();
    }
}

UnitChoice defaultUnits(Workbench &bench)
{
    UnitChoice choice = UnitChoice::of(bench.units, 1);
    choice.correction = bench.settings->defaults.correction;
    choice.scaleFactor = bench.settings->defaults.scaleFactor;
    return choice;
}

/// Lets the surveyor choose units. Returns nullopt if he cancels: the project then keeps its units, or a new project is
/// given up.
std::optional<UnitChoice> askForUnits(Workbench &bench, const UnitChoice &present, bool isNewProject)
{
    CPageSettingsMisc page(present, isNewProject, &bench.frame, bench.units.AxesPointSouth());
    page.setScaleExample(bench.coordSys.scaleExample());
    if (page.DoModal() != CXGDialog::Ok)
        return std::nullopt;
    if (page.isDefault())
        keepAsDefault(bench, page.choice(), isNewProject);
    return page.choice();
}

void ShowUnitSettings(Workbench &bench)
{
    if (const auto choice = askForUnits(bench, bench.project.units(), false))
        takeUnits(bench, *choice);
}

/// Records the units of a new project, because without them it could later open with other units or another scale.
/// Returns false if that fails, or if the surveyor leaves the choice of units: the length unit could not be chosen
/// later.
bool beginNewProject(Workbench &bench)
{
    // A project that was created from the raw data file of another one keeps its units, because the points are in them.
    const bool isOfOther = lengthUnitIn(bench.project.rawFile()).has_value();
    const bool asks = bench.settings->program.showUnitSettings && !isOfOther;
    if (!recordJob(bench))
        return false;
    const auto choice = asks ? askForUnits(bench, defaultUnits(bench), true) : bench.project.units();
    return choice && takeUnits(bench, *choice);
}

void ShowJobInfo(Workbench &bench)
{
    const ProjectSettings &settings = bench.project.settings();
    // The page is also shown before the project is open.
    const int lengthUnit = bench.project.isOpen() ? bench.units.GetDistanceUnits()
                                                  : settings.lengthUnit.value_or(bench.settings->defaults.lengthUnit);
    CPageProjJob page(settings.jobTexts, lengthUnit != unit::Metre, &bench.frame);
    if (page.DoModal() == CXGDialog::Ok)
        bench.project.setJobTexts(page.texts());
}

bool ConfirmExit(Workbench &bench)
{
    const QString question = CLoadStr(text::ExitQuestion).arg(CLoadStr(text::ProgramName));
    if (!CPrompt(bench.project.place().name).confirmAction(question, text::EndProgram, text::StayInProgram)
        || !bench.frame.confirmEndWork())
        return false;
    QuitFromStart(bench);
    return true;
}

// Opens another project. This closes the current one first, and if the surveyor then opens none, the program ends: it
// does not run without a project.
MenuFollowUp ChangeProject(Workbench &bench)
{
    const int result = ShowProjectStart(bench);
    if (bench.project.isOpen())
        return result == CDlgStart::CreateNew ? MenuFollowUp::Closes : MenuFollowUp::Stays;
    QuitFromStart(bench);
    return MenuFollowUp::Closes;
}

/// Returns whether the project's files are still in place. Files that were changed or replaced by others cannot be
/// written until the project is opened again.
bool isInPlace(Workbench &bench)
{
    return bench.project.isInPlace() && bench.coding.figures().isInPlace()
        && std::ranges::all_of(
            bench.coding.attributes().tables(), [](const auto &table) { return table->isInPlace(); });
}

} // namespace

int ShowProjectStart(Workbench &bench)
{
    const NDCUpdateLock lock(bench.model.redrawSwitch());
    QString folder = findProjectsFolder(bench);
    for (;;) {
        const QString openFolder = bench.project.isOpen() ? bench.project.place().folder : QString();
        CDlgStart dialog(folder, bench.settings->program.recentProject, openFolder, &bench.frame);
        dialog.setMayReopen(!isInPlace(bench));
        QObject::connect(&dialog, &CDlgStart::administratorAsked, &dialog, [&bench] { ShowAdminDlg(bench); });
        const int result = dialog.DoModal();
        if (result != CDlgStart::CreateNew && result != CDlgStart::OpenExisting)
            return 0;
        if (bench.project.isOpen() && !bench.frame.confirmEndWork())
            return 0;
        folder = bench.settings->program.projectsFolder = dialog.projectsFolder();
        bench.settings->program.recentProject = dialog.projectName();
        bench.settings.save();
        if (result == CDlgStart::CreateNew ? NewProject(bench, dialog.projectPath())
                                           : OpenProject(bench, dialog.projectPath())) {
            emit bench.frame.projectOpened(result == CDlgStart::CreateNew);
            return result;
        }
    }
}

/// Sets the rotation of the map to 180° for a south-oriented coordinate system, otherwise to 0. The map may still have
/// the rotation of the previous project.
static void turnMap(ProjectCoordSys &coordSys)
{
    coordSys.SetMapRotation(coordSys.hasSystem() && coordSys.isSouthOriented() ? 180 : 0);
}

/// Asks for the units and the coordinate system of a new project. Returns false if the surveyor leaves the choice of
/// units, or if they could not be recorded.
static bool setUpNewProject(Workbench &bench)
{
    if (!beginNewProject(bench))
        return false;
    // A raw data file from another project also contains the coordinate system of its points.
    const bool isRecorded = bench.coordSys.hasSystem();
    if (isRecorded)
        bench.coordSys.apply(CGPSPosition::WithNotice);
    turnMap(bench.coordSys);
    if (!isRecorded
        && CPrompt(bench.project.place().name)
               .confirmAction(CLoadStr(text::ChooseSystemQuestion), text::ChooseSystemNow, text::ChooseSystemLater))
        ChooseCoordinateSystem(bench);
    return true;
}

bool NewProject(Workbench &bench, const QString &folder)
{
    if (!bench.project.CreateProject(folder))
        return false;
    const bool isSetUp = setUpNewProject(bench);
    if (!isSetUp)
        bench.project.DiscardNewProject();
    return isSetUp;
}

bool OpenProject(Workbench &bench, const QString &folder)
{
    if (!bench.project.OnOpenDocument(folder))
        return false;
    // A power cut may have ended a new project before its units were recorded.
    if (bench.points.GetCount() == 0 && !lengthUnitIn(bench.project.rawFile())) {
        const bool isSetUp = setUpNewProject(bench);
        if (!isSetUp)
            bench.project.OnCloseDocument();
        return isSetUp;
    }
    if (recordJob(bench))
        takeUnits(bench, bench.project.units());
    // Only a project with GNSS needs a coordinate system. If there is one, it must be applied.
    if (bench.coordSys.hasSystem())
        bench.coordSys.apply(CGPSPosition::WithNotice);
    if (!bench.coordSys.hasMapRotation())
        turnMap(bench.coordSys);
    return true;
}

void QuitFromStart(Workbench &bench)
{
    bench.settings.save();
    bench.model.redrawSwitch().set(false);
    bench.project.OnCloseDocument();
    bench.frame.close();
}

void installProjectTools(Workbench &bench)
{
    bench.menu.bindWithFollowUp(MenuId::Projects, [&bench] { return ChangeProject(bench); });
    bench.menu.bind(MenuId::Units, [&bench] { ShowUnitSettings(bench); });
    bench.menu.bind(MenuId::JobInformation, [&bench] { ShowJobInfo(bench); });
    bench.menu.setExit([&bench] { return ConfirmExit(bench); });
    new ProjectProgress(bench.project, bench.frame);
    bench.subjects.make<MemoryCheck>(bench.project);
    bench.questions.showJobPage = [&bench] { ShowJobInfo(bench); };
}
