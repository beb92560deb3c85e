"""Draws the icons for elements, currencies, skills, items and other things that are shown in a
small square."""

import math
from typing import NamedTuple

from draw import Pen, corners, curve_points, dark, flat, light, read_points, save, transform

GOLD, STEEL, WOOD, LEATHER = "#ffc23c", "#c3cfe2", "#a8693a", "#b97a4c"
PAPER, RED_SEAL = "#f6e2b4", "#d8483a"
PALE_GOLD = flat("#fff4c8")
WHITE = flat("#ffffff")

ELEMENTS = {
    "none": "#9aa3b8",
    "anomaly": "#c86bff",
    "martial": "#ff7a4d",
    "mundane": "#7ed957",
    "mystic": "#5aa8ff",
    "tech": "#ffc93c",
    "dark": "#8c7bb8",
}

# Sizes in pixels of pictures that are also shown large, in the shop, the item windows or the quest
# board. All others have 128.
SHOWN_LARGE = {
    "achievements/thumbnail": 256,
    "consumables/thumbnail": 256,
    "currency/thumbnail": 256,
    "equipment/thumbnail": 256,
    "gems/thumbnail": 256,
    "grabbag/thumbnail": 256,
    "jobs/thumbnail": 384,
    "materials/icon": 256,
    "materials/thumbnail": 256,
    "services/thumbnail": 256,
}


class Icon(Pen):
    """A square of 128 units around the origin."""

    def ring(self, x, y, radius, *, width, color):
        self.circle(x, y, radius, outline=width + 2 * self.outline)
        self.circle(x, y, radius, outline=width, ink=color)

    def twinkle(self, x, y, radius, color="#ffffff"):
        """Draws a small star that looks like a reflection."""
        self.star(x, y, radius, flat(color), tips=4, inner=0.3, outline=0)

    def rays(self, color, strength=0.7):
        """Draws a glow behind the icon."""
        self.circle(0, 0, 62, self.halo(color, strength=strength), outline=0)

    def write(self, folder, name):
        for size in ("thumbnail", "icon"):
            pixels = SHOWN_LARGE.get("%s/%s" % (folder, size), 128)
            picture = self.picture(pixels, pixels, "-64 -64 128 128")
            save("images/%s/%s/%s.svg" % (folder, size, name), picture)


def write_icons(folder, drawings):
    """Writes icons. `drawings` are functions by the names of the files."""
    for name, draw in drawings.items():
        p = Icon()
        draw(p)
        p.write(folder, name)


# -- emblems --------------------------------------------------------------------------------------


def emblem(p, element, x=0, y=0, *, size=1, fill=WHITE, outline=4):
    """Draws the emblem of an element, which is about 56 units wide."""
    place = {"at": (x, y), "size": size}
    look = {"fill": fill, "outline": outline}
    if element == "anomaly":
        spiral = "2,2 10,-4 6,-14 -8,-14 -17,0 -10,18 10,20 25,4 20,-20"
        p.line(spiral, 9 * size + 2 * outline, **place)
        p.line(spiral, 9 * size, p.paint(fill), **place)
    elif element == "martial":
        sword = (
            "-4,6! -5,-26! 0,-34! 5,-26! 4,6! 12,6! 12,13! 4,13! 4,26! -4,26! -4,13! -12,13! -12,6!"
        )
        p.shape(sword, turn=-42, **place, **look)
        p.shape(sword, turn=42, **place, **look)
    elif element == "mundane":
        p.shape("-22,20! -24,-10 -4,-26 26,-26! 26,6 8,24 -14,18 -22,26!", **place, **look)  # leaf
        p.line("-16,16 0,2 14,-14", 4 * size, **place)
    elif element == "mystic":
        moon = "12,-28 -14,-22 -26,2 -14,24 12,28! -4,14 -4,-14 12,-28!"
        p.shape(moon, **place, **look)
        p.star(x + 14 * size, y, 13 * size, tips=4, inner=0.42, **look)
    elif element == "tech":
        p.gear(x, y, 29 * size, hole=0.34, **look)
    elif element == "dark":
        skull = "-24,-4 -18,-24 0,-30 18,-24 24,-4 18,10! 12,12! 12,24! -12,24! -12,12! -18,10!"
        p.shape(skull, **place, **look)
        for side in (-1, 1):
            eye_x, eye_y = x + 9 * side * size, y - 4 * size
            p.oval(eye_x, eye_y, 6.5 * size, 7.5 * size, flat(p.ink), outline=0)
        p.line("-4,24! -4,16!", 3.5 * size, **place)
        p.line("4,24! 4,16!", 3.5 * size, **place)
    else:
        p.shape("0,-26! 22,0! 0,26! -22,0!", **place, **look)


def medal(p, color, radius=50):
    """Draws a round plate, on which an emblem can be drawn."""
    p.circle(0, 0, radius + 5, p.gradient(light(color, 0.7), color, dark(color, 0.5)))
    p.circle(0, 0, radius - 4, dark(color, 0.12), outline=3)
    p.shine(-radius * 0.36, -radius * 0.5, radius * 0.34, radius * 0.16, turn=-32, alpha=0.4)


def book(p, color):
    p.shape("-42,-50! 40,-50 48,-42 48,46! -42,46!", color)  # cover
    p.shape("-42,46! -50,38 -42,32! 46,32! 46,46!", "#fff6df")  # pages
    p.shape("-50,38! -50,-44 -42,-50! -34,-50! -34,32! -44,32!", dark(color, 0.3))  # spine


def make_elements():
    """Draws the emblem of each element on a medal, a book and an arrow."""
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
        arrow = "0,-58! 50,-10! 26,-10! 26,50! -26,50! -26,-10! -50,-10!"
        p.shape(arrow, p.gradient(light(color, 0.6), color, dark(color, 0.3)))
        emblem(p, name, 0, 12, size=0.74)
        p.write("elementalboosts", name)


# The colours of the grades, and the places of their stars as (x, y, radius).
RARITIES = (
    ("#b7c0d8", ((0, 0, 54),)),
    ("#69d36b", ((-27, 8, 33), (27, -8, 33))),
    ("#5aa8ff", ((0, -24, 31), (-30, 24, 31), (30, 24, 31))),
    ("#c86bff", ((-28, -26, 28), (28, -26, 28), (-28, 28, 28), (28, 28, 28))),
    ("#ffb03a", ((0, 0, 27), (-36, -30, 24), (36, -30, 24), (-32, 34, 24), (32, 34, 24))),
    (
        "#ff5d5d",
        ((0, -36, 24), (-38, -20, 24), (38, -20, 24), (-30, 28, 24), (30, 28, 24), (0, 4, 27)),
    ),
)


def make_rarities():
    """Draws the icons of the grades, with one to six stars."""
    for i, (color, stars) in enumerate(RARITIES):
        p = Icon()
        p.rays(color, strength=0.25 + 0.1 * i)
        for x, y, radius in stars:
            shade = p.gradient(light(color, 0.65), color, dark(color, 0.3))
            p.star(x, y, radius, shade, inner=0.52)
        p.write("rarity", "%dstar" % (i + 1))


# -- currencies -----------------------------------------------------------------------------------


def coin(p, x, y, radius, *, color=GOLD, sign=None):
    """Draws a coin. `sign` is "paw", "star" or None."""
    p.circle(x, y + radius * 0.14, radius, dark(color, 0.4))  # the edge of the coin, below its face
    p.circle(x, y, radius, p.gradient(light(color, 0.7), color))
    inside, edge = flat(dark(color, 0.14)), dark(color, 0.45)
    p.circle(x, y, radius * 0.72, inside, outline=3, ink=edge)
    if sign == "paw":
        p.oval(x, y + radius * 0.18, radius * 0.27, radius * 0.22, PALE_GOLD, outline=0)
        for dx, dy in ((-0.34, -0.08), (-0.13, -0.3), (0.13, -0.3), (0.34, -0.08)):
            toe_x, toe_y = x + radius * dx, y + radius * dy
            p.oval(toe_x, toe_y, radius * 0.11, radius * 0.14, PALE_GOLD, outline=0)
    elif sign == "star":
        p.star(x, y, radius * 0.48, PALE_GOLD, outline=0)

    shine_x, shine_y = x - radius * 0.4, y - radius * 0.62
    p.shine(shine_x, shine_y, radius * 0.22, radius * 0.1, turn=-30, alpha=0.7)


