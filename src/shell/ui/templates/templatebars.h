#pragma once

#include "coding/templates/templatefile.h"
#include "shell/ui/tools/toolbar.h"

void installTemplateTools(Workbench &bench);

/// Collects points and figures on the map, and writes them as a template.
class CTemplateSaveToolbar : public ToolBar {
public:
    static constexpr BarMode barMode = TemplateSaveMode;
    explicit CTemplateSaveToolbar(Workbench &bench);

    void Activate();

protected:
    Outcome recompute(scene::Key sketch) override;
    void store() override;
    void run(int command) override;
    void askMap() override;

private:
    void take(const MapPick &pick);
    void clearSelection();

    QStringList m_points; // in the order of their selection; may contain a name twice
    QList<int> m_figures;
    CTemplateFile m_template; // the template made from the selected points and figures
    CComboEx *m_pickMode;
    CBtn *m_clear;
};

/// Places a template on a point of the project, with a rotation. The surveyor can then choose which of its points lies
/// there.
class CTemplateOpenToolbar : public ToolBar {
public:
    static constexpr BarMode barMode = TemplateOpenMode;
    explicit CTemplateOpenToolbar(Workbench &bench);

    /// Lets the surveyor choose the template file and opens the bar. Returns false if no file was read.
    bool Activate();

protected:
    Outcome recompute(scene::Key sketch) override;
    void store() override;
    void askMap() override;
    void ended() override { m_template.Clear(); }

private:
    enum Step { ChooseTarget, ChooseReference };

    bool readTemplate();
    void enter(Step step);

    CTemplateFile m_template;
    Step m_step = ChooseTarget;
    PointField *m_target;
    AngleField *m_rotation;
    CBtn *m_next;
};
