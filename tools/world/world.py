#!/usr/bin/env python3
"""Makes up the world: 51 national sides with their players, kits and grounds.

    tools/world/world.py [--seed N] --again

It wrote the tables in content/db once. They are what counts since and are edited by hand: another run throws
every such change away, which is why it wants --again.
"""
import argparse
import csv
import pathlib
import random

import kits
import squads
from squads import worth

HERE = pathlib.Path(__file__).parent
CONTENT = HERE.parent.parent / "content"

# Team numbers by pot, as the championship draws them, and the host, who is in the finals anyway.
HOST = 1354
POTS = [
    [1335, 1363, 1362, 1330, 1337, 1355, 1356, 1343, 1325, 1365, 1357, 1328, 1331, 105035, 110082, 1353, 1318, 1361,
     1366, 1352, HOST],
    [1322, 1359, 1360, 1342, 1364, 1341, 1327, 1334, 1338, 1886, 1329, 105013, 1324, 1367, 1332, 1344, 110081, 1336,
     105022, 1346],
    [1321, 1350, 1319, 1333, 1323, 1345, 105042, 1349, 100601, 1320],
]
NATIONAL_LEAGUE, HOME_LEAGUE = 78, 13
FIRST_GROUND, HOST_GROUNDS = 101, range(43, 53)
DREAM_GROUND, PRACTICE_GROUNDS = 1, (53, 54)
DREAM_TEAMS = [(400000, "BLU", "Dream Blues"), (400001, "WHI", "Dream Whites")]
# Kits of the two dream teams and of their keepers.
DREAM_KITS = [(400000, kits.HOME, "royal gold royal royal"), (400001, kits.HOME, "white gold white white"),
              (5011, kits.KEEPER, "lime black black lime"), (5004, kits.KEEPER, "black lime black black")]
DREAM_POOLS = {0: [0], 3: [2, 3], 7: [7, 8], 5: [4, 5, 6], 19: [19], 15: [15], 17: [16, 17, 18], 30: [29, 30, 31]}
# Sun, cloud, night, evening, rain by day and rain by night, each with what it adds to the number of a ground's model.
CONDITIONS = {0: 0, 1: 50, 2: 100, 3: 150, 4: 50, 6: 100}


# How players call and what fans sing: nine groups of languages, by a side's main people.
LANGUAGE_GROUPS = [
    "english irish scottish welsh american jamaican maori indian kenyan nigerian ghanaian maltese",
    "latin riverplate spanish basque brazilian portuguese",
    "french senegalese cameroonian",
    "german austrian swiss dutch flemish",
    "italian greek romanian",
    "danish swedish norwegian icelandic finnish estonian",
    "croatian serbian polish ukrainian czech hungarian",
    "arabic egyptian turkish",
    "japanese korean",
]


def language_group(people):
    return next(number for number, peoples in enumerate(LANGUAGE_GROUPS) if people in peoples.split())


def read_nations():
    nations = []
    pot = -1
    for line in (HERE / "nations.txt").read_text(encoding="utf-8").splitlines():
        if line.startswith("pot"):
            pot += 1
        elif line and not line.startswith("#"):
            cells = [cell.strip() for cell in line.split("|")]
            name, short, name15, peoples, formation, home, away, city, ground, seats, built, rivals = cells
            shares = []
            for word in peoples.split():
                shares += shares[-1:] * (int(word) - 1) if word.isdigit() else [word]
            nations.append({
                "pot": pot, "rank": len(nations) + 1, "name": name, "short": short, "name15": name15,
                "peoples": shares, "formation": formation, "home": home.split(), "away": away.split(), "city": city,
                "ground": ground, "seats": int(seats), "built": int(built), "rivals": rivals.split()})
    return nations


def level_of(rank):
    """What the average man of the first eleven is worth."""
    return 85.5 - 23 * ((rank - 1) / 50) ** 0.85


def to_ten(value):
    return max(0, min(10, round((value - 57) / 3)))


