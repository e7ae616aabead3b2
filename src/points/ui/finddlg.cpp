#include "points/ui/finddlg.h"

#include "job/jobstate.h"
#include "job/points/pointreport.h"
#include "text_job_ui.h"
#include "uikit/ui/controls/btn.h"
#include "uikit/ui/controls/editex.h"
#include "uikit/ui/controls/passingnotice.h"
#include "uikit/ui/controls/switchbtn.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/forms/buttongrid.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/forms/formfield.h"

namespace {

void focusFirstField(const QList<QWidget *> &fields)
{
    const auto first = std::ranges::find_if(
        fields, [](const QWidget *field) { return field->isVisible() && qobject_cast<const CEditEx *>(field); });
    if (first != fields.end())
        (*first)->setFocus();
}

} // namespace

CFindDlg::CFindDlg(PointContext &context, std::function<int(const PointCriteria &)> search, QWidget *parent)
    : CXGDialog(parent),
      m_context(context),
      m_search(std::move(search)),
      m_textForOne(text::FindCountOne),
      m_textForSeveral(text::FindCount)
{
    SetTitle(CLoadStr(text::FindTitle));
    SetHelpPage(QStringLiteral("find_points.htm"));
    SetOkButton(CLoadStr(text::FindButton), QStringLiteral("search"));
    auto *pages = new ButtonGrid(3);
    constexpr std::pair<int, const char *> captions[]
        = {{text::FindByName, "tag"}, {text::FindByPlace, "bounding-box"}, {text::FindByCode, "list-ul"}};
    for (std::size_t i = 0; i < 3; ++i) {
        m_pages[i] = pages->add(CLoadStr(captions[i].first), QLatin1String(captions[i].second));
        m_pages[i]->setCheckable(true);
        connect(m_pages[i], &CBtn::clicked, this, [this, i] {
            showPage(Page(i));
            focusFirstField(m_fields[i]);
        });
    }
    form()->addWidget(pages);
    makeFields();
    showPage(Names);
}

void CFindDlg::makeFields()
{
    m_names = form()->addText(CLoadStr(text::FindNames));
    m_isByDistance = form()->addSwitch(CLoadStr(text::FindNearPoint));
    m_centre = form()->addText(CLoadStr(text::FindCentre));
    m_radius = form()->addNumber(CLoadStr(text::FindRadius));
    m_fields[Names] = {m_names, m_isByDistance, m_centre, m_radius};
    connect(m_isByDistance, &SwitchBtn::toggled, this, [this] { showPage(Names); });
    for (std::size_t which = 0; which < 3; ++which) {
        m_from[which] = form()->addNumber({});
        m_to[which] = form()->addNumber({});
        m_fields[Place] << m_from[which] << m_to[which];
    }
    nameCoordinates();
    m_code = form()->addText(CLoadStr(text::FindCode));
    m_matchesCase = form()->addSwitch(CLoadStr(text::FindMatchCase));
    m_isWholeCode = form()->addSwitch(CLoadStr(text::FindWholeCode));
    m_fields[Code] = {m_code, m_matchesCase, m_isWholeCode};
}

/// Called each time, because the order of the coordinates may have changed since the last search.
void CFindDlg::nameCoordinates()
{
    const CSurveyUtility &units = m_context.job.units;
    const QString unit = shownLength(0, units).unit;
    FormField::of(m_radius)->setUnit(unit);
    for (std::size_t which = 0; which < 3; ++which) {
        const QString label = units.GetCoordinateLabel(int(which));
        for (const auto &[edit, words] : {std::pair(m_from[which], text::FindFrom), {m_to[which], text::FindTo}}) {
            FormField::of(edit)->setLabel(CLoadStr(words).arg(label));
            FormField::of(edit)->setUnit(unit);
        }
    }
}

void CFindDlg::showPage(Page shown)
{
    setFirstField(m_isByDistance->isChecked() ? m_centre : m_names);
    for (int page = Names; page <= Code; ++page) {
        m_pages[std::size_t(page)]->setChecked(page == shown);
        for (QWidget *field : m_fields[std::size_t(page)])
            form()->setShown(field, page == shown);
    }
    const bool isByDistance = m_isByDistance->isChecked();
    form()->setShown(m_names, shown == Names && !isByDistance);
    form()->setShown(m_centre, shown == Names && isByDistance);
    form()->setShown(m_radius, shown == Names && isByDistance);
}

void CFindDlg::OnInitDialog()
{
    nameCoordinates();
    if (m_hasFound && CPrompt(title()).confirmAction(CLoadStr(text::FindAfresh), text::FindClear, text::FindKeep))
        clear();
    m_hasFound = false;
    showPage(Names);
}

void CFindDlg::clear()
{
    for (CEditEx *edit : form()->findChildren<CEditEx *>())
        edit->clear();
    for (SwitchBtn *choice : {m_isByDistance, m_matchesCase, m_isWholeCode})
        choice->setChecked(false);
}

bool CFindDlg::readLength(CEditEx *edit, double &length)
{
    const QString typed = edit->text().trimmed();
    if (typed.isEmpty())
        return true;
    QString error;
    const auto value = m_context.job.units.RecallDistance(typed, 0, 0, false, &error);
    if (value) {
        length = *value;
        return true;
    }
    CPrompt(title()).ShowMessage(error);
    form()->refuse(edit);
    return false;
}

std::optional<PointCriteria> CFindDlg::criteria()
{
    PointCriteria criteria{.names = m_names->text(),
        .isByDistance = m_isByDistance->isChecked(),
        .centre = m_centre->text().trimmed(),
        .from = {},
        .to = {},
        .code = m_code->text().trimmed(),
        .matchesCase = m_matchesCase->isChecked(),
        .isWholeCode = m_isWholeCode->isChecked()};
    if (!readLength(m_radius, criteria.radius))
        return std::nullopt;
    criteria.radius *= m_context.job.scale.cogoCalc_getScaleFactor(); // typed as a ground distance
    const CSurveyUtility &units = m_context.job.units;
    for (const auto &[edits, bounds] : {std::pair(&m_from, &criteria.from), std::pair(&m_to, &criteria.to)}) {
        double values[3] = {undefined, undefined, undefined};
        for (std::size_t which = 0; which < 3; ++which) {
            if (!readLength((*edits)[which], values[which]))
                return std::nullopt;
        }
        units.SetFirstCoordinate(values[0], *bounds);
        units.SetSecondCoordinate(values[1], *bounds);
        units.SetElevationCoordinate(values[2], *bounds);
    }
    return criteria;
}

void CFindDlg::OnOK()
{
    const auto wanted = criteria();
    if (!wanted)
        return;
    if (const auto failure = PointSearch(m_context.points, *wanted).failure()) {
        CPrompt(title()).ShowMessage(failure->text);
        return;
    }
    const int found = m_search(*wanted);
    m_hasFound = found > 0;
    if (m_hasFound)
        CXGDialog::OnOK();
    PassingNotice::showText(
        found == 1 ? CLoadStr(m_textForOne) : CLoadStr(found == 0 ? text::FindCount : m_textForSeveral).arg(found));
}

void CFindDlg::OnCancel()
{
    m_hasFound = m_hasFound && !m_names->text().isEmpty();
    CXGDialog::OnCancel();
}
