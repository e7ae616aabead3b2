#pragma once

#include "project/settings/programsettings.h"

#include <QVariant>

#include <list>

class CSurveyUtility;

/// What the settings dialog shows: all branches, or only one of them.
enum class SettingsPage { AllBranches = 0, Staking = 1, AlignmentStaking = 2, Labels = 3 };

/// A row of the settings dialog. It is identified by the number of its label.
struct SettingRow {
    enum Kind { Switch, Choice, WholeNumber, Number, Text, PointName };
    struct Entry {
        QString text;
        int value;
        bool operator==(const Entry &) const = default;
    };

    int label = 0;
    int info = 0; ///< number of the text that explains the row; 0 for none
    Kind kind = Switch;
    /// Returns a bool for a switch, the value of the entry for a choice, and otherwise a text.
    std::function<QVariant()> value;
    /// Stores what the surveyor has entered. If the value is refused, returns the reason and changes nothing.
    std::function<std::optional<Failure>(const QVariant &)> take;
    std::function<QList<Entry>()> entries = {};
    std::function<bool()> isShown = [] { return true; };
    std::function<bool()> isEnabled = [] { return true; };
};

struct SettingBranch {
    int label = 0;
    SettingsPage page = SettingsPage::AllBranches; ///< the page that shows only this branch, if any
    std::list<SettingRow> rows = {};
};

/// Settings that last only until the program ends.
struct MapSwitches {
    bool showsScaleBar = true;
    bool picksPoints = true;
    bool picksLines = true;
};

/// All rows of the program's settings. They change only a copy, which the caller takes over when the surveyor accepts.
class SettingsSheet {
public:
    /// Borrows `units`, those of the open project. `languages` are the paths of the language libraries.
    SettingsSheet(const ProgramSettings &settings, const MapSwitches &map, const CSurveyUtility &units,
        const QStringList &languages);
    SettingsSheet(const SettingsSheet &) = delete;

    ProgramSettings settings;
    MapSwitches map;
    /// Functions that the caller runs once the surveyor has accepted, for values that a subject stores itself.
    std::vector<std::function<void()>> whenAccepted;

    const std::list<SettingBranch> &branches() const { return m_branches; }
    /// Returns the row with this label, which must exist.
    SettingRow &row(int label);

    struct Refusal {
        int label;
        QString text;
    };
    /// Checks values that depend on each other, and brings the copy into the form in which it is saved. Returns the row
    /// that is wrong, or nullopt.
    [[nodiscard]] std::optional<Refusal> finish();

private:
    struct Listed {
        int text;
        int value;
    };
    void addBranch(int label, SettingsPage page = SettingsPage::AllBranches);
    SettingRow &add(SettingRow row);
    SettingRow &addSwitch(int label, bool &value, int info = 0);
    template <class Value> SettingRow &addChoice(int label, Value &value, std::vector<Listed> listed, int info = 0);
    SettingRow &addWhole(int label, int &value, int lowest, int highest, int info = 0);
    SettingRow &addAboveZero(int label, double &value, int decimals, int info = 0);
    SettingRow &addText(int label, QString &value, SettingRow::Kind kind, int info = 0);

    void addDisplay();
    void addOperation();
    void addPointNames();
    void addLabels();
    void addDefaultUnits();
    void addDefaultLengths();
    void addDefaultAngles();
    void addTotalStation();
    void addGnss();
    void addStaking(const CSurveyUtility &units);
    void addStakingReferences();
    void addStakingSwitches();
    void addAlignmentStaking(const CSurveyUtility &units);
    void addSystem(const QStringList &languages);

    std::list<SettingBranch> m_branches;
};
