"""Draws the icons for elements, currencies, skills, items and other things that are shown in a
small square."""

import math

from draw import Pen, STAMPS, corners, curve_points, dark, flat, light, point, save, transform

GOLD, STEEL, WOOD, LEATHER = "#ffc23c", "#c3cfe2", "#a8693a", "#b97a4c"
ELEMENTS = {
    "none": "#9aa3b8",
    "anomaly": "#c86bff",
    "martial": "#ff7a4d",
    "mundane": "#7ed957",
    "mystic": "#5aa8ff",
    "tech": "#ffc93c",
    "dark": "#8c7bb8",
}
RARITIES = ("#b7c0d8", "#69d36b", "#5aa8ff", "#c86bff", "#ffb03a", "#ff5d5d")
WHITE = flat("#ffffff")


class Icon(Pen):
    """A square of 128 units around the origin."""

    def ring(self, x, y, r, width, color, outline=None):
        outline = self.outline if outline is None else outline
        self.circle(x, y, r, outline=width + 2 * outline)
        self.circle(x, y, r, outline=width, ink=color)

    def twinkle(self, x, y, r, color="#ffffff"):
        self.star(x, y, r, flat(color), tips=4, inner=0.3, outline=0)

    def rays(self, color, strength=0.7, radius=62):
        self.circle(0, 0, radius, self.halo(color, strength=strength), outline=0)

    # Sizes of pictures that are also shown large, in the shop, the item windows or the quest board.
    SHOWN_LARGE = {"materials/icon": 256, "jobs/thumbnail": 384} | {
        folder + "/thumbnail": 256
        for folder in (
            "achievements",
            "consumables",
            "currency",
            "equipment",
            "gems",
            "grabbag",
            "materials",
            "services",
        )
    }

    def write(self, folder, name):
        for size in ("thumbnail", "icon"):
            side = self.SHOWN_LARGE.get("%s/%s" % (folder, size), 128)
            save(
                "images/%s/%s/%s.svg" % (folder, size, name),
                self.picture(side, side, "-64 -64 128 128"),
            )


# -- emblems --------------------------------------------------------------------------------------


def emblem(p, element, x=0, y=0, size=1, fill=WHITE, outline=4):
    """Draws the emblem of an element, which is about 56 units wide."""

    def put(points, paint=fill, line=outline, closed=True):
        p.shape(points, paint, at=(x, y), size=size, outline=line, closed=closed)

    if element == "anomaly":
        road = transform("2,2 10,-4 6,-14 -8,-14 -17,0 -10,18 10,20 25,4 20,-20", x, y, size=size)
        p.line(road, width=9 * size + 2 * outline)
        p.line(road, width=9 * size, color=fill.lstrip("="))
    elif element == "martial":
        for side in (-1, 1):
            p.shape(
                "-4,6! -5,-26! 0,-34! 5,-26! 4,6! 12,6! 12,13! 4,13! 4,26! -4,26! -4,13! -12,13! "
                "-12,6!",
                fill,
                at=(x, y),
                size=size,
                turn=42 * side,
                outline=outline,
            )
    elif element == "mundane":
        p.shape(
            "-22,20! -24,-10 -4,-26 26,-26! 26,6 8,24 -14,18 -22,26!",
            fill,
            at=(x, y),
            size=size,
            outline=outline,
        )
        p.line("-16,16 0,2 14,-14", at=(x, y), size=size, width=4 * size)
    elif element == "mystic":
        put("12,-28 -14,-22 -26,2 -14,24 12,28! -4,14 -4,-14 12,-28!")
        p.star(x + 14 * size, y, 13 * size, fill, tips=4, inner=0.42, outline=outline)
    elif element == "tech":
        p.gear(x, y, 29 * size, fill, teeth=8, hole=0.34, outline=outline)
    elif element == "dark":
        put("-24,-4 -18,-24 0,-30 18,-24 24,-4 18,10! 12,12! 12,24! -12,24! -12,12! -18,10!")
        for side in (-1, 1):
            p.oval(
                x + 9 * side * size, y - 4 * size, 6.5 * size, 7.5 * size, flat(p.ink), outline=0
            )
        p.line("-4,24! -4,16!", at=(x, y), size=size, width=3.5 * size)
        p.line("4,24! 4,16!", at=(x, y), size=size, width=3.5 * size)
    else:
        put("0,-26! 22,0! 0,26! -22,0!")


def medal(p, color, radius=50):
    r = radius
    p.circle(0, 0, r + 5, p.gradient(light(color, 0.7), color, dark(color, 0.5)))
    p.circle(0, 0, r - 4, dark(color, 0.12), outline=3)
    p.shine(-r * 0.36, -r * 0.5, r * 0.34, r * 0.16, turn=-32, alpha=0.4)


def elements():
    for name, color in ELEMENTS.items():
        p = Icon()
        medal(p, color)
        emblem(p, name)
        p.write("pets/type", name)
        if name == "none":
            continue
        p = Icon()
        book(p, color)
        emblem(p, name, 6, -2, size=0.82)
        p.write("collections", name)
        p = Icon()
        p.rays(color)
        p.shape(
            "0,-58! 50,-10! 26,-10! 26,50! -26,50! -26,-10! -50,-10!",
            p.gradient(light(color, 0.6), color, dark(color, 0.3)),
        )
        emblem(p, name, 0, 12, size=0.74)
        p.write("elementalboosts", name)


def book(p, color):
    p.shape("-42,-50! 40,-50 48,-42 48,46! -42,46!", color)
    p.shape("-42,46! -50,38 -42,32! 46,32! 46,46!", "#fff6df")
    p.shape("-50,38! -50,-44 -42,-50! -34,-50! -34,32! -44,32!", dark(color, 0.3))


def rarities():
    """Draws the icons of the grades, with one to six stars."""
    places = (
        ((0, 0, 54),),
        ((-27, 8, 33), (27, -8, 33)),
        ((0, -24, 31), (-30, 24, 31), (30, 24, 31)),
        ((-28, -26, 28), (28, -26, 28), (-28, 28, 28), (28, 28, 28)),
        ((0, 0, 27), (-36, -30, 24), (36, -30, 24), (-32, 34, 24), (32, 34, 24)),
        ((0, -36, 24), (-38, -20, 24), (38, -20, 24), (-30, 28, 24), (30, 28, 24), (0, 4, 27)),
    )
    for i, color in enumerate(RARITIES):
        p = Icon()
        p.rays(color, strength=0.25 + 0.1 * i)
        for x, y, r in places[i]:
            p.star(x, y, r, p.gradient(light(color, 0.65), color, dark(color, 0.3)), inner=0.52)
        p.write("rarity", "%dstar" % (i + 1))


# -- currencies -----------------------------------------------------------------------------------


def coin(p, x, y, r, color=GOLD, sign=None):
    p.circle(x, y + r * 0.14, r, dark(color, 0.4))
    p.circle(x, y, r, p.gradient(light(color, 0.7), color))
    p.circle(x, y, r * 0.72, flat(dark(color, 0.14)), outline=3, ink=dark(color, 0.45))
    if sign == "paw":
        p.oval(x, y + r * 0.18, r * 0.27, r * 0.22, flat("#fff4c8"), outline=0)
        for dx, dy in ((-0.34, -0.08), (-0.13, -0.3), (0.13, -0.3), (0.34, -0.08)):
            p.oval(x + r * dx, y + r * dy, r * 0.11, r * 0.14, flat("#fff4c8"), outline=0)
    elif sign == "star":
        p.star(x, y, r * 0.48, flat("#fff4c8"), outline=0)
    p.shine(x - r * 0.4, y - r * 0.62, r * 0.22, r * 0.1, turn=-30, alpha=0.7)


