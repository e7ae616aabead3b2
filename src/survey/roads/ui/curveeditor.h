#pragma once

#include "survey/roads/ui/elementeditors.h"

#include <QHash>

/// Solves a circular curve from any set of given values: a curve of a centre line, or on its own as the curve
/// calculator.
class CCurveEditor : public ElementEditor {
public:
    /// Without a draft, this is the curve calculator: the start can be entered, and end and centre can be stored as
    /// points.
    CCurveEditor(Workbench &bench, const RoadDraft *draft, int index = 0);
    bool SetCurve(Curve &curve);

private:
    struct PointCaptions {
        int name, northing, easting;
    };
    void addGivenValues();
    void addValue(int caption, PropertyGrid::Kind kind, int given, const std::function<double()> &get,
        const std::function<void(double)> &set);
    void addPoint(PointType &point, const PointCaptions &captions, int given);
    bool isGiven(int value) const { return m_curve->calcMask & value; }
    void storePoint(const PointType &point);

    void solve() override;
    void OnOK() override;
    void OnCommand(int command) override;

    Curve *m_curve = nullptr;
    QHash<int, QString> m_pointNames; // by Curve::Given
};

void ShowCurveCalculator(Workbench &bench);
