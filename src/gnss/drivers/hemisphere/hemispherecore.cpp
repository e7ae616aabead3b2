#include "gnss/drivers/hemisphere/hemispherecore.h"

#include "gnss/drivers/hemisphere/hemispherereplies.h"

namespace {

CommandSet withCommonCommands(CommandSet commandSet)
{
    commandSet.separators = ",*";
    commandSet.syncQuery = {"$JT"};
    commandSet.stopOutput = {"$JOFF"};
    return commandSet;
}

} // namespace

HemisphereCore::HemisphereCore(G2Setup setup, CommandSet own)
    : G2Commanded(std::move(setup), withCommonCommands(std::move(own)))
{
}

G2Verdict HemisphereCore::SetElevationMask(int degrees)
{
    return degrees >= 0 && degrees <= 60 ? Send("$JMASK,%d", degrees) : G2Verdict::Refused;
}

G2Verdict HemisphereCore::runApplication(const QByteArray &name)
{
    return G2Steps(Send("$JAPP")).then([&]() -> G2Verdict {
        if (!m_applications.contains(name))
            return G2Verdict::NotSupported;
        if (m_applications[name] == m_currentApplication)
            return G2Verdict::Accepted;
        return G2Steps(Send("$JAPP,%d", m_applications[name])).then([&] {
            return Pause(3000) ? G2Verdict::Accepted : G2Verdict::Cancelled;
        });
    });
}

void HemisphereCore::readApplications(const MessageFields &fields)
{
    const auto running = fields.GetFieldInt(4), other = fields.GetFieldInt(5);
    if (fields.GetField(2).isEmpty() || fields.GetField(3).isEmpty() || !running || !other)
        return;
    m_currentApplication = *running;
    m_applications = {{fields.GetField(3).toByteArray(), *other}};
    m_applications[fields.GetField(2).toByteArray()] = *running;
}

Reply HemisphereCore::readCommonReply(const QByteArray &line, QByteArrayView command)
{
    const MessageFields fields(line);
    const QByteArrayView name = fields.GetField(1);
    const QByteArray capitals = line.toUpper();
    if (capitals.startsWith("$> REBOOTING TO APPLICATION"))
        return acceptedIf(command == "$JAPP");
    if (capitals.startsWith("$>JLBEAM,SENT")) {
        if (command == "$JLBEAM")
            WorkingData.LBand.BeamTable = {};
        hemisphere::readTuning(capitals, WorkingData.LBand);
        PublishData(false);
        return acceptedIf(command == "$JLBEAM" || command == "$JFREQ");
    }
    if (name == "$>JAPP")
        readApplications(MessageFields(capitals));
    else if (name == "$>JI")
        hemisphere::readIdentification(fields, WorkingData);
    else if (name == "$>JT")
        takeField(fields, 2, WorkingData.Hardware.IdentTexts[5]);
    else
        return Reply::None;
    PublishData(false);
    return acceptedIf(!command.isEmpty() && name.sliced(2) == command.sliced(1));
}
