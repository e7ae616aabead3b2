#include "link/hostlookup.h"

#include "link/waker.h"
#include <QHostAddress>
#include <QStringList>
#include <algorithm>
#include <future>
#include <netdb.h>
#include <netinet/in.h>
#include <thread>

namespace {

constexpr int addressBytes = 4;
constexpr int lookAgainMs = 10;
constexpr int longestLookUpMs = 20000;

std::optional<quint32> askSystem(const QByteArray &name)
{
    addrinfo wanted{};
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_STREAM;
    addrinfo *found = nullptr;
    if (getaddrinfo(name.constData(), nullptr, &wanted, &found) != 0)
        return std::nullopt;
    const quint32 address = ntohl(reinterpret_cast<const sockaddr_in *>(found->ai_addr)->sin_addr.s_addr);
    freeaddrinfo(found);
    return address;
}

} // namespace

bool IsIPv4Address(const QString &text)
{
    const QStringList fields = text.split(u'.');
    const auto isAllowed = [](QChar c) { return c == u'.' || (c >= u'0' && c <= u'9'); };
    const auto isByte = [](const QString &field) {
        bool isNumber = false;
        return field.toUInt(&isNumber) <= 255 && isNumber;
    };
    return fields.size() >= addressBytes && std::all_of(text.begin(), text.end(), isAllowed)
        && std::all_of(fields.begin(), fields.begin() + addressBytes, isByte);
}

int GetIpAddressByte(const QString &address, int position)
{
    return position >= 0 && position < addressBytes ? address.section(u'.', position, position).toInt() : 0;
}

std::optional<QString> ResolveHost(const QString &host, CancellableWait &wait, const NameService &service)
{
    if (IsIPv4Address(host))
        return host;
    // The system's lookup cannot be interrupted. Its thread owns everything that it uses, so it can continue after this
    // function has returned.
    std::packaged_task<std::optional<quint32>()> lookUp(
        [ask = service ? service : askSystem, name = host.toUtf8()] { return ask(name); });
    auto answer = lookUp.get_future();
    std::thread(std::move(lookUp)).detach();
    for (int waitedMs = 0; answer.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
         waitedMs += lookAgainMs) {
        if (waitedMs >= longestLookUpMs || !wait.pause(lookAgainMs))
            return std::nullopt;
    }
    const std::optional<quint32> address = answer.get();
    return address ? std::optional(QHostAddress(*address).toString()) : std::nullopt;
}
