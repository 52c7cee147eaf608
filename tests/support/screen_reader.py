"""A screen reader: prints what it would say of a program's windows, a line for each thing that can be seen.

screen_reader.py PROGRAM          for each line that it is given: waits until the program shows this text, for a minute
                                  at most, and ends what it says with an empty line
screen_reader.py --menu COMMAND   the same for the menu in which this command comes to an entry
"""
import subprocess
import sys
import time

import gi

gi.require_version("Atspi", "2.0")
from gi.repository import Atspi, GLib  # noqa: E402


def read(item):
    if not item or not item.get_state_set().contains(Atspi.StateType.SHOWING):
        return
    if item.get_name():
        focus = " (focus)" if item.get_state_set().contains(Atspi.StateType.FOCUSED) else ""
        yield f"{item.get_role_name()}: {item.get_name()}{focus}".replace("\n", " ")
    for i in range(item.get_child_count()):
        yield from read(item.get_child_at_index(i))


def read_program(name):
    desktop = Atspi.get_desktop(0)
    # Otherwise it would say again what it knows.
    desktop.clear_cache()
    lines = []
    try:
        for application in map(desktop.get_child_at_index, range(desktop.get_child_count())):
            if application and application.get_name() == name:
                lines.extend(read(application))
    except GLib.Error:
        pass  # What has just been there is gone.
    return lines


# Menus are no windows: a reader only hears of them when somebody goes through them.
def read_menu(command):
    def on_focus(event):
        listener.deregister("object:state-changed:focused")
        menu = event.source.get_parent()
        for entry in map(menu.get_child_at_index, range(menu.get_child_count())):
            states = entry.get_state_set()
            if states.contains(Atspi.StateType.SHOWING) and entry.get_name():
                print(entry.get_name() + ("" if states.contains(Atspi.StateType.ENABLED) else " (grey)"))
        Atspi.event_quit()

    def play():
        subprocess.call(command, shell=True)
        GLib.timeout_add_seconds(5, Atspi.event_quit)

    listener = Atspi.EventListener.new(on_focus)
    listener.register("object:state-changed:focused")
    GLib.idle_add(play)
    Atspi.event_main()


Atspi.init()
if sys.argv[1] == "--menu":
    read_menu(sys.argv[2])
    sys.exit()
# A program on a busy computer answers late.
Atspi.set_timeout(20_000, 20_000)
for question in sys.stdin:
    text = question.rstrip("\n")
    latest = time.monotonic() + 60
    while True:
        lines = read_program(sys.argv[1])
        if time.monotonic() > latest or not text or any(text in line for line in lines):
            break
        time.sleep(0.05)
    print(*lines, "", sep="\n", flush=True)
