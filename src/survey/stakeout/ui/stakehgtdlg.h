#pragma once

#include "foundation/undefined.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CSurveyUtility;
class CSvPnts;
class DistanceField;
struct Workbench;

/// The elevation to stake, and what it goes with.
struct ChosenElevation {
    double elevation = undefined;
    QString point = {}; ///< that it was taken from; empty where it was typed
    double above = 0; ///< that point, such as a metre mark that was typed over its elevation

    /// The point may have been corrected since.
    void follow(const CSvPnts &points);
};

/// Asks for the elevation to stake.
class CStakeHgtDlg : public CXGDialog {
    Q_OBJECT
public:
    /// The elevation is borrowed, and changed by Ok.
    CStakeHgtDlg(Workbench &bench, ChosenElevation &chosen);

protected:
    void OnOK() override;

private:
    bool isOverPoint(double above) const;

    const CSurveyUtility &m_units;
    ChosenElevation &m_chosen;
    ChosenElevation m_shown; // before another one is typed over it
    bool m_isTakenNow = false; // from its point, and not for the mark before
    DistanceField *m_field;
};
