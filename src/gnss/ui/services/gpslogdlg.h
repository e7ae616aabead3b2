#pragma once

#include "gnss/services/rawlogging.h"
#include "gnss/ui/gnsscontext.h"
#include "uikit/rowmodel.h"
#include "uikit/ui/dialogs/xgdialog.h"

class CComboEx;
class CEditEx;
class GridView;
class SwitchBtn;
class ValueCard;

/// Starts and stops the logging of raw data in the receiver, and shows its free memory.
class CGPSDlgLogCtrl : public CXGDialog {
    Q_OBJECT
public:
    explicit CGPSDlgLogCtrl(GnssContext &context, QWidget *parent = nullptr);
    int DoModal() override;

protected:
    void OnOK() override { OnStartStop(); }

private:
    void readState(bool isAfterAction);
    void UpdateLoggingState();
    void OnStartStop();
    void start();
    bool ValidateLogName();
    void OnViewFiles();
    void OnFormatStorage();
    void OnAutoStart();
    void OnTimer();
    void showMemory();

    GnssContext &m_context;
    G2 &m_gnss;
    RawLogging m_logging;
    RawLogging::Controls m_controls;
    QTimer m_memoryTimer;
    std::shared_ptr<std::atomic<bool>> m_isMemoryKnown = std::make_shared<std::atomic<bool>>(false);
    CEditEx *m_name;
    CComboEx *m_rate;
    CComboEx *m_format;
    SwitchBtn *m_autoStart;
    ValueCard *m_memory;
    CBtn *m_files;
    CBtn *m_formatStorage;
};

/// Lists the log files in the receiver, and deletes one or all of them.
class CGPSDlgLogView : public CXGDialog {
    Q_OBJECT
public:
    explicit CGPSDlgLogView(G2 &gnss, QWidget *parent = nullptr);
    int DoModal() override;

protected:
    void OnOK() override { OnDelete(); }
    void OnCommand(int) override { OnDeleteAll(); }

private:
    bool FillFileList();
    void OnDelete();
    void OnDeleteAll();
    void remove(const QString &name, const QString &question);

    G2 &m_gnss;
    RowModel m_files;
    GridView *m_grid;
};
