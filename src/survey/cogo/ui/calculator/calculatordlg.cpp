#include "survey/cogo/ui/calculator/calculatordlg.h"

#include "kit/device/devicefolders.h"
#include "shell/keymap.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/menuapp.h"
#include "shell/ui/workbench.h"
#include "survey/cogo/ui/calculator/calculatorface.h"
#include "text_calculator.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/lists/gridview.h"

#include <QKeyEvent>

using enum CalculatorStack::Operation;

namespace {

constexpr int maxEntryLength = 20;

FieldKind kindOfAskingField(const QWidget &window)
{
    for (const TypedField *field : window.findChildren<TypedField *>()) {
        if (!field->isFetching())
            continue;
        if (dynamic_cast<const DistanceField *>(field))
            return FieldKind::Distance;
        if (dynamic_cast<const StationField *>(field))
            return FieldKind::Station;
        if (dynamic_cast<const AngleField *>(field))
            return FieldKind::Angle;
        if (dynamic_cast<const DirectionField *>(field))
            return FieldKind::Direction;
    }
    return FieldKind::Unknown;
}

} // namespace

void installCalculator(Workbench &bench)
{
    CalculatorStack &stack = bench.subjects.make<CalculatorStack>();
    bench.frame.fieldSources.calculator = [&bench, &stack](const QString &text, bool wantsResult) {
        CCalculatorDlg dialog(stack, bench.units, bench.folders.data, wantsResult, &bench.frame);
        dialog.SetInitialText(text, kindOfAskingField(bench.frame));
        dialog.DoModal();
        return dialog.GetResultText();
    };
    const auto show = [&bench] { bench.frame.fieldSources.calculator({}, false); };
    bench.menu.bind(MenuId::Calculator, show);
    bench.keys.bindWhenIdle(KeyId::Calculator, show);
}

CCalculatorDlg::CCalculatorDlg(
    CalculatorStack &stack, const CSurveyUtility &units, const QString &folder, bool wantsResult, QWidget *parent)
    : CXGDialog(parent),
      m_stack(stack),
      m_units(units),
      m_folder(folder),
      m_wantsResult(wantsResult),
      m_face(new CalculatorFace(&m_rows))
{
    SetTitle(CLoadStr(text::CalculatorTitle));
    SetHelpPage("Calculator_Overview.htm");
    SetHeaderStyle(NoButtons);
    setZone(CXGHeader::Calculator, false);
    setZone(CXGHeader::Keyboard, false);
    for (int level = CalculatorStack::levelCount; level > 0; --level)
        m_rows.addRow({QStringLiteral("%1:").arg(level), QString()});
    addFunctionKeys();
    addNumberKeys();
    m_face->entry->setMaxLength(maxEntryLength);
    m_face->entry->setAccessibleName(CLoadStr(text::CalculatorEntry));
    connect(m_face->back, &CBtn::clicked, this, &CCalculatorDlg::OnReturn);
    setContent(m_face);
    setFirstField(m_face->stack);
    m_stack.LoadStack(m_folder);
    SetEditing(false);
    SetShift(false);
    RefreshStack();
}

void CCalculatorDlg::SetInitialText(const QString &text, FieldKind field)
{
    m_field = field;
    if (const auto value = startingValue(text, field, m_units))
        m_stack.push(*value);
    RefreshStack();
}

CBtn *CCalculatorDlg::addKey(const QString &caption, std::function<void()> action)
{
    CBtn *key = m_face->addKey(caption);
    connect(key, &CBtn::clicked, this, std::move(action));
    return key;
}

void CCalculatorDlg::addOperation(const QString &caption, Operation operation)
{
    addKey(caption, [this, operation] { run(operation); });
}

void CCalculatorDlg::addShifted(const Face &plain, const Face &shifted)
{
    CBtn *key = addKey(plain.caption, [this, plain, shifted] {
        if (run(m_shift->isChecked() ? shifted.operation : plain.operation))
            SetShift(false);
    });
    m_shiftedKeys.append({key, plain, shifted});
}

void CCalculatorDlg::addFunctionKeys()
{
    addOperation("m", ToMetres);
    addOperation("ft", ToFeet);
    addOperation("ftUS", ToUsFeet);
    addOperation("deg", ToDegrees);
    addOperation("rad", ToRadians);
    addOperation("gon", ToGon);
    addKey(CLoadStr(text::CalculatorClear), [this] { isEditing() || run(Clear); });

    addShifted({"sin", Sin}, {"asin", Asin});
    addShifted({"cos", Cos}, {"acos", Acos});
    addShifted({"tan", Tan}, {"atan", Atan});
    addShifted({"P›R", PolarToRectangular}, {"R›P", RectangularToPolar});
    addShifted({"dms›", DmsToDegrees}, {"›dms", DegreesToDms});
    addShifted({"dms+", DmsAdd}, {"dms−", DmsSubtract});
    addKey("E", [this] { TypeChar("E"); });

    m_shift = addKey(CLoadStr(text::CalculatorShift), [this] { SetShift(m_shift->isChecked()); });
    m_shift->setCheckable(true);
    m_shift->setRole(CBtn::Plain);
    addShifted({"1/x", Reciprocal}, {"π", Pi});
    addShifted({"x²", Square}, {"y^x", Power});
    addShifted({"√x", SquareRoot}, {"x√y", Root});
    addShifted({"log", Log}, {"10^x", TenToThe});
    addShifted({"ln", Ln}, {"e^x", EToThe});
    addKey("+/−", [this] { changeSign(); });
}

