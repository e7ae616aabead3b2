#pragma once

class CTopoToolbar3;
struct Workbench;
struct figure_rec;

/// The bars at rest, the lists of codes and figures, and the attributes of the point dialog.
void installTopoTools(Workbench &bench);

/// Runs the figure list. Null when the surveyor chose none.
const figure_rec *ChooseFigure(Workbench &bench);

/// Shows the points of a line, to insert others or to take some out.
void EditFigurePoints(Workbench &bench, const figure_rec &figure);

/// With its buttons bound; the caller owns it.
CTopoToolbar3 *makeCommandBar(Workbench &bench);
