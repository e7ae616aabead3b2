#include "exchange/fileunit.h"

#include "datamodel/units.h"
#include "job/questions.h"
#include "text_answers.h"
#include "text_exchange.h"
#include "units/surveyutility.h"

double askForFileUnit(const CSurveyUtility &units, JobQuestions &questions, const QString &title, const QString &file)
{
    const double metre = units.ConvertDistance(1, unit::Metre, unit::Display);
    const bool isInMetres = metre != 1
        && questions.askToDo(title, CLoadStr(text::NumbersInMetres).arg(file), {text::AnswerMetres, text::AnswerFeet});
    return isInMetres ? metre : 1;
}

QString remarkOnUnit(const CSurveyUtility &units)
{
    const auto length = Units::forLengthUnit(CSurveyUtility::GetUnitCode(units.GetDistanceUnits()));
    return length ? CLoadStr(text::ExchangeUnitNotHeld).arg(length->getLinearLongDesc()) : QString();
}
