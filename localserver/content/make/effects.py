"""Draws short animations: skills, marks on the ground, fallen creatures, sparkles and snow."""

import math
import random

from draw import STAMPS, corners, curve_points, dark, flat, light, mix, point, read_points, save
from icons import ELEMENTS, cross, emblem, heart, shield, slash
from rig import Clip, key

WHITE = flat("#ffffff")


class Effect(Clip):
    """An animation of about 200 units that is played once in front of a creature. The attacker is
    on the right. Nothing is visible at the end."""

    def __init__(self, frames=26, outline=4):
        super().__init__(frames, "effect:1", "#2a1640", outline)

    def flash(self, color, begin=1, size=1.0, end=None):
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

    def pop(self, name, begin, full, end, x=0, y=0, turn=0, rise=0, size=1.0):
        """Adds a part that appears suddenly, stays for a while and disappears."""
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

    def fly(self, count, draw, begin=4, far=90, spin=120, end=None, first=0, fall=0):
        """Adds small parts that fly off in all directions."""
        end = end or self.frames
        for i in range(count):
            angle = math.radians(first + 360 * i / count + (0, 11, -9)[i % 3])
            reach = far * (1, 0.7, 0.88, 0.78)[i % 4]
            x, y = reach * math.cos(angle), reach * math.sin(angle)
            self.part(
                "bit%d_%d" % (begin, i),
                0,
                0,
                key(1, size=0.2, alpha=0),
                key(begin, alpha=0),
                key(begin + 1, alpha=1, x=x * 0.3, y=y * 0.3, size=0.6),
                key(
                    (begin + end) // 2,
                    x=x * 0.75,
                    y=y * 0.75,
                    size=(1, 0.75, 0.9)[i % 3],
                    turn=spin * 0.6,
                ),
                key(end, x=x, y=y + fall, size=0.5, turn=spin, alpha=0),
            )
            draw(i)


def ribbon(road, *widths):
    """Returns the outline of a line that has the given width at each of its points. A width of 0
    makes a tip."""
    points, there, back = read_points(road), [], []
    for i, wide in enumerate(widths):
        x, y, _ = points[i]
        (ax, ay, _), (bx, by, _) = points[max(0, i - 1)], points[min(i + 1, len(points) - 1)]
        step = wide / 2 / math.hypot(bx - ax, by - ay)
        dx, dy = (ay - by) * step, (bx - ax) * step
        there.append(point(x + dx, y + dy) + "!" * (wide == 0))
        back.append(point(x - dx, y - dy) + "!" * (wide == 0))
    return " ".join(there + back[::-1])


def leaf(p, x, y, high, turn=0):
    p.shape(
        STAMPS["leaf"],
        p.gradient("#d8ff9a", "#6cc934"),
        at=(x, y),
        size=high / 100,
        turn=turn,
        outline=1.8,
        ink="#1f5a2a",
    )
    p.line("0,-6 0,-72", at=(x, y), size=high / 100, turn=turn, width=1.2, color="#3f9a35")


def vine(p, road):
    """Draws a vine with leaves, which fades out at the bottom."""

    def rise(tip, root):
        return p.custom_gradient(
            "linear", ((0, tip), (0.6, root), (1, root + "/0")), 'x2="0" y2="1"'
        )

    p.shape(
        ribbon(road, 11, 11, 9, 7, 0),
        rise("#8ede52", "#4fa83a"),
        outline=2,
        ink=rise("#1f5a2a", "#1f5a2a"),
    )
    p.line(" ".join(road.split()[:-1]), width=1.8, color=rise("#e4ffb0", "#e4ffb0"))
    for (x, y, _), lean in zip(read_points(road)[1:], (60, -50, -20)):
        leaf(p, x, y, 22, lean)


def foam(p, bubbles):
    """Draws bubbles, given as "x,y,radius ...", with a single outline around all of them."""
    bubbles = [[float(value) for value in bubble.split(",")] for bubble in bubbles.split()]
    for x, y, r in bubbles:
        p.circle(x, y, r, outline=3.6, ink="#1d5fae")
    for x, y, r in bubbles:
        p.circle(x, y, r, p.gradient("#ffffff", "#ffffff", "#c4ecff"), outline=0)


