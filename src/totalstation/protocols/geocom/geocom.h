#pragma once

#include "totalstation/protocols/protocol.h"

namespace t2 {

/// The GeoCOM ASCII protocol. A request is `%R1Q,procedure,id:parameters`, its reply
/// `%R1P,communication code,id:return code,values`. Angles are radians, lengths metres.
class GeoCom : public Protocol {
public:
    enum Procedure {
        Nothing = 0,
        ServerVersion = 110,
        Laser = 1004,
        GuideLight = 1059,
        AnglesAndTilts = 2003,
        DoMeasure = 2008,
        EdmMode = 2020,
        PrismConstant = 2024,
        Angles = 2107,
        Observation = 2108,
        SetCircle = 2113,
        QuickDistance = 2117,
        SerialNumber = 5003,
        InstrumentName = 5004,
        BatteryVoltage = 5009,
        Firmware = 5034,
        Options = 5035,
        BatteryCharge = 5039,
        SetPlummet = 5040,
        GetPlummet = 5041,
        StartMotors = 6001,
        StopMotors = 6002,
        MotorSpeeds = 6004,
        LockStatus = 6021,
        LicenceCheck = 9008,
        LockIn = 9013,
        OldLockMode = 9020,
        Position = 9027,
        SpiralSearch = 9029,
        SearchArea = 9043,
        OtherSearchRange = 9044,
        SearchRange = 9047,
        UseSearchRange = 9048,
        PowerSearchNext = 9051,
        PowerSearchArea = 9052,
        ChooseStandardPrism = 17008,
        ReadStandardPrism = 17023,
        ChooseNamedPrism = 17030,
        DefineUserPrism = 17032,
        ReadUserPrism = 17033,
        LockMode = 18007,
    };
    /// The prism constant and reflector type that the instrument last reported.
    struct ReportedPrism {
        double constantMetres = undefined;
        int reflectorCode = 0;
    };

    /// Returns a request that has the procedure's number as its id.
    static QByteArray request(Procedure procedure, const QByteArray &parameters = {});

    Verdict ParseResponse(const Answer &answer, DriverState &state) override;
    PartRole roleOf(const QByteArray &part, const DriverState &state) const override;
    QByteArray syncRequest(const ModelRecord &) override;
    bool answersHaveIds() const override { return true; }
    int maxAnswerSeconds(const QByteArray &part) const override;
    void finishInfo(Driver &driver) override;

    Outcome definePrism(Driver &driver) override;
    Outcome runningStep(Driver &driver, bool isFirst, Shot &shot) override;
    Outcome ReadPlummetIntensity(Driver &driver) override;
    Outcome SetPlummetIntensity(Driver &driver, int percent) override;

    Outcome turn(Driver &driver, double horizontal, double zenith, bool isPrecise) override;
    Outcome setCircle(Driver &driver, double angle) override;
    Outcome planSearch(Driver &driver, SearchKind kind, SearchPlan &plan) override;
    void afterSearchFailed(Driver &driver) override;
    Outcome joystick(Driver &driver, Direction direction, int speed) override;

private:
    Outcome useNamedPrism(Driver &driver);
    Outcome choosePrism(Driver &driver);
    Outcome readPrismBack(Driver &driver);
    Outcome defineUserPrism(Driver &driver, bool wasChosen);

    ReportedPrism m_prism;
    int m_syncId = 0;
};

} // namespace t2
