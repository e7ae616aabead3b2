// Fuzzes the replies of a caster: header, chunks, Digest challenge and source table. The first byte sets the size of
// the pieces in which a reply arrives.
#include "gnss/corrections/casterreply.h"
#include "gnss/corrections/sourcetablereader.h"
#include <cstdint>
#include <cstdlib>

namespace {

void require(bool holds)
{
    if (!holds)
        std::abort();
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t *input, size_t size)
{
    if (size == 0)
        return 0;
    const QByteArrayView bytes(input + 1, qsizetype(size - 1));
    const qsizetype atOnce = input[0] + 1;
    CasterReply whole, cut;
    QByteArray data;
    for (qsizetype at = 0; at < bytes.size(); at += atOnce)
        data += cut.feed(bytes.sliced(at, std::min(atOnce, bytes.size() - at)));
    require(whole.feed(bytes) == data && whole.verdict() == cut.verdict());

    SourceTableReader table;
    table.feed(data);
    for (const G2DataNTRIPMountpoint &entry : table.table().List) {
        const auto request = ntrip::BuildNtripRequest(NtripAuthorisation::None, entry.Mountpoint, {}, {});
        require(!request || request->bytes.count('\n') == 5);
    }
    if (cut.challenge()) { // text from the caster must not add lines to the request
        const auto request = ntrip::BuildNtripRequest(NtripAuthorisation::Digest, "M", "me", "pw", *cut.challenge());
        require(request->bytes.count('\n') == 6 && request->bytes.count('\r') == 6);
    }
    return 0;
}
