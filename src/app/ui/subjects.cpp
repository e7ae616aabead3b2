#include "app/ui/subjects.h"

#include "exchange/ui/exchangetools.h"
#include "gnss/ui/base/basetools.h"
#include "gnss/ui/gnsstools.h"
#include "instrument/ui/instrumenttools.h"
#include "shell/ui/map/maptools.h"
#include "shell/ui/subjects/coordsystools.h"
#include "shell/ui/subjects/pointtools.h"
#include "shell/ui/subjects/projecttools.h"
#include "shell/ui/subjects/settingstools.h"
#include "shell/ui/subjects/topotools.h"
#include "shell/ui/templates/templatebars.h"
#include "shell/ui/workbench.h"
#include "survey/cogo/ui/boundary/boundarytools.h"
#include "survey/cogo/ui/calculator/calculatordlg.h"
#include "survey/cogo/ui/cogotools.h"
#include "survey/control/ui/controltools.h"
#include "survey/localization/sitefit.h"
#include "survey/localization/ui/localizationtools.h"
#include "survey/methods/ui/methodtools.h"
#include "survey/roads/ui/roadstakingtools.h"
#include "survey/roads/ui/roadtools.h"
#include "survey/setup/ui/setuptools.h"
#include "survey/stakeout/ui/stkmanager.h"
#include "survey/surfaces/ui/surfacetools.h"
#include "totalstation/ui/robot/robottools.h"
#include "totalstation/ui/totalstationtools.h"

void installSubjects(Workbench &bench)
{
    installCalculator(bench);
    installSettingsTools(bench);
    installProjectTools(bench);
    installCoordSysTools(bench);
    installPointTools(bench);
    installTopoTools(bench);
    installMapTools(bench);
    installExchangeTools(bench);
    installTemplateTools(bench);
    installSurfaceTools(bench);
    installRoadTools(bench);
    InstrumentTools &instruments = installInstrumentTools(bench);
    installGnssTools(bench, instruments);
    installBaseTools(bench, instruments, [&bench](const QString &point, const GeodeticPosition &base) {
        return SiteFit(bench.project).tie(point, bench.positions, base);
    });
    installCogoTools(bench, instruments);
    installBoundaryTools(bench);
    TotalStationTools &station = installTotalStationTools(bench, instruments);
    installRobotTools(station);
    CSetupManager &setup = installSetupTools(bench, station);
    installMethodTools(setup);
    installControlTools(setup);
    installLocalizationTools(bench, instruments);
    installStakeoutTools(bench, instruments);
    installRoadStakingTools(bench);
}
