// The controls of the drawing bar, and which of them each mode shows.
#include "survey/cogo/ui/drawtoolbar.h"

#include "project/projectcoding.h"
#include "text_cogo.h"
#include "totalstation/ui/totalstationtools.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"

#include <QEvent>

namespace {

constexpr double defaultTurns[] = {90, 45, 30};
constexpr int otherTurn = std::size(defaultTurns); // the item for any other angle, after these

QStringList wordsOf(std::initializer_list<int> texts)
{
    QStringList words;
    for (const int number : texts)
        words << CLoadStr(number);
    return words;
}

} // namespace

CDrawToolbar::CDrawToolbar(Workbench &bench)
    : CogoBar(bench, barMode),
      m_steps(bench.points, bench.coding.figures(), bench.coding.topo(), bench.job)
{
    addOutcome();
    m_mode = addChoice(CLoadStr(text::CogoDraw),
        wordsOf({text::CogoLine, text::DrawModeArc, text::DrawModeLinePoints, text::DrawModeArcPoints,
            text::DrawModeJoin}));
    m_start = addEnteredPoint(text::CogoStart, [this] {
        m_steps.beginNewFigure();
        if (mode() == Join)
            askForNextPoint();
    });
    addValueFields();
    m_joinKind = addChoice(CLoadStr(text::CogoKind),
        wordsOf({text::CogoLine, text::CogoArcRight, text::CogoArcLeft, text::CogoArcThrough, text::CogoSpline}));
    m_third = addEnteredPoint(text::CogoCentre, [this] { join(); });
    m_second = addEnteredPoint(text::CogoTo, [this] { join(); });
    addButtons();

    m_mode->setCurrentIndex(Join);
    for (CComboEx *choice : {m_mode, m_turn, m_definition, m_joinKind}) {
        choice->installEventFilter(this);
        connect(choice, &QComboBox::currentIndexChanged, this, &CDrawToolbar::showMode);
    }
    for (CComboEx *choice : {m_mode, m_joinKind})
        connect(choice, &QComboBox::currentIndexChanged, this, &CDrawToolbar::askForNextPoint);
    connect(m_definition, &QComboBox::currentIndexChanged, this, [this] {
        m_delta->setValue(90);
        m_length->setValue(0);
    });
    connect(&bench.subjects.get<TotalStationTools>().station(), &T2::distoRead, this, &CDrawToolbar::takeMeterReading);
    showMode();
}

void CDrawToolbar::addValueFields()
{
    m_direction = addField<DirectionField>(CLoadStr(text::CogoDirection));
    m_distance = addField<DistanceField>(CLoadStr(text::CogoDistance));
    m_left = addIconCommand(text::DrawTurnLeft, "arrow-counterclockwise", TurnLeft);
    m_turn = addChoice(CLoadStr(text::DrawTurnBy), {"90°", "45°", "30°", CLoadStr(text::DrawOtherTurn)});
    m_otherTurn = addField<AngleField>(CLoadStr(text::DrawTurnAngle));
    m_right = addIconCommand(text::DrawTurnRight, "arrow-clockwise", TurnRight);
    m_radius = addField<DistanceField>(CLoadStr(text::CogoRadius));
    m_rotation = addChoice(CLoadStr(text::CogoTurns), wordsOf({text::CogoRight, text::CogoLeft}));
    m_definition
        = addChoice(CLoadStr(text::DrawArcBy), wordsOf({text::CogoDelta, text::CogoChord, text::DrawArcLength}));
    m_delta = addField<AngleField>(CLoadStr(text::CogoDelta));
    m_length = addField<DistanceField>(CLoadStr(text::DrawArcLength));
    for (TypedField *field : {m_direction, m_distance, m_radius, m_length})
        field->setValue(0);
    m_otherTurn->setValue(90);
    m_delta->setValue(90);
}

void CDrawToolbar::addButtons()
{
    m_store = addStoreButton();
    m_join = addCommand(text::DrawJoinButton, "check-lg", JoinTyped);
    m_storeAs = addCommand(text::DrawStoreAs, "pencil-square", StoreThroughDialog);
    m_undo = addCommand(text::DrawUndoStep, "reply", Undo);
    addSmallDoneButton();
    setDefaultControl(m_store, Store);
}

void CDrawToolbar::showMode()
{
    const bool isJoin = mode() == Join, isArc = isArcMode(), isLine = !isJoin && !isArc;
    const auto definition = ArcDefinition(m_definition->GetSelectedData());
    const std::pair<QWidget *, bool> pieces[] = {{m_direction, !isJoin}, {m_distance, isLine}, {m_left, isLine},
        {m_turn, isLine}, {m_otherTurn, isLine && m_turn->GetSelectedData() == otherTurn}, {m_right, isLine},
        {m_radius, isArc}, {m_rotation, isArc}, {m_definition, isArc},
        {m_delta, isArc && definition == ArcDefinition::Delta}, {m_length, isArc && definition != ArcDefinition::Delta},
        {m_joinKind, isJoin}, {m_third, isJoin && needsThirdPoint()}, {m_second, isJoin}, {m_join, isJoin},
        {m_store, !isJoin}, {m_storeAs, !isJoin}};
    for (const auto &[piece, isShown] : pieces)
        setShown(piece, isShown);
    setLabel(m_length, definition == ArcDefinition::Chord ? text::CogoChord : text::DrawArcLength);
    setLabel(m_third, m_joinKind->GetSelectedData() == JoinArcThrough ? text::CogoOnArc : text::CogoCentre);
    refresh();
}

CDrawToolbar::Mode CDrawToolbar::mode() const { return Mode(m_mode->GetSelectedData()); }

bool CDrawToolbar::needsThirdPoint() const
{
    return m_joinKind->GetSelectedData() != JoinLine && m_joinKind->GetSelectedData() != JoinSpline;
}

double CDrawToolbar::turnAngle() const
{
    const int item = m_turn->GetSelectedData();
    return item < otherTurn ? defaultTurns[item] : m_otherTurn->value().value_or(undefined);
}

ArcInput CDrawToolbar::arcInput() const
{
    const auto definition = ArcDefinition(m_definition->GetSelectedData());
    return {.direction = m_direction->value().value_or(undefined),
        .radius = m_radius->value().value_or(undefined),
        .definition = definition,
        .parameter = (definition == ArcDefinition::Delta ? m_delta : m_length)->value().value_or(undefined),
        .isClockwise = m_rotation->GetSelectedData() == 0};
}

int CDrawToolbar::hintFor(const QObject *control) const
{
    const bool isChord = ArcDefinition(m_definition->GetSelectedData()) == ArcDefinition::Chord;
    const std::map<const QObject *, int> hints{{m_mode, text::DrawHintMode},
        {m_direction, isArcMode() ? text::DrawHintArcDirection : text::DrawHintDirection},
        {m_distance, text::DrawHintDistance}, {m_turn, text::DrawHintTurn}, {m_otherTurn, text::DrawHintTurn},
        {m_radius, text::DrawHintRadius}, {m_definition, text::DrawHintDefinition}, {m_delta, text::DrawHintDelta},
        {m_length, isChord ? text::DrawHintChord : text::DrawHintLength}, {m_joinKind, text::DrawHintJoin}};
    return hints.contains(control) ? hints.at(control) : 0;
}

bool CDrawToolbar::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::FocusIn && isInFront()) {
        if (const int hint = hintFor(watched))
            setTitle(CLoadStr(hint));
        else if (auto *field = qobject_cast<PointField *>(watched))
            pickInto(field);
    }
    return CogoBar::eventFilter(watched, event);
}
