"""Draws the places: battlefields, the world map, banners and the backgrounds of pages."""

import math
import random

import figures
import pets_common
import pets_epic
import pets_legendary
import pets_rare
import pets_uncommon
from draw import Pen, corners, dark, flat, light, num, point, save
from icons import Icon, chest, coin, emblem, shield, sword

WHITE = flat("#ffffff")


class Scene(Pen):
    """A landscape without outlines. It is paler in the distance, and has little detail where
    creatures stand."""

    def __init__(self, width, height, seed=1, ink="#231540"):
        super().__init__(ink, 0)
        self.width, self.height = width, height
        self.dice = random.Random(seed)

    def write(self, path, width=None, height=None, view=None, wrap="%s"):
        self.elements = [wrap % "".join(self.elements)]
        save(
            "images/%s.svg" % path,
            self.picture(
                width or self.width,
                height or self.height,
                view or "0 0 %d %d" % (self.width, self.height),
            ),
        )

    def sky(self, *colors, to=None):
        self.rect(0, 0, self.width, to or self.height, self.gradient(*colors))

    def ridge(self, y, wave, fill, step=90, sharp=False, to=None):
        """Draws hills or crags over the whole width."""
        points, x = [], -step
        while x <= self.width + step:
            points.append(point(x, y + self.dice.uniform(-wave, wave)) + ("!" if sharp else ""))
            x += step * self.dice.uniform(0.7, 1.3)
        bottom = to or self.height
        self.shape(" ".join(points) + " %s! %s!" % (point(x, bottom), point(-step, bottom)), fill)

    def cloud(self, x, y, size, fill=flat("#ffffff"), alpha=0.85):
        self.shape(
            "-100,14 -96,-8 -62,-14 -54,-40 -14,-46 8,-62 44,-50 58,-24 92,-18 102,6 84,20 0,22",
            fill,
            at=(x, y),
            size=size / 100,
            alpha=alpha,
        )

    def tree(self, x, y, high, color, bark="#6b4a3a"):
        s = high / 100
        self.shape("-7,0! -5,-40 -16,-58! 0,-50 14,-62! 6,-40 9,0!", flat(bark), at=(x, y), size=s)
        for dx, dy, r, tone in (
            (-20, -62, 22, dark(color, 0.14)),
            (20, -60, 22, dark(color, 0.2)),
            (0, -78, 27, color),
        ):
            self.oval(x + dx * s, y + dy * s, r * s, r * s * 0.9, tone)

    def pine(self, x, y, high, color):
        s = high / 100
        self.shape("-5,0! -5,-20! 5,-20! 5,0!", flat("#5a4036"), at=(x, y), size=s)
        for i, (w, top) in enumerate(((32, -52), (26, -74), (18, -98))):
            self.shape(
                "-%d,%d! 0,%d! %d,%d! 0,%d" % (w, top + 40, top, w, top + 40, top + 46),
                flat(dark(color, 0.16 - 0.08 * i)),
                at=(x, y),
                size=s,
            )

    def palm(self, x, y, high, lean=16):
        s = high / 100
        self.shape(
            "-6,0! 0,-40 %d,-84! %d,-84! 8,-40 8,0!" % (lean - 4, lean + 4),
            flat("#9a6b46"),
            at=(x, y),
            size=s,
        )
        for i, turn in enumerate((-128, 124, -100, 96, -68, 62, -32, 26)):
            bend = 1 if turn > 0 else -1
            self.shape(
                "0,6! 14,-18 12,-44 -4,-62! 2,-40 0,-18",
                flat(("#3f9a62", "#58bc72")[i // 2 % 2]),
                at=(x + lean * s, y - 84 * s),
                size=s,
                turn=turn,
                stretch=bend,
            )
        for dx in (-5, 5):
            self.circle(x + (lean + dx) * s, y - 80 * s, 5 * s, "#8a5a3a")

    def tuft(self, x, y, size, color):
        for turn in (-26, 0, 24):
            self.shape(
                "-4,0! -2,-16 2,-30! 5,-14 4,0!", flat(color), at=(x, y), size=size / 30, turn=turn
            )

    def isle(self, x, y, wide, top, rock="#8a7088", tall=0.5):
        """Draws a floating isle. `top` is the colour of its ground."""
        s = wide / 200
        self.shape(
            "-100,0! -84,34 -62,40! -50,74 -36,62! -12,%d 6,%d! 26,64 44,78! 58,42 82,36! 100,0!"
            % (tall * 200, tall * 220),
            self.gradient(rock, dark(rock, 0.45)),
            at=(x, y),
            size=s,
        )
        for points in ("-60,6! -50,44! -40,8!", "-10,8! 2,70! 16,8!", "46,8! 56,48! 66,6!"):
            self.shape(points, flat(dark(rock, 0.3)), at=(x, y), size=s, alpha=0.5)
        self.shape(
            "-102,-2 -70,-20 0,-27 70,-20 102,-2 84,12 60,9 40,19 12,11 -12,20 -40,10 -66,18 "
            "-86,10",
            self.gradient(light(top, 0.35), top, dark(top, 0.15)),
            at=(x, y),
            size=s,
        )

    def ground(self, y, near, far, wave=8):
        self.ridge(y, wave, self.gradient(far, near), 140)

    def spots(self, count, top, bottom, draw, left=0, right=None):
        """Calls draw(x, y, size) for random places, from far to near. Nearer places have a larger
        size."""
        places = sorted(
            (
                (self.dice.uniform(left, right or self.width), self.dice.uniform(top, bottom))
                for _ in range(count)
            ),
            key=lambda p: p[1],
        )
        for x, y in places:
            draw(x, y, 0.55 + 0.75 * (y - top) / (bottom - top))

    def beams(self, x, color, alpha=0.16):
        for i, (lean, wide) in enumerate(((-260, 90), (-90, 60), (60, 110), (240, 70))):
            ends = (x, x + 30, x + lean + wide * 2, self.height, x + lean, self.height)
            self.shape(
                "%d,-20! %d,-20! %d,%d! %d,%d!" % ends,
                self.gradient(color + "/0.9", color + "/0"),
                alpha=alpha,
            )

    def board(self, x, y, to_x, to_y, edges, **look):
        """Draws a line on a floor that leads towards the viewer. The line is cut off at the edges
        of the picture."""
        end = min(max(to_x, edges[0]), edges[1])
        if end != to_x:
            to_x, to_y = end, y + (to_y - y) * (end - x) / (to_x - x)
        self.line(corners((x, y), (to_x, to_y)), **look)

    def gleam(self, x, y, r, color, strength=0.8):
        self.circle(x, y, r, self.halo(color, strength=strength), outline=0)


# -- battlefields, except those of the campaign, which are drawn by hand --------------------------


def court(s):
    s.sky("#0f3a6a", "#1f6a98", "#3aa8b0")
    s.gleam(550, 60, 420, "#b8fff0", 0.5)
    s.beams(540, "#d8fff0", 0.28)
    s.ridge(330, 30, flat("#1f6088"), 90)
    for x, high, broken in (
        (120, 250, 0),
        (250, 210, 1),
        (380, 190, 0),
        (720, 190, 0),
        (850, 210, 0),
        (980, 250, 1),
    ):
        w, top = high * 0.11, 414 - high
        s.shape(
            "%d,414! %d,%d! %d,%d! %d,%d! %d,414!"
            % (
                x - w,
                x - w,
                top + (30 if broken else 0),
                x,
                top + (8 if broken else 0),
                x + w,
                top,
                x + w,
            ),
            s.gradient("#8fd0d0", "#3a7a98"),
        )
        for dx in (-0.45, 0.1, 0.6):
            s.line(
                "%d,%d! %d,410!" % (x + w * dx, top + 26, x + w * dx),
                width=3,
                color="#2f6a88",
                alpha=0.6,
            )
        s.rect(x - w * 1.4, 404, w * 2.8, 16, flat("#6ab0b8"), corner=3)
        if not broken:
            s.rect(x - w * 1.4, top - 12, w * 2.8, 16, flat("#a8e0d8"), corner=3)
    s.shape(
        "330,230! 550,150! 770,230! 770,210! 550,128! 330,210!", s.gradient("#b8ece0", "#5aa0a8")
    )
    s.rect(330, 212, 440, 16, flat("#8fd0c8"))
    s.shape("470,414! 478,290! 500,250 550,236 600,250 622,290! 630,414!", flat("#14405e"))
    s.gleam(550, 330, 90, "#7dfcff", 0.6)
    s.shape(
        "500,414! 506,330! 520,286! 550,270! 580,286! 594,330! 600,414!",
        s.gradient("#ffd870", "#b87a3a"),
    )
    s.shape("518,396! 522,330! 550,306! 578,330! 582,396!", flat("#8a3a6a"))
    s.star(550, 292, 12, flat("#7dfcff"), tips=4, inner=0.5)
    s.ground(410, "#2a6a88", "#7ac8c0", 2)
    for i in range(7):
        y = 424 + i * i * 6 + i * 8
        s.line(corners((0, y), (1100, y)), width=2 + i * 0.5, color="#2a6a88", alpha=0.5)
    for x in range(-600, 1701, 130):
        s.board(
            550 + (x - 550) * 0.5, 414, x, 700, (-140, 1240), width=2.4, color="#2a6a88", alpha=0.4
        )
    s.shape("476,414! 624,414! 790,700! 310,700!", s.gradient("#c04a7a", "#7a2a62"), alpha=0.75)
    s.line("484,414! 334,700!", width=5, color="#ffd870", alpha=0.8)
    s.line("616,414! 766,700!", width=5, color="#ffd870", alpha=0.8)

    def weed(x, y, k):
        color = s.dice.choice(("#3fae7a", "#2f8f78", "#6ac06a"))
        for lean in (-12, 4, 16):
            s.shape(
                "-5,0! -14,-40 4,-70 -4,-116! 14,-70 2,-40 7,0!",
                flat(color),
                at=(x + lean * k, y),
                size=k,
                turn=lean * 0.6,
                alpha=0.9,
            )

    for x, y, k in (
        (30, 470, 1),
        (1070, 470, 1.1),
        (-6, 700, 1.9),
        (70, 710, 1.3),
        (1110, 700, 2),
        (1020, 712, 1.3),
    ):
        weed(x, y, k)
    for _ in range(36):
        x, y, r = s.dice.uniform(0, 1100), s.dice.uniform(30, 640), s.dice.uniform(3, 11)
        s.circle(x, y, r, flat("#c8fff8"), alpha=0.22)
        s.circle(x - r * 0.3, y - r * 0.3, r * 0.3, WHITE, alpha=0.6)


def reef(s):
    s.sky("#2a2a86", "#3a62b8", "#58b8d0")
    s.gleam(550, 250, 400, "#e0c8ff", 0.6)
    s.beams(540, "#f0e8ff", 0.24)
    s.ridge(340, 34, flat("#3a58a8"), 80)
    for side in (-1, 1):
        for i in range(6):
            x, high = 550 + side * (230 + i * 46), 250 - i * 26
            s.rect(x - 17, 420 - high, 34, high, s.gradient("#f0d898", "#7a78a8"), corner=5)
            s.oval(x, 420 - high, 19, 7, flat("#5a4a88"))
            s.shape(corners((x - 9, 370), (x, 346), (x + 9, 370)), flat("#4a4488"))
    for i in (4, -4, 3, -3, 2, -2, 1, -1, 0):
        s.shape(
            "0,0! -18,-70 -14,-94 0,-101 14,-94 18,-70",
            s.gradient("#f0d8ff", "#a884e8", "#6a58b8"),
            at=(550, 420),
            size=2.7 - 0.07 * abs(i),
            turn=i * 19,
            outline=3,
            ink="#6a54b0",
        )
    s.ground(410, "#3a5a9c", "#a4d0dc", 5)
    s.spots(30, 430, 690, lambda x, y, k: s.oval(x, y, 64 * k, 9 * k, flat("#e8f8ff"), alpha=0.12))

    def coral(x, y, k):
        color = s.dice.choice(("#ff8fb0", "#ffb45a", "#c89aff", "#5adcc8"))
        for branch in ("0,0 0,-26 -3,-52", "0,-12 -16,-22 -21,-42", "0,-18 15,-28 18,-47"):
            s.line(branch, at=(x, y), size=k, width=9 * k, color=color)

    s.spots(14, 410, 428, coral)
    s.spots(8, 450, 690, lambda x, y, k: s.star(x, y, 11 * k, flat("#ff9f8a"), inner=0.5, turn=x))
    for x, k in ((20, 2.6), (110, 1.7), (990, 1.8), (1080, 2.7)):
        coral(x, 710, k)
    s.spots(30, 30, 600, lambda x, y, k: s.circle(x, y, 7 * k, flat("#e8f8ff"), alpha=0.22))


FIELDS = {"court": court, "reef": reef}


def field(name):
    s = Scene(1100, 700, 11)
    FIELDS[name](s)
    return s


def battles():
    for name in FIELDS:
        field(name).write("battle/" + name)
        # Battles use a clip, which is sharp at every size. It shows only the lower middle of the
        # picture, so that two teams have enough ground to stand on.
        s = field(name)
        s.elements = [
            '<g transform="scale(0.88) translate(-550 -422)">%s</g>' % "".join(s.elements)
        ]
        save(
            "swfs/battle/%s.svg" % name,
            s.picture(810, 488, "-405 -244 810 488").replace(
                ' width="810" height="488"', ' data-frames="1"', 1
            ),
        )


# -- the world map --------------------------------------------------------------------------------


def verdant(s, x, y, w):
    k = w / 500
    s.isle(x, y, w, "#7fd05a", "#a08068")
    s.shape(
        "60,-50 90,-20 70,4 96,26 92,52! 70,52! 74,28 50,6 66,-18 48,-44",
        s.gradient("#c8f4ff", "#5ac0f0"),
        at=(x, y),
        size=k,
    )
    s.shape(
        "70,50! 92,50! 90,150 80,190 70,150",
        s.gradient("#c8f4ff", "#ffffff/0.1"),
        at=(x, y),
        size=k,
    )
    for dx, dy, h in (
        (-180, -14, 88),
        (-140, -30, 110),
        (-96, -16, 84),
        (-30, -38, 104),
        (20, -40, 90),
        (130, -30, 104),
        (172, -14, 84),
    ):
        (s.tree if dx % 4 else s.pine)(x + dx * k, y + dy * k, h * k, "#4fae54")
    for dx, dy, c in ((-60, 10, "#e8604a"), (-4, 4, "#ffb03a"), (-110, 22, "#5a8ad0")):
        px, py = x + dx * k, y + dy * k
        s.shape("-18,0! -18,-22! 18,-22! 18,0!", flat("#fff0d0"), at=(px, py), size=k)
        s.shape("-24,-20! 0,-46! 24,-20!", flat(c), at=(px, py), size=k)
        s.shape("-5,0! -5,-13 5,-13 5,0!", flat("#7a4a3a"), at=(px, py), size=k)


def hollow(s, x, y, w):
    k = w / 500
    s.isle(x, y, w, "#b86a4a", "#5a3448")
    s.gleam(x, y - 150 * k, 120 * k, "#ff8a3a", 0.7)
    s.shape(
        "-130,0! -70,-90! -34,-160! 30,-160! 66,-96! 130,0! 0,14",
        s.gradient("#8a4a58", "#5a2a44"),
        at=(x, y),
        size=k,
    )
    s.shape(
        "-34,-160! 30,-160! 18,-110! 10,-124! 4,-40! -8,-110! -20,-80! -22,-130!",
        s.gradient("#fff0a0", "#ff8a2e"),
        at=(x, y),
        size=k,
    )
    s.shape(
        "-10,-44 14,-10 -6,12 30,40! 54,40! 18,8 34,-14 8,-44",
        s.gradient("#ffb03a", "#ff5a2e"),
        at=(x, y),
        size=k,
    )
    s.shape(
        "30,38! 56,38! 50,120 42,150 34,110",
        s.gradient("#ffb03a", "#ff5a2e/0.1"),
        at=(x, y),
        size=k,
    )
    s.cloud(x + 10 * k, y - 196 * k, 66 * k, flat("#6a4458"), 0.7)
    for dx, dy, h in ((-170, 2, 66), (-150, -10, 90), (156, -8, 84), (182, 2, 58)):
        s.shape(
            "-18,0! -14,-50! 0,-100! 12,-50! 18,0!",
            s.gradient("#a85a5a", "#5a2a44"),
            at=(x + dx * k, y + dy * k),
            size=h / 100 * k,
        )


def watch(s, x, y, w):
    k = w / 500
    s.isle(x, y, w, "#f0d898", "#7f92a8")
    s.shape(
        "-190,0 -120,-26 -20,-28 20,-6 -10,18 -60,10 -130,18",
        s.gradient("#8ff0f0", "#2fa0d8"),
        at=(x, y),
        size=k,
    )
    s.shape(
        "-90,12! -50,12! -54,110 -70,170 -86,110",
        s.gradient("#8ff0f0", "#ffffff/0.1"),
        at=(x, y),
        size=k,
    )
    s.shape("60,0! 66,-150! 114,-150! 120,0!", s.gradient("#ffffff", "#d8d8e8"), at=(x, y), size=k)
    for top in (-116, -56):
        s.shape(
            corners((63, top), (117, top), (118, top + 26), (62, top + 26)),
            flat("#e85a4a"),
            at=(x, y),
            size=k,
        )
    s.shape("62,-150! 118,-150! 110,-182! 70,-182!", flat("#ffe27a"), at=(x, y), size=k)
    s.gleam(x + 90 * k, y - 166 * k, 76 * k, "#fff0a0", 0.8)
    s.shape("56,-180! 124,-180! 90,-214!", flat("#3a5ab0"), at=(x, y), size=k)
    for dx, h in ((170, 100), (-176, 90), (24, 74)):
        s.palm(x + dx * k, y - 8 * k, h * k, 14 if dx > 0 else -12)
    s.shape("-130,-12! -70,-12! -80,4! -120,4!", flat("#a8643a"), at=(x, y), size=k)
    s.shape("-98,-14! -98,-62! -66,-20!", WHITE, at=(x, y), size=k)


ISLES = (verdant, hollow, watch)


def world():
    """Draws the thumbnails of the zones. The map itself and its storms are drawn by hand."""
    for i in range(len(ISLES)):
        s = Scene(240, 240, 3)
        s.sky("#5a8ae0", "#ffe0d0")
        s.cloud(50, 50, 40, alpha=0.7)
        s.cloud(190, 80, 34, alpha=0.6)
        ISLES[i](s, 120, 138, 210)
        s.write("zones/thumbnail/zone%d" % (i + 1))
        # Pictures without the sky, for quests.
        for size, pixels in (("thumbnail", 384), ("icon", 128)):
            s = Scene(240, 240, 3)
            ISLES[i](s, 120, 104, 204)
            s.write("jobs/%s/zone%d" % (size, i + 1), pixels, pixels)
    s = Scene(240, 240, 3)
    s.sky("#5a8ae0", "#ffe0d0")
    for draw, x, y in ((hollow, 120, 86), (verdant, 66, 160), (watch, 176, 162)):
        draw(s, x, y, 110)
    s.write("zones/thumbnail/world")
    field("court").write("zones/thumbnail/guildzone1", 240, 240, "330 130 440 440")


# -- pictures with creatures ----------------------------------------------------------------------


def place(s, figure, x, y, size, flip=False, prefix="a"):
    """Puts a creature into a scene. Its gradients are renamed, so that they can't clash with
    others."""
    figure.parts = [p for p in figure.parts if p.name != "flare"]
    body = "".join(
        '<g transform="translate(%s %s)">%s</g>' % (num(p.x), num(p.y), "".join(p.elements))
        for p in figure.parts
    )
    text = (
        figure.definitions()
        + '<g stroke-width="5" stroke-linejoin="round" stroke-linecap="round">%s</g>' % body
    )
    text = text.replace('id="g', 'id="%sg' % prefix).replace("url(#g", "url(#%sg" % prefix)
    s.raw(
        '<g transform="translate(%s %s) scale(%s %s)">%s</g>'
        % (num(x), num(y), "%.3g" % (-size if flip else size), "%.3g" % size, text)
    )


def talks():
    """Draws whole figures for conversations."""
    for pet in (
        pets_epic.bramblord,
        pets_epic.blazewarden,
        pets_epic.tidesage,
        pets_legendary.voidmaw,
        figures.courtguardian,
    ):
        figure = pet()
        extent = figure.extent()
        left, top, right = extent.left, extent.top, extent.right
        s = Scene(400, 400)
        size = min(372 / (right - left), 372 / -top)
        place(s, figure, 200 - (left + right) / 2 * size, 390, size)
        s.write("dialog/" + figure.link, 800, 800)
    s = Scene(400, 400, ink="#2a1a3c")
    s.outline = 6
    guide(s)
    s.write("dialog/guide", 800, 800)


def guide(s):
    """Draws the guide who helps new players, down to the waist."""
    coat, hair, skin, scarf = "#2f9a8a", "#e8743a", "#ffd0a4", "#ffc23c"
    s.shape("96,420! 92,330 120,282 170,262 230,260 282,280 314,330 316,420!", coat)
    s.shape("176,262! 222,262! 232,420! 166,420!", "#fff0d8")
    s.line("166,270 158,420", width=6)
    s.line("234,270 246,420", width=6)
    for y in (318, 360):
        s.circle(148, y, 7, scarf, outline=4)
        s.circle(262, y, 7, scarf, outline=4)
    s.shape(
        "90,190 76,110 130,52 206,42 282,66 312,130 304,214 330,262 290,270 250,262 150,268 "
        "96,276 70,258",
        hair,
    )
    s.shape("122,150 130,96 200,80 268,100 286,156 276,214 238,248 200,254 156,240 128,202", skin)
    s.shape(
        "112,166 104,104 150,62 220,58 280,84 298,140! 270,116 246,104! 236,128 204,120! 186,140 "
        "158,134! 138,150 124,176!",
        hair,
    )
    s.shape("84,122! 92,66 150,22 216,18 284,44 316,104! 286,92 200,78 120,94!", coat)
    s.shape("82,124 120,92 200,76 288,92 326,108 300,122 200,102 118,118", scarf)
    s.raw('<g transform="translate(214 52)">')
    s.oval(0, 8, 13, 10, WHITE, outline=4)
    for x, y in ((-15, -6), (-5, -15), (7, -15), (17, -6)):
        s.oval(x, y, 5, 6, WHITE, outline=3)
    s.raw("</g>")
    s.eyes(214, 178, 25, gap=74, iris="#2f8a5a", mood="kind", lid=skin)
    s.line("162,142 178,134 196,138", width=7)
    s.line("236,138 252,133 264,140", width=7)
    s.line("216,200 222,206 214,209", width=5)
    s.shape("194,220! 218,226 244,217! 238,238 218,244 202,236", flat("#8a2a3a"), outline=5)
    s.oval(220, 238, 12, 5, flat("#ff8a8a"), outline=0)
    for x in (156, 262):
        s.oval(x, 212, 16, 9, s.halo("#ff6f6f", strength=0.7), outline=0)
    s.shape("126,262 200,246 276,262 290,284 240,296 160,296 112,284", scarf)
    s.shape("236,288! 292,292 318,350! 286,342 274,364! 248,330", scarf)
    s.shape("84,330 60,372 90,420! 128,420! 116,350", coat)


# -- banners, tiles and seasons -------------------------------------------------------------------


def burst(s, x, y, r, color, alpha=0.3, count=16):
    for i in range(count):
        a, b = (2 * math.pi * (i + t) / count for t in (0, 0.5))
        s.shape(
            corners(
                (x, y),
                (x + r * math.cos(a), y + r * math.sin(a)),
                (x + r * math.cos(b), y + r * math.sin(b)),
            ),
            flat(color),
            outline=0,
            alpha=alpha,
        )


def tiles():
    looks = {
        "tilecommonsummon": ("#8fd0ff", "#3a7ad0", "#24407e"),
        "tileroyalsummon": ("#ffe08a", "#e8803a", "#8a2a5a"),
        "GrabbagBG1": ("#b8f0a0", "#4aa86a", "#1f5a5e"),
        "GrabbagBG2": ("#d8b0ff", "#8a4ad0", "#3a1f7a"),
        "GrabbagBG3": ("#ffb0b8", "#d84a6a", "#6a1f5a"),
    }
    for name, (top, middle, low) in looks.items():
        s = Scene(280, 400, 9)
        s.sky(top, middle, low)
        burst(s, 140, 180, 360, "#ffffff", 0.12)
        s.gleam(140, 180, 150, "#ffffff", 0.55)
        s.oval(140, 306, 104, 22, flat(dark(low, 0.3)), alpha=0.5)
        s.oval(140, 298, 92, 18, s.gradient(light(top, 0.3), middle))
        for _ in range(14):
            s.star(
                s.dice.uniform(14, 266),
                s.dice.uniform(14, 380),
                s.dice.uniform(4, 10),
                WHITE,
                tips=4,
                inner=0.34,
                alpha=0.7,
            )
        if name == "tileroyalsummon":
            for x in (0, 280):
                s.shape(
                    "0,0! 60,0! 40,80 54,180 16,290 0,300!",
                    s.gradient("#d8404a", "#8a1f4a"),
                    at=(x, 0),
                    stretch=1 if x == 0 else -1,
                )
                s.line(
                    "60,0 40,80 54,180 16,290",
                    at=(x, 0),
                    stretch=1 if x == 0 else -1,
                    width=5,
                    color="#ffc23c",
                )
        s.write("grabbag/background/" + name)


def banners():
    def offer(name, sky, left, right, box):
        s = Scene(600, 285, 4)
        s.sky(*sky)
        burst(s, 300, 170, 420, "#fff0b0", 0.2, 20)
        s.gleam(300, 150, 210, "#fff6c8", 0.8)
        place(s, left[0](), 130, 262, left[1], False, "a")
        place(s, right[0](), 474, 262, right[1], True, "b")
        s.outline, s.ink = 5, "#231540"
        s.raw('<g transform="translate(300 178) scale(1.3)">')
        chest(s, *box)
        s.raw("</g>")
        for x, y in ((232, 244), (368, 246), (300, 256), (262, 258), (338, 260)):
            coin(s, x, y, 15)
        s.write("shop/banners/" + name)

    offer(
        "sale1",
        ("#7a4ae0", "#d84aa0", "#ff9a5a"),
        (pets_legendary.aurorix, 0.72),
        (pets_legendary.titanbloom, 0.68),
        ("#ffc23c", "#e0483e", None, "#7fe0ff"),
    )
    offer(
        "sale2",
        ("#2a8ad0", "#5ad0c8", "#c8f08a"),
        (pets_common.mossback, 0.68),
        (pets_uncommon.cogsnout, 0.68),
        ("#a8683a", "#5aa832", None, "#ffc23c"),
    )
    offer(
        "starter1",
        ("#3a3ab8", "#8a5ae8", "#ffb0d8"),
        (pets_rare.fernfox, 0.7),
        (pets_rare.hushowl, 0.7),
        ("#7a8ae8", "#ffc23c", None, "#ff7a9a"),
    )
    for name, color in (("red", "#e8443e"), ("blue", "#3a7ae8")):
        s = Scene(280, 60, ink="#231540")
        s.outline = 4
        s.shape("4,14! 40,14! 40,56! 4,56! 18,35!", color)
        s.shape("276,14! 240,14! 240,56! 276,56! 262,35!", color)
        # A light background for red letters.
        s.shape("26,5! 254,5! 254,46! 26,46!", s.gradient("#fffbe8", "#ffe3a0"))
        s.write("shop/banners/ribbon/" + name)


def village(s, winter):
    """Draws the square where festivals are held."""
    snow = "#eef6ff"
    s.sky(
        *(("#2a3a7a", "#6a8ad0", "#d8e4ff") if winter else ("#3a62c8", "#8fc0f0", "#ffe6c0")),
        to=330
    )
    s.gleam(620, 110, 150, "#fff6d0", 0.8)
    s.circle(620, 110, 34, flat("#fffbe6"))
    for x, y, size in ((130, 80, 80), (400, 60, 70), (760, 150, 60)):
        s.cloud(x, y, size, alpha=0.7)
    s.isle(250, 150, 110, snow if winter else "#a8dcb0", "#9aa8cc")
    s.ridge(268, 18, flat("#b8cce8" if winter else "#9ad8a0"), 100)
    for x in range(0, 820, 48):
        s.pine(
            x,
            306 + s.dice.uniform(-8, 8),
            s.dice.uniform(70, 110),
            "#c8dcf0" if winter else "#5fb07a",
        )
    s.ground(300, "#b0c8e8" if winter else "#6fb84f", snow if winter else "#b8e07a", 6)
    s.shape(
        "330,306 470,302 560,400 700,490! 100,490! 240,400",
        flat("#d0e0f4" if winter else "#f0d8a0"),
        alpha=0.8,
    )
    for x, y, size, color in (
        (110, 372, 1.25, "#e8504a"),
        (262, 332, 0.86, "#4a8ae0"),
        (540, 332, 0.86, "#ffb03a"),
        (694, 372, 1.25, "#8a5ae0"),
    ):
        s.shape("-54,0! -48,-56! 48,-56! 54,0!", flat("#fff0dc"), at=(x, y), size=size)
        for i in range(-2, 3):
            s.shape(
                corners((i * 22 - 5, 0), (i * 20 - 5, -56), (i * 20 + 5, -56), (i * 22 + 5, 0)),
                flat(color),
                at=(x, y),
                size=size,
            )
        s.shape(
            "-62,-52! 0,-112! 62,-52! 42,-44 20,-52! 0,-44 -20,-52! -42,-44",
            s.gradient(light(color, 0.3), color, dark(color, 0.2)),
            at=(x, y),
            size=size,
        )
        s.shape("-12,0! -12,-34 12,-34 12,0!", flat("#4a2a48"), at=(x, y), size=size)
        if winter:
            s.shape(
                "-44,-70! 0,-113! 44,-70! 28,-76 14,-68 0,-78 -14,-68 -28,-76",
                flat("#ffffff"),
                at=(x, y),
                size=size,
            )
    for y, sag in ((232, 44), (258, 40)):
        for i in range(21):
            x = i * 40
            px = y + sag * math.sin(math.pi * (i % 10) / 10)
            s.shape(
                corners((x - 12, px), (x + 12, px), (x, px + 24)),
                flat(("#ff6a5a", "#ffd84a", "#6ac0ff", "#8fe07a")[i % 4]),
            )
    s.spots(26, 330, 470, lambda x, y, k: s.tuft(x, y, 18 * k, "#ffffff" if winter else "#5aa844"))
    if winter:
        for _ in range(70):
            s.circle(
                s.dice.uniform(0, 800),
                s.dice.uniform(0, 480),
                s.dice.uniform(1.5, 4.5),
                WHITE,
                alpha=0.85,
            )


def seasons():
    for season in ("normal", "winter"):
        winter = season == "winter"

        def card(name, draw, color):
            s = Scene(300, 180, 8)
            s.sky(
                *(
                    (light(color, 0.65), "#8aa8e0", "#5a78c0")
                    if winter
                    else (light(color, 0.55), color, dark(color, 0.35))
                )
            )
            burst(s, 150, 96, 220, "#ffffff", 0.12)
            s.ridge(142, 5, flat("#f4faff" if winter else "#6fbf52"), 60)
            s.oval(150, 150, 76, 9, flat("#1a1040"), alpha=0.25)
            if name != "story":
                s.outline, s.ink = 5, "#231540"
            s.raw('<g transform="translate(150 92)">')
            draw(s)
            s.raw("</g>")
            for _ in range(26 if winter else 0):
                s.circle(
                    s.dice.uniform(0, 300),
                    s.dice.uniform(0, 180),
                    s.dice.uniform(1.5, 4),
                    WHITE,
                    outline=0,
                    alpha=0.9,
                )
            s.write("seasonal/%s/%s" % (season, name))

        card("story", lambda s: verdant(s, 0, 0, 190), "#5aa8f0")
        card(
            "guild",
            lambda s: (
                shield(s, 0, 0, size=1.05, color="#4a6ae0"),
                emblem(s, "mundane", 0, 0, size=0.9),
            ),
            "#4a8ad0",
        )
        card(
            "event",
            lambda s: (
                sword(s, -26, 30, size=1.2, turn=42),
                sword(s, 26, 30, size=1.2, turn=-42),
                s.star(0, -54, 20, "#ffc23c"),
            ),
            "#e8803a",
        )
        card("market", lambda s: chest(s, "#b0703c", "#ffc23c"), "#a86ad8")

        # The background of the home page is a clip, because its clouds move.
        s = Scene(800, 480, 6)
        village(s, winter)
        clip = (
            '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 800 480" data-frames="300" data-labels="idle:1">%s%s'
            '<g id="cloudnear" transform="translate(160 130)" data-keys="1 x=0; 150 x=90; 300 x=0">%s</g>'
            '<g id="cloudfar" transform="translate(560 60)" data-keys="1 x=0; 150 x=-70; 300 x=0">%s</g></svg>\n'
        )
        body, s.elements = "".join(s.elements), []
        s.cloud(0, 0, 90, alpha=0.8)
        near, s.elements = "".join(s.elements), []
        s.cloud(0, 0, 60, alpha=0.7)
        save(
            "images/seasonal/%s/homepage.svg" % season,
            clip % (s.definitions(), body, near, "".join(s.elements)),
        )


def emblem_of_game():
    """Draws the icon of the game."""
    s = Icon()
    s.rect(-62, -62, 124, 124, s.gradient("#5ac0ff", "#5a5ae0", "#3a1f8a"), corner=26)
    s.raw(
        '<clipPath id="round"><rect x="-59" y="-59" width="118" height="118" rx="23"/></clipPath><g clip-path="url(#round)">'
    )
    burst(s, 0, 10, 90, "#ffffff", 0.16)
    place(s, pets_common.cindercub(), -5, 104, 0.6, False, "a")
    s.raw("</g>")
    s.rect(-60, -60, 120, 120, None, corner=24, outline=4, ink="#ffc84a")
    save("../Icon.svg", s.picture(512, 512, "-64 -64 128 128"))


def make():
    for draw in (battles, world, talks, tiles, banners, seasons, emblem_of_game):
        draw()


if __name__ == "__main__":
    make()
