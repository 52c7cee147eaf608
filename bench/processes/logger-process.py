#!/usr/bin/env python3
"""What the logger process does with a burst of telemetry, and with a long time offline.

Real processes: an installed client on a machine of its own, four senders, and the stand-in for the monitoring
server, which answers after 20 ms. Run it after the build:

    bench/processes/logger-process.py [EVENTS]
"""

import json, os, re, shutil, signal, subprocess, sys, tempfile, time, urllib.request
from pathlib import Path

build = Path(__file__).resolve().parents[2] / "build"
total = int(sys.argv[1]) if len(sys.argv) > 1 else 50_000
senders = 4

work = Path(tempfile.mkdtemp(prefix="logger-process-"))
client, kept = work / "client", work / "kept"
os.environ["MACHINE_DIR"] = str(work / "machine")
kept.mkdir()
shutil.copytree(build / "bin", client, ignore=shutil.ignore_patterns("appdata"))
shutil.copy(build / "tests/TelemetrySender", client)

service = subprocess.Popen([build / "tools/service", "--port", "0", "--plain", "--end-with-input", "--keep", kept],
                           stdin=subprocess.PIPE, stdout=open(work / "service", "w"))


def wait_for(condition, limit=600):
    start = time.monotonic()
    while not condition():
        assert time.monotonic() - start < limit, "it took too long"
        time.sleep(0.02)
    return time.monotonic() - start


def tell(command):
    service.stdin.write((command + "\n").encode())
    service.stdin.flush()


def port():
    return re.search(r"127\.0\.0\.1:(\d+)", (work / "service").read_text())


def arrived():
    return (kept / "events").read_bytes().count(b"\n") if (kept / "events").exists() else 0


def memory(process):
    status = Path(f"/proc/{process.pid}/status").read_text()
    return int(re.search(r"VmHWM:\s+(\d+)", status)[1]) // 1024


def burst(first):
    """The longest time that one event has taken of a sender's thread, in microseconds."""
    running = [subprocess.Popen([client / "TelemetrySender", f"Sender{i}", str(first), str(total // senders)],
                                stdout=subprocess.PIPE) for i in range(senders)]
    return max(int(process.communicate()[0]) for process in running)


def start_logger():
    logger = subprocess.Popen([client / "VeyradeskLoggerProcess.exe", "-SessionType", "Attended"], cwd=client)
    wait_for(lambda: (work / "machine/pipes/Veyradesk_client").exists())
    return logger


try:
    wait_for(port)
    settings = json.loads((build.parent / "deployment/local.json").read_text())
    (client / "params.json").write_text(json.dumps({
        "MonitoringUrl": f"http://127.0.0.1:{port()[1]}", "MonitoringApiKey": settings["monitoringApiKey"]["value"]}))
    logger = start_logger()
    idle = memory(logger)

    tell("late 20")
    start = time.monotonic()
    longest = burst(0)
    reported = time.monotonic() - start
    wait_for(lambda: arrived() >= total // senders * senders)
    print(f"{total} events: reported in {reported:.1f} s, delivered in {time.monotonic() - start:.1f} s")
    numbers = {}
    for line in open(kept / "events"):
        event = json.loads(line)
        numbers.setdefault(event["app"], []).append(event["number"])
    assert all(n == list(range(total // senders)) for n in numbers.values()), "lost, repeated or out of order"
    print(f"each arrived once and in order; one took at most {longest} us of a sender's thread")
    print(f"memory of the logger process: {idle} MB at rest, at most {memory(logger)} MB in the burst")
    logger.send_signal(signal.SIGTERM)
    logger.wait()

    tell("refuse")
    logger = start_logger()
    for round in range(1, 6):
        burst(round * total)
        print(f"offline, after {round * total} events: at most {memory(logger)} MB")
    logger.send_signal(signal.SIGTERM)
    print(f"ended with {logger.wait()}")
finally:
    for process in (service, logger):
        process.kill()
    shutil.rmtree(work)
