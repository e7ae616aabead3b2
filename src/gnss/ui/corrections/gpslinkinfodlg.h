#pragma once

#include "gnss/ui/gnssdesk.h"
#include "uikit/ui/dialogs/xgdialog.h"

#include <atomic>

class QLabel;
class ValueCard;

/// The state of the correction link, the receiver's radio or a correction service, once a second.
class CGPSDlgLinkInfo : public CXGDialog {
    Q_OBJECT
public:
    explicit CGPSDlgLinkInfo(GnssDesk &desk, QWidget *parent = nullptr);

    /// The kind is a CorrectionLinkType.
    int ShowForLinkKind(int linkKind);

private:
    void RefreshLinkInfo();

    GnssDesk &m_desk;
    int m_linkKind = LinkNone;
    QList<std::pair<QLabel *, ValueCard *>> m_sections;
    std::shared_ptr<std::atomic<bool>> m_isAsking = std::make_shared<std::atomic<bool>>(false);
    QTimer m_timer;
};
