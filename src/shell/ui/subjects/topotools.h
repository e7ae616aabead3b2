#pragma once

class CTopoToolbar3;
struct Workbench;
struct figure_rec;

/// Installs the two bars that are shown while no tool is open, and the lists of codes and figures.
void installTopoTools(Workbench &bench);

/// Shows the list of figures for editing. Returns nullptr if the surveyor chose none.
const figure_rec *ChooseFigure(Workbench &bench);

/// Shows the points of a line, so that the surveyor can insert or remove some.
void EditFigurePoints(Workbench &bench, const figure_rec &figure);

/// Creates the command bar and connects its buttons. The caller takes ownership.
CTopoToolbar3 *makeCommandBar(Workbench &bench);
