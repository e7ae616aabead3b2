#include "gnss/ui/corrections/gpslinkinfodlg.h"

#include "foundation/text.h"
#include "gnss/viewmodels/linkinfo.h"
#include "text_gnss.h"
#include "text_gnss_corrections.h"
#include "text_uikit.h"
#include "uikit/ui/forms/form.h"

#include <QLabel>

namespace {

constexpr int refreshMs = 1000;
constexpr int maxSections = 3;

} // namespace

CGPSDlgLinkInfo::CGPSDlgLinkInfo(GnssContext &context, QWidget *parent) : CXGDialog(parent), m_context(context)
{
    SetHeaderStyle(OkOnly);
    SetOkButton(CLoadStr(text::Done));
    for (int i = 0; i < maxSections; ++i) {
        QLabel *heading = form()->addHeading({});
        m_sections.append({heading, form()->addValues({})});
    }
    connect(&m_timer, &QTimer::timeout, this, &CGPSDlgLinkInfo::RefreshLinkInfo);
}

int CGPSDlgLinkInfo::ShowForLinkKind(int linkKind)
{
    m_linkKind = linkKind;
    const QHash<int, int> titles{{LinkLBand, text::InfoOmniStarTitle}, {LinkPrecise, text::InfoLBandTitle},
        {LinkStarFire, text::StarFireStatus}};
    SetTitle(CLoadStr(titles.value(linkKind, text::InfoLinkTitle)));
    SetHelpPage(linkKind == LinkStarFire ? QStringLiteral("GPS_NavComStarFireStatus.htm")
                                         : QStringLiteral("GPS_Correction_Information.htm"));
    RefreshLinkInfo();
    m_timer.start(refreshMs);
    const int result = DoModal();
    m_timer.stop();
    return result;
}

void CGPSDlgLinkInfo::RefreshLinkInfo()
{
    G2 &gnss = m_context.gnss;
    // Asks again only after the last answer, so that questions to a slow receiver do not pile up.
    if (!m_isAsking->exchange(true))
        gnss.Request([kind = m_linkKind, isAsking = m_isAsking](G2Base &driver) {
            const G2Verdict verdict = queryLinkInfo(kind, driver);
            *isAsking = false;
            return verdict;
        });
    auto sections = linkInfo(m_linkKind, gnss.GetDataCopy().value_or(G2Data()), gnss.DriverState(), gnss.Config.Profile,
        m_context.host.Units());
    sections.resize(maxSections);
    for (int i = 0; i < maxSections; ++i) {
        const LinkInfoSection &section = sections[size_t(i)];
        const auto [heading, card] = m_sections[i];
        QVector<ValueCard::Row> rows;
        for (const auto &[label, value] : section.rows)
            rows.append({label, value});
        heading->setText(section.heading);
        card->setRows(rows);
        form()->setShown(heading, !section.heading.isEmpty());
        form()->setShown(card, !rows.isEmpty());
    }
}
