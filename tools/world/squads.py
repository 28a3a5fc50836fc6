"""Players and squads: who plays where, how well, what he looks like and what he is called."""
import datetime
import itertools
import pathlib
import re
import unicodedata

HERE = pathlib.Path(__file__).parent

# Where the eleven of a formation stand. Code 0 is the keeper; the others go from the right to the left and from
# the back to the front.
FORMATIONS = {
    "4_4_2N": [0, 3, 4, 6, 7, 15, 16, 18, 19, 29, 31],
    "4_4_2D": [0, 3, 4, 6, 7, 15, 10, 12, 19, 29, 31],
    "4_4_2A": [0, 3, 4, 6, 7, 15, 11, 23, 19, 29, 31],
    "4_4_1_1D": [0, 3, 4, 6, 7, 15, 10, 18, 19, 27, 30],
    "5_4_1N": [0, 2, 4, 5, 6, 8, 15, 16, 18, 19, 30],
}
BENCH, FOURTH, LAST, RESERVE = 32, 36, 37, (33, 34, 35)
# Bench place and what the man on it plays; several codes are several choices.
SUBSTITUTES = [
    (BENCH, [0]), (BENCH, [4, 5, 6]), (BENCH, [3, 7]), (BENCH, [16, 17, 18, 11]), (BENCH, [29, 30, 31]),
    (FOURTH, [15, 19]), (FOURTH, [27, 30]),
    (LAST, [0]), (LAST, [4, 5, 6]), (LAST, [10, 11, 16, 17]), (LAST, [23, 19, 15]),
]
MORE = [[4, 5], [7, 3], [17, 12], [29, 31], [15, 21], [19, 25]]

ROLES = [(0, 0, "keeper"), (1, 1, "centre back"), (2, 3, "full back"), (4, 6, "centre back"), (7, 8, "full back"),
         (9, 13, "anchor"), (14, 15, "wide"), (16, 18, "centre"), (19, 20, "wide"), (21, 28, "playmaker"),
         (29, 31, "striker")]
LEFT = {6: 0.35, 7: 0.9, 8: 0.9, 12: 0.3, 13: 0.5, 18: 0.35, 19: 0.7, 20: 0.8, 24: 0.4, 25: 0.7, 31: 0.35}
ALSO = {  # what else a man of this code can play
    0: [], 2: [3, 15], 3: [2, 4, 15], 4: [5, 3, 6], 5: [4, 6, 11], 6: [5, 7, 4], 7: [8, 6, 19], 8: [7, 19],
    10: [16, 11, 4], 11: [17, 5, 10], 12: [18, 11, 6], 15: [21, 3, 14], 16: [10, 17, 15], 17: [11, 23, 16],
    18: [12, 17, 19], 19: [25, 7, 20], 21: [15, 26], 23: [17, 27, 16], 25: [19, 28], 27: [23, 30, 29],
    29: [30, 27, 26], 30: [29, 31, 27], 31: [30, 28, 27],
}

# Better or worse than the player's rating, by role.
FIELDS = ("ballcontrol dribbling heading longballs marking passing shotaccuracy shotpower tackling "
          "aggression awareness pace stamina strength throwing balance acceleration crossing jumping").split()
SKILLS = {
    "keeper": [-38, -48, -46, -4, -46, -22, -58, -14, -48, -12, 2, -18, -8, 0, 2, -10, -16, -52, 2],
    "centre back": [-10, -26, 5, -8, 3, -8, -30, -8, 3, 4, 1, -8, -2, 7, -8, -4, -12, -26, 7],
    "full back": [-3, -8, -6, -4, 1, -2, -20, -8, 2, 2, 0, 4, 5, -2, 4, 2, 4, 1, 0],
    "anchor": [-2, -10, -2, 1, 0, 2, -14, -2, 5, 6, 3, -4, 6, 4, -4, 2, -4, -10, 0],
    "centre": [3, 0, -6, 4, -8, 4, -6, 2, -4, 0, 4, -2, 5, -2, -4, 2, -2, -2, -6],
    "wide": [4, 8, -12, 2, -18, 2, -4, 0, -10, -4, 0, 7, 3, -8, 2, 6, 8, 7, -8],
    "playmaker": [5, 7, -14, 3, -28, 5, 1, 1, -24, -8, 5, 1, -4, -10, -8, 5, 3, 2, -10],
    "striker": [-2, 0, 2, -14, -36, -10, 3, 3, -34, 0, 1, 3, -4, 3, -12, 2, 4, -14, 4],
}
HANDS = ["handling", "reflexes", "rushing", "punching"]
BODY = {"keeper": 189, "centre back": 186, "full back": 178, "anchor": 182, "centre": 180, "wide": 176,
        "playmaker": 177, "striker": 182}
