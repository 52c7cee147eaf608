"""A client of the service that tests can script. It knows the messages only by the numbers of their fields."""
import base64
import json
import os
import socket
import struct
import urllib.request

from session_messages import Fields, Number, message


def byte(value):
    return Number("B", value)


class Service:
    """The service's stand-in on this port, which has to take clients without TLS."""

    def __init__(self, port):
        self.port = port
        self.address = f"http://127.0.0.1:{port}"

    def ask(self, path, body=None):
        """The answer to a request, or the number of the refusal."""
        try:
            data = body.encode() if body is not None else None
            return urllib.request.urlopen(self.address + path, data, 60).read().decode()
        except urllib.error.HTTPError as refusal:
            return refusal.code

    def tell(self, command):
        """Gives it a command, as it can be typed."""
        return self.ask("/control/", command)

    def admit(self, pin, path="/Applet/api/Sessions/v1/InitPrivateSession"):
        body = {"PrivateCode": pin, "SessionType": "9", "SupportedFeatures": ["video", "websocketcommunication"]}
        answer = self.ask(path, json.dumps(body, separators=(",", ":")))
        return answer if isinstance(answer, int) else json.loads(answer)


class WebSocket:
    def __init__(self, service, path, fields=""):
        self._socket = socket.create_connection(("127.0.0.1", service.port), 60)
        key = base64.b64encode(os.urandom(16)).decode()
        self._socket.sendall((f"GET {path} HTTP/1.1\r\nHost: 127.0.0.1:{service.port}\r\nUpgrade: websocket\r\n"
                              f"Connection: Upgrade\r\nSec-WebSocket-Version: 13\r\nSec-WebSocket-Key: {key}\r\n{fields}\r\n"
                              ).encode())
        answer = b""
        while not answer.endswith(b"\r\n\r\n"):
            answer += self._read(1)
        assert b" 101 " in answer, answer

    def _read(self, size):
        data = b""
        while len(data) < size:
            piece = self._socket.recv(size - len(data))
            if not piece:
                raise EOFError
            data += piece
        return data

    def send_bytes(self, data):
        mask = os.urandom(4)
        size = len(data)
        length = bytes([0x80 | size]) if size < 126 else (
            b"\xfe" + struct.pack(">H", size) if size < 65536 else b"\xff" + struct.pack(">Q", size))
        masked = bytes(each ^ mask[i % 4] for i, each in enumerate(data))
        self._socket.sendall(b"\x82" + length + mask + masked)

    def receive_bytes(self):
        opcode, size = self._read(2)
        if size == 126:
            size = struct.unpack(">H", self._read(2))[0]
        elif size == 127:
            size = struct.unpack(">Q", self._read(8))[0]
        if opcode == 0x88:
            raise EOFError
        return self._read(size)

    def close(self):
        self._socket.close()


class Client(WebSocket):
    """The customer's computer in a session."""

    def __init__(self, service, session, computer="ANNAS-PC"):
        super().__init__(service, "/session")
        self.session = session
        self.send(2, {0: session, 1: "", 2: Number("i", 2), 6: computer, 7: "10.0.0.7", 8: "0a1b2c3d4e5f", 9: [],
                      11: byte(1)})

    def send(self, payload, fields):
        self.send_bytes(message({0: byte(payload), 1: fields}))

    def event(self, kind, fields):
        self.send(3, {0: self.session, 1: byte(kind), 2: fields})

    def status(self, kind, fields):
        self.send(4, {0: byte(kind), 1: fields})

    def receive(self):
        """The next message: the number of its payload, and the payload."""
        received = Fields(self.receive_bytes())
        return received.number(0, "B"), received.table(1)

    def next_event(self):
        """The next event of the session: its number, and its fields."""
        payload, event = self.receive()
        assert payload == 4, payload
        return event.number(3, "B"), event.table(4)


class Agent(WebSocket):
    """A computer that nobody sits at, with the token that it has."""

    def __init__(self, service, token, installation="first"):
        identity = {"TokenValue": token, "InstallationId": installation}
        super().__init__(service, "/", f"Authorization: {base64.b64encode(json.dumps(identity).encode()).decode()}\r\n")

    def say(self, **message):
        self.send_bytes(json.dumps(message).encode())

    def hear(self):
        """The next message, or nothing when the service has closed the link."""
        try:
            return json.loads(self.receive_bytes())
        except EOFError:
            return None
