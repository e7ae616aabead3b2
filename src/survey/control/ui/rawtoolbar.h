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

/// The raw data file line by line. A record can be seen on the map and changed, and the points be computed anew.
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
    void OnOK() override; // between records and map
    void OnCancel() override;
    void OnCommand(int) override { recompute(); }
    void arrange() override;

private:
    void makeButtons();
    void updateButtons();
    /// As the file has them now. Without a line the last one is selected.
    void showRecords(std::optional<qsizetype> selected = {});
    void readRecords();
    void showSelected();
    void drawRecord(const QString &record, const QString &setupRecord);
    void correctHeights();
    void beginEdit(RawEdit::Kind kind);
    QStringList textsOfRecords() const;
    void applyEdit();
    bool correctBase(const RawEdit &edit);
    void offerWholeAdjustment(const QStringList &lines, RawEdit &edit) const;
    /// Notes in the edit what else has to be done.
    [[nodiscard]] std::optional<Failure> readFiles(RawFiles &files) const;
    QStringList askChange(AskedEdit &asked, RawEdit &edit) const;
    bool write(const RawEdit &edit, AskedEdit &asked);
    int rowOf(const RawEdit &edit) const;
    double recordedPole() const;
    double recordedAntenna() const;
    void endEdit();
    void recompute();
    void replay(bool recomputesPoints);

    CSetupManager &m_manager;
    Workbench &m_bench;
    bool m_showsMap = false;
    bool m_hasBackup = false; // of the file before the changes of this visit
    QHash<QString, QString> m_newCodes; // of points, since these were computed
    std::optional<RawEdit> m_edit;
    RecordList m_records;
    ButtonGrid *m_actions;
    ButtonGrid *m_answers;
    RunningText *m_record; // the selected one, whole
    CEditEx *m_text;
    GridView *m_grid;
    CNDCControl *m_preview;
    QBoxLayout *m_halves;
};
