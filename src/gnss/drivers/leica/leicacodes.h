#pragma once

#include "gnss/drivers/common/commandtext.h"
#include "gnss/drivers/leica/leicareplies.h"
#include "gnss/profile/g2profile.h"

/// The receivers' codes for the values of a profile. The text is empty if they have no code for a value.
namespace leica {

struct Code {
    int value;
    const char *text;
};
const char *codeOf(int value, std::initializer_list<Code> codes, const char *otherwise = "");

const char *portCode(int correctionPort, const char *otherwise);
const char *networkTypeCode(int type);
const char *logRateCode(int rate);

struct FormatCodes {
    const char *format = "";
    const char *messages = ""; // that a base sends
    const char *auxiliary = "";
    const char *version = "0";
};
FormatCodes roverCodes(int format, Generation generation);
FormatCodes baseCodes(const structProfileG2 &profile, Generation generation);

/// The codes for a data call.
struct CallCodes {
    const char *protocol;
    const char *dataRate;
    const char *element;
};
CallCodes callCodes(const structGsmG2 &gsm, Generation generation);

/// The login for a network server, as four consecutive arguments of a command: "1,user,password", or "0" if there is
/// none.
struct Login {
    const char *head;
    QString user;
    const char *comma;
    Secret password;
};
Login loginOf(const structNetworkG2 &server);

} // namespace leica
