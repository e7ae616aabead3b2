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

/// Confirms or changes the design point before it is staked.
class CStkPntDlg : public CXGDialog {
    Q_OBJECT
public:
    enum { ToList = 1217 }; // a result

    /// The offset is borrowed, and changed when the dialog ends.
    CStkPntDlg(Workbench &bench, const DesignPoints &points, PointOffset &offset, std::function<PntXYZ()> position);

    void SetPoint(const Pnt &point);
    /// As SetPoint, and says what has just been staked, if anything.
    void proposeAfter(const QString &staked, const Pnt &next);
    const Pnt &designPoint() const { return m_design; }
    /// Follows the project's point, also when it lies beside it.
    StakeTarget stakeTarget() const;

protected:
    void OnOK() override;
    void OnCancel() override;

private:
    void addButtons();
    PointOffset typedOffset() const;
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
    CBtn *m_newPoint; // in place of that, for a name that no point has
    DistanceField *m_elevation;
    DirectionField *m_direction;
    DistanceField *m_distance;
    SwitchBtn *m_usesList;
    SwitchBtn *m_skipsPage;
};