def wave(p):
    """Draws a wave that breaks to the left."""
    hollow = "-20,40 4,16 6,-14 -10,-34 -34,-34 -54,-12!"
    p.shape(
        "-100,52! -56,48 " + hollow + " -62,-42 -40,-74 4,-84 42,-66 58,-28 72,14 112,52!",
        p.gradient("#e8fcff/0.95", "#7fdcff/0.75", "#2f9df0/0.55", "#2f9df0/0"),
        outline=2,
        ink=p.gradient("#1d5fae", "#1d5fae", "#1d5fae/0"),
    )
    p.shape(
        hollow + " -30,-50! 4,-50 26,-18 22,22", p.gradient("#1f6fd6/0.5", "#1f6fd6/0.1"), outline=0
    )
    for road in (
        "-48,-34 -22,-62 14,-56 34,-20 34,24",
        "-20,-74 22,-66 46,-30 54,10 66,36",
        "-40,-38 -10,-50 20,-30 22,6 6,32",
    ):
        p.shape(ribbon(road, 0, 4, 5, 3, 0), p.gradient("#ffffff/0.95", "#ffffff/0.1"), outline=0)
    foam(
        p,
        "-55,-8,4 -58,-18,6 -62,-30,5 -55,-36,9 -47,-52,8 -34,-62,11 -16,-74,9 -2,-80,11 16,-80,7 "
        "28,-74,6 40,-67,4",
    )


def splash(p):
    """Draws water that splashes up on both sides of the target."""
    for road in (
        "-70,2 -80,-20 -92,-32 -104,-30",
        "-56,2 -66,-42 -76,-62 -92,-70",
        "-34,2 -40,-30 -48,-48 -58,-54",
        "38,2 42,-26 48,-40 58,-46",
        "56,2 64,-38 74,-58 90,-64",
        "70,2 80,-16 90,-24 100,-22",
    ):
        p.shape(
            ribbon(road, 26, 16, 10, 2),
            p.gradient("#ffffff/0.95", "#8fe0ff/0.75", "#2f9df0/0.1"),
            outline=2,
            ink=p.gradient("#1d5fae", "#1d5fae/0.7", "#1d5fae/0"),
        )
        x, y, _ = read_points(road)[-1]
        p.circle(x * 1.06, y + 2, 4.5, WHITE, outline=1.8, ink="#1d5fae")
    foam(
        p,
        "-94,1,4 -84,-3,7 -70,-2,10 -56,1,6 -44,-5,11 -28,0,7 -14,2,5 -2,-1,8 14,1,6 26,-4,10 "
        "42,0,7 56,-3,9 70,1,6 80,-1,4",
    )


def flame(p, high, opacities, x=0, y=0, turn=0, wide=1):
    """Draws nested flames, rotated around the origin. `opacities` run from the tip to the base."""
    p.raw('<g transform="rotate(%d)">' % turn)
    for size, tip, foot in (
        (1, "#f2502a", "#ff9a2e"),
        (0.74, "#ffa02e", "#ffe27a"),
        (0.46, "#ffe27a", "#fffbe0"),
    ):
        steps = len(opacities) - 1
        fill = p.gradient(
            *("%s/%s" % (mix(tip, foot, i / steps), opacity) for i, opacity in enumerate(opacities))
        )
        ink = p.gradient(*("#7a1f10/%s" % opacity for opacity in opacities))
        p.shape(
            STAMPS["flame"],
            fill,
            at=(x, y),
            size=size * high / 100,
            stretch=wide,
            outline=2 if size == 1 else 0,
            ink=ink,
        )
    p.raw("</g>")


def shard(p, size, turn):
    p.shape(
        "-10,-4! -2,-11! 10,-6! 9,8! -6,9!",
        flat("#6a4458"),
        size=size,
        turn=turn,
        outline=1.8,
        ink="#3a1420",
    )
    p.shape("-10,-4! -2,-11! 10,-6! 0,0!", flat("#a87a86"), size=size, turn=turn, outline=0)


def rock(p):
    """Draws a burning rock that falls to the lower left."""
    p.circle(0, 0, 50, p.halo("#ff8a2e", strength=0.8), outline=0)
    flame(p, 170, (0, 0.8, 1), 0, 13, 32, 0.56)
    p.shape(
        "-25,2! -21,-14! -9,-24! 8,-25! 21,-15! 26,4! 17,19! 2,25! -17,18!",
        flat("#6a4458"),
        outline=2,
        ink="#3a1420",
    )
    p.shape("-20,-13! -9,-23! 8,-24! 20,-14! 9,-10! -6,-12!", flat("#b08894"), outline=0)
    p.shape("20,-14! 25,4! 13,6! 9,-10!", flat("#8a5c6c"), outline=0)
    p.shape("-24,3! -17,17! 2,24! 16,18! 4,17! -12,11!", flat("#ff9a2e"), outline=0)
    for width, color in ((4, "#ff7a1e"), (1.8, "#fff0a0")):
        for crack in (
            "-22,8! -11,3! -8,-5! -14,-11!",
            "-11,3! -1,9! 6,3! 13,7! 21,3!",
            "-1,9! 1,20!",
            "6,3! 5,-5!",
        ):
            p.line(crack, width=width, color=color)


