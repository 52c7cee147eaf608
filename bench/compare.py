"""Reads aims.txt for bench/run, runs what it names, and prints what comes of it.

    compare.py programs [NAME]   the programs that the rows need
    compare.py run [NAME]        runs them and prints the table
"""
import json
import os
import pathlib
import re
import shutil
import subprocess
import sys
import tempfile
import time

# The slowest takes two minutes on a computer that does nothing else.
LATEST = 10 * 60


def read_rows(wanted):
    """The rows of the table, each with the title that it stands under."""
    title = ""
    for line in pathlib.Path("bench/aims.txt").read_text().splitlines():
        if "|" not in line:
            title = line
        elif not line.startswith("#"):
            row = [part.strip() for part in line.split("|")]
            if wanted.lower() in f"{row[0]} {row[1]}".lower():
                yield title, *row


def run(program, names, folder):
    """What has come of the benchmarks with these names, and why the program has failed, if it has."""
    only = "^(" + "|".join(re.escape(name) for name in sorted(names)) + ")(/|$)"
    results, output = folder / "results", folder / "output"
    failure = None
    with open(output, "w") as file:
        try:
            code = subprocess.run([f"build/bench/{program}", f"--benchmark_filter={only}",
                                   f"--benchmark_out={results}", "--benchmark_out_format=json"],
                                  env={**os.environ, "TMPDIR": str(folder)}, stdin=subprocess.DEVNULL,
                                  stdout=file, stderr=file, timeout=LATEST).returncode
            if code != 0:
                failure = f"ended with {code}: " + " ".join(output.read_text(errors="replace").split("\n")[-4:])
        except subprocess.TimeoutExpired:
            failure = f"has not ended after {LATEST // 60} minutes"
    # A program that fails leaves its computers at work.
    for machine in folder.glob("machine-*"):
        subprocess.run(["build/tools/machine", "shut-down"], env={**os.environ, "MACHINE_DIR": str(machine)},
                       capture_output=True)
    try:
        return json.loads(results.read_text())["benchmarks"], failure
    except (OSError, ValueError):
        return [], failure or "has no results"


def remove(folder):
    # A process that ends at this moment may still write.
    for _ in range(20):
        shutil.rmtree(folder, ignore_errors=True)
        if not folder.exists():
            return
        time.sleep(0.1)


def measure(program, names):
    """All times and counters of the benchmarks with these names, and why some are missing."""
    if sys.stdout.isatty():
        print(f"  {program} ...", end="", flush=True)
    folder = pathlib.Path(tempfile.mkdtemp(prefix="bench-"))
    try:
        results, failure = run(program, names, folder)
    finally:
        remove(folder)
    if sys.stdout.isatty():
        print("\r\033[K", end="")
    figures = {}
    for result in results:
        if "error_message" in result:
            failure = result["error_message"]
            continue
        # Without how often it ran and by which clock.
        name = re.sub(r"/(iterations:\d+|repeats:\d+|real_time|manual_time|process_time)", "", result["name"])
        # The same one may come twice, to be measured in turns.
        figures.setdefault(name, result["real_time"])
        for counter, value in result.items():
            if isinstance(value, (int, float)):
                figures.setdefault(f"{name}:{counter}", value)
    return figures, failure


def judge(figure, beside, aim):
    """Whether the aim is met; None without one, or without what it is about."""
    if not aim or figure is None:
        return None
    number, _, kind = aim.partition(" ")
    if kind and beside is None:
        return None
    return figure <= {"times": lambda: float(number) * beside, "more": lambda: float(number) + beside,
                      "": lambda: float(number)}[kind]()


def say(number, unit=""):
    if number is None:
        return ""
    text = f"{number:.0f}" if abs(number) >= 100 else f"{number:.3g}"
    return f"{text} {unit}".strip()


def main():
    order, wanted = sys.argv[1], " ".join(sys.argv[2:])
    rows = list(read_rows(wanted))
    if not rows:
        sys.exit(f'No measurement has "{wanted}" in its name.')
    programs = {}
    for _, _, program, figure, _, beside, _ in rows:
        programs.setdefault(program, set()).update(name.split(":")[0] for name in (figure, beside) if name)
    if order == "programs":
        return print(*programs)

    begin = time.monotonic()
    print(f"{'':55}  {'client':>8}  {'beside':>8}  {'ratio':>5}  {'aim':>9}", flush=True)
    measured, shown, missed, failed = {}, None, 0, 0
    for title, what, program, figure, unit, beside, aim in rows:
        is_new = program not in measured
        if is_new:
            measured[program] = measure(program, programs[program])
        figures, failure = measured[program]
        if title != shown:
            print(f"\n{title}")
            shown = title
        ours, bare = figures.get(figure), figures.get(beside)
        is_met = judge(ours, bare, aim)
        missed += is_met is False
        failed += ours is None
        ratio = f"{ours / bare:.2f}" if ours is not None and bare else ""
        print(f"{what:55}  {say(ours, unit) or '-':>8}  {say(bare, unit):>8}  {ratio:>5}  {aim:>9}"
              + (" missed" if is_met is False else ""), flush=True)
        if is_new and failure:
            print(f"    {program}: {failure}", flush=True)
    print(f"\n{len(rows) - failed} of {len(rows)} measured in {time.monotonic() - begin:.0f} seconds, "
          f"{missed} above the aim.")
    return missed > 0 or failed > 0


if __name__ == "__main__":
    try:
        sys.exit(main())
    except KeyboardInterrupt:
        sys.exit(130)
