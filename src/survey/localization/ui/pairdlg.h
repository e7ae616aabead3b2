#pragma once

#include "foundation/geometry/cogorecords.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CgPointQM;
class DistanceField;
class PointField;
class SiteFit;
class SwitchBtn;
struct Workbench;

/// Enters, changes or deletes one point pair. Any result but Cancel means that the pairs have changed.
class PairDlg : public CXGDialog {
    Q_OBJECT
public:
    /// Without a `name`, creates a new pair.
    PairDlg(Workbench &bench, SiteFit &fit, const QString &name, const PntXYZ &source, int usage);
    bool hasOpenEdit() const override { return m_isNew; }

protected:
    void OnOK() override;
    void OnCommand(int command) override;

private:
    void UpdateSourceFields(const PntXYZ &source);
    void suggestPoint();
    void OnPickFromMap();
    PntXYZ gridPlaceOf(const CgPointQM &point) const;
    void OnMapPicked(const std::optional<QString> &name);
    bool checkName();

    Workbench &m_bench;
    SiteFit &m_fit;
    bool m_isNew;
    PointField *m_name;
    DistanceField *m_north;
    DistanceField *m_east;
    DistanceField *m_elevation;
    SwitchBtn *m_usesPlan;
    SwitchBtn *m_usesHeight;
};
