#!/usr/bin/env python3
"""No two files define a type of the same name.

Two files may each want a struct Slot. The linker takes one of them for both, without a word, and the program
breaks somewhere else. A type in an unnamed namespace is a file's own and clashes with nobody."""
import collections
import pathlib
import re
import sys

places = collections.defaultdict(list)
for top in ("src", "server", "tools", "tests", "benchmarks"):
    for file in sorted(pathlib.Path(top).rglob("*.*")):
        if file.suffix not in (".h", ".cpp"):
            continue
        scopes = []
        for number, line in enumerate(file.read_text().splitlines(), 1):
            if line.startswith("namespace") and ";" not in line and "=" not in line:
                scopes.append(line[len("namespace"):].strip(" {"))
            elif line.startswith("} // namespace"):
                scopes.pop()
            found = re.match(r"(?:struct|class|enum class) (?:\w+\(.*?\)\)? )?([\w:]+)(?![\w:<])(?!.*;)", line)
            if found and "" not in scopes:
                places["::".join(scopes + [found[1]])].append(f"{file}:{number}")

clashes = {name: where for name, where in places.items() if len(where) > 1}
for name, where in clashes.items():
    print(f"{name}: {', '.join(where)}")
if clashes:
    print("Put a type that only one file uses into an unnamed namespace.")
sys.exit(bool(clashes))
