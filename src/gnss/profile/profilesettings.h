#pragma once

#include "gnss/profile/g2profile.h"

/// Calls visit(key, value) for each stored setting of a profile, in the order of the settings file. The value is passed
/// by reference, so that visitors can read, write or compare it.
template <class Profile, class Visitor> void visitProfileSettings(Profile &p, Visitor &&visit)
{
    const auto numbered = [](const char *format, int number) { return QString::asprintf(format, number); };
    visit("GNSSProfile", p.GNSSProfile);
    visit("GNSSModel", p.GNSSModel);
    visit("GNSSMode", p.GNSSMode);
    visit("GNSSPort", p.GNSSPort);
    visit("Port", p.ReceiverPort.Port);
    visit("Baud", p.ReceiverPort.Baud);
    visit("Parity", p.ReceiverPort.Parity);
    visit("DataBits", p.ReceiverPort.DataBits);
    visit("StopBits", p.ReceiverPort.StopBits);
    visit("Flow", p.ReceiverPort.Flow);
    visit("BluetoothName", p.ReceiverPort.BluetoothName);
    visit("BluetoothAddress", p.ReceiverPort.BluetoothAddress);
    visit("BluetoothPIN", p.ReceiverPort.BluetoothPIN);
    visit("BluetoothParameter", p.ReceiverPort.BluetoothParameter);

    visit("AntModel", p.Antenna.AntModel);
    visit("AntModelOffset", p.Antenna.AntModelOffset);
    visit("AntHeight", p.Antenna.AntHeight);
    visit("AntUser0APCL1", p.Antenna.AntUser0APCL1);
    visit("AntUser0OffsetDesc", p.Antenna.AntUser0OffsetDesc);
    visit("AntUser0OffsetHorz", p.Antenna.AntUser0OffsetHorz);
    visit("AntUser0OffsetVert", p.Antenna.AntUser0OffsetVert);

    visit("ReferenceDesc", p.Reference.ReferenceDesc);
    visit("ReferenceID", p.Reference.ReferenceID);
    visit("ReferenceLatitude", p.Reference.ReferenceLatitude);
    visit("ReferenceLongitude", p.Reference.ReferenceLongitude);
    visit("ReferenceHeight", p.Reference.ReferenceHeight);

    visit("CorrectionMode", p.CorrectionMode);
    visit("CorrectionPort", p.CorrectionPort.Port);
    visit("CorrectionBaud", p.CorrectionPort.Baud);
    visit("CorrectionParity", p.CorrectionPort.Parity);
    visit("CorrectionDataBits", p.CorrectionPort.DataBits);
    visit("CorrectionStopBits", p.CorrectionPort.StopBits);
    visit("CorrectionFlow", p.CorrectionPort.Flow);
    visit("CorrectionMsg", p.CorrectionMsg);
    visit("CorrectionMsgRTCM", p.CorrectionMsgRTCM);

    visit("RadioModel", p.Radio.RadioModel);
    visit("RadioChannel", p.Radio.RadioChannel);
    visit("RadioFrequency", p.Radio.RadioFrequency);
    visit("RadioRate", p.Radio.RadioRate);
    visit("RadioProtocol", p.Radio.RadioProtocol);
    visit("RadioPower", p.Radio.RadioPower);
    visit("RadioAntennaExt", p.Radio.RadioAntennaExt);

    visit("MobileModel", p.Modem.MobileModel);
    visit("MobileModelSubType", p.Modem.MobileModelSubType);
    visit("MobileMode", p.Modem.MobileMode);
    visit("MobileAntennaExt", p.MobileAntennaExt);
    visit("MobileDialNumber", p.Modem.MobileDialNumber);
    visit("MobileDialDelay", p.Modem.MobileDialDelay);
    visit("MobileDialRetry", p.Modem.MobileDialRetry);
    for (int i = 0; i < 5; ++i)
        visit(numbered("MobileATInit%d", i + 1), p.Modem.MobileATInit[size_t(i)]);
    visit("MobileATDial", p.Modem.MobileATDial);
    visit("MobileATHangup", p.Modem.MobileATHangup);
    visit("MobileATEscape", p.Modem.MobileATEscape);

    visit("GSMPIN", p.Gsm.GSMPIN);
    visit("GSMPUK", p.Gsm.GSMPUK);
    visit("GSMAPN", p.Gsm.GSMAPN);
    visit("GSMUsername", p.Gsm.GSMUsername);
    visit("GSMPassword", p.Gsm.GSMPassword);
    visit("GSMDataRate", p.Gsm.GSMDataRate);
    visit("GSMProtocol", p.Gsm.GSMProtocol);
    visit("GSMElement", p.Gsm.GSMElement);
    visit("GSMBand", p.Gsm.GSMBand);
    visit("InternetDataPort", p.InternetDataPort);
    visit("InternetMode", p.InternetMode);
    visit("PPPIPAddress", p.Ppp.PPPIPAddress);
    visit("PPPPort", p.Ppp.PPPPort);

    visit("NTRIPIPAddress", p.Ntrip.NTRIPIPAddress);
    visit("NTRIPPort", p.Ntrip.NTRIPPort);
    visit("NTRIPUsername", p.Ntrip.NTRIPUsername);
    visit("NTRIPPassword", p.Ntrip.NTRIPPassword);
    visit("NTRIPCasterMountpoint", p.Ntrip.NTRIPCasterMountpoint);
    visit("NTRIPCasterFormat", p.Ntrip.NTRIPCasterFormat);
    visit("NTRIPCasterNMEA", p.Ntrip.NTRIPCasterNMEA);
    visit("NTRIPNetworkType", p.Ntrip.NTRIPNetworkType);
    visit("NetworkNMEA", p.Network.NetworkNMEA);
    visit("NetworkIPAddress", p.Network.NetworkIPAddress);
    visit("NetworkPort", p.Network.NetworkPort);
    visit("NetworkUsername", p.Network.NetworkUsername);
    visit("NetworkPassword", p.Network.NetworkPassword);
    visit("NetworkType", p.Network.NetworkType);
    visit("PentaxNetIPAddress", p.PentaxNet.PentaxNetIPAddress);
    visit("PentaxNetPort", p.PentaxNet.PentaxNetPort);
    visit("PentaxNetBaseID", p.PentaxNet.PentaxNetBaseID);

    visit("OmniStarMode", p.OmniStar.OmniStarMode);
    for (int i = 0; i < 12; ++i)
        visit(numbered("Omnistar%02d", i + 1), p.OmniStar.Omnistar[size_t(i)]);
    visit("RawLoggingFilename", p.RawLogging.RawLoggingFilename);
    visit("RawLoggingRate", p.RawLogging.RawLoggingRate);
    visit("RawLoggingActive", p.RawLogging.RawLoggingActive);
    visit("AutoRecordMode", p.AutoRecord.AutoRecordMode);
    visit("AutoRecordDistance", p.AutoRecord.AutoRecordDistance);
    visit("AutoRecordTime", p.AutoRecord.AutoRecordTime);

    visit("Tolerance", p.Tolerance);
    for (int set = 0; set < 3; ++set) {
        auto &t = p.Tolerances[size_t(set)];
        const auto key
            = [set](const char *name) { return QStringLiteral("Tolerance%1%2").arg(set + 1).arg(QLatin1String(name)); };
        visit(key("Desc"), t.Desc);
        visit(key("RealTime"), t.RealTime);
        visit(key("Observations"), t.Observations);
        visit(key("Solution"), t.Solution);
        visit(key("SVs"), t.SVs);
        visit(key("SVMask"), t.SVMask);
        visit(key("PDOP"), t.PDOP);
        visit(key("StdDevHorz"), t.StdDevHorz);
        visit(key("StdDevVert"), t.StdDevVert);
        visit(key("PostProcess"), t.PostProcess);
        visit(key("PPUsage"), t.PPUsage);
        visit(key("PPTime4SV"), t.PPTime4SV);
        visit(key("PPTime5SV"), t.PPTime5SV);
        visit(key("PPTime6SV"), t.PPTime6SV);
        visit(key("PPTime7SV"), t.PPTime7SV);
        visit(key("PPTime8SV"), t.PPTime8SV);
    }

    visit("LBandBeamFrequency", p.LBand.LBandBeamFrequency);
    visit("LBandUserDefSatID", p.LBand.LBandUserDefSatID);
    visit("LBandUserDefSatFreq", p.LBand.LBandUserDefSatFreq);
    visit("LBandChannelSelection", p.LBand.LBandChannelSelection);
    visit("LBandSourceAutoSwitch", p.LBand.LBandSourceAutoSwitch);
    visit("LBandSourceMP", p.LBand.LBandSourceMP);
    visit("LBandDatumTransMode", p.LBand.LBandDatumTransMode);
    visit("LBandDatumTransX", p.LBand.LBandDatumTransX);
    visit("LBandDatumTransY", p.LBand.LBandDatumTransY);
    visit("LBandDatumTransZ", p.LBand.LBandDatumTransZ);
    visit("LBandDatumTransRx", p.LBand.LBandDatumTransRx);
    visit("LBandDatumTransRy", p.LBand.LBandDatumTransRy);
    visit("LBandDatumTransRz", p.LBand.LBandDatumTransRz);
    visit("LBandDatumTransScale", p.LBand.LBandDatumTransScale);
    visit("LBandDatumRefYear", p.LBand.LBandDatumRefYear);
    visit("LBandDatumTransXRate", p.LBand.LBandDatumTransXRate);
    visit("LBandDatumTransYRate", p.LBand.LBandDatumTransYRate);
    visit("LBandDatumTransZRate", p.LBand.LBandDatumTransZRate);
    visit("LBandDatumTransRxRate", p.LBand.LBandDatumTransRxRate);
    visit("LBandDatumTransRyRate", p.LBand.LBandDatumTransRyRate);
    visit("LBandDatumTransRzRate", p.LBand.LBandDatumTransRzRate);
    visit("LBandDatumTransScaleRate", p.LBand.LBandDatumTransScaleRate);
}
