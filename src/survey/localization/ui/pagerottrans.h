#pragma once

#include "survey/localization/pointmover.h"
#include "uikit/ui/dialogs/xgdialog.h"

class PointField;
class SwitchBtn;
class TypedField;
struct Workbench;

/// Rotates, shifts and scales points. The three panels act together, in this order.
class CPageRotTrans : public CXGDialog {
    Q_OBJECT
public:
    /// What is kept from one opening to the next, as long as the project is open.
    struct Memory {
        explicit Memory(CQuillmarkDoc &project) : mover(project) { }
        PointMover mover;
        PointMove move;
        QString pointList;
    };

    CPageRotTrans(Workbench &bench, Memory &memory);

    /// Without any, a list is asked for at the end. Offers to clear the values of the last time.
    void SetPoints(const QStringList &selection);

protected:
    void OnOK() override;
    void OnCancel() override;
    void OnCommand(int command) override;

private:
    enum Panel { Rotate, Translate, Scale, PanelCount };
    struct NumberRow {
        Panel panel;
        TypedField *field;
        double *value; // in m_move
    };
    struct PointRow {
        Panel panel;
        PointField *field;
        QString *name; // in m_move
    };

    void addRotation();
    void addTranslation();
    void addPoint(Panel panel, int label, QString &name);
    void fillFields();
    void showPanel(Panel panel);
    bool isUsed(const NumberRow &row) const;
    /// Takes what can be read, without a word.
    void readValidFields();
    /// False: an entry was refused.
    bool takeFields();
    bool isComplete();
    QStringList askForPoints();
    void OnUndo();
    void warnOfPartlyMovedRoads(const QStringList &moved);
    void showOutcome(const PointMover::Outcome &outcome, int words);

    Workbench &m_bench;
    Memory &m_memory;
    PointMove &m_move;
    QStringList m_selection;
    Panel m_panel = Rotate;
    QList<CBtn *> m_panelButtons;
    std::vector<NumberRow> m_numbers;
    std::vector<PointRow> m_points;
    SwitchBtn *m_byAzimuths = nullptr;
};
