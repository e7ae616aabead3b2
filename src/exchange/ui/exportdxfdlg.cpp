#include "exchange/ui/exportdxfdlg.h"

#include "exchange/ui/exchangerun.h"
#include "project/projectsession.h"
#include "project/settings/unitchoice.h"
#include "text_exchange.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/forms/formfield.h"
#include "units/shownunits.h"

using Options = NDCDxf::Options;

CDlgExportDXF::CDlgExportDXF(CQuillmarkDoc &project, ProjectCoding &coding, QWidget *parent)
    : CXGDialog(parent),
      m_project(project),
      m_coding(coding)
{
    SetTitle(CLoadStr(text::DxfExportTitle));
    SetHelpPage(QStringLiteral("dxf_export.htm"));
    SetOkButton(CLoadStr(text::DxfExportButton), QStringLiteral("upload"));
    const Options &options = project.programSettings().dxf;
    m_points = form()->addSwitch(CLoadStr(text::DxfExportPoints), options.points);
    m_lines = form()->addSwitch(CLoadStr(text::DxfExportLines), options.lines);
    m_contours = form()->addSwitch(CLoadStr(text::DxfExportContours), options.contours);
    form()->addHeading(CLoadStr(text::DxfExportLabels));
    form()->addNote(CLoadStr(text::DxfExportLabelsNote));
    addLabel(text::DxfLabelName, &Options::ids);
    addLabel(text::DxfLabelCode, &Options::descriptions);
    addLabel(text::DxfLabelElevation, &Options::elevations);
    addLabel(text::DxfLabelNote, &Options::notes);
    addLayer(0, text::DxfLayerOfNames, &Options::idLayer);
    addLayer(1, text::DxfLayerOfCodes, &Options::descriptionLayer);
    addLayer(2, text::DxfLayerOfElevations, &Options::elevationLayer);
    addLayer(3, text::DxfLayerOfNotes, &Options::noteLayer);
    m_height = form()->addNumber(CLoadStr(text::DxfTextHeight), QString::number(options.textHeight),
        lengthUnitName(project.units().distanceFamily()));
    connect(m_points, &SwitchBtn::toggled, this, &CDlgExportDXF::UpdateEnabling);
    UpdateEnabling();
}

void CDlgExportDXF::addLabel(int caption, bool Options::*isOn)
{
    SwitchBtn *button = form()->addSwitch(CLoadStr(caption), m_project.programSettings().dxf.*isOn);
    m_labels.push_back({.isOn = isOn, .button = button});
    connect(button, &SwitchBtn::toggled, this, &CDlgExportDXF::UpdateEnabling);
}

void CDlgExportDXF::addLayer(std::size_t label, int caption, QString Options::*layer)
{
    m_labels[label].layer = layer;
    m_labels[label].edit = form()->addText(CLoadStr(caption), m_project.programSettings().dxf.*layer);
}

void CDlgExportDXF::UpdateEnabling()
{
    bool hasLabels = false;
    for (const Label &label : m_labels) {
        const bool isWritten = m_points->isChecked() && label.button->isChecked();
        label.button->setEnabled(m_points->isChecked());
        FormField::of(label.edit)->setEnabled(isWritten);
        hasLabels |= isWritten;
    }
    FormField::of(m_height)->setEnabled(hasLabels);
}

Options CDlgExportDXF::chosen() const
{
    Options options{
        .points = m_points->isChecked(), .lines = m_lines->isChecked(), .contours = m_contours->isChecked()};
    for (const Label &label : m_labels) {
        options.*label.isOn = label.button->isChecked();
        options.*label.layer = label.edit->text();
    }
    options.textHeight = CSurveyUtility::TextToDouble(m_height->text());
    return options;
}

void CDlgExportDXF::OnOK()
{
    const Options options = chosen();
    if (m_height->isEnabled() && !(options.textHeight > 0)) {
        CPrompt(title()).ShowMessage(CLoadStr(text::DxfTextHeightWrong));
        form()->refuse(m_height);
        return;
    }
    const ProjectPlace &place = m_project.place();
    const QString path = askForFile({title(), helpPage(), u"*.dxf"_qs, place.folder, place.name + u".dxf"_qs});
    if (path.isEmpty())
        return;
    m_project.programSettings().dxf = options;
    std::ignore = runExchange(title(), path, m_project.points().GetCount(), [&](const PercentCallback &progress) {
        return NDCDxf(m_project, m_coding).ExportDxf(path, options, progress);
    });
    CXGDialog::OnOK();
}
