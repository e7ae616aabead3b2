#pragma once

#include "foundation/failure.h"
#include "gnss/viewmodels/choices.h"
#include <functional>

/// A setting of a radio or a correction service: a list, a switch, an entry field, or a text that cannot be changed.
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

/// Rows are rebuilt after each change. Their number and kinds must then stay the same, so rows that do not apply are
/// hidden.
struct SettingGroup {
    QString title;
    std::vector<ReceiverSettingRow> rows;
};
using SettingGroups = std::vector<SettingGroup>;

/// Functions that create rows. A row refers to the setting that was passed, which must outlive it.
namespace settingrows {

using Choices = std::vector<ChoiceList::Choice>;

ReceiverSettingRow list(const QString &label, Choices entries, int current, std::function<void(int)> choose);
ReceiverSettingRow list(const QString &label, Choices entries, int &setting);
ReceiverSettingRow toggle(const QString &label, bool &setting);
ReceiverSettingRow bit(const QString &label, int &mask, int bit);
/// An entry field for a number. A unit typed after the number is ignored.
ReceiverSettingRow number(
    const QString &label, const QString &shown, std::function<std::optional<Failure>(double)> take);
/// An entry field that shows `setting` multiplied by `factor`.
ReceiverSettingRow number(const QString &label, double &setting, double factor, int decimals);
ReceiverSettingRow wholeNumber(const QString &label, int &setting, bool isZeroBlank = false);
/// Returns choices for the whole numbers from `first` to `last`.
Choices numbers(int first, int last);
/// Returns choices with these texts; their values count from 0.
Choices named(std::initializer_list<int> texts);

} // namespace settingrows
