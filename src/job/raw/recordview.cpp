#include "job/raw/recordview.h"

#include "job/jobstate.h"
#include "job/raw/rawfile.h"
#include "job/replay/rawreplay.h"

namespace {

struct NoPoints : PointSource {
    std::optional<Pnt> pointRecord(const QString &) const override { return std::nullopt; }
};

} // namespace

RecordView ViewRecord(
    const QString &record, const QString &setupRecord, const PointSource &points, const CSurveyUtility &units)
{
    const QByteArray line = record.toUtf8(), setup = setupRecord.toUtf8();
    const RawFields fields(line), before(setup);
    RecordView view;
    int missing = 0;
    const auto look = [&](const RawFields &from, int index, const char(&key)[3], std::optional<Pnt> &point) {
        QString name;
        if (from.text(index, key, name) && name != QLatin1String("0"))
            point = points.pointRecord(name.trimmed());
        missing += !point && name != QLatin1String("0");
    };
    if (fields.is("OC")) {
        look(fields, 1, "OP", view.occupied);
    } else if (fields.is("BK")) {
        look(fields, 1, "OP", view.occupied);
        look(fields, 2, "BP", view.backsight);
    } else if (fields.is("SS") || fields.is("SK") || fields.is("TR")) {
        look(fields, 1, "OP", view.occupied);
        look(fields, 2, "FP", fields.is("TR") ? view.traverseForesight : view.foresight);
        if (before.is("BK"))
            look(before, 2, "BP", view.backsight);
        if (double azimuth = 0; before.number(3, "BS", azimuth))
            view.backsightAzimuth = units.ApplyDirectionType(recordedAngle(azimuth, units));
    } else if (fields.is("SP") || fields.is("GS") || fields.is("AP")) {
        look(fields, 1, "PN", view.foresight);
    }
    view.isComplete = missing == 0;
    return view;
}

bool isReadableRecord(const QString &record)
{
    const NoPoints none;
    RawReplay probe(none, JobState(), ReplayMode::RestoreState);
    probe.beginPass();
    probe.read(record.toUtf8());
    return probe.finish().damaged.empty();
}
