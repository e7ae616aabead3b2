#pragma once

#include "gnss/ui/gnsscontext.h"
#include "gnss/viewmodels/profilepages.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class CEditEx;
class QLabel;
class ValueCard;

/// The profile's antenna, the point on it that its height was measured to, and that height.
class CPageGPSCfgAnt : public CXGDialog {
    Q_OBJECT
public:
    explicit CPageGPSCfgAnt(GnssContext &context, QWidget *parent = nullptr);
    /// The antenna is used next, or nothing is measured.
    void setNeeded();

protected:
    void OnOK() override;
    void OnCancel() override;

private:
    void FillControls();
    void ApplyToReceiver();
    void change(const std::function<void()> &choose);
    bool take();
    bool takeDimensions();

    GnssContext &m_context;
    const structAntennaSetupG2 m_before;
    AntennaPage m_page;
    CEditEx *m_height;
    CComboEx *m_antenna;
    CComboEx *m_point;
    ValueCard *m_dimensions; // of a known antenna
    CEditEx *m_phaseCentre; // and those that the surveyor enters
    QLabel *m_phaseCentreNote;
    CEditEx *m_description;
    CEditEx *m_vertical;
    CEditEx *m_horizontal;
};

/// The page as it comes before measuring.
bool AskForAntenna(GnssContext &context);
