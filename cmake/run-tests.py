"""Finds and runs the tests for ./test, and says what one wants to know of them.

    run-tests.py find NAME         prints the programs whose tests have the name in theirs; fails when there are none
    run-tests.py run FOLDER [NAME] runs them, or all, in a build's folder
"""
import difflib
import os
import pathlib
import re
import shlex
import subprocess
import sys
import threading
import time

STRING = r'"((?:[^"\\]|\\.)*)"'
# A repeated test has no number in front.
RESULT = re.compile(r"^ *(?:\d+/(\d+))? +Test +#\d+: (.+?) \.*\s*(Passed|\*\*\*.*?) +[\d.]+ sec")
START = re.compile(r"^ +Start +\d+: ")


def all_tests():
    """Each test's name, as ctest has it: its program and its title."""
    for file in sorted(pathlib.Path("tests").rglob("*Test.cpp")):
        for case in re.finditer(rf"^TEST_CASE(?:_METHOD\(\w+,|\()((?:\s*{STRING})+)", file.read_text(), re.M):
            title = "".join(part for part in re.findall(STRING, case[1]))
            yield f"{file.stem}: " + title.encode().decode("unicode_escape").encode("latin-1", "replace").decode(
                "utf-8", "replace")


def find(wanted):
    names = list(all_tests())
    found = [name for name in names if wanted.lower() in name.lower()]
    if found:
        return found
    programs = sorted({name.split(":")[0] for name in names})
    near = difflib.get_close_matches(wanted, programs, 3, 0.4) or difflib.get_close_matches(wanted, names, 3, 0.3)
    sys.exit("\n".join([f'No test has "{wanted}" in its name.', *(f'    ./test "{name}"' for name in near)]))


class Progress:
    """One line that moves; without a terminal, a line every half minute, and fewer when it takes long."""

    def __init__(self, costs):
        self.costs = costs
        self.begin = self.told = time.monotonic()
        self.done = 0

    def tell(self, name, number, count):
        self.done += self.costs.get(name, 0)
        # By the time that each test has taken before, if that is known, and otherwise by the number of tests.
        is_known = len(self.costs) > 0.9 * count and self.done > 0
        share = min(self.done / sum(self.costs.values()), 1) if is_known else number / count
        now = time.monotonic()
        left = (now - self.begin) * (1 / share - 1)
        text = f"  Testing: {number} of {count}"
        if now - self.begin > 3:
            text += f", about {left / 60:.0f} minutes left" if left >= 90 else f", about {left // 10 * 10 + 10:.0f} seconds left"
        if sys.stdout.isatty():
            print(f"\r\033[K{text}", end="", flush=True)
        elif now - self.told >= max(30, (now - self.begin) / 4):
            self.told = now
            print(text, flush=True)

    def end(self):
        if sys.stdout.isatty():
            print("\r\033[K", end="", flush=True)


def costs_of(folder):
    """What ctest remembers: a line for each test with its name, its runs and its seconds."""
    costs = {}
    try:
        for line in (folder / "Testing/Temporary/CTestCostData.txt").read_text().splitlines():
            name, _, cost = line.rsplit(" ", 2) if line.count(" ") >= 2 else ("", "", "0")
            if name and float(cost) > 0:
                costs[name] = float(cost)
    except (OSError, ValueError):
        pass
    return costs


class Steps(threading.Thread):
    """Shows what a test that plays for minutes writes into the file that TEST_STEPS names."""

    def __init__(self, file):
        super().__init__(daemon=True)
        file.write_text("")
        os.environ["TEST_STEPS"] = str(file.resolve())
        self.steps = open(file)
        self.isOver = threading.Event()

    def run(self):
        while not self.isOver.wait(0.3):
            print(self.steps.read(), end="", flush=True)

    def end(self):
        self.isOver.set()
        self.join()
        print(self.steps.read(), end="", flush=True)


def run(folder, wanted):
    folder = pathlib.Path(folder)
    # Tests of real processes wait most of their time.
    at_once = os.cpu_count() * 5 // 4
    # Without setpriv, ctest would go on when this script is killed.
    command = ["setpriv", "--pdeathsig", "TERM", "ctest", "--test-dir", str(folder), "-j", str(at_once),
               "--output-on-failure", "--no-tests=error"]
    # In CI, other work may slow down a test of real processes. There a test fails when it fails twice.
    if os.environ.get("CI"):
        command += ["--repeat", "until-pass:2"]
    costs = costs_of(folder)
    if wanted:
        names = find(wanted)
        command += ["-R", "^(" + "|".join(re.sub(r"([][.*+?|()^$\\])", r"\\\1", name) for name in names) + r")( \(over queues\))?$"]
        costs = {name: cost for name, cost in costs.items() if name.replace(" (over queues)", "") in names}
    progress = Progress(costs)
    steps = Steps(folder / "steps") if wanted else None
    if steps:
        steps.start()

    log = folder / "test.log"
    passed, failed, current = set(), {}, None
    repeated, count = set(), 1
    with open(log, "w") as file, subprocess.Popen(command, stdout=subprocess.PIPE, stderr=subprocess.STDOUT,
                                                  text=True, errors="replace") as ctest:
        for line in ctest.stdout:
            file.write(line)
            if result := RESULT.match(line):
                count, name, outcome = int(result[1] or count), result[2], result[3]
                current = None
                if outcome == "Passed":
                    passed.add(name)
                    if failed.pop(name, None):
                        repeated.add(name)
                else:
                    current = failed.setdefault(name, [])
                    current[:] = [outcome.strip("* ") + "\n"]
                progress.tell(name, len(passed) + len(failed), count)
            elif current is not None and not START.match(line):
                if re.match(r"^\d+% tests passed", line):
                    current = None
                else:
                    current.append(line)
    progress.end()
    if steps:
        steps.end()

    for name, output in failed.items():
        print(f"\n{name}: {''.join(output).strip()}\n\n    ./test{' --sanitize' if folder.name != 'build' else ''} "
              f"{shlex.quote(name)}")
    if failed or not passed:
        if not failed:
            print(log.read_text()[-2000:])
        print(f"\nEverything that was said is in {log}.")
    for name in repeated:
        print(f"Failed at first, and passed when it was repeated: {name}")
    print(f"{len(passed)} passed, {len(failed)} failed")
    return 0 if ctest.returncode == 0 and passed and not failed else 1


if __name__ == "__main__":
    os.chdir(pathlib.Path(__file__).resolve().parent.parent)
    try:
        if sys.argv[1] == "find":
            print("\n".join(sorted({name.split(":")[0] for name in find(sys.argv[2])})))
        else:
            sys.exit(run(sys.argv[2], sys.argv[3] if len(sys.argv) > 3 else ""))
    except KeyboardInterrupt:
        sys.exit(130)