def blast(p):
    """Draws a ring of flames around the target."""
    ring = p.custom_gradient(
        "radial", ((0.4, "#fff6b0/0"), (0.72, "#ffd05a/0.8"), (1, "#ff8a2e/0")), ""
    )
    p.circle(0, 0, 66, ring, outline=0)
    for i in range(10):
        high = (56, 36, 46, 30)[i % 4]
        flame(p, high, (1, 1, 0.5, 0), 0, -34, i * 36 + (0, 9, -7)[i % 3], 44 / high)


def skills():
    def effect(name, draw, frames=26):
        p = Effect(frames, 2.4)  # about as thick as the outlines of the pets
        draw(p)
        save("swfs/effects/%s.svg" % name, p.clip())

    def cut(p, name, begin, x, y, size, turn, color="#ffd84a"):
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

    def sparks(p, color, count=8, begin=6, far=88):
        p.fly(
            count,
            lambda i: p.star(
                0, 0, 15, flat(light(color, 0.7) if i % 2 else color), tips=4, inner=0.36, outline=0
            ),
            begin,
            far,
        )

    def strike(p):
        p.flash("#ffb04a", 4, 0.8)
        cut(p, "cut", 2, 0, 0, 2, 20)
        sparks(p, "#ffd84a")

    def heavy(p):
        p.flash("#ff7a3a", 4, 1.1)
        p.pop("blow", 3, 7, 20, turn=30)
        p.star(0, 0, 72, p.gradient("#fff6b0", "#ffb02e", "#ff6a2e"), tips=9, inner=0.56)
        p.star(0, 0, 38, flat("#ffffff"), tips=9, inner=0.56, outline=0)
        p.fly(
            7,
            lambda i: p.shape("-10,-4! -2,-11! 10,-6! 9,8! -6,9!", "#a08a7a"),
            6,
            100,
            200,
            fall=36,
        )

    def flurry(p):
        p.flash("#ff9a3a", 4, 0.8)
        for i, (x, y, turn) in enumerate(((-26, -16, 0), (20, -6, 60), (-4, 18, -40))):
            cut(p, "cut%d" % i, 2 + 5 * i, x, y, 1.5, turn, "#ff8a3a")
        sparks(p, "#ffb04a", 6, 10)

    def guard(p):
        p.flash("#5ab0ff", 2)
        p.pop("shield", 2, 7, 26, size=1.25)
        shield(p, 0, 0, color="#5ab0ff")
        p.shape("0,-34! 26,-27! 24,3 13,22 0,32!", WHITE, outline=0, alpha=0.35)
        sparks(p, "#9ad8ff", 6, 8, 96)

    def mend(p):
        p.flash("#8fe85a", 2)
        p.pop("cross", 3, 8, 26, rise=24, size=1.2)
        cross(p, 0, 0, size=1.4, color=p.gradient("#ffffff", "#b8ff9a"))
        p.fly(
            8,
            lambda i: p.stamp("leaf", 0, 12, 30, "#a6ee6a" if i % 2 else "#5fc04a", turn=i * 45),
            5,
            84,
            60,
            fall=-30,
        )

    def greater(p):
        p.flash("#ff9ac8", 2, 1.2)
        p.pop("rays", 2, 9, 30, turn=60, size=1.2)
        p.star(0, 0, 88, flat("#fff6b0"), tips=12, inner=0.6, outline=0, alpha=0.7)
        p.pop("heart", 4, 9, 30, rise=16, size=1.15)
        heart(p, 0, 4, size=1.2, color="#ff6f9a")
        cross(p, 0, 0, size=0.8)
        p.fly(
            8,
            lambda i: cross(p, 0, 0, size=0.36, color=flat("#eaffd8"), outline=3),
            8,
            96,
            0,
            fall=-30,
        )

    def spark(p):
        p.flash("#ffe75a", 2, 0.9, 14)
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
        sparks(p, "#ffe75a", 8, 10)

    def fire(p):
        p.flash("#ff7a2e", 2, 1.1)
        for i, (x, high, begin) in enumerate(((-40, 96, 5), (40, 92, 7), (0, 150, 3))):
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
            flame(p, high, (0.95, 0.5, 0.1), wide=1.15)
        p.fly(8, lambda i: p.circle(0, 0, 7, flat("#ffc22e"), outline=0), 7, 100, 0, fall=-40)

    def vines(p):
        def lash(name, *track):
            """Adds a part that is shown twice: on the right, and then mirrored."""
            p.part(
                name,
                0,
                0,
                key(1, alpha=0),
                *(
                    key(begin + frame, alpha=alpha, width=side)
                    for begin, side in ((1, 0.9), (11, -0.9))
                    for frame, alpha in track
                )
            )

        lash("trail", (4, 0), (5, 1), (8, 0.9), (12, 0))
        p.shape(
            "98,-30! 64,-78 10,-80 -38,8! -10,-44 50,-52",
            p.gradient("#ffffff/0.2", "#ffffff/0.9"),
            outline=0,
        )
        for first, last, gone, road in (
            (1, 2, 3, "96,48 108,14 106,-24 88,-50 64,-54"),
            (3, 4, 5, "96,48 112,0 104,-54 70,-84 28,-78"),
            (5, 5, 6, "96,48 104,-2 78,-50 34,-66 -12,-46"),
            (6, 9, 10, "96,48 98,6 66,-26 20,-20 -36,20"),
            (10, 10, 14, "96,48 102,14 78,-12 42,-2 4,28"),
        ):
            lash("vine%d" % first, (first - 1, 0), (first, 1), (last, 1), (gone, 0))
            vine(p, road)
        lash("hit", (5, 0), (6, 1), (8, 1), (12, 0))
        p.star(0, 0, 30, WHITE, tips=8, inner=0.34, turn=12, outline=2.4, ink="#8ede52")
        p.fly(7, lambda i: leaf(p, 0, 8, 20, i * 51), 7, 92, fall=24)

    def tide(p):
        p.flash("#8fe4ff", 6, 0.9, 20)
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
        p.fly(
            10,
            lambda i: p.stamp(
                "drop", 0, 8, 18, water, turn=i * 36 + 90, outline=1.6, ink="#1d5fae"
            ),
            11,
            100,
            0,
            fall=30,
        )

    def bite(p):
        p.flash("#7a4ad8", 2, 1.1)
        upper = (
            "-70,-12! -56,-52 0,-66 56,-52 70,-12! 52,-22! 40,22! 24,-18! 0,34! -24,-18! -40,22! "
            "-52,-22!"
        )
        for name, side in (("upper", 1), ("lower", -1)):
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
            p.shape(
                upper,
                p.gradient("#ffffff", "#cbb8f4"),
                at=(0, -16 * side),
                turn=0 if side > 0 else 180,
            )
        p.fly(
            8,
            lambda i: p.circle(0, 0, 9, flat("#b07aff" if i % 2 else "#4a2a8a"), outline=0),
            10,
            96,
            0,
        )

    def gears(p):
        p.flash("#ffc93c", 8, 0.9)
        for i, (y, r, begin) in enumerate(((-34, 28, 2), (26, 34, 5), (-2, 24, 8))):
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
            p.gear(0, 0, r, p.gradient("#fff0a8", "#ffc23c", "#d07a1e"), teeth=8)
        sparks(p, "#fff08a", 8, 9)

    def warp(p):
        p.flash("#c86bff", 2, 1.1)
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
        road = (
            "0,0 14,-12 4,-28 -22,-20 -26,16 6,38 44,18 46,-28 10,-58 -40,-46 -62,0 -46,44 " "4,64"
        )
        p.line(road, width=12, color="#ff8af0")
        p.line(road, width=5, color="#ffffff")
        p.fly(
            8,
            lambda i: p.shape(
                "-8,-8! 8,-8! 8,8! -8,8!", flat("#7dfcff" if i % 2 else "#ff9af0"), outline=3
            ),
            8,
            100,
            180,
        )

    def poison(p):
        p.flash("#8fd84a", 2)
        for i, (x, y, r) in enumerate(
            ((-40, 20, 34), (38, 16, 36), (-12, -26, 36), (26, -34, 26), (0, 26, 40))
        ):
            p.pop("cloud%d" % i, 2 + i * 2, 8 + i * 2, 30, x, y, rise=34)
            p.oval(0, 0, r, r * 0.9, "#a6e85a" if i % 2 else "#7ac04a")
            p.shine(-r * 0.35, -r * 0.4, r * 0.24, r * 0.14, turn=-30, alpha=0.5)
        p.fly(6, lambda i: p.circle(0, 0, 8, "#c8ff7a"), 10, 92, 0, fall=-50)

    def circle_of_stars(p, end, y, size=1):
        for i in range(4):
            track, shift = [], i * math.pi / 2
            for frame in range(1, end + 1, 3):
                angle = shift + (frame - 1) / (end - 1) * math.pi * 2
                deep = math.sin(angle)
                track.append(
                    key(
                        frame,
                        x=54 * size * math.cos(angle),
                        y=16 * size * deep,
                        size=size * (0.9 + 0.25 * deep),
                    )
                )
            p.part("star%d" % i, 0, y, *track)
            p.star(0, 0, 20, p.gradient("#fff6b0", "#ffc92e"))

    def stun(p):
        p.flash("#ffe14a", 1, 0.9, 16)
        circle_of_stars(p, 31, -50)

    def arrows(p, color, up):
        p.flash(color, 2)
        for i, (x, begin) in enumerate(((-44, 3), (0, 6), (44, 9))):
            way = -1 if up else 1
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
            p.shape(
                "0,-30! 26,0! 11,0! 11,28! -11,28! -11,0! -26,0!",
                p.gradient("#ffffff", color, dark(color, 0.25)),
                turn=0 if up else 180,
            )

    def rally(p):
        arrows(p, "#ffc22e", True)
        sparks(p, "#fff08a", 6, 12)

    def ward(p):
        p.flash("#5a8aff", 2, 1.1)
        p.pop("rune", 2, 8, 28, turn=120, size=1.15)
        p.star(0, 0, 84, flat("#bfe8ff"), tips=6, inner=0.58, ink="#2a6fd0", alpha=0.9)
        p.circle(0, 0, 58, "#4a7ae8")
        emblem(p, "mystic", 0, 0, size=1.3)
        sparks(p, "#9ad8ff", 6, 10, 100)

    def steal(p):
        p.flash("#ff3f5a", 2, 0.9)
        for i in range(6):
            y, begin = (-40, 30, -8, 44, 10, -26)[i], 3 + i * 2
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
        p.pop("heart", 3, 8, 22, size=0.95)
        heart(p, 0, 0, color="#ff5a6f")

    def meteor(p):
        p.part("rock", 0, 6, key(1, x=120, y=-180, alpha=1), key(10, x=0, y=0), key(12, alpha=0))
        rock(p)
        p.flash("#ff8a2e", 9, 0.9, 20)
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
        p.fly(9, lambda i: shard(p, (0.8, 0.5, 0.65)[i % 3], i * 40), 11, 100, 240, fall=40)
        p.fly(
            7,
            lambda i: p.circle(0, 0, 4, flat("#ffe27a"), outline=1.6, ink="#ff7a1e"),
            13,
            84,
            0,
            first=20,
            fall=-30,
        )

    for name, draw, frames in (
        ("strike", strike, 26),
        ("heavystrike", heavy, 26),
        ("flurry", flurry, 28),
        ("guard", guard, 26),
        ("mend", mend, 26),
        ("greatermend", greater, 30),
        ("spark", spark, 26),
        ("fireball", fire, 26),
        ("vinewhip", vines, 26),
        ("tidalburst", tide, 26),
        ("shadowbite", bite, 26),
        ("gearshot", gears, 28),
        ("warp", warp, 28),
        ("poisoncloud", poison, 32),
        ("stun", stun, 31),
        ("rally", rally, 30),
        ("weaken", lambda p: arrows(p, "#a86bff", False), 28),
        ("ward", ward, 28),
        ("lifesteal", steal, 28),
        ("meteor", meteor, 30),
    ):
        effect(name, draw, frames)

    # Symbols above a creature, which are shown while a buff lasts.
    p = Effect(31)
    circle_of_stars(p, 31, 16, 0.65)
    save("swfs/effects/stunned.svg", p.clip())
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
    # These are on the ground next to each other, so that they don't cover the face.
    for name, x, color in (("shielded", -24, "#5ab0ff"), ("warded", 24, "#b98aff")):
        p = Effect(40)
        p.part("shield", x, -8, key(1, size=0.3), key(20, size=0.33), key(40, size=0.3))
        shield(p, 0, 0, color=color)
        save("swfs/effects/%s.svg" % name, p.clip())


