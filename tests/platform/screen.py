#!/usr/bin/env python3
"""On a real screen: the picture reaches its window right way up, pixel by pixel, and keys lead through the game and
through a whole short match."""
import ctypes
import os
import struct
import subprocess
import tempfile
import time

WIDTH, HEIGHT = 1280, 900
PATIENCE = 60  # seconds, for a busy machine and a build with checks


class KeyEvent(ctypes.Structure):
    _fields_ = [("type", ctypes.c_int), ("serial", ctypes.c_ulong), ("sent", ctypes.c_int),
                ("display", ctypes.c_void_p), ("window", ctypes.c_ulong), ("root", ctypes.c_ulong),
                ("subwindow", ctypes.c_ulong), ("time", ctypes.c_ulong), ("place", ctypes.c_int * 4),
                ("state", ctypes.c_uint), ("code", ctypes.c_uint), ("same", ctypes.c_int),
                ("room", ctypes.c_long * 24)]


class Screen:
    def __init__(self, folder):
        self.folder = folder
        reader, writer = os.pipe()
        self.server = subprocess.Popen(["Xvfb", "-screen", "0", f"{WIDTH}x{HEIGHT}x24", "-fbdir", folder,
                                        "-displayfd", str(writer)], pass_fds=[writer], stderr=subprocess.DEVNULL)
        self.name = ":" + os.read(reader, 16).decode().strip()
        self.x = ctypes.CDLL("libX11.so.6")
        self.x.XOpenDisplay.restype = ctypes.c_void_p
        self.x.XDefaultRootWindow.restype = ctypes.c_ulong
        self.display = ctypes.c_void_p(self.x.XOpenDisplay(self.name.encode()))

    def start(self, program, *words, log=None):
        environment = {name: value for name, value in os.environ.items() if name != "SDL_VIDEODRIVER"}
        return subprocess.Popen([os.environ["BIN"] + "/" + program, *words], stdout=log, stderr=log,
                                env=environment | {"DISPLAY": self.name})

    def pixel(self, x, y):
        """Counted from the middle."""
        with open(self.folder + "/Xvfb_screen0", "rb") as file:
            image = file.read()
        header = struct.unpack(">25I", image[:100])
        at = header[0] + header[19] * 12 + (HEIGHT // 2 + y) * header[12] + (WIDTH // 2 + x) * 4
        return image[at + 2], image[at + 1], image[at]

    def press(self, code):
        """In the window under the mouse, which rests in the middle."""
        root = ctypes.c_ulong(self.x.XDefaultRootWindow(self.display))
        window, unused = ctypes.c_ulong(), ctypes.c_ulong()
        self.x.XQueryPointer(self.display, root, ctypes.byref(unused), ctypes.byref(window),
                             *[ctypes.byref(ctypes.c_ulong()) for _ in range(5)])
        for kind, mask in ((2, 1), (3, 2)):  # down, up
            event = KeyEvent(type=kind, window=window.value, root=root.value, code=code, same=1)
            self.x.XSendEvent(self.display, window, 1, ctypes.c_long(mask), ctypes.byref(event))
            self.x.XFlush(self.display)

    def expect(self, program, expected, judge=lambda colour: colour):
        end = time.monotonic() + PATIENCE
        while True:
            found = {place: judge(self.pixel(*place)) for place in expected}
            if found == expected:
                return
            assert program.poll() is None, "the program has ended"
            assert time.monotonic() < end, f"\nfound    {found}\nexpected {expected}"
            time.sleep(0.05)


def picture(screen):
    shown = screen.start("lab", "display", "--width", "640", "--height", "480")
    try:
        # The corners of the panels, just inside and just outside their frames.
        corners = {(33, 39): (0x20, 0x38, 0x28), (30, 36): (0x18, 0x24, 0x30), (32, 38): (0xC0, 0xC0, 0xC0),
                   (482, 338): (0x40, 0x38, 0x18), (478, 334): (0x18, 0x24, 0x30), (0, 0): (0xC0, 0xC0, 0xC0),
                   (639, 479): (0xC0, 0xC0, 0xC0)}
        screen.expect(shown, {(x - 320, y - 240): colour for (x, y), colour in corners.items()})
    finally:
        shown.terminate()
        shown.wait()


def large_picture(screen):
    """A picture larger than the screen gets a window that leaves room for its frame."""
    shown = screen.start("lab", "display", "--width", "1600", "--height", "1200")
    try:
        screen.expect(shown, {(0, -415): (0x18, 0x24, 0x30), (0, -440): (0, 0, 0), (-550, 0): (0x18, 0x24, 0x30),
                              (-600, 0): (0, 0, 0)})
    finally:
        shown.terminate()
        shown.wait()


ENTER, ESCAPE, UP, LEFT, DOWN, SHOOT = 36, 9, 111, 113, 116, 55  # key codes
ACCENT = (0xC8, 0xF7, 0x3C)  # the bar behind the entry that has the focus
TITLE, MENU, QUIT = {(-190, 19): ACCENT}, {(-30, -100): ACCENT}, {(-30, 104): ACCENT}


def start_game(screen, *words, log=None):
    game = screen.start("vorn", "SAVE_FOLDER=" + screen.folder, "DISPLAY/WIDTH=640", "DISPLAY/HEIGHT=360", *words,
                        log=log)
    try:
        screen.expect(game, TITLE)
        screen.press(ENTER)
        screen.expect(game, MENU)
    except AssertionError:
        game.kill()  # it would hold up whoever reads this test's output
        raise
    return game


def quit_game(screen, game):
    """From the main menu's first entry."""
    screen.press(UP)
    screen.expect(game, QUIT)
    screen.press(ENTER)
    assert game.wait(PATIENCE) == 0, "it did not end well"


def press_until(screen, game, code, place, judge):
    """For keys that may only skip a presentation or change the screen. On a busy machine the picture is late, and
    another press undoes the first one, so what is found has to last, and each wait is longer than the one before."""
    end = time.monotonic() + 3 * PATIENCE
    wait = 1
    while True:
        if judge(screen.pixel(*place)):
            time.sleep(wait)
            if judge(screen.pixel(*place)):
                return
        assert game.poll() is None and time.monotonic() < end, f"found {screen.pixel(*place)} at {place}"
        screen.press(code)
        time.sleep(wait)
        wait += 1


def start_friendly(screen, game):
    """Both sides and the match as they are offered."""
    press_until(screen, game, ENTER, (-27, -100), lambda colour: colour != ACCENT)
    # On the grass, below the hint that names the key for the kick-off.
    press_until(screen, game, ENTER, (60, 130), lambda colour: colour[1] > 1.5 * colour[2] and colour[1] > 60)


def keys(screen):
    resume, leave, no, yes = {(-27, -55): ACCENT}, {(-27, 108): ACCENT}, {(30, 34): ACCENT}, {(-60, 34): ACCENT}

    game = start_game(screen)
    try:
        start_friendly(screen, game)
        press_until(screen, game, ESCAPE, *resume, lambda colour: colour == ACCENT)  # past the walk-out
        for key, expected in ((UP, leave), (ENTER, no), (LEFT, yes), (ENTER, MENU)):
            screen.press(key)
            screen.expect(game, expected)
        quit_game(screen, game)
    finally:
        game.kill()
        game.wait()


def whole_match(screen):
    """The player shoots whenever he can, goes on at half-time and leaves the match as it ends."""
    half_time = (-27, -57)
    # Choices at full time; only a level match has more than three.
    first, second, third, fourth, fifth = ((-27, y) for y in (-37, -14, 8, 30, 53))

    def wait_for(*choices):
        end = time.monotonic() + 5 * PATIENCE
        while True:
            for choice in choices:
                if screen.pixel(*choice) == ACCENT:
                    return choice
            assert game.poll() is None and time.monotonic() < end, "the match does not go on"
            screen.press(SHOOT)  # no menu answers to it
            time.sleep(0.5)

    with open(screen.folder + "/log", "w+", encoding="utf-8") as log:
        game = start_game(screen, "HALF_SECONDS=5", log=log)
        try:
            start_friendly(screen, game)
            while wait_for(half_time, first) == half_time:
                screen.press(ENTER)
                time.sleep(2)
            # The choices take no press in their first moment.
            press_until(screen, game, UP, first, lambda colour: colour != ACCENT)
            is_level = wait_for(second, third, fourth, fifth) in (fourth, fifth)
            press_until(screen, game, UP, third if is_level else first, lambda colour: colour == ACCENT)
            screen.press(ENTER)
            screen.expect(game, MENU)
            quit_game(screen, game)
        finally:
            game.kill()
            game.wait()
        log.seek(0)
        faults = [line for line in log if "WARNING" in line or "ERROR" in line or "MEM_reportleaks" in line]
        assert not faults, "".join(faults)


with tempfile.TemporaryDirectory() as place:
    real = Screen(place)
    try:
        picture(real)
        large_picture(real)
        keys(real)
        whole_match(real)
    finally:
        real.server.terminate()
        real.server.wait()
