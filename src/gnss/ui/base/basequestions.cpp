#include "gnss/ui/base/basequestions.h"

#include "foundation/text.h"
#include "gnss/ui/corrections/gpslinkpage.h"
#include "gnss/ui/gnssdesk.h"
#include "gnss/ui/receiverwait.h"
#include "text_answers.h"
#include "text_gnss_base.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/unitcodes.h"

namespace {

QString textOf(const BaseDoubt &doubt, const CSurveyUtility &units)
{
    const auto length = [&](double metres) { return units.FormatDistance(metres, false, unit::Metre); };
    switch (doubt.kind) {
    case BaseDoubt::NoOwnPosition:
        return CLoadStr(text::BaseHasNoOwnPosition);
    case BaseDoubt::TooFar:
        return CLoadStr(text::BaseTooFar).arg(doubt.misfit.distance / 1000, 0, 'f', 3);
    case BaseDoubt::Far:
        return CLoadStr(text::BaseIsFar).arg(length(doubt.misfit.distance));
    case BaseDoubt::HeightDiffers:
        break;
    }
    return CLoadStr(text::BaseHeightDiffers).arg(length(doubt.misfit.rise));
}

/// Records the site with the antenna as it is now.
bool recordAgain(GnssDesk &desk, BaseSite &site)
{
    // An averaged mark was reckoned down from the antenna, with the height that was wrong.
    if (site.isAveraged || !desk.recordBaseAgain(site))
        return false;
    site.antennaHeight = desk.gnss.Config.GetAntennaHeight(HeightToPhaseCentre);
    return true;
}

bool startAgain(GnssDesk &desk)
{
    G2 &gnss = desk.gnss;
    return gnss.Site && recordAgain(desk, *gnss.Site)
        && RunReceiverTask(gnss, g2tasks::setUpCorrectionLink(g2tasks::linkOf(gnss.Config.Profile)));
}

} // namespace

bool ConfirmBaseSite(GnssDesk &desk, const QString &title, BaseSite &site)
{
    G2 &gnss = desk.gnss;
    if (!gnss.Base().misfitOf(site.mark) && gnss.IsConnected() && !RunReceiverTask(gnss, g2tasks::measureOwnPosition()))
        return false;
    for (const BaseDoubt &doubt : gnss.Base().doubtsAbout(site.mark, site.answered)) {
        CPrompt prompt(title);
        const QString text = textOf(doubt, desk.host.Units());
        if (doubt.isRefused()) {
            prompt.ShowMessage(text);
            return false;
        }
        if (!prompt.AskYesNo(text, 0, {}, CLoadStr(text::BaseUseAnyway), CLoadStr(text::BaseCheckAgain)))
            return false;
        site.answered.push_back(doubt);
    }
    return true;
}

bool MayStartOnSite(GnssDesk &desk, const QString &title)
{
    std::optional<BaseSite> &site = desk.gnss.Site;
    if (!site)
        return true;
    const bool isOldAverage = site->isAveraged && !desk.gnss.Base().hasHeightOf(*site);
    if (isOldAverage) {
        site.reset();
        CPrompt(title).ShowMessage(CLoadStr(text::BaseAverageIsOld));
        return false;
    }
    return ConfirmBaseSite(desk, title, *site) && (desk.gnss.Base().hasHeightOf(*site) || recordAgain(desk, *site));
}

void FollowAntenna(GnssDesk &desk)
{
    G2 &gnss = desk.gnss;
    if (!gnss.IsConnected() || !gnss.Base().isOutdated())
        return;
    const bool isStarted = startAgain(desk);
    const BaseCheck base = gnss.Base();
    if (isStarted || (base.isSending() && !base.isOutdated())) // its last wait may have been cut short
        return PassingNotice::say(CLoadStr(text::BaseFollowedAntenna));
    gnss.Site.reset();
    if (!base.isRunning() || RunReceiverTask(gnss, g2tasks::closeCorrectionLink())) // else it has told why
        CPrompt(CLoadStr(text::KindBase)).ShowMessage(CLoadStr(text::BaseMustBeSetUp));
}

bool AskToStartAgain()
{
    return CPrompt(CLoadStr(text::KindBase))
        .AskYesNo(
            CLoadStr(text::BaseMustBeStarted), 1, {}, CLoadStr(text::BaseStartAgain), CLoadStr(text::BaseStartLater));
}
