#include "totalstation/protocols/basic/basic.h"

#include "foundation/text.h"
#include "text_totalstation.h"
#include "totalstation/protocols/fields.h"
#include "totalstation/protocols/values.h"
#include <QMap>

namespace t2 {

namespace {

using Word = T2EDMConfig::Word;

bool isW800(Driver &driver) { return driver.record().id == model::BasicW800; }

} // namespace

std::pair<QByteArray, bool> Basic::completeObservation(Driver &driver)
{
    if (driver.record().completeObservation.isSent())
        return Protocol::completeObservation(driver);
    // Each kind of target has a group of four EDM modes. In the fourth, the instrument sends its measurements
    // continuously.
    const QByteArrayList commands{"02020\n", "02022\n", "02023\n", "a"};
    const QByteArray command = commands.value(driver.settings.edmMode % commands.size());
    if (command != commands.last())
        return {command, true};
    driver.record().edmRead.set({}, Slot::Unsent);
    return {command, false};
}

Outcome Basic::afterEDMModeSet(Driver &driver)
{
    if (isW800(driver))
        driver.record().edmRead.set("e");
    return {};
}

Outcome Basic::GetEDMConfig(Driver &driver)
{
    if (!isW800(driver))
        return {};
    const Outcome error = driver.SendCommand({"03010\n"});
    return error ? error : driver.SendCommand({"f"});
}

Outcome Basic::SetEDMConfig(Driver &driver, const T2EDMConfig &config)
{
    const T2EDMConfig known = driver.state.edmConfig;
    const auto &words = config.words;
    const auto differs = [&](Word word) { return words[word] != known.words[word]; };
    const std::pair<bool, QByteArray> changes[] = {
        {differs(Word::AtmosphereMode) || differs(Word::Refraction) || differs(Word::Compensator),
            compose("Setting1:%d:2:1:%d:%d\n", words[Word::AtmosphereMode], words[Word::Refraction],
                words[Word::Compensator])},
        {config.ppm != known.ppm, compose("02341\n%+04.0f", config.ppm)},
        {config.temperatureCelsius != known.temperatureCelsius, compose("02321\n%+03.0f", config.temperatureCelsius)},
        {config.pressureHectopascals != known.pressureHectopascals,
            compose("02331\n%04.0f", config.pressureHectopascals)},
        {differs(Word::Plummet),
            words[Word::Plummet] > 0 ? compose("02215\n%03d\n", words[Word::Plummet]) : "02211\n"}};
    for (const auto &[isChanged, command] : changes)
        if (auto error = isChanged && isW800(driver) ? driver.SendCommand({command}) : Outcome())
            return error;
    driver.state.edmConfig = config;
    return {};
}

Outcome Basic::setCircle(Driver &driver, double angle)
{
    return driver.SendCommand({"01031\n" + packedText(angle) + '\n'});
}

void Basic::afterLevelStopped(DriverState &state) { state.edmConfig.words[Word::Plummet] = 0; }

void Basic::finishInfo(Driver &driver)
{
    if (const QString name = GetModelNameFromCode(); !name.isEmpty())
        driver.state.info[0] = name;
    if (const QString version = GetVersionText(); !version.isEmpty())
        driver.state.info[2] = version;
}

QString Basic::GetModelNameFromCode() const
{
    const QMap<QString, QString> names{{"33571.72.83", "W-822EX/W-823EX"}, {"33573.74.84", "W-825EX/W-835EX"},
        {"33551.61.62.81.85", "W-822NX/W-823NX"}, {"33552.53.54.55.63.64.82", "W-825NX/W-835NX"}};
    return names.contains(m_modelCode) ? CLoadStr(text::T2InfoModel) + names[m_modelCode] : QString();
}

QString Basic::GetVersionText() const
{
    if (m_version.isEmpty())
        return {};
    return CLoadStr(text::T2InfoVersion) + QString(m_version).replace(u'\t', u' ').replace("  ", " ");
}

} // namespace t2
