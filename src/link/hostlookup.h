#pragma once

#include <QString>
#include <functional>
#include <optional>

class CancellableWait;

/// Returns the first IPv4 address of a name, in host byte order. It may block for as long as name servers take.
using NameService = std::function<std::optional<quint32>(const QByteArray &name)>;

/// Four numbers from 0 to 255 with dots between them; further fields play no part.
bool IsIPv4Address(const QString &text);
/// Position 0 is the first number of a dotted address. Other positions than 0 to 3 give 0.
int GetIpAddressByte(const QString &address, int position);
/// The dotted address of a host; nothing when it is unknown or the wait was cancelled.
std::optional<QString> ResolveHost(const QString &host, CancellableWait &wait, const NameService &service = {});