def diamond(p, x, y, r, color, outline=None):
    """Draws a cut gem from the side."""
    p.shape(
        "-40,-14! -24,-36! 24,-36! 40,-14! 0,40!",
        p.gradient(light(color, 0.6), color, dark(color, 0.3)),
        at=(x, y),
        size=r / 40,
        outline=outline,
    )
    for points, alpha in (
        ("-40,-14! -24,-36! -13,-14!", 0.5),
        ("-13,-14! 0,-36! 13,-14!", 0.65),
        ("13,-14! 24,-36! 40,-14!", 0.25),
        ("-13,-14! 13,-14! 0,40!", 0.3),
    ):
        p.shape(points, WHITE, at=(x, y), size=r / 40 * 0.93, outline=0, alpha=alpha)


def bottle(p, color, stretch=1):
    """Draws a flask that contains a liquid."""
    p.shape(
        "-13,-34! -13,-14 -36,14 -34,42 0,52 34,42 36,14 13,-14 13,-34!", "#e6f2ff", stretch=stretch
    )
    p.shape("-31,12 -12,6 10,14 31,10 30,38 0,47 -30,38", color, stretch=stretch, outline=0)
    p.shape("-17,-34! -15,-50! 15,-50! 17,-34!", WOOD)
    p.shine(-19 * stretch, 16, 5, 14, turn=18, alpha=0.65)


def ticket(p, x, y, turn, color):
    p.shape(
        "-48,-24! 48,-24! 48,-9! 40,0 48,9! 48,24! -48,24! -48,9! -40,0 -48,-9!",
        color,
        at=(x, y),
        turn=turn,
    )
    p.line("22,-20 22,20", at=(x, y), turn=turn, width=4, color="#ffffff", alpha=0.7, dash="1 9")


def currencies():
    def icon(name, draw, glow=None):
        p = Icon()
        if glow:
            p.rays(glow, strength=0.5)
        draw(p)
        p.write("currency", name)

    def gold(p):
        coin(p, -20, 26, 30)
        coin(p, 28, 22, 28)
        coin(p, 2, -14, 38, color=GOLD, sign="paw")

    def gems(p):
        diamond(p, -26, 20, 30, "#5ad0ff")
        diamond(p, 28, 16, 28, "#8f9cff")
        diamond(p, 2, -8, 42, "#5fe4ff")
        p.twinkle(-24, -38, 12)

    def points(p):
        p.shape("-30,-56! 30,-56! 18,-10! -18,-10!", "#e0483e")
        p.shape("-8,-56! 8,-56! 6,-10! -6,-10!", WHITE, outline=0)
        coin(p, 0, 18, 38, color="#ff8a4a")
        emblem(p, "martial", 0, 18, size=0.68, fill=flat("#fff4c8"), outline=3)

    def experience(p):
        p.star(0, 2, 56, p.gradient("#d6ffb0", "#6fe06a", "#1f9a4a"), inner=0.56)
        p.shape(
            "-26,14! -16,0! -26,-14! -14,-14! -9,-7! -4,-14! 8,-14! -2,0! 8,14! -4,14! -9,7! "
            "-14,14!",
            WHITE,
            outline=3,
        )
        p.shape("12,14! 12,-14! 24,-14 30,-5 24,4! 20,4! 20,14!", WHITE, outline=3)

    def energy(p):
        p.shape(
            "-22,10! 18,-60! 10,-12! 40,-12! -14,60! -4,10!",
            p.gradient("#fff6a8", "#ffd22e", "#ff8f1e"),
        )
        p.shape("-10,4! 12,-38! 6,-8! 26,-8!", WHITE, outline=0, alpha=0.45)

    def wheel(p):
        p.circle(0, 4, 54, GOLD)
        colors = ("#ff6f6f", "#ffd84a", "#6fd86a", "#5ab8ff", "#b98aff", "#ff9a4a")
        for i, color in enumerate(colors):
            a, b = (math.radians(60 * i + s) for s in (0, 60))
            p.shape(
                "0,4! %s! %s! %s!"
                % tuple(point(44 * math.cos(t), 4 + 44 * math.sin(t)) for t in (a, (a + b) / 2, b)),
                flat(color),
                outline=3,
            )
        p.circle(0, 4, 13, GOLD)
        p.shape("-12,-60! 12,-60! 0,-34!", "#ff4f4f")

    def tokens(p):
        coin(p, -18, 18, 34, color="#a86bf0")
        coin(p, 14, -10, 40, color="#b97dff", sign="star")

    def tickets(p):
        ticket(p, -2, 12, turn=16, color="#e8663e")
        ticket(p, 0, -10, turn=-14, color="#ffb03a")
        p.star(-12, -7, 14, flat("#fff4c8"), outline=3)

    def spirit(p):
        p.shape(
            "-34,40! -44,-6! -18,-52! 20,-56! 44,-14! 36,40! 0,54!",
            p.gradient("#c9fff0", "#3fc9b0", "#136a70"),
        )
        p.shape("-18,-52! 20,-56! 8,-30! -16,-26!", WHITE, outline=0, alpha=0.45)
        p.line("0,-20 18,-4 12,18 -8,20 -18,4 -6,-8 4,4", width=7, color="#eafff8")

    def dust(p):
        p.shape(
            "-52,40 -36,10 -10,-8 8,-14 30,4 52,40 0,50",
            p.gradient("#ffe0ff", "#e07aff", "#7a3ad0"),
        )
        for x, y, r in ((-26, 26, 9), (8, 12, 11), (28, 30, 8), (-4, 36, 7)):
            p.twinkle(x, y, r)
        for x, y, r, c in (
            (-30, -24, 13, "#ffd0ff"),
            (6, -42, 17, "#fff2a8"),
            (34, -20, 11, "#c8e8ff"),
        ):
            p.star(x, y, r, flat(c), tips=4, inner=0.36, outline=3.5)

    def field(p):
        coin(p, 0, 8, 46, color="#5ab87a")
        p.line("-14,32 -14,-52", width=12)
        p.line("-14,32 -14,-52", width=5, color="#e8c890")
        p.shape("-10,-50! 40,-40! 22,-24! 38,-6! -10,-12!", "#ff5a4a")

    icon("gold", gold)
    icon("gems", gems, "#5fe4ff")
    icon("battlepoints", points)
    icon("experience", experience, "#8fe86a")
    icon("energy", energy, "#ffe04a")
    icon("wheelspin", wheel)
    icon("tokens", tokens)
    icon("tickets", tickets)
    icon("spiritstones", spirit, "#5fe0c8")
    icon("fusiondust", dust, "#e07aff")
    icon("battlefieldtokens", field)


# -- skills ---------------------------------------------------------------------------------------


def slash(p, x, y, *, size=1, turn=0, color=WHITE, ink=None):
    p.shape("42,-40! 20,14 -40,40! 4,6", color, at=(x, y), size=size, turn=turn, outline=4, ink=ink)


def sword(p, x, y, *, size=1, turn=0, blade=STEEL, hilt=GOLD, broken=False):
    if broken:
        p.shape(
            "-8,-4! -8,-26! -2,-20! 3,-30! 8,-22! 8,-4!",
            p.gradient("#ffffff", blade),
            at=(x, y),
            size=size,
            turn=turn,
        )
    else:
        p.shape(
            "-8,-4! -9,-50! 0,-66! 9,-50! 8,-4!",
            p.gradient("#ffffff", blade),
            at=(x, y),
            size=size,
            turn=turn,
        )
        p.line("0,-10 0,-48", at=(x, y), size=size, turn=turn, width=3, color=dark(blade, 0.2))
    p.shape("-22,-6! 22,-6! 20,5! -20,5!", hilt, at=(x, y), size=size, turn=turn)
    p.shape("-5,5! 5,5! 5,24! -5,24!", LEATHER, at=(x, y), size=size, turn=turn)
    p.circle(
        *[float(v) for v in transform("0,28", x, y, size=size, turn=turn).split(",")],
        8 * size,
        hilt
    )


