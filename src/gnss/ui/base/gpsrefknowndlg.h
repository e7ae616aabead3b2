#pragma once

#include "gnss/ui/base/basedialogs.h"
#include "gnss/ui/base/positionfields.h"
#include "uikit/ui/dialogs/xgdialog.h"

class ValueCard;

/// Sets up a base at a typed position or on a stored point.
class CGPSDlgRefKnown : public CXGDialog {
    Q_OBJECT
public:
    explicit CGPSDlgRefKnown(BaseSetup &setup, QWidget *parent = nullptr);

    /// Shows the position of the last set-up, which the profile contains. If the mark has been corrected since, shows
    /// the corrected position.
    void LoadConfiguredPosition();

protected:
    void OnOK() override;

private:
    void pickPoint();
    void takePoint(const QString &name);
    void Refresh();
    QString length(double metres) const;

    BaseSetup &m_setup;
    G2 &m_gnss;
    ValueCard *m_check;
    PositionFields m_fields;
    QString m_pickedPoint;
};
