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
    SetOkButton(CLoadStr(text::Done));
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

CGPSDlgDatumInfo::CGPSDlgDatumInfo(const GnssContext &context) : m_context(context)
{
    SetTitle(CLoadStr(text::PositionInformationTitle));
    SetHelpPage(QStringLiteral("GPS_Position_Information.htm"));
    SetHeaderStyle(OkOnly);
    SetOkButton(CLoadStr(text::Done));
    connect(&m_timer, &QTimer::timeout, this, &CGPSDlgDatumInfo::Refresh);
    m_timer.start(1000);
    Refresh();
}

void CGPSDlgDatumInfo::Refresh()
{
    QList<QVector<ValueCard::Row>> groups(1);
    const G2Data epoch = m_context.base.shown(m_context.gnss.GetDataCopy().value_or(G2Data()));
    for (const InfoRow &row : positionInfo(epoch, m_context.gnss.Config, m_context.host)) {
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
