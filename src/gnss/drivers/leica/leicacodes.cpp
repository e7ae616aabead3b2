#include "gnss/drivers/leica/leicacodes.h"

#include "gnss/drivers/common/g2commanded.h"

const char *leica::codeOf(int value, std::initializer_list<Code> codes, const char *otherwise)
{
    for (const Code &code : codes)
        if (code.value == value)
            return code.text;
    return otherwise;
}

const char *leica::portCode(int correctionPort, const char *otherwise)
{
    return codeOf(
        correctionPort, {{0, "1"}, {1, "2"}, {2, "3"}, {3, "4"}, {4, "13"}, {5, "9"}, {6, "10"}, {7, "11"}}, otherwise);
}

const char *leica::networkTypeCode(int type)
{
    return codeOf(type, {{0, "0"}, {1, "4"}, {2, "5"}, {3, "6"}, {4, "1"}, {5, "2"}});
}

const char *leica::logRateCode(int rate)
{
    return codeOf(rate,
        {{1, "150"}, {2, "1"}, {4, "2"}, {8, "3"}, {16, "4"}, {32, "5"}, {64, "8"}, {128, "10"}, {256, "12"},
            {512, "14"}, {1024, "15"}});
}

leica::FormatCodes leica::roverCodes(int format, Generation generation)
{
    const bool isFirst = generation == Generation::First;
    switch (format) {
    case FormatRtcm2:
        return {isFirst ? "7" : "10", "", "6", "3"};
    case FormatRtcm3:
        return {"13", "", "6", "4"};
    case FormatCmr:
    case FormatCmrPlus:
        return {"12", "", "0"};
    case FormatLeica:
        return {"0", "", "0"};
    case FormatLeica4G:
    case FormatGeoMaxX:
        return isFirst ? FormatCodes() : FormatCodes{format == FormatGeoMaxX ? "17" : "16", "", "0"};
    }
    return {};
}

leica::FormatCodes leica::baseCodes(const structProfileG2 &profile, Generation generation)
{
    const bool isFirst = generation == Generation::First;
    FormatCodes codes = roverCodes(profile.CorrectionMsg, generation);
    switch (profile.CorrectionMsg) {
    case FormatRtcm2:
        codes.format = codeOf(profile.CorrectionMsgRTCM, {{Rtcm2Rtk, "7"}, {Rtcm2Dgps, "3"}, {Rtcm2Both, "10"}});
        codes.messages = codeOf(profile.CorrectionMsgRTCM,
            {{Rtcm2Rtk, "0,12,0,4,0"}, {Rtcm2Dgps, "12,4,14,10"}, {Rtcm2Both, "0,12,0,4,0,4,14,10"}});
        break;
    case FormatRtcm3:
        codes.messages = isFirst ? "4,12,14,0" : "4,10,15,0,0";
        break;
    case FormatCmr:
        codes.format = "9";
        codes.messages = isFirst ? "0,12,15,4" : "0,10,15,4";
        break;
    case FormatCmrPlus:
        codes.messages = "0,4";
        break;
    case FormatLeica:
        codes.messages = isFirst ? "0,0,0,12,15,4,0" : "0,0,0,10,15,4,0";
        break;
    case FormatLeica4G:
    case FormatGeoMaxX:
        codes.messages = "4,10,15,0";
    }
    return codes;
}

leica::CallCodes leica::callCodes(const structGsmG2 &gsm, Generation generation)
{
    const char *unknown = generation == Generation::First ? "" : "0";
    return {codeOf(gsm.GSMProtocol, {{0, "0"}, {1, "1"}, {2, "2"}}, unknown),
        codeOf(gsm.GSMDataRate, {{0, "0"}, {5, "1"}, {6, "2"}, {7, "3"}, {8, "5"}, {9, "7"}, {10, "8"}, {11, "9"}},
            unknown),
        codeOf(gsm.GSMElement, {{0, "0"}, {1, "1"}}, unknown)};
}

leica::Login leica::loginOf(const structNetworkG2 &server)
{
    if (server.NetworkUsername.isEmpty() && server.NetworkPassword.isEmpty())
        return {"0", {}, "", {}};
    return {"1,", server.NetworkUsername, ",", {server.NetworkPassword}};
}
