#!/usr/bin/env python3
"""Holds every include to the order of the rooms in rooms.txt, and every start of a program to its one place."""

import os, re, sys
from pathlib import Path

root = Path(__file__).resolve().parent.parent
order = root / "cmake/rooms.txt"
lines = [line for line in order.read_text().splitlines() if not line.startswith("#")]
levels = {room: level for level, line in enumerate(lines) for room in line.split()}
folders = sorted({room.split("/")[0] for room in levels})
files = {
    os.path.relpath(os.path.join(place, name), root)
    for folder in folders
    for place, _, names in os.walk(root / folder)
    for name in names
    if name.endswith((".h", ".cpp"))
}
interfaces = {os.path.basename(file) for file in files if file.startswith("platform/include/")}
include = re.compile(r'^[ \t]*#[ \t]*include[ \t]*["<]([^">]+)[">]', re.MULTILINE)

# A program that is started by a bare name may be another user's.
starts = re.compile(r"\b(CreateProcess\w*W|ShellExecute(Ex)?W|LoadLibrary(Ex)?W)\(")
start_place = "lib/system/ProgramStart.cpp"


def room_of(path):
    parts = path.split("/")
    return parts[0] if parts[0] in levels else "/".join(parts[:2])


def room_of_include(name, path):
    beside = os.path.normpath(os.path.join(os.path.dirname(path), name))
    if beside in files:
        return room_of(beside)
    if name in interfaces:
        return "platform/include"
    return next((room for room in map(room_of, ("lib/" + name, "src/" + name, name)) if room in levels), None)


failed = False
for path in sorted(files):
    room = room_of(path)
    if room not in levels:
        print(f"{path}:1: error: {room} has no place in cmake/rooms.txt yet")
        failed = True
        continue
    if room == "platform/include" and os.path.basename(path)[0].isupper():
        print(f"{path}:1: error: {room} has the system's own headers only; this one belongs where its subject lives")
        failed = True
    text = (root / path).read_text()
    if path != start_place and not path.startswith("platform/"):
        for match in starts.finditer(text):
            line = text.count("\n", 0, match.start()) + 1
            print(f"{path}:{line}: error: {match[1]} is called in {start_place} alone; use what its header offers")
            failed = True
    for match in include.finditer(text):
        target = room_of_include(match[1], path)
        if target in (None, room) or levels[target] > levels[room]:
            continue
        line = text.count("\n", 0, match.start(1)) + 1
        rule = "stands above" if levels[target] < levels[room] else "stands beside"
        print(f'{path}:{line}: error: {room} must not include "{match[1]}": {target} {rule} it in cmake/rooms.txt')
        failed = True
sys.exit(failed)