def give_numbers(dice, squad):
    """The eleven like the numbers that go with their places, but the best choose first and not all care."""
    wishes = {"keeper": [1, 12, 23], "centre back": [4, 5, 6], "anchor": [6, 8, 4],
              "centre": [8, 6, 10], "wide": [10], "playmaker": [10, 8], "striker": [9, 10, 11]}
    sides = {2: [2], 3: [2], 7: [3], 8: [3], 15: [7], 19: [11]}
    free = list(range(2, len(squad) + 1))
    free.remove(12)
    keepers = [1, 12, 22]
    free.remove(keepers[2])

    def turn(entry):
        """The 22 of the match come first, so that they have the numbers up to 22."""
        return (entry[0] in squads.RESERVE, entry[0] >= 32, -worth(entry[1]) + dice.gauss(0, 3))
    for place, player in sorted(squad, key=turn):
        role = squads.role_of(player["preferredposition1"])
        if role == "keeper":
            number = keepers.pop(0)
        else:
            liked = [n for n in sides.get(player["preferredposition1"]) or wishes[role] if n in free]
            high = [n for n in free if n > 11]
            high = [n for n in high if n <= 22] or high
            number = liked[0] if liked and dice.random() < 0.92 else dice.choice(high or free)
            free.remove(number)
        player["number"] = number


def name_stars(dice, squad, rank):
    """The best one to four of a side. A few men of the strongest sides are the best in the world at one thing."""
    best = sorted((player for place, player in squad if place < 32), key=worth, reverse=True)
    star = best[0] if best[0]["preferredposition1"] else best[1]
    if rank <= 12:
        masters = {"keeper": "pace", "centre back": "heading", "full back": "tackling", "anchor": "tackling",
                   "centre": "passing", "playmaker": "passing", "wide": "pace", "striker": "shotpower"}
        star[masters[squads.role_of(star["preferredposition1"])]] = 100
    for player in best[:4 if rank <= 8 else 3 if rank <= 21 else 2 if rank <= 41 else 1]:
        player["starplayer"] = 1
        kinds = {"pace": 1, "shotpower": 2, "passing": 3, "tackling": 4}
        kind = max(kinds, key=lambda field: player[field])
        keeper = player["preferredposition1"] == 0
        player["starattribute"] = 0 if keeper else kinds[kind]


def choose_takers(squad):
    eleven = [player for place, player in squad if 0 < place < 32]
    captain = max((player for place, player in squad if place < 32),
                  key=lambda p: p["awareness"] + 12 * p["leadership"] + 0.5 * worth(p))
    captain["leadership"] = 1

    def best(of, key):
        return max(of, key=key)["playerid"]
    crossers = [p for p in eleven if squads.role_of(p["preferredposition1"]) not in ("striker", "centre back")]
    return {
        "captain": captain["playerid"],
        # A left foot turns the ball in from the right, a right foot from the left.
        "leftcornerkicktakerid": best(crossers, lambda p: p["crossing"] - 14 * p["preferredfoot"]),
        "rightcornerkicktakerid": best(crossers, lambda p: p["crossing"] + 14 * p["preferredfoot"]),
        "kicktakerid": best(eleven, lambda p: p["shotpower"] + p["longballs"] + p["passing"]),
        "penaltytakerid": best(eleven, lambda p: p["shotaccuracy"] + 0.4 * p["awareness"]),
    }