SHORTEST = {"keeper": 184, "centre back": 178}
# Rating = sum of shares, in percent.
SHARES = {
    "keeper": {"reflexes": 40, "handling": 40, "rushing": 20},
    "centre back": {"tackling": 30, "passing": 10, "marking": 30, "heading": 20, "ballcontrol": 10},
    "full back": {"tackling": 30, "passing": 10, "marking": 30, "heading": 20, "ballcontrol": 10},
    "anchor": {"longballs": 10, "heading": 10, "dribbling": 10, "tackling": 20, "ballcontrol": 20, "passing": 30},
    "playmaker": {"shotaccuracy": 10, "longballs": 10, "heading": 10, "dribbling": 20, "ballcontrol": 20,
                  "passing": 30},
    "striker": {"shotpower": 30, "shotaccuracy": 30, "dribbling": 10, "ballcontrol": 10, "heading": 20},
}
SHARES["centre"] = SHARES["wide"] = SHARES["anchor"]

# Faces 1 to 25 by kind of face, and what hair goes with them: 1 cropped, 2 short, 3 parted, 4 curly, 5 long,
# 6 tied back, 7 spiked, 8 shaved, 9 receding, 10 braids.
FACES = [range(1, 9), range(9, 13), range(13, 17), range(17, 21), range(21, 26)]
HAIR = [[14, 34, 20, 6, 6, 2, 10, 5, 3, 0], [14, 32, 18, 10, 10, 5, 6, 4, 1, 0], [8, 40, 22, 2, 10, 2, 14, 2, 0, 0],
        [28, 34, 10, 14, 3, 1, 4, 6, 0, 0], [44, 10, 0, 10, 0, 1, 0, 24, 0, 11]]
BEARD = [[70, 16, 2, 7, 5], [52, 28, 2, 10, 8], [88, 7, 1, 4, 0], [56, 20, 8, 10, 6], [60, 14, 4, 16, 6]]

TODAY = datetime.date(2004, 4, 15)
DAY_ONE = datetime.date(1900, 1, 1)


def class_of(code):
    return next(entry for entry in ROLES if entry[0] <= code <= entry[1])


def role_of(code):
    return class_of(code)[2]


def worth(player):
    shares = SHARES[role_of(player["preferredposition1"])]
    return sum(player[field] * share for field, share in shares.items()) / 100


def read_peoples():
    peoples = {}
    for line in (HERE / "names.txt").read_text(encoding="utf-8").splitlines():
        if not line or line.startswith("#"):
            continue
        name, looks, given, family, joined = (cell.strip() for cell in (line + " |" * 4).split("|")[:5])
        faces, hair, taller = looks.split("/")
        families = [word.replace("_", " ") for word in family.split()]
        if joined:
            starts, ends = (part.split() for part in joined.split("/"))
            families += [start + end for start in starts for end in ends
                         if not end.startswith(start.lower()) and start[-1].lower() != end[0]]
        peoples[name] = {
            "faces": [int(n) for n in faces.split()], "hair": [int(n) for n in hair.split()],
            "taller": int(taller), "given": [word.replace("_", " ") for word in given.split()], "family": families}
    return peoples


def sound(name, letters):
    """The name's first letters, by which people tell players of one side apart."""
    plain = "".join(c for c in unicodedata.normalize("NFD", name.lower()) if not unicodedata.combining(c))
    particles = r"^(el[ -]|ait |van (der |den )?|de |ten |te |della |o'|mac|mc)"
    return re.sub(particles, "", plain).replace(" ", "")[:letters]


def bell(random, middle, width, low, high):
    return max(low, min(high, round(random.gauss(middle, width))))


