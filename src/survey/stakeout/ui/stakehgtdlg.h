#pragma once

#include "foundation/undefined.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <vector>

class CSvPnts;
class DistanceField;
struct Workbench;

/// The elevation to stake, and what it goes with.
struct ChosenElevation {
    double elevation = undefined;
    QString taken = {}; ///< the point from which one was taken last
    double above = undefined; ///< that point, such as a metre mark; undefined for one that stands for itself
    std::vector<double> marks = {}; ///< all that were chosen above it

    /// That it follows; empty for none.
    QString point() const { return isDefined(above) ? taken : QString(); }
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
    double aboveTaken(double typed) const;

    const Workbench &m_bench;
    ChosenElevation &m_chosen;
    ChosenElevation m_shown; // before another one is typed over it
    bool m_isTakenNow = false; // from its point, and not for the mark before
    DistanceField *m_field;
};
