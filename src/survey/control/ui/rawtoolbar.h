#pragma once

#include "survey/control/rawedit.h"
#include "survey/control/recordlist.h"
#include "uikit/ui/dialogs/xgdialog.h"

class ButtonGrid;
class CEditEx;
class CNDCControl;
class CSetupManager;
class GridView;
class RunningText;
class QBoxLayout;
struct Workbench;

/// Shows the raw data file line by line. The surveyor can see a record on the map, change it, and recompute the points.
class CRawToolbar : public CXGDialog {
public:
    explicit CRawToolbar(CSetupManager &manager);
    ~CRawToolbar() override;

    /// Asks for a text and appends it to the raw data file.
    static void AddComment(Workbench &bench);

    bool PreTranslateMessage(QKeyEvent *key) override;
    bool hasOpenEdit() const override { return m_edit.has_value(); }

protected:
    void OnInitDialog() override;
    void OnOK() override; // switches between records and map
    void OnCancel() override;
    void OnCommand(int) override { recompute(); }
    void arrange() override;

private:
    void makeButtons();
    void updateButtons();
    /// Reads the file again and selects a line, by default the last one.
    void showRecords(std::optional<qsizetype> selected = {});
    void readRecords();
    void showSelected();
    void drawRecord(const QString &record, const QString &setupRecord);
    void beginEdit(RawEdit::Kind kind);
    void applyEdit();
    [[nodiscard]] std::optional<Failure> write(const RawEdit &edit);
    void endEdit();
    void recompute();

    CSetupManager &m_manager;
    Workbench &m_bench;
    bool m_showsMap = false;
    std::optional<RawEdit> m_edit;
    RecordList m_records;
    ButtonGrid *m_actions;
    ButtonGrid *m_answers;
    RunningText *m_record; // the complete selected record
    CEditEx *m_text;
    GridView *m_grid;
    CNDCControl *m_preview;
    QBoxLayout *m_halves;
};