def diamond(p, x, y, radius, color, *, outline=None):
    """Draws a cut gem from the side."""
    shade = p.gradient(light(color, 0.6), color, dark(color, 0.3))
    size = radius / 40
    p.shape("-40,-14! -24,-36! 24,-36! 40,-14! 0,40!", shade, at=(x, y), size=size, outline=outline)
    # facets that reflect the light
    for facet, alpha in (
        ("-40,-14! -24,-36! -13,-14!", 0.5),
        ("-13,-14! 0,-36! 13,-14!", 0.65),
        ("13,-14! 24,-36! 40,-14!", 0.25),
        ("-13,-14! 13,-14! 0,40!", 0.3),
    ):
        p.shape(facet, WHITE, at=(x, y), size=size * 0.93, outline=0, alpha=alpha)


def ticket(p, x, y, *, turn, color):
    paper = "-48,-24! 48,-24! 48,-9! 40,0 48,9! 48,24! -48,24! -48,9! -40,0 -48,-9!"
    p.shape(paper, color, at=(x, y), turn=turn)
    p.line("22,-20 22,20", 4, "#ffffff", at=(x, y), turn=turn, alpha=0.7, dash="1 9")  # perforation


def gold(p):
    coin(p, -20, 26, 30)
    coin(p, 28, 22, 28)
    coin(p, 2, -14, 38, sign="paw")


def diamonds(p):
    p.rays("#5fe4ff", 0.5)
    diamond(p, -26, 20, 30, "#5ad0ff")
    diamond(p, 28, 16, 28, "#8f9cff")
    diamond(p, 2, -8, 42, "#5fe4ff")
    p.twinkle(-24, -38, 12)


def battle_points(p):
    """Draws a medal on a ribbon."""
    p.shape("-30,-56! 30,-56! 18,-10! -18,-10!", "#e0483e")  # ribbon
    p.shape("-8,-56! 8,-56! 6,-10! -6,-10!", WHITE, outline=0)  # the white stripe of the ribbon
    coin(p, 0, 18, 38, color="#ff8a4a")
    emblem(p, "martial", 0, 18, size=0.68, fill=PALE_GOLD, outline=3)


def experience(p):
    """Draws a star with the letters "XP"."""
    p.rays("#8fe86a", 0.5)
    p.star(0, 2, 56, p.gradient("#d6ffb0", "#6fe06a", "#1f9a4a"), inner=0.56)
    p.shape(
        "-26,14! -16,0! -26,-14! -14,-14! -9,-7! -4,-14! 8,-14! -2,0! 8,14! -4,14! -9,7! -14,14!",
        WHITE,
        outline=3,
    )
    p.shape("12,14! 12,-14! 24,-14 30,-5 24,4! 20,4! 20,14!", WHITE, outline=3)


def energy(p):
    """Draws a flash of lightning."""
    p.rays("#ffe04a", 0.5)
    yellow = p.gradient("#fff6a8", "#ffd22e", "#ff8f1e")
    p.shape("-22,10! 18,-60! 10,-12! 40,-12! -14,60! -4,10!", yellow)
    p.shape("-10,4! 12,-38! 6,-8! 26,-8!", WHITE, outline=0, alpha=0.45)  # shine


def wheel_spin(p):
    """Draws a wheel of fortune with its pointer."""
    p.circle(0, 4, 54, GOLD)
    colors = ("#ff6f6f", "#ffd84a", "#6fd86a", "#5ab8ff", "#b98aff", "#ff9a4a")
    for i, color in enumerate(colors):
        start, end = math.radians(60 * i), math.radians(60 * i + 60)
        edge = [
            (44 * math.cos(angle), 4 + 44 * math.sin(angle))
            for angle in (start, (start + end) / 2, end)
        ]
        p.shape(corners((0, 4), *edge), flat(color), outline=3)
    p.circle(0, 4, 13, GOLD)  # hub
    p.shape("-12,-60! 12,-60! 0,-34!", "#ff4f4f")  # pointer


def tokens(p):
    coin(p, -18, 18, 34, color="#a86bf0")
    coin(p, 14, -10, 40, color="#b97dff", sign="star")


def tickets(p):
    ticket(p, -2, 12, turn=16, color="#e8663e")
    ticket(p, 0, -10, turn=-14, color="#ffb03a")
    p.star(-12, -7, 14, PALE_GOLD, outline=3)


def spirit_stone(p):
    """Draws a stone with a spiral."""
    p.rays("#5fe0c8", 0.5)
    stone = "-34,40! -44,-6! -18,-52! 20,-56! 44,-14! 36,40! 0,54!"
    p.shape(stone, p.gradient("#c9fff0", "#3fc9b0", "#136a70"))
    p.shape("-18,-52! 20,-56! 8,-30! -16,-26!", WHITE, outline=0, alpha=0.45)  # shine
    p.line("0,-20 18,-4 12,18 -8,20 -18,4 -6,-8 4,4", 7, "#eafff8")


def fusion_dust(p):
    """Draws a heap of glittering dust."""
    p.rays("#e07aff", 0.5)
    heap = "-52,40 -36,10 -10,-8 8,-14 30,4 52,40 0,50"
    p.shape(heap, p.gradient("#ffe0ff", "#e07aff", "#7a3ad0"))
    for x, y, radius in ((-26, 26, 9), (8, 12, 11), (28, 30, 8), (-4, 36, 7)):
        p.twinkle(x, y, radius)
    for x, y, radius, color in (
        (-30, -24, 13, "#ffd0ff"),
        (6, -42, 17, "#fff2a8"),
        (34, -20, 11, "#c8e8ff"),
    ):
        p.star(x, y, radius, flat(color), tips=4, inner=0.36, outline=3.5)


def battlefield_token(p):
    """Draws a flag on a coin."""
    coin(p, 0, 8, 46, color="#5ab87a")
    p.rope("-14,32 -14,-52", width=5, color="#e8c890", outline=3.5)
    p.shape("-10,-50! 40,-40! 22,-24! 38,-6! -10,-12!", "#ff5a4a")  # flag


CURRENCIES = {
    "gold": gold,
    "gems": diamonds,
    "battlepoints": battle_points,
    "experience": experience,
    "energy": energy,
    "wheelspin": wheel_spin,
    "tokens": tokens,
    "tickets": tickets,
    "spiritstones": spirit_stone,
    "fusiondust": fusion_dust,
    "battlefieldtokens": battlefield_token,
}


# -- things that several icons show ---------------------------------------------------------------


def slash(p, x, y, *, size=1, turn=0, color=WHITE, ink=None):
    """Draws the trace of a blade."""
    trace = "42,-40! 20,14 -40,40! 4,6"
    p.shape(trace, color, at=(x, y), size=size, turn=turn, outline=4, ink=ink)


def sword(p, x, y, *, size=1, turn=0, blade=STEEL, hilt=GOLD, is_broken=False):
    place = {"at": (x, y), "size": size, "turn": turn}
    metal = p.gradient("#ffffff", blade)
    if is_broken:
        p.shape("-8,-4! -8,-26! -2,-20! 3,-30! 8,-22! 8,-4!", metal, **place)
    else:
        p.shape("-8,-4! -9,-50! 0,-66! 9,-50! 8,-4!", metal, **place)
        p.line("0,-10 0,-48", 3, dark(blade, 0.2), **place)  # the groove of the blade

    p.shape("-22,-6! 22,-6! 20,5! -20,5!", hilt, **place)  # hilt
    p.shape("-5,5! 5,5! 5,24! -5,24!", LEATHER, **place)  # grip
    pommel = read_points(transform("0,28", x, y, size=size, turn=turn))[0]
    p.circle(pommel.x, pommel.y, 8 * size, hilt)


def shield(p, x, y, *, size=1, color, edge=GOLD):
    place = {"at": (x, y), "size": size}
    # the edge of the shield
    p.shape("-44,-42! 0,-54! 44,-42! 42,8 22,40 0,56! -22,40 -42,8", edge, **place)
    p.shape("-32,-31! 0,-40! 32,-31! 30,4 16,28 0,40! -16,28 -30,4", color, outline=4, **place)


