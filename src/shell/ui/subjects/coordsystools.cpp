#include "shell/ui/subjects/coordsystools.h"

#include "coordsys/geocscollection.h"
#include "coordsys/ui/csmapcommands.h"
#include "coordsys/ui/datumshiftdlg.h"
#include "coordsys/ui/geocalcdlg.h"
#include "coordsys/ui/geoselectdlg.h"
#include "kit/geodesy/dictionary.h"
#include "project/projectcoordsys.h"
#include "project/projectsession.h"
#include "project/ui/dialogquestions.h"
#include "shell/livesettings.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/workbench.h"
#include "text_answers.h"
#include "text_app.h"
#include "text_app_ui.h"

#include <QDir>

/// A system of the surveyor's own that was changed, or that the project missed so far, is in force at once.
void takeChangedSystem(Workbench &bench)
{
    if (bench.project.isOpen() && bench.coordSys.hasSystem())
        bench.coordSys.apply(CGPSPosition::Silently);
}

bool ChooseCoordinateSystem(Workbench &bench, const QString &reason)
{
    if (CGeoSelectDlg(bench.positions, bench.coordSys, bench.units, &bench.frame).RunSelection(reason) == CXGDialog::Ok)
        return true;
    takeChangedSystem(bench); // the list that it led to stores changes of a system by itself
    return false;
}

/// Coordinate systems of the surveyor's own may have stayed on another device.
void checkOwnSystems(Workbench &bench)
{
    const QStringList missing = CGeocsCollection(bench.dictionary).AddByNames(bench.settings->coordinateSystems);
    if (missing.isEmpty())
        return;
    constexpr int mostNames = 4;
    const QString backup = QDir(bench.dictionary.folder()).filePath("BackupUserCoordSys.csmap");
    const QString message = CLoadStr(text::SystemsMissing).arg(missing.mid(0, mostNames).join('\n'));
    if (!QFile::exists(backup))
        bench.questions.tell(CLoadStr(text::CoordinateSystemTitle), message);
    else if (bench.questions.askToDo(CLoadStr(text::CoordinateSystemTitle),
                 message + '\n' + CLoadStr(text::ReadBackupQuestion).arg(backup),
                 {text::AnswerRestore, text::AnswerNotNow}))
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
    bench.coordSys.chooseShift = [&bench](const auto &shifts) { return DatumShiftDlg(shifts, &bench.frame).choose(); };
    bench.menu.bind(MenuId::CoordinateSystem, [&bench] { ChooseCoordinateSystem(bench); });
    bench.menu.bind(MenuId::GeodeticCalculator,
        [&bench] { CGeoCalcDlg(bench.positions, bench.coordSys, bench.units, &bench.frame).DoModal(); });
    bench.menu.bind(MenuId::ImportCoordinateSystems, [&bench] {
        ImportUserCoordSys(bench.dictionary, bench.coordSys);
        takeChangedSystem(bench);
    });
    bench.menu.bind(MenuId::ExportCoordinateSystems,
        [&bench] { ExportUserCoordSys(bench.dictionary, bench.project.place().folder); });
}
