#pragma once

#include <QString>
#include <functional>
#include <optional>

class CancellableWait;

/// Returns the first IPv4 address of a host name, in host byte order. May block for as long as the name servers take.
using NameService = std::function<std::optional<quint32>(const QByteArray &name)>;

/// Returns whether `text` is an address of four numbers from 0 to 255, separated by dots. Further numbers are ignored.
bool IsIPv4Address(const QString &text);
/// Returns one of the four numbers of a dotted address, counted from 0; 0 for other positions than 0 to 3.
int GetIpAddressByte(const QString &address, int position);
/// Returns the dotted IPv4 address of a host. Returns nullopt if the host is unknown, if the lookup takes longer than
/// 20 seconds, or if the wait was cancelled.
std::optional<QString> ResolveHost(const QString &host, CancellableWait &wait, const NameService &service = {});
