#pragma once

#include "gnss/data/g2data.h"
#include "uikit/ui/theme/paintstext.h"

#include <QWidget>

/// A polar plot of the sky, with north at the top and the horizon as the outer circle. Each dot is a satellite; those
/// in use are filled.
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
