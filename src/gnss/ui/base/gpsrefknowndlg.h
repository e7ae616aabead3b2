#pragma once

#include "gnss/ui/base/basedialogs.h"
#include "gnss/ui/base/positionfields.h"
#include "uikit/ui/dialogs/xgdialog.h"

class ValueCard;

/// Sets a base up on a position that is typed, or on a stored point.
class CGPSDlgRefKnown : public CXGDialog {
    Q_OBJECT
public:
    explicit CGPSDlgRefKnown(BaseSetup &setup, QWidget *parent = nullptr);

    /// The profile's position, from the last set-up; where that mark has been corrected since, as it is known by now.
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
