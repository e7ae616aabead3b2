#include "corrections/presentsite.h"
#include "job/notes/replaynote.h"

#include <gtest/gtest.h>

namespace {

QStringList move(const QString &point, double rise)
{
    const SiteMove site{.rise = rise, .from = {2000, 1000}, .to = {2000, 1000}};
    return {ReplayNote{ReplayNote::Remember, point, site.text()}.line(), "--QM:Replace,PN" + point,
        "AP,PN" + point + ",N 1000.0000,E 2000.0000,EL0.0000,--"};
}

} // namespace

TEST(PresentSite, RaisesABenchmarkWithItsStationOrByItself)
{
    const QStringList putBack{"--QM:Replace,PNS", "AP,PNS,N 1000.0000,E 2000.0000,EL0.0000,--", "--QM:Restore,PNS"},
        deletion{"DP,PNS"}, shot{"SS,OPS,FPQ,AR0.00000,ZE90.00000,SD20.0000,--"},
        rename{"--QM:Rename,PNS,--S1", "DP,PNS", "SP,PNS1,N 1000.0000,E 2000.0000,EL0.0000,--"};
    const struct {
        const char *name, *mark;
        QStringList since;
        double rise;
    } rows[] = {{"not at all", "", move("other", 5), 0}, {"twice", "", move("S", 5) + move("S", 0.25), 5.25},
        {"and back", "", move("S", 5) + move("S", 0.25) + putBack, 5},
        {"under another name", "", rename + move("S1", 5), 5},
        {"without its station, which was deleted", "", shot + deletion + move("Q", 5), 5},
        {"a known one", "M", move("S", 5) + move("M", 3), 3}, {"that stays", "M", move("S", 5), 0}};
    for (const auto &row : rows) {
        const QStringList sight{"RE,OPS,FE10.000,ZE90.00000,SD20.0000,--Remote elev",
            *row.mark ? QString("--Computed,PNS,FP") + row.mark : QString("--"), "--QM:Benchmark,PNS",
            "AP,PNS,N 1000.0000,E 2000.0000,EL10.0000,--"};
        EXPECT_NEAR(PresentSite(sight + row.since).riseSince(0), row.rise, 1e-9) << row.name;
    }
}
