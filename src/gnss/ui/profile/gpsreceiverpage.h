#pragma once

#include "gnss/ui/gnsscontext.h"
#include "gnss/viewmodels/profilepages.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class CEditEx;
class CStaticEx;
class QLabel;

/// The profile's receiver and the port that it is reached through; connects and disconnects it.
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
    QLabel *m_device; // of Bluetooth
    CBtn *m_search;
    CComboEx *m_baud;
    CComboEx *m_parity;
    CComboEx *m_dataBits;
    CComboEx *m_stopBits;
    CEditEx *m_utility; // the path of the maker's program
};

/// Connects the working profile's receiver while the surveyor waits: a Bluetooth device is chosen first where none is,
/// and afterwards logging, the correction link or the base's set-up are offered. Returns true when it is connected.
bool ConnectReceiver(GnssContext &context);
