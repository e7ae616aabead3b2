#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

#include <optional>

class AutomapObjectQM;
class CEdFcfDoc;
class CEditEx;
class CSvPnts;
class CodeRows;
class GridView;

/// Lets the surveyor choose a code; an empty one stands for none, and nothing for no choice.
using CodeChooser = std::function<std::optional<QString>(const QString &present)>;

/// Puts a code with the usual look into the list and its file. Null: the surveyor was told why not.
AutomapObjectQM *addCodeToList(CEdFcfDoc &codes, const QString &code);

/// Whether to add a code that the list lacks is asked once. `use` is the text for leaving it out. False: the surveyor
/// wants another code.
bool confirmNewCode(CEdFcfDoc &codes, const QString &title, const QString &code, int use, QStringList &leftOut);

/// The project's codes: one is typed, with completion, or tapped. Codes are made, changed and deleted here too.
class CDlgAutomapList : public CXGDialog {
public:
    /// Both borrowed. The library is the file that the project's list was copied from.
    CDlgAutomapList(CEdFcfDoc &codes, const CSvPnts &points, const QString &library, QWidget *parent);

    /// After Ok, code() is the choice.
    int DoModalWithCode(const QString &code);
    QString code() const;

    bool asksForNewCodes = true;
    QStringList ignoredCodes; // grows with the answers
    bool showsUsedOnly = false; // the surveyor may change it

protected:
    void OnOK() override;

private:
    QWidget *makeButtons();
    void FillGrid();
    void showRows(const QString &letters);
    /// Puts it into the field, and all codes into the list.
    void showCode(const QString &code);
    void select(const AutomapObjectQM *entry);
    void AutoComplete(const QString &text);
    void takeRow(int row);
    AutomapObjectQM *selected() const;
    bool CheckTypedCode();
    void newCode();
    void addCode(const QString &name);
    void editCode();
    void deleteCode();
    void removeFromList(const QString &code);

    CEdFcfDoc &m_codes;
    const CSvPnts &m_points;
    std::vector<AutomapObjectQM *> m_listed; // before the typed letters narrow them down
    QStringList m_unlisted; // codes that points have all the same
    QString m_typed; // without what completion added
    bool m_isSelecting = false; // it is not the surveyor who selects a row
    CodeRows *m_rows;
    CEditEx *m_field;
    GridView *m_grid;
    CBtn *m_edit = nullptr;
    CBtn *m_delete = nullptr;
    CBtn *m_usedOnly = nullptr;
};
