#include "survey/localization/ui/fitscale.h"

#include "foundation/somenames.h"
#include "foundation/text.h"
#include "job/footing/consequences.h"
#include "project/projectcoordsys.h"
#include "project/projectsession.h"
#include "project/reduction.h"
#include "project/settings/unitchoice.h"
#include "shell/ui/workbench.h"
#include "text_answers.h"
#include "text_app.h"
#include "text_coordsys.h"
#include "text_localization.h"
#include "uikit/ui/dialogs/prompt.h"

bool correctScaleOfFit(Workbench &bench, const QString &title)
{
    UnitChoice right = bench.project.units();
    const double before = right.scaleFactor;
    right.scaleFactor
        = scaleByPresentFit(bench.project, [&bench](const PntXYZ &place) { return bench.coordSys.scaleAt(place); });
    if (!isDefined(right.scaleFactor))
        return false;
    const auto failure = correctReduction(bench.project, right, [&](const Consequences &found) {
        QStringList question{CLoadStr(text::FitGaveScale).arg(before, 0, 'f', 6).arg(right.scaleFactor, 0, 'f', 6)};
        if (found.movedPoints > 0)
            question << CLoadStr(text::FitGaveScaleTo).arg(someNames(found.firstMoved));
        question << found.text();
        question.removeAll(QString());
        return CPrompt(title).AskYesNo(question.join(QStringLiteral("\n\n")), 1, {}, CLoadStr(text::ReduceCorrect),
                   CLoadStr(text::AnswerKeep))
            == 1;
    });
    if (failure)
        CPrompt(title).ShowMessage(failure->text);
    return true;
}
