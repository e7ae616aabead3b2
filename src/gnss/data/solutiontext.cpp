#include "gnss/data/solutiontext.h"

#include "foundation/text.h"
#include "gnss/data/g2data.h"
#include "text_gnss.h"

namespace {

constexpr struct {
    int type;
    int text, longText;
    int quality;
} solutions[] = {
    {SOLUTION_NONE, text::NoSolution, text::NoSolutionLong, 0},
    {SOLUTION_MANUAL, text::ManualSolution, text::ManualSolution, 0},
    {SOLUTION_AUTONOMOUS, text::Autonomous, text::AutonomousLong, 2},
    {SOLUTION_AGED, text::AgedCorrections, text::AgedCorrections, 2},
    {SOLUTION_DGPS, text::DgpsSolution, text::DgpsSolution, 6},
    {SOLUTION_SBAS, text::SbasSolution, text::SbasSolution, 7},
    {SOLUTION_CDGPS, text::CdgpsSolution, text::CdgpsSolution, 6},
    {SOLUTION_FLOAT, text::FloatSolution, text::FloatSolution, 3},
    {SOLUTION_FIXED, text::FixedSolution, text::FixedSolution, 4},
};
/// Solution types of correction services, in the order in which a receiver model names them.
constexpr int services[] = {SOLUTION_SERVICE3, SOLUTION_SERVICE2, SOLUTION_SERVICE1};
constexpr int preciseServices[] = {SOLUTION_PRECISE3, SOLUTION_PRECISE2, SOLUTION_PRECISE1};

} // namespace

QString GetSolutionText(int solutionType, const ReceiverModelRecord &model, bool isLong)
{
    for (size_t i = 0; i < std::size(services); ++i) {
        if (solutionType == services[i])
            return model.SolutionNames[i];
        if (solutionType == preciseServices[i])
            return model.SolutionNames2[i];
    }
    for (const auto &solution : solutions)
        if (solution.type == solutionType)
            return CLoadStr(isLong ? solution.longText : solution.text);
    return CLoadStr(text::SolutionUnavailable);
}

int SolutionToQualityCode(int solutionType, const ReceiverModelRecord &model)
{
    for (size_t i = 0; i < std::size(services); ++i) {
        if (solutionType == services[i])
            return model.SolutionQuality[i];
        if (solutionType == preciseServices[i])
            return model.SolutionQuality2[i];
    }
    for (const auto &solution : solutions)
        if (solution.type == solutionType)
            return solution.quality;
    return 0;
}
