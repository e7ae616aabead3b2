#include "totalstation/ui/manualshotdlg.h"

#include "foundation/text.h"
#include "text_totalstation_ui.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"

CDlgManualShot::CDlgManualShot(const CSurveyUtility &units, const Want &want) : m_least(want.least)
{
    const bool withDistance = want.quantity != Want::AnglesOnly;
    constexpr int maxEntryLength = 30;
    SetTitle(CLoadStr(text::ManualShotTitle));
    SetHelpPage(QStringLiteral("measurement_mode_manual_entry.htm"));
    SetOkButton(CLoadStr(text::StationUse));
    m_horizontal = addField<AngleField>(*form(), CLoadStr(text::StationCircleReading), units);
    m_zenith = addField<AngleField>(*form(), CLoadStr(text::StationZenithAngle), units);
    m_slope = addField<DistanceField>(*form(), CLoadStr(text::StationSlopeDistance), units);
    for (TypedField *field : {m_horizontal, m_zenith, m_slope})
        field->setMaxLength(maxEntryLength);
    m_slope->setEnabled(withDistance);
    if (withDistance)
        form()->addNote(CLoadStr(text::ManualShotNote));
    setFirstField(m_horizontal);
}

void CDlgManualShot::SetLastValues(const Shot &shot)
{
    m_horizontal->setValue(shot.horizontal);
    m_zenith->setValue(std::abs(shot.zenith) >= 1e-6 ? shot.zenith : 90);
    m_slope->setValue(m_slope->isEnabled() ? shot.slope : undefined);
}

void CDlgManualShot::OnOK()
{
    m_shot = {};
    if (!m_horizontal->readInto(m_shot.horizontal) || !readSlope() || !readZenith())
        return;
    if (m_shot.slope <= 0)
        return refuse(m_slope, text::ManualShotNeedsDistance);
    if (m_shot.zenith < 0 || m_shot.zenith > 360)
        return refuse(m_zenith, text::ManualShotZenithWrong);
    m_shot.horizontal = normang(m_shot.horizontal);
    CXGDialog::OnOK();
}

bool CDlgManualShot::readZenith()
{
    const bool mayBeBlank = m_slope->isBlank() && m_least == Want::CircleReading;
    return mayBeBlank ? m_zenith->readOptionalInto(m_shot.zenith) : m_zenith->readInto(m_shot.zenith);
}

bool CDlgManualShot::readSlope()
{
    const bool isWanted = m_slope->isEnabled() && !(m_slope->isBlank() && m_least != Want::Distance);
    return !isWanted || m_slope->readInto(m_shot.slope);
}

void CDlgManualShot::refuse(TypedField *field, int reason)
{
    CPrompt(field->accessibleName()).ShowMessage(CLoadStr(reason));
    form()->refuse(field);
}
