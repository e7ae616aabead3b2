#include "gnss/ui/measure/gpsoffsetdlg.h"

#include "foundation/text.h"
#include "text_gnss.h"
#include "text_gnss_ui.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"
#include "units/surveyutility.h"

CGPSOffsetDlg::CGPSOffsetDlg(const CSurveyUtility &units, QWidget *parent) : CXGDialog(parent), m_units(units)
{
    SetTitle(CLoadStr(text::OffsetTitle));
    SetHelpPage(QStringLiteral("gps_measurement.htm"));
    SetOkButton(CLoadStr(text::StoreButton));
    m_azimuth = form()->addNumber(CLoadStr(text::OffsetAzimuth), units.FormatAngle(0, true));
    m_distance = form()->addNumber(CLoadStr(text::OffsetDistance), units.FormatDistance(0));
    m_rise = form()->addNumber(CLoadStr(text::OffsetRise), units.FormatDistance(0));
    form()->addNote(CLoadStr(text::OffsetNote));
    setFirstField(m_azimuth);
    // What was typed is shown as it was understood.
    connect(m_azimuth, &QLineEdit::editingFinished, this, [this] {
        if (const auto azimuth = m_units.RecallDirection(m_azimuth->text(), 0, 0, false))
            m_azimuth->setText(m_units.FormatAngle(*azimuth, true));
    });
    for (CEditEx *edit : {m_distance, m_rise})
        connect(edit, &QLineEdit::editingFinished, this, [this, edit] {
            if (const auto length = m_units.RecallDistance(edit->text(), 0, 0, false))
                edit->setText(m_units.FormatDistance(*length));
        });
}

bool CGPSOffsetDlg::read(CEditEx *edit, double &value)
{
    QString error;
    const auto typed = edit == m_azimuth ? m_units.RecallDirection(edit->text(), 0, 0, false, &error)
                                         : m_units.RecallDistance(edit->text(), 0, 0, false, &error);
    if (typed) {
        value = *typed;
        return true;
    }
    CPrompt(title()).ShowMessage(error);
    form()->refuse(edit);
    return false;
}

// An offset that was not understood must not become none: the point would lie where the antenna stood.
void CGPSOffsetDlg::OnOK()
{
    if (read(m_azimuth, m_offset.azimuth) && read(m_distance, m_offset.horizontalDistance)
        && read(m_rise, m_offset.verticalDifference))
        CXGDialog::OnOK();
}
