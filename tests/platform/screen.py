#!/usr/bin/env python3
"""The picture reaches a real window on a real screen: in its place, right way up, pixel by pixel."""
import os
import struct
import subprocess
import tempfile
import time

with tempfile.TemporaryDirectory() as folder:
    environment = {name: value for name, value in os.environ.items() if name != "SDL_VIDEODRIVER"}
    reader, writer = os.pipe()
    screen = subprocess.Popen(["Xvfb", "-screen", "0", "900x700x24", "-fbdir", folder, "-displayfd", str(writer)],
                              pass_fds=[writer], stderr=subprocess.DEVNULL)
    shown = None
    try:
        environment["DISPLAY"] = ":" + os.read(reader, 16).decode().strip()
        shown = subprocess.Popen([os.environ["BIN"] + "/lab", "display", "--width", "640", "--height", "480"],
                                 env=environment)

        def pixel(x, y):
            """Of the window, which stands in the middle."""
            with open(folder + "/Xvfb_screen0", "rb") as file:
                image = file.read()
            header = struct.unpack(">25I", image[:100])
            pixels, row = header[0] + header[19] * 12, header[12]
            at = pixels + (110 + y) * row + (130 + x) * 4
            return image[at + 2], image[at + 1], image[at]

        # The corners of the panels, just inside and just outside their frames.
        expected = {(33, 39): (0x20, 0x38, 0x28), (30, 36): (0x18, 0x24, 0x30), (32, 38): (0xC0, 0xC0, 0xC0),
                    (482, 338): (0x40, 0x38, 0x18), (478, 334): (0x18, 0x24, 0x30), (0, 0): (0xC0, 0xC0, 0xC0),
                    (639, 479): (0xC0, 0xC0, 0xC0)}
        for _ in range(200):
            found = {place: pixel(*place) for place in expected}
            if found == expected:
                break
            assert shown.poll() is None, "lab display has ended"
            time.sleep(0.1)
        assert found == expected, f"\nfound    {found}\nexpected {expected}"
    finally:
        for process in (shown, screen):
            if process:
                process.terminate()
                process.wait()
