"""A screen reader: prints what it would say of a program's windows, a line for each thing that can be seen.

screen_reader.py PROGRAM
"""
import sys

import gi

gi.require_version("Atspi", "2.0")
from gi.repository import Atspi  # noqa: E402


def read(item):
    if not item or not item.get_state_set().contains(Atspi.StateType.SHOWING):
        return
    if item.get_name():
        focus = " (focus)" if item.get_state_set().contains(Atspi.StateType.FOCUSED) else ""
        print(f"{item.get_role_name()}: {item.get_name()}{focus}".replace("\n", " "))
    for i in range(item.get_child_count()):
        read(item.get_child_at_index(i))


Atspi.init()
desktop = Atspi.get_desktop(0)
for application in map(desktop.get_child_at_index, range(desktop.get_child_count())):
    if application and application.get_name() == sys.argv[1]:
        read(application)
