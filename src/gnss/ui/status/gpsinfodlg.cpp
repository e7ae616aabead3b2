#include "gnss/ui/status/gpsinfodlg.h"

#include "foundation/text.h"
#include "text_gnss.h"
#include "text_uikit.h"
#include "uikit/ui/forms/form.h"

CGPSDlgInfo::CGPSDlgInfo(G2 &gnss, QWidget *parent) : CXGDialog(parent), m_gnss(gnss), m_card(form()->addValues({}))
{
    SetTitle(CLoadStr(text::ReceiverInformationTitle));
    SetHelpPage(QStringLiteral("GPS_Sensor_Information.htm"));
    SetHeaderStyle(OkOnly);
    SetOkButton(CLoadStr(text::Done), {});
    FillInfo();
    connect(&gnss, &G2::taskFinished, this, [this] {
        m_isAsking = false;
        SetSubtitle({});
        FillInfo();
    });
    m_isAsking = gnss.StartTask(g2tasks::queryReceiverInfo());
    SetSubtitle(m_isAsking ? CLoadStr(text::AskingReceiver) : QString());
}

CGPSDlgInfo::~CGPSDlgInfo()
{
    if (m_isAsking)
        m_gnss.CancelTask();
}

void CGPSDlgInfo::FillInfo()
{
    QVector<ValueCard::Row> rows;
    for (const InfoRow &row : receiverInfo(m_gnss.GetDataCopy().value_or(G2Data()).Hardware, m_gnss.Config.Model))
        rows.append({row.label, row.value});
    m_card->setRows(rows);
}
