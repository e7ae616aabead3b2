#include "gnss/profile/g2profile.h"

QList<QByteArray> structProfileG2::secrets() const
{
    const QString texts[] = {ReceiverPort.BluetoothPIN, Gsm.GSMPIN, Gsm.GSMPUK, Gsm.GSMPassword, Ntrip.NTRIPPassword,
        Network.NetworkPassword};
    QList<QByteArray> secrets;
    for (const QString &text : texts)
        if (!text.isEmpty())
            secrets += text.toUtf8();
    // Casters get name and password in one encoded text.
    for (const auto &[name, password] : {std::pair(Ntrip.NTRIPUsername, Ntrip.NTRIPPassword),
             std::pair(Network.NetworkUsername, Network.NetworkPassword)})
        if (!password.isEmpty())
            secrets += (name + u':' + password).toUtf8().toBase64();
    return secrets;
}
