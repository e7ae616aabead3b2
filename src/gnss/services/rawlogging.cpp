#include "gnss/services/rawlogging.h"

#include "foundation/text.h"
#include "gnss/viewmodels/choices.h"
#include "text_gnss.h"
#include "text_gnss_services.h"
#include <QLocale>
#include <QRegularExpression>

namespace {

constexpr int rateBits = 11;
constexpr int settlingMs = 1000;

bool isSameLog(const QString &file, const QString &name)
{
    return file.section(u'.', 0, 0).compare(name.section(u'.', 0, 0), Qt::CaseInsensitive) == 0;
}

G2Verdict refuse(G2Base &driver, int why)
{
    driver.ReportFailure(CLoadStr(why));
    return G2Verdict::Refused;
}

G2Task logTask(int failure, G2Receiver::Operation operation)
{
    return {CLoadStr(text::LogTitle), CLoadStr(text::AskingReceiver), failure ? CLoadStr(failure) : QString(),
        std::move(operation)};
}

} // namespace

ChoiceList RawLogging::rates() const
{
    std::vector<ChoiceList::Choice> offered;
    for (int bit = 0; bit < rateBits; ++bit) {
        if (m_model.LogRates & 1 << bit)
            offered.push_back({CLoadStr(text::LogEvery50Ms + bit), 1 << bit});
    }
    return nearestChoice(std::move(offered), m_kept.RawLoggingRate);
}

ChoiceList RawLogging::formats() const
{
    std::vector<ChoiceList::Choice> offered{
        {m_model.NativeFormatName, OwnFormat}, {QStringLiteral("RINEX2"), Rinex2}, {QStringLiteral("RINEX3"), Rinex3}};
    std::erase_if(offered, [this](const auto &entry) { return !(m_model.RawFormats & entry.data); });
    return m_model.RawFormats == OwnFormat ? ChoiceList() : nearestChoice(std::move(offered), format);
}

G2Task RawLogging::readState(bool isAfterAction)
{
    m_found = std::make_shared<Found>();
    return logTask(0, [found = m_found, isAfterAction](G2Base &driver) {
        const ReceiverModelRecord &model = driver.Setup().Model;
        if (bool isOn = false; model.LogAutoStart && isAccepted(driver.GetLogAutoStart(isOn)))
            found->autoStart = isOn;
        if (model.LogCurrentFile && (!isAfterAction || driver.Pause(settlingMs)))
            found->isAnswered = isAccepted(driver.GetCurrentLogFile(found->name));
        if (found->isAnswered)
            driver.SetCurrentLogFile(found->name);
        return G2Verdict::Accepted;
    });
}

RawLogging::Controls RawLogging::UpdateLoggingState()
{
    const bool reportsMissingMedium = m_model.has(Trait::MissingMedium);
    Controls controls;
    if (!m_model.LogCurrentFile) {
        controls.isLogging = m_kept.RawLoggingActive;
        controls.name = controls.isLogging ? m_kept.RawLoggingFilename : QString();
    } else if (m_found->isAnswered || reportsMissingMedium || m_model.has(Trait::NamesItsLogs)) {
        controls.name = m_found->name;
        controls.isLogging = m_found->isAnswered && !controls.name.isEmpty();
    } else {
        controls.name = m_gnss.DriverState().CurrentLogFile;
        controls.isLogging = !controls.name.isEmpty();
    }
    controls.mayChooseRate = !controls.isLogging;
    controls.mayName = !controls.isLogging && m_model.LogFileNameLength != 0 && !m_model.has(Trait::NamesItsLogs);
    controls.mayFormat = !reportsMissingMedium && !(m_model.has(Trait::NamesItsLogs) && controls.isLogging);
    const bool lacksFlash = reportsMissingMedium && controls.name.contains(QLatin1String("flash"));
    const bool lacksCard = reportsMissingMedium ? controls.name.contains(QLatin1String("sd-card"))
                                                : m_model.has(Trait::NamesItsLogs) && controls.name.isEmpty();
    if (!controls.isLogging && (lacksFlash || lacksCard))
        return {false, CLoadStr(lacksFlash ? text::LogNoFlash : text::LogNoCard), false, false, false, false, false};
    if (m_model.has(Trait::NamesRinexLogs)) {
        if (controls.name == QLatin1String("RINEX"))
            format = Rinex3;
        controls.mayName &= format == OwnFormat;
    }
    return controls;
}