def heart(p, x, y, *, size=1, color):
    p.shape("0,44! -38,12 -44,-16 -24,-36 0,-20! 24,-36 44,-16 38,12", color, at=(x, y), size=size)


def cross(p, x, y, *, size=1, color=WHITE, outline=4):
    p.shape(
        "-9,-28! 9,-28! 9,-9! 28,-9! 28,9! 9,9! 9,28! -9,28! -9,9! -28,9! -28,-9! -9,-9!",
        color,
        at=(x, y),
        size=size,
        outline=outline,
    )


# -- skills ---------------------------------------------------------------------------------------


def strike(p):
    sword(p, -14, 18, size=1.08, turn=42)


def heavy_strike(p):
    """Draws a hammer that hits something."""
    p.star(14, 22, 38, flat("#fff1a0"), tips=9, inner=0.55)  # the blow
    p.rope("-40,40 -2,-8", width=8, color=WOOD, outline=4.5)
    p.shape("-30,-28! 4,-56! 44,-10! 12,20!", STEEL)  # the head of the hammer
    p.shape("-30,-28! 4,-56! 14,-45! -20,-17!", GOLD)  # a golden band


def flurry(p):
    for x in (-24, 0, 24):
        slash(p, x, x * 0.4, size=0.95)


def guard(p):
    shield(p, 0, 0, size=0.92, color="#5ab0ff")
    right_half = "0,-32! 24,-25! 22,2 12,20 0,30!"
    p.shape(right_half, WHITE, outline=0, alpha=0.35)


def mend(p):
    p.stamp("leaf", -22, 40, 62, "#b8f07a", turn=-34, stretch=1.1)
    p.stamp("leaf", 22, 40, 62, "#b8f07a", turn=34, stretch=1.1)
    cross(p, 0, -6, size=1.15)


def greater_mend(p):
    p.star(0, 0, 58, flat("#fff6b0"), tips=12, inner=0.72, outline=0, alpha=0.8)
    heart(p, 0, 2, size=1.08, color="#ff6f8f")
    cross(p, 0, -2, size=0.72)


def spark(p):
    p.stamp("bolt", -6, 50, 104, p.gradient("#ffffff", "#ffe75a", "#ffb02e"), stretch=1.2)
    p.twinkle(-34, -26, 13)
    p.twinkle(36, 18, 11)


def fireball(p):
    flames = "50,-52! 24,-44 -20,-28 -44,6 -36,38 -4,50 30,38 44,6! 34,8 50,-18! 32,-14"
    p.shape(flames, p.gradient("#ffd84a", "#ff7a1e", "#e03a1e"))
    p.circle(-6, 14, 25, p.gradient("#ffffff", "#ffe27a"), outline=4)  # the ball


def vine_whip(p):
    vine = "-48,46 -20,36 2,10 -4,-20 -28,-22 -30,2 -4,8 28,-14 44,-48"
    p.rope(vine, width=10, color="#4fa83a")
    for x, y, turn in ((2, 14, 110), (30, -18, 120), (-24, 36, 160), (-32, -14, -60)):
        p.stamp("leaf", x, y, 32, "#a6ee6a", turn=turn, stretch=1.2, outline=4)


def tidal_burst(p):
    """Draws a breaking wave."""
    wave = (
        "-54,40! -52,-4 -28,-38 10,-48 40,-30 42,-4! 30,-18 10,-16 4,2 18,22 54,26! 54,46! -54,46!"
    )
    p.shape(wave, p.gradient("#d8fbff", "#4fc4ff", "#1f6fd6"))
    p.line("-36,18 -26,-14 0,-32", 6, "#ffffff", alpha=0.8)  # shine
    for x, y, radius in ((44, -42, 6), (30, -52, 5), (50, 4, 6)):  # drops
        p.circle(x, y, radius, flat("#eaffff"), outline=3)


def shadow_bite(p):
    """Draws the upper and the lower teeth."""
    p.shape(
        "-52,-14! -40,-44 0,-52 40,-44 52,-14! 36,-22! 28,8! 16,-20! 0,12! -16,-20! -28,8! "
        "-36,-22!",
        "#ece4ff",
    )
    p.shape(
        "-46,20! -34,16! -24,-4! -10,22! 0,2! 10,22! 24,-4! 34,16! 46,20! 32,44 0,52 -32,44",
        "#d0c0f4",
    )


def gear_shot(p):
    for y, x in ((-22, -22), (0, -30), (22, -22)):  # lines that show the speed
        p.line(curve_points((x, y), (-52, y)), 6, "#ffffff", alpha=0.75)
    p.gear(14, 0, 42, p.gradient("#fff0a8", "#ffc23c", "#d07a1e"), teeth=9, hole=0.36)


def warp(p):
    """Draws a spiral in a dark hole."""
    p.circle(0, 0, 50, flat("#1c0c3a"))
    spiral = "0,0 9,-8 2,-18 -14,-12 -16,10 4,24 28,12 30,-18 6,-38 -26,-30 -40,0 -30,30 2,44"
    p.line(spiral, 9, "#ff8af0", size=1.05)
    p.circle(0, 0, 8, WHITE, outline=0)


def poison_cloud(p):
    """Draws a cloud with a sick face."""
    cloud = "0,40 -36,40 -54,18 -42,-8! -44,-36 -10,-40! 10,-58 34,-34! 58,-24 46,4! 60,28 34,42"
    p.shape(cloud, "#a6e85a", tension=0.3)
    for x in (-14, 14):  # eyes
        p.oval(x, -6, 9, 11, flat("#2c4a14"), outline=0)
    p.line("-12,20! -4,14! 4,20! 12,14!", 5)  # mouth


def stun(p):
    """Draws stars that circle around something."""
    p.oval(0, 14, 48, 20, turn=-8, outline=12)
    p.oval(0, 14, 48, 20, turn=-8, outline=5, ink="#fff1a0")
    for x, y, radius in ((-34, -2, 21), (6, 32, 23), (36, -10, 20)):
        p.star(x, y, radius, p.gradient("#fff6b0", "#ffc92e"), turn=x)


def rally(p):
    """Draws a banner and an arrow that points up."""
    p.rope("-30,52 -30,-50", width=6, color="#f0d09a", outline=4)
    p.shape("-26,-48! 10,-54 26,-42 50,-46! 38,-22! 50,2! 24,6 4,-6 -26,0!", "#ff6a4a")  # flag
    p.shape("10,18! 32,40! 20,40! 20,56! 0,56! 0,40! -12,40!", "#ffe14a", outline=4)  # arrow


def weaken(p):
    """Draws a broken sword and an arrow that points down."""
    sword(p, -14, 16, size=1.05, turn=34, is_broken=True)
    tip = "-8,10! -9,-18! 0,-34! 9,-18! 8,6! 2,0! -3,10!"
    p.shape(tip, p.gradient("#ffffff", STEEL), at=(30, -28), size=0.95, turn=62)
    p.shape("16,16! 48,16! 48,34! 58,34! 32,58! 6,34! 16,34!", "#b06aff", outline=4)  # arrow


def ward(p):
    p.star(0, 0, 54, flat("#c8f4ff"), tips=6, inner=0.58, outline=4, ink="#2a6fd0")
    p.circle(0, 0, 38, "#4a7ae8", outline=4)
    emblem(p, "mystic", 0, 0, size=0.8)


def life_steal(p):
    """Draws a cracked heart and a drop of blood."""
    heart(p, -14, -12, size=0.84, color="#ff5a6f")
    p.stamp("drop", 26, 46, 58, p.gradient("#ff9aa8", "#d01f3a"))
    p.shine(18, 26, 4, 8, turn=14, alpha=0.7)
    p.line("-24,-22! -12,-10! -20,2! -8,12!", 5)  # crack


def meteor(p):
    for x, y, length in ((30, -50, 44), (52, -30, 50), (50, -56, 70)):
        trail = "%d,%d %d,%d" % (x, y, x - length * 0.7, y + length * 0.7)
        p.line(trail, 8, "#ffd84a", alpha=0.85)
    p.shape("-50,14! -34,-18! -4,-24! 22,-4! 20,30! -6,50! -38,44!", "#8a5a6a")  # rock
    for x, y, radius in ((-22, 8, 8), (2, 26, 7), (-20, 32, 5)):  # craters
        p.circle(x, y, radius, flat("#ff9a2e"), outline=3)


