#include "survey/roads/ui/propertypage.h"

#include "datamodel/xml/object.h"
#include "shell/ui/workbench.h"

PropertyPage::PropertyPage(Workbench &bench, const QString &title, const QString &helpPage)
    : RoadPage(bench, title, helpPage),
      m_grid(new PropertyGrid(bench.units))
{
    setMain(m_grid);
    m_grid->entered = [this](bool isTaken) {
        m_isEdited |= isTaken;
        if (isTaken)
            solve();
        refresh();
    };
    // Removes the note about a missing value, because the surveyor may be typing just that value.
    m_grid->typing = [this] {
        if (!problem().isEmpty() || !m_grid->refusal().isEmpty())
            setNote({});
    };
}

void PropertyPage::refresh()
{
    m_grid->refresh();
    draw();
    const QString refusal = m_grid->refusal();
    setNote(refusal.isEmpty() ? note() : refusal);
}

bool PropertyPage::isUsable()
{
    if (!m_grid->commit())
        return false;
    const QString reason = problem();
    if (!reason.isEmpty())
        tell(reason);
    return reason.isEmpty();
}

void PropertyPage::OnOK()
{
    if (isUsable())
        RoadPage::OnOK();
}

bool RowEditor::edit(Object &object)
{
    const std::unique_ptr<Object> before = object.newOfSameClass();
    before->Copy(object);
    if (DoModal() == Ok)
        return true;
    object.Copy(*before);
    return false;
}
