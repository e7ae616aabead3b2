#include "gnss/corrections/casterreply.h"
#include "gnss/corrections/sourcetablereader.h"
#include "gnss/profile/g2profile.h"
#include <gtest/gtest.h>

namespace {

QByteArray secretsOf(const MarkedBytes &message)
{
    QByteArray secrets;
    for (const SecretSpan &span : message.secrets)
        secrets += message.bytes.mid(span.start, span.length);
    return secrets;
}

} // namespace

TEST(NtripRequests, AreBuiltWithTheirSecretsMarked)
{
    const CorrectionServices services{"Aladdin", "open sesame", "letmein", {}};
    const struct {
        std::optional<MarkedBytes> request;
        const char *bytes;
        const char *secret;
    } rows[] = {
        {ntrip::BuildNtripRequest(NtripAuthorisation::Basic, "VRS3", "Aladdin", "open sesame"), // as in RFC 2617
            "GET /VRS3 HTTP/1.0\r\nUser-Agent: NTRIP Tarvesta\r\nAuthorization: Basic QWxhZGRpbjpvcGVuIHNlc2FtZQ==\r\n"
            "Accept: */*\r\nConnection: close\r\n\r\n",
            "QWxhZGRpbjpvcGVuIHNlc2FtZQ=="},
        {ntrip::BuildPlaceholderAuthRequest("VRS3", services),
            "GET /VRS3 HTTP/1.0\r\nUser-Agent: NTRIP Tarvesta\r\nAccept: */*\r\nConnection: close\r\n"
            "Authorization: Basic QWxhZGRpbjpvcGVuIHNlc2FtZQ==\r\n\r\n",
            "QWxhZGRpbjpvcGVuIHNlc2FtZQ=="},
        {ntrip::BuildBuiltInServerRequest("BASE", services),
            "SOURCE letmein /BASE\r\nSource-Agent: NTRIP Tarvesta\r\n\r\n", "letmein"},
        {ntrip::BuildUidSentence("a", "b"), "$GPUID,a,b*4C\r\n", "b"},
    };
    for (const auto &row : rows) {
        ASSERT_TRUE(row.request);
        EXPECT_EQ(row.request->bytes.toStdString(), row.bytes);
        EXPECT_EQ(secretsOf(*row.request), row.secret);
    }
    EXPECT_FALSE(ntrip::BuildNtripRequest(NtripAuthorisation::None, "A\r\nHost: other", {}, {}));
    EXPECT_FALSE(ntrip::BuildNtripRequest(NtripAuthorisation::None, "A HTTP/1.1", {}, {}));
    EXPECT_FALSE(ntrip::BuildNtripRequest(NtripAuthorisation::Digest, "A", "me\", realm=\"", {}));
    EXPECT_FALSE(ntrip::BuildNtripServerRequest("BASE", "pass /OTHER"));
    EXPECT_FALSE(ntrip::BuildUidSentence("a,b", "c"));
}

TEST(NtripRequests, DigestFollowsTheChallenge)
{
    // The example of RFC 2617, section 3.5.
    const auto example = ntrip::readDigestChallenge(R"(realm="testrealm@host.com", qop="auth,auth-int", )"
                                                    R"(nonce="dcd98b7102dd2f0e8b11d0f600bfb0c093", opaque="5ccc")");
    ASSERT_TRUE(example);
    const QByteArray hashA1 = ntrip::DigestHashA1(*example, "Mufasa", "Circle Of Life", "0a4f113b");
    EXPECT_EQ(
        ntrip::DigestResponse(*example, hashA1, "/dir/index.html", "0a4f113b"), "6629fae49393a05397450978507c4ef1");

    const auto odd = ntrip::readDigestChallenge(R"(xnonce=1, Realm="NTRIP Caster, nonce=2", NONCE="Ab==" ,qop= auth )");
    ASSERT_TRUE(odd);
    const auto request
        = [&odd] { return ntrip::BuildNtripRequest(NtripAuthorisation::Digest, "M", "u", "p", *odd)->bytes; };
    EXPECT_TRUE(request().contains(R"(realm="NTRIP Caster, nonce=2", nonce="Ab==", uri="/M", qop=auth, nc=00000001,)"));
    EXPECT_FALSE(request().contains("opaque"));
    EXPECT_NE(request(), request()); // the client's nonce is random
    EXPECT_FALSE(ntrip::readDigestChallenge(R"(realm="r", nonce="n", algorithm=SHA-256)"));
}

