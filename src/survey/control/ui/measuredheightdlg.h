#pragma once

#include "survey/control/wrongreach.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CSetupManager;
class DistanceField;
class QLabel;
struct Workbench;

/// "The pole was 6.50 there": a height with which something was measured, and what else shares it.
class MeasuredHeightDlg : public CXGDialog {
public:
    /// What is to be corrected, with its height as the records have it. They must outlive the dialog. `points` are the
    /// names of what was measured.
    MeasuredHeightDlg(CSetupManager &manager, const QStringList &lines, const RecordedHeights &heights,
        const HeightCorrection &measured, const QStringList &points);

    /// The way to the record itself, which ends the dialog with Extra.
    void offerRecord();
    /// The surveyor has typed this height for a new set-up, and may mean that one. It ends the dialog with Extra.
    void offerNewSetup(double height);
    /// The way to the last set-up on this point, if that has another instrument height than the one shown.
    void offerSetupAgain(const QString &station);
    /// Of some points, those that have no such height.
    void tellLeftOut(const QStringList &points);

protected:
    void OnOK() override;
    void OnCommand(int command) override { EndDialog(command); }

private:
    bool isOf(MeasuredHeight::Of of) const { return m_correction.of == of; }
    bool isOfPoles() const;
    bool isOfOnePoint() const;
    void describe(const QStringList &points);
    void offerReach();
    void offerPrism();
    void offerSetup(qsizetype line);
    void offerOther(const HeightCorrection &other);
    void tellFormerSetup();
    qsizetype countCorrected() const { return m_takesShared ? m_sharing : m_measured; }
    void showAction();
    std::optional<double> changedHeight() const;
    WrongReach::Choice choice() const;
    /// With the value, whose name stands above each question.
    WrongReach reachOf(int value) const;
    std::vector<qsizetype> askOfPrism();
    bool isConfirmed(HeightCorrection &correction, bool &endsSetup);
    void offerForNext(const HeightCorrection &correction);

    CSetupManager &m_manager;
    Workbench &m_bench;
    const QStringList &m_lines;
    const RecordedHeights &m_heights;
    HeightCorrection m_correction;
    const double m_before;
    const qsizetype m_measured; // with it
    const bool m_isOfOnePoint;
    qsizetype m_sharing = 0;
    std::optional<FormerSetup> m_formerSetup;
    bool m_takesShared = false;
    DistanceField *m_height;
    QLabel *m_ofSetup = nullptr; // what an instrument height moves
};

/// Shows it for these points; the surveyor is told when there is no height.
void correctHeights(CSetupManager &manager, const QStringList &points);
/// For a record that somebody looks at. Extra when it has no height, or the record itself is wanted.
int correctHeightOfRecord(CSetupManager &manager, const QStringList &lines, qsizetype line);
/// The instrument's, with the way to the backsight's. False when it stays as it is.
bool correctLastSetup(CSetupManager &manager);
/// To this one, unless the surveyor wants a new set-up, which ends it with Extra.
int offerInstrumentHeight(CSetupManager &manager, double height);
