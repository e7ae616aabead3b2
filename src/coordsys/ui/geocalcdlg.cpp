#include "coordsys/ui/geocalcdlg.h"

#include "coordsys/geocoordsys.h"
#include "coordsys/ui/geocsdetailsdlg.h"
#include "coordsys/ui/geopredefdlg.h"
#include "foundation/text.h"
#include "text_answers.h"
#include "text_coordsys.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/textpage.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/forms/formfield.h"
#include "units/shownunits.h"

#include <QLabel>

namespace {

enum Command { ConvertToFirst = 1157, ChooseSystems = 1163 };

constexpr GeodeticCalculator::Coordinate coordinates[]
    = {GeodeticCalculator::FirstCoordinate, GeodeticCalculator::SecondCoordinate, GeodeticCalculator::Height};

/// Returns the text without the narrow space before its unit.
QString typedText(const CEditEx &edit) { return edit.text().remove(QChar(0x202f)); }

} // namespace

CGeoCalcDlg::CGeoCalcDlg(CGPSPosition &positions, CoordSysHost &host, CSurveyUtility &utility, QWidget *parent)
    : CXGDialog(parent),
      m_positions(positions),
      m_host(host),
      m_utility(utility),
      m_calculator(positions, utility, host.GetCalculatorSystems())
{
    SetTitle(CLoadStr(text::GeodeticCalculatorTitle));
    SetHelpPage(QStringLiteral("coordinate_calculator.htm"));
    SetOkButton(CLoadStr(text::ConvertToSecond), QStringLiteral("arrow-down"));
    addButton(CLoadStr(text::ConvertToFirst), QStringLiteral("arrow-up"), ConvertToFirst);
    addButton(CLoadStr(text::ChooseSystems), QStringLiteral("globe"), ChooseSystems);
    SetDoneButton();
    addSide(GeodeticCalculator::First);
    addSide(GeodeticCalculator::Second);
    refresh();
}

int CGeoCalcDlg::DoModal()
{
    if (!m_calculator.isReady() && !chooseSystems())
        return Cancel;
    return CXGDialog::DoModal();
}

void CGeoCalcDlg::addSide(Side side)
{
    SideFields &fields = m_sides[side];
    fields.heading = form()->addHeading({});
    for (const auto coordinate : coordinates) {
        CEditEx *edit = form()->addNumber(m_calculator.label(side, coordinate));
        fields.edits[coordinate] = edit;
        connect(edit, &QLineEdit::textEdited, this, [this, side] { forgetResult(side); });
        connect(edit, &QLineEdit::editingFinished, this, [this, side, coordinate, edit] {
            if (m_calculator.setText(side, coordinate, typedText(*edit)))
                edit->setText(withSpacedUnits(m_calculator.text(side, coordinate)));
        });
    }
    auto *about = new CBtn(CLoadStr(side == GeodeticCalculator::First ? text::AboutFirst : text::AboutSecond),
        QStringLiteral("info-circle"));
    form()->addWidget(about, true);
    connect(about, &QPushButton::clicked, this, [this, side] { showInformation(side); });
}

/// Clears the converted position, because the one that it was computed from is being changed.
void CGeoCalcDlg::forgetResult(Side typed)
{
    if (!std::exchange(m_isConverted, false))
        return;
    const Side other = typed == GeodeticCalculator::First ? GeodeticCalculator::Second : GeodeticCalculator::First;
    for (const auto coordinate : coordinates) {
        m_calculator.setText(other, coordinate, {});
        m_sides[other].edits[coordinate]->clear();
    }
}

void CGeoCalcDlg::refresh()
{
    for (const Side side : {GeodeticCalculator::First, GeodeticCalculator::Second}) {
        SideFields &fields = m_sides[side];
        fields.heading->setText(
            CLoadStr(side == GeodeticCalculator::First ? text::SystemOneHeading : text::SystemTwoHeading)
                .arg(m_calculator.key(side)));
        for (const auto coordinate : coordinates) {
            FormField::of(fields.edits[coordinate])->setLabel(m_calculator.label(side, coordinate));
            fields.edits[coordinate]->setText(withSpacedUnits(m_calculator.text(side, coordinate)));
        }
    }
}

bool CGeoCalcDlg::takeTypedValues()
{
    for (const Side side : {GeodeticCalculator::First, GeodeticCalculator::Second})
        for (const auto coordinate : coordinates) {
            CEditEx *edit = m_sides[side].edits[coordinate];
            if (m_calculator.setText(side, coordinate, typedText(*edit)))
                continue;
            CPrompt(title()).ShowMessage(CLoadStr(text::NotReadable).arg(edit->text()));
            form()->refuse(edit);
            return false;
        }
    return true;
}

