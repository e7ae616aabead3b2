#include "receiverfront.h"

#include "altusfront.h"
#include "geomaxfront.h"
#include "greisfront.h"
#include "hemispherefront.h"
#include "leicafront.h"
#include "navcomfront.h"
#include "oemfront.h"
#include "southfront.h"
#include "stxfront.h"
#include "thalesfront.h"

std::unique_ptr<ReceiverFront> receiverFrontOf(quint32 model, ReceiverWorld &world)
{
    switch (model) {
    case 0x10001:
    case 0x40000001:
        return std::make_unique<AltusFront>(world, SimulatedModem::E2);
    case 0x10002:
    case 0x40000002:
    case 0x40000004:
        return std::make_unique<AltusFront>(world, SimulatedModem::G24);
    case 0x30004:
    case 0x30008:
        return std::make_unique<SouthFront>(world);
    case 0x40001:
    case 0x40002:
    case 0x40004:
        return std::make_unique<HemisphereFront>(world, model == 0x40001);
    case 0x100001:
    case 0x100002:
    case 0x100004:
    case 0x100008:
    case 0x100010:
    case 0x100020:
        return std::make_unique<LeicaFront>(
            world, LeicaFront::Polled, model == 0x100008 ? LeicaFront::ByNumber : LeicaFront::ByKeyword);
    case 0x100040:
    case 0x100080:
    case 0x100100:
    case 0x80010002:
        return std::make_unique<LeicaFront>(
            world, LeicaFront::Streaming, model == 0x100040 ? LeicaFront::ByNumber : LeicaFront::ByKeyword);
    case 0x800001:
    case 0x800004:
    case 0x800008:
    case 0x1000004:
    case 0x1000010:
        return std::make_unique<OemFront>(world);
    case 0x200001:
        return std::make_unique<ThalesFront>(world);
    case 0x2000002:
    case 0x80010001:
    case 0x80020001:
        return std::make_unique<GeomaxFront>(world);
    case 0x20000001:
    case 0x20000002:
        return std::make_unique<NavcomFront>(world);
    case 0x80001:
    case 0x1000001:
    case 0x4000001:
    case 0x4000002:
    case 0x4000004:
    case 0x4000008:
        return std::make_unique<GreisFront>(world);
    case 0x8000001:
    case 0x8000002:
    case 0x8000004:
        return std::make_unique<StxFront>(world);
    case 0x20002:
    case 0x20004:
        return std::make_unique<StxControllerFront>(world);
    case 0x30001:
    case 0x30002:
    case 0x30003:
    case 0x10000001:
    case 0x80030001:
    case 0x80040001:
    case 0x80100001:
    case 0x80110001:
    case 0x80110002:
        return std::make_unique<StxModemFront>(world);
    case 0x10000002:
    case 0x80000001:
        return std::make_unique<StxControlBoardFront>(world);
    case 0x80080001:
    case 0x80080002:
        return std::make_unique<ChcFront>(world, model == 0x80080001);
    case 0x20001:
        return std::make_unique<OemControllerFront>(world, '^');
    case 0x40000008:
        return std::make_unique<OemControllerFront>(world, '#');
    case 0x2000001:
        return std::make_unique<OemModemFront>(world);
    case 0x800002:
    case 0x1000008:
        return std::make_unique<Oem3Front>(world);
    }
    qFatal("No receiver of the model %x is simulated", model);
}

std::optional<QByteArray> ReceiverFront::cut(QByteArray &input)
{
    while (input.startsWith('\r') || input.startsWith('\n'))
        input.remove(0, 1);
    const qsizetype end = input.indexOf('\n');
    if (end < 0)
        return std::nullopt;
    const QByteArray line = input.left(end).trimmed();
    input.remove(0, end + 1);
    return line;
}

QByteArray ReceiverFront::checked(QByteArray frame) const
{
    // The wrong bit is in the data. If there is a digit, it stays a digit.
    const auto middle = frame.begin() + frame.size() / 2, end = frame.end() - std::min<qsizetype>(frame.size() / 2, 6);
    const auto digit = std::find_if(middle, end, [](char c) { return c >= '0' && c <= '9'; });
    if (isDamaging && !frame.isEmpty())
        *(digit == end ? middle : digit) ^= 1;
    return frame;
}

QByteArray ReceiverFront::checked(const QByteArrayList &frames) const
{
    QByteArray all;
    for (const QByteArray &frame : frames)
        all += checked(frame);
    return all;
}
