// The four methods that construct a point from shots on lines.
#include "foundation/text.h"
#include "instrument/instruments.h"
#include "instrument/unsavedwork.h"
#include "job/jobstate.h"
#include "job/raw/rawwriter.h"
#include "shell/ui/workbench.h"
#include "survey/methods/ui/linemethoddlg.h"
#include "survey/methods/ui/modes.h"
#include "survey/methods/ui/signedfield.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_methods.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/typedfields.h"

static void exchange(UnsavedWork &work, LineShots::Slot &slot)
{
    work.field("shot", slot.shot);
    work.field("instrumentHeight", slot.instrumentHeight);
    work.field("azimuth", slot.azimuth);
}

namespace {

constexpr int thirdSlot = 2;

class CLineAngOffsetDlg : public LineMethodDlg {
public:
    CLineAngOffsetDlg(CSetupManager &manager, LineShots &shots)
        : LineMethodDlg(manager, shots,
            {text::LineAngleTitle, "Line_-_Angle_Offset.htm", {text::LinePoint1, text::LinePoint2, text::LineSight},
                text::LineAngleNote, text::LineAngleFailed})
    {
    }

protected:
    std::optional<PntXYZ> solve() const override
    {
        return whereSightMeets(line(), m_shots.station, m_shots.all[thirdSlot].azimuth);
    }
};

class CLineDistOffsetDlg : public LineMethodDlg {
public:
    CLineDistOffsetDlg(CSetupManager &manager, LineShots &shots)
        : LineMethodDlg(manager, shots,
            {text::LineDistTitle, "Line_-_Distance_Offset.htm", {text::LinePoint1, text::LinePoint2},
                text::LineDistNote, text::MethodSamePoints})
    {
        const SignedField::Texts texts[] = {{text::LineAlong, text::DistRight, text::DistLeft},
            {text::LineAcross, text::LineBehind, text::LineInFront},
            {text::DistVertical, text::DistUp, text::DistDown}};
        for (std::size_t i = 0; i < shots.offsets.size(); ++i)
            m_fields.emplace_back(*form(), manager.bench().units, texts[i], shots.isPositive[i]);
        showFields();
        for (std::size_t i = 0; i < m_fields.size(); ++i)
            m_fields[i].whenEdited([this, i](double offset) {
                m_shots.offsets[i] = offset;
                showNote();
                emit m_manager.instruments().changed(); // the entries that would be lost have changed
            });
    }

protected:
    bool takeFields() override
    {
        return m_fields[0].readInto(m_shots.offsets[0]) && m_fields[1].readInto(m_shots.offsets[1])
            && m_fields[2].readInto(m_shots.offsets[2]);
    }
    void showFields() override
    {
        for (std::size_t i = 0; i < m_fields.size(); ++i)
            m_fields[i].show(m_shots.offsets[i]);
        showNote();
    }
    std::optional<PntXYZ> solve() const override
    {
        const auto &[right, behind, up] = m_shots.offsets;
        return offsetFromLine(
            line(), m_shots.station, {right, behind, up}, m_manager.bench().job.scale.cogoCalc_getScaleFactor());
    }
    void writeOwnComments(RawWriter &records) const override
    {
        for (std::size_t i = 0; const int words : {text::LineAlongNote, text::LineAcrossNote, text::LineVerticalNote})
            records.WriteLine(CLoadStr(words).arg(m_shots.offsets[i++], 0, 'f', 4));
    }

