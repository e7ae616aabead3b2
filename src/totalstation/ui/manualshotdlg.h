#pragma once

#include "instrument/reading.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CSurveyUtility;
class TypedField;

/// An observation that is typed: degrees, and the project's unit.
class CDlgManualShot : public CXGDialog {
public:
    CDlgManualShot(const CSurveyUtility &units, const Want &want);

    /// What the fields propose.
    void SetLastValues(const Shot &shot);
    /// They are those of another point: who types some values and leaves others is asked about these. A telescope that
    /// is kept level was meant to be so once, and is again.
    void askAboutKept(bool isLevelMeant)
    {
        m_asksAboutKept = true;
        m_isLevelMeant = isLevelMeant;
    }
    bool isLevelKept() const { return !isTyped(m_zenith, m_proposed.zenith) && m_proposed.zenith == level; }
    const Shot &shot() const { return m_shot; }

private:
    static constexpr double level = 90;

    void OnOK() override;
    void OnCancel() override;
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
    bool m_asksAboutKept = false;
    bool m_isLevelMeant = false;
};
