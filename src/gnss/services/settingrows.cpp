#include "gnss/services/settingrows.h"

#include "foundation/text.h"
#include "foundation/writtennumbers.h"
#include "text_gnss_services.h"
#include <QRegularExpression>

namespace {

Failure noNumber(const QString &typed) { return {CLoadStr(text::SettingNeedsNumber).arg(typed)}; }

} // namespace

ReceiverSettingRow ReceiverSettingRow::shownIf(bool condition) &&
{
    isShown = condition;
    return std::move(*this);
}

ReceiverSettingRow ReceiverSettingRow::lockedIf(bool condition) &&
{
    isLocked = condition;
    return std::move(*this);
}

ReceiverSettingRow settingrows::list(
    const QString &label, Choices entries, int current, std::function<void(int)> choose)
{
    return {.label = label, .choices = choices(std::move(entries), current), .choose = std::move(choose)};
}

ReceiverSettingRow settingrows::list(const QString &label, Choices entries, int &setting)
{
    return list(label, std::move(entries), setting, [&setting](int value) { setting = value; });
}

ReceiverSettingRow settingrows::toggle(const QString &label, bool &setting)
{
    return {.label = label, .isOn = setting, .toggle = [&setting](bool isOn) { setting = isOn; }};
}

ReceiverSettingRow settingrows::bit(const QString &label, int &mask, int bit)
{
    const auto set = [&mask, bit](bool isOn) { mask = isOn ? mask | bit : mask & ~bit; };
    return {.label = label, .isOn = (mask & bit) != 0, .toggle = set};
}

ReceiverSettingRow settingrows::number(
    const QString &label, const QString &shown, std::function<std::optional<Failure>(double)> take)
{
    const auto enter = [take = std::move(take)](const QString &typed) -> std::optional<Failure> {
        static const QRegularExpression form(QStringLiteral(R"(^\s*([-+]?\d{0,10}\.?\d+)\s*(?:[A-Za-z].*)?$)"));
        const QString digits = form.match(withDecimalPoints(typed)).captured(1);
        return digits.isEmpty() ? noNumber(typed) : take(digits.toDouble());
    };
    return {.label = label, .text = shown, .enter = enter};
}

ReceiverSettingRow settingrows::number(const QString &label, double &setting, double factor, int decimals)
{
    return number(label, QString::number(setting * factor, 'f', decimals), [&setting, factor](double typed) {
        setting = typed / factor;
        return std::nullopt;
    });
}

ReceiverSettingRow settingrows::wholeNumber(const QString &label, int &setting, bool isZeroBlank)
{
    const auto enter = [&setting, isZeroBlank](const QString &typed) -> std::optional<Failure> {
        bool isNumber = false;
        const int value = typed.toInt(&isNumber);
        if (!isNumber && !(isZeroBlank && typed.trimmed().isEmpty()))
            return noNumber(typed);
        setting = value;
        return std::nullopt;
    };
    const QString shown = isZeroBlank && setting == 0 ? QString() : QString::number(setting);
    return {.label = label, .text = shown, .enter = enter, .isDigits = true};
}

settingrows::Choices settingrows::numbers(int first, int last)
{
    Choices entries;
    for (int number = first; number <= last; ++number)
        entries.push_back({QString::number(number), number});
    return entries;
}

settingrows::Choices settingrows::named(std::initializer_list<int> texts)
{
    Choices entries;
    for (const int name : texts)
        entries.push_back({CLoadStr(name), int(entries.size())});
    return entries;
}
