#pragma once

#include "link/bytelink.h"

/// A connected stream socket, for TCP or Bluetooth.
class SocketLink : public ByteLink {
public:
    /// Takes ownership of the descriptor `socket`.
    SocketLink(int socket, QString description);
    ~SocketLink() override;
    SocketLink(const SocketLink &) = delete;
    SocketLink &operator=(const SocketLink &) = delete;

    Arrival read(QByteArray &bytes, int timeoutMs, Waker &waker) override;
    bool write(QByteArrayView bytes, Waker &waker) override;
    QString description() const override { return m_description; }

private:
    int m_socket;
    QString m_description;
};
