#pragma once

#include "uikit/ui/dialogs/xgdialog.h"

class CEditEx;
class CSurveyUtility;
class SwitchBtn;
struct RecTree;

// These dialogs show the properties of a layer. They borrow the layer and change it only with Ok.

class CBackGndDXFDlg : public CXGDialog {
    Q_OBJECT

public:
    explicit CBackGndDXFDlg(RecTree &layer, QWidget *parent = nullptr);

protected:
    void OnOK() override;

private:
    RecTree &m_layer;
    SwitchBtn *m_texts;
};

class CBackGndImageDlg : public CXGDialog {
    Q_OBJECT

public:
    CBackGndImageDlg(RecTree &layer, const CSurveyUtility &units, QWidget *parent = nullptr);

protected:
    void OnOK() override;

private:
    RecTree &m_layer;
    CEditEx *m_percent;
};
