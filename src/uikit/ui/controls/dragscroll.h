#pragma once

class QAbstractScrollArea;

/// Dragging scrolls the area, with a finger as with a mouse or a pen, and never chooses, opens or marks anything in
/// passing: what lies under the pointer gets its press only when the pointer is lifted where it came down.
void scrollByDragging(QAbstractScrollArea &area);
