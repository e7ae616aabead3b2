#include "survey/localization/ui/ltparamdlg.h"

#include "foundation/text.h"
#include "instrument/instruments.h"
#include "job/jobstate.h"
#include "job/points/pointstore.h"
#include "project/projectcoordsys.h"
#include "project/projectsession.h"
#include "project/ui/recomputednotice.h"
#include "shell/ui/mainframe.h"
#include "shell/ui/quillmarkview.h"
#include "shell/ui/workbench.h"
#include "survey/localization/ui/factorfield.h"
#include "survey/localization/ui/ltpairsdlg.h"
#include "text_localization.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "units/shownunits.h"
#include "units/surveyutility.h"

#include <QLabel>

CLTParamDlg::CLTParamDlg(Workbench &bench, Instruments &instruments, SiteFit &fit)
    : CXGDialog(&bench.frame),
      m_bench(bench),
      m_instruments(instruments),
      m_fit(fit)
{
    SetTitle(CLoadStr(text::FitTitle));
    SetHelpPage(QStringLiteral("transformation_setup.htm"));
    SetOkButton(CLoadStr(text::FitApply));
    SetDoneButton();
    const auto buttons
        = form()->addButtons({{CLoadStr(text::FitPairs), "list-ul"}, {CLoadStr(text::FitScaleFromGnss), "rover"}});
    m_scaleFromGnss = buttons[1];
    m_shiftAtSite = form()->addNote({});
    setFirstField(buttons[0]);
    connect(buttons[0], &QPushButton::clicked, this, &CLTParamDlg::OnEditPairs);
    connect(m_scaleFromGnss, &QPushButton::clicked, this, &CLTParamDlg::OnScaleFromGnss);
    connect(&instruments, &Instruments::changed, this, [this] { m_scaleFromGnss->setEnabled(hasReceiver()); });

    const auto length = [&](int label) {
        return addField<DistanceField>(*form(), CLoadStr(label), bench.units, CEditEx::FromCalculator);
    };
    const auto factor = [&](int label, FactorField::Kind kind) {
        return addField<FactorField>(*form(), CLoadStr(label), bench.units, kind);
    };
    using Parameters = LocalTransformation;
    m_rows = {{length(text::FitOriginNorth), &Parameters::originNorth},
        {length(text::FitOriginEast), &Parameters::originEast}, {length(text::FitShiftNorth), &Parameters::shiftNorth},
        {length(text::FitShiftEast), &Parameters::shiftEast},
        {addField<AngleField>(*form(), CLoadStr(text::FitRotation), bench.units), &Parameters::rotation},
        {factor(text::FitScale, FactorField::Scale), &Parameters::scale},
        {length(text::FitHeightShift), &Parameters::heightShift},
        {factor(text::FitNorthSlope, FactorField::Slope), &Parameters::northSlope},
        {factor(text::FitEastSlope, FactorField::Slope), &Parameters::eastSlope}};
    for (const Row &row : m_rows) // hide the note, because it belongs to the parameters before typing
        connect(row.field, &QLineEdit::textEdited, this, [this] { form()->setShown(m_shiftAtSite, false); });
}

int CLTParamDlg::DoModal()
{
    const int result = CXGDialog::DoModal();
    if (const auto failure = m_fit.recordParameters())
        CPrompt(title()).ShowMessage(failure->text);
    return result;
}

bool CLTParamDlg::hasReceiver() const
{
    const Instrument &instrument = m_instruments.current();
    return isGnssKind(instrument.kind()) && instrument.isConnected();
}

void CLTParamDlg::LoadParameters()
{
    m_scaleFromGnss->setEnabled(hasReceiver());
    FillParameterGrid();
}

void CLTParamDlg::FillParameterGrid()
{
    for (const Row &row : m_rows)
        row.field->setValue(m_fit.transformation().parameters().*row.parameter);
    const auto move = m_fit.shiftAtSite();
    form()->setShown(m_shiftAtSite, move.has_value());
    if (!move)
        return;
    QString text = CLoadStr(text::FitMoveAtSite);
    for (const double length : {move->y, move->x, move->z})
        text = text.arg(m_bench.units.FormatDistance(length));
    m_shiftAtSite->setText(withSpacedUnits(text));
}

bool CLTParamDlg::takeFields()
{
    const LocalTransformation present = m_fit.transformation().parameters();
    LocalTransformation typed = present;
    bool isChanged = false;
    for (const Row &row : m_rows) {
        if (!row.field->readInto(typed.*row.parameter))
            return false;
        isChanged = isChanged || typed.*row.parameter != present.*row.parameter;
    }
    if (isChanged)
        m_fit.transformation().SetParameters(typed);
    return true;
}

void CLTParamDlg::OnCancel()
{
    if (takeFields())
        CXGDialog::OnCancel();
}

void CLTParamDlg::OnEditPairs()
{
    if (!takeFields())
        return;
    CLTPairsDlg(m_bench, m_fit).DoModal();
    LoadParameters();
    okButton()->setFocus();
}

void CLTParamDlg::OnScaleFromGnss()
{
    if (!takeFields())
        return;
    const auto live = m_instruments.current().live();
    const GnssReading *at = live && live->gnss ? &*live->gnss : nullptr;
    if (!at || !m_fit.scaleAt(m_bench.positions, at->latitude, at->longitude, at->height))
        CPrompt(title()).ShowMessage(CLoadStr(text::FitNoPosition));
    FillParameterGrid();
}

void CLTParamDlg::OnApply()
{
    if (!takeFields()
        || !CPrompt(title()).confirmDestructive(CLoadStr(text::FitApplyQuestion), text::FitConvert, text::FitNotNow))
        return;
    if (showRecomputed(m_bench.project, title(), m_fit.apply(m_bench.positions), text::FitInForce))
        m_bench.view.ZoomExtents(); // the points may now lie outside the visible part of the map
    if (m_instruments.mode() == MeasureMode::LocalizationPair)
        m_instruments.RestoreMeasureMode(); // the site is fitted
    FillParameterGrid();
}
