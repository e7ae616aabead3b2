#pragma once

#include "survey/setup/setuprecord.h"
#include "uikit/ui/dialogs/xgdialog.h"
#include "uikit/ui/forms/limitslist.h"

#include <array>

class CProfileT2;

/// Returns how well the backsight shot fits its points: the errors in distance and elevation, each with its limit from
/// the profile.
std::array<LimitsList::Row, 2> fitRows(const SetupRecord &setup, const JobState &job, const CProfileT2 &profile);

/// Shows the backsight shot and how well it fits the known points, and asks what the circle should read.
class COrientateResultDlg : public CXGDialog {
public:
    static constexpr int MeasureAgain = 100;
    struct Offers {
        bool canSetCircle = false;
        bool offersReciprocal = false;
        double scaleHere = undefined; // scale factor of the project's coordinate system at the station
    };
    /// Enters the surveyor's choices in `setup`.
    COrientateResultDlg(SetupRecord &setup, const JobState &job, const CProfileT2 &profile, Offers offers);

    bool hasOpenEdit() const override { return true; } // the backsight shot isn't stored yet

private:
    void OnCommand(int) override { EndDialog(MeasureAgain); }
    void addCircleChoice(bool canSetCircle);
    void addShot(double scaleHere);

    SetupRecord &m_setup;
    const JobState &m_job;
};
