#pragma once

#include "survey/cogo/constructions.h"
#include "survey/cogo/ui/cogobar.h"

/// Computes a new point by a traverse leg, or where directions and distances from two points intersect.
class CTravIntersect : public CogoBar {
public:
    static constexpr BarMode barMode = TraverseMode;
    explicit CTravIntersect(Workbench &bench);

    void Show();

protected:
    Outcome recompute(scene::Key sketch) override;
    void store() override { OnStore(); }
    void run(int) override { OnReport(); }

private:
    TravIntersectMethod method() const;
    TypedField *firstField() const;
    TypedField *secondField() const;
    void OnMethodChange();
    void ResetInputs(const QString &a = {}, const QString &b = {});
    void drawInput(scene::Key sketch);
    void DrawConstruction(scene::Key sketch, const PntXYZ &from, double direction, double distance);
    std::optional<PntXYZ> chooseSolution();
    void OnStore();
    void OnReport();

    CComboEx *m_method;
    PointField *m_a, *m_backsight, *m_b;
    TypedField *m_directionA, *m_angle, *m_distanceA, *m_directionB, *m_distanceB;
    CBtn *m_report;
    TravIntersectInput m_input;
    std::vector<PntXYZ> m_solutions;
};
