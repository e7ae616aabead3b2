#pragma once

#include "points/ui/editpoints.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/workbench.h"

/// Stores a new point through the store dialog. `records` writes how it was computed. Returns false if the surveyor
/// cancelled.
inline bool storeRecordedPoint(Workbench &bench, const PntXYZ &place, const PointOrigin &origin,
    PointEntry::Records records, const QString &title = {})
{
    CDlgEditPnts dialog(bench.pointContext, &bench.frame);
    dialog.writeRecords = std::move(records);
    Pnt point(place);
    return dialog.DoModal(point, origin, 0, nullptr, nullptr, title) == CXGDialog::Ok;
}
