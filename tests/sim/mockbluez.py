"""BlueZ on a bus of its own: python3-dbusmock's template, with pairing and the serial port profile added.

mockbluez.py PORT prints the address of the bus and runs until its input ends. The receiver (PIN 4711) and the
station (no serial port service) lead to that TCP port of this machine. The radio is off at first.
"""
import os
import socket
import subprocess
import sys

import dbus
import dbus.mainloop.glib
import dbus.service
from dbusmock import mockobject
from gi.repository import GLib

DEVICE = 'org.bluez.Device1'
SERIAL_PORT = '00001101-0000-1000-8000-00805f9b34fb'
DIAL_UP = '00001103-0000-1000-8000-00805f9b34fb'
STRANGER = dbus.ObjectPath('/org/bluez/hci0/dev_66_66_66_66_66_66')
registered = {}


def refuse(name):
    raise dbus.exceptions.DBusException(name, name='org.bluez.Error.' + name)


def note_registration(_bus, message):
    if message.get_member() in ('RegisterAgent', 'RegisterProfile'):
        registered[message.get_member()] = (message.get_sender(), *message.get_args_list())
    return dbus.lowlevel.HANDLER_RESULT_NOT_YET_HANDLED


def pair(device):
    sender, path, _ = registered['RegisterAgent']

    def ask_pin(asker):
        return bus.call_blocking(sender, path, 'org.bluez.Agent1', 'RequestPinCode', 'o', [asker])

    try:
        ask_pin(STRANGER)
    except dbus.exceptions.DBusException:
        if ask_pin(device.path) == '4711':
            device.Set(DEVICE, 'Paired', dbus.Boolean(True))
            return
    refuse('AuthenticationFailed')  # also when the stranger got an answer


def connect_profile(device, service):
    sender, path, uuid, _ = registered['RegisterProfile']
    if service != uuid or service != device.data_service or not device.Get(DEVICE, 'Paired'):
        refuse('NotAvailable')
    with socket.create_connection(('127.0.0.1', int(sys.argv[1]))) as link:
        bus.call_blocking(sender, path, 'org.bluez.Profile1', 'NewConnection', 'oha{sv}',
                          [device.path, dbus.types.UnixFd(link), {}])


def add_device(address, name, services):
    device = mockobject.objects[root.AddDevice('hci0', address, name)]
    device.data_service = services[-1]
    device.Set(DEVICE, 'UUIDs', dbus.Array(services, signature='s'))
    device.AddMethods(DEVICE, [('Pair', '', '', pair), ('ConnectProfile', 's', '', connect_profile)])


with subprocess.Popen(['dbus-daemon', '--session', '--nofork', '--print-address'], stdout=subprocess.PIPE,
                      text=True) as daemon:
    try:
        bus_address = daemon.stdout.readline().strip()
        dbus.mainloop.glib.DBusGMainLoop(set_as_default=True)
        bus = dbus.bus.BusConnection(bus_address)
        bus.add_message_filter(note_registration)
        root = mockobject.DBusMockObject(dbus.service.BusName('org.bluez', bus), '/', 'org.bluez.Mock', {}, os.devnull,
                                         True)
        mockobject.objects['/'] = root
        root.AddTemplate('bluez5', {})
        adapter = mockobject.objects[root.AddAdapter('hci0', 'handheld')]
        adapter.Set('org.bluez.Adapter1', 'Powered', dbus.Boolean(False))
        add_device('00:12:F3:0A:0B:0C', 'Rover\n5017', [DIAL_UP, SERIAL_PORT])
        add_device('00:12:F3:0A:0B:0D', 'Station', [DIAL_UP])
        loop = GLib.MainLoop()
        GLib.io_add_watch(sys.stdin, GLib.IO_IN | GLib.IO_HUP, lambda *_: loop.quit())
        print(bus_address, flush=True)
        loop.run()
    finally:
        daemon.terminate()
