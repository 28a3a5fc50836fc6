#!/usr/bin/env python3
"""No file includes a folder above its own layer, and only platform/ sees the machine.

The layers are the table in docs/architecture.md: change it there. server/ is no layer: it includes those up to
kServerLayer, and nobody includes it. SQLite is seen by its store alone."""
import pathlib
import re
import sys

kServerLayer = 2

layers = {}
for line in pathlib.Path("docs/architecture.md").read_text().splitlines():
    row = re.match(r"\| (\d+) \| ([^|]+) \|", line)
    if row:
        for folder in re.findall(r"`([\w/]+)/`", row[2]):
            layers[folder] = int(row[1])


def folder_of(path):
    """The longest folder of the table that holds the path."""
    parts = path.split("/")[:-1]
    while parts and "/".join(parts) not in layers:
        parts.pop()
    return "/".join(parts)


layers["server"] = kServerLayer
wrong = []
files = [(file, str(file.relative_to("src"))) for file in sorted(pathlib.Path("src").rglob("*.*"))]
files += [(file, str(file)) for file in sorted(pathlib.Path("server").rglob("*.*"))]
for file, name in files:
    folder = folder_of(name)
    if not folder:
        if "/" in name:
            wrong.append(f"{file}: its folder has no layer in docs/architecture.md")
        continue
    for number, line in enumerate(file.read_text().splitlines(), 1):
        found = re.match(r'\s*#\s*include\s*([<"])([^>"]+)', line)
        if not found:
            continue
        kind, included = found.groups()
        if kind == "<":
            # Outside platform/ only the standard library, vector instructions and the sanitizers' own calls.
            if name == "server/store.cpp" and included == "sqlite3.h":
                continue
            if included.endswith(".h") and folder != "platform" and not re.search(r"mmintrin\.h|^sanitizer/", included):
                wrong.append(f"{file}:{number}: <{included}> belongs to src/platform/")
        elif folder_of(included) == "server" != folder:
            wrong.append(f"{file}:{number}: only the lobby's program includes server/")
        elif not folder_of(included):
            wrong.append(f"{file}:{number}: write \"{included}\" with its folder")
        elif layers[folder_of(included)] > layers[folder]:
            wrong.append(f"{file}:{number}: {folder}/ (layer {layers[folder]}) includes {included} "
                         f"(layer {layers[folder_of(included)]})")

print("\n".join(wrong) or f"{len(layers)} folders on {max(layers.values()) + 1} layers: nothing looks up")
sys.exit(bool(wrong))
