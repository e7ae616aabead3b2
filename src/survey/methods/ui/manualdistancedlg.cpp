#include "survey/methods/ui/manualdistancedlg.h"

#include "foundation/text.h"
#include "text_answers.h"
#include "text_methods.h"
#include "totalstation/t2.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/surveyutility.h"

CManualDistanceDlg::CManualDistanceDlg(const QString &title, Kinds kinds, const CSurveyUtility &units, T2 &station)
{
    SetTitle(title);
    SetOkButton(CLoadStr(text::AnswerUse));
    SetHelpPage(QStringLiteral("measurement_mode_manual_distance.htm"));
    m_field = addField<DistanceField>(
        *form(), CLoadStr(kinds == HorizontalOnly ? text::ManualHorizontal : text::ManualDistance), units);
    setFirstField(m_field);
    if (kinds == SlopeOrHorizontal)
        m_isHorizontal = form()->addSwitch(CLoadStr(text::ManualIsHorizontal));
    if (!station.IsConnected() || !station.model().IsRangefinder())
        return;
    form()->addNote((CLoadStr(text::ManualWaiting) + u' ' + station.state().disto.deviceName).trimmed());
    connect(&station, &T2::distoRead, this, [this, &units](const T2DistoReading &reading, bool isDirection) {
        if (isDirection || !(reading.distanceMetres > 0))
            return;
        m_field->setValue(units.fromMetres(reading.distanceMetres));
        OnOK();
    });
}

bool CManualDistanceDlg::isSlope() const { return m_isHorizontal && !m_isHorizontal->isChecked(); }

void CManualDistanceDlg::OnCancel()
{
    if (confirmDiscardMeasured(*this))
        CXGDialog::OnCancel();
}

void CManualDistanceDlg::OnOK()
{
    if (!m_field->readInto(m_distance))
        return;
    if (m_distance > 0)
        return CXGDialog::OnOK();
    CPrompt(title()).ShowMessage(CLoadStr(text::ManualNotPositive));
    form()->refuse(m_field);
}
