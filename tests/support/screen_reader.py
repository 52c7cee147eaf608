"""A screen reader: prints what it would say of a program's windows, a line for each thing that can be seen.

screen_reader.py PROGRAM
screen_reader.py --menu COMMAND   the same for the menu in which this command comes to an entry
"""
import subprocess
import sys

import gi

gi.require_version("Atspi", "2.0")
from gi.repository import Atspi, GLib  # noqa: E402


def read(item):
    if not item or not item.get_state_set().contains(Atspi.StateType.SHOWING):
        return
    if item.get_name():
        focus = " (focus)" if item.get_state_set().contains(Atspi.StateType.FOCUSED) else ""
        print(f"{item.get_role_name()}: {item.get_name()}{focus}".replace("\n", " "))
    for i in range(item.get_child_count()):
        read(item.get_child_at_index(i))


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

    listener = Atspi.EventListener.new(on_focus)
    listener.register("object:state-changed:focused")
    GLib.idle_add(lambda: subprocess.call(command, shell=True) and False)
    GLib.timeout_add_seconds(5, Atspi.event_quit)
    Atspi.event_main()


Atspi.init()
if sys.argv[1] == "--menu":
    read_menu(sys.argv[2])
    sys.exit()
desktop = Atspi.get_desktop(0)
for application in map(desktop.get_child_at_index, range(desktop.get_child_count())):
    if application and application.get_name() == sys.argv[1]:
        read(application)
