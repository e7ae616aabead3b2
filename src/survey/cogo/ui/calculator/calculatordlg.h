#pragma once

#include "survey/cogo/calculator/calculatortext.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CalculatorFace;
struct Workbench;

/// Offers the calculator in the menu, by its key, in the headers of dialogs and in entry fields.
void installCalculator(Workbench &bench);

/// The calculator's dialog, with the stack, an entry line and the keys.
class CCalculatorDlg : public CXGDialog {
public:
    /// Borrows `stack` and `units`. Loads the stack file from `folder`.
    CCalculatorDlg(CalculatorStack &stack, const CSurveyUtility &units, const QString &folder, bool wantsResult,
        QWidget *parent = nullptr);

    void SetInitialText(const QString &text, FieldKind field);
    /// Returns level 1 with its unit. The text is empty if no result was asked for, or if the surveyor left without
    /// one.
    QString GetResultText() const { return m_result; }

    bool PreTranslateMessage(QKeyEvent *key) override;
    bool hasOpenEdit() const override { return false; }

protected:
    void OnOK() override { OnReturn(); }

private:
    using Operation = CalculatorStack::Operation;
    struct Face {
        QString caption;
        Operation operation;
    };
    struct ShiftedKey {
        CBtn *button;
        Face plain;
        Face shifted;
    };

    void addFunctionKeys();
    void addNumberKeys();
    CBtn *addKey(const QString &caption, std::function<void()> action);
    void addOperation(const QString &caption, Operation operation);
    void addShifted(const Face &plain, const Face &shifted);

    void RefreshStack();
    void SetShift(bool isOn);
    void SetEditing(bool isOn);
    bool isEditing() const;
    void TypeChar(const QString &character);
    /// Pushes the typed entry, if there is one, onto the stack. Returns false if the entry cannot be read; it then
    /// stays in its line.
    bool PushEntry();
    bool run(Operation operation);
    void enter();
    void changeSign();
    void editLevel();
    void swapOrRoll();
    void OnReturn();
    void ShowError(const QString &message);

    CalculatorStack &m_stack;
    const CSurveyUtility &m_units;
    QString m_folder;
    bool m_wantsResult;
    FieldKind m_field = FieldKind::Unknown;
    QString m_result;
    RowModel m_rows{{QString(), QString()}};
    CalculatorFace *m_face;
    CBtn *m_shift = nullptr;
    QList<ShiftedKey> m_shiftedKeys;
};
