#include "survey/control/ui/baseheightdlg.h"

#include "foundation/text.h"
#include "instrument/instruments.h"
#include "shell/ui/workbench.h"
#include "survey/control/ui/corrections.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_control.h"
#include "text_job_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/shownunits.h"

BaseHeightDlg::BaseHeightDlg(CSetupManager &manager, const std::vector<BaseRecords::Base> &bases)
    : m_manager(manager),
      m_base(bases.back())
{
    const CSurveyUtility &units = manager.bench().units;
    SetTitle(CLoadStr(text::FieldAntennaHeight));
    SetSubtitle(CLoadStr(text::HeightOnBase).arg(m_base.pointNow));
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
    offerBases(manager, *this, {bases.begin(), bases.end() - 1});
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
    const QString question
        = CLoadStr(text::HeightAskBase).arg(withSpacedUnits(bench.units.FormatDistance(height, false, unit::Display)));
    const double toPhaseCentre = m_base.antennaHeight + metres - m_base.measuredHeight;
    if (correctBase(bench, title(), question, BaseRecords::withHeight(m_base, metres, toPhaseCentre)))
        CXGDialog::OnOK();
}

void offerBases(CSetupManager &manager, CXGDialog &page, const std::vector<BaseRecords::Base> &bases)
{
    const CSurveyUtility &units = manager.bench().units;
    for (auto base = bases.rbegin(); base != bases.rend(); ++base) {
        const QString height = withSpacedUnits(units.FormatDistance(base->measuredHeight, false, unit::Metre)),
                      caption = CLoadStr(text::HeightButtonBase).arg(base->pointNow, height);
        CBtn *button = page.form()->addButtons({{caption, "broadcast-pin"}}).first();
        QObject::connect(button, &CBtn::clicked, &page, [&manager, &page, base = *base] {
            if (BaseHeightDlg(manager, {base}).DoModal() == CXGDialog::Ok)
                page.EndDialog(CXGDialog::Ok);
        });
    }
}