def shield(p, x, y, *, size=1, color, edge=GOLD):
    p.shape("-44,-42! 0,-54! 44,-42! 42,8 22,40 0,56! -22,40 -42,8", edge, at=(x, y), size=size)
    p.shape(
        "-32,-31! 0,-40! 32,-31! 30,4 16,28 0,40! -16,28 -30,4",
        color,
        at=(x, y),
        size=size,
        outline=4,
    )


def heart(p, x, y, *, size=1, color, outline=None):
    p.shape(
        "0,44! -38,12 -44,-16 -24,-36 0,-20! 24,-36 44,-16 38,12",
        color,
        at=(x, y),
        size=size,
        outline=outline,
    )


def cross(p, x, y, *, size=1, color=WHITE, outline=4):
    p.shape(
        "-9,-28! 9,-28! 9,-9! 28,-9! 28,9! 9,9! 9,28! -9,28! -9,9! -28,9! -28,-9! -9,-9!",
        color,
        at=(x, y),
        size=size,
        outline=outline,
    )


def spiral(p, size, color, width):
    p.line(
        "0,0 9,-8 2,-18 -14,-12 -16,10 4,24 28,12 30,-18 6,-38 -26,-30 -40,0 -30,30 2,44",
        size=size,
        width=width,
        color=color,
    )


