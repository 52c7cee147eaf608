"""Reads aims.txt for bench/run, runs what it names, and prints what comes of it.

    compare.py programs [NAME]   the programs that the rows need
    compare.py run [NAME]        runs them and prints the table
"""
import json
import pathlib
import re
import subprocess
import sys


def read_rows(wanted):
    for line in pathlib.Path("bench/aims.txt").read_text().splitlines():
        if line and not line.startswith("#"):
            row = [part.strip() for part in line.split("|")]
            if wanted.lower() in f"{row[0]} {row[1]}".lower():
                yield row


def measure(program, names):
    """All times and counters of the benchmarks with these names."""
    only = "^(" + "|".join(re.escape(name) for name in sorted(names)) + ")(/|$)"
    if sys.stdout.isatty():
        print(f"  {program} ...", end="", flush=True)
    done = subprocess.run([f"build/bench/{program}", f"--benchmark_filter={only}", "--benchmark_format=json"],
                          capture_output=True, text=True)
    if sys.stdout.isatty():
        print("\r\033[K", end="")
    figures = {}
    try:
        results = json.loads(done.stdout)["benchmarks"]
    except (ValueError, KeyError):
        print(f"{program} has failed:", *done.stderr.splitlines()[-5:], sep="\n  ")
        return figures
    for result in results:
        # Without how often it ran and by which clock.
        name = re.sub(r"/(iterations:\d+|repeats:\d+|real_time|manual_time|process_time)", "", result["name"])
        if "error_message" in result:
            print(f"{program} {name}: {result['error_message']}")
            continue
        # The same one may come twice, to be measured in turns.
        figures.setdefault(name, result["real_time"])
        for counter, value in result.items():
            if isinstance(value, (int, float)):
                figures.setdefault(f"{name}:{counter}", value)
    return figures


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
    for _, program, figure, _, beside, _ in rows:
        programs.setdefault(program, set()).update(name.split(":")[0] for name in (figure, beside) if name)
    if order == "programs":
        return print(*programs)

    figures = {program: measure(program, names) for program, names in programs.items()}
    width = max(len(row[0]) for row in rows)
    print(f"{'':{width}}  {'client':>10}  {'beside it':>10}  {'ratio':>5}  {'aim':>9}")
    missed = 0
    for what, program, figure, unit, beside, aim in rows:
        ours, bare = figures[program].get(figure), figures[program].get(beside)
        is_met = judge(ours, bare, aim)
        missed += is_met is False
        ratio = f"{ours / bare:.2f}" if ours is not None and bare else ""
        print(f"{what:{width}}  {say(ours, unit) or 'failed':>10}  {say(bare, unit):>10}  {ratio:>5}  {aim:>9}"
              + ("  missed" if is_met is False else ""))
    return missed > 0 or any(figures[program].get(figure) is None for _, program, figure, *_ in rows)


if __name__ == "__main__":
    sys.exit(main())
