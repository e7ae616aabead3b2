#pragma once

#include "gnss/ui/gnsscontext.h"
#include "gnss/viewmodels/profilepages.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class CEditEx;
class CStaticEx;
class QLabel;

/// Sets the receiver of the profile and the port through which it is reached. Connects and disconnects it.
class CPageGPSCfgSen : public CXGDialog {
    Q_OBJECT
public:
    explicit CPageGPSCfgSen(GnssContext &context, QWidget *parent = nullptr);

protected:
    void OnOK() override;
    void OnCancel() override;

private:
    using Setter = void (ReceiverPage::*)(int);
    CComboEx *addChoice(int label, Setter setter);
    void FillControls();
    void searchDevice();
    bool takeAddress();
    void save();

    GnssContext &m_context;
    ReceiverPage m_page;
    CStaticEx *m_status;
    CComboEx *m_manufacturer;
    CComboEx *m_model;
    CComboEx *m_receiverPort;
    CComboEx *m_port;
    CEditEx *m_address;
    QLabel *m_addressNote;
    QLabel *m_device; // the chosen Bluetooth device
    CBtn *m_search;
    CComboEx *m_baud;
    CComboEx *m_parity;
    CComboEx *m_dataBits;
    CComboEx *m_stopBits;
    CEditEx *m_utility; // path of the manufacturer's program
};

/// Connects the receiver of the current profile while the surveyor waits. If no Bluetooth device was chosen yet, he
/// chooses one first. Afterwards, offers raw data logging, the correction link or the set-up of the base. Returns true
/// if the receiver is connected.
bool ConnectReceiver(GnssContext &context);
