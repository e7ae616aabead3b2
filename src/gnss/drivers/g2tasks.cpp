#include "gnss/drivers/g2tasks.h"

#include "foundation/text.h"
#include "text_gnss.h"
#include "text_gnss_base.h"

namespace {

/// Reports a failure if a base did not confirm that it has stopped: it may continue to send its position, and to report
/// it as measured.
G2Verdict warnIfBaseMayStillRun(G2Base &driver, G2Verdict verdict)
{
    if (verdict != G2Verdict::Cancelled && !isAccepted(verdict)
        && driver.Setup().InstrumentType == InstrumentKind::GnssReference)
        driver.ReportFailure(CLoadStr(text::BaseNotEnded));
    return verdict;
}

/// Shows for a second that the link is ready.
G2Verdict done(G2Base &driver)
{
    driver.Progress(CLoadStr(text::LinkReady));
    return driver.Pause(1000) ? G2Verdict::Accepted : G2Verdict::Cancelled;
}

} // namespace

G2Task g2tasks::connectReceiver()
{
    return {CLoadStr(text::ConnectReceiverTitle), CLoadStr(text::LookingForReceiver),
        CLoadStr(text::ReceiverNotConnected), [](G2Base &driver) { return driver.ConnectReceiver(); }};
}

G2Task g2tasks::setUpCorrectionLink(const G2LinkRequest &request)
{
    const bool isRadio = request.Task == G2LinkTask::ReadRadio || request.Task == G2LinkTask::WriteRadio;
    return {isRadio ? CLoadStr(text::RadioTitle) : CLoadStr(text::SetUpCorrectionLinkTitle),
        CLoadStr(text::SettingUpCorrectionLink), CLoadStr(text::CorrectionLinkNotSetUp),
        [request, isRadio](G2Base &driver) {
            const int linkBefore = driver.State().LinkState;
            const bool isBase = request.Task == G2LinkTask::Reference;
            const G2Verdict verdict = isBase ? driver.BecomeBase(request) : driver.SetupCorrectionLink(request);
            if (!isAccepted(verdict)) {
                driver.Progress(CLoadStr(text::ModemNotInitialised));
                if (!isBase)
                    driver.CloseCorrectionLink();
                else if (driver.State().Given)
                    driver.Notify(CLoadStr(text::KindBase), CLoadStr(text::BaseNotEnded));
                return verdict;
            }
            driver.ClearCorrection();
            if (isRadio) // a radio's task starts neither a rover nor a base
                driver.SetLinkState(linkBefore);
            else if (driver.Setup().Profile.CorrectionMode == LinkNone)
                driver.SetLinkState(LinkIsClosed);
            const G2Verdict shown = done(driver);
            if (!isBase || driver.Setup().Profile.CorrectionMode == LinkInternet)
                return shown;
            driver.Progress(CLoadStr(text::BaseStarts));
            return driver.Pause(5000) ? G2Verdict::Accepted : G2Verdict::Cancelled;
        }};
}

G2Task g2tasks::queryLogging()
{
    return {CLoadStr(text::RawDataLogging), CLoadStr(text::AskingReceiver), {}, [](G2Base &driver) {
                driver.GetCurrentLogFileName();
                return G2Verdict::Accepted;
            }};
}

G2Task g2tasks::queryReceiverInfo()
{
    return {CLoadStr(text::ReceiverInformationTitle), CLoadStr(text::AskingReceiver), {}, [](G2Base &driver) {
                constexpr int answersTakeMs = 2000; // the answers arrive one by one
                const G2Verdict verdict = driver.QueryReceiverInfo();
                if (verdict == G2Verdict::NotSupported)
                    return G2Verdict::Accepted; // only the model can be shown
                return driver.Pause(answersTakeMs) ? verdict : G2Verdict::Cancelled;
            }};
}

G2Task g2tasks::queryConstellations()
{
    return {CLoadStr(text::ConstellationsTitle), CLoadStr(text::AskingReceiver), CLoadStr(text::ConstellationsNotRead),
        [](G2Base &driver) {
            int systems = 0;
            const G2Verdict verdict = driver.QueryConstellations(systems);
            if (isAccepted(verdict))
                driver.SetSelectedConstellations(systems);
            return verdict;
        }};
}

G2Task g2tasks::setConstellations(int systems)
{
    return {CLoadStr(text::ConstellationsTitle), CLoadStr(text::AskingReceiver), CLoadStr(text::ConstellationsRefused),
        [systems](G2Base &driver) {
            const G2Verdict verdict = driver.SetConstellations(systems);
            if (isAccepted(verdict))
                driver.SetSelectedConstellations(systems);
            return verdict;
        }};
}

G2Task g2tasks::closeCorrectionLink()
{
    return {CLoadStr(text::CloseCorrectionLinkTitle), CLoadStr(text::ClosingCorrectionLink), {},
        [](G2Base &driver) { return warnIfBaseMayStillRun(driver, driver.BecomeRover()); }};
}

G2Task g2tasks::measureOwnPosition()
{
    return {CLoadStr(text::BaseMeasuresTitle), CLoadStr(text::BaseMeasures), {},
        [](G2Base &driver) { return warnIfBaseMayStillRun(driver, driver.MeasureOwnPosition()); }};
}

G2LinkRequest g2tasks::linkOf(const structProfileG2 &profile)
{
    const structReferenceG2 &base = profile.Reference;
    const bool isReference = profile.GNSSMode == InstrumentKind::GnssReference;
    return {isReference ? G2LinkTask::Reference : G2LinkTask::Rover, std::nullopt, base.ReferenceLatitude,
        base.ReferenceLongitude, base.ReferenceHeight, base.ReferenceID};
}

G2Task g2tasks::readSourceTable(bool throughReceiver)
{
    return {CLoadStr(text::NtripTitle), CLoadStr(text::ReadingSourceTable), CLoadStr(text::SourceTableNotRead),
        [throughReceiver](G2Base &driver) { return driver.RequestSourceTable(throughReceiver); }};
}

G2Task g2tasks::connectMountpoint()
{
    return {CLoadStr(text::NtripTitle), CLoadStr(text::ConnectingMountpoint), CLoadStr(text::MountpointNotConnected),
        [](G2Base &driver) {
            const structNtripG2 &caster = driver.Setup().Profile.Ntrip;
            const G2Verdict verdict = driver.ConnectMountpoint(
                caster.NTRIPCasterMountpoint, caster.NTRIPCasterFormat, caster.NTRIPCasterNMEA);
            if (isAccepted(verdict))
                driver.ClearCorrection();
            return verdict;
        }};
}

G2Task g2tasks::formatStorage()
{
    return {CLoadStr(text::FormatStorageTitle), CLoadStr(text::FormattingStorage), CLoadStr(text::StorageNotFormatted),
        [](G2Base &driver) { return driver.FormatStorage(); }};
}

G2Task g2tasks::configureLBand(const QString &title)
{
    return {title, CLoadStr(text::SettingLBandService), CLoadStr(text::ConfigurationProblem), [](G2Base &driver) {
                const G2Verdict verdict = driver.ConfigureLBand();
                return isAccepted(verdict) ? done(driver) : verdict;
            }};
}

G2Task g2tasks::queryLBand(const QString &title)
{
    return {title, CLoadStr(text::ReadingLBandService), CLoadStr(text::ConfigurationProblem), [](G2Base &driver) {
                const G2Verdict verdict = driver.QueryLBand();
                return isAccepted(verdict) ? done(driver) : verdict;
            }};
}
