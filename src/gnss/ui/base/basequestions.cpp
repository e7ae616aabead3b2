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

#include <QScopedValueRollback>

namespace {

constexpr double sameHeightMetres = 0.0005;

bool ask(const QString &title, const QString &text, bool yesIsDefault, int yes, int no)
{
    return CPrompt(title).AskYesNo(text, yesIsDefault, {}, CLoadStr(yes), CLoadStr(no)) == 1;
}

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

/// Records the site with the antenna and the point as they are now.
bool recordAgain(GnssDesk &desk, BaseSite &site)
{
    // An averaged mark was reckoned down from the antenna, with the height that was wrong.
    if (site.isAveraged)
        return false;
    const auto point = pointOf(site, desk.host); // not while another project is open
    BaseSite recorded = site;
    recorded.point = point ? std::optional(point->record) : std::nullopt;
    if (!desk.recordBaseAgain(recorded))
        return false;
    if (point)
        site.point = point->record;
    site.antennaHeight = desk.gnss.Config.GetAntennaHeight(HeightToPhaseCentre);
    return true;
}

/// False: the surveyor wants to set the base up anew.
bool keepsWithoutPoint(const QString &title, BaseSite &site)
{
    const QString question = CLoadStr(text::BasePointIsGone).arg(site.point->name);
    if (!ask(title, question, true, text::BaseKeepPosition, text::BaseSetUpAnew))
        return false;
    site.point.reset();
    return true;
}

bool takesNewPosition(GnssDesk &desk, const QString &title, const SiteNews &news)
{
    const bool isCorrected = news.kind == SiteNews::Corrected;
    if (isCorrected && !news.isFar())
        return true;
    const QString length = desk.host.Units().FormatDistance(news.distance, false, unit::Metre);
    const QString question = isCorrected ? CLoadStr(text::BasePointHasMoved).arg(news.point->name, length)
                                         : CLoadStr(text::BaseIsReckonedElsewhere).arg(length);
    return ask(title, question, isCorrected, text::BaseNewPosition, text::BaseKeepPosition);
}

void moveTo(GnssDesk &desk, const SiteNews &news, BaseSite &site)
{
    site.mark = news.mark;
    site.point = news.point;
    site.declined.reset(); // that was about the place before
    site.isAveraged = false;
    site.antennaHeight = undefined; // not recorded yet
    site.grid = gridOf(site.mark, desk.host);
    SetBaseMark(desk, site.mark);
}

/// The receiver's own position tells only whether it stands on another site. False: the base has to be set up anew.
bool isStillThere(GnssDesk &desk, const QString &title)
{
    G2 &gnss = desk.gnss;
    if (!gnss.Site->isOfEarlierConnection)
        return true;
    const auto &point = gnss.Site->point;
    const QString question
        = point ? CLoadStr(text::BaseStillOnPoint).arg(point->name) : CLoadStr(text::BaseStillOnMark);
    if (!ask(title, question, false, text::BaseStandsThere, text::BaseSetUpAnew))
        return false;
    gnss.Site->isOfEarlierConnection = false;
    return true;
}

/// Brings the site to where the project has it by now. False: the surveyor wants to set the base up anew.
bool followProject(GnssDesk &desk, const QString &title)
{
    G2 &gnss = desk.gnss;
    BaseSite site = *gnss.Site;
    const SiteNews news = newsOf(site, desk.host);
    if (news.kind == SiteNews::None)
        return true;
    if (news.kind == SiteNews::Gone) {
        if (!keepsWithoutPoint(title, site))
            return false;
    } else if (takesNewPosition(desk, title, news)) {
        moveTo(desk, news, site);
    } else {
        site.declined = news.mark;
    }
    gnss.Site = site;
    desk.host.SaveSettings();
    return true;
}

/// What was corrected by no more than usual needs no check of where the receiver stands, which would end the base. One
/// that runs since an earlier connection may have been carried on.
bool isSurelyThere(const G2 &gnss)
{
    const auto &given = gnss.DriverState().Given;
    if (!given || given->IsOfEarlierConnection)
        return false;
    const G2DataPosGeod &mark = given->Mark;
    return !SiteNews{.distance = metresBetween(geodeticAt(mark.Latitude, mark.Longitude, mark.Height), gnss.Site->mark)}
                .isFar();
}

bool startAgain(GnssDesk &desk)
{
    G2 &gnss = desk.gnss;
    const QString title = CLoadStr(text::KindBase);
    if (gnss.Config.Profile.CorrectionMode == LinkNone) // another receiver had the link, and this one lacks it
        return false;
    return (isSurelyThere(gnss) || (isStillThere(desk, title) && ConfirmBaseSite(desk, title, *gnss.Site)))
        && recordAgain(desk, *gnss.Site)
        && RunReceiverTask(gnss, g2tasks::setUpCorrectionLink(g2tasks::linkOf(gnss.Config.Profile)));
}

/// It cannot be reached to be started again.
void tellOfLeftBase(GnssDesk &desk)
{
    auto &left = desk.gnss.Left;
    if (!left || !left->site || (isBaseOf(*left, desk.gnss.Config) && desk.gnss.IsReceiverResponding()))
        return;
    const SiteNews news = newsOf(*left->site, desk.host);
    const bool isElsewhere = news.kind == SiteNews::Corrected || news.kind == SiteNews::Reckoned;
    const auto told = std::exchange(left->told, isElsewhere ? std::optional(news.mark) : std::nullopt);
    if (!isElsewhere || (told && isSameMark(*told, news.mark)))
        return;
    desk.host.SaveSettings();
    const int text = news.kind == SiteNews::Corrected ? text::BaseLeftElsewhere : text::BaseLeftReckonedElsewhere;
    CPrompt(CLoadStr(text::KindBase))
        .ShowMessage(CLoadStr(text).arg(desk.host.Units().FormatDistance(news.distance, false, unit::Metre)));
}

bool mayStartNow(GnssDesk &desk, const QString &title)
{
    std::optional<BaseSite> &site = desk.gnss.Site;
    if (!site)
        return true;
    if (!isStillThere(desk, title) || !followProject(desk, title)) {
        site.reset();
        return false;
    }
    const bool isOldAverage = site->isAveraged && !desk.gnss.Base().hasHeightOf(*site);
    if (isOldAverage) {
        site.reset();
        CPrompt(title).ShowMessage(CLoadStr(text::BaseAverageIsOld));
        return false;
    }
    return ConfirmBaseSite(desk, title, *site) && (desk.gnss.Base().hasHeightOf(*site) || recordAgain(desk, *site));
}

void followNow(GnssDesk &desk)
{
    G2 &gnss = desk.gnss;
    if (!gnss.IsReceiverResponding())
        gnss.Left = gnss.LeftByNow();
    tellOfLeftBase(desk);
    if (!gnss.IsReceiverResponding() || !gnss.Base().isOutdated())
        return;
    const bool isMoved = gnss.Site && newsOf(*gnss.Site, desk.host).kind != SiteNews::None;
    const bool isWanted = gnss.Site && followProject(desk, CLoadStr(text::KindBase));
    if (isWanted && !gnss.Base().isOutdated())
        return; // it stays where it is
    const bool isStarted = isWanted && startAgain(desk);
    const BaseCheck base = gnss.Base();
    if (isStarted || (base.isSending() && !base.isOutdated())) // its last wait may have been cut short
        return PassingNotice::say(CLoadStr(isMoved ? text::BaseFollowedPoint : text::BaseFollowedAntenna));
    gnss.Site.reset();
    if (!base.isRunning() || RunReceiverTask(gnss, g2tasks::closeCorrectionLink())) // else it has told why
        CPrompt(CLoadStr(text::KindBase))
            .ShowMessage(CLoadStr(isMoved ? text::BasePositionIsLost : text::BaseMustBeSetUp));
}

} // namespace