void CCalculatorDlg::addNumberKeys()
{
    const auto addCharacters = [this](const QString &characters) {
        for (const QChar character : characters)
            addKey(character, [this, character] { TypeChar(character); });
    };
    addCharacters("789");
    addOperation("÷", Divide);
    addKey(CLoadStr(text::CalculatorEdit), [this] { editLevel(); });
    addCharacters("456");
    addOperation("×", Multiply);
    addKey(CLoadStr(text::CalculatorSwap), [this] { swapOrRoll(); });
    addCharacters("123");
    addOperation("−", Subtract);
    addKey(CLoadStr(text::CalculatorDrop), [this] { isEditing() ? SetEditing(false) : void(run(Drop)); });
    addCharacters("0.");
    CBtn *backspace = addKey({}, [this] { m_face->entry->backspace(); });
    backspace->SetIcon("backspace");
    backspace->setAccessibleName(CLoadStr(text::CalculatorBackspace));
    addOperation("+", Add);
    addKey(CLoadStr(text::CalculatorEnter), [this] { enter(); });
}

void CCalculatorDlg::RefreshStack()
{
    for (int row = 0; row < CalculatorStack::levelCount; ++row) {
        const CalculatorValue &value = m_stack.level(CalculatorStack::levelCount - row);
        m_rows.setText(row, 1, value.isPresent() ? FormatValue(value.number) + UnitSuffix(value.unit) : QString());
    }
    m_face->stack->clearSelection();
    m_face->stack->scrollToBottom();
}

void CCalculatorDlg::SetShift(bool isOn)
{
    m_shift->setChecked(isOn);
    for (const ShiftedKey &key : std::as_const(m_shiftedKeys))
        key.button->setText(isOn ? key.shifted.caption : key.plain.caption);
    const int caption = !m_wantsResult ? text::CalculatorDone : isOn ? text::CalculatorLeave : text::CalculatorUse;
    m_face->back->setText(CLoadStr(caption));
    m_face->back->SetIcon(caption == text::CalculatorLeave ? "x-lg" : "check-lg");
}

bool CCalculatorDlg::isEditing() const { return m_face->entry->isEnabled(); }

void CCalculatorDlg::SetEditing(bool isOn)
{
    if (!isOn) {
        if (m_face->entry->hasFocus()) // a key that has the focus keeps it
            m_face->stack->setFocus();
        m_face->entry->clear();
    }
    m_face->entry->setEnabled(isOn);
    if (isOn)
        m_face->entry->setFocus();
}

void CCalculatorDlg::TypeChar(const QString &character)
{
    SetEditing(true);
    m_face->entry->insert(character);
}

bool CCalculatorDlg::PushEntry()
{
    if (const QString entry = m_face->entry->text(); !entry.isEmpty()) {
        QString error;
        const auto number = ParseEntry(entry, m_units, &error);
        if (!number) {
            ShowError(error);
            return false;
        }
        m_stack.push({*number, CalculatorValue::Plain});
    }
    SetEditing(false);
    RefreshStack();
    return true;
}

bool CCalculatorDlg::run(Operation operation)
{
    if (!PushEntry())
        return false;
    const auto failure = m_stack.run(operation);
    RefreshStack();
    if (failure)
        ShowError(failure->text);
    return !failure;
}

void CCalculatorDlg::enter() { m_face->entry->text().isEmpty() ? run(Duplicate) : PushEntry(); }

void CCalculatorDlg::changeSign()
{
    if (!isEditing()) {
        run(ChangeSign);
        return;
    }
    QString entry = m_face->entry->text();
    int caret = m_face->entry->cursorPosition();
    changeSignOfEntry(entry, caret);
    if (entry.size() > maxEntryLength)
        return;
    m_face->entry->setText(entry);
    m_face->entry->setCursorPosition(caret);
}

void CCalculatorDlg::editLevel()
{
    const CalculatorValue value = m_stack.level(1);
    if (!isEditing() && value.isPresent() && run(Drop))
        TypeChar(FormatValue(value.number));
}

void CCalculatorDlg::swapOrRoll()
{
    if (isEditing())
        return;
    if (const int row = m_face->stack->selectedRow(); row >= 0)
        m_stack.roll(CalculatorStack::levelCount - row);
    else
        run(Swap);
    RefreshStack();
}

void CCalculatorDlg::OnReturn()
{
    const bool isLeaving = m_shift->isChecked();
    if (!isLeaving && !PushEntry())
        return;
    m_stack.SaveStack(m_folder);
    if (m_wantsResult && !isLeaving)
        m_result = resultText(m_stack.level(1), m_field);
    EndDialog(Ok);
}

void CCalculatorDlg::ShowError(const QString &message)
{
    CPrompt(CLoadStr(text::CalculatorErrorTitle)).ShowMessage(message);
}

bool CCalculatorDlg::PreTranslateMessage(QKeyEvent *key)
{
    static const QHash<QString, Operation> operators{{"+", Add}, {"-", Subtract}, {"*", Multiply}, {"/", Divide}};
    const QString typed = key->text();
    const bool isEnter = key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter;
    const bool isOfPad = key->modifiers() & Qt::KeypadModifier;
    const bool isPoint = typed == "." || (isOfPad && typed == ",");
    if (isEnter && qobject_cast<CBtn *>(QApplication::focusWidget()))
        return false; // Enter presses the button that has the focus
    if (isEnter)
        enter();
    else if (isPoint || (typed.size() == 1 && typed[0].isDigit()))
        TypeChar(isPoint ? "." : typed);
    // On the main keyboard, operators may be signs within an entry.
    else if (operators.contains(typed) && (isOfPad || !isEditing()))
        run(operators[typed]);
    else
        return CXGDialog::PreTranslateMessage(key);
    return true;
}
