"""Draws short animations: skills, marks on the ground, fallen creatures, sparkles and snow."""

import math
import random
from typing import NamedTuple

from draw import STAMPS, corners, dark, flat, light, mix, point, read_points, save
from icons import ELEMENTS, WHITE, cross, emblem, heart, shield, slash
from rig import Clip, key

INK = "#2a1640"


class Effect(Clip):
    """An animation of about 200 units that is played once in front of a creature. The attacker is
    on the right. Nothing is visible at the end."""

    def __init__(self, frames=26, outline=4):
        super().__init__(frames, "effect:1", ink=INK, outline=outline)

    def flash(self, color, *, begin=1, end=None, size=1):
        """Adds a glow that grows and fades."""
        end = end or self.frames
        self.part(
            "flash%d" % begin,
            0,
            0,
            key(1, size=0.1, alpha=0),
            key(begin + 1, size=0.3, alpha=1),
            key(begin + 5, size=size),
            key(end, size=size * 1.25, alpha=0),
        )
        self.circle(0, 0, 96, self.halo(color, strength=0.85), outline=0)

    def pop(self, name, x=0, y=0, *, begin, full, end, turn=0, rise=0, size=1):
        """Starts a part that appears at `begin`, has its full size at `full`, and is gone at `end`.
        It turns while it appears, and rises while it disappears."""
        self.part(
            name,
            x,
            y,
            key(1, size=0.1, alpha=0),
            key(begin, size=0.2, alpha=0),
            key(begin + 1, alpha=1, turn=-turn),
            key(full - 1, size=size * 1.15, turn=0),
            key(full + 1, size=size),
            key(full + 4, alpha=0.6),
            key(end - 5, y=-rise * 0.7),
            key(end, y=-rise, size=size * 1.1, alpha=0),
        )

    def fly(self, count, *, begin=4, end=None, far=90, spin=120, first=0, fall=0):
        """Starts parts that fly off in all directions, one after the other. Draw each part in a
        loop, such as "for i in p.fly(8): ...". `first` is the direction of the first one, in
        degrees."""
        end = end or self.frames
        for i in range(count):
            # The parts fly a little differently, so that they don't look like a pattern.
            angle = math.radians(first + 360 * i / count + (0, 11, -9)[i % 3])
            distance = far * (1, 0.7, 0.88, 0.78)[i % 4]
            x, y = distance * math.cos(angle), distance * math.sin(angle)
            size = (1, 0.75, 0.9)[i % 3]
            self.part(
                "bit%d_%d" % (begin, i),
                0,
                0,
                key(1, size=0.2, alpha=0),
                key(begin, alpha=0),
                key(begin + 1, alpha=1, x=x * 0.3, y=y * 0.3, size=0.6),
                key((begin + end) // 2, x=x * 0.75, y=y * 0.75, size=size, turn=spin * 0.6),
                key(end, x=x, y=y + fall, size=0.5, turn=spin, alpha=0),
            )
            yield i

    def sparks(self, color, count=8, *, begin=6, far=88):
        """Adds small stars that fly off in all directions."""
        for i in self.fly(count, begin=begin, far=far):
            tone = light(color, 0.7) if i % 2 else color
            self.star(0, 0, 15, flat(tone), tips=4, inner=0.36, outline=0)


# -- drawings that several effects use ------------------------------------------------------------


def ribbon(road, *widths):
    """Returns the outline of a line that has the given width at each of its points. A width of 0
    makes a tip."""
    points = read_points(road)
    last = len(points) - 1
    left_side, right_side = [], []
    for i, width in enumerate(widths):
        before, after = points[max(0, i - 1)], points[min(i + 1, last)]
        step = width / 2 / math.hypot(after.x - before.x, after.y - before.y)
        dx, dy = (before.y - after.y) * step, (after.x - before.x) * step
        corner = "!" if width == 0 else ""
        left_side.append(point(points[i].x + dx, points[i].y + dy) + corner)
        right_side.append(point(points[i].x - dx, points[i].y - dy) + corner)
    return " ".join(left_side + right_side[::-1])


def leaf(p, x, y, height, turn=0):
    """Draws a leaf with a vein."""
    green = p.gradient("#d8ff9a", "#6cc934")
    p.stamp("leaf", x, y, height, green, turn=turn, outline=1.8, ink="#1f5a2a")
    p.line("0,-6 0,-72", 1.2, "#3f9a35", at=(x, y), size=height / 100, turn=turn)


def circle_of_stars(p, y, *, end, size=1):
    """Adds four stars that circle above a creature's head."""
    for i in range(4):
        keys = []
        for frame in range(1, end + 1, 3):
            angle = i * math.pi / 2 + (frame - 1) / (end - 1) * math.pi * 2
            nearness = math.sin(angle)
            keys.append(
                key(
                    frame,
                    x=54 * size * math.cos(angle),
                    y=16 * size * nearness,
                    size=size * (0.9 + 0.25 * nearness),
                )
            )
        p.part("star%d" % i, 0, y, *keys)
        p.star(0, 0, 20, p.gradient("#fff6b0", "#ffc92e"))


def cut(p, name, x=0, y=0, *, begin, size, turn, color="#ffd84a"):
    """Adds a cut, as if by a blade that moves to the lower right."""
    p.part(
        name,
        x,
        y,
        key(1, size=0.1, alpha=0),
        key(begin, alpha=0, x=-20, y=-26),
        key(begin + 1, alpha=1),
        key(begin + 4, size=1.1, x=0, y=0),
        key(begin + 8, x=8, y=8),
        key(begin + 13, alpha=0, x=14, y=14),
    )
    slash(p, 0, 0, size=size, turn=turn, color=WHITE, ink=color)


def arrows(p, color, *, up):
    """Draws three arrows that move past the creature."""
    p.flash(color, begin=2)
    way = -1 if up else 1
    for i, (x, begin) in enumerate(((-44, 3), (0, 6), (44, 9))):
        p.part(
            "arrow%d" % i,
            x,
            -34 * way,
            key(1, alpha=0),
            key(begin, alpha=0),
            key(begin + 3, alpha=1, y=14 * way),
            key(begin + 12, y=66 * way),
            key(begin + 17, alpha=0, y=86 * way),
        )
        shade = p.gradient("#ffffff", color, dark(color, 0.25))
        p.shape("0,-30! 26,0! 11,0! 11,28! -11,28! -11,0! -26,0!", shade, turn=0 if up else 180)


# -- blows ----------------------------------------------------------------------------------------


def strike(p):
    p.flash("#ffb04a", begin=4, size=0.8)

    cut(p, "cut", begin=2, size=2, turn=20)
    p.sparks("#ffd84a")


def heavy_strike(p):
    """Draws a burst that throws up stones."""
    p.flash("#ff7a3a", begin=4, size=1.1)

    p.pop("blow", begin=3, full=7, end=20, turn=30)
    p.star(0, 0, 72, p.gradient("#fff6b0", "#ffb02e", "#ff6a2e"), tips=9, inner=0.56)
    p.star(0, 0, 38, flat("#ffffff"), tips=9, inner=0.56, outline=0)

    for _ in p.fly(7, begin=6, far=100, spin=200, fall=36):
        p.shape("-10,-4! -2,-11! 10,-6! 9,8! -6,9!", "#a08a7a")


def flurry(p):
    """Draws three quick cuts."""
    p.flash("#ff9a3a", begin=4, size=0.8)
    for i, (x, y, turn) in enumerate(((-26, -16, 0), (20, -6, 60), (-4, 18, -40))):
        cut(p, "cut%d" % i, x, y, begin=2 + 5 * i, size=1.5, turn=turn, color="#ff8a3a")
    p.sparks("#ffb04a", 6, begin=10)


def shadow_bite(p):
    """Draws two rows of teeth that snap shut."""
    p.flash("#7a4ad8", begin=2, size=1.1)
    teeth = (
        "-70,-12! -56,-52 0,-66 56,-52 70,-12! 52,-22! 40,22! 24,-18! 0,34! -24,-18! -40,22! "
        "-52,-22!"
    )

    for name, side, turn in (("upper", 1, 0), ("lower", -1, 180)):
        p.part(
            name,
            0,
            0,
            key(1, alpha=0, y=-76 * side),
            key(2, alpha=1),
            key(7, y=-88 * side),
            key(10, y=6 * side),
            key(15, y=2 * side),
            key(24, alpha=0, y=-14 * side),
        )
        p.shape(teeth, p.gradient("#ffffff", "#cbb8f4"), at=(0, -16 * side), turn=turn)

    for i in p.fly(8, begin=10, far=96, spin=0):  # scraps of shadow
        p.circle(0, 0, 9, flat("#b07aff" if i % 2 else "#4a2a8a"), outline=0)


def gear_shot(p):
    """Draws three gears that roll in from the right and bounce off."""
    p.flash("#ffc93c", begin=8, size=0.9)

    for i, (y, radius, begin) in enumerate(((-34, 28, 2), (26, 34, 5), (-2, 24, 8))):
        p.part(
            "gear%d" % i,
            0,
            y,
            key(1, alpha=0, x=130),
            key(begin, alpha=0),
            key(begin + 1, alpha=1),
            key(begin + 6, x=-4, turn=-300),
            key(begin + 9, x=14, y=-16, turn=-200),
            key(begin + 17, alpha=0, x=44, y=40, turn=-40),
        )
        p.gear(0, 0, radius, p.gradient("#fff0a8", "#ffc23c", "#d07a1e"))
    p.sparks("#fff08a", begin=9)


# -- elements -------------------------------------------------------------------------------------


def spark(p):
    """Draws three flickering bolts of lightning."""
    p.flash("#ffe75a", begin=2, end=14, size=0.9)
    for i, (x, begin) in enumerate(((-24, 2), (22, 7), (0, 12))):
        p.part(
            "bolt%d" % i,
            x,
            70,
            key(1, alpha=0, height=0.1),
            key(begin, alpha=0),
            key(begin + 1, alpha=1, height=1.1),
            key(begin + 3, height=1),
            key(begin + 4, alpha=0.4),
            key(begin + 5, alpha=1),
            key(begin + 10, alpha=0),
        )
        p.stamp("bolt", 0, 0, 170, p.gradient("#ffffff", "#fff08a", "#ffc22e"), stretch=1.2)
    p.sparks("#ffe75a", begin=10)


def flame(p, height, opacities, *, x=0, y=0, turn=0, stretch=1):
    """Draws nested flames, rotated around the origin. `opacities` run from the tip to the base."""
    steps = len(opacities) - 1
    with p.group('transform="rotate(%d)"' % turn):
        for size, tip, base in (
            (1, "#f2502a", "#ff9a2e"),
            (0.74, "#ffa02e", "#ffe27a"),
            (0.46, "#ffe27a", "#fffbe0"),
        ):
            colors = [mix(tip, base, i / steps) for i in range(steps + 1)]
            fill = p.gradient(*("%s/%s" % pair for pair in zip(colors, opacities)))
            ink = p.gradient(*("#7a1f10/%s" % opacity for opacity in opacities))
            p.shape(
                STAMPS["flame"],
                fill,
                at=(x, y),
                size=size * height / 100,
                stretch=stretch,
                outline=2 if size == 1 else 0,
                ink=ink,
            )


def fireball(p):
    """Draws three flames, and sparks that rise from them."""
    p.flash("#ff7a2e", begin=2, size=1.1)

    for i, (x, height, begin) in enumerate(((-40, 96, 5), (40, 92, 7), (0, 150, 3))):
        p.part(
            "fire%d" % i,
            x,
            62,
            key(1, size=0.1, alpha=0),
            key(begin, alpha=0),
            key(begin + 1, alpha=1),
            key(begin + 5, size=1.1),
            key(begin + 9, width=0.85, height=1.2),
            key(begin + 13, width=1.05, height=1),
            key(25, size=0.5, alpha=0, y=-30),
        )
        flame(p, height, opacities=(0.95, 0.5, 0.1), stretch=1.15)

    for _ in p.fly(8, begin=7, far=100, spin=0, fall=-40):
        p.circle(0, 0, 7, flat("#ffc22e"), outline=0)


def vine(p, road):
    """Draws a vine with leaves, which fades out at the bottom."""

    def fading(tip, root):
        return p.custom_gradient(
            "linear", ((0, tip), (0.6, root), (1, root + "/0")), 'x2="0" y2="1"'
        )

    stem = ribbon(road, 11, 11, 9, 7, 0)
    p.shape(stem, fading("#8ede52", "#4fa83a"), outline=2, ink=fading("#1f5a2a", "#1f5a2a"))
    shine = " ".join(road.split()[:-1])  # it doesn't reach the tip
    p.line(shine, 1.8, fading("#e4ffb0", "#e4ffb0"))
    for (x, y, _), turn in zip(read_points(road)[1:], (60, -50, -20)):
        leaf(p, x, y, 22, turn)


def lash(p, name, *, first, last, gone, last_alpha=1):
    """Starts a part that is visible from the frame `first` on, and fades between `last` and `gone`.
    Ten frames later, it is shown again from the other side."""
    keys = [key(1, alpha=0)]
    for start, width in ((1, 0.9), (11, -0.9)):  # a negative width mirrors it
        keys += [
            key(start + first - 1, alpha=0, width=width),
            key(start + first, alpha=1, width=width),
            key(start + last, alpha=last_alpha, width=width),
            key(start + gone, alpha=0, width=width),
        ]

    p.part(name, 0, 0, *keys)


def vine_whip(p):
    """Draws a vine that lashes out twice. Each position of the vine is a part of its own."""
    lash(p, "trail", first=5, last=8, gone=12, last_alpha=0.9)
    trail = p.gradient("#ffffff/0.2", "#ffffff/0.9")
    p.shape("98,-30! 64,-78 10,-80 -38,8! -10,-44 50,-52", trail, outline=0)

    for first, last, gone, road in (
        (1, 2, 3, "96,48 108,14 106,-24 88,-50 64,-54"),
        (3, 4, 5, "96,48 112,0 104,-54 70,-84 28,-78"),
        (5, 5, 6, "96,48 104,-2 78,-50 34,-66 -12,-46"),
        (6, 9, 10, "96,48 98,6 66,-26 20,-20 -36,20"),
        (10, 10, 14, "96,48 102,14 78,-12 42,-2 4,28"),
    ):
        lash(p, "vine%d" % first, first=first, last=last, gone=gone)
        vine(p, road)

    lash(p, "hit", first=6, last=8, gone=12)
    p.star(0, 0, 30, WHITE, tips=8, inner=0.34, turn=12, outline=2.4, ink="#8ede52")

    for i in p.fly(7, begin=7, far=92, fall=24):
        leaf(p, 0, 8, 20, turn=i * 51)


def foam(p, bubbles):
    """Draws bubbles, given as "x,y,radius ...", with a single outline around all of them."""
    bubbles = [[float(value) for value in bubble.split(",")] for bubble in bubbles.split()]
    for x, y, radius in bubbles:
        p.circle(x, y, radius, outline=3.6, ink="#1d5fae")
    for x, y, radius in bubbles:
        p.circle(x, y, radius, p.gradient("#ffffff", "#ffffff", "#c4ecff"), outline=0)


def wave(p):
    """Draws a wave that breaks to the left."""
    hollow = "-20,40 4,16 6,-14 -10,-34 -34,-34 -54,-12!"
    p.shape(
        "-100,52! -56,48 " + hollow + " -62,-42 -40,-74 4,-84 42,-66 58,-28 72,14 112,52!",
        p.gradient("#e8fcff/0.95", "#7fdcff/0.75", "#2f9df0/0.55", "#2f9df0/0"),
        outline=2,
        ink=p.gradient("#1d5fae", "#1d5fae", "#1d5fae/0"),
    )
    shade = p.gradient("#1f6fd6/0.5", "#1f6fd6/0.1")
    p.shape(hollow + " -30,-50! 4,-50 26,-18 22,22", shade, outline=0)
    for streak in (
        "-48,-34 -22,-62 14,-56 34,-20 34,24",
        "-20,-74 22,-66 46,-30 54,10 66,36",
        "-40,-38 -10,-50 20,-30 22,6 6,32",
    ):
        white = p.gradient("#ffffff/0.95", "#ffffff/0.1")
        p.shape(ribbon(streak, 0, 4, 5, 3, 0), white, outline=0)
    foam(
        p,
        "-55,-8,4 -58,-18,6 -62,-30,5 -55,-36,9 -47,-52,8 -34,-62,11 -16,-74,9 -2,-80,11 16,-80,7 "
        "28,-74,6 40,-67,4",
    )


def splash(p):
    """Draws water that splashes up on both sides of the target."""
    for jet in (
        "-70,2 -80,-20 -92,-32 -104,-30",
        "-56,2 -66,-42 -76,-62 -92,-70",
        "-34,2 -40,-30 -48,-48 -58,-54",
        "38,2 42,-26 48,-40 58,-46",
        "56,2 64,-38 74,-58 90,-64",
        "70,2 80,-16 90,-24 100,-22",
    ):
        p.shape(
            ribbon(jet, 26, 16, 10, 2),
            p.gradient("#ffffff/0.95", "#8fe0ff/0.75", "#2f9df0/0.1"),
            outline=2,
            ink=p.gradient("#1d5fae", "#1d5fae/0.7", "#1d5fae/0"),
        )
        end = read_points(jet)[-1]
        p.circle(end.x * 1.06, end.y + 2, 4.5, WHITE, outline=1.8, ink="#1d5fae")
    foam(
        p,
        "-94,1,4 -84,-3,7 -70,-2,10 -56,1,6 -44,-5,11 -28,0,7 -14,2,5 -2,-1,8 14,1,6 26,-4,10 "
        "42,0,7 56,-3,9 70,1,6 80,-1,4",
    )


def tidal_burst(p):
    """Draws a wave that rolls in from the right and breaks over the target."""
    p.flash("#8fe4ff", begin=6, end=20, size=0.9)

    p.part(
        "wave",
        0,
        0,
        key(1, alpha=0, size=0.6, x=90, y=20),
        key(3, alpha=1),
        key(9, size=1, x=6, y=0),
        key(12, x=-14, turn=-6, width=1.08),
        key(17, alpha=0, x=-44, height=0.6, y=22),
    )
    wave(p)

    p.part(
        "splash",
        -6,
        46,
        key(1, alpha=0, height=0.2),
        key(10, alpha=0),
        key(12, alpha=1, height=0.8),
        key(15, height=1.1),
        key(24, alpha=0, height=0.3, width=1.15),
    )
    splash(p)
    water = p.gradient("#ffffff", "#8fdcff", "#3a9df0")

    for i in p.fly(10, begin=11, far=100, spin=0, fall=30):
        p.stamp("drop", 0, 8, 18, water, turn=i * 36 + 90, outline=1.6, ink="#1d5fae")


def warp(p):
    """Draws a hole with a spiral in it, which opens and closes again."""
    p.flash("#c86bff", begin=2, size=1.1)

    p.part(
        "hole",
        0,
        0,
        key(1, alpha=0, size=0.1),
        key(2, alpha=1),
        key(10, size=1.2, turn=200),
        key(20, size=1, turn=460),
        key(28, size=0.1, alpha=0, turn=640),
    )
    p.circle(0, 0, 70, flat("#1c0c3a"), ink="#ff8af0")
    spiral = "0,0 14,-12 4,-28 -22,-20 -26,16 6,38 44,18 46,-28 10,-58 -40,-46 -62,0 -46,44 4,64"
    p.line(spiral, 12, "#ff8af0")
    p.line(spiral, 5, "#ffffff")

    for i in p.fly(8, begin=8, far=100, spin=180):
        p.shape("-8,-8! 8,-8! 8,8! -8,8!", flat("#7dfcff" if i % 2 else "#ff9af0"), outline=3)


def poison_cloud(p):
    """Draws green clouds that rise."""
    p.flash("#8fd84a", begin=2)
    puffs = ((-40, 20, 34), (38, 16, 36), (-12, -26, 36), (26, -34, 26), (0, 26, 40))
    for i, (x, y, radius) in enumerate(puffs):
        p.pop("cloud%d" % i, x, y, begin=2 + i * 2, full=8 + i * 2, end=30, rise=34)
        p.oval(0, 0, radius, radius * 0.9, "#a6e85a" if i % 2 else "#7ac04a")
        shine = (-radius * 0.35, -radius * 0.4, radius * 0.24, radius * 0.14)
        p.shine(*shine, turn=-30, alpha=0.5)

    for _ in p.fly(6, begin=10, far=92, spin=0, fall=-50):
        p.circle(0, 0, 8, "#c8ff7a")


def shard(p, size, turn):
    """Draws a splinter of a rock."""
    outline, lit_side = "-10,-4! -2,-11! 10,-6! 9,8! -6,9!", "-10,-4! -2,-11! 10,-6! 0,0!"
    p.shape(outline, flat("#6a4458"), size=size, turn=turn, outline=1.8, ink="#3a1420")
    p.shape(lit_side, flat("#a87a86"), size=size, turn=turn, outline=0)


def rock(p):
    """Draws a burning rock that falls to the lower left."""
    p.circle(0, 0, 50, p.halo("#ff8a2e", strength=0.8), outline=0)
    flame(p, 170, opacities=(0, 0.8, 1), y=13, turn=32, stretch=0.56)

    # The rock, its bright top, its right side, and its glowing bottom.
    rock = "-25,2! -21,-14! -9,-24! 8,-25! 21,-15! 26,4! 17,19! 2,25! -17,18!"
    p.shape(rock, flat("#6a4458"), outline=2, ink="#3a1420")
    p.shape("-20,-13! -9,-23! 8,-24! 20,-14! 9,-10! -6,-12!", flat("#b08894"), outline=0)
    p.shape("20,-14! 25,4! 13,6! 9,-10!", flat("#8a5c6c"), outline=0)
    p.shape("-24,3! -17,17! 2,24! 16,18! 4,17! -12,11!", flat("#ff9a2e"), outline=0)

    cracks = (
        "-22,8! -11,3! -8,-5! -14,-11!",
        "-11,3! -1,9! 6,3! 13,7! 21,3!",
        "-1,9! 1,20!",
        "6,3! 5,-5!",
    )
    for width, color in ((4, "#ff7a1e"), (1.8, "#fff0a0")):
        for crack in cracks:
            p.line(crack, width, color)


def blast(p):
    """Draws a ring of flames around the target."""
    stops = ((0.4, "#fff6b0/0"), (0.72, "#ffd05a/0.8"), (1, "#ff8a2e/0"))
    p.circle(0, 0, 66, p.custom_gradient("radial", stops, ""), outline=0)
    for i in range(10):
        height = (56, 36, 46, 30)[i % 4]
        turn = i * 36 + (0, 9, -7)[i % 3]
        flame(p, height, opacities=(1, 1, 0.5, 0), y=-34, turn=turn, stretch=44 / height)


def meteor(p):
    """Draws a burning rock that falls from the upper right and bursts."""

    p.part(
        "rock",
        0,
        6,
        key(1, x=120, y=-180, alpha=1),
        key(10, x=0, y=0),
        key(12, alpha=0),
    )
    rock(p)
    p.flash("#ff8a2e", begin=9, end=20, size=0.9)

    p.part(
        "blast",
        0,
        0,
        key(1, alpha=0, size=0.6),
        key(10, alpha=0),
        key(11, alpha=1),
        key(14, size=1),
        key(18, alpha=0.9),
        key(24, size=1.15, alpha=0, turn=10),
    )
    blast(p)

    p.part(
        "core",
        0,
        0,
        key(1, alpha=0, size=0.3),
        key(8, alpha=0),
        key(10, alpha=1),
        key(11, size=1),
        key(14, alpha=0, size=1.2),
    )
    p.star(0, 0, 46, p.glow("#ffd84a", edge=0.3), tips=11, inner=0.6, outline=0)

    for i in p.fly(9, begin=11, far=100, spin=240, fall=40):
        shard(p, size=(0.8, 0.5, 0.65)[i % 3], turn=i * 40)

    for _ in p.fly(7, begin=13, far=84, spin=0, first=20, fall=-30):
        p.circle(0, 0, 4, flat("#ffe27a"), outline=1.6, ink="#ff7a1e")


# -- help, and changes of strength ----------------------------------------------------------------


def guard(p):
    p.flash("#5ab0ff", begin=2)

    p.pop("shield", begin=2, full=7, end=26, size=1.25)
    shield(p, 0, 0, color="#5ab0ff")
    right_half = "0,-34! 26,-27! 24,3 13,22 0,32!"
    p.shape(right_half, WHITE, outline=0, alpha=0.35)
    p.sparks("#9ad8ff", 6, begin=8, far=96)


def mend(p):
    """Draws a cross, and leaves around it."""
    p.flash("#8fe85a", begin=2)

    p.pop("cross", begin=3, full=8, end=26, rise=24, size=1.2)
    cross(p, 0, 0, size=1.4, color=p.gradient("#ffffff", "#b8ff9a"))

    for i in p.fly(8, begin=5, far=84, spin=60, fall=-30):
        p.stamp("leaf", 0, 12, 30, "#a6ee6a" if i % 2 else "#5fc04a", turn=i * 45)


def greater_mend(p):
    """Draws a heart with a cross in front of rays, and small crosses around it."""
    p.flash("#ff9ac8", begin=2, size=1.2)

    p.pop("rays", begin=2, full=9, end=30, turn=60, size=1.2)
    p.star(0, 0, 88, flat("#fff6b0"), tips=12, inner=0.6, outline=0, alpha=0.7)

    p.pop("heart", begin=4, full=9, end=30, rise=16, size=1.15)
    heart(p, 0, 4, size=1.2, color="#ff6f9a")
    cross(p, 0, 0, size=0.8)

    for _ in p.fly(8, begin=8, far=96, spin=0, fall=-30):
        cross(p, 0, 0, size=0.36, color=flat("#eaffd8"), outline=3)


def stun(p):
    p.flash("#ffe14a", end=16, size=0.9)
    circle_of_stars(p, -50, end=31)


def rally(p):
    arrows(p, "#ffc22e", up=True)
    p.sparks("#fff08a", 6, begin=12)


def weaken(p):
    arrows(p, "#a86bff", up=False)


def ward(p):
    """Draws a star with the emblem of the element that it protects from."""
    p.flash("#5a8aff", begin=2, size=1.1)

    p.pop("rune", begin=2, full=8, end=28, turn=120, size=1.15)
    p.star(0, 0, 84, flat("#bfe8ff"), tips=6, inner=0.58, ink="#2a6fd0", alpha=0.9)
    p.circle(0, 0, 58, "#4a7ae8")
    emblem(p, "mystic", 0, 0, size=1.3)
    p.sparks("#9ad8ff", 6, begin=10, far=100)


def life_steal(p):
    """Draws drops of blood that fly from the target to the attacker."""
    p.flash("#ff3f5a", begin=2, size=0.9)
    for i, y in enumerate((-40, 30, -8, 44, 10, -26)):
        begin = 3 + i * 2
        p.part(
            "drop%d" % i,
            -30,
            y,
            key(1, alpha=0, size=0.4),
            key(begin, alpha=0),
            key(begin + 2, alpha=1, size=1),
            key(begin + 8, x=70, y=-12),
            key(begin + 13, x=130, alpha=0, size=0.5),
        )
        p.stamp("drop", 0, 12, 40, p.gradient("#ff9aa8", "#e0203f"), turn=80)

    p.pop("heart", begin=3, full=8, end=22, size=0.95)
    heart(p, 0, 0, color="#ff5a6f")


class Skill(NamedTuple):
    draw: object  # a function that draws the effect
    frames: int


# The effects of the skills, by the names of their files.
SKILLS = {
    "strike": Skill(strike, frames=26),
    "heavystrike": Skill(heavy_strike, frames=26),
    "flurry": Skill(flurry, frames=28),
    "guard": Skill(guard, frames=26),
    "mend": Skill(mend, frames=26),
    "greatermend": Skill(greater_mend, frames=30),
    "spark": Skill(spark, frames=26),
    "fireball": Skill(fireball, frames=26),
    "vinewhip": Skill(vine_whip, frames=26),
    "tidalburst": Skill(tidal_burst, frames=26),
    "shadowbite": Skill(shadow_bite, frames=26),
    "gearshot": Skill(gear_shot, frames=28),
    "warp": Skill(warp, frames=28),
    "poisoncloud": Skill(poison_cloud, frames=32),
    "stun": Skill(stun, frames=31),
    "rally": Skill(rally, frames=30),
    "weaken": Skill(weaken, frames=28),
    "ward": Skill(ward, frames=28),
    "lifesteal": Skill(life_steal, frames=28),
    "meteor": Skill(meteor, frames=30),
}


def skills():
    for name, skill in SKILLS.items():
        p = Effect(skill.frames, outline=2.4)  # about as thick as the outlines of the pets
        skill.draw(p)
        save("swfs/effects/%s.svg" % name, p.clip())


# -- buffs, marks and decorations -----------------------------------------------------------------


def stunned():
    """Draws stars that circle above a stunned creature."""
    p = Effect(31)
    circle_of_stars(p, 16, end=31, size=0.65)
    save("swfs/effects/stunned.svg", p.clip())


def poisoned():
    """Draws bubbles that rise from a poisoned creature."""
    p = Effect(40)
    for i in range(5):
        begin = 1 + i * 7
        p.part(
            "bubble%d" % i,
            -36 + i * 18,
            20 - (i % 2) * 16,
            key(1, alpha=0, size=0.3),
            key(begin, alpha=0),
            key(begin + 3, alpha=1),
            key(begin + 8, size=1, y=-30),
            key(min(40, begin + 12), size=1.2, y=-46, alpha=0),
        )
        p.circle(0, 0, 13, "#a6e85a")
        p.shine(-4, -5, 4, 3, turn=-30, alpha=0.8)
    save("swfs/effects/poisoned.svg", p.clip())


def protected():
    """Draws the shields of protected creatures."""
    # They are on the ground next to each other, so that they don't cover the face.
    for name, x, color in (("shielded", -24, "#5ab0ff"), ("warded", 24, "#b98aff")):
        p = Effect(40)
        p.part("shield", x, -8, key(1, size=0.3), key(20, size=0.33), key(40, size=0.3))
        shield(p, 0, 0, color=color)
        save("swfs/effects/%s.svg" % name, p.clip())


def turn_mark(color):
    """Draws the glowing ring under the creature whose turn it is."""
    p = Clip(40, "idle:1")

    p.part(
        "glow",
        0,
        0,
        key(1, size=1, alpha=0.7),
        key(20, size=1.08, alpha=1),
        key(40, size=1, alpha=0.7),
    )
    p.oval(0, 0, 92, 28, p.halo(color, strength=0.9), outline=0)

    p.part("ring", 0, 0, key(1, size=1), key(20, size=1.05), key(40, size=1))
    p.oval(0, 0, 78, 22, outline=11)
    p.oval(0, 0, 78, 22, outline=5, ink=light(color, 0.35))

    # Four sparks run around the ring.
    for i in range(4):
        keys = []
        for frame in range(1, 41, 3):
            angle = math.pi * 2 * ((frame - 1) / 39 + i / 4)
            x, y = 78 * math.cos(angle), 22 * math.sin(angle)
            keys.append(key(frame, x=x, y=y, size=1 + 0.25 * math.sin(angle)))
        p.part("spark%d" % i, 0, 0, *keys)
        p.star(0, 0, 11, flat(light(color, 0.8)), tips=4, inner=0.4, outline=3)
    return p


def spirit(color):
    """Draws the sleeping ghost of a fallen creature, with a halo."""
    p = Clip(60, "idle:1", ink=dark(color, 0.72), outline=5)

    p.part("shadow", 0, 0, key(1, size=1), key(30, size=0.86), key(60, size=1))
    p.oval(0, 0, 56, 11, p.halo("#140a26", strength=0.6), outline=0)

    p.part(
        "spirit",
        0,
        -78,
        key(1, y=0),
        key(15, y=-7, turn=2),
        key(30, y=-14, turn=0),
        key(45, y=-7, turn=-2),
        key(60, y=0, turn=0),
    )
    p.circle(0, 0, 88, p.halo(color, strength=0.5), outline=0)
    p.shape(
        "-44,-4 -36,-42 0,-58 36,-42 46,-2 42,34 54,52! 30,48 14,58! 0,46 -16,58! -28,44 -46,50! "
        "-40,30",
        p.gradient("#ffffff", light(color, 0.4), color),
    )

    # The closed eyes, the mouth, the cheeks and the halo.
    for x in (-10, 20):
        p.line("%d,-12 %d,-5 %d,-12" % (x - 10, x, x + 10), 5)
    p.line("0,12 6,16 12,11", 4.5)
    p.oval(-22, 4, 8, 5, p.halo("#ff6f7d", strength=0.8), outline=0)
    p.oval(32, 4, 7, 5, p.halo("#ff6f7d", strength=0.8), outline=0)
    p.oval(2, -78, 27, 8, outline=11)
    p.oval(2, -78, 27, 8, outline=5, ink="#ffe27a")

    snores(p)
    return p


def snores(p):
    """Adds three letters "Z" that appear one after the other."""
    for i, size in enumerate((9, 13, 17)):
        begin = 1 + i * 14
        p.part(
            "sleep%d" % i,
            46 + i * 16,
            -124 - i * 22,
            key(1, alpha=0),
            key(begin, alpha=0),
            key(begin + 8, alpha=1),
            key(min(60, begin + 26), alpha=0, y=-10),
        )
        letter = corners((-size, -size), (size, -size), (-size, size), (size, size))
        p.rope(letter, width=5, color="#ffffff", outline=3)


def marks():
    for element, color in ELEMENTS.items():
        save("swfs/pets/type/turn_%s.svg" % element, turn_mark(color).clip("-110 -50 220 100"))
        save("swfs/pets/death_%s.svg" % element, spirit(color).clip("-110 -210 220 230"))


def sparkle():
    """Draws the animation for unlocking a zone. The padlock disappears behind a star."""
    p = Effect(27)
    p.labels = "idle:1"
    p.flash("#ffe27a", size=1.2)

    p.part("big", 0, 0, key(1, size=0.2, turn=-90), key(6, size=1.4, turn=0), key(8, size=1.2))
    p.star(0, 0, 64, p.gradient("#ffffff", "#ffe27a", "#ffb02e"), inner=0.5)
    colors = ("#ffe27a", "#ffffff", "#9ae8ff", "#ffb0e0")

    for i in p.fly(8, begin=2, far=108, spin=160):
        p.star(0, 0, 20, flat(colors[i % 4]), inner=0.5)

    for i in p.fly(8, begin=7, far=84, spin=-160, first=22):
        p.star(0, 0, 13, flat(colors[(i + 1) % 4]), tips=4, inner=0.36, outline=0)
    save("swfs/zones/zonestars.svg", p.clip())


def snow():
    """Draws snow that falls over the whole screen. It repeats seamlessly every six seconds."""
    dice = random.Random(7)
    height, frames = 820, 181
    p = Clip(frames, "idle:1")
    for i in range(64):
        # Large flakes are near, so they fall faster.
        size = dice.uniform(1.6, 7)
        if size < 3.4:
            falls = 1
        elif size < 5.4:
            falls = 2
        else:
            falls = 3
        keys = snowflake_keys(dice, height, frames, falls)
        p.part("flake%d" % i, dice.uniform(-600, 600), -height / 2, *keys)
        p.circle(0, 0, size, flat("#fff"), outline=0, alpha=0.85)
    save("swfs/decorations/Snow.svg", p.clip("-600 -410 1200 820"))


def snowflake_keys(dice, height, frames, falls):
    """Returns the keys of a snowflake that falls from the top to the bottom several times. It
    starts and ends somewhere in between."""
    start = dice.uniform(0.1, 0.9) * height
    speed = falls * height / (frames - 1)
    keys = [key(1, y=start, x=0)]
    top = 1  # the frame at which the flake is at the top
    for fall in range(1, falls + 1):
        bottom = int(1 + (fall * height - start) / speed)
        middle = (top + bottom) // 2
        keys += [
            key(middle, y=(start + speed * (middle - 1)) % height, x=dice.uniform(-16, 16)),
            key(bottom, y=height, x=0),
            key(bottom + 1, y=0),
        ]
        top = bottom + 1
    return keys + [key(frames, y=start)]


def make():
    skills()
    stunned()
    poisoned()
    protected()
    marks()
    sparkle()
    snow()


if __name__ == "__main__":
    make()