def skills():
    def icon(name, color, draw):
        p = Icon()
        p.rect(
            -60, -60, 120, 120, p.gradient(light(color, 0.25), color, dark(color, 0.55)), corner=20
        )
        p.circle(0, 0, 56, p.halo("#ffffff", strength=0.4), outline=0)
        draw(p)
        p.write("abilities", name)

    def heavy(p):
        p.star(14, 22, 38, flat("#fff1a0"), tips=9, inner=0.55)
        p.line("-40,40 -2,-8", width=17)
        p.line("-40,40 -2,-8", width=8, color=WOOD)
        p.shape("-30,-28! 4,-56! 44,-10! 12,20!", STEEL)
        p.shape("-30,-28! 4,-56! 14,-45! -20,-17!", GOLD)

    def guard(p):
        shield(p, 0, 0, size=0.92, color="#5ab0ff")
        p.shape("0,-32! 24,-25! 22,2 12,20 0,30!", WHITE, outline=0, alpha=0.35)

    def mend(p):
        p.stamp("leaf", -22, 40, 62, "#b8f07a", turn=-34, stretch=1.1)
        p.stamp("leaf", 22, 40, 62, "#b8f07a", turn=34, stretch=1.1)
        cross(p, 0, -6, size=1.15)

    def greater(p):
        p.star(0, 0, 58, flat("#fff6b0"), tips=12, inner=0.72, outline=0, alpha=0.8)
        heart(p, 0, 2, size=1.08, color="#ff6f8f")
        cross(p, 0, -2, size=0.72)

    def spark(p):
        p.stamp("bolt", -6, 50, 104, p.gradient("#ffffff", "#ffe75a", "#ffb02e"), stretch=1.2)
        p.twinkle(-34, -26, 13)
        p.twinkle(36, 18, 11)

    def fireball(p):
        p.shape(
            "50,-52! 24,-44 -20,-28 -44,6 -36,38 -4,50 30,38 44,6! 34,8 50,-18! 32,-14",
            p.gradient("#ffd84a", "#ff7a1e", "#e03a1e"),
        )
        p.circle(-6, 14, 25, p.gradient("#ffffff", "#ffe27a"), outline=4)

    def vine(p):
        road = "-48,46 -20,36 2,10 -4,-20 -28,-22 -30,2 -4,8 28,-14 44,-48"
        p.line(road, width=20)
        p.line(road, width=10, color="#4fa83a")
        for x, y, turn in ((2, 14, 110), (30, -18, 120), (-24, 36, 160), (-32, -14, -60)):
            p.stamp("leaf", x, y, 32, "#a6ee6a", turn=turn, stretch=1.2, outline=4)

    def tide(p):
        p.shape(
            "-54,40! -52,-4 -28,-38 10,-48 40,-30 42,-4! 30,-18 10,-16 4,2 18,22 54,26! 54,46! "
            "-54,46!",
            p.gradient("#d8fbff", "#4fc4ff", "#1f6fd6"),
        )
        p.line("-36,18 -26,-14 0,-32", width=6, color="#ffffff", alpha=0.8)
        for x, y, r in ((44, -42, 6), (30, -52, 5), (50, 4, 6)):
            p.circle(x, y, r, flat("#eaffff"), outline=3)

    def bite(p):
        p.shape(
            "-52,-14! -40,-44 0,-52 40,-44 52,-14! 36,-22! 28,8! 16,-20! 0,12! -16,-20! -28,8! "
            "-36,-22!",
            "#ece4ff",
        )
        p.shape(
            "-46,20! -34,16! -24,-4! -10,22! 0,2! 10,22! 24,-4! 34,16! 46,20! 32,44 0,52 -32,44",
            "#d0c0f4",
        )

    def gearshot(p):
        for y, x in ((-22, -22), (0, -30), (22, -22)):
            p.line(curve_points((x, y), (-52, y)), width=6, color="#ffffff", alpha=0.75)
        p.gear(14, 0, 42, p.gradient("#fff0a8", "#ffc23c", "#d07a1e"), teeth=9, hole=0.36)

    def warp(p):
        p.circle(0, 0, 50, flat("#1c0c3a"))
        spiral(p, size=1.05, color="#ff8af0", width=9)
        p.circle(0, 0, 8, WHITE, outline=0)

    def cloud(p, color="#a6e85a"):
        p.shape(
            "0,40 -36,40 -54,18 -42,-8! -44,-36 -10,-40! 10,-58 34,-34! 58,-24 46,4! 60,28 34,42",
            color,
            tension=0.3,
        )
        for x in (-14, 14):
            p.oval(x, -6, 9, 11, flat("#2c4a14"), outline=0)
        p.line("-12,20! -4,14! 4,20! 12,14!", width=5)

    def stun(p):
        p.oval(0, 14, 48, 20, None, turn=-8, outline=12)
        p.oval(0, 14, 48, 20, None, turn=-8, outline=5, ink="#fff1a0")
        for x, y, r in ((-34, -2, 21), (6, 32, 23), (36, -10, 20)):
            p.star(x, y, r, p.gradient("#fff6b0", "#ffc92e"), turn=x)

    def rally(p):
        p.line("-30,52 -30,-50", width=14)
        p.line("-30,52 -30,-50", width=6, color="#f0d09a")
        p.shape("-26,-48! 10,-54 26,-42 50,-46! 38,-22! 50,2! 24,6 4,-6 -26,0!", "#ff6a4a")
        p.shape("10,18! 32,40! 20,40! 20,56! 0,56! 0,40! -12,40!", "#ffe14a", outline=4)

    def weaken(p):
        sword(p, -14, 16, size=1.05, turn=34, broken=True)
        p.shape(
            "-8,10! -9,-18! 0,-34! 9,-18! 8,6! 2,0! -3,10!",
            p.gradient("#ffffff", STEEL),
            at=(30, -28),
            size=0.95,
            turn=62,
        )
        p.shape("16,16! 48,16! 48,34! 58,34! 32,58! 6,34! 16,34!", "#b06aff", outline=4)

    def ward(p):
        p.star(0, 0, 54, flat("#c8f4ff"), tips=6, inner=0.58, outline=4, ink="#2a6fd0")
        p.circle(0, 0, 38, "#4a7ae8", outline=4)
        emblem(p, "mystic", 0, 0, size=0.8)

    def steal(p):
        heart(p, -14, -12, size=0.84, color="#ff5a6f")
        p.stamp("drop", 26, 46, 58, p.gradient("#ff9aa8", "#d01f3a"))
        p.shine(18, 26, 4, 8, turn=14, alpha=0.7)
        p.line("-24,-22! -12,-10! -20,2! -8,12!", width=5)

    def meteor(p):
        for x, y, long in ((30, -50, 44), (52, -30, 50), (50, -56, 70)):
            p.line(
                "%d,%d %d,%d" % (x, y, x - long * 0.7, y + long * 0.7),
                width=8,
                color="#ffd84a",
                alpha=0.85,
            )
        p.shape("-50,14! -34,-18! -4,-24! 22,-4! 20,30! -6,50! -38,44!", "#8a5a6a")
        for x, y, r in ((-22, 8, 8), (2, 26, 7), (-20, 32, 5)):
            p.circle(x, y, r, flat("#ff9a2e"), outline=3)

    def lullaby(p):
        p.shape("-6,-38! -36,-20 -40,16 -14,42 18,38 36,18! 8,14 -10,-10", "#ffd84a")
        p.line("-36,8 -29,12 -21,9", width=4)
        p.circle(-22, 24, 5, flat("#ff9b80"), outline=0)
        letter = "-14,-15! 14,-15! 14,-7! -2,7! 14,7! 14,15! -14,15! -14,7! 2,-7! -14,-7!"
        for x, y, size in ((14, -8, 0.75), (38, -34, 0.95)):
            p.shape(letter, WHITE, at=(x, y), size=size, outline=4)

    def hush(p):
        p.shape(
            "-26,-34! 26,-34! 39,-30 42,-18! 42,6! 39,18 26,22! -4,22! -26,40! -26,22! -39,18 "
            "-42,6! -42,-18! -39,-30",
            p.gradient("#ffffff", "#c9d6f2"),
        )
        for width, color in ((14, "#5c0f0a"), (7, "#f0503f")):
            p.line("-15,-20 15,8", width=width, color=color)
            p.line("15,-20 -15,8", width=width, color=color)

    def veil(p):
        p.shape(
            "-32,42! -32,-8! -22,-35 0,-43 22,-35 32,-8! 32,42! 19,32! 7,43! -6,32! -19,43!",
            p.gradient("#ffffff", "#b4e6f2"),
        )
        for x in (-12, 12):
            p.line(curve_points((x, -14), (x, -6)), width=9)
        for mist in ("-50,14 -22,14", "14,22 50,22", "-46,28 -36,28", "40,6 50,6"):
            p.line(mist, width=7, color="#e8ffff", alpha=0.85)

    def rekindle(p):
        for side in (-1, 1):
            p.shape(
                "14,6! 28,-20 53,-30! 51,-16 44,-9! 44,0 36,5! 31,15 18,20!",
                p.gradient("#ffffff", "#ffe8a6"),
                stretch=side,
                outline=4,
            )
        p.oval(0, -34, 19, 7, outline=10)
        p.oval(0, -34, 19, 7, outline=4, ink="#fff6b0")
        heart(p, 0, 14, size=0.68, color="#f0503f")

    def bloodrush(p):
        heart(p, 0, 2, size=1.04, color="#f0503f")
        p.shape("14,-48! -18,4! -2,4! -12,48! 22,-10! 5,-10!", flat("#fff1a0"))

    def starfall(p):
        for x, y, r, long in ((-14, 18, 33, 56), (-34, -24, 16, 24), (29, 32, 18, 24)):
            trail = point(x, y) + " " + point(x + long, y - long)
            p.line(trail, width=12, color="#8fe0ff", alpha=0.5)
            p.line(trail, width=4, color="#ffffff")
            p.star(x, y, r, p.gradient("#ffffff", "#8fe0ff"), inner=0.48, outline=4)

    def siphon(p):
        p.shape("-8,-44! 16,-10 24,18 -6,44 -37,18 -30,-10", p.gradient("#b4ecff", "#2479dc"))
        p.shine(-22, 18, 4, 11, turn=-20, alpha=0.8)
        p.rope("-2,20 26,12 36,-14", width=8, color="#fff1a0")
        p.shape("19,-14! 36,-42! 53,-14!", flat("#fff1a0"))

    def devour(p):
        p.oval(0, 0, 47, 42, p.gradient("#c0305a", "#4a0c2a"))
        p.shape("-22,34! -14,16 0,14! 14,16 22,34! 0,40", flat("#ff8aa0"), outline=3)
        p.shape(
            "-42,-18! -30,2! -22,-22! -11,-2! 0,-26! 11,-2! 22,-22! 30,2! 42,-18! 24,-36 0,-42 "
            "-24,-36",
            WHITE,
            outline=4,
        )
        for side in (-1, 1):
            p.shape("40,22! 30,10! 22,36!", WHITE, stretch=side, outline=4)

    def warcry(p):
        p.shape("-46,14! -14,-1 8,-30! 26,30! -10,26 -42,30!", p.gradient("#ffe8a6", "#e0a038"))
        p.oval(17, 0, 10, 32, flat("#87491b"), turn=-17)
        p.line("-23,10 -19,22", width=7, color="#d6352a")
        for sound in ("32,-26 44,-40", "38,-7 52,-11", "40,13 51,19"):
            p.line(sound, width=6, color="#ffffff")

    def regrowth(p):
        p.rope("0,36 0,-2", width=5, color="#b6f06a", outline=4)
        p.shape("-34,46! 0,32 34,46!", WOOD)
        p.stamp("leaf", -2, 14, 56, "#b8f07a", turn=-56, stretch=1.2)
        p.stamp("leaf", 2, 2, 62, "#b8f07a", turn=42, stretch=1.2)
        p.twinkle(-24, -38, 12)
        p.twinkle(38, 20, 11)

    icon("strike", "#e0553e", lambda p: sword(p, -14, 18, size=1.08, turn=42))
    icon("heavystrike", "#c8403a", heavy)
    icon("flurry", "#f08a2e", lambda p: [slash(p, x, x * 0.4, size=0.95) for x in (-24, 0, 24)])
    icon("guard", "#4a6ab0", guard)
    icon("mend", "#3fa84a", mend)
    icon("greatermend", "#2fa87a", greater)
    icon("spark", "#3a5ad0", spark)
    icon("fireball", "#a82e2e", fireball)
    icon("vinewhip", "#8a6a3a", vine)
    icon("tidalburst", "#2a4a9a", tide)
    icon("shadowbite", "#4a2a7a", bite)
    icon("gearshot", "#4a6a7a", gearshot)
    icon("warp", "#8a3ad0", warp)
    icon("poisoncloud", "#5a3a8a", cloud)
    icon("stun", "#c87a2a", stun)
    icon("rally", "#3a7ac8", rally)
    icon("weaken", "#6a4a8a", weaken)
    icon("ward", "#3a3ab0", ward)
    icon("lifesteal", "#6a1f4a", steal)
    icon("meteor", "#3a2a5a", meteor)
    icon("lullaby", "#4a44b0", lullaby)
    icon("hush", "#53679a", hush)
    icon("veil", "#2f9aa8", veil)
    icon("rekindle", "#f59a2c", rekindle)
    icon("bloodrush", "#8a1f2a", bloodrush)
    icon("starfall", "#2a3aa8", starfall)
    icon("siphon", "#6a3ab8", siphon)
    icon("devour", "#44286f", devour)
    icon("warcry", "#c8582a", warcry)
    icon("regrowth", "#3f9a3a", regrowth)


