#include "instrument/ui/choicecombo.h"

#include "coordsys/gpsposition.h"
#include "uikit/ui/controls/comboex.h"

#include <QSignalBlocker>

void ShowChoices(CComboEx &combo, const ChoiceList &list)
{
    const QSignalBlocker quiet(combo);
    combo.clear();
    for (const auto &choice : list.choices)
        combo.AddItem(choice.text, choice.data);
    combo.setCurrentIndex(list.selected);
}
