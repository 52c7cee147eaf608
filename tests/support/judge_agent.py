"""Plays the service's servers for one agent, and says whether it keeps to what was agreed. It knows WebSockets from a
library of their own, and the agent by nothing but its bytes.

    judge_agent.py PORT AUTHORITY_FOLDER

Ends with "The agent is as agreed.", or with what is wrong."""
import asyncio
import base64
import json
import logging
import ssl
import sys
import time

import websockets

PORT, AUTHORITY = int(sys.argv[1]), sys.argv[2]
COMPANY_TOKEN = "company-token-c5e1"
PATIENCE = 60
HEADER = ["TokenValue", "InstallationId", "GroupId", "HostName", "Uuid"]
DEVICE = ["Type", "Platform", "OSName", "OSVersion", "HostName", "Version", "DeviceName", "IPAddress", "MacAddress", "TlsInfo",
          "SystemModel", "SystemManufacturer", "UserName", "Processor", "BiosVersion", "WindowsFolder", "SystemFolder",
          "UserLocale", "TimeZone", "TotalPhysicalMemory", "AvailablePhysicalMemory", "BiosSerialNumber", "Locked",
          "LastLoggedInUser"]
HEARTBEAT = b'{"Type":"Heartbeat"}'

arrivals = asyncio.Queue()


def read(data, members):
    """A JSON object in its shortest form, with these members in this order."""
    assert isinstance(data, bytes), f"this came as text: {data}"
    value = json.loads(data)
    assert json.dumps(value, separators=(",", ":"), ensure_ascii=False).encode() == data, f"this is not compact: {data}"
    assert list(value) == members, f"these are the wrong members: {list(value)}"
    return value


class Agent:
    """One connection of it."""

    def __init__(self, link):
        self.link = link
        self.path = link.path
        self.identity = read(base64.b64decode(link.request_headers["Authorization"], validate=True), HEADER)

    async def say(self, **message):
        await self.link.send(json.dumps(message).encode())

    async def hear(self, patience=PATIENCE):
        """Nobody takes its telemetry here, and it may say so at any time."""
        while True:
            data = await asyncio.wait_for(self.link.recv(), patience)
            if not data.startswith(b'{"Type":"UnattendedError","Message":"EventBlockSenderFailed in '):
                return data

    async def hear_device(self):
        """Whatever else it has to say before."""
        while True:
            data = await self.hear()
            if data.startswith(b'{"Type":"DeviceUpdate"'):
                return read(data, DEVICE)
            assert data == HEARTBEAT or b'"Type"' not in data, f"this was not expected: {data}"

    async def hear_heartbeats(self, count):
        """Answers them, and returns the time that they took."""
        start = None
        while count >= 0:
            if await self.hear() == HEARTBEAT:
                start = start or time.monotonic()
                count -= 1
                await self.link.send(HEARTBEAT)
        return time.monotonic() - start


async def next_agent():
    return Agent(await asyncio.wait_for(arrivals.get(), PATIENCE))


async def judge():
    # It introduces itself and waits.
    agent = await next_agent()
    assert agent.path == "/", agent.path
    assert agent.identity["TokenValue"] == COMPANY_TOKEN, "it comes without its company's token"
    assert agent.identity["InstallationId"] and agent.identity["HostName"] and agent.identity["Uuid"], agent.identity
    installation = agent.identity["InstallationId"]
    device = await agent.hear_device()
    assert device["Platform"] == "Win" and device["Version"] == "5.11.0.2250" and device["DeviceName"] == "", device
    assert device["HostName"] and device["OSName"] and device["Locked"] is False, device
    try:
        early = await agent.hear(1)
        raise AssertionError(f"it says this before it is let in: {early}")
    except asyncio.TimeoutError:
        pass

    # It takes its own token, and what can't be understood changes nothing.
    await agent.say(Type="CompanyTokenAccepted", DeviceToken="from-the-judge")
    pace = await agent.hear_heartbeats(10)
    assert 1.5 < pace < 15, f"ten heartbeats, which are due each 200 ms, take {pace} s"
    for odd in [b'{"Type":"Update', b"", b"[]", b"7", b"\xff\xfe", b'{"Type":7}', b'{"Type":"Dance"}', b'{"type":"Heartbeat"}',
                b'{"Type":"DownloadApplet","Forced":true}', b'{"Type":"Reconnect","Url":""}', b'{"Type":"Reconnect","Url":{}}',
                b'{"Type":"CompanyTokenAccepted"}', b'{"Type":"UpdateDeviceToken","Token":null}', b"[" * 100000,
                '{"Type":"UpdateYourself"}', b'{"Type":"DownloadApplet"}']:
        await agent.link.send(odd)
    await agent.say(Type="SetDeviceName", DeviceName="Empfang \"Süd\"")
    device = await agent.hear_device()
    assert device["DeviceName"] == "Empfang \"Süd\"", device["DeviceName"]
    await agent.hear_heartbeats(3)

    # It comes back with another token, as the same installation.
    await agent.say(Type="UpdateDeviceToken", Token="renewed")
    agent = await next_agent()
    assert agent.identity["TokenValue"] == "renewed", "it does not take a new token"
    assert agent.identity["InstallationId"] == installation
    device = await agent.hear_device()
    assert device["DeviceName"] == "Empfang \"Süd\"", "it has forgotten its name"
    await agent.say(Type="DeviceTokenAccepted")
    await agent.hear_heartbeats(3)

    # It goes where it is sent, and comes again when nobody answers there.
    await agent.say(Type="Reconnect", Url=f"https://127.0.0.1:{PORT}/second")
    for attempt in range(2):
        agent = await next_agent()
        assert agent.path == "/second/UnattendedConnection.ashx", agent.path
        await agent.say(Type="DeviceTokenAccepted")
        await agent.hear_heartbeats(1)


async def main():
    tls = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
    tls.load_cert_chain(f"{AUTHORITY}/service.crt", f"{AUTHORITY}/service.key")

    async def take(link):
        # Others come here too, which are nobody's concern.
        if "Authorization" in link.request_headers:
            arrivals.put_nowait(link)
        await link.wait_closed()

    async with websockets.serve(take, "127.0.0.1", PORT, ssl=tls, max_size=None, ping_interval=None):
        try:
            await judge()
            print("The agent is as agreed.", flush=True)
        except asyncio.TimeoutError:
            print("The agent says nothing more.", flush=True)
        except Exception as fault:
            print(f"Fault: {type(fault).__name__} {fault}", flush=True)
        # Its links would otherwise fail while the test still looks.
        await asyncio.Future()


# Whoever only looks whether somebody listens is no fault.
logging.disable()
asyncio.run(main())