# -- items ----------------------------------------------------------------------------------------


def scroll(p, paper, seal, mark=None):
    p.shape("-34,-40! 34,-40! 30,0 34,40! -34,40! -30,0", paper)
    for y in (-44, 40):
        p.rect(-46, y - 9, 92, 18, dark(paper, 0.12), corner=9)
        for x in (-50, 42):
            p.rect(x - 2, y - 6, 12, 12, seal, corner=4, outline=4)
    for y in (-20, -8):
        p.line(curve_points((-20, y), (20, y)), width=4, color=dark(paper, 0.45))
    if mark:
        p.star(0, 18, 20, mark)
    else:
        p.line("-20,4 6,4", width=4, color=dark(paper, 0.45))
        p.circle(10, 20, 12, seal, outline=4)


def seed(p, name):
    p.shape("0,-40 -8,-56 6,-62", outline=6, closed=False)
    p.shape("0,-46! -38,-22 -42,18 -20,48 0,54 20,48 42,18 38,-22", ELEMENTS[name])
    p.shine(-20, -10, 7, 16, turn=24, alpha=0.5)
    emblem(p, name, 2, 10, size=0.8)


def materials():
    for i, (name, color) in enumerate(ELEMENTS.items()):
        if name == "none":
            continue
        p = Icon()
        seed(p, name)
        p.write("materials", "material%d" % i)
        p = Icon()
        p.rays(color, strength=0.6)
        p.stamp("leaf", -6, 40, 40, "#5fb04a", turn=-120, stretch=1.2)
        p.stamp("leaf", 6, 40, 40, "#5fb04a", turn=120, stretch=1.2)
        for turn in range(0, 360, 60):
            p.stamp(
                "petal",
                0,
                0,
                58,
                light(color, 0.15) if turn % 120 else color,
                turn=turn,
                stretch=1.15,
            )
        p.circle(0, 0, 24, GOLD)
        emblem(p, name, 0, 0, size=0.52, outline=3)
        p.write("materials", "material%d" % (i + 10))
    for i, paper, seal, mark in (
        (21, "#f6e2b4", "#d8483a", None),
        (22, "#ffe9a8", "#7a4ad8", "#ffb03a"),
    ):
        p = Icon()
        if mark:
            p.rays(mark)
        scroll(p, paper, seal, mark)
        p.write("materials", "material%d" % i)


def berries(p):
    p.stamp("leaf", 0, -20, 44, "#7ccf4f", turn=-62, stretch=1.3)
    p.stamp("leaf", 0, -20, 44, "#8fe05a", turn=58, stretch=1.3)
    for x, y, r, c in ((-22, 8, 25, "#e0436a"), (24, 6, 25, "#e0436a"), (0, 30, 26, "#ff5a7f")):
        p.circle(x, y, r, c)
        p.shine(x - r * 0.35, y - r * 0.4, r * 0.25, r * 0.16, turn=-30, alpha=0.7)


def cake(p):
    p.oval(0, 40, 56, 14, "#e8ecf6")
    p.shape("-42,-6! 42,-6! 40,36 0,44 -40,36", "#e8a04a")
    p.shape("-46,-8 -30,-30 0,-36 30,-30 46,-8 38,8 28,2 18,18 6,4 -8,22 -20,4 -32,12", "#ffcf3c")
    p.shape("-8,-34 -2,-50 12,-52 14,-38", "#ff5a6a", outline=4)
    p.shine(-22, -18, 10, 5, turn=-20, alpha=0.7)


def feast(p):
    p.rays(GOLD)
    p.oval(0, 36, 60, 17, p.gradient("#ffffff", GOLD))
    p.shape("-44,30 -46,-2 -20,-24 14,-22 40,-4 44,28 0,38", "#d8803a")
    p.shine(-18, -4, 15, 8, turn=-26, alpha=0.5)
    p.line("34,2 52,-22", width=16)
    p.line("34,2 52,-22", width=7, color="#fff0d8")
    p.circle(54, -26, 8, "#fff0d8", outline=4)
    p.shape("-20,-30! -24,-50! -11,-41! 0,-56! 11,-41! 24,-50! 20,-30!", GOLD)
    for x, c in ((-40, "#8fe05a"), (-26, "#ff6a5a"), (30, "#8fe05a")):
        p.circle(x, 32, 9, c, outline=4)


def bag(p):
    p.shape("-20,-24 -46,10 -44,42 0,54 44,42 46,10 20,-24", "#c8684a")
    p.shape("-22,-22! -32,-50 -12,-42 0,-54 12,-42 32,-50 22,-22! 0,-16", "#e08a5a")
    p.line("-24,-22 0,-15 24,-22", width=12)
    p.line("-24,-22 0,-15 24,-22", width=5, color=GOLD)
    p.star(0, 18, 18, flat("#fff1a0"), outline=4)


def chest(p, body, edge, glow=None, lock=GOLD):
    if glow:
        p.rays(glow)
    p.shape("-52,-6! 52,-6! 48,46! -48,46!", p.gradient(body, dark(body, 0.35)))
    p.shape("-54,-6! -52,-34 -30,-48! 30,-48! 52,-34 54,-6!", body)
    for x in (-38, 28):
        p.shape(corners((x, -46), (x + 12, -46), (x + 11, 46), (x, 46)), edge, outline=4)
    p.shape("-56,-12! 56,-12! 55,2! -55,2!", edge)
    p.shape("-13,-16! 13,-16! 13,8 0,18 -13,8", lock)
    p.circle(0, -3, 4, flat(p.ink), outline=0)
    p.line("0,-2 0,6", width=4)
    p.shine(-6, -38, 16, 4, alpha=0.4)


def crate(p):
    p.rays("#ff6a4a", strength=0.5)
    p.shape("-48,-34! 48,-34! 48,48! -48,48!", WOOD)
    for x in (-16, 16):
        p.line(curve_points((x, -30), (x, 44)), width=4)
    p.shape("-54,-42! 54,-42! 54,-24! -54,-24!", LEATHER)
    p.shape("-54,34! 54,34! 54,52! -54,52!", LEATHER)
    shield(p, 0, 4, size=0.6, color="#e0483e")
    p.star(0, 2, 13, flat("#fff1a0"), outline=3)


def cart(p):
    for x, y in ((-34, -18), (34, -18), (-17, -27), (18, -28), (0, -18)):
        coin(p, x, y, 16)
    coin(p, 0, -40, 18, color=GOLD, sign="paw")
    p.shape("-54,-10! 54,-10! 44,36! -44,36!", p.gradient(light(WOOD, 0.15), dark(WOOD, 0.3)))
    for y in (10, 23):
        p.line(curve_points((-46, y), (46, y)), width=2.5, color=dark(WOOD, 0.5))
    p.shape("-58,-15! 58,-15! 56,-2! -56,-2!", "#8a94a8")
    for x in (-28, 28):
        p.circle(x, 40, 17, LEATHER)
        p.circle(x, 40, 6, GOLD, outline=3)
    p.twinkle(-44, -44, 10)
    p.twinkle(42, -48, 7)


def pouch(p):
    for x, y in ((-13, -36), (13, -38)):
        coin(p, x, y, 14)
    p.shape("-18,-14 -40,16 -38,44 0,54 38,44 40,16 18,-14", "#8a5ad0")
    p.shape("-20,-12! -32,-34! -14,-28 0,-32 14,-28 32,-34! 20,-12! 0,-8", "#a87ae8")
    p.rope("-21,-12 0,-7 21,-12", width=5, color=GOLD, outline=3.5)
    coin(p, 0, 22, 18, color=GOLD, sign="paw")
    coin(p, 42, 44, 12)


