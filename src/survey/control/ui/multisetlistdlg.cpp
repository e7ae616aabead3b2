#include "survey/control/ui/multisetlistdlg.h"

#include "foundation/pointnames.h"
#include "job/jobstate.h"
#include "project/projectsession.h"
#include "shell/ui/workbench.h"
#include "survey/control/ui/multisetobsdlg.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_control.h"
#include "text_totalstation.h"
#include "totalstation/totalstationinstrument.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/formfield.h"
#include "uikit/ui/lists/gridview.h"

#include <QBoxLayout>
#include <QKeyEvent>

namespace {

bool isMotorised(CSetupManager &manager)
{
    return !manager.station().isTyped() && manager.station().station().model().IsMotorised();
}

} // namespace

void MultiSetWork::RestoreSearch(CSetupManager &manager)
{
    T2 &station = manager.station().station();
    int &mode = station.GetProfile().Search.Mode;
    const auto before = std::exchange(searchBefore, std::nullopt);
    if (!before || station.model().id != t2::model::Robotic || mode != t2::SearchAroundTelescope)
        return;
    mode = *before;
    PassingNotice::showText(CLoadStr(text::SetsSearchRestored));
}

CMultiSetListDlg::CMultiSetListDlg(CSetupManager &manager, MultiSetWork &work)
    : MethodPage(manager),
      m_work(work),
      m_rows({CLoadStr(text::SetsColumnPoint), CLoadStr(text::SetsColumnKind), CLoadStr(text::SetsColumnFaceOne),
          CLoadStr(text::SetsColumnFaceTwo), CLoadStr(text::SetsColumnStored)}),
      m_grid(new GridView(&m_rows)),
      m_name(new CEditEx)
{
    SetTitle(CLoadStr(text::SetsTitle));
    SetHelpPage(QStringLiteral("measurement_mode_muti_set.htm"));
    SetHeaderStyle(OkExtraCancel);
    SetOkButton(CLoadStr(text::SetsMeasure), QStringLiteral("bullseye"));
    SetExtraButton(CLoadStr(text::SetsReview), QStringLiteral("table"));
    SetDoneButton();

    m_name->Init(CEditEx::FromKeyPad);
    auto *field = new FormField(CLoadStr(text::SetsNewTarget), m_name);
    field->setStacked();
    auto *next = new CBtn(CLoadStr(text::SetsNextName), {}), *add = new CBtn(CLoadStr(text::SetsAdd), "plus-lg");
    auto *naming = new QWidget;
    auto *row = new QHBoxLayout(naming);
    row->setContentsMargins({});
    row->addWidget(field, 1);
    row->addWidget(next);
    row->addWidget(add);
    auto *turns = new SwitchBtn(CLoadStr(text::SetsTurn));
    turns->setChecked(work.turnsToTarget && isMotorised(manager));
    turns->setEnabled(isMotorised(manager));
    setContent({naming, turns, m_grid}, m_grid);
    setFirstField(m_grid);

    connect(add, &CBtn::clicked, this, &CMultiSetListDlg::OnAddTarget);
    connect(next, &CBtn::clicked, this, &CMultiSetListDlg::OnNextName);
    connect(turns, &SwitchBtn::toggled, this, [this](bool isOn) {
        m_work.turnsToTarget = isOn;
        if (isOn)
            ApplySetSearch();
    });
    connect(m_grid, &GridView::rowSelected, this, &CMultiSetListDlg::OnGridClick);
    connect(m_grid, &GridView::chosen, this, &CMultiSetListDlg::OnOpenObservations);
    FillList();
}

void CMultiSetListDlg::FillList()
{
    QList<RowModel::Row> rows;
    for (const structMultiSetListRec &target : m_work.sets.targets) {
        const int stored = target.isBacksight ? text::SetsNotApplicable
            : target.isStored                 ? text::SetsStored
                                              : text::SetsNotStored;
        rows.append({{target.name, target.isBacksight ? "BS" : "FS", QString::number(target.countOnFace(false)),
            QString::number(target.countOnFace(true)), CLoadStr(stored)}});
    }
    const int current = m_work.current;
    m_rows.setRows(rows);
    m_grid->selectRow(current);
    OnGridClick(current);
}

void CMultiSetListDlg::OnGridClick(int row)
{
    if (row < 0)
        return;
    m_work.current = row;
    m_name->clear();
    okButton()->setEnabled(m_work.target().mayMeasure());
}

bool CMultiSetListDlg::isNameTaken(const QString &name) const
{
    return m_manager.bench().points.PointExists(name) || m_work.sets.hasTarget(name);
}

void CMultiSetListDlg::OnAddTarget()
{
    const QString name = m_name->text().trimmed();
    if (name.isEmpty())
        return;
    if (isNameTaken(name)) {
        CPrompt(title()).ShowMessage(CLoadStr(text::SetsNameTaken));
    } else {
        m_work.sets.AddTarget(name);
        m_work.current = int(m_work.sets.targets.size()) - 1;
        FillList();
    }
    m_name->setFocus();
    m_name->selectAll();
}

void CMultiSetListDlg::OnNextName()
{
    QString name = m_manager.bench().project.nextPointId().GetNextPointIdString();
    while (isNameTaken(name)) {
        if (!CPntNames().IncrementName(name))
            return;
    }
    m_name->setText(name);
}

bool CMultiSetListDlg::PreTranslateMessage(QKeyEvent *key)
{
    const bool isEnter = key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter;
    if (!isEnter || key->type() != QEvent::KeyPress || focusWidget() != m_name)
        return CXGDialog::PreTranslateMessage(key);
    OnAddTarget();
    return true;
}

void CMultiSetListDlg::OnOpenObservations()
{
    CMultiSetObsDlg(m_manager, m_work).DoModal();
    FillList();
}

/// Searches around the telescope. A search by remote control would find the prism at the remote control, not the
/// target.
void CMultiSetListDlg::ApplySetSearch()
{
    T2 &station = m_manager.station().station();
    int &mode = station.GetProfile().Search.Mode;
    if (station.model().id != t2::model::Robotic
        || (mode != t2::SearchByRemoteControl && mode != t2::SearchByRemoteControlFast))
        return;
    m_work.searchBefore = std::exchange(mode, t2::SearchAroundTelescope);
    PassingNotice::showText(CLoadStr(text::SetsSearchChanged), PassingNotice::Caution);
}

void CMultiSetListDlg::OnOK()
{
    const structMultiSetListRec &target = m_work.target();
    if (!target.mayMeasure())
        return;
    TotalStationTools &tools = m_manager.station();
    T2 &station = tools.station();
    tools.instrument().prepareFor(m_work.sight());
    if (const auto to = target.nextSight(); to && m_work.turnsToTarget && isMotorised(m_manager)) {
        ApplySetSearch();
        tools.run(CLoadStr(text::T2Turning),
            [&](T2::Done done) { return station.TurnToAngles(to->horizontal, to->zenith, true, done); });
    }
    CXGDialog::OnOK();
}
