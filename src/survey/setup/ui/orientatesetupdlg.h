#pragma once

#include "survey/setup/setuprecord.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CSetupManager;
class PointField;
class TypedField;
class ValueCard;

/// Asks where the instrument stands, how high it is, and what it is oriented to.
class COrientateSetupDlg : public CXGDialog {
public:
    COrientateSetupDlg(CSetupManager &manager, const SetupRecord &proposed);

    const SetupRecord &setup() const { return m_setup; }

private:
    void OnOK() override;
    void chooseWay(bool isByAzimuth);
    double presentTargetHeight() const;
    void Refresh();
    void refuse(QWidget *field, const QString &reason);
    /// Returns the point named in `field`; an unknown one can be stored now. Otherwise shows why there is none, marks
    /// the field, and returns nullopt. `missing` and `unknown` are numbers of texts.
    std::optional<Pnt> pointOf(PointField *field, int missing, int unknown);

    CSetupManager &m_manager;
    SetupRecord m_setup;
    PointField *m_occupied;
    TypedField *m_height;
    QList<CBtn *> m_ways;
    PointField *m_backsight;
    TypedField *m_azimuth;
    TypedField *m_targetHeight;
    ValueCard *m_values;
};
