#pragma once

#include "survey/setup/checks.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CProfileT2;
class PointField;
class TypedField;
class ValueCard;
struct Workbench;

/// Shows how a new shot to the backsight differs from that of the set-up, and offers it as the new orientation.
class CDlgCheckBs : public CXGDialog {
public:
    CDlgCheckBs(Workbench &bench, const Shot &shot, const CProfileT2 &profile);
    int DoModal() override;

private:
    void Reorient(CBtn *button);

    Workbench &m_bench;
    BacksightCheck m_check;
    bool m_isReoriented = false;
};

/// Shows the differences between a measurement and its known point.
class CDlgCheckShot : public CXGDialog {
public:
    CDlgCheckShot(Workbench &bench, const ShotCheck &check);
    /// Shows the dialog, and writes the report in any case. Returns Ok if the measurement should be stored.
    int Run();

private:
    Workbench &m_bench;
    ShotCheck m_check;
};

/// Asks for the elevation of a benchmark, and computes the station's elevation from the shot to it.
class CDlgShootBm : public CXGDialog {
public:
    CDlgShootBm(Workbench &bench, const Shot &shot);
    bool hasOpenEdit() const override { return true; }

private:
    void OnOK() override;
    void chooseWay(bool isPoint);
    void Refresh();
    Benchmark entered() const;

    Workbench &m_bench;
    Shot m_shot;
    bool m_isPoint = false;
    QList<CBtn *> m_ways;
    PointField *m_point;
    TypedField *m_elevation;
    TypedField *m_targetHeight;
    TypedField *m_instrumentHeight;
    ValueCard *m_result;
};