class World:
    def __init__(self, seed):
        self.dice = random.Random(seed)
        self.scout = squads.Scout(self.dice)
        self.tailor = kits.Tailor(self.dice)
        self.formations = (CONTENT / "formations" / "names.txt").read_text().splitlines()
        self.tables = {}
        self.texts = []

    def add(self, table, **row):
        self.tables.setdefault(table, []).append(row)

    def draw(self):
        nations = read_nations()
        for pot, numbers in enumerate(POTS):
            numbers = numbers[:]
            self.dice.shuffle(numbers)
            for nation in nations:
                if nation["pot"] == pot:
                    nation["id"] = numbers.pop()
        return sorted(nations, key=lambda nation: nation["id"])

    def make(self):
        nations = self.draw()
        alphabet = sorted(nation["name"] for nation in nations)
        for number, nation in enumerate(nations):
            nation["country"] = alphabet.index(nation["name"]) + 1
            nation["stadium"] = 46 if nation["id"] == HOST else FIRST_GROUND + number
            self.make_side(nation)
        self.make_grounds(nations)
        self.make_rivals(nations)
        self.make_dreams()
        for name, (number, (red, green, blue)) in self.tailor.colours.items():
            self.add("coloridtorgb", colorid=number, red=red, green=green, blue=blue)
        self.add("leagues", leagueid=HOME_LEAGUE)
        self.add("leagues", leagueid=NATIONAL_LEAGUE)
        return nations

    def make_side(self, nation):
        dice, team, rank = self.dice, nation["id"], nation["rank"]
        squad = self.scout.squad(level_of(rank), nation["formation"], nation["peoples"], dice.randint(23, 26))
        give_numbers(dice, squad)
        name_stars(dice, squad, rank)
        if "brazilian" in nation["peoples"] and len(set(nation["peoples"])) == 1:
            self.give_nicknames(squad)
        for place, player in squad:
            player["speedking"] = int(player["pace"] >= 90)
            player["crossingmaster"] = int(player["crossing"] >= 88)
            self.add("teamplayerlinks", teamid=team, playerid=player["playerid"], position=place,
                     jerseynumber=player.pop("number"))
            self.add("players", **player)
        self.add("specialteamplayers", teamid=team, **choose_takers(squad))
        self.add("leagueteamlinks", leagueid=NATIONAL_LEAGUE, teamid=team)

        def mean(low, high):
            values = [worth(player) for place, player in squad if low <= place <= high]
            return sum(values) / len(values)
        defensive = nation["formation"][-1] == "D" or nation["formation"][0] == "5"
        self.add("teams", teamid=team, formationid=self.formations.index(nation["formation"]),
                 attack=1 if defensive and rank > 25 else dice.choice([0, 2, 2]),
                 withoutball=0 if defensive else dice.choice([1, 1, 2]),
                 offsidetrap=int(not defensive and dice.random() < 0.5),
                 homestadiumid1=nation["stadium"], homestadiumid2=0, generickitid=team, wetkit=1, balltype=1,
                 adboardid=1, genericbanner=0, speechcountryid=language_group(nation["peoples"][0]),
                 attackskill=to_ten(mean(14, 31)), defendskill=to_ten(mean(0, 13)), overallskill=to_ten(mean(0, 31)),
                 rank=rank, teamprestige=max(0, 9 - (rank - 1) * 10 // 51))
        for kit in self.tailor.wardrobe(team, nation["home"], nation["away"]):
            self.add("teamkits", **kit)
        self.texts += [(team * 10 + 30000001, nation["short"]), (team * 10 + 30000002, nation["name"]),
                       (team * 10 + 30000003, nation["name15"])]

    def give_nicknames(self, squad):
        names = (HERE / "nicknames.txt").read_text(encoding="utf-8").split("\n")
        names = [name for name in names if name and not name.startswith("#")]
        self.dice.shuffle(names)
        for _, player in squad:
            if self.dice.random() < 0.8:
                player["pseudonym"] = names.pop()

    def make_grounds(self, nations):
        """The host has ten grounds of his own. All others share the buildings of three sizes."""
        rows = []
        for line in (HERE / "host.txt").read_text(encoding="utf-8").splitlines():
            if line and not line.startswith("#"):
                number, name, city, seats, built = (cell.strip() for cell in line.split("|"))
                rows.append((int(number), name, city, int(seats), int(built)))
        rows += [(n["stadium"], n["ground"], n["city"], n["seats"], n["built"]) for n in nations if n["id"] != HOST]
        for number, name, city, seats, built in sorted(rows):
            practice = number in PRACTICE_GROUNDS
            self.add("stadiums", stadiumid=number, stadiumtype=int(practice), yearbuilt=built, capacity=seats)
            if number in HOST_GROUNDS or practice:
                model = 200 + number - HOST_GROUNDS[0]
            else:
                model = 220 + (seats > 35000) + (seats > 58000)
            for condition, light in CONDITIONS.items():
                self.add("stadiumconditions", stadiumid=number, modelid=model + light, condition=condition,
                         generic=int(model >= 220), training=int(practice))
            self.texts += [(number * 10 + 20000000, name), (number * 10 + 20000001, city),
                           (number * 10 + 20000002, f"{seats:,}"), (number * 10 + 20000003, str(built))]

    def make_rivals(self, nations):
        numbers = {nation["short"]: nation["id"] for nation in nations}
        pairs = {pair for n in nations for r in n["rivals"] for pair in ((n["id"], numbers[r]), (numbers[r], n["id"]))}
        for home, away in sorted(pairs):
            self.add("teamrivalry", hometeamid=home, awayteamid=away)

    def make_dreams(self):
        """Twelve to choose from for each place: the best of the world, but no more than two of a side."""
        sides = {link["playerid"]: link["teamid"] for link in self.tables["teamplayerlinks"]}
        best = sorted(self.tables["players"], key=worth, reverse=True)
        for place, codes in DREAM_POOLS.items():
            pool = []
            for player in best:
                mates = [p for p in pool if sides[p] == sides[player["playerid"]]]
                if player["preferredposition1"] in codes and len(mates) < 2 and len(pool) < 12:
                    pool.append(player["playerid"])
                    self.add("dreamteamplayers", positionid=place, playerid=player["playerid"])
        for team, short, name in DREAM_TEAMS:
            self.texts += [(team * 10 + 30000001, short), (team * 10 + 30000002, name), (team * 10 + 30000003, name)]
        for owner, kind, cloth in DREAM_KITS:
            self.add("teamkits", **self.tailor.kit(owner, kind, cloth.split(), 3, 5))

    def make_news(self):
        """What the papers write about the players before and during the championship."""
        good, bad = [12262, 12259, 12268, 7733, 12263, 12264], [12271, 12272, 12273, 12274, 12275, 12277, 12280]
        squads_of = {}
        for link in self.tables["teamplayerlinks"]:
            if link["position"] < 33:
                squads_of.setdefault(link["teamid"], []).append(link["playerid"])
        for team, players in squads_of.items():
            players = self.dice.sample(players, 12)
            for player in players[:5]:
                self.add("morale_init_events", teamid=team, playerid=player, morale=23, stringid=12260)
            self.add("morale_init_events", teamid=team, playerid=players[5], morale=6, stringid=self.dice.choice(bad))
            self.add("morale_init_events", teamid=team, playerid=-12261, morale=-1,
                     stringid=self.dice.choice([12265, 12266, 12267]))
            for i, player in enumerate(players[6:]):
                month = 8 + 4 * i + self.dice.randint(0, 2)  # from August 2002 on
                day, nice = self.dice.randint(1, 28), self.dice.random() < 0.55
                self.add("morale_world_events", teamid=team, playerid=player,
                         morale=self.dice.randint(20, 25) if nice else self.dice.randint(4, 8),
                         stringid=self.dice.choice(good if nice else bad),
                         startday=day, startmonth=(month - 1) % 12 + 1, statrtyear=(month - 1) // 12,
                         endday=day, endmonth=(month + 1) % 12 + 1, endyear=(month + 1) // 12)

    def write(self):
        for table, rows in self.tables.items():
            folder = CONTENT / "db" / ("gui" if table == "stadiumconditions" else "main")
            folder.mkdir(parents=True, exist_ok=True)
            with open(folder / f"{table}.csv", "w", encoding="utf-8", newline="") as file:
                writer = csv.DictWriter(file, rows[0].keys(), lineterminator="\n")
                writer.writeheader()
                writer.writerows(rows)
        # The names come last in the texts.
        texts = CONTENT / "text" / "english.txt"
        mark = "// Countries and grounds"
        written = texts.read_text(encoding="utf-8").split(mark)[0]
        names = "".join(f"{number} {text}\n" for number, text in sorted(self.texts))
        texts.write_text(written + mark + "\n" + names, encoding="utf-8")


def main():
    options = argparse.ArgumentParser(description=__doc__, formatter_class=argparse.RawDescriptionHelpFormatter)
    options.add_argument("--seed", type=int, default=11)
    options.add_argument("--again", action="store_true", help="throw the edited tables away")
    chosen = options.parse_args()
    if not chosen.again:
        options.error("the tables exist and are edited by hand; --again writes them anew")
    world = World(chosen.seed)
    world.make()
    world.make_news()
    world.write()


if __name__ == "__main__":
    main()