void CGeoCalcDlg::convertFrom(Side side)
{
    if (!takeTypedValues())
        return;
    const auto outcome = m_calculator.convertFrom(side);
    m_isConverted = outcome.isConverted;
    refresh();
    if (!outcome.remark.isEmpty())
        CPrompt(title()).ShowMessage(outcome.remark);
}

void CGeoCalcDlg::showInformation(Side side)
{
    if (!takeTypedValues())
        return;
    if (!m_calculator.hasPosition(side)) {
        CGeocsDetailsDlg(m_positions.dictionary(), m_utility, SystemEditor::View, m_calculator.key(side)).DoModal();
        return;
    }
    TextPage page(title(), m_calculator.information(side));
    page.wrapLines();
    page.DoModal();
}

bool CGeoCalcDlg::chooseSystems()
{
    CGeoCalcSelectDlg choice(m_positions, m_utility, m_calculator.systems());
    if (choice.DoModal() != Ok)
        return false;
    m_calculator.setSystems(choice.GetSelection());
    m_host.SetCalculatorSystems(choice.GetSelection());
    m_host.SaveSettings();
    refresh();
    return true;
}

void CGeoCalcDlg::OnOK() { convertFrom(GeodeticCalculator::First); }

void CGeoCalcDlg::OnCommand(int command)
{
    if (command == ConvertToFirst)
        convertFrom(GeodeticCalculator::Second);
    else if (command == ChooseSystems)
        chooseSystems();
    else
        CXGDialog::OnCommand(command);
}

CGeoCalcSelectDlg::CGeoCalcSelectDlg(
    CGPSPosition &positions, const CSurveyUtility &units, const CalculatorSystems &systems, QWidget *parent)
    : CXGDialog(parent),
      m_positions(positions),
      m_units(units)
{
    SetTitle(CLoadStr(text::CalculatorSystemsTitle));
    SetHelpPage(QStringLiteral("coordinate_calculator.htm"));
    SetOkButton(CLoadStr(text::UseSystem));
    addSide(m_first, systems.system1, systems.geoid1, text::SystemOneHeading);
    addSide(m_second, systems.system2, systems.geoid2, text::SystemTwoHeading);
}

void CGeoCalcSelectDlg::addSide(SideFields &side, const QString &key, const QString &geoidName, int heading)
{
    side.key = m_positions.dictionary().find(key) ? key : QString();
    form()->addHeading(CLoadStr(heading).arg(QString()).remove(u':').trimmed());
    side.system = form()->addButtons({{CLoadStr(text::AnswerChoose), "search"}}).first();
    side.description = form()->addNote({});
    side.geoid = form()->addCombo(CLoadStr(text::GeoidLabel));
    const ChoiceList geoids = m_positions.FillGeoidCombo(geoidName, true);
    for (const auto &geoid : geoids.choices)
        side.geoid->AddItem(geoid.text, geoid.data);
    side.geoid->setCurrentIndex(std::max(geoids.selected, 0));
    connect(side.system, &QPushButton::clicked, this, [this, &side] { chooseSystem(side); });
    show(side);
}

void CGeoCalcSelectDlg::show(SideFields &side)
{
    side.system->setText(side.key.isEmpty() ? CLoadStr(text::AnswerChoose) : side.key);
    side.description->setText(CGeoCoordSys(m_positions.dictionary(), side.key).GetDescriptionLines());
    form()->setShown(side.description, !side.key.isEmpty());
}

void CGeoCalcSelectDlg::chooseSystem(SideFields &side)
{
    CGeoPredefDlg choice(m_positions.dictionary(), m_units, side.key, CGeoPredefDlg::AllSystems);
    if (choice.DoModal() != Ok)
        return;
    side.key = choice.GetSelectedKey();
    show(side);
}

CalculatorSystems CGeoCalcSelectDlg::GetSelection() const
{
    return {m_first.key, storedGeoidName(m_first.geoid->currentText()), m_second.key,
        storedGeoidName(m_second.geoid->currentText())};
}

void CGeoCalcSelectDlg::OnOK()
{
    for (const SideFields *side : {&m_first, &m_second}) {
        if (!side->key.isEmpty())
            continue;
        CPrompt(CLoadStr(text::NoSystemChosenTitle)).ShowMessage(CLoadStr(text::ChooseBothSystems));
        return;
    }
    CXGDialog::OnOK();
}
