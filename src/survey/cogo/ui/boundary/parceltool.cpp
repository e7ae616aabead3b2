#include "survey/cogo/ui/boundary/parceltool.h"

#include "document/parcelsqm.h"
#include "document/roads/coordgeomqm.h"
#include "project/projectdesign.h"
#include "project/projectsession.h"
#include "shell/ui/tools/toolresults.h"
#include "survey/cogo/boundary/parcelboundary.h"
#include "survey/cogo/boundary/projectlines.h"
#include "survey/cogo/ui/boundary/parcelsdlg.h"
#include "text_boundary.h"
#include "text_cogo.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/prompt.h"

void storeParcel(Workbench &bench, const ParcelQM &parcel)
{
    const QString title = CLoadStr(text::ParcelStoreTitle);
    const ParcelBoundary boundary = boundaryOf(parcel);
    if (boundary.path.isEmpty())
        return CPrompt(title).ShowMessage(CLoadStr(text::ParcelNoBoundary));
    CPrompt box(title);
    box.SetOkButton(CLoadStr(text::ParcelPointsOnly));
    box.SetExtraButton(CLoadStr(text::ParcelWithLine));
    box.SetCancelButton(CLoadStr(text::CogoCancel));
    const QString caution = boundary.isComplete ? QString() : u'\n' + CLoadStr(text::ParcelNotWhole);
    const int answer = box.PromptWithExtraButton(CLoadStr(text::ParcelStoreQuestion).arg(parcel.getName()) + caution);
    if (answer != CXGDialog::Ok && answer != CXGDialog::Extra)
        return;
    QStringList stored;
    const StoreLinesOptions how{.hasFigures = answer == CXGDialog::Extra, .isFinished = true, .reusesPoints = true};
    if (const auto failure = storeLines(bench.project, bench.coding, {boundary.path}, how, stored))
        CPrompt(title).ShowMessage(failure->text);
    else
        showStoredNotice(stored, how.hasFigures);
}

CParcelTool::CParcelTool(Workbench &bench) : CogoBar(bench, barMode)
{
    addOutcome();
    addStoreButton()->setTip(CLoadStr(text::ParcelStoreTip));
    addCommand(text::ParcelList, "list-ul", List, text::ParcelListTip);
    addDoneButton();
    connect(&bench.project, &CQuillmarkDoc::designChanged, this, &CParcelTool::refresh);
}

void CParcelTool::Activate(const MapPick &parcel)
{
    m_pick = parcel;
    openInstead();
    refresh();
}

const ParcelQM *CParcelTool::parcel() const { return findParcel(m_bench.project.design(), m_pick.name, m_pick.tapped); }

ToolBar::Outcome CParcelTool::recompute(scene::Key sketch)
{
    const ParcelQM *shown = parcel();
    if (!shown)
        return {CLoadStr(text::ParcelGone)};
    if (const CoordGeom *boundary = shown->getCoordGeom()) {
        const scene::Key style = m_bench.model.CreateLineStyleSegment(sketch, {.weight = 4});
        for (const CoordGeomType *element : boundary->GeomList())
            InsertGeometry(m_bench.model, style, *element);
    }
    QString words = CLoadStr(text::ParcelDescribed).arg(shown->getName(), shown->getDesc()).trimmed();
    if (!shown->getOwner().isEmpty())
        words += u'\n' + CLoadStr(text::ParcelOwner).arg(shown->getOwner());
    return {words, true};
}

void CParcelTool::store() { storeParcel(m_bench, *parcel()); }

void CParcelTool::run(int)
{
    end();
    CParcelsDlg(m_bench).DoModal();
}