def small(p, x, y, size, turn, draw, *more):
    """Draws a smaller drawing inside another one."""
    p.raw(
        '<g transform="translate(%d %d) rotate(%d) scale(%s)" stroke-width="8">'
        % (x, y, turn, size)
    )
    draw(p, *more)
    p.raw("</g>")


def bow(p, x, y, color):
    for side in (-1, 1):
        p.shape(
            "2,2! 11,9 22,23! 14,22! 10,29! 0,11",
            dark(color, 0.2),
            at=(x, y),
            stretch=side,
            outline=4,
        )
        p.shape("0,0! 15,-15 30,-14 30,10 15,11", color, at=(x, y), stretch=side, outline=4)
        p.line("9,-1 20,-4", at=(x, y), stretch=side, width=3, color=dark(color, 0.45))
    p.circle(x, y, 7.5, light(color, 0.2), outline=4)


def basket(p):
    p.rope("-44,14 -43,-24 -26,-42 0,-46 26,-42 43,-24 44,14", width=7, color=WOOD, outline=4)
    small(p, -21, -6, 0.5, -16, scroll, "#f6e2b4", "#d8483a")
    p.star(23, -5, 20, p.gradient("#d6ffb0", "#6fe06a", "#1f9a4a"), inner=0.56, turn=12, outline=4)
    coin(p, 2, 5, 17, color=GOLD, sign="paw")
    p.shape(
        "-47,18! 47,18! 38,50 32,56! -32,56! -38,50",
        p.gradient(light(WOOD, 0.25), WOOD, dark(WOOD, 0.35)),
    )
    for y, side in ((31, 43), (43, 40)):
        p.line(curve_points((-side, y), (0, y + 3), (side, y)), width=3, color=dark(WOOD, 0.5))
    for x in range(-3, 4):
        p.line(curve_points((x * 12, 22), (x * 10, 53)), width=3, color=dark(WOOD, 0.5))
    p.shape("-53,9! 53,9! 51,22! -51,22!", "#d89a5a")
    for x in range(-40, 41, 10):
        p.line(curve_points((x - 3, 19), (x + 3, 12)), width=3, color=dark(WOOD, 0.35))
    bow(p, 0, -45, "#e8485a")


