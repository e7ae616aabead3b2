#pragma once

#include "project/settings/programsettings.h"

#include <QVariant>

#include <list>

class CSurveyUtility;

/// The branches that the settings dialog shows.
enum class SettingsPage { AllBranches = 0, Staking = 1, AlignmentStaking = 2, Labels = 3 };

/// One value of the settings dialog. It is known by the number of its label.
struct SettingRow {
    enum Kind { Switch, Choice, WholeNumber, Number, Text, PointName };
    struct Entry {
        QString text;
        int value;
        bool operator==(const Entry &) const = default;
    };

    int label = 0;
    int info = 0; ///< the text that explains it
    Kind kind = Switch;
    /// A bool for a switch, the entry's value for a choice, else the text.
    std::function<QVariant()> value;
    /// Takes what the surveyor entered; a value that is refused changes nothing.
    std::function<std::optional<Failure>(const QVariant &)> take;
    std::function<QList<Entry>()> entries = {};
    std::function<bool()> isShown = [] { return true; };
    std::function<bool()> isEnabled = [] { return true; };
};

struct SettingBranch {
    int label = 0;
    SettingsPage page = SettingsPage::AllBranches; ///< on which it is shown alone
    std::list<SettingRow> rows = {};
};

/// What can be changed for this run of the program only.
struct MapSwitches {
    bool showsScaleBar = true;
    bool picksPoints = true;
    bool picksLines = true;
};

/// All rows of the program's settings, working on a copy: nothing changes until the copy is taken over.
class SettingsSheet {
public:
    /// The units are the open project's and are borrowed. `languages` are the paths of the language libraries.
    SettingsSheet(const ProgramSettings &settings, const MapSwitches &map, const CSurveyUtility &units,
        const QStringList &languages);
    SettingsSheet(const SettingsSheet &) = delete;

    ProgramSettings settings;
    MapSwitches map;
    /// What a subject does with values of its own once the sheet is accepted.
    std::vector<std::function<void()>> whenAccepted;

    const std::list<SettingBranch> &branches() const { return m_branches; }
    /// The row of that label, which must be one of the sheet's.
    SettingRow &row(int label);

    struct Refusal {
        int label;
        QString text;
    };
    /// Looks at values that must fit each other, and brings the copy into the form in which it is saved.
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
