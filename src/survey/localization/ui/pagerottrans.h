#pragma once

#include "survey/localization/pointmover.h"
#include "uikit/ui/dialogs/xgdialog.h"

class PointField;
class SwitchBtn;
class TypedField;
struct Workbench;

/// Rotates, shifts and scales points. The steps on its three panels apply together, in this order.
class CPageRotTrans : public CXGDialog {
    Q_OBJECT
public:
    /// What is remembered from one opening to the next while the project is open.
    struct Memory {
        explicit Memory(CQuillmarkDoc &project) : mover(project) { }
        PointMover mover;
        PointMove move;
        QString pointList;
    };

    CPageRotTrans(Workbench &bench, Memory &memory);

    /// Sets the points to move. If there are none, the page asks for a list at the end. Offers to clear the values of
    /// the previous move.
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
    /// Reads the fields that are valid, and leaves out the others without a message.
    void readValidFields();
    /// Reads all fields. Returns false if an entry was refused.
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
