#pragma once

#include "foundation/failure.h"
#include "gnss/viewmodels/choices.h"
#include <functional>

/// One setting of a radio or a correction service: a list, a switch, an entry, or a text that is only shown.
struct ReceiverSettingRow {
    QString label;
    QString text = {};
    ChoiceList choices = {};
    std::function<void(int value)> choose = {};
    bool isOn = false;
    std::function<void(bool isOn)> toggle = {};
    std::function<std::optional<Failure>(const QString &typed)> enter = {};
    bool isDigits = false;
    bool isShown = true;
    bool isLocked = false;

    ReceiverSettingRow shownIf(bool condition) &&;
    ReceiverSettingRow lockedIf(bool condition) &&;
};

/// Rows are made anew after each change. Their number and kinds stay the same then; those that do not apply are hidden.
struct SettingGroup {
    QString title;
    std::vector<ReceiverSettingRow> rows;
};
using SettingGroups = std::vector<SettingGroup>;

/// A row refers to the setting that it was made with, which must outlive it.
namespace settingrows {

using Choices = std::vector<ChoiceList::Choice>;

ReceiverSettingRow list(const QString &label, Choices entries, int current, std::function<void(int)> choose);
ReceiverSettingRow list(const QString &label, Choices entries, int &setting);
ReceiverSettingRow toggle(const QString &label, bool &setting);
ReceiverSettingRow bit(const QString &label, int &mask, int bit);
/// A unit may follow the typed number.
ReceiverSettingRow number(
    const QString &label, const QString &shown, std::function<std::optional<Failure>(double)> take);
/// Shown as so many times the setting.
ReceiverSettingRow number(const QString &label, double &setting, double factor, int decimals);
ReceiverSettingRow wholeNumber(const QString &label, int &setting, bool isZeroBlank = false);
/// The numbers from the first to the last.
Choices numbers(int first, int last);
/// The texts of these numbers, for the values from 0 on.
Choices named(std::initializer_list<int> texts);

} // namespace settingrows
