#pragma once

#include "gnss/viewmodels/inforows.h"
#include "uikit/ui/dialogs/xgdialog.h"

class ValueCard;

/// What the receiver tells of itself. It is asked once, when the window opens.
class CGPSDlgInfo : public CXGDialog {
    Q_OBJECT
public:
    explicit CGPSDlgInfo(G2 &gnss, QWidget *parent = nullptr);
    ~CGPSDlgInfo() override;

private:
    void FillInfo();

    G2 &m_gnss;
    ValueCard *m_card;
    bool m_isAsking;
};
