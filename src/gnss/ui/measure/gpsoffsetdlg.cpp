#include "gnss/ui/measure/gpsoffsetdlg.h"

#include "foundation/text.h"
#include "text_gnss.h"
#include "text_gnss_ui.h"
#include "text_uikit.h"
#include "uikit/ui/controls/typedfields.h"

CGPSOffsetDlg::CGPSOffsetDlg(const CSurveyUtility &units, QWidget *parent) : CXGDialog(parent)
{
    SetTitle(CLoadStr(text::OffsetTitle));
    SetHelpPage(QStringLiteral("gps_measurement.htm"));
    SetOkButton(CLoadStr(text::Accept)); // the next page stores
    m_azimuth = addField<DirectionField>(*form(), CLoadStr(text::OffsetAzimuth), units);
    m_distance = addField<DistanceField>(*form(), CLoadStr(text::OffsetDistance), units);
    m_rise = addField<DistanceField>(*form(), CLoadStr(text::OffsetRise), units);
    for (TypedField *field : {m_azimuth, m_distance, m_rise})
        field->setValue(0);
    form()->addNote(CLoadStr(text::OffsetNote));
    setFirstField(m_azimuth);
}

// An offset that was not understood must not become none: the point would lie where the antenna stood.
void CGPSOffsetDlg::OnOK()
{
    if (m_azimuth->readInto(m_offset.azimuth) && m_distance->readInto(m_offset.horizontalDistance)
        && m_rise->readInto(m_offset.verticalDifference))
        CXGDialog::OnOK();
}
