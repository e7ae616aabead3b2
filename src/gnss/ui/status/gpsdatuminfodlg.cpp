#include "gnss/ui/status/gpsdatuminfodlg.h"

#include "foundation/text.h"
#include "text_gnss.h"
#include "text_uikit.h"
#include "uikit/ui/forms/form.h"

CGPSDlgDatumInfo::CGPSDlgDatumInfo(G2 &gnss, const GnssHost &host, QWidget *parent)
    : CXGDialog(parent),
      m_gnss(gnss),
      m_host(host)
{
    SetTitle(CLoadStr(text::PositionInformationTitle));
    SetHelpPage(QStringLiteral("GPS_Position_Information.htm"));
    SetHeaderStyle(OkOnly);
    SetOkButton(CLoadStr(text::Done), {});
    connect(&m_timer, &QTimer::timeout, this, &CGPSDlgDatumInfo::Refresh);
    m_timer.start(1000);
    Refresh();
}

void CGPSDlgDatumInfo::Refresh()
{
    QList<QVector<ValueCard::Row>> groups(1);
    for (const InfoRow &row : positionInfo(m_gnss.GetDataCopy().value_or(G2Data()), m_gnss.Config, m_host)) {
        groups.last().append({row.label, row.value, {}, row.isMissing});
        if (row.endsGroup)
            groups.append(QVector<ValueCard::Row>());
    }
    for (int group = 0; group < groups.size(); ++group) {
        if (group == m_cards.size())
            m_cards.append(form()->addValues(groups[group]));
        else
            for (int row = 0; row < groups[group].size(); ++row)
                m_cards[group]->setRow(row, groups[group][row]);
    }
}