std::optional<RawLogging::NameProblem> RawLogging::ValidateLogName(const QString &name) const
{
    if (m_model.LogFileNameLength == 0)
        return std::nullopt;
    if (name.isEmpty())
        return NameProblem{CLoadStr(text::LogNameMissing)};
    if (name.size() > m_model.LogFileNameLength)
        return NameProblem{CLoadStr(text::LogNameTooLong).arg(m_model.LogFileNameLength)};
    static const QRegularExpression other(QStringLiteral("[^0-9A-Za-z_-]"));
    if (const qsizetype faulty = name.indexOf(other); faulty >= 0)
        return NameProblem{CLoadStr(text::LogNameCharacters), faulty};
    return std::nullopt;
}

bool RawLogging::isNameTaken(const QString &name) const
{
    const G2DataFileList files = m_gnss.DriverState().Files;
    return std::ranges::any_of(files.List, [&name](const G2DataFile &file) { return isSameLog(file.Name, name); });
}

bool RawLogging::isTooSlowForTagging(int rate) const
{
    return m_gnss.Settings.GPSPositionTagging && G2Base::LogRateToMilliseconds(rate) > 1000;
}

G2Task RawLogging::start(const QString &name, int rate) const
{
    return logTask(text::LogNotStarted,
        [name, rate, format = format](G2Base &driver) { return driver.StartRawLogging(name, rate, format); });
}

G2Task RawLogging::stop(const QString &name) const
{
    return logTask(text::LogNotStopped, [name](G2Base &driver) { return driver.StopRawLogging(name); });
}

void RawLogging::remember(bool isLogging, const QString &name)
{
    if (m_model.LogCurrentFile)
        return;
    m_kept.RawLoggingActive = isLogging;
    m_kept.RawLoggingFilename = isLogging ? name : QString();
    m_gnss.ProfileChanged();
}

G2Task RawLogging::setAutoStart(bool on)
{
    return logTask(text::ConfigurationProblem, [on](G2Base &driver) { return driver.SetLogAutoStart(on); });
}

G2Task RawLogging::listFiles()
{
    return logTask(text::LogFilesNotRead, [](G2Base &driver) { return driver.ListLoggedFiles(); });
}

G2Task RawLogging::deleteFiles(const QString &name) const
{
    return unlessRunning(
        logTask(text::LogNotDeleted, [name](G2Base &driver) { return driver.DeleteLoggedFiles(name); }), name);
}

G2Task RawLogging::formatStorage() const { return unlessRunning(g2tasks::formatStorage(), QStringLiteral("*")); }

G2Task RawLogging::unlessRunning(G2Task task, const QString &name) const
{
    task.operation = [destroy = task.operation, name, kept = m_kept](G2Base &driver) {
        const ReceiverModelRecord &model = driver.Setup().Model;
        QString running = kept.RawLoggingFilename;
        bool isLogging = kept.RawLoggingActive;
        if (model.LogCurrentFile) {
            running.clear();
            const G2Verdict asked = driver.GetCurrentLogFile(running);
            const bool isIdle = asked == G2Verdict::Refused && model.has(Trait::NamesItsLogs);
            if (!isAccepted(asked) && !isIdle)
                return refuse(driver, text::LogStateUnknown);
            isLogging = !isIdle && !running.isEmpty();
        }
        if (isLogging && (name == u'*' || running.isEmpty() || isSameLog(running, name)))
            return refuse(driver, text::LogIsRunning);
        return destroy(driver);
    };
    return task;
}

QStringList logFileTexts(const G2DataFile &file)
{
    const bool isDated = file.Date.date().year() > 1980;
    return {file.Name, file.Size < 0 ? QString() : CLoadStr(text::LogFileSizeValue).arg(file.Size),
        isDated ? QLocale::system().toString(file.Date.date(), QLocale::ShortFormat) : QString(),
        isDated ? file.Date.time().toString(QStringLiteral("HH:mm:ss")) : QString()};
}