def marks():
    """Draws the ring under the creature whose turn it is, and the remains of fallen ones."""
    for element, color in ELEMENTS.items():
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
        for i in range(4):
            track = []
            for frame in range(1, 41, 3):
                angle = math.pi * 2 * ((frame - 1) / 39 + i / 4)
                track.append(
                    key(
                        frame,
                        x=78 * math.cos(angle),
                        y=22 * math.sin(angle),
                        size=1 + 0.25 * math.sin(angle),
                    )
                )
            p.part("spark%d" % i, 0, 0, *track)
            p.star(0, 0, 11, flat(light(color, 0.8)), tips=4, inner=0.4, outline=3)
        save("swfs/pets/type/turn_%s.svg" % element, p.clip("-110 -50 220 100"))

        p = Clip(60, "idle:1", dark(color, 0.72), 5)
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
            "-44,-4 -36,-42 0,-58 36,-42 46,-2 42,34 54,52! 30,48 14,58! 0,46 -16,58! -28,44 "
            "-46,50! -40,30",
            p.gradient("#ffffff", light(color, 0.4), color),
        )
        for x in (-10, 20):
            p.line(curve_points((x - 10, -12), (x, -5), (x + 10, -12)), width=5)
        p.line("0,12 6,16 12,11", width=4.5)
        p.oval(-22, 4, 8, 5, p.halo("#ff6f7d", strength=0.8), outline=0)
        p.oval(32, 4, 7, 5, p.halo("#ff6f7d", strength=0.8), outline=0)
        p.oval(2, -78, 27, 8, outline=11)
        p.oval(2, -78, 27, 8, outline=5, ink="#ffe27a")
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
            points = corners((-size, -size), (size, -size), (-size, size), (size, size))
            p.line(points, width=11)
            p.line(points, width=5, color="#ffffff")
        save("swfs/pets/death_%s.svg" % element, p.clip("-110 -210 220 230"))


