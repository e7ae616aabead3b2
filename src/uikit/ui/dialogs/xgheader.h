#pragma once

#include "uikit/ui/theme/paintstext.h"

#include <QWidget>

class CBtn;

/// The strip at the top of a dialog: title and subtitle on the left, small buttons on the right.
class CXGHeader : public QWidget, public PaintsText {
    Q_OBJECT
public:
    enum Zone { Logo = 1, Help = 2, Calculator = 4, Keyboard = 16, Battery = 32 };
    static constexpr int allZones[] = {Logo, Battery, Keyboard, Calculator, Help}; // from left to right

    explicit CXGHeader(QWidget *parent);

    void setTitle(const QString &title, const QString &subtitle);
    void setSubtitleWraps(bool wraps) { m_subtitleWraps = wraps; }
    void setZones(int zones);
    /// `state` is a KitServices::BatteryState, `percent` the charge; -1 if unknown.
    void SetBatteryState(int state, int percent = -1);
    /// Returns the zone at a point of the header, or 0 if there is none.
    int HitTestZone(QPoint point) const;
    static QString batteryIcon(int state);

    QString cutText() const override;
    void mapTexts(const std::function<QString(const QString &)> &change) override;

signals:
    void zoneTapped(int zone);

protected:
    void paintEvent(QPaintEvent *) override;
    void resizeEvent(QResizeEvent *) override { placeZones(); }

private:
    struct Titles {
        QRect title;
        QRect subtitle;
        QFont font;
        bool fits;
    };
    Titles titles() const;
    void placeZones();
    CBtn *button(int zone) const;

    QString m_title;
    QString m_subtitle;
    bool m_subtitleWraps = true;
    QList<CBtn *> m_buttons; // in the order of allZones
    int m_zones = 0;
    int m_titleRight = 0;
};
