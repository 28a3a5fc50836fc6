"""Colours and kits. A kit is dark or light, and any dark shirt can be told from any light one."""
import pathlib

HERE = pathlib.Path(__file__).parent
HOME, AWAY, KEEPER = 0, 1, 2
DARKEST_LIGHT, LIGHTEST_DARK = 62, 46  # lightness of a shirt, 0 to 100
WIDE_FONTS = 2, 6, 8, 10  # of content/people/kits.txt
KEEPER_SHIRTS = "lime violet rose pink teal lilac".split()  # no outfield player wears them


def read_colours():
    """The colours by name: id and red, green, blue."""
    colours = {}
    for line in (HERE / "colours.txt").read_text(encoding="utf-8").splitlines():
        if line and not line.startswith("#"):
            number, red, green, blue, name = line.split()
            colours[name] = int(number), (int(red), int(green), int(blue))
    return colours


def lab(rgb):
    """Lightness and the two colour axes, in which equal steps look equally far."""
    r, g, b = ((c / 12.92 if c <= 0.04045 else ((c + 0.055) / 1.055) ** 2.4) for c in (v / 255 for v in rgb))
    x = (0.4124 * r + 0.3576 * g + 0.1805 * b) / 0.9505
    y = 0.2126 * r + 0.7152 * g + 0.0722 * b
    z = (0.0193 * r + 0.1192 * g + 0.9505 * b) / 1.089
    x, y, z = (v ** (1 / 3) if v > 0.008856 else 7.787 * v + 16 / 116 for v in (x, y, z))
    return 116 * y - 16, 500 * (x - y), 200 * (y - z)


def apart(one, other):
    return sum((a - b) ** 2 for a, b in zip(lab(one), lab(other))) ** 0.5


def is_dark(rgb):
    lightness = lab(rgb)[0]
    if LIGHTEST_DARK < lightness < DARKEST_LIGHT:
        raise ValueError(f"{rgb} is neither dark nor light ({lightness:.0f})")
    return lightness <= LIGHTEST_DARK


class Tailor:
    def __init__(self, random):
        self.random = random
        self.colours = read_colours()

    def kit(self, owner, kind, cloth, collar, font):
        shirt, trim, shorts, socks = cloth

        def contrast(name, ground):
            return abs(lab(self.colours[name][1])[0] - lab(self.colours[ground][1])[0])

        def number_on(ground):
            # Seen from the last row: what differs in colour alone runs together.
            return trim if contrast(trim, ground) > 38 else max("white", "black", key=lambda n: contrast(n, ground))

        number, short_number = number_on(shirt), number_on(shorts)
        ids = {name: self.colours[name][0] for name in (shirt, trim, shorts, socks, number, short_number)}
        return {
            "teamid": owner, "kittype": kind, "wetkit": 1,
            "jerseycolor1": ids[shirt], "jerseycolor2": ids[trim], "jerseycolor3": ids[shorts],
            "numbercolor": ids[number], "namecolor": ids[number],
            "shortcolor1": ids[shorts], "shortcolor2": ids[trim], "shortcolor3": ids[shirt],
            "shortnumbercolor": ids[short_number], "sockcolor1": ids[socks], "sockcolor2": ids[trim],
            "shortnumberfontsize": 20 if font in WIDE_FONTS else 24,
            "jerseyfontsize": 72, "jerseydoubledigitfontsize": 64,
            "numberplacementback": 1, "numberplacementfront": 1, "nameplacement": 1, "shortnumberplacement": 1,
            "collargeometry": collar, "kitfont": font, "darkkit": int(is_dark(self.colours[shirt][1])),
            "shortnumberx": 0, "shortnumbery": 0,
        }

    def keeper_cloth(self, worn, favourites=KEEPER_SHIRTS):
        """A shirt that nobody of his own side wears, nor most opponents."""
        def nearest(name):
            return min(apart(self.colours[name][1], self.colours[other][1]) for other in worn)
        good = [name for name in favourites if nearest(name) > 40]
        shirt = self.random.choice(good)
        dark = is_dark(self.colours[shirt][1])
        return shirt, "white" if dark else "black", shirt if self.random.random() < 0.6 else "black", shirt

    def wardrobe(self, team, home, away):
        collar, font = self.random.randint(1, 5), self.random.randint(1, 10)
        keeper = self.keeper_cloth([home[0], away[0]])
        kits = [self.kit(team, HOME, home, collar, font), self.kit(team, AWAY, away, collar, font),
                self.kit(team, KEEPER, keeper, self.random.randint(1, 5), font)]
        if kits[0]["darkkit"] == kits[1]["darkkit"]:
            raise ValueError(f"{team}: home and away are both {'dark' if kits[0]['darkkit'] else 'light'}")
        return kits
