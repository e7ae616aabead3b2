#pragma once

class CComboEx;
struct ChoiceList;

/// Fills the combo box anew, without telling anybody.
void ShowChoices(CComboEx &combo, const ChoiceList &list);
