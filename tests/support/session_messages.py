"""Writes and reads the messages of sessions by the numbers of their fields, as the protocol's description has them and
without the schema that the client and the service are built from."""
import struct

import flatbuffers
from flatbuffers.table import Table


class Number:
    """A number of a certain width: Number("h", 3) has 16 bits."""

    def __init__(self, kind, value):
        self.kind, self.value = kind, value


def message(fields):
    """Writes {0: Number("B", 3), 1: {...}}: texts, numbers, tables, and lists of tables by their fields' numbers."""
    builder = flatbuffers.Builder()
    builder.Finish(_write(builder, fields))
    return bytes(builder.Output())


def _write(builder, value):
    if isinstance(value, str):
        return builder.CreateString(value)
    if isinstance(value, list):
        items = [_write(builder, item) for item in value]
        builder.StartVector(4, len(items), 4)
        for item in reversed(items):
            builder.PrependUOffsetTRelative(item)
        return builder.EndVector()
    parts = {number: field if isinstance(field, Number) else _write(builder, field) for number, field in value.items()}
    builder.StartObject(max(parts, default=-1) + 1)
    for number, part in parts.items():
        if isinstance(part, Number):
            size = struct.calcsize(part.kind)
            builder.Prep(size, 0)
            builder.head -= size
            struct.pack_into("<" + part.kind, builder.Bytes, builder.head, part.value)
            builder.Slot(number)
        else:
            builder.PrependUOffsetTRelativeSlot(number, part, 0)
    return builder.EndObject()


class Fields:
    """A table that was received."""

    def __init__(self, data, position=None):
        start = struct.unpack_from("<I", data)[0] if position is None else position
        self._table = Table(data, start)

    def _position(self, number):
        offset = self._table.Offset(4 + 2 * number)
        return offset and self._table.Pos + offset

    def number(self, number, kind, default=0):
        at = self._position(number)
        return struct.unpack_from("<" + kind, self._table.Bytes, at)[0] if at else default

    def text(self, number):
        at = self._position(number)
        return self._table.String(at).decode() if at else None

    def table(self, number):
        at = self._position(number)
        return Fields(self._table.Bytes, self._table.Indirect(at)) if at else None

    def tables(self, number):
        offset = self._table.Offset(4 + 2 * number)
        if not offset:
            return None
        start = self._table.Vector(offset)
        return [Fields(self._table.Bytes, self._table.Indirect(start + 4 * i))
                for i in range(self._table.VectorLen(offset))]
