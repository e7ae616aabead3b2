#include "shell/ui/subjects/coordsystools.h"

#include "coordsys/geocscollection.h"
#include "coordsys/ui/csmapcommands.h"
#include "coordsys/ui/datumshiftdlg.h"
#include "coordsys/ui/geocalcdlg.h"
#include "coordsys/ui/geoselectdlg.h"
#include "kit/geodesy/definitiontext.h"
#include "kit/geodesy/dictionary.h"
#include "mapview/ndcview.h"
#include "project/projectcoordsys.h"
#include "project/projectsession.h"
#include "shell/livesettings.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/workbench.h"
#include "text_answers.h"
#include "text_app.h"
#include "text_app_ui.h"
#include "uikit/ui/dialogs/prompt.h"

#include <QDir>

/// Runs `work`, in which the surveyor may change his own coordinate systems. If the project's system was changed, or
/// had been missing until now, it is applied at once.
void reapplySystemAfter(Workbench &bench, const std::function<void()> &work)
{
    const ProjectSystem before = bench.coordSys.GetProjectSystem();
    const auto definition = [&] {
        const auto own = bench.dictionary.userDefinition(before.systemKey);
        return own ? geodesy::definitionText(*own) : QString();
    };
    const QString defined = definition();
    work();
    if (!bench.project.isOpen() || !bench.coordSys.hasSystem() || bench.coordSys.GetProjectSystem() != before)
        return;
    if (defined.isEmpty() || definition().isEmpty() || definition() == defined) {
        bench.coordSys.apply(CGPSPosition::Silently);
        return;
    }
    const auto failure = bench.coordSys.ChangeProjectSystem({before.systemKey, before.geoidName, {}});
    if (failure && !failure->text.isEmpty())
        CPrompt(CLoadStr(text::CoordinateSystemTitle)).ShowMessage(failure->text);
}

bool ChooseCoordinateSystem(Workbench &bench, const QString &reason)
{
    bool isChosen = false;
    reapplySystemAfter(bench, [&] {
        CGeoSelectDlg dialog(bench.positions, bench.coordSys, bench.units, &bench.frame);
        isChosen = dialog.RunSelection(reason) == CXGDialog::Ok;
    });
    return isChosen;
}

/// User-defined coordinate systems may be missing because they are stored on another device.
void checkOwnSystems(Workbench &bench)
{
    const QStringList missing = CGeocsCollection(bench.dictionary).AddByNames(bench.settings->coordinateSystems);
    if (missing.isEmpty())
        return;
    constexpr int maxNames = 4;
    const QString backup = QDir(bench.dictionary.folder()).filePath("BackupUserCoordSys.csmap");
    const QString message = CLoadStr(text::SystemsMissing).arg(missing.mid(0, maxNames).join('\n'));
    if (!QFile::exists(backup))
        CPrompt(CLoadStr(text::CoordinateSystemTitle)).ShowMessage(message);
    else if (CPrompt(CLoadStr(text::CoordinateSystemTitle))
                 .confirmAction(message + '\n' + CLoadStr(text::ReadBackupQuestion).arg(backup), text::AnswerRestore,
                     text::AnswerNotNow))
        ImportUserCoordSys(bench.dictionary, bench.coordSys);
    for (const QString &key : missing) {
        if (!bench.dictionary.find(key))
            bench.settings->coordinateSystems.removeAll(key);
    }
    bench.settings.save();
}

void installCoordSysTools(Workbench &bench)
{
    bench.coordSys.choose = [&bench](const QString &reason) { ChooseCoordinateSystem(bench, reason); };
    bench.coordSys.chooseShift = [&bench](const std::vector<geodesy::DatumShift> &shifts) {
        return DatumShiftDlg(shifts, &bench.frame).choose();
    };
    bench.menu.bind(MenuId::CoordinateSystem, [&bench] { ChooseCoordinateSystem(bench); });
    bench.menu.bind(MenuId::GeodeticCalculator,
        [&bench] { CGeoCalcDlg(bench.positions, bench.coordSys, bench.units, &bench.frame).DoModal(); });
    bench.menu.bind(MenuId::ImportCoordinateSystems,
        [&bench] { reapplySystemAfter(bench, [&bench] { ImportUserCoordSys(bench.dictionary, bench.coordSys); }); });
    bench.menu.bind(MenuId::ExportCoordinateSystems,
        [&bench] { ExportUserCoordSys(bench.dictionary, bench.project.place().folder); });
}
