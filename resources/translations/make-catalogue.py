#!/usr/bin/env python3
"""Writes one language's texts of the windows as a source for lrelease.

make-catalogue.py texts.txt en.txt TRANSLATED.txt OUTPUT.ts
"""
import re
import sys
import xml.etree.ElementTree as xml


def read_table(path, columns):
    for line in open(path, encoding="utf-8"):
        if line.strip() and not line.startswith("#"):
            yield line.split(maxsplit=columns - 1)


def read_messages(path):
    return {int(number): text.rstrip("\n") for number, text in read_table(path, 2)}


def to_qt(text, last_value_below):
    if last_value_below:
        text = re.sub(r" (\$\{\d\})$", r"\n\1", text)
    return re.sub(r"\$\{(\d)\}", r"%\1", text)


def main(texts, english, translated, output):
    messages = read_messages(english) | read_messages(translated)
    catalogue = xml.Element("TS", version="2.1")
    contexts = {}
    for key, number, places in read_table(texts, 3):
        places = places.split()
        translation = to_qt(messages[int(number)], "below" in places)
        for name in places:
            if name == "below":
                continue
            if name not in contexts:
                contexts[name] = xml.SubElement(catalogue, "context")
                xml.SubElement(contexts[name], "name").text = name
            message = xml.SubElement(contexts[name], "message")
            xml.SubElement(message, "source").text = key
            xml.SubElement(message, "translation").text = translation
    xml.ElementTree(catalogue).write(output, encoding="utf-8", xml_declaration=True)


main(*sys.argv[1:])
