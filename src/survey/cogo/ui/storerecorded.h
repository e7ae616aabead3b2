#pragma once

#include "points/ui/editpoints.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/workbench.h"

/// A new point goes through the store dialog, together with records that tell how it came to be. The flags are those
/// of PointEntry. False: the surveyor cancelled.
inline bool storeRecordedPoint(
    Workbench &bench, const PntXYZ &place, int flags, PointEntry::Records records, const QString &title = {})
{
    CDlgEditPnts dialog(bench.pointDesk, &bench.frame);
    dialog.writeRecords = std::move(records);
    Pnt point(place);
    return dialog.DoModal(point, flags, nullptr, nullptr, title) == CXGDialog::Ok;
}
