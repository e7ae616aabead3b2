#include "instrument/ui/storereading.h"

#include "instrument/instrument.h"
#include "instrument/readingrecords.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "points/ui/editpoints.h"
#include "project/projectcoding.h"
#include "text_instrument.h"
#include "text_job_ui.h"
#include "text_uikit.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/dialogs/prompt.h"

namespace {

void writeRecords(RawWriter &records, const JobState &job, const StoredReading &stored, const StoreOptions &options)
{
    if (options.writeRecords)
        options.writeRecords(records, stored.point, stored.reading, stored.isTraverse);
    else
        writeReading(records, job, stored.point, stored.reading, stored.isTraverse);
}

/// Answers the questions that come up while storing a reading without the point page. Where the surveyor would have to
/// decide, the reading is not stored.
class QuickQuestions : public StoreDialogs {
public:
    explicit QuickQuestions(PointContext &context) : StoreDialogs(context, CLoadStr(text::NewPointTitle)) { }

    QString why; // the reason why the reading was not stored
    bool isForPage = false; // the surveyor can solve the problem on the point page

    void refuse(Field field, const QString &text) override
    {
        why = text.isEmpty() ? why : text;
        isForPage = field != OfNone;
    }
    bool allowsLetters(const QString &question) override
    {
        why = question;
        return false;
    }
    TakenName askAboutTakenName(const QString &question, const QString &) override
    {
        why = question;
        return OtherName;
    }
    bool confirmUnknownCode(const QString &) override { return true; }
};

/// Stores a reading without the point page. If that fails, returns false; the caller then opens the page, except in a
/// series.
bool storeQuickly(PointContext &context, StoredReading &stored, const StoreOptions &options)
{
    QuickQuestions questions(context);
    StoreController course(context, questions);
    course.measuredWith = stored.reading.shot ? InstrumentKind::TotalStation : InstrumentKind::GnssRover;
    course.writeRecords = [&](RawWriter &records, const Pnt &point) {
        stored.point = point;
        writeRecords(records, context.job, stored, options);
    };
    course.begin(stored.point, options.origin, options.flags | PointEntry::KeepsNameAndCode);
    course.entry.position = positionOf(stored.reading, context.job.units);
    if (course.store())
        return true;
    if (options.isInSeries || !questions.isForPage)
        CPrompt(CLoadStr(text::ReadingNotStored)).ShowMessage(questions.why);
    return false;
}

/// Returns the position that the dialog shows and stores: that of the point itself, not of the pole beside it.
std::optional<GnssPointRecord> shownPosition(const Reading &reading)
{
    if (!reading.gnss)
        return std::nullopt;
    GnssPointRecord position = reading.gnss->record;
    position.latitude = reading.gnss->latitude;
    position.longitude = reading.gnss->longitude;
    position.height = reading.gnss->height;
    return position;
}

bool storeByDialog(
    PointContext &points, const Instrument &instrument, StoredReading &stored, const StoreOptions &options)
{
    const auto moveAntenna = [&](double measured) {
        if (instrument.checkAntennaHeight(measured)) // not completely typed, or about to be refused
            return 0.0;
        const double before = stored.reading.gnss->height;
        stored.reading
            = withAntennaHeight(stored.reading, measured, instrument.heightToPhaseCentre(measured), points.job.units);
        return stored.reading.gnss->height - before;
    };
    CDlgEditPnts dialog(points);
    dialog.setAntennaHeight = moveAntenna;
    dialog.SetSubtitle(options.subtitle);
    dialog.checkAntennaHeight = [&](double measured) { return instrument.checkAntennaHeight(measured); };
    dialog.writeRecords = [&](RawWriter &records, const Pnt &point) {
        stored.point = point;
        stored.reading.place = point;
        stored.reading.shot = dialog.observation();
        stored.isTraverse = !dialog.isSideshot;
        writeRecords(records, points.job, stored, options);
    };
    Pnt point = stored.point;
    std::optional<Shot> shot = stored.reading.shot;
    std::optional<GnssPointRecord> position = shownPosition(stored.reading);
    return dialog.DoModal(point, options.origin, options.flags | PointEntry::KeepsNameAndCode, shot ? &*shot : nullptr,
               position ? &*position : nullptr)
        == CXGDialog::Ok;
}

} // namespace

Pnt proposedPoint(const Reading &reading, const StoreOptions &options, const TopoState &topo)
{
    const auto firstOf = [](const QString &wanted, const QString &own, const QString &fallback) {
        return !wanted.isEmpty() ? wanted : !own.isEmpty() ? own : fallback;
    };
    Pnt point = topo.nextPoint(reading.place);
    point.name = firstOf(options.name, reading.name, point.name);
    point.code = firstOf(options.code, reading.code, point.code);
    return point;
}

std::optional<StoredReading> storeReading(
    PointContext &context, Instrument &instrument, const Reading &reading, const StoreOptions &options)
{
    TopoState &topo = context.coding.topo();
    StoredReading stored{.point = proposedPoint(reading, options, topo), .reading = reading};
    if (!crds_xyDefined(reading.place)) {
        CPrompt(CLoadStr(text::ReadingNotStored)).ShowMessage(CLoadStr(text::ReadingWithoutPlace));
        return std::nullopt;
    }
    const bool isQuick = options.isQuick && storeQuickly(context, stored, options);
    if (!isQuick && (options.isInSeries || !storeByDialog(context, instrument, stored, options)))
        return std::nullopt;
    if (isQuick)
        PassingNotice::showText(CLoadStr(text::PointStoredNotice).arg(stored.point.name));
    // Do not pass on a height that a method has computed, nor one that was not corrected here: the pole may have been
    // given another height since its shot.
    const bool keepsHeight = (options.flags & PointEntry::HasFixedHeight)
        || (reading.shot && stored.reading.shot->targetHeight == reading.shot->targetHeight);
    if (!keepsHeight)
        instrument.noteStored(stored.reading, stored.point);
    return stored;
}
