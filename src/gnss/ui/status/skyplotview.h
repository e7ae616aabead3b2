#pragma once

#include "gnss/data/g2data.h"
#include "uikit/ui/theme/paintstext.h"

#include <QWidget>

/// A polar picture of the sky: north up, the horizon a circle, one dot a satellite. Those in use are filled.
class SkyPlotView : public QWidget, public PaintsText {
    Q_OBJECT
public:
    using QWidget::QWidget;

    void show(const G2DataSatelliteList &satellites, int elevationMask, int trackedSystems);

    QString cutText() const override { return {}; }

protected:
    void paintEvent(QPaintEvent *) override;

private:
    G2DataSatelliteList m_satellites;
    int m_elevationMask = 0;
    int m_trackedSystems = 0;
};
