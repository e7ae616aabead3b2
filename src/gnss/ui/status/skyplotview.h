#pragma once

#include "gnss/data/g2data.h"
#include "uikit/ui/theme/paintstext.h"

#include <QWidget>

struct SkyPlot;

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
    void drawNumbers(QPainter &painter, const SkyPlot &sky, double dot) const;

    G2DataSatelliteList m_satellites;
    int m_elevationMask = 0;
    int m_trackedSystems = 0;
};
