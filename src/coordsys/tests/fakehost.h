#pragma once

#include "coordsys/systemchange.h"

#include <functional>

/// A host with plain values.
struct FakeHost : CoordSysHost {
    explicit FakeHost(CGPSPosition &positions) : positions(positions) { }

    CGPSPosition &positions;
    ProjectSystem project;
    ProjectSystem defaults;
    QStringList list;
    CalculatorSystems calculator;
    std::optional<geodesy::LatLon> place;
    double rotation = 0;
    QString notice;
    QString question;
    std::vector<geodesy::DatumShift> offered;
    std::optional<std::size_t> chosenShift = 0;
    std::function<void()> answer = [] {};
    int saves = 0;

    ProjectSystem GetProjectSystem() const override { return project; }
    [[nodiscard]] std::optional<Failure> ChangeProjectSystem(const ProjectSystem &names) override
    {
        ProjectSystem next = names;
        const auto opened = prepareProjectSystem(positions.dictionary(), *this, next);
        if (const auto *failure = std::get_if<Failure>(&opened))
            return *failure;
        project = next;
        positions.UseConverter(std::get<std::shared_ptr<const ProjectConverter>>(opened));
        return std::nullopt;
    }
    std::optional<geodesy::LatLon> GetProjectPlace() const override { return place; }
    std::optional<std::size_t> ChooseDatumShift(const std::vector<geodesy::DatumShift> &shifts) override
    {
        offered = shifts;
        return chosenShift;
    }
    void ShowNotice(const QString &, const QString &message) override { notice = message; }
    void RunSelection(const QString &reason) override
    {
        question = reason;
        answer();
    }
    ProjectSystem GetDefaultSystem() const override { return defaults; }
    void SetDefaultSystem(const ProjectSystem &names) override { defaults = names; }
    QStringList GetCoordSysList() const override { return list; }
    void SetCoordSysList(const QStringList &keys) override { list = keys; }
    CalculatorSystems GetCalculatorSystems() const override { return calculator; }
    void SetCalculatorSystems(const CalculatorSystems &systems) override { calculator = systems; }
    double GetMapRotation() const override { return rotation; }
    void SetMapRotation(double degrees) override { rotation = degrees; }
    void SaveSettings() override { ++saves; }
};
