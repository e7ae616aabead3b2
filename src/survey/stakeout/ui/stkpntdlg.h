#pragma once

#include "survey/stakeout/designpoints.h"
#include "survey/stakeout/staketarget.h"
#include "uikit/ui/dialogs/xgdialog.h"

class DirectionField;
class DistanceField;
class PointField;
class SwitchBtn;
class ValueCard;
struct Workbench;

/// Lets the surveyor confirm or change the design point before it is staked.
class CStkPntDlg : public CXGDialog {
    Q_OBJECT
public:
    enum { ToList = 1217 }; // a result: the surveyor wants to see the staking list

    /// Borrows `offset`: Ok changes it, and Cancel clears it.
    CStkPntDlg(Workbench &bench, const DesignPoints &points, PointOffset &offset, std::function<PntXYZ()> position);

    void SetPoint(const Pnt &point);
    /// Proposes a point as SetPoint() does, and shows which one was just staked, if any.
    void proposeAfter(const QString &staked, const Pnt &next);
    const Pnt &designPoint() const { return m_design; }
    PointOffset typedOffset() const;
    /// Returns the target, which follows later changes of its point, also with an offset from it.
    StakeTarget stakeTarget() const;

protected:
    void OnOK() override;
    void OnCancel() override;

private:
    void addButtons();
    bool hasOwnElevation() const;
    void showKindOfHeight();
    void lookUp();
    void step(bool forward);
    void OnNearest();
    void UpdateDisplay();

    Workbench &m_bench;
    DesignPoints m_points;
    PointOffset &m_offset;
    std::function<PntXYZ()> m_position;
    Pnt m_design;

    PointField *m_name;
    CBtn *m_nearest = nullptr;
    ValueCard *m_place;
    CBtn *m_newPoint; // shown instead of m_place if no point has the typed name
    DistanceField *m_elevation;
    DirectionField *m_direction;
    DistanceField *m_distance;
    SwitchBtn *m_usesList;
    SwitchBtn *m_skipsPage;
};