def seeds(p):
    """Draws a box with one seed of each element."""
    for x, y, name in (
        (-35, -25, "anomaly"),
        (35, -25, "tech"),
        (0, -29, "mystic"),
        (-36, 10, "martial"),
        (36, 10, "dark"),
        (0, 8, "mundane"),
    ):
        small(p, x, y, 0.48, x // 4, seed, name)
    p.shape("-56,28! 56,28! 51,58! -51,58!", p.gradient(light(WOOD, 0.15), dark(WOOD, 0.3)))
    p.line("-50,47 50,47", width=3, color=dark(WOOD, 0.5))
    p.shape("-60,24! 60,24! 59,36! -59,36!", LEATHER)


def handful(p):
    ice, iris, glove = "#5fe4ff", "#8f9cff", "#d08a5c"
    for x, y, r, color in (
        (-15, -9, 19, iris),
        (35, -13, 18, iris),
        (10, -27, 22, ice),
        (-4, 9, 20, ice),
        (32, 7, 18, ice),
        (14, 9, 21, iris),
    ):
        diamond(p, x, y, r, color, outline=3)
    p.shape(
        "-46,12! -28,20 -8,25 18,24 36,14 49,-7 58,-9 61,2 54,24 38,42 10,51 -24,50 -46,46!",
        p.gradient(glove, glove, glove, dark(glove, 0.35)),
    )
    for crease in ("42,24 52,14", "36,35 47,27"):
        p.line(crease, width=3.5)
    p.shape(
        "-32,22 -22,10 -10,0 1,-1 3,8 -5,18 -10,30 -20,38", flat(glove), outline=4, closed=False
    )
    p.shine(-10, 7, 7, 3, turn=-42, alpha=0.4)
    p.shape("-60,8! -46,4! -40,51! -56,56!", "#5f8af8")
    p.shape("-48,3! -38,2! -32,51! -42,54!", GOLD, outline=4)
    p.twinkle(-26, -34, 11)


def consumables():
    for i, draw in enumerate((berries, cake, feast)):
        p = Icon()
        draw(p)
        p.write("consumables", "consumable%d" % (i + 1))
    bags = (
        bag,
        lambda p: chest(p, "#b0703c", "#8a94a8"),
        lambda p: chest(p, "#b8c6de", "#5a78b8", "#c8dcff"),
        lambda p: chest(p, "#ffc23c", "#e0483e", "#ffd84a", "#7fe0ff"),
        crate,
    )
    for i, draw in enumerate(bags):
        p = Icon()
        draw(p)
        p.write("grabbag", "grabbag%d" % (i + 1))
    for name, draw in (
        ("goldPouch", pouch),
        ("goldCart", cart),
        ("basket", basket),
        ("seeds", seeds),
        ("gemHandful", handful),
    ):
        p = Icon()
        draw(p)
        p.write("grabbag", name)


# -- equipment, with three grades of each type ----------------------------------------------------

METALS = (
    ("#c3cfe2", "#b98a5a", "#7fb0e0"),
    ("#8fd0ff", "#e8ecf6", "#b06aff"),
    ("#ffd24a", "#ff6a4a", "#ff4f8a"),
)


def equipment_sword(p, grade, metal, trim, gem):
    sword(p, -18, 22, size=1.16, turn=42, blade=metal, hilt=trim)
    if grade:
        p.circle(-18, 22, 7, gem, outline=3.5)
    if grade == 2:
        p.shape("-22,-6! -40,-20 -34,2! -20,6!", trim, at=(-18, 22), size=1.1, turn=42, outline=4)
        p.shape("22,-6! 40,-20 34,2! 20,6!", trim, at=(-18, 22), size=1.1, turn=42, outline=4)


def equipment_staff(p, grade, metal, trim, gem):
    p.line("-38,52 20,-24", width=17)
    p.line("-38,52 20,-24", width=8, color=WOOD if grade < 2 else "#7a4ad8")
    if grade:
        p.shape("2,-12! -2,-42 22,-60! 14,-38 24,-24 40,-16 60,-24! 44,0 12,2!", metal)
    else:
        p.shape("6,-8 4,-34 24,-50 46,-38 40,-16 20,-4", trim)
    p.circle(28, -34, 15 + grade * 2, gem)
    p.shine(23, -40, 5, 3, turn=-30, alpha=0.8)


def equipment_claw(p, grade, metal, trim, gem):
    for i, x in enumerate((-28, 0, 28)):
        high = 70 + 6 * grade - (8 if i != 1 else 0)
        p.shape(
            "-14,0! -26,-46 12,-100! 8,-50 16,0!",
            p.gradient("#ffffff", metal),
            at=(x, 18),
            size=high / 100,
            turn=(i - 1) * 12 - 2,
        )
    p.shape("-42,18 -38,2 0,-4 38,2 42,18 32,34 24,54! -24,54! -32,34", trim if grade else LEATHER)
    p.line("-37,18 0,11 37,18", width=4)
    p.circle(0, 34, 10, gem)


def equipment_plate(p, grade, metal, trim, gem):
    p.shape(
        "-30,-46! -14,-36 14,-36 30,-46! 54,-30! 44,0! 38,-4! 36,44 0,54 -36,44 -38,-4! -44,0! "
        "-54,-30!",
        metal,
    )
    p.line("0,-34 0,52", width=4)
    p.shape("-37,22! 37,22! 36,36! -36,36!", trim, outline=4)
    if grade:
        p.shape("-54,-30! -34,-52! -22,-38! -40,-6!", trim)
        p.shape("54,-30! 34,-52! 22,-38! 40,-6!", trim)
    p.circle(0, -6, 12, gem)
    if grade == 2:
        p.star(0, -6, 22, trim, tips=8, inner=0.62, outline=4)
        p.circle(0, -6, 10, gem, outline=3)


def equipment_robe(p, grade, metal, trim, gem):
    cloth = ("#5f8ad0", "#3aa8a0", "#8a3ac8")[grade]
    p.shape(
        "-20,-50 0,-42 20,-50! 50,-26! 58,10! 38,16! 34,2! 44,52! 0,56 -44,52! -34,2! -38,16! "
        "-58,10! -50,-26!",
        cloth,
    )
    p.shape("-12,-46! 12,-46! 0,-20!", "#fff0d8", outline=4)
    p.shape("-6,-22! 6,-22! 11,53! -11,53!", trim if grade else metal, outline=4)
    p.shape("-34,0! 34,0! 35,11! -35,11!", metal if grade else LEATHER, outline=4)
    p.circle(0, 5, 9, gem, outline=4)
    if grade == 2:
        for x, y in ((-26, 34), (26, 34), (-34, -16), (34, -16)):
            p.twinkle(x, y, 8, "#ffe9a8")


def equipment_hide(p, grade, metal, trim, gem):
    fur = ("#b0784a", "#8a96b0", "#e0603a")[grade]
    p.shape(
        "-18,-50! -8,-34! 8,-34! 18,-50! 44,-44! 54,-12! 38,-8! 34,26! 44,50! 22,42! 10,56! 0,42! "
        "-12,56! -22,42! -44,50! -34,26! -38,-8! -54,-12! -44,-44!",
        fur,
    )
    p.shape(
        "-18,-50 -34,-44 -30,-28 -14,-24 0,-32 14,-24 30,-28 34,-44 18,-50! 8,-34! -8,-34!",
        "#fff0d8",
        outline=4,
    )
    p.line("-24,0 24,12", width=5, color=LEATHER)
    p.line("-24,14 24,-2", width=5, color=LEATHER)
    p.stamp("fang", -2, 6, 26, "#fff6df", stretch=1.1, outline=3.5)
    if grade:
        p.circle(0, 4, 9, gem, outline=4)


def equipment_ring(p, grade, metal, trim, gem):
    p.ring(0, 14, 32, width=12, color=light(metal, 0.1))
    p.line("-27,2 -18,-10", width=5, color="#ffffff", alpha=0.8)
    diamond(p, 0, -28, 22 + 4 * grade, gem)
    if grade:
        for side in (-1, 1):
            p.circle(26 * side, -16, 9, trim, outline=4)
    if grade == 2:
        p.twinkle(-34, -44, 12)
        p.twinkle(36, -40, 10)


def equipment_charm(p, grade, metal, trim, gem):
    p.line("-38,-54 -30,-18 0,-4 30,-18 38,-54", width=13)
    p.line("-38,-54 -30,-18 0,-4 30,-18 38,-54", width=5, color=metal if grade else LEATHER)
    if grade == 0:
        p.stamp("fang", 0, -4, 60, "#fff6df", stretch=1.2)
        p.shape("-14,-10! 14,-10! 12,4! -12,4!", metal)
    else:
        p.star(0, 22, 36, metal, tips=6 + 2 * grade, inner=0.66)
        p.circle(0, 22, 16, gem)
        p.shine(-5, 16, 5, 3, turn=-30, alpha=0.8)
    p.circle(0, -8, 6, trim, outline=4)


EQUIPMENT = (
    ("sword", equipment_sword),
    ("staff", equipment_staff),
    ("claw", equipment_claw),
    ("plate", equipment_plate),
    ("robe", equipment_robe),
    ("hide", equipment_hide),
    ("ring", equipment_ring),
    ("charm", equipment_charm),
)


def equipment():
    number = 0
    for name, draw in EQUIPMENT:
        for grade, metals in enumerate(METALS):
            number += 1
            p = Icon()
            if grade:
                p.rays(metals[2], strength=0.25 * grade)
            draw(p, grade, *metals)
            p.write("equipment", "equipment%d" % number)
        p = Icon()
        medal(p, "#5f6f9c", radius=54)
        p.raw('<g transform="scale(.66)">')
        draw(p, 0, "#e8f0ff", "#c8d4ea", "#8fb8f0")
        p.raw("</g>")
        p.write("equipment/subtype", name)
    sets = (
        ("#e0483e", lambda p: p.stamp("flame", 0, 30, 66, "#ff9a2e", stretch=1.1)),
        ("#2a7ad0", lambda p: p.stamp("drop", 0, 28, 62, "#8fe4ff", stretch=1.1)),
        ("#4a9a3a", lambda p: heart(p, 0, 0, size=0.66, color="#ff8a5a")),
    )
    for i, (color, draw) in enumerate(sets):
        p = Icon()
        shield(p, 0, 0, size=1.05, color=color)
        draw(p)
        p.write("equipment/set", "set%d" % (i + 1))


# -- gems -----------------------------------------------------------------------------------------

CUTS = (
    ("ruby", "#ff3f5a", "-24,-42! 24,-42! 46,0! 24,42! -24,42! -46,0!"),
    ("sapphire", "#3a7aff", "0,-48 34,-34 46,0 34,34 0,48 -34,34 -46,0 -34,-34"),
    ("emerald", "#2fc46a", "-26,-46! 26,-46! 40,-32! 40,32! 26,46! -26,46! -40,32! -40,-32!"),
    ("topaz", "#ffb42e", "0,-48! 46,34! 34,44! -34,44! -46,34!"),
    ("amethyst", "#a85af0", "0,-54! 28,-14 36,14 20,42 0,48 -20,42 -36,14 -28,-14"),
    ("opal", "#bfe8f0", "0,-46! 33,-33! 46,0! 33,33! 0,46! -33,33! -46,0! -33,-33!"),
)


def gem(p, color, cut, size):
    p.shape(cut, p.gradient(light(color, 0.55), color, dark(color, 0.45)), size=size)
    inner = transform(cut, 0, -2 * size, size=size * 0.6)
    p.shape(inner, light(color, 0.3), outline=0)
    edge, core = transform(cut, size=size).split(), inner.split()
    for i, (a, b) in enumerate(zip(edge, core)):
        if a.endswith("!"):
            p.line("%s %s" % (a, b), width=2.5, color="#ffffff", alpha=0.55)
    p.shape("-22,-16! -8,-24! 8,-24! -18,6!", WHITE, at=(0, -2), size=size, outline=0, alpha=0.65)
    if color == "#bfe8f0":
        for x, y, c in ((10, 8, "#ff9fd0"), (-10, 12, "#a8ffb8"), (4, -10, "#ffe08a")):
            p.oval(
                x * size, y * size, 10 * size, 7 * size, p.halo(c, strength=0.9), turn=20, outline=0
            )


def gems():
    for kind, (name, color, cut) in enumerate(CUTS):
        for grade, size in enumerate((0.72, 0.94, 1.14)):
            p = Icon()
            if grade:
                p.rays(color, strength=0.3 * grade)
            gem(p, color, cut, size)
            if grade == 2:
                p.twinkle(-42, -42, 14)
                p.twinkle(46, 34, 11)
            p.write("gems", "gem%d" % (kind * 3 + grade + 1))
        p = Icon()
        medal(p, "#4a5a8a", radius=54)
        gem(p, color, cut, 0.72)
        p.write("gems/subtype", name)


# -- the rest -------------------------------------------------------------------------------------


def feather_pen(p, x, y, size, turn):
    p.shape("-2,40! -20,0 -10,-46 16,-62! 20,-20 8,18", "#8fd0ff", at=(x, y), size=size, turn=turn)
    p.line("0,54 4,10 10,-40", at=(x, y), size=size, turn=turn, width=4)


def others():
    def icon(folder, name, draw):
        p = Icon()
        draw(p)
        p.write(folder, name)

    def potion(color, sign):
        def draw(p):
            p.rays(color, strength=0.6)
            bottle(p, color, stretch=1.12)
            sign(p)

        return draw

    icon(
        "timedmodifier",
        "timedmodifier1",
        potion("#6fd86a", lambda p: p.star(0, 26, 17, flat("#fff6c8"), outline=3)),
    )
    icon("timedmodifier", "timedmodifier2", potion("#ffb42e", lambda p: coin(p, 0, 26, 15)))

    def clover(p):
        for turn in (0, 90, 180, 270):
            p.shape(
                "0,0! -11,-8 -9,-20 0,-15! 9,-20 11,-8",
                flat("#e8ffc8"),
                at=(0, 26),
                size=0.95,
                turn=turn,
                outline=2.5,
            )

    icon("timedmodifier", "timedmodifier3", potion("#4ab8a0", clover))

    def rename(again):
        def draw(p):
            p.shape(
                "-52,-12! -34,-32! 50,-32! 50,34! -34,34! -52,14!",
                "#ffcf8a" if not again else "#c8b4ff",
            )
            p.circle(-32, 1, 7, flat(p.ink), outline=0)
            p.line("-14,-8 30,-8", width=5, color="#7a5a4a")
            p.line("-14,10 14,10", width=5, color="#7a5a4a")
            feather_pen(p, 24, 0, 0.82, 24)
            if again:
                p.star(-30, 38, 16, GOLD)

        return draw

    icon("services", "service1", rename(False))
    icon("services", "service2", rename(True))

    def refill(draw_inside, color):
        def draw(p):
            p.rays(color, strength=0.6)
            p.ring(0, 0, 44, width=9, color=color)
            p.shape("28,-56! 56,-30! 24,-18!", color)
            draw_inside(p)

        return draw

    icon(
        "services",
        "service3",
        refill(lambda p: p.stamp("bolt", -2, 32, 66, "#ffe14a", stretch=1.3), "#ffb42e"),
    )
    icon(
        "services",
        "service4",
        refill(lambda p: coin(p, 0, 0, 26, color="#b97dff", sign="star"), "#a86bf0"),
    )

    def small_ticket(p):
        p.raw('<g transform="scale(.62)">')
        ticket(p, 0, 0, turn=-14, color="#ffb03a")
        p.star(-12, 4, 14, flat("#fff4c8"), outline=3)
        p.raw("</g>")

    icon("services", "service5", refill(small_ticket, "#ff7a4d"))

    def pile(p):
        p.rays(GOLD)
        for x, y in ((-36, 34), (0, 38), (36, 34), (-20, 14), (20, 14), (0, -8)):
            coin(p, x, y, 23, color=GOLD, sign="paw" if (x, y) == (0, -8) else None)
        p.twinkle(-34, -22, 13)
        p.twinkle(36, -16, 10)

    icon("services", "Gold2", pile)

    def trophy(p):
        for side in (-1, 1):
            p.line("-30,-38 -54,-34 -48,-4 -22,2", stretch=side, width=17)
            p.line("-30,-38 -54,-34 -48,-4 -22,2", stretch=side, width=7, color=GOLD)
        p.shape("-34,-52! 34,-52! 30,-10 10,14! 10,28! -10,28! -10,14! -30,-10", GOLD)
        p.shape("-28,28! 28,28! 34,52! -34,52!", "#8a5a9c")
        p.star(0, -22, 17, flat("#fff6c8"), outline=4)

    def paw(p):
        medal(p, "#6fc86a")
        p.oval(0, 14, 21, 17, WHITE, outline=4)
        for x, y in ((-28, -6), (-10, -24), (11, -24), (28, -6)):
            p.oval(x, y, 9, 12, WHITE, outline=4)

    def fusion(p):
        p.circle(-20, 0, 36, p.halo("#ff6a8a", strength=0.9), outline=0)
        p.circle(20, 0, 36, p.halo("#5ab8ff", strength=0.9), outline=0)
        p.circle(-22, 0, 29, "#ff6a8a")
        p.circle(22, 0, 29, "#5ab8ff")
        p.star(0, 0, 30, flat("#fff6c8"), tips=8, inner=0.5)

    def summon(p):
        p.rays("#c86bff", strength=0.9)
        p.stamp("crystal", -26, 46, 66, p.gradient("#ffd0ff", "#b05af0"), turn=-20)
        p.stamp("crystal", 26, 46, 66, p.gradient("#d0e8ff", "#5a7af0"), turn=20)
        p.stamp("crystal", 0, 52, 108, p.gradient("#ffffff", "#d88aff", "#7a3ad8"))
        p.twinkle(0, -16, 16)

    def shop(p):
        p.line("-20,-16 -16,-48 16,-48 20,-16", width=14)
        p.line("-20,-16 -16,-48 16,-48 20,-16", width=5, color="#fff0d8")
        p.shape("-44,-20! 44,-20! 50,48 0,54 -50,48", "#ff8a4a")
        coin(p, 0, 18, 21, color=GOLD, sign="star")

    def guild(p):
        p.rect(-50, -54, 100, 13, WOOD, corner=6)
        p.shape("-38,-42! 38,-42! 38,34! 0,56! -38,34!", "#4a6ae0")
        p.shape("-26,-42! 26,-42! 26,26! 0,42! -26,26!", "#5f8af8", outline=4)
        p.star(0, -2, 24, GOLD)

    def quest(p):
        scroll(p, "#f6e2b4", "#d8483a")
        p.shape("-9,-22! 9,-22! 6,14! -6,14!", "#ff7a2e")
        p.circle(0, 26, 7, "#ff7a2e", outline=4)

    for name, draw in (
        ("trophy", trophy),
        ("star", lambda p: p.star(0, 2, 58, p.gradient("#fff6b0", GOLD, "#e08a1e"), inner=0.54)),
        ("paw", paw),
        ("heart", lambda p: heart(p, 0, 0, size=1.25, color="#ff5a7a")),
    ):
        icon("achievements", name, draw)

    def training(p):
        p.line("-38,0 38,0", width=18)
        p.line("-38,0 38,0", width=8, color=STEEL)
        for side in (-1, 1):
            p.rect(30 * side - 9, -32, 18, 64, "#e0603a", corner=6)
            p.rect(48 * side - 8, -22, 16, 44, "#e88a4a", corner=6)

    def hard(p):
        medal(p, "#f57c18")
        for side in (-1, 1):
            sword(p, -22 * side, 22, size=0.9, turn=42 * side)

    def heroic(p):
        medal(p, "#f0503f")
        emblem(p, "dark")

    for name, draw in (
        ("quest", quest),
        ("fusion", fusion),
        ("training", training),
        ("summon", summon),
        ("shop", shop),
        ("guild", guild),
        ("trophy", trophy),
        ("hard", hard),
        ("heroic", heroic),
    ):
        icon("jobs", name, draw)


def make():
    for draw in (
        elements,
        rarities,
        currencies,
        skills,
        materials,
        consumables,
        equipment,
        gems,
        others,
    ):
        draw()


if __name__ == "__main__":
    make()
