#pragma once

#include "survey/setup/setuprecord.h"
#include "uikit/ui/dialogs/xgdialog.h"
#include "uikit/ui/forms/limitslist.h"

#include <array>

class CProfileT2;

/// How the backsight shot fits its points: the distance and the elevation, each with the profile's limit.
std::array<LimitsList::Row, 2> fitRows(const SetupRecord &setup, const JobState &job, const CProfileT2 &profile);

/// The backsight summary: the shot, how it fits the known points, and what the circle is to read.
class COrientateResultDlg : public CXGDialog {
public:
    static constexpr int MeasureAgain = 100;
    struct Offers {
        bool canSetCircle = false;
        bool offersReciprocal = false;
        double scaleHere = undefined; // by the project's coordinate system
    };
    /// The surveyor's choices go into the set-up.
    COrientateResultDlg(SetupRecord &setup, const JobState &job, const CProfileT2 &profile, Offers offers);

    bool hasOpenEdit() const override { return true; } // the backsight shot is nowhere else

private:
    void OnCommand(int) override { EndDialog(MeasureAgain); }
    void addCircleChoice(bool canSetCircle);
    void addShot(double scaleHere);

    SetupRecord &m_setup;
    const JobState &m_job;
};