def lullaby(p):
    """Draws a sleeping moon and two letters "Z"."""
    p.shape("-6,-38! -36,-20 -40,16 -14,42 18,38 36,18! 8,14 -10,-10", "#ffd84a")  # moon
    p.line("-36,8 -29,12 -21,9", 4)  # the closed eye
    p.circle(-22, 24, 5, flat("#ff9b80"), outline=0)  # cheek
    letter = "-14,-15! 14,-15! 14,-7! -2,7! 14,7! 14,15! -14,15! -14,7! 2,-7! -14,-7!"
    p.shape(letter, WHITE, at=(14, -8), size=0.75, outline=4)
    p.shape(letter, WHITE, at=(38, -34), size=0.95, outline=4)


def hush(p):
    """Draws a speech bubble that is crossed out."""
    bubble = (
        "-26,-34! 26,-34! 39,-30 42,-18! 42,6! 39,18 26,22! -4,22! -26,40! -26,22! -39,18 "
        "-42,6! -42,-18! -39,-30"
    )
    p.shape(bubble, p.gradient("#ffffff", "#c9d6f2"))
    for width, color in ((14, "#5c0f0a"), (7, "#f0503f")):  # the cross, first its dark edge
        p.line("-15,-20 15,8", width, color)
        p.line("15,-20 -15,8", width, color)


def veil(p):
    """Draws a ghost in the mist."""
    ghost = "-32,42! -32,-8! -22,-35 0,-43 22,-35 32,-8! 32,42! 19,32! 7,43! -6,32! -19,43!"
    p.shape(ghost, p.gradient("#ffffff", "#b4e6f2"))
    p.line("-12,-14 -12,-6", 9)  # eyes
    p.line("12,-14 12,-6", 9)
    for mist in ("-50,14 -22,14", "14,22 50,22", "-46,28 -36,28", "40,6 50,6"):
        p.line(mist, 7, "#e8ffff", alpha=0.85)


def rekindle(p):
    """Draws a heart with wings and a halo."""
    for side in (-1, 1):
        wing = "14,6! 28,-20 53,-30! 51,-16 44,-9! 44,0 36,5! 31,15 18,20!"
        p.shape(wing, p.gradient("#ffffff", "#ffe8a6"), stretch=side, outline=4)
    p.oval(0, -34, 19, 7, outline=10)
    p.oval(0, -34, 19, 7, outline=4, ink="#fff6b0")
    heart(p, 0, 14, size=0.68, color="#f0503f")


def blood_rush(p):
    heart(p, 0, 2, size=1.04, color="#f0503f")
    p.shape("14,-48! -18,4! -2,4! -12,48! 22,-10! 5,-10!", flat("#fff1a0"))  # a flash in the heart


def starfall(p):
    for x, y, radius, length in ((-14, 18, 33, 56), (-34, -24, 16, 24), (29, 32, 18, 24)):
        trail = curve_points((x, y), (x + length, y - length))
        p.line(trail, 12, "#8fe0ff", alpha=0.5)
        p.line(trail, 4, "#ffffff")
        p.star(x, y, radius, p.gradient("#ffffff", "#8fe0ff"), inner=0.48, outline=4)


def siphon(p):
    """Draws a drop with an arrow that leads out of it."""
    p.shape("-8,-44! 16,-10 24,18 -6,44 -37,18 -30,-10", p.gradient("#b4ecff", "#2479dc"))  # drop
    p.shine(-22, 18, 4, 11, turn=-20, alpha=0.8)
    p.rope("-2,20 26,12 36,-14", 8, "#fff1a0")
    p.shape("19,-14! 36,-42! 53,-14!", flat("#fff1a0"))  # the tip of the arrow


def devour(p):
    """Draws an open mouth with a tongue and teeth."""
    p.oval(0, 0, 47, 42, p.gradient("#c0305a", "#4a0c2a"))  # mouth
    p.shape("-22,34! -14,16 0,14! 14,16 22,34! 0,40", flat("#ff8aa0"), outline=3)  # tongue
    upper_teeth = (
        "-42,-18! -30,2! -22,-22! -11,-2! 0,-26! 11,-2! 22,-22! 30,2! 42,-18! 24,-36 0,-42 -24,-36"
    )
    p.shape(upper_teeth, WHITE, outline=4)
    p.shape("40,22! 30,10! 22,36!", WHITE, stretch=-1, outline=4)
    p.shape("40,22! 30,10! 22,36!", WHITE, outline=4)


def war_cry(p):
    """Draws a horn and its sound."""
    p.shape("-46,14! -14,-1 8,-30! 26,30! -10,26 -42,30!", p.gradient("#ffe8a6", "#e0a038"))  # horn
    p.oval(17, 0, 10, 32, flat("#87491b"), turn=-17)  # the opening of the horn
    p.line("-23,10 -19,22", 7, "#d6352a")  # a red ring
    for sound in ("32,-26 44,-40", "38,-7 52,-11", "40,13 51,19"):
        p.line(sound, 6, "#ffffff")


def regrowth(p):
    """Draws a sprout."""
    p.rope("0,36 0,-2", 5, "#b6f06a", outline=4)  # stem
    p.shape("-34,46! 0,32 34,46!", WOOD)  # soil
    p.stamp("leaf", -2, 14, 56, "#b8f07a", turn=-56, stretch=1.2)
    p.stamp("leaf", 2, 2, 62, "#b8f07a", turn=42, stretch=1.2)
    p.twinkle(-24, -38, 12)
    p.twinkle(38, 20, 11)


class Skill(NamedTuple):
    background: str
    draw: object  # a function


SKILLS = {
    "strike": Skill("#e0553e", strike),
    "heavystrike": Skill("#c8403a", heavy_strike),
    "flurry": Skill("#f08a2e", flurry),
    "guard": Skill("#4a6ab0", guard),
    "mend": Skill("#3fa84a", mend),
    "greatermend": Skill("#2fa87a", greater_mend),
    "spark": Skill("#3a5ad0", spark),
    "fireball": Skill("#a82e2e", fireball),
    "vinewhip": Skill("#8a6a3a", vine_whip),
    "tidalburst": Skill("#2a4a9a", tidal_burst),
    "shadowbite": Skill("#4a2a7a", shadow_bite),
    "gearshot": Skill("#4a6a7a", gear_shot),
    "warp": Skill("#8a3ad0", warp),
    "poisoncloud": Skill("#5a3a8a", poison_cloud),
    "stun": Skill("#c87a2a", stun),
    "rally": Skill("#3a7ac8", rally),
    "weaken": Skill("#6a4a8a", weaken),
    "ward": Skill("#3a3ab0", ward),
    "lifesteal": Skill("#6a1f4a", life_steal),
    "meteor": Skill("#3a2a5a", meteor),
    "lullaby": Skill("#4a44b0", lullaby),
    "hush": Skill("#53679a", hush),
    "veil": Skill("#2f9aa8", veil),
    "rekindle": Skill("#f59a2c", rekindle),
    "bloodrush": Skill("#8a1f2a", blood_rush),
    "starfall": Skill("#2a3aa8", starfall),
    "siphon": Skill("#6a3ab8", siphon),
    "devour": Skill("#44286f", devour),
    "warcry": Skill("#c8582a", war_cry),
    "regrowth": Skill("#3f9a3a", regrowth),
}


def make_skills():
    """Draws each skill on a coloured tile."""
    for name, skill in SKILLS.items():
        p = Icon()
        color = skill.background
        tile = p.gradient(light(color, 0.25), color, dark(color, 0.55))
        p.rect(-60, -60, 120, 120, tile, corner=20)
        p.circle(0, 0, 56, p.halo("#ffffff", strength=0.4), outline=0)
        skill.draw(p)
        p.write("abilities", name)


# -- materials ------------------------------------------------------------------------------------