def sparkle():
    """Draws the animation for unlocking a zone. The padlock disappears behind a star."""
    p = Effect(27)
    p.labels = "idle:1"
    p.flash("#ffe27a", 1, 1.2)
    p.part("big", 0, 0, key(1, size=0.2, turn=-90), key(6, size=1.4, turn=0), key(8, size=1.2))
    p.star(0, 0, 64, p.gradient("#ffffff", "#ffe27a", "#ffb02e"), inner=0.5)
    tones = ("#ffe27a", "#ffffff", "#9ae8ff", "#ffb0e0")
    p.fly(8, lambda i: p.star(0, 0, 20, flat(tones[i % 4]), inner=0.5), 2, 108, 160)
    p.fly(
        8,
        lambda i: p.star(0, 0, 13, flat(tones[(i + 1) % 4]), tips=4, inner=0.36, outline=0),
        7,
        84,
        -160,
        first=22,
    )
    save("swfs/zones/zonestars.svg", p.clip())


def snow():
    """Draws snow that falls over the whole screen. It repeats seamlessly every six seconds."""
    dice = random.Random(7)
    high, frames = 820, 181
    p = Clip(frames, "idle:1")
    for i in range(64):
        size = dice.uniform(1.6, 7)
        falls = 1 if size < 3.4 else 2 if size < 5.4 else 3
        begin, speed = dice.uniform(0.1, 0.9) * high, falls * high / (frames - 1)
        track, at = [key(1, y=begin, x=0)], 1
        for fall in range(1, falls + 1):
            end = int(1 + (fall * high - begin) / speed)
            half = (at + end) // 2
            track += [
                key(half, y=(begin + speed * (half - 1)) % high, x=dice.uniform(-16, 16)),
                key(end, y=high, x=0),
                key(end + 1, y=0),
            ]
            at = end + 1
        track.append(key(frames, y=begin))
        p.part("flake%d" % i, dice.uniform(-600, 600), -high / 2, *track)
        p.circle(0, 0, size, flat("#fff"), outline=0, alpha=0.85)
    save("swfs/decorations/Snow.svg", p.clip("-600 -410 1200 820"))


def make():
    for draw in (skills, marks, sparkle, snow):
        draw()


if __name__ == "__main__":
    make()
