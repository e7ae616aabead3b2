#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

#include <optional>

class AutomapObjectQM;
class CEdFcfDoc;
class CEditEx;
class CSvPnts;
class CodeRows;
class GridView;

/// Lets the surveyor choose a code. Returns an empty text for no code, and nullopt if nothing was chosen.
using CodeChooser = std::function<std::optional<QString>(const QString &present)>;

/// Adds a code that looks like points without a code to the list and saves the list. If that fails, tells the surveyor
/// why and returns nullptr.
AutomapObjectQM *addCodeToList(CEdFcfDoc &codes, const QString &code);

/// Asks whether to add a code that the list lacks. `use` is the text of the button that uses the code without adding
/// it; for the codes in `leftOut`, that answer was given before. Returns false if the surveyor wants another code.
bool confirmNewCode(CEdFcfDoc &codes, const QString &title, const QString &code, int use, QStringList &leftOut);

/// The list of the project's codes. The surveyor types a code, with completion, or taps one. Codes can also be added,
/// edited and deleted here.
class CDlgAutomapList : public CXGDialog {
public:
    /// Borrows `codes` and `points`. `library` is the file from which the project's list was copied.
    CDlgAutomapList(CEdFcfDoc &codes, const CSvPnts &points, const QString &library, QWidget *parent);

    /// Shows the dialog with this code. If it returns Ok, code() is the choice.
    int DoModalWithCode(const QString &code);
    QString code() const;

    bool asksForNewCodes = true;
    QStringList ignoredCodes; // codes to use without adding them; answers extend this list
    bool showsUsedOnly = false; // the surveyor can change this

protected:
    void OnOK() override;

private:
    QWidget *makeButtons();
    void FillGrid();
    void showRows(const QString &letters);
    /// Shows the code in the field, and all codes in the list.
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
    std::vector<AutomapObjectQM *> m_listed; // all codes, before the typed letters reduce them
    QStringList m_unlisted; // codes that points have but the list lacks
    QString m_typed; // without the letters that completion added
    bool m_isSelecting = false; // the program selects a row, not the surveyor
    CodeRows *m_rows;
    CEditEx *m_field;
    GridView *m_grid;
    CBtn *m_edit = nullptr;
    CBtn *m_delete = nullptr;
    CBtn *m_usedOnly = nullptr;
};
