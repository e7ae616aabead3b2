#pragma once

#include "survey/roads/ui/propertygrid.h"
#include "survey/roads/ui/roadpage.h"

/// A road editor whose main part is a property grid. After each entry, it solves the object again and updates values
/// and drawing.
class PropertyPage : public RoadPage {
public:
    PropertyPage(Workbench &bench, const QString &title, const QString &helpPage);

    PropertyGrid &grid() const { return *m_grid; }
    bool isEdited() const { return m_isEdited; }
    bool hasOpenEdit() const override { return m_isEdited || RoadPage::hasOpenEdit(); }

protected:
    virtual void solve() { }
    virtual void draw() = 0;
    /// Returns why the values can't be used as they are; an empty text if they can.
    virtual QString problem() const { return {}; }
    virtual QString note() const { return problem(); }

    void refresh();
    /// Takes the last entry, and returns whether the values can be used. If not, the surveyor was told why.
    bool isUsable();
    void OnInitDialog() override { refresh(); }
    void OnOK() override;

private:
    PropertyGrid *m_grid;
    bool m_isEdited = false;
};

/// Edits the values of one row of a list, beside a diagram of the whole.
class RowEditor : public PropertyPage {
public:
    using Sketch = std::function<scene::Box(scene::Key segment)>;
    RowEditor(Workbench &bench, const QString &title, const QString &helpPage, Sketch sketch)
        : PropertyPage(bench, title, helpPage),
          m_sketch(std::move(sketch))
    {
    }

    std::function<QString()> check = [] { return QString(); };
    std::function<QString()> remark = check;

    /// Runs the editor on an object. If the surveyor cancels, restores the object and returns false.
    bool edit(class Object &object);

protected:
    void draw() override { fitDiagram(m_sketch(newDrawing())); }
    QString problem() const override { return check(); }
    QString note() const override { return problem().isEmpty() ? remark() : problem(); }

private:
    Sketch m_sketch;
};
