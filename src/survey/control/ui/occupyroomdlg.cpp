#include "foundation/geometry/cogocalc.h"
#include "instrument/unsavedwork.h"
#include "points/ui/editpoints.h"
#include "project/projectsession.h"
#include "shell/ui/subjects/coordsystools.h"
#include "shell/ui/workbench.h"
#include "survey/control/localstation.h"
#include "survey/control/ui/controlmode.h"
#include "survey/setup/ui/methodpage.h"
#include "survey/setup/ui/setupmanager.h"
#include "text_answers.h"
#include "text_control.h"
#include "text_setup.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/surveyutility.h"

namespace {

constexpr double quarterTurn = 90;

QStringList directionNames()
{
    return {CLoadStr(text::RoomNorth), CLoadStr(text::RoomEast), CLoadStr(text::RoomSouth), CLoadStr(text::RoomWest)};
}

void writeRoom(RawWriter &records, const Room &room)
{
    records.WriteLine(CLoadStr(text::RoomNote));
    records.WriteLine(
        CLoadStr(text::RoomBaselineNote) + u' ' + directionNames()[qRound(room.baselineAzimuth / quarterTurn)]);
    records.WriteLine(
        QString::asprintf("N %.4f,E %.4f,EL%.4f,--Origin Pnt", room.origin.y, room.origin.x, room.origin.z));
    writeSights(records, room.instrumentHeight, room.toOrigin, room.toBaseline);
}

/// Asks for the coordinates of the origin and the direction of the baseline. Ok means: measure the two shots.
class COccupyRoomDlg : public MethodPage {
public:
    COccupyRoomDlg(CSetupManager &manager, Room &room) : MethodPage(manager), m_room(room)
    {
        SetTitle(CLoadStr(text::RoomTitle));
        SetHelpPage(QStringLiteral("Occupy_Room.htm"));
        SetHeaderStyle(OkExtraCancel);
        SetOkButton(CLoadStr(text::RoomMeasure), QStringLiteral("bullseye"));
        SetExtraButton(CLoadStr(text::RoomStore), QStringLiteral("check-lg"));
        extraButton()->setEnabled(isDefined(room.toOrigin.slope) && isDefined(room.toBaseline.slope));
        addNumber(text::SetupInstrumentHeight, room.instrumentHeight);
        m_direction = form()->addCombo(
            CLoadStr(text::RoomBaseline), directionNames(), qRound(room.baselineAzimuth / quarterTurn));
        addNumber(text::RoomNorthing, room.origin.y);
        addNumber(text::RoomEasting, room.origin.x);
        addNumber(text::RoomElevation, room.origin.z);
    }

protected:
    void OnOK() override
    {
        if (readFields())
            CXGDialog::OnOK();
    }
    void OnCommand(int) override { OnStore(); }

private:
    void addNumber(int label, double &value)
    {
        auto *field = addField<DistanceField>(*form(), CLoadStr(label), m_manager.bench().units);
        field->setValue(value);
        m_numbers.append({field, &value});
    }

    bool readFields()
    {
        m_room.baselineAzimuth = m_direction->currentIndex() * quarterTurn;
        return std::ranges::all_of(
            m_numbers, [](const auto &number) { return number.first->readInto(*number.second); });
    }

    void OnStore()
    {
        Workbench &bench = m_manager.bench();
        if (!readFields())
            return;
        Room room = m_room;
        if (bench.units.AxesPointSouth()) // the surveyor chose a direction of the compass
            room.baselineAzimuth += 2 * quarterTurn;
        const auto place = stationInRoom(room, reductionRules(bench.job));
        if (!place)
            return CPrompt(title()).ShowMessage(CLoadStr(text::RoomSamePlace));
        Pnt station(*place);
        if (CDlgEditPnts(bench.pointContext)
                .DoModal(station, PointOrigin::measuredAuxiliary(), 0, nullptr, nullptr, CLoadStr(text::RoomStation))
            != Ok)
            return;
        SetupRecord setup{.orientation = COrientate(&bench.points), .isByAzimuth = true};
        setup.orientation.SetOccupiedPoint(station.name);
        setup.orientation.backsightAzimuth = azm(*place, m_room.origin);
        setup.orientation.backsightShot = m_room.toOrigin;
        setup.orientation.instrumentHeight = m_room.instrumentHeight;
        if (!m_manager.CommitSetup(setup, {.writeRecords = [this](RawWriter &records) { writeRoom(records, m_room); }}))
            return m_manager.ClearOrientation();
        recordStationElevation(m_manager, m_room.toOrigin, Pnt(m_room.origin));
        EndDialog(Cancel);
    }

    Room &m_room;
    CComboEx *m_direction;
    QList<std::pair<DistanceField *, double *>> m_numbers;
};

class OccupyRoomTool : public ControlMode {
public:
    explicit OccupyRoomTool(CSetupManager &manager) : ControlMode(manager, MeasureMode::OccupyRoom, text::RoomBar) { }
    bool enter() override
    {
        RunOccupyRoom();
        return false;
    }
    bool take(const Reading &reading) override
    {
        ContinueOccupyRoom(*reading.shot);
        return true;
    }
    QString unstored() const override
    {
        return shotsText(isDefined(m_room.toOrigin.slope) + isDefined(m_room.toBaseline.slope));
    }
    void exchange(UnsavedWork &work) override
    {
        work.field("origin", m_room.origin);
        work.field("baseline", m_room.baselineAzimuth);
        work.field("instrumentHeight", m_room.instrumentHeight);
        work.field("toOrigin", m_room.toOrigin);
        work.field("toBaseline", m_room.toBaseline);
    }
    std::vector<Choice> choices() override { return {dialogChoice(text::RoomTitle), endChoice(text::ControlEnd)}; }

private:
    void RunOccupyRoom()
    {
        if (m_manager.IsInstrumentOriented()
            && !CPrompt(CLoadStr(text::RoomTitle))
                    .confirmAction(CLoadStr(text::RoomReplaceSetup), text::AnswerSetUp, text::AnswerCancel))
            return;
        m_room = {};
        begin();
    }

    void ContinueOccupyRoom(const Shot &shot)
    {
        if (std::exchange(m_isOriginNext, false)) {
            m_room.toOrigin = shot;
            m_room.toBaseline = {};
            setTitle(CLoadStr(text::RoomMeasureBaseline));
        } else {
            m_room.toBaseline = shot;
            showDialogSoon();
        }
    }

    void showDialog() override
    {
        if (COccupyRoomDlg(m_manager, m_room).DoModal() != CXGDialog::Ok)
            return endMode();
        m_isOriginNext = true;
        awaitShot(CLoadStr(text::RoomMeasureOrigin));
        m_manager.measureIfQuick();
    }

    Room m_room;
    bool m_isOriginNext = true;
};

} // namespace

std::unique_ptr<MeasureTool> makeOccupyRoomTool(CSetupManager &manager)
{
    return std::make_unique<OccupyRoomTool>(manager);
}