TEST(NtripRequests, GgaTellsThePosition)
{
    ntrip::RoverPosition rover{{-33.5, -70.99999999999, 512.3456}, SOLUTION_FLOAT, noCorrections, "12"};
    const auto sentence = [&rover] { return ntrip::BuildGgaSentence(rover, QTime(7, 8, 9)).chopped(5).toStdString(); };
    EXPECT_EQ(sentence(), "$GPGGA,070809.00,3330.00000000,S,07100.00000000,W,5,06,2.0,512.346,M,0.000,M,,");
    rover.correctionAge = 1.5;
    EXPECT_TRUE(sentence().ends_with(",M,1.5,0012"));
}

TEST(CasterReply, IsReadWhereverTheReadsCutIt)
{
    const QByteArray data("\xD3\x00\x13\r\n\r\nrest", 11), large(0x1234, 'x');
    const struct {
        const char *name;
        QByteArray sent;
        CasterReply::Verdict verdict;
        QByteArray data = {};
    } rows[] = {
        {"data at once", "ICY 200 OK\r\n" + data, CasterReply::Accepted, data},
        {"a blank line", "ICY 200 OK\r\n\r\n" + data, CasterReply::Accepted, data},
        {"fields", "ICY 200 OK\r\nServer: x\r\n\r\n" + data, CasterReply::Accepted, data},
        {"printable data", "ICY 200 OK\r\nfAx@Y~", CasterReply::Accepted, "fAx@Y~"},
        {"chunks",
            "HTTP/1.1 200 OK\r\nTransfer-Encoding: Chunked\r\n\r\nB;x=y\r\n" + data + "\r\n1234\r\n" + large
                + "\r\n0\r\n",
            CasterReply::Accepted, data + large},
        {"to a server", "OK\r\n", CasterReply::Accepted},
        {"source table", "SOURCETABLE 200 OK\r\nServer: x\r\n\r\nSTR;A", CasterReply::SourceTable, "STR;A"},
        {"newer source table", "HTTP/1.1 200 OK\r\nContent-Type: gnss/sourcetable\r\n\r\n", CasterReply::SourceTable},
        {"login", "HTTP/1.0 401 Unauthorized\r\n\r\n200 OK", CasterReply::LoginRefused},
        {"a server's login", "ERROR - Bad Password\r\n", CasterReply::LoginRefused},
        {"not found", "HTTP/1.0 404 Not Found\r\n\r\n", CasterReply::Refused},
        {"web page", "HTTP/1.1 200 OK\r\nContent-Type: text/html\r\n\r\n<html>", CasterReply::NoCaster},
        {"endless line", QByteArray(20000, 'x'), CasterReply::NoCaster},
        {"a raw stream", data, CasterReply::NoCaster},
    };
    for (const auto &row : rows) {
        for (const int piece : {1, 7, 100000}) {
            SCOPED_TRACE(std::string(row.name) + " by " + std::to_string(piece));
            CasterReply reply;
            QByteArray got;
            for (qsizetype at = 0; at < row.sent.size(); at += piece)
                got += reply.feed(row.sent.mid(at, piece));
            EXPECT_EQ(reply.verdict(), row.verdict);
            EXPECT_EQ(got, row.data);
        }
    }
}

TEST(SourceTable, SkipsBadLines)
{
    SourceTableReader reader;
    reader.feed("CAS;host;2101\r\nSTR;;no name;RTCM 3\r\nSTR;LONG;;RTCM 3;" + QByteArray(9000, 'x') + "\r\n"
        + "x STR;A;\"Hill\";\"top\";RTCM 3.2;1004(1);2;GPS;NET;DEU;52.48;-13.3;0;0;gen;;B;N;9600;misc\nSTR;B;;CM");
    reader.feed("R;;;;;;nan;;0\r\n");
    EXPECT_FALSE(reader.isComplete());
    reader.feed("ENDSOURCETABLE");
    EXPECT_TRUE(reader.isComplete());
    ASSERT_EQ(reader.table().GetCount(), 2);
    const G2DataNTRIPMountpoint &a = reader.table().List[0], &b = reader.table().List[1];
    EXPECT_EQ(a.Identifier, "\"Hill,top\"");
    EXPECT_EQ(a.FormatCode, 2);
    EXPECT_EQ(a.Longitude, -13.3);
    EXPECT_EQ(a.Nmea, 0);
    EXPECT_EQ(a.Compression, "none");
    EXPECT_EQ(a.Misc, "misc");
    EXPECT_EQ(b.Latitude, 0);
    EXPECT_EQ(b.Nmea, 1); // a network solution always needs the position
}

TEST(NtripClients, AreTriedRoundTheList)
{
    G2InternetSettings list;
    list.NtripClients.resize(5);
    list.NtripClients[0].Enabled = list.NtripClients[4].Enabled = false;
    EXPECT_EQ(list.FindEnabledClient(4), 1);
    EXPECT_EQ(list.FindNextEnabledClient(2, 3), 1);
    EXPECT_FALSE(list.FindNextEnabledClient(2, 1));
    EXPECT_FALSE(list.FindEnabledClient(5));
}
