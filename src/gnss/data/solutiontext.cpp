#include "gnss/data/solutiontext.h"

#include "foundation/text.h"
#include "gnss/data/g2data.h"
#include "text_gnss.h"

QString GetSolutionText(int solutionType, const ReceiverModelRecord &model, bool isLong)
{
    switch (solutionType) {
    case SOLUTION_NONE:
        return isLong ? CLoadStr(text::NoSolutionLong) : CLoadStr(text::NoSolution);
    case SOLUTION_MANUAL:
        return CLoadStr(text::ManualSolution);
    case SOLUTION_AUTONOMOUS:
        return isLong ? CLoadStr(text::AutonomousLong) : CLoadStr(text::Autonomous);
    case SOLUTION_AGED:
        return CLoadStr(text::AgedCorrections);
    case SOLUTION_DGPS:
        return CLoadStr(text::DgpsSolution);
    case SOLUTION_SBAS:
        return CLoadStr(text::SbasSolution);
    case SOLUTION_CDGPS:
        return CLoadStr(text::CdgpsSolution);
    case SOLUTION_SERVICE1:
        return model.SolutionNames[2];
    case SOLUTION_SERVICE2:
        return model.SolutionNames[1];
    case SOLUTION_SERVICE3:
        return model.SolutionNames[0];
    case SOLUTION_FLOAT:
        return CLoadStr(text::FloatSolution);
    case SOLUTION_PRECISE1:
        return model.SolutionNames2[2];
    case SOLUTION_PRECISE2:
        return model.SolutionNames2[1];
    case SOLUTION_PRECISE3:
        return model.SolutionNames2[0];
    case SOLUTION_FIXED:
        return CLoadStr(text::FixedSolution);
    default:
        return CLoadStr(text::SolutionUnavailable);
    }
}

int SolutionToQualityCode(int solutionType, const ReceiverModelRecord &model)
{
    switch (solutionType) {
    case SOLUTION_AUTONOMOUS:
    case SOLUTION_AGED:
        return 2;
    case SOLUTION_DGPS:
    case SOLUTION_CDGPS:
        return 6;
    case SOLUTION_SBAS:
        return 7;
    case SOLUTION_FLOAT:
        return 3;
    case SOLUTION_FIXED:
        return 4;
    case SOLUTION_SERVICE1:
        return model.SolutionQuality[2];
    case SOLUTION_SERVICE2:
        return model.SolutionQuality[1];
    case SOLUTION_SERVICE3:
        return model.SolutionQuality[0];
    case SOLUTION_PRECISE1:
        return model.SolutionQuality2[2];
    case SOLUTION_PRECISE2:
        return model.SolutionQuality2[1];
    case SOLUTION_PRECISE3:
        return model.SolutionQuality2[0];
    default:
        return 0;
    }
}