def scroll(p, paper, seal, *, star=None):
    """Draws a scroll with writing and a seal, or with a star of this colour instead of the seal."""
    p.shape("-34,-40! 34,-40! 30,0 34,40! -34,40! -30,0", paper)
    for y in (-44, 40):  # the rolls at both ends
        p.rect(-46, y - 9, 92, 18, dark(paper, 0.12), corner=9)
        for x in (-50, 42):
            p.rect(x - 2, y - 6, 12, 12, seal, corner=4, outline=4)
    for y in (-20, -8):
        p.line(curve_points((-20, y), (20, y)), 4, dark(paper, 0.45))
    if star:
        p.star(0, 18, 20, star)
    else:
        p.line("-20,4 6,4", 4, dark(paper, 0.45))
        p.circle(10, 20, 12, seal, outline=4)


def seed(p, element):
    p.line("0,-40 -8,-56 6,-62", 6)  # stalk
    p.shape("0,-46! -38,-22 -42,18 -20,48 0,54 20,48 42,18 38,-22", ELEMENTS[element])
    p.shine(-20, -10, 7, 16, turn=24, alpha=0.5)
    emblem(p, element, 2, 10, size=0.8)


def blossom(p, element):
    """Draws a flower with the emblem of an element."""
    color = ELEMENTS[element]
    p.rays(color, strength=0.6)
    p.stamp("leaf", -6, 40, 40, "#5fb04a", turn=-120, stretch=1.2)
    p.stamp("leaf", 6, 40, 40, "#5fb04a", turn=120, stretch=1.2)
    for turn in range(0, 360, 60):  # petals
        petal = light(color, 0.15) if turn % 120 else color
        p.stamp("petal", 0, 0, 58, petal, turn=turn, stretch=1.15)
    p.circle(0, 0, 24, GOLD)
    emblem(p, element, 0, 0, size=0.52, outline=3)


def make_materials():
    """Draws a seed and a flower for each element, and two scrolls. Seeds are numbered from 1,
    flowers from 11 and scrolls from 21, so there is room for ten elements."""
    elements = [element for element in ELEMENTS if element != "none"]
    for number, element in enumerate(elements, 1):
        p = Icon()
        seed(p, element)
        p.write("materials", "material%d" % number)
        p = Icon()
        blossom(p, element)
        p.write("materials", "material%d" % (number + 10))

    p = Icon()
    scroll(p, PAPER, RED_SEAL)
    p.write("materials", "material21")
    p = Icon()
    p.rays("#ffb03a")
    scroll(p, "#ffe9a8", "#7a4ad8", star="#ffb03a")
    p.write("materials", "material22")


# -- food -----------------------------------------------------------------------------------------


def berries(p):
    p.stamp("leaf", 0, -20, 44, "#7ccf4f", turn=-62, stretch=1.3)
    p.stamp("leaf", 0, -20, 44, "#8fe05a", turn=58, stretch=1.3)
    for x, y, radius, color in (
        (-22, 8, 25, "#e0436a"),
        (24, 6, 25, "#e0436a"),
        (0, 30, 26, "#ff5a7f"),
    ):
        p.circle(x, y, radius, color)
        shine = (x - radius * 0.35, y - radius * 0.4, radius * 0.25, radius * 0.16)
        p.shine(*shine, turn=-30, alpha=0.7)


def cake(p):
    p.oval(0, 40, 56, 14, "#e8ecf6")  # plate
    p.shape("-42,-6! 42,-6! 40,36 0,44 -40,36", "#e8a04a")  # cake
    icing = "-46,-8 -30,-30 0,-36 30,-30 46,-8 38,8 28,2 18,18 6,4 -8,22 -20,4 -32,12"
    p.shape(icing, "#ffcf3c")
    p.shape("-8,-34 -2,-50 12,-52 14,-38", "#ff5a6a", outline=4)  # cherry
    p.shine(-22, -18, 10, 5, turn=-20, alpha=0.7)


def feast(p):
    """Draws a roast with a crown on a golden plate."""
    p.rays(GOLD)
    p.oval(0, 36, 60, 17, p.gradient("#ffffff", GOLD))  # plate
    p.shape("-44,30 -46,-2 -20,-24 14,-22 40,-4 44,28 0,38", "#d8803a")  # roast
    p.shine(-18, -4, 15, 8, turn=-26, alpha=0.5)
    p.rope("34,2 52,-22", width=7, color="#fff0d8", outline=4.5)  # bone
    p.circle(54, -26, 8, "#fff0d8", outline=4)
    p.shape("-20,-30! -24,-50! -11,-41! 0,-56! 11,-41! 24,-50! 20,-30!", GOLD)  # crown
    for x, color in ((-40, "#8fe05a"), (-26, "#ff6a5a"), (30, "#8fe05a")):  # vegetables
        p.circle(x, 32, 9, color, outline=4)


# -- bags, chests and other packs -----------------------------------------------------------------


def bag(p):
    p.shape("-20,-24 -46,10 -44,42 0,54 44,42 46,10 20,-24", "#c8684a")  # bag
    # the gathered top
    p.shape("-22,-22! -32,-50 -12,-42 0,-54 12,-42 32,-50 22,-22! 0,-16", "#e08a5a")
    p.rope("-24,-22 0,-15 24,-22", width=5, color=GOLD, outline=3.5)  # cord
    p.star(0, 18, 18, flat("#fff1a0"), outline=4)


def chest(p, body, edge, *, lock=GOLD):
    """Draws a closed chest. `edge` is the colour of its metal bands."""
    p.shape("-52,-6! 52,-6! 48,46! -48,46!", p.gradient(body, dark(body, 0.35)))  # box
    p.shape("-54,-6! -52,-34 -30,-48! 30,-48! 52,-34 54,-6!", body)  # lid
    for x in (-38, 28):  # vertical bands
        p.shape(corners((x, -46), (x + 12, -46), (x + 11, 46), (x, 46)), edge, outline=4)
    p.shape("-56,-12! 56,-12! 55,2! -55,2!", edge)  # horizontal band
    p.shape("-13,-16! 13,-16! 13,8 0,18 -13,8", lock)  # lock
    p.circle(0, -3, 4, flat(p.ink), outline=0)  # keyhole
    p.line("0,-2 0,6", 4)
    p.shine(-6, -38, 16, 4, alpha=0.4)


def wooden_chest(p):
    chest(p, "#b0703c", "#8a94a8")


def silver_chest(p):
    p.rays("#c8dcff")
    chest(p, "#b8c6de", "#5a78b8")


def golden_chest(p):
    p.rays("#ffd84a")
    chest(p, "#ffc23c", "#e0483e", lock="#7fe0ff")


def crate(p):
    """Draws a crate with a shield on it."""
    p.rays("#ff6a4a", strength=0.5)
    p.shape("-48,-34! 48,-34! 48,48! -48,48!", WOOD)
    p.line("-16,-30 -16,44", 4)
    p.line("16,-30 16,44", 4)
    p.shape("-54,-42! 54,-42! 54,-24! -54,-24!", LEATHER)  # bands
    p.shape("-54,34! 54,34! 54,52! -54,52!", LEATHER)
    shield(p, 0, 4, size=0.6, color="#e0483e")
    p.star(0, 2, 13, flat("#fff1a0"), outline=3)


def cart(p):
    """Draws a mine cart full of gold."""
    for x, y in ((-34, -18), (34, -18), (-17, -27), (18, -28), (0, -18)):
        coin(p, x, y, 16)
    coin(p, 0, -40, 18, sign="paw")
    # cart
    p.shape("-54,-10! 54,-10! 44,36! -44,36!", p.gradient(light(WOOD, 0.15), dark(WOOD, 0.3)))
    for y in (10, 23):  # planks
        p.line(curve_points((-46, y), (46, y)), 2.5, dark(WOOD, 0.5))
    p.shape("-58,-15! 58,-15! 56,-2! -56,-2!", "#8a94a8")  # the metal edge
    for x in (-28, 28):  # wheels
        p.circle(x, 40, 17, LEATHER)
        p.circle(x, 40, 6, GOLD, outline=3)
    p.twinkle(-44, -44, 10)
    p.twinkle(42, -48, 7)


