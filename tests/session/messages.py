"""Reads the client's messages by the numbers of their fields, without the schema, and compares them with what the
service expects. Client and stand-in are built from one schema: neither would notice a wrong number there.

    messages.py FILE      a line for each message: its name and its bytes in hexadecimal
"""

import sys

from flatbuffers import encode, number_types as N, packer, table


def u8(value):
    return (N.Uint8Flags, value)


def i16(value):
    return (N.Int16Flags, value)


def i32(value):
    return (N.Int32Flags, value)


def i64(value):
    return (N.Int64Flags, value)


def session_event(member, event):
    return {0: u8(3), 1: {0: "4711", 1: u8(member), 2: event}}


def file_event(member, event):
    return session_event(9, {0: u8(member), 1: {0: "id", **event}})


def status(member, content):
    return {0: u8(4), 1: {0: u8(member), 1: content}}


# Field numbers and values; a text, a number with its width, a table, or a list. What is not named must be absent.
EXPECTED = {
    "Heartbeat": {0: u8(1), 1: {}},
    "Hello": {0: u8(2), 1: {0: "4711", 1: "", 2: i32(2), 6: "PC", 7: "10.0.0.1", 8: "0a1b", 9: []}},
    "FullHello": {0: u8(2), 1: {0: "4711", 1: "", 2: i32(2), 3: u8(1), 6: "", 7: "", 8: "", 9: [5, 7],
                                10: u8(1), 11: u8(1)}},
    "CustomerRebooting": session_event(3, {}),
    "CustomerEndedSession": session_event(4, {}),
    "MediaSessionMessage": session_event(5, {0: u8(1), 1: {0: "{}"}}),
    "ChatMessage": session_event(7, {0: "Grüße"}),
    "ScreenSharePaused": session_event(10, {0: u8(1), 1: {}, 2: i16(1)}),
    "ScreenShareResumed": session_event(10, {0: u8(2), 1: {}}),
    "UnattendedInstallStarted": status(3, {}),
    "UnattendedInstallFailed": status(3, {0: i32(2)}),
    "ResetMediaConnection": status(11, {}),
    "ClipboardChanged": status(12, {0: ""}),
    "AutologonInjected": status(13, {}),
    "AutologonLocked": status(13, {0: i32(2)}),
    "AutologonLoggedOff": status(13, {0: i32(1)}),
    "RemoteControlRunning": status(14, {0: u8(1), 1: {}}),
    "InputFails": status(14, {0: u8(2), 1: {}}),
    "CustomerControls": status(14, {0: u8(2), 1: {0: u8(2)}}),
    "ScreenLocked": status(15, {}),
    "SignedIn": status(15, {0: u8(3)}),
    "InitFailed": status(16, {0: i16(2), 1: "broken"}),
    "EventBlockSenderFailure": status(16, {0: i16(1), 1: ""}),
    "CredentialsNeeded": status(17, {0: u8(1), 1: {0: i32(2)}}),
    "WaitingForUac": status(17, {0: u8(2), 1: {}}),
    "ElevationStarted": status(17, {0: u8(3), 1: {}}),
    "ElevationFailed": status(17, {0: u8(4), 1: {}}),
    "ElevationDeclined": status(17, {0: u8(4), 1: {0: i32(1)}}),
    "AlreadyElevated": status(17, {0: u8(5), 1: {}}),
    "V4CredentialsAvailable": status(18, {0: "domain", 1: "user"}),
    "V4CredentialsUnavailable": status(19, {}),
    "ForcedSessionTakeover": status(20, {}),
    "Blanked": status(21, {0: u8(1)}),
    "NotBlanked": status(21, {}),
    "PermissionAccepted": status(22, {}),
    "PermissionDenied": status(22, {0: u8(1)}),
    "NobodyToAsk": status(22, {0: u8(2)}),
    "WallpaperFailed": status(23, {}),
    "FolderFailure": {0: u8(5), 1: {0: u8(1), 1: {0: "C:\\", 3: [], 4: u8(1)}}},
    "FolderContent": {0: u8(5), 1: {0: u8(1), 1: {0: "/./", 3: [
        {0: u8(2), 1: {0: "etc"}}, {0: u8(1), 1: {0: "swap", 1: i64(5_000_000_000), 2: i64(7)}}]}}},
    "FileOffered": file_event(1, {1: "notes.txt", 2: i32(1023), 3: u8(0)}),
    "FileForTheTaking": file_event(1, {1: "notes.txt", 2: i32(1023)}),
    "FileUploaded": file_event(2, {}),
    "FileDownloadStarted": file_event(3, {}),
    "FileTransferCancelled": file_event(4, {}),
    "FilesDeclined": {0: u8(5), 1: {0: u8(2), 1: {0: u8(2)}}},
    "SystemInformation": status(1, {0: '{"data":{"usage":12.5,"$":"ProcessorUsage"}}'}),
}


def compare(tab, expected, where):
    vtable = tab.Pos - tab.Get(N.SOffsetTFlags, tab.Pos)
    slots = (tab.Get(N.VOffsetTFlags, vtable) - 4) // 2
    for field in range(max([slots, *(number + 1 for number in expected)])):
        place = f"{where}.{field}"
        offset = tab.Offset(4 + 2 * field)
        if field not in expected:
            assert not offset, f"{place} is there"
            continue
        assert offset, f"{place} is missing"
        wanted, position = expected[field], tab.Pos + offset
        if isinstance(wanted, dict):
            compare(table.Table(tab.Bytes, tab.Indirect(position)), wanted, place)
        elif isinstance(wanted, str):
            assert tab.String(position).decode() == wanted, place
        elif isinstance(wanted, list) and wanted and isinstance(wanted[0], dict):
            assert tab.VectorLen(offset) == len(wanted), place
            for i, entry in enumerate(wanted):
                compare(table.Table(tab.Bytes, tab.Indirect(tab.Vector(offset) + 4 * i)), entry, f"{place}[{i}]")
        elif isinstance(wanted, list):
            found = [tab.Get(N.Int16Flags, tab.Vector(offset) + 2 * i) for i in range(tab.VectorLen(offset))]
            assert found == wanted, f"{place} is {found}"
        else:
            found = tab.Get(wanted[0], position)
            assert found == wanted[1], f"{place} is {found}"


found = dict(line.split() for line in open(sys.argv[1]))
assert found.keys() == EXPECTED.keys(), found.keys() ^ EXPECTED.keys()
for name, text in found.items():
    data = bytearray.fromhex(text)
    compare(table.Table(data, encode.Get(packer.uoffset, data, 0)), EXPECTED[name], name)
