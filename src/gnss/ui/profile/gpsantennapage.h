#pragma once

#include "gnss/ui/gnsscontext.h"
#include "gnss/viewmodels/profilepages.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class CEditEx;
class QLabel;
class ValueCard;

/// Sets the antenna of the profile, the point on it to which its height was measured, and this height.
class CPageGPSCfgAnt : public CXGDialog {
    Q_OBJECT
public:
    explicit CPageGPSCfgAnt(GnssContext &context, QWidget *parent = nullptr);
    /// Adds a Cancel button, for a measurement that cannot begin without the antenna.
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
    ValueCard *m_dimensions; // dimensions of a known antenna
    CEditEx *m_phaseCentre; // first of the fields for the dimensions of any other antenna
    QLabel *m_phaseCentreNote;
    CEditEx *m_description;
    CEditEx *m_vertical;
    CEditEx *m_horizontal;
};

/// Shows the page before a measurement. Returns false if the surveyor cancels.
bool AskForAntenna(GnssContext &context);