def pouch(p):
    """Draws a pouch full of gold."""
    for x, y in ((-13, -36), (13, -38)):
        coin(p, x, y, 14)
    p.shape("-18,-14 -40,16 -38,44 0,54 38,44 40,16 18,-14", "#8a5ad0")  # pouch
    # the gathered top
    p.shape("-20,-12! -32,-34! -14,-28 0,-32 14,-28 32,-34! 20,-12! 0,-8", "#a87ae8")
    p.rope("-21,-12 0,-7 21,-12", 5, GOLD, outline=3.5)  # cord
    coin(p, 0, 22, 18, sign="paw")
    coin(p, 42, 44, 12)


def inset(p, x, y, size, turn):
    """Returns a group for a smaller drawing inside another one."""
    transform = "translate(%d %d) rotate(%d) scale(%s)" % (x, y, turn, size)
    return p.group('transform="%s" stroke-width="8"' % transform)


def bow(p, x, y, color):
    """Draws a tied ribbon, with two ends and two loops."""
    for side in (-1, 1):
        place = {"at": (x, y), "stretch": side}
        p.shape("2,2! 11,9 22,23! 14,22! 10,29! 0,11", dark(color, 0.2), outline=4, **place)
        p.shape("0,0! 15,-15 30,-14 30,10 15,11", color, outline=4, **place)
        p.line("9,-1 20,-4", 3, dark(color, 0.45), **place)
    p.circle(x, y, 7.5, light(color, 0.2), outline=4)


def basket(p):
    """Draws a basket with a scroll, a star and a coin."""
    p.rope("-44,14 -43,-24 -26,-42 0,-46 26,-42 43,-24 44,14", 7, WOOD, outline=4)  # handle
    with inset(p, -21, -6, 0.5, turn=-16):
        scroll(p, PAPER, RED_SEAL)
    green = p.gradient("#d6ffb0", "#6fe06a", "#1f9a4a")
    p.star(23, -5, 20, green, inner=0.56, turn=12, outline=4)
    coin(p, 2, 5, 17, sign="paw")

    wicker = p.gradient(light(WOOD, 0.25), WOOD, dark(WOOD, 0.35))
    p.shape("-47,18! 47,18! 38,50 32,56! -32,56! -38,50", wicker)
    for y, side in ((31, 43), (43, 40)):
        p.line(curve_points((-side, y), (0, y + 3), (side, y)), 3, dark(WOOD, 0.5))
    for i in range(-3, 4):
        p.line(curve_points((i * 12, 22), (i * 10, 53)), 3, dark(WOOD, 0.5))

    p.shape("-53,9! 53,9! 51,22! -51,22!", "#d89a5a")  # rim
    for x in range(-40, 41, 10):
        p.line(curve_points((x - 3, 19), (x + 3, 12)), 3, dark(WOOD, 0.35))
    bow(p, 0, -45, "#e8485a")


