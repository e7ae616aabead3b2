#include "survey/cogo/ui/triangledlg.h"

#include "shell/report.h"
#include "text_cogo.h"
#include "uikit/ui/controls/comboex.h"
#include "uikit/ui/controls/typedfields.h"
#include "uikit/ui/dialogs/prompt.h"
#include "uikit/ui/dialogs/resultpage.h"
#include "uikit/ui/forms/form.h"
#include "uikit/ui/theme/theme.h"

#include <QPainter>

#include <algorithm>

using enum Triangle::Part;

namespace {

constexpr Triangle::Part allParts[] = {SideA, SideB, SideC, AngleA, AngleB, AngleC};
constexpr const char *letters[] = {"a", "b", "c", "A", "B", "C"};

QString nameOf(Triangle::Part part)
{
    return CLoadStr(Triangle::isSide(part) ? text::TriangleSide : text::TriangleAngle).arg(letters[part]);
}

} // namespace

/// Draws a triangle with the given parts highlighted.
class TriangleDiagram : public QWidget {
public:
    TriangleDiagram() { setMinimumHeight(sizeHint().height()); }
    QSize sizeHint() const override { return {240, 168}; }
    std::array<Triangle::Part, 3> given{};

protected:
    void paintEvent(QPaintEvent *) override
    {
        constexpr double halfBase = 90, margin = 30, arcRadius = 20, labelGap = 16;
        const double middle = width() / 2.0, base = height() - margin;
        const QPointF corners[] = {{middle - halfBase, base}, {middle, margin}, {middle + halfBase, base}};
        const QPointF centre = (corners[0] + corners[1] + corners[2]) / 3;
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setFont(Theme::current().font(18, 600));
        for (const Triangle::Part part : allParts) {
            const bool isGiven = std::ranges::count(given, part) > 0;
            painter.setPen(QPen(Theme::current().colour(isGiven ? Tone::Bad : Tone::Text), isGiven ? 3 : 1));
            const QPointF corner = corners[part % 3], next = corners[(part + 1) % 3], last = corners[(part + 2) % 3];
            if (Triangle::isSide(part)) {
                painter.drawLine(next, last);
            } else {
                const QLineF first(corner, last), second(corner, next);
                painter.drawArc(QRectF(corner - QPointF(arcRadius, arcRadius), QSizeF(2 * arcRadius, 2 * arcRadius)),
                    qRound(first.angle() * 16), qRound(first.angleTo(second) * 16));
            }
            QLineF outwards(centre, Triangle::isSide(part) ? (next + last) / 2 : corner);
            outwards.setLength(outwards.length() + labelGap);
            painter.drawText(QRectF(outwards.p2() - QPointF(labelGap, labelGap), QSizeF(2 * labelGap, 2 * labelGap)),
                Qt::AlignCenter, letters[part]);
        }
    }
};

CTriangleDlg::CTriangleDlg(const CSurveyUtility &units, Triangle &triangle, QWidget *parent)
    : CXGDialog(parent),
      m_units(units),
      m_triangle(triangle),
      m_diagram(new TriangleDiagram)
{
    SetTitle(CLoadStr(text::TriangleTitle));
    SetHelpPage("Triangle.htm");
    SetOkButton(CLoadStr(text::TriangleSolve));
    SetDoneButton();
    m_case = form()->addCombo(CLoadStr(text::TriangleGiven),
        {CLoadStr(text::TriangleSSS), CLoadStr(text::TriangleASA), CLoadStr(text::TriangleAAS),
            CLoadStr(text::TriangleSAS), CLoadStr(text::TriangleSSA)});
    // The order of the parts around the triangle. The names of the cases, such as SAS, follow it, too.
    for (const Triangle::Part part : {SideA, AngleC, SideB, AngleA, SideC, AngleB}) {
        TypedField *&field = m_fields[part];
        if (Triangle::isSide(part))
            field = addField<DistanceField>(*form(), nameOf(part), units);
        else
            field = addField<AngleField>(*form(), nameOf(part), units);
        connect(field, &QLineEdit::textChanged, this,
            [this, part] { m_triangle.parts[part] = m_fields[part]->value().value_or(undefined); });
    }
    form()->addWidget(m_diagram);
    connect(m_case, &QComboBox::currentIndexChanged, this, &CTriangleDlg::ShowCase);
    setFirstField(m_fields[SideA]);
    ShowCase();
}

TriangleCase CTriangleDlg::shownCase() const { return TriangleCase(m_case->currentIndex()); }

void CTriangleDlg::ShowCase()
{
    m_diagram->given = givenParts(shownCase());
    m_diagram->update();
    for (const Triangle::Part part : allParts) {
        m_fields[part]->setValue(m_triangle.has(part) ? m_triangle.parts[part] : undefined);
        form()->setShown(m_fields[part], std::ranges::count(m_diagram->given, part) > 0);
    }
}

void CTriangleDlg::OnOK()
{
    Triangle given;
    for (const Triangle::Part part : givenParts(shownCase())) {
        if (!m_fields[part]->readOptionalInto(given.parts[part]))
            return;
    }
    const std::vector<Triangle> solutions = solveTriangle(shownCase(), given);
    if (solutions.empty())
        return CPrompt(title()).ShowMessage(CLoadStr(text::TriangleNotSolved));
    m_triangle = solutions.front();
    ShowCase();
    ResultPage(CLoadStr(text::TriangleSolved), ResultSheet::ofReport(resultText(solutions), title()), this).DoModal();
}

QString CTriangleDlg::resultText(const std::vector<Triangle> &solutions) const
{
    QStringList texts;
    for (const Triangle &triangle : solutions) {
        Report report(m_units, solutions.size() > 1 ? CLoadStr(text::TravSolution).arg(texts.size() + 1) : title());
        for (const Triangle::Part part : {SideA, SideB, SideC})
            report.distance(nameOf(part), triangle.parts[part]);
        report.line();
        for (const Triangle::Part part : {AngleA, AngleB, AngleC})
            report.angle(nameOf(part), triangle.parts[part]);
        texts << report.line().area(CLoadStr(text::CogoArea), triangle.area()).text();
    }
    return texts.join("\n\n");
}