    /// Shows the offset along the line in plan and along its slope. On a steep line, a tape reads the latter.
    QString describeLines() const override
    {
        const CSurveyUtility &units = m_manager.bench().units;
        const double along = std::abs(m_shots.offsets[0]);
        return CLoadStr(text::LineSlopes)
            .arg(units.FormatDistance(along), units.FormatDistance(along * std::hypot(1, slopeOf(line()))));
    }

private:
    std::vector<SignedField> m_fields;
};

class CLineIntersectDlg : public LineMethodDlg {
public:
    CLineIntersectDlg(CSetupManager &manager, LineShots &shots)
        : LineMethodDlg(manager, shots,
            {text::LineIntersectTitle, "Two_Line_Intersection.htm",
                {text::Line1Point1, text::Line1Point2, text::Line2Point1, text::Line2Point2}, text::LineIntersectNote,
                text::LineIntersectFailed})
    {
    }

protected:
    int lineCount() const override { return 2; }
    std::optional<PntXYZ> solve() const override { return cornerOf(line(0), line(1)); }
    /// Shows how far the lines pass above each other at the corner. Walls are often sighted at different heights, which
    /// do not tell the height of the corner.
    QString describeLines() const override
    {
        const auto corner = solve();
        const double apart = corner ? heightBetween(line(0), line(1), *corner) : 0;
        return corner ? CLoadStr(text::LineCornerApart).arg(m_manager.bench().units.FormatDistance(apart)) : QString();
    }
    QString labelInRecords(int slot) const override
    {
        return QStringLiteral("Pnt %1 of Line %2").arg(slot % 2 + 1).arg(slot / 2 + 1);
    }
};

class CLinePerpPntDlg : public LineMethodDlg {
public:
    CLinePerpPntDlg(CSetupManager &manager, LineShots &shots)
        : LineMethodDlg(manager, shots,
            {text::LinePerpTitle, "Line_-_Perpendicular_Point.htm",
                {text::LinePoint1, text::LinePoint2, text::LineThird}, text::LinePerpNote, text::MethodSamePoints}),
          m_name(addField<PointField>(*form(), CLoadStr(text::LineStoredThird), manager.bench().units))
    {
        auto *pick = new CBtn(CLoadStr(text::LinePick), QStringLiteral("map"));
        form()->addWidget(pick, true);
        showFields();
        connect(pick, &CBtn::clicked, this, &CLinePerpPntDlg::OnPickPoint);
        connect(m_name, &QLineEdit::textChanged, this, &CLinePerpPntDlg::OnPointNameChanged);
    }

protected:
    void showFields() override { m_name->setText(m_shots.thirdPoint); }
    bool isComplete() const override
    {
        return m_shots.all[0].shot && m_shots.all[1].shot && (m_shots.all[thirdSlot].shot || m_name->point());
    }
    std::optional<PntXYZ> solve() const override
    {
        const LineShots::Slot &third = m_shots.all[thirdSlot];
        return perpendicularFootOnLine(line(), third.shot ? placeOf(thirdSlot) : m_name->point().value_or(Pnt()));
    }
    QString labelInRecords(int slot) const override
    {
        return slot == thirdSlot ? CLoadStr(text::LineThirdNote) : CLoadStr(text::LinePointNote).arg(slot + 1);
    }
    void writeOwnComments(RawWriter &records) const override
    {
        if (const auto given = m_shots.all[thirdSlot].shot ? std::nullopt : m_name->point())
            records.WriteLine(
                QString::asprintf("SP,PN%s,N %.4f,E %.4f,EL%.4f,--%s", qUtf8Printable(given->name), given->y, given->x,
                    isDefined(given->z) ? given->z : storedUndefined, qUtf8Printable(labelInRecords(thirdSlot))));
    }

private:
    void OnPointNameChanged()
    {
        m_shots.thirdPoint = m_name->name();
        m_shots.all[thirdSlot] = {};
        RefreshGrid();
    }
    void OnPickPoint()
    {
        ShowLineGraphics();
        pickPointFor(m_manager.bench(), *m_name, CLoadStr(text::LinePickPrompt));
    }

    PointField *m_name;
};

class LineTool : public PagedMethod {
public:
    LineTool(CSetupManager &manager, MeasureMode mode) : PagedMethod(manager, mode, text::LineBar) { }
    Want want() const override
    {
        const bool isSight = m_mode == MeasureMode::LineAngleOffset && m_shots.current == thirdSlot;
        return {.quantity = isSight ? Want::AnglesOnly : Want::Place, .needsSetup = true};
    }

    QString unstored() const override
    {
        return shotsText(std::ranges::count_if(m_shots.all, [](const auto &slot) { return slot.shot.has_value(); }));
    }

    void exchange(UnsavedWork &work) override
    {
        work.field("shots", m_shots.all);
        work.field("current", m_shots.current);
        work.field("station", m_shots.station);
        work.field("thirdPoint", m_shots.thirdPoint);
        const char *const offsets[] = {"right", "behind", "up"};
        for (std::size_t i = 0; i < m_shots.offsets.size(); ++i)
            work.field(offsets[i], m_shots.offsets[i]);
        m_shots.current = std::clamp(m_shots.current, 0, int(m_shots.all.size()) - 1);
    }

protected:
    void reset() override { m_shots = {}; }
    void SetObservation(const Reading &reading) override
    {
        m_shots.all[std::size_t(m_shots.current)] = {reading.shot};
        if (m_shots.current == thirdSlot)
            m_shots.thirdPoint.clear();
        m_shots.current = (m_shots.current + 1) % m_slotCount;
    }
    std::optional<QString> runPage() override
    {
        followSetup();
        const std::unique_ptr<LineMethodDlg> page = makePage();
        m_slotCount = page->slotCount();
        return page->DoModal() == CXGDialog::Ok ? std::optional(page->nextShot()) : std::nullopt;
    }

private:
    /// Takes over the station, its instrument height and its orientation, which may have been corrected since the
    /// shots.
    void followSetup()
    {
        const COrientate &setup = m_manager.bench().job.orientation;
        if (!m_manager.IsInstrumentOriented()) // it has ended since
            return;
        m_shots.station = setup.GetOccupiedPoint().value_or(Pnt());
        for (LineShots::Slot &slot : m_shots.all) {
            if (slot.shot)
                slot = {slot.shot, setup.instrumentHeight, azimuthOfSight(m_manager.bench(), *slot.shot)};
        }
    }
    std::unique_ptr<LineMethodDlg> makePage()
    {
        switch (m_mode) {
        case MeasureMode::LineAngleOffset:
            return std::make_unique<CLineAngOffsetDlg>(m_manager, m_shots);
        case MeasureMode::LineDistanceOffset:
            return std::make_unique<CLineDistOffsetDlg>(m_manager, m_shots);
        case MeasureMode::LineIntersection:
            return std::make_unique<CLineIntersectDlg>(m_manager, m_shots);
        default:
            return std::make_unique<CLinePerpPntDlg>(m_manager, m_shots);
        }
    }

    LineShots m_shots;
    int m_slotCount = 1;
};

} // namespace

std::unique_ptr<MeasureTool> makeLineTool(CSetupManager &manager, MeasureMode mode)
{
    return std::make_unique<LineTool>(manager, mode);
}
