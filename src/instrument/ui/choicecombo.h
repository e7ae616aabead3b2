#pragma once

class CComboEx;
struct ChoiceList;

/// Replaces the entries of `combo` by `list`, without emitting signals.
void ShowChoices(CComboEx &combo, const ChoiceList &list);