bool ConfirmBaseSite(GnssDesk &desk, const QString &title, BaseSite &site)
{
    G2 &gnss = desk.gnss;
    if (!gnss.Base().misfitOf(site.mark) && gnss.IsConnected() && !RunReceiverTask(gnss, g2tasks::measureOwnPosition()))
        return false;
    for (const BaseDoubt &doubt : gnss.Base().doubtsAbout(site.mark, site.answered)) {
        const QString text = textOf(doubt, desk.host.Units());
        if (doubt.isRefused()) {
            CPrompt(title).ShowMessage(text);
            return false;
        }
        if (!ask(title, text, false, text::BaseUseAnyway, text::BaseCheckAgain))
            return false;
        site.answered.push_back(doubt);
    }
    return true;
}

void SetBaseMark(GnssDesk &desk, const GeodeticPosition &mark)
{
    structReferenceG2 &reference = desk.gnss.Config.Profile.Reference;
    reference.ReferenceLatitude = mark.latitude;
    reference.ReferenceLongitude = mark.longitude;
    reference.ReferenceHeight = mark.height;
    desk.host.SaveSettings();
}

bool MayStartOnSite(GnssDesk &desk, const QString &title)
{
    GnssDesk::BaseTalk &talk = desk.baseTalk;
    const QScopedValueRollback open(talk.isOpen, true);
    bool mayStart = true;
    do {
        talk.hasNews = false;
        mayStart = mayStartNow(desk, title);
    } while (mayStart && talk.hasNews);
    return mayStart;
}

void FollowEntries(GnssDesk &desk)
{
    GnssDesk::BaseTalk &talk = desk.baseTalk;
    talk.hasNews = true;
    if (talk.isOpen)
        return;
    const QScopedValueRollback open(talk.isOpen, true);
    while (std::exchange(talk.hasNews, false))
        followNow(desk);
}

void TellOfLeftAntenna(GnssDesk &desk, double heightBefore)
{
    const G2 &gnss = desk.gnss;
    if (gnss.IsReceiverResponding() || !gnss.Left || !isBaseOf(*gnss.Left, gnss.Config))
        return;
    const double height = gnss.Config.GetAntennaHeight(HeightToPhaseCentre);
    const double error = std::abs(height - gnss.Left->given.AntennaHeight);
    if (!(std::abs(height - heightBefore) > sameHeightMetres) || !(error > sameHeightMetres))
        return;
    const QString length = desk.host.Units().FormatDistance(error, false, unit::Metre);
    CPrompt(CLoadStr(text::KindBase)).ShowMessage(CLoadStr(text::BaseLeftWithOldAntenna).arg(length));
}

bool AskToStartAgain()
{
    return CPrompt(CLoadStr(text::KindBase))
        .AskYesNo(
            CLoadStr(text::BaseMustBeStarted), 1, {}, CLoadStr(text::BaseStartAgain), CLoadStr(text::BaseStartLater));
}
