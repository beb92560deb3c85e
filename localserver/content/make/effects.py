"""Draws short animations: skills, marks on the ground, fallen creatures, sparkles and snow."""

import math
import random
from typing import NamedTuple

from draw import STAMPS, corners, dark, flat, light, mix, point, read_points, save
from icons import ELEMENTS, WHITE, cross, emblem, heart, shield, slash
from rig import Clip, key

INK = "#2a1640"
WARP_PINK, WARP_BLUE, WARP_INK = flat("#ff9af0"), flat("#7dfcff"), "#3a1a78"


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

    def appear(self, name, *, first, last, gone):
        """Starts a part that is suddenly there in the frame `first`, and fades between `last` and
        `gone`."""
        self.part(
            name,
            0,
            0,
            key(1, alpha=0),
            key(first - 1, alpha=0),
            key(first, alpha=1),
            key(last, alpha=1),
            key(gone, alpha=0),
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
    makes a tip, and a corner of the road stays a corner."""
    points = read_points(road)
    last = len(points) - 1
    left_side, right_side = [], []
    for i, width in enumerate(widths):
        before, after = points[max(0, i - 1)], points[min(i + 1, last)]
        step = width / 2 / math.hypot(after.x - before.x, after.y - before.y)
        dx, dy = (before.y - after.y) * step, (after.x - before.x) * step
        corner = "!" if width == 0 or points[i].corner else ""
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


def fading_shadow(p, color):
    """Returns a gradient that fades out to the right."""
    return p.custom_gradient("linear", ((0, color), (0.5, color), (1, color + "/0")), "")


def jaw(p, outline, fangs, *, turn=0):
    """Draws a jaw made of shadow, with its joint at the origin. `fangs` are given as
    (x, y, length). They point down unless `turn` rotates them."""
    for x, y, length in fangs:
        ivory = p.gradient("#d9c8ff", "#ffffff")
        p.stamp("fang", x, y, length, ivory, turn=turn, outline=1.8, ink="#2a1456")
    violet, rim = fading_shadow(p, "#3d1f80"), fading_shadow(p, "#b98aff")
    p.shape(outline, violet, outline=2, ink=rim, alpha=0.9)


def upper_jaw(p):
    """Draws the head of a wolf that looks to the left, without its lower jaw."""
    head = (
        "14,2! -50,-3 -100,-2! -109,-16 -94,-29 -64,-36 -42,-56 -22,-62! -6,-96! 10,-62! 44,-74! "
        "36,-46! 70,-44! 48,-22! 66,-4!"
    )
    jaw(p, head, ((-92, -6, 30), (-74, -5, 16), (-57, -4, 20), (-41, -3, 14), (-27, -2, 11)))
    p.shape("-64,-30! -34,-43! -40,-27 -53,-24", flat("#ffb0f4"), outline=1.6, ink="#ffffff")  # eye


def lower_jaw(p):
    fangs = ((-84, 6, 24), (-66, 7, 14), (-49, 8, 16), (-33, 8, 11))
    jaw(p, "14,0! -40,6 -92,2! -94,14 -70,26 -20,28 40,18!", fangs, turn=180)


def shadow_bite(p):
    """Draws the shadow of a wolf that leaps in from the right, bites, and dissolves."""
    p.flash("#8a4af0", begin=6, end=24)

    # `opening` is how far the jaw turns before the bite, in degrees.
    for name, draw, opening in (("lower", lower_jaw, -26), ("upper", upper_jaw, 30)):
        p.part(
            name,
            50,
            6,
            # The wolf leaps in from the right, and opens its jaws.
            key(1, alpha=0, x=92, y=-26, turn=opening * 0.3, size=0.65),
            key(2, alpha=1),
            key(6, x=8, y=0, turn=opening, size=0.95),
            # It bites.
            key(8, x=-4, turn=0),
            # It dissolves.
            key(12, alpha=0.9, x=-2, size=0.9),
            key(19, alpha=0, x=-14, y=-8, size=1.1),
        )
        draw(p)

    p.appear("bite", first=8, last=10, gone=15)
    p.star(-14, 8, 32, WHITE, tips=8, inner=0.34, turn=12, outline=2.4, ink="#b07aff")

    for i in p.fly(8, begin=9, far=92, spin=90, fall=-24):  # shreds of the shadow
        violet = flat("#a87aff" if i % 2 else "#4a2496")
        p.stamp("drop", 0, 10, 28, violet, turn=90 + i * 45, outline=0)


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


def lightning(p, road):
    """Draws a bolt of lightning along a road with corners. It has a tip at both ends."""
    bends = len(road.split()) - 2
    bolt = ribbon(road, 0, *[13] * bends, 0)
    core = ribbon(road, 0, *[4] * bends, 0)
    p.shape(bolt, flat("#ffe14a"), outline=1.8, ink="#5a35c8")
    p.shape(core, WHITE, outline=0)


def strokes(p):
    """Adds lightning from the right. Every two frames, it takes another road to the target."""
    for first, road, branch in (
        (4, "104,-62! 72,-64! 80,-40! 38,-40! 48,-16! 0,0!", "80,-40! 58,-22! 66,-8! 44,8!"),
        (6, "104,-62! 88,-34! 66,-46! 54,-12! 30,-26! 0,0!", "66,-46! 40,-62! 38,-48! 10,-58!"),
        (8, "104,-62! 70,-50! 76,-26! 44,-32! 38,-4! 0,0!", "44,-32! 22,-46! 16,-30! -14,-40!"),
    ):
        p.appear("stroke%d" % first, first=first, last=first + 1, gone=first + 3)
        lightning(p, branch)
        lightning(p, road)


def crackles(p):
    """Adds small bolts that appear on both sides of the target, in one place after the other."""
    for first, left, right in (
        (9, "-66,-20! -46,-34! -44,-14! -20,-30! -16,-10!", "24,44! 40,24! 48,38! 68,12!"),
        (12, "-58,34! -40,16! -34,34! -10,20! -6,38!", "18,-52! 36,-38! 42,-52! 64,-26!"),
        (15, "-48,-52! -30,-38! -24,-54! -2,-36!", "30,4! 48,-8! 54,10! 74,-4!"),
        (18, "-70,10! -52,-4! -46,14! -26,2!", "10,50! 24,34! 36,50! 52,32!"),
    ):
        p.appear("crackle%d" % first, first=first, last=first + 2, gone=first + 4)
        lightning(p, left)
        lightning(p, right)


def spark(p):
    """Draws lightning that strikes from a spark on the right, and then crackles around the
    target."""
    p.flash("#ffe75a", begin=5, end=22, size=0.9)

    p.part(
        "source",
        104,
        -62,
        key(1, alpha=0, size=0.2),
        key(2, alpha=1),
        key(5, size=1, turn=60),
        key(9, alpha=0, size=0.3, turn=120),
    )
    p.circle(0, 0, 26, p.halo("#a48aff", strength=0.9), outline=0)
    p.star(0, 0, 20, WHITE, tips=6, inner=0.4, outline=1.8, ink="#ffd83a")
    strokes(p)

    p.appear("hit", first=5, last=9, gone=13)
    p.star(0, 0, 34, WHITE, tips=8, inner=0.34, turn=12, outline=2.4, ink="#ffc22e")
    crackles(p)
    p.sparks("#ffe75a", 6, begin=9)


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


def puffs(p, circles, colors, ink):
    """Draws circles, given as "x,y,radius ...", with a single outline around all of them. The
    colours run from top to bottom."""
    circles = [[float(value) for value in circle.split(",")] for circle in circles.split()]
    for x, y, radius in circles:
        p.circle(x, y, radius, outline=3.6, ink=ink)
    for x, y, radius in circles:
        p.circle(x, y, radius, p.gradient(*colors), outline=0)


def foam(p, bubbles):
    puffs(p, bubbles, ("#ffffff", "#ffffff", "#c4ecff"), ink="#1d5fae")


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


def ripples(p):
    """Adds two pairs of bent waves that move in from the right."""
    for i in range(2):
        begin = 1 + i * 3
        p.part(
            "ripple%d" % i,
            0,
            0,
            key(1, alpha=0, x=112, size=0.6),
            key(begin, x=112),
            key(begin + 2, alpha=1),
            key(begin + 7, x=8, size=1.1),
            key(begin + 9, alpha=0, x=-10, width=0.3),
        )
        wave_front = ribbon("18,-46 4,-24 0,0 4,24 18,46", 0, 6, 9, 6, 0)
        p.shape(wave_front, WARP_PINK, outline=1.8, ink=WARP_INK)
        p.shape(wave_front, WARP_BLUE, at=(16, 0), outline=1.8, ink=WARP_INK)


def whirl(p):
    """Draws a dark hole with three arms that wind around it."""
    stops = ((0, "#14062e/0.9"), (0.5, "#2a1060/0.65"), (0.8, "#6a2ac8/0.4"), (1, "#c86bff/0"))
    p.circle(0, 0, 76, p.custom_gradient("radial", stops, ""), outline=0)
    arm = ribbon("0,-8 22,-16 40,2 31,34 -4,50 -44,36", 0, 10, 13, 11, 7, 0)
    for turn, color in ((0, WARP_PINK), (120, WARP_BLUE), (240, flat("#c9a0ff"))):
        p.shape(arm, color, turn=turn, outline=1.8, ink=WARP_INK)
    p.circle(0, 0, 8, WHITE, outline=0)


def splinters(p):
    """Adds splinters that fall towards the middle from all sides."""
    for i in range(8):
        angle = math.radians(45 * i)
        begin = 8 + i % 3
        p.part(
            "splinter%d" % i,
            0,
            0,
            key(1, alpha=0, x=96 * math.cos(angle), y=96 * math.sin(angle)),
            key(begin, alpha=0),
            key(begin + 2, alpha=1, turn=40),
            key(begin + 9, x=0, y=0, size=0.3, turn=300),
            key(begin + 10, alpha=0),
        )
        color = WARP_BLUE if i % 2 else WARP_PINK
        p.shape("-9,-6! 5,-10! 9,7! -4,9!", color, outline=1.8, ink=WARP_INK)


def warp(p):
    """Draws waves from the right that wind up into a hole. It swallows splinters, and bursts."""
    ripples(p)

    p.part(
        "hole",
        0,
        0,
        key(1, alpha=0, size=0.1),
        key(6, alpha=0),
        key(8, alpha=1),
        key(11, size=1.1, turn=-160),
        key(16, size=0.95, turn=-420),
        key(20, size=0.05, turn=-640),
        key(21, alpha=0),
    )
    whirl(p)
    splinters(p)

    p.part(
        "burst",
        0,
        0,
        key(1, alpha=0, size=0.1),
        key(18, alpha=0),
        key(19, alpha=1, size=0.3),
        key(23, size=1),
        key(28, alpha=0, size=1.25),
    )
    ring = ((0.6, "#ffffff/0"), (0.82, "#ff9af0/0.8"), (0.9, "#ffffff/0.95"), (1, "#7dfcff/0"))
    p.circle(0, 0, 76, p.custom_gradient("radial", ring, ""), outline=0)
    p.star(0, 0, 40, WHITE, tips=4, inner=0.24, outline=2, ink="#c86bff")


def roll_in(p, name, *, y, turn, rise):
    """Starts a cloud that rolls in from the right, becomes thinner, and rises."""
    p.part(
        name,
        0,
        0,
        key(1, alpha=0, x=114, size=0.3),
        key(3, alpha=0.9),
        key(10, x=0, y=y, size=0.95, turn=turn),
        key(16, alpha=0.6, size=1, turn=0),
        key(29, alpha=0, y=-rise, size=1.15, turn=-turn),
    )


def poison_cloud(p):
    """Draws two clouds that close around the target, and a skull that rises from them."""
    p.flash("#a6e85a", begin=8, end=28)

    roll_in(p, "violet_cloud", y=-8, turn=-10, rise=34)
    puffs(
        p,
        "-60,2,20 -52,-24,22 -26,-42,25 8,-48,26 40,-34,24 60,-10,20 -20,-10,30 22,-10,30",
        ("#c8e07a", "#8f8fb8", "#7a5ab8"),
        ink="#3a2466",
    )

    for _ in p.fly(7, begin=11, far=96, spin=0, first=200, fall=-34):  # bubbles, behind the skull
        p.circle(0, 0, 7, "#c8ff7a", outline=1.8, ink="#2f5a1e")

    p.part(
        "skull",
        0,
        -12,
        key(1, alpha=0, size=0.4),
        key(10, alpha=0),
        key(13, alpha=0.95, size=0.95),
        key(20, y=-20, size=1.1, turn=-5),
        key(30, alpha=0, y=-48, size=1.3, turn=5),
    )
    emblem(p, "dark", fill=p.gradient("#fbffe0", "#c8f07a"), outline=2.4)

    roll_in(p, "green_cloud", y=6, turn=8, rise=10)
    puffs(
        p,
        "-66,22,17 -44,10,20 -38,36,18 -12,26,22 -10,46,16 16,40,19 22,16,19 44,30,20 66,18,15",
        ("#eaffa0", "#a6e052", "#6fae5a"),
        ink="#2f5a1e",
    )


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


def garlands(p):
    """Adds three rings of light and leaves that rise around the creature. Only their front halves
    are visible."""
    for i in range(3):
        begin = 6 + i * 4
        side = -1 if i % 2 else 1  # a negative width mirrors it
        p.part(
            "garland%d" % i,
            0,
            0,
            # Each ring waits below the creature until its turn. Values that a key doesn't mention
            # stay as they were.
            key(1, alpha=0, y=46, width=0.5 * side),
            key(begin, alpha=0),
            # It appears, widens while it rises, and shrinks again above the creature.
            key(begin + 2, alpha=1, width=0.95 * side),
            key(begin + 6, y=6, width=1.1 * side),
            key(begin + 11, alpha=0, y=-54, width=0.45 * side),
        )
        ring = "-64,-10 -42,8 0,18 42,8 64,-10"
        p.shape(ribbon(ring, 0, 14, 18, 14, 0), flat("#eaff8a"), outline=0, alpha=0.55)
        p.shape(ribbon(ring, 0, 5, 6, 5, 0), WHITE, outline=0)
        for x, y, turn in ((-48, 4, -60), (-25, 13, -20), (4, 17, 30), (30, 13, 60), (52, 2, 80)):
            leaf(p, x, y, 24, turn)


def rising_crosses(p):
    for i, (x, size) in enumerate(((-32, 0.55), (30, 0.65), (-2, 0.8))):
        begin = 9 + i * 2
        p.part(
            "cross%d" % i,
            x,
            0,
            key(1, alpha=0, y=20, size=0.3),
            key(begin, alpha=0),
            key(begin + 2, alpha=1),
            key(begin + 4, y=-14, size=1.1),
            key(begin + 11, alpha=0, y=-66, size=0.9),
        )
        cross(p, 0, 0, size=size, color=p.gradient("#ffffff", "#c8ff9a"), outline=2.4)


def mend(p):
    """Draws a leaf that flies in from the right. Garlands and crosses rise from where it lands."""
    p.flash("#c8ff7a", begin=6, end=24, size=0.9)

    p.part(
        "leaf",
        0,
        0,
        key(1, alpha=0, x=108, y=-70, size=0.6),
        key(2, alpha=1),
        key(5, x=56, y=-66, size=1, turn=-120),
        key(8, x=0, y=20, turn=-300),
        key(9, alpha=0, size=1.6),
    )
    p.circle(0, 0, 32, p.halo("#f4ffb0", strength=0.9), outline=0)
    leaf(p, 0, 18, 36)

    garlands(p)
    rising_crosses(p)


def blossom(p):
    """Draws a flower in front of rays. The creature can be seen through its middle."""
    stops = ((0.3, "#fff0a8/0"), (0.6, "#ffe27a/0.85"), (1, "#ffe27a/0"))
    rays = p.custom_gradient("radial", stops, "")
    p.star(0, 0, 92, rays, tips=16, inner=0.62, outline=0)

    pink = p.gradient("#ff7ab0/0.9", "#ffc0dc/0.6", "#fff6d8/0")
    ink = p.gradient("#a02a6a", "#a02a6a/0.6", "#a02a6a/0")
    shine = p.gradient("#ffffff/0.9", "#ffffff/0")
    for turn in range(0, 360, 45):
        with p.group('transform="rotate(%d)"' % turn):
            p.stamp("petal", 0, -22, 56, pink, stretch=1.15, outline=2, ink=ink)
            p.shape("-3,-32! 0,-68! 3,-32!", shine, outline=0)


def beating_heart(p):
    """Adds a heart with a cross that beats once, and then rises."""
    p.part(
        "heart",
        0,
        0,
        key(1, alpha=0, size=0.2),
        key(9, alpha=0),
        key(11, alpha=1),
        key(13, size=0.75),
        key(15, size=0.6),
        key(17, size=0.7),
        key(21, alpha=0.9, y=-22),
        key(29, alpha=0, y=-62, size=0.6),
    )
    heart(p, 0, 0, color="#ff6f9a")
    cross(p, 0, -4, size=0.7)


def greater_mend(p):
    """Draws a star that falls from the right and opens as a flower. A heart rises from it."""
    p.flash("#ffc0d8", begin=8, end=28)

    p.part(
        "star",
        0,
        0,
        key(1, alpha=0, x=92, y=-92, size=0.5),
        key(2, alpha=1),
        key(8, x=0, y=0, size=1, turn=200),
        key(10, alpha=0, size=1.4),
    )
    p.circle(0, 0, 44, p.halo("#ffe27a", strength=0.9), outline=0)
    p.star(0, 0, 26, p.gradient("#ffffff", "#ffe27a"), inner=0.5, ink="#e0903a")

    p.part(
        "blossom",
        0,
        0,
        key(1, alpha=0, size=0.2, turn=-60),
        key(7, alpha=0),
        key(9, alpha=1),
        key(12, size=0.94, turn=0),
        key(14, size=0.86),
        key(19, alpha=0.65, turn=10),
        key(28, alpha=0, size=1, turn=30),
    )
    blossom(p)
    beating_heart(p)

    for _ in p.fly(7, begin=12, far=92, spin=100, fall=-30):
        p.star(0, 0, 13, flat("#fff0a8"), tips=4, inner=0.36, outline=1.6, ink="#e0903a")


def stun(p):
    p.flash("#ffe14a", end=16, size=0.9)
    circle_of_stars(p, -50, end=31)


def rally(p):
    arrows(p, "#ffc22e", up=True)
    p.sparks("#fff08a", 6, begin=12)


def weaken(p):
    arrows(p, "#a86bff", up=False)


def bubble(p, radius):
    """Draws a bubble made of six-sided panes, with its lowest point at the origin."""
    stops = (
        (0, "#b0a0ff/0.08"),
        (0.7, "#9a8aff/0.28"),
        (0.92, "#c8d8ff/0.75"),
        (1, "#ffffff/0.95"),
    )
    glass = p.custom_gradient("radial", stops, "")
    p.circle(0, -radius, radius, glass, outline=2.4, ink="#4a3ac8")

    # Draw the pane in the middle, and the edges between those around it.
    pane, pale = radius * 0.42, "#eef0ff"
    p.star(0, -radius, pane, tips=3, inner=1, outline=2, ink=pale, alpha=0.7)
    for turn in range(30, 390, 60):
        edge = corners((pane, 0), (radius * 0.8, 0))
        p.line(edge, 2, pale, at=(0, -radius), turn=turn, alpha=0.7)
    p.shine(-radius * 0.45, -radius * 1.6, radius * 0.3, radius * 0.12, turn=-38, alpha=0.85)


def ward(p):
    """Draws a ring of light that rises around the creature, and leaves it in a bubble."""
    p.flash("#a89aff", begin=8, end=26, size=0.9)

    p.part(
        "bubble",
        0,
        70,
        key(1, alpha=0, width=0.5, height=0.05),
        key(2, alpha=0.9),
        key(6, width=1, height=0.5),
        key(10, width=1.04, height=1.06),
        key(12, width=1, height=1),
        key(21, alpha=0.8),
        key(28, alpha=0, width=1.06, height=1.06),
    )
    bubble(p, 70)

    p.part(
        "ring",
        0,
        0,
        key(1, alpha=0, y=68, size=0.5),
        key(2, alpha=1),
        key(6, y=0, size=1),
        key(9, y=-56, size=0.6),
        key(11, alpha=0, y=-72, size=0.1),
    )
    p.oval(0, 0, 74, 15, outline=9, ink="#8a7aff", alpha=0.7)
    p.oval(0, 0, 74, 15, outline=4, ink="#ffffff")

    p.appear("moon", first=10, last=13, gone=20)
    emblem(p, "mystic", size=0.8, outline=2.4)
    p.sparks("#c8c0ff", begin=10, far=92)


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
    speed = falls * height / (frames - 1)  # distance per frame
    keys = [key(1, y=start, x=0)]
    top = 1  # the frame at which the flake is at the top
    for fall in range(1, falls + 1):
        distance = fall * height - start  # from the first frame to the end of this fall
        bottom = int(1 + distance / speed)  # the frame at which the flake is at the bottom

        # Halfway, the flake drifts to the side.
        middle = (top + bottom) // 2
        middle_y = (start + speed * (middle - 1)) % height
        keys += [
            key(middle, y=middle_y, x=dice.uniform(-16, 16)),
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
