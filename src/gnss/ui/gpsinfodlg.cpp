#include "gpsinfodlg.h"

#include "form.h"
#include "receiverwait.h"
#include "text.h"
#include "text_gnss.h"

CGPSDlgInfo::CGPSDlgInfo(G2 &gnss, QWidget *parent) : CXGDialog(parent)
{
    SetTitle(CLoadStr(text::ReceiverInformationTitle));
    SetHelpPage(QStringLiteral("GPS_Sensor_Information.htm"));
    SetHeaderStyle(OkOnly);
    RunReceiverTask(gnss, [&] { gnss.StartTask(g2tasks::queryReceiverInfo()); });
    QVector<ValueCard::Row> rows;
    for (const InfoRow &row : receiverInfo(gnss.GetDataCopy().value_or(G2Data()).Hardware, gnss.Config.Model))
        rows.append({row.label, row.value});
    form()->addValues(rows);
}
