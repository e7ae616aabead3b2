#pragma once

#include "survey/roads/elementsolving.h"
#include "survey/roads/ui/propertypage.h"

class RoadDraft;

/// Base class of the editors for the elements of a centre line. They change working copies that are to stand at number
/// `index`; the element before fixes their start. Each Set function runs the editor, and returns true if the copies
/// were changed and can be used.
class ElementEditor : public PropertyPage {
protected:
    /// Borrows the draft; nullptr for the curve calculator.
    ElementEditor(Workbench &bench, int title, const QString &helpPage, const RoadDraft *draft, int index);

    bool run(std::vector<const CoordGeomType *> elements);
    void addRotation(const std::function<int()> &get, const std::function<void(int)> &set);
    /// Shows the station at a distance from the start of the first element.
    void showStation(int caption, const std::function<double()> &along);
    void showPlace(int northingCaption, int eastingCaption, const std::function<PntXYZ()> &get);
    void showStart(const CoordGeomType &element);
    void showEnd(const CoordGeomType &element);
    /// Wraps a function that returns a result, so that it is undefined while the values don't give an element.
    /// Otherwise an old result would seem to belong to the new values.
    template <class Value> auto whenSolved(Value value) const
    {
        return [this, value] { return m_solution == Solution::Solved ? value() : missing(value()); };
    }

    void draw() override;
    QString problem() const override;
    void OnOK() override;

    const RoadDraft *m_draft;
    StationNumbers m_stations;
    double m_start = 0; // internal station
    Solution m_solution = Solution::Incomplete;
    int m_impossibleText;

private:
    static double missing(double) { return undefined; }
    static PntXYZ missing(const PntXYZ &) { return {}; }

    std::vector<const CoordGeomType *> m_elements;
};

class CLineEditor : public ElementEditor {
public:
    CLineEditor(Workbench &bench, const RoadDraft &draft, int index);
    bool SetLine(Line &line);

private:
    void solve() override;
    void setEnd(const PntXYZ &place);
    bool setEndPoint(const QString &name);

    Line *m_line = nullptr;
};

class CSpiralEditor : public ElementEditor {
public:
    CSpiralEditor(Workbench &bench, const RoadDraft &draft, int index);
    bool SetSpiral(Spiral &spiral);

private:
    void solve() override { m_solution = solveSpiral(*m_spiral); }

    Spiral *m_spiral = nullptr;
};

/// Creates an entry spiral, a curve and an exit spiral in one step.
class CSCSEditor : public ElementEditor {
public:
    CSCSEditor(Workbench &bench, const RoadDraft &draft, int index);
    bool SetSpiralCurveSpiral(Spiral &entry, Curve &curve, Spiral &exit);

private:
    void solve() override { m_solution = m_group.solve(*m_entry, *m_curve, *m_exit); }

    TransitionGroup m_group;
    Spiral *m_entry = nullptr, *m_exit = nullptr;
    Curve *m_curve = nullptr;
};