class Scout:
    """Finds players. No two have the same name."""

    def __init__(self, random):
        self.random = random
        self.peoples = read_peoples()
        self.known = set()
        self.next_id = 20001

    def pick(self, weights):
        return self.random.choices(range(len(weights)), weights)[0]

    def name(self, people, taken):
        """A name of which nobody of the side has either part; if possible the family names begin differently."""
        material = self.peoples[people]
        for attempt in itertools.count():
            first, last = self.random.choice(material["given"]), self.random.choice(material["family"])
            letters = 3 if attempt < 300 else 4
            crowded = attempt < 600 and any(first == other or sound(last, letters) == sound(name, letters)
                                            for other, name in taken)
            if (first, last) not in self.known and not crowded:
                self.known.add((first, last))
                taken.append((first, last))
                return first, last

    def skills(self, role, rating, age):
        random = self.random
        skills = {field: rating + shift + random.gauss(0, 3.6) for field, shift in zip(FIELDS, SKILLS[role])}
        for field in ("pace", "acceleration", "stamina"):
            skills[field] -= max(0, age - 29) * 1.6
        skills["awareness"] += (age - 26) * 0.9
        for field in HANDS:
            skills[field] = rating + random.gauss(0, 4) if role == "keeper" else random.uniform(6, 24)
        shares = SHARES[role]
        for _ in range(8):  # until the rating is met; a skill may have reached its end
            miss = rating - sum(skills[field] * share / 100 for field, share in shares.items())
            for field in shares:
                skills[field] = max(3, min(99, skills[field] + miss))
        return {field: round(max(3, min(99, value))) for field, value in skills.items()}

    def player(self, people, code, rating, age, taken):
        random, material, role = self.random, self.peoples[people], role_of(code)
        first, last = self.name(people, taken)
        height = bell(random, BODY[role] + material["taller"], 4.4, SHORTEST.get(role, 164), 201)
        weight = round((22.6 + random.gauss(0, 0.7) + (0.7 if role in ("centre back", "striker", "keeper") else 0)
                        + max(0, age - 28) * 0.08) * (height / 100) ** 2)
        kind = self.pick(material["faces"])
        hair = self.pick(HAIR[kind]) + 1
        if age > 31 and hair in (3, 5, 7) and kind < 2 and random.random() < 0.4:
            hair = 9
        colour = self.pick(material["hair"]) + 1 if kind < 2 else 1 + (random.random() < 0.08)
        if kind == 2:
            colour = self.pick(material["hair"]) + 1
        elif kind == 1:
            colour = min(colour, 3)
        others = ALSO[code][:]
        random.shuffle(others)
        also = [code if random.random() < 0.35 else other for other in (others + [code, code])[:2]]
        birthday = TODAY - datetime.timedelta(days=round(age * 365.25) + random.randint(3, 360))
        player = {
            "playerid": self.next_id, "firstname": first, "surname": last, "pseudonym": "",
            "shortname": f"{last} {first}" if people == "korean" else "",
            "birthdate": (birthday - DAY_ONE).days, "preferredfoot": int(random.random() < LEFT.get(code, 0.1)),
            "preferredposition1": code, "preferredposition2": also[0], "preferredposition3": also[1],
            "height": height, "weight": weight, "specificfaceid": 0, "facetypeid": random.choice(FACES[kind]),
            "hairtypeid": hair, "haircolorid": colour, "facialhairstyleid": self.pick(BEARD[kind]) + 1,
            "legtypeid": random.choice([1, 2, 2, 3, 4, 5, 5, 5, 6]),
            "shoecolor": random.choice([1, 1, 1, 1, 2, 2, 3, 4, 5]),
            "staticjersey": 1, "starplayer": 0, "starattribute": 0,
            **self.ornaments(role, hair), **self.skills(role, rating, age), **self.traits(role, rating, age),
        }
        self.next_id += 1
        return player

    def ornaments(self, role, hair):
        """What he wears beside the kit: 1 headband, 7 and 8 wrist tape, 9 and 10 finger tape, …"""
        random, worn = self.random, []
        if hair in (5, 6, 10) and random.random() < 0.45:
            worn.append(1)
        if random.random() < 0.16:
            worn.append(random.choice([7, 8]))
        if random.random() < (0.4 if role == "keeper" else 0.06):
            worn += random.choice([[9], [10], [9, 10]])
        if random.random() < 0.08:
            worn.append(random.choice([2, 11, 13, 14]))
        if random.random() < 0.1:
            worn.append(4)
        worn = (worn + [0] * 5)[:5]
        return {"accessorycolor1": random.choice([1, 1, 2, 3]),
                **{f"accessoryid{i + 1}": w for i, w in enumerate(worn)}}

    def traits(self, role, rating, age):
        def has(chance):
            return int(self.random.random() < chance)
        return {
            "leadership": has(0.04 + max(0, age - 26) * 0.04),
            "clinicalfinisher": has(0.4 if role == "striker" and rating > 72 else 0.02),
            "speedking": 0, "reckless": has(0.12 if role in ("anchor", "centre back") else 0.05),
            "ballwinner": has(0.5 if role == "anchor" else 0.06), "workrate": has(0.18), "diver": has(0.05),
            "injuryprone": has(0.06), "greed": has(0.15 if role in ("striker", "playmaker") else 0.03),
            "crossingmaster": 0,
        }

    def squad(self, level, formation, shares, size):
        """Players with their places: eleven on the codes of the formation, eleven on the bench, the rest behind."""
        random, taken, squad = self.random, [], []
        peoples = [shares[i % len(shares)] for i in range(size)]
        random.shuffle(peoples)
        places = [(code, code, 0) for code in FORMATIONS[formation]]
        places += [(place, random.choice(codes), 2 if place == BENCH else 5) for place, codes in SUBSTITUTES]
        more = random.sample(MORE, size - len(places))
        places += [(random.choice(RESERVE), random.choice(codes), 8) for codes in more]
        for (place, code, behind), people in zip(places, peoples):
            age = bell(random, 28.5 if code == 0 else 26.4, 3.8, 18, 38 if code == 0 else 36)
            # Young and old players are a little below their best.
            rating = level - behind + random.gauss(0, 3.2) - (2 if age < 21 or age > 33 else 0)
            squad.append([place, self.player(people, code, round(max(38, min(94, rating))), age, taken)])
        self.put_best_first(squad)
        return squad

    def put_best_first(self, squad):
        """Nobody sits on the bench who is clearly better than the man on his place."""
        for starter in squad[:11]:
            place = starter[0]
            rivals = [other for other in squad[11:] if class_of(other[1]["preferredposition1"]) == class_of(place)]
            best = max(rivals, key=lambda entry: worth(entry[1]), default=starter)
            if worth(best[1]) > worth(starter[1]) + (0 if place == 0 else 2):
                starter[1], best[1] = best[1], starter[1]
                starter[1]["preferredposition1"] = place
