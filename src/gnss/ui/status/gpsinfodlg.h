#pragma once

#include "gnss/ui/gnsscontext.h"
#include "gnss/viewmodels/inforows.h"
#include "uikit/ui/dialogs/xgdialog.h"

class ValueCard;

/// Shows what the receiver reports about itself. It is asked once, when the window opens.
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

/// Shows the receiver's position in all forms, updated once a second.
class CGPSDlgDatumInfo : public CXGDialog {
    Q_OBJECT
public:
    explicit CGPSDlgDatumInfo(const GnssContext &context);

    void Refresh();

private:
    const GnssContext &m_context;
    QList<ValueCard *> m_cards; // one for each group of rows
    QTimer m_timer;
};