def seed_box(p):
    """Draws a box with one seed of each element."""
    for x, y, element in (
        (-35, -25, "anomaly"),
        (35, -25, "tech"),
        (0, -29, "mystic"),
        (-36, 10, "martial"),
        (36, 10, "dark"),
        (0, 8, "mundane"),
    ):
        with inset(p, x, y, 0.48, turn=x // 4):
            seed(p, element)
    p.shape("-56,28! 56,28! 51,58! -51,58!", p.gradient(light(WOOD, 0.15), dark(WOOD, 0.3)))  # box
    p.line("-50,47 50,47", 3, dark(WOOD, 0.5))
    p.shape("-60,24! 60,24! 59,36! -59,36!", LEATHER)  # the edge of the box


def handful(p):
    """Draws a gloved hand full of gems."""
    ice, iris, glove = "#5fe4ff", "#8f9cff", "#d08a5c"
    for x, y, radius, color in (
        (-15, -9, 19, iris),
        (35, -13, 18, iris),
        (10, -27, 22, ice),
        (-4, 9, 20, ice),
        (32, 7, 18, ice),
        (14, 9, 21, iris),
    ):
        diamond(p, x, y, radius, color, outline=3)

    palm = "-46,12! -28,20 -8,25 18,24 36,14 49,-7 58,-9 61,2 54,24 38,42 10,51 -24,50 -46,46!"
    p.shape(palm, p.gradient(glove, glove, glove, dark(glove, 0.35)))
    p.line("42,24 52,14", 3.5)  # creases
    p.line("36,35 47,27", 3.5)
    thumb = "-32,22 -22,10 -10,0 1,-1 3,8 -5,18 -10,30 -20,38"
    p.shape(thumb, flat(glove), outline=4, closed=False)
    p.shine(-10, 7, 7, 3, turn=-42, alpha=0.4)

    p.shape("-60,8! -46,4! -40,51! -56,56!", "#5f8af8")  # sleeve
    p.shape("-48,3! -38,2! -32,51! -42,54!", GOLD, outline=4)  # the golden edge of the sleeve
    p.twinkle(-26, -34, 11)


CONSUMABLES = {"consumable1": berries, "consumable2": cake, "consumable3": feast}
GRAB_BAGS = {
    "grabbag1": bag,
    "grabbag2": wooden_chest,
    "grabbag3": silver_chest,
    "grabbag4": golden_chest,
    "grabbag5": crate,
    "goldPouch": pouch,
    "goldCart": cart,
    "basket": basket,
    "seeds": seed_box,
    "gemHandful": handful,
}


# -- equipment, with three grades of each type ----------------------------------------------------


class Metals(NamedTuple):
    """The colours of a piece of equipment."""

    metal: str
    trim: str
    gem: str


# The colours of the grades 0 to 2.
METALS = (
    Metals("#c3cfe2", "#b98a5a", "#7fb0e0"),
    Metals("#8fd0ff", "#e8ecf6", "#b06aff"),
    Metals("#ffd24a", "#ff6a4a", "#ff4f8a"),
)


def equipment_sword(p, grade, metal, trim, gem):
    """Draws a sword. From grade 1 on it has a gem."""
    sword(p, -18, 22, size=1.16, turn=42, blade=metal, hilt=trim)
    if grade >= 1:
        p.circle(-18, 22, 7, gem, outline=3.5)
    if grade == 2:  # the hilt has wings
        place = {"at": (-18, 22), "size": 1.1, "turn": 42}
        p.shape("-22,-6! -40,-20 -34,2! -20,6!", trim, outline=4, **place)
        p.shape("22,-6! 40,-20 34,2! 20,6!", trim, outline=4, **place)


def equipment_staff(p, grade, metal, trim, gem):
    """Draws a wooden staff whose gem is held by wood, or by metal from grade 1 on."""
    p.rope("-38,52 20,-24", width=8, color="#7a4ad8" if grade == 2 else WOOD, outline=4.5)
    if grade >= 1:
        p.shape("2,-12! -2,-42 22,-60! 14,-38 24,-24 40,-16 60,-24! 44,0 12,2!", metal)
    else:
        p.shape("6,-8 4,-34 24,-50 46,-38 40,-16 20,-4", trim)
    p.circle(28, -34, 15 + grade * 2, gem)  # gem
    p.shine(23, -40, 5, 3, turn=-30, alpha=0.8)


def equipment_claw(p, grade, metal, trim, gem):
    """Draws a glove with three claws."""
    for x, height, turn in ((-28, 62, -14), (0, 70, -2), (28, 62, 10)):
        size = (height + 6 * grade) / 100
        claw = "-14,0! -26,-46 12,-100! 8,-50 16,0!"
        p.shape(claw, p.gradient("#ffffff", metal), at=(x, 18), size=size, turn=turn)
    glove = "-42,18 -38,2 0,-4 38,2 42,18 32,34 24,54! -24,54! -32,34"
    p.shape(glove, trim if grade >= 1 else LEATHER)
    p.line("-37,18 0,11 37,18", 4)
    p.circle(0, 34, 10, gem)


def equipment_plate(p, grade, metal, trim, gem):
    """Draws a breastplate."""
    p.shape(
        "-30,-46! -14,-36 14,-36 30,-46! 54,-30! 44,0! 38,-4! 36,44 0,54 -36,44 -38,-4! -44,0! "
        "-54,-30!",
        metal,
    )
    p.line("0,-34 0,52", 4)
    p.shape("-37,22! 37,22! 36,36! -36,36!", trim, outline=4)  # belt
    if grade >= 1:  # shoulders
        p.shape("-54,-30! -34,-52! -22,-38! -40,-6!", trim)
        p.shape("54,-30! 34,-52! 22,-38! 40,-6!", trim)
    p.circle(0, -6, 12, gem)
    if grade == 2:
        p.star(0, -6, 22, trim, tips=8, inner=0.62, outline=4)
        p.circle(0, -6, 10, gem, outline=3)


def equipment_robe(p, grade, metal, trim, gem):
    """Draws a robe with a belt."""
    cloth = ("#5f8ad0", "#3aa8a0", "#8a3ac8")[grade]
    p.shape(
        "-20,-50 0,-42 20,-50! 50,-26! 58,10! 38,16! 34,2! 44,52! 0,56 -44,52! -34,2! -38,16! "
        "-58,10! -50,-26!",
        cloth,
    )
    p.shape("-12,-46! 12,-46! 0,-20!", "#fff0d8", outline=4)  # collar
    p.shape("-6,-22! 6,-22! 11,53! -11,53!", trim if grade >= 1 else metal, outline=4)
    p.shape("-34,0! 34,0! 35,11! -35,11!", metal if grade >= 1 else LEATHER, outline=4)  # belt
    p.circle(0, 5, 9, gem, outline=4)
    if grade == 2:
        for x, y in ((-26, 34), (26, 34), (-34, -16), (34, -16)):
            p.twinkle(x, y, 8, "#ffe9a8")


def equipment_hide(p, grade, metal, trim, gem):
    """Draws a fur with a collar, laces and a fang."""
    fur = ("#b0784a", "#8a96b0", "#e0603a")[grade]
    p.shape(
        "-18,-50! -8,-34! 8,-34! 18,-50! 44,-44! 54,-12! 38,-8! 34,26! 44,50! 22,42! 10,56! "
        "0,42! -12,56! -22,42! -44,50! -34,26! -38,-8! -54,-12! -44,-44!",
        fur,
    )
    collar = "-18,-50 -34,-44 -30,-28 -14,-24 0,-32 14,-24 30,-28 34,-44 18,-50! 8,-34! -8,-34!"
    p.shape(collar, "#fff0d8", outline=4)
    p.line("-24,0 24,12", 5, LEATHER)  # laces
    p.line("-24,14 24,-2", 5, LEATHER)
    p.stamp("fang", -2, 6, 26, "#fff6df", stretch=1.1, outline=3.5)
    if grade >= 1:
        p.circle(0, 4, 9, gem, outline=4)


def equipment_ring(p, grade, metal, trim, gem):
    """Draws a ring with a diamond, which is larger in higher grades."""
    p.ring(0, 14, 32, width=12, color=light(metal, 0.1))
    p.line("-27,2 -18,-10", 5, "#ffffff", alpha=0.8)  # shine
    diamond(p, 0, -28, 22 + 4 * grade, gem)
    if grade >= 1:
        p.circle(-26, -16, 9, trim, outline=4)
        p.circle(26, -16, 9, trim, outline=4)
    if grade == 2:
        p.twinkle(-34, -44, 12)
        p.twinkle(36, -40, 10)


def equipment_charm(p, grade, metal, trim, gem):
    """Draws a fang or a star on a necklace."""
    necklace = "-38,-54 -30,-18 0,-4 30,-18 38,-54"
    p.rope(necklace, width=5, color=metal if grade >= 1 else LEATHER, outline=4)
    if grade == 0:
        p.stamp("fang", 0, -4, 60, "#fff6df", stretch=1.2)
        p.shape("-14,-10! 14,-10! 12,4! -12,4!", metal)  # the metal that holds the fang
    else:
        p.star(0, 22, 36, metal, tips=6 + 2 * grade, inner=0.66)
        p.circle(0, 22, 16, gem)
        p.shine(-5, 16, 5, 3, turn=-30, alpha=0.8)
    p.circle(0, -8, 6, trim, outline=4)


EQUIPMENT = {
    "sword": equipment_sword,
    "staff": equipment_staff,
    "claw": equipment_claw,
    "plate": equipment_plate,
    "robe": equipment_robe,
    "hide": equipment_hide,
    "ring": equipment_ring,
    "charm": equipment_charm,
}


def make_equipment():
    """Draws all equipment in three grades, and a plain icon for each type."""
    number = 1
    for name, draw in EQUIPMENT.items():
        for grade, metals in enumerate(METALS):
            p = Icon()
            if grade >= 1:
                p.rays(metals.gem, strength=0.25 * grade)
            draw(p, grade, *metals)
            p.write("equipment", "equipment%d" % number)
            number += 1

        p = Icon()
        medal(p, "#5f6f9c", radius=54)
        with p.group('transform="scale(.66)"'):
            draw(p, 0, "#e8f0ff", "#c8d4ea", "#8fb8f0")
        p.write("equipment/subtype", name)


def fire_set(p):
    shield(p, 0, 0, size=1.05, color="#e0483e")
    p.stamp("flame", 0, 30, 66, "#ff9a2e", stretch=1.1)


def water_set(p):
    shield(p, 0, 0, size=1.05, color="#2a7ad0")
    p.stamp("drop", 0, 28, 62, "#8fe4ff", stretch=1.1)


def life_set(p):
    shield(p, 0, 0, size=1.05, color="#4a9a3a")
    heart(p, 0, 0, size=0.66, color="#ff8a5a")


EQUIPMENT_SETS = {"set1": fire_set, "set2": water_set, "set3": life_set}


# -- gems -----------------------------------------------------------------------------------------


class Cut(NamedTuple):
    """A kind of gem, and its outline."""

    name: str
    color: str
    points: str


CUTS = (
    Cut("ruby", "#ff3f5a", "-24,-42! 24,-42! 46,0! 24,42! -24,42! -46,0!"),
    Cut("sapphire", "#3a7aff", "0,-48 34,-34 46,0 34,34 0,48 -34,34 -46,0 -34,-34"),
    Cut("emerald", "#2fc46a", "-26,-46! 26,-46! 40,-32! 40,32! 26,46! -26,46! -40,32! -40,-32!"),
    Cut("topaz", "#ffb42e", "0,-48! 46,34! 34,44! -34,44! -46,34!"),
    Cut("amethyst", "#a85af0", "0,-54! 28,-14 36,14 20,42 0,48 -20,42 -36,14 -28,-14"),
    Cut("opal", "#bfe8f0", "0,-46! 33,-33! 46,0! 33,33! 0,46! -33,33! -46,0! -33,-33!"),
)


def gem(p, cut, size):
    """Draws a cut gem from above."""
    color = cut.color
    p.shape(cut.points, p.gradient(light(color, 0.55), color, dark(color, 0.45)), size=size)
    table = transform(cut.points, 0, -2 * size, size=size * 0.6)  # the flat top
    p.shape(table, light(color, 0.3), outline=0)

    # Draw the edges between the corners of the gem and those of the table.
    outline = transform(cut.points, size=size)
    for outer, inner in zip(read_points(outline), read_points(table)):
        if outer.corner:
            edge = corners((outer.x, outer.y), (inner.x, inner.y))
            p.line(edge, 2.5, "#ffffff", alpha=0.55)

    shine = "-22,-16! -8,-24! 8,-24! -18,6!"
    p.shape(shine, WHITE, at=(0, -2), size=size, outline=0, alpha=0.65)
    if cut.name == "opal":
        for x, y, spot in ((10, 8, "#ff9fd0"), (-10, 12, "#a8ffb8"), (4, -10, "#ffe08a")):
            glow = p.halo(spot, strength=0.9)
            p.oval(x * size, y * size, 10 * size, 7 * size, glow, turn=20, outline=0)


def make_gems():
    """Draws all gems in three grades, and a medal for each kind."""
    number = 1
    for cut in CUTS:
        for grade, size in enumerate((0.72, 0.94, 1.14)):
            p = Icon()
            if grade >= 1:
                p.rays(cut.color, strength=0.3 * grade)
            gem(p, cut, size)
            if grade == 2:
                p.twinkle(-42, -42, 14)
                p.twinkle(46, 34, 11)
            p.write("gems", "gem%d" % number)
            number += 1

        p = Icon()
        medal(p, "#4a5a8a", radius=54)
        gem(p, cut, 0.72)
        p.write("gems/subtype", cut.name)


# -- boosts and services --------------------------------------------------------------------------


def potion(p, color):
    """Draws a glowing flask."""
    p.rays(color, strength=0.6)
    flask = "-13,-34! -13,-14 -36,14 -34,42 0,52 34,42 36,14 13,-14 13,-34!"
    stretch = 1.12  # widens the flask and everything in it
    p.shape(flask, "#e6f2ff", stretch=stretch)
    liquid = "-31,12 -12,6 10,14 31,10 30,38 0,47 -30,38"
    p.shape(liquid, color, stretch=stretch, outline=0)
    p.shape("-17,-34! -15,-50! 15,-50! 17,-34!", WOOD)  # cork
    p.shine(-19 * stretch, 16, 5, 14, turn=18, alpha=0.65)


def experience_potion(p):
    potion(p, "#6fd86a")
    p.star(0, 26, 17, flat("#fff6c8"), outline=3)


def gold_potion(p):
    potion(p, "#ffb42e")
    coin(p, 0, 26, 15)


def clover_potion(p):
    """Draws a flask with a clover."""
    potion(p, "#4ab8a0")
    for turn in (0, 90, 180, 270):
        leaf = "0,0! -11,-8 -9,-20 0,-15! 9,-20 11,-8"
        p.shape(leaf, flat("#e8ffc8"), at=(0, 26), size=0.95, turn=turn, outline=2.5)


def name_tag(p, color="#ffcf8a"):
    """Draws a tag and a pen."""
    p.shape("-52,-12! -34,-32! 50,-32! 50,34! -34,34! -52,14!", color)
    p.circle(-32, 1, 7, flat(p.ink), outline=0)
    p.line("-14,-8 30,-8", 5, "#7a5a4a")
    p.line("-14,10 14,10", 5, "#7a5a4a")

    pen = {"at": (24, 0), "size": 0.82, "turn": 24}
    p.shape("-2,40! -20,0 -10,-46 16,-62! 20,-20 8,18", "#8fd0ff", **pen)
    p.line("0,54 4,10 10,-40", 4, **pen)


def second_name_tag(p):
    """Draws the tag for players who change their name again."""
    name_tag(p, "#c8b4ff")
    p.star(-30, 38, 16, GOLD)


def refill(p, color):
    """Draws an arrow that runs in a circle."""
    p.rays(color, strength=0.6)
    p.ring(0, 0, 44, width=9, color=color)
    p.shape("28,-56! 56,-30! 24,-18!", color)


def energy_refill(p):
    refill(p, "#ffb42e")
    p.stamp("bolt", -2, 32, 66, "#ffe14a", stretch=1.3)


def token_refill(p):
    refill(p, "#a86bf0")
    coin(p, 0, 0, 26, color="#b97dff", sign="star")


def ticket_refill(p):
    refill(p, "#ff7a4d")
    with p.group('transform="scale(.62)"'):
        ticket(p, 0, 0, turn=-14, color="#ffb03a")
        p.star(-12, 4, 14, PALE_GOLD, outline=3)


def pile_of_gold(p):
    p.rays(GOLD)
    for x, y in ((-36, 34), (0, 38), (36, 34), (-20, 14), (20, 14)):
        coin(p, x, y, 23)
    coin(p, 0, -8, 23, sign="paw")
    p.twinkle(-34, -22, 13)
    p.twinkle(36, -16, 10)


BOOSTS = {
    "timedmodifier1": experience_potion,
    "timedmodifier2": gold_potion,
    "timedmodifier3": clover_potion,
}
SERVICES = {
    "service1": name_tag,
    "service2": second_name_tag,
    "service3": energy_refill,
    "service4": token_refill,
    "service5": ticket_refill,
    "Gold2": pile_of_gold,
}


# -- achievements and quests ----------------------------------------------------------------------


def trophy(p):
    for side in (-1, 1):
        handle = "-30,-38 -54,-34 -48,-4 -22,2"
        p.rope(handle, width=7, color=GOLD, stretch=side)
    p.shape("-34,-52! 34,-52! 30,-10 10,14! 10,28! -10,28! -10,14! -30,-10", GOLD)
    p.shape("-28,28! 28,28! 34,52! -34,52!", "#8a5a9c")  # base
    p.star(0, -22, 17, flat("#fff6c8"), outline=4)


def golden_star(p):
    p.star(0, 2, 58, p.gradient("#fff6b0", GOLD, "#e08a1e"), inner=0.54)


def paw(p):
    medal(p, "#6fc86a")
    p.oval(0, 14, 21, 17, WHITE, outline=4)
    for x, y in ((-28, -6), (-10, -24), (11, -24), (28, -6)):
        p.oval(x, y, 9, 12, WHITE, outline=4)


def large_heart(p):
    heart(p, 0, 0, size=1.25, color="#ff5a7a")


ACHIEVEMENTS = {"trophy": trophy, "star": golden_star, "paw": paw, "heart": large_heart}


def fusion(p):
    """Draws two balls that merge."""
    p.circle(-20, 0, 36, p.halo("#ff6a8a", strength=0.9), outline=0)
    p.circle(20, 0, 36, p.halo("#5ab8ff", strength=0.9), outline=0)
    p.circle(-22, 0, 29, "#ff6a8a")
    p.circle(22, 0, 29, "#5ab8ff")
    p.star(0, 0, 30, flat("#fff6c8"), tips=8, inner=0.5)


def summon(p):
    """Draws three crystals."""
    p.rays("#c86bff", strength=0.9)
    p.stamp("crystal", -26, 46, 66, p.gradient("#ffd0ff", "#b05af0"), turn=-20)
    p.stamp("crystal", 26, 46, 66, p.gradient("#d0e8ff", "#5a7af0"), turn=20)
    p.stamp("crystal", 0, 52, 108, p.gradient("#ffffff", "#d88aff", "#7a3ad8"))
    p.twinkle(0, -16, 16)


def shop(p):
    """Draws a shopping bag."""
    p.rope("-20,-16 -16,-48 16,-48 20,-16", width=5, color="#fff0d8", outline=4.5)
    p.shape("-44,-20! 44,-20! 50,48 0,54 -50,48", "#ff8a4a")  # bag
    coin(p, 0, 18, 21, sign="star")


def guild(p):
    """Draws a banner that hangs from a pole."""
    p.rect(-50, -54, 100, 13, WOOD, corner=6)  # pole
    p.shape("-38,-42! 38,-42! 38,34! 0,56! -38,34!", "#4a6ae0")
    p.shape("-26,-42! 26,-42! 26,26! 0,42! -26,26!", "#5f8af8", outline=4)
    p.star(0, -2, 24, GOLD)


def quest(p):
    """Draws a scroll with an exclamation mark."""
    scroll(p, PAPER, RED_SEAL)
    p.shape("-9,-22! 9,-22! 6,14! -6,14!", "#ff7a2e")  # exclamation mark
    p.circle(0, 26, 7, "#ff7a2e", outline=4)


def training(p):
    """Draws a dumb-bell."""
    p.rope("-38,0 38,0", width=8, color=STEEL)
    for side in (-1, 1):
        p.rect(30 * side - 9, -32, 18, 64, "#e0603a", corner=6)
        p.rect(48 * side - 8, -22, 16, 44, "#e88a4a", corner=6)


def hard(p):
    medal(p, "#f57c18")
    sword(p, 22, 22, size=0.9, turn=-42)
    sword(p, -22, 22, size=0.9, turn=42)


def heroic(p):
    medal(p, "#f0503f")
    emblem(p, "dark")


QUESTS = {
    "quest": quest,
    "fusion": fusion,
    "training": training,
    "summon": summon,
    "shop": shop,
    "guild": guild,
    "trophy": trophy,
    "hard": hard,
    "heroic": heroic,
}


def make():
    make_elements()
    make_rarities()
    make_skills()
    make_materials()
    make_equipment()
    make_gems()
    write_icons("currency", CURRENCIES)
    write_icons("consumables", CONSUMABLES)
    write_icons("grabbag", GRAB_BAGS)
    write_icons("equipment/set", EQUIPMENT_SETS)
    write_icons("timedmodifier", BOOSTS)
    write_icons("services", SERVICES)
    write_icons("achievements", ACHIEVEMENTS)
    write_icons("jobs", QUESTS)


if __name__ == "__main__":
    make()
