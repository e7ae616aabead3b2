#include "totalstation/driver/outcome.h"

#include "foundation/text.h"
#include "text_geocom.h"
#include "text_totalstation.h"

namespace t2 {

namespace {

/// Ranges of the known GeoCOM return codes. Their texts are numbered consecutively in this order.
constexpr std::pair<int, int> geoComCodes[] = {{0, 10}, {12, 18}, {20, 29}, {257, 261}, {266, 280}, {300, 309},
    {316, 317}, {326, 331}, {512, 519}, {522, 539}, {769, 791}, {798, 804}, {808, 808}, {818, 826}, {1283, 1285},
    {1288, 1294}, {1792, 1803}, {2305, 2321}, {3072, 3083}, {3085, 3087}, {3090, 3090}, {3093, 3095}, {3099, 3110},
    {8704, 8722}, {12544, 12544}, {13056, 13060}};

QString geoComText(int code)
{
    int number = text::GeoComCode0;
    for (const auto &[first, last] : geoComCodes) {
        if (code >= first && code <= last)
            return CLoadStr(number + code - first);
        number += last - first + 1;
    }
    return {};
}

QString detailOr(int defaultText, const Error &error, ModelId model)
{
    const QString detail = error.detail ? GetReturnCodeText(model, error.detail) : QString();
    return detail.isEmpty() ? CLoadStr(defaultText) : detail;
}

QString reasonByOperation(const Error &error, ModelId model)
{
    if (error.operation == Status::NoDistance)
        return CLoadStr(text::T2DistanceNeeded);
    if (error.operation == Status::NotFound)
        return CLoadStr(text::T2PrismNotFound);
    if (error.operation == Status::GsiOutOfPosition || error.status == Status::GsiOutOfPosition)
        return CLoadStr(text::T2OutOfPosition);
    return detailOr(text::T2InstrumentError, error, model);
}

QString reason(const Error &error, ModelId model)
{
    switch (error.status) {
    case Status::NoDistance:
        return detailOr(text::T2NoDistance, error, model);
    case Status::OutsideLimits:
        return CLoadStr(text::T2OutsideLimits);
    case Status::NoAngles:
        return CLoadStr(text::T2NoAngles);
    case Status::NotReady:
        return CLoadStr(text::T2NotReady);
    case Status::NotLevel:
        return CLoadStr(text::T2CompensatorOut);
    case Status::GsiBusy:
        return CLoadStr(model == model::Disto3D ? text::T2DistoBusy : text::T2InstrumentBusy);
    case Status::TimedOut:
        return CLoadStr(text::T2NoAnswer);
    default:
        return reasonByOperation(error, model);
    }
}

} // namespace

Error errorWithText(int text, Question question) { return {.text = CLoadStr(text), .question = question}; }

Outcome during(int stepText, Outcome outcome)
{
    if (outcome && !outcome->stepText)
        outcome->stepText = stepText;
    return outcome;
}

QString GetErrorText(const Error &error, ModelId model)
{
    if (error.status == Status::Cancelled)
        return {};
    if (!error.text.isEmpty())
        return error.text;
    return error.stepText ? CLoadStr(error.stepText) + u' ' + reason(error, model) : reason(error, model);
}

QString GetReturnCodeText(ModelId model, int code)
{
    constexpr int basicTexts[] = {text::T2BasicCode1, text::T2BasicCode2, text::T2BasicCode3, text::T2BasicCode4};
    if (model == model::BasicW800 && code >= 1 && code <= int(std::size(basicTexts)))
        return CLoadStr(basicTexts[code - 1]);
    return isGeoCom(model) ? geoComText(code) : QString();
}

} // namespace t2
