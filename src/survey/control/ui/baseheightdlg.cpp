#include "survey/control/ui/baseheightdlg.h"

#include "foundation/text.h"
#include "instrument/instruments.h"
#include "project/projectsession.h"
#include "project/ui/dialogquestions.h"
#include "project/ui/recomputednotice.h"
#include "shell/ui/workbench.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_control.h"
#include "text_job_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/shownunits.h"

BaseHeightDlg::BaseHeightDlg(CSetupManager &manager, const BaseRecords::Base &base) : m_manager(manager), m_base(base)
{
    const CSurveyUtility &units = manager.bench().units;
    SetTitle(CLoadStr(text::FieldAntennaHeight));
    SetSubtitle(CLoadStr(text::HeightOnBase).arg(m_base.point));
    SetHelpPage(QStringLiteral("measured_height.htm"));
    SetOkButton(CLoadStr(text::HeightAnswerCorrect), QStringLiteral("check-lg"));
    m_height = addField<DistanceField>(*form(), title(), units);
    const double before = units.ConvertDistance(m_base.measuredHeight, unit::Metre, unit::Display);
    m_height->setValue(before);
    setFirstField(m_height);
    const auto showAction = [this, before] {
        const auto typed = m_height->value();
        okButton()->setEnabled(!typed || std::abs(*typed - before) > 0.00005); // what cannot be read is told
    };
    connect(m_height, &QLineEdit::textChanged, this, showAction);
    showAction();
    form()->addNote(CLoadStr(text::HeightOfBase));
}

void BaseHeightDlg::OnOK()
{
    Workbench &bench = m_manager.bench();
    double height = undefined;
    if (!m_height->readInto(height))
        return;
    const double metres = bench.units.ConvertDistance(height, unit::Display, unit::Metre);
    if (const auto failure = m_manager.instruments().current().checkAntennaHeight(metres)) {
        CPrompt(title()).ShowMessage(failure->text);
        return form()->refuse(m_height);
    }
    const double toPhaseCentre = m_base.antennaHeight + metres - m_base.measuredHeight;
    const auto failure = BaseRecords(bench.project).record(BaseRecords::withHeight(m_base, metres, toPhaseCentre));
    if (tellRecomputed(bench.project, title(), failure))
        CXGDialog::OnOK();
}

void correctBaseHeight(CSetupManager &manager, const QString &point)
{
    Workbench &bench = manager.bench();
    std::optional<BaseRecords::Base> base;
    if (const auto failure = BaseRecords(bench.project).findOn(point, base))
        bench.questions.tell(CLoadStr(text::FieldAntennaHeight), failure->text);
    else if (base)
        BaseHeightDlg(manager, *base).DoModal();
}
