#pragma once

#include "instrument/reading.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CSurveyUtility;
class TypedField;

/// Where the values come from that stand in the fields at first.
enum class ShotProposal {
    OfShotBefore, ///< to another point. A telescope that is kept level was meant to be so once, and is again
    NearTarget, ///< nobody has read them
};

/// An observation that is typed: degrees, and the project's unit.
class CDlgManualShot : public CXGDialog {
public:
    CDlgManualShot(const CSurveyUtility &units, const Want &want);

    /// What the fields propose.
    void SetLastValues(const Shot &shot);
    /// Who types some of them and leaves others is asked about these.
    void askAboutKept(ShotProposal proposal, bool isLevelMeant)
    {
        m_question = proposal;
        m_isLevelMeant = isLevelMeant && proposal == ShotProposal::OfShotBefore;
    }
    bool isLevelKept() const { return !isTyped(m_zenith, m_proposed.zenith) && m_proposed.zenith == level; }
    const Shot &shot() const { return m_shot; }

private:
    static constexpr double level = 90;

    void OnOK() override;
    void refuse(TypedField *field, int reason);
    bool readZenith();
    bool readSlope();
    bool isKeptMeant();
    bool isMeant(TypedField *field, const QString &question, const QString &yes, bool isLikely);
    static bool isTyped(const TypedField *field, double proposed);

    const CSurveyUtility &m_units;
    const Want::Least m_least;
    Shot m_shot;
    TypedField *m_horizontal;
    TypedField *m_zenith;
    TypedField *m_slope;
    Shot m_proposed;
    bool m_isZenithKnown = false; // from the shot before
    std::optional<ShotProposal> m_question;
    bool m_isLevelMeant = false;
};
