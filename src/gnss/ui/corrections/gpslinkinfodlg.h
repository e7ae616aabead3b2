#pragma once

#include "gnss/ui/gnsscontext.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <atomic>

class QLabel;
class ValueCard;

/// Shows the state of the correction link, the receiver's radio or a correction service, updated once a second.
class CGPSDlgLinkInfo : public CXGDialog {
    Q_OBJECT
public:
    explicit CGPSDlgLinkInfo(GnssContext &context, QWidget *parent = nullptr);

    /// `linkKind` is a CorrectionLinkType.
    int ShowForLinkKind(int linkKind);

private:
    void RefreshLinkInfo();

    GnssContext &m_context;
    int m_linkKind = LinkNone;
    QList<std::pair<QLabel *, ValueCard *>> m_sections;
    std::shared_ptr<std::atomic<bool>> m_isAsking = std::make_shared<std::atomic<bool>>(false);
    QTimer m_timer;
};
