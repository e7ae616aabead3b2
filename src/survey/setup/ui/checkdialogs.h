#pragma once

#include "survey/setup/checks.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CProfileT2;
class PointField;
class TypedField;
class ValueCard;
struct Workbench;

/// Shows whether the circle still reads the same on the backsight, and offers to orient anew.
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

/// Shows how far a measurement lies from a known point.
class CDlgCheckShot : public CXGDialog {
public:
    CDlgCheckShot(Workbench &bench, const ShotCheck &check);
    /// Ok when the measurement is to be stored. The report is written either way.
    int Run();

private:
    Workbench &m_bench;
    ShotCheck m_check;
};

/// Gives the station its elevation from a shot to a benchmark.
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
