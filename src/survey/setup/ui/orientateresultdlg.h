#pragma once

#include "corrections/setuprecord.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CProfileT2;

/// The backsight summary: the shot, how it fits the known points, and what the circle is to read.
class COrientateResultDlg : public CXGDialog {
public:
    static constexpr int MeasureAgain = 100;
    struct Offers {
        bool canSetCircle = false;
        bool offersReciprocal = false;
        QStringList heightRemarks = {}; // on station and backsight
    };
    /// The surveyor's choices go into the set-up.
    COrientateResultDlg(SetupRecord &setup, const JobState &job, const CProfileT2 &profile, Offers offers);

    bool hasOpenEdit() const override { return true; } // the backsight shot is nowhere else

private:
    void OnCommand(int) override { EndDialog(MeasureAgain); }
    void addChecks(const CProfileT2 &profile, const Offers &offers);
    void addCircleChoice(bool canSetCircle);
    void addShot();

    SetupRecord &m_setup;
    const JobState &m_job;
};
