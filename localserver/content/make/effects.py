"""Draws the short animations: skills, marks on the ground, the fallen, sparkles and snow."""

import math
import random

from draw import dark, light, save
from icons import ELEMENTS, cross, emblem, heart, shield, slash
from parts import OUTLINES, at
from rig import Clip

WHITE = "=#ffffff"


class Effect(Clip):
    """Plays once over a creature, about 200 units wide, and ends with nothing on show."""

    def __init__(self, frames=26):
        super().__init__(frames, "effect:1", "#2a1640")

    def stamp(self, name, x, y, high, fill, turn=0, wide=1, rim=None, ink=None):
        self.shape(at(OUTLINES[name], x, y, high / 100, turn, wide), fill, rim, ink)

    def flash(self, color, begin=1, size=1.0, end=None):
        end = end or self.frames
        self.part("flash%d" % begin, 0, 0, (1, {"s": 0.1, "a": 0}), (begin + 1, {"s": 0.3, "a": 1}),
                  (begin + 5, {"s": size}), (end, {"s": size * 1.25, "a": 0}))
        self.oval(0, 0, 96, None, self.halo(color, 0.85), rim=0)

    def pop(self, name, begin, full, end, x=0, y=0, turn=0, rise=0, size=1.0):
        """A part that jumps up, holds and goes."""
        self.part(name, x, y, (1, {"s": 0.1, "a": 0}), (begin, {"s": 0.2, "a": 0}), (begin + 1, {"a": 1, "r": -turn}),
                  (full - 1, {"s": size * 1.15, "r": 0}), (full + 1, {"s": size}),
                  (end - 5, {"y": -rise * 0.7, "a": 1}), (end, {"y": -rise, "s": size * 1.1, "a": 0}))

    def fly(self, count, draw, begin=4, far=90, spin=120, end=None, first=0, fall=0):
        """Small parts that fly off on all sides."""
        end = end or self.frames
        for i in range(count):
            angle = math.radians(first + 360 * i / count)
            reach = far * (1 if i % 2 else 0.78)
            x, y = reach * math.cos(angle), reach * math.sin(angle)
            self.part("bit%d_%d" % (begin, i), 0, 0, (1, {"s": 0.2, "a": 0}), (begin, {"a": 0}),
                      (begin + 1, {"a": 1}), ((begin + end) // 2, {"x": x * 0.75, "y": y * 0.75, "s": 1,
                              "r": spin * 0.6}),
                      (end, {"x": x, "y": y + fall, "s": 0.5, "r": spin, "a": 0}))
            draw(i)


def skills():
    def effect(name, draw, frames=26):
        p = Effect(frames)
        draw(p)
        save("swfs/effects/%s.svg" % name, p.clip())

    def cut(p, name, begin, x, y, size, turn, color="#ffd84a"):
        p.part(name, x, y, (1, {"s": 0.1, "a": 0}), (begin, {"a": 0, "x": -20, "y": -26}), (begin + 1, {"a": 1}),
               (begin + 4, {"s": 1.1, "x": 0, "y": 0}), (begin + 8, {"x": 8, "y": 8}), (begin + 13, {"a": 0,
                       "x": 14, "y": 14}))
        slash(p, 0, 0, size, turn, WHITE, color)

    def sparks(p, color, count=8, begin=6, far=88):
        p.fly(count, lambda i: p.star(0, 0, 15, "=" + (light(color, 0.7) if i % 2 else color), 4, 0.36, rim=0),
                begin, far)

    def strike(p):
        p.flash("#ffb04a", 4, 0.8)
        cut(p, "cut", 2, 0, 0, 2, 20)
        sparks(p, "#ffd84a")

    def heavy(p):
        p.flash("#ff7a3a", 4, 1.1)
        p.pop("blow", 3, 7, 20, turn=30)
        p.star(0, 0, 72, p.down("#fff6b0", "#ffb02e", "#ff6a2e"), 9, 0.56, rim=6)
        p.star(0, 0, 38, "=#ffffff", 9, 0.56, rim=0)
        p.fly(7, lambda i: p.shape("-10,-4! -2,-11! 10,-6! 9,8! -6,9!", "#a08a7a"), 6, 100, 200, fall=36)

    def flurry(p):
        p.flash("#ff9a3a", 4, 0.8)
        for i, (x, y, turn) in enumerate(((-26, -16, 0), (20, -6, 60), (-4, 18, -40))):
            cut(p, "cut%d" % i, 2 + 5 * i, x, y, 1.5, turn, "#ff8a3a")
        sparks(p, "#ffb04a", 6, 10)

    def guard(p):
        p.flash("#5ab0ff", 2)
        p.pop("shield", 2, 7, 26, size=1.25)
        shield(p, 0, 0, 1, "#5ab0ff")
        p.shape("0,-34! 26,-27! 24,3 13,22 0,32!", WHITE, 0, alpha=0.35)
        sparks(p, "#9ad8ff", 6, 8, 96)

    def mend(p):
        p.flash("#8fe85a", 2)
        p.pop("cross", 3, 8, 26, rise=24, size=1.2)
        cross(p, 0, 0, 1.4, p.down("#ffffff", "#b8ff9a"))
        p.fly(8, lambda i: p.stamp("leaf", 0, 12, 30, "#a6ee6a" if i % 2 else "#5fc04a", i * 45), 5, 84, 60, fall=-30)

    def greater(p):
        p.flash("#ff9ac8", 2, 1.2)
        p.pop("rays", 2, 9, 30, turn=60, size=1.2)
        p.star(0, 0, 88, "=#fff6b0", 12, 0.6, rim=0, alpha=0.7)
        p.pop("heart", 4, 9, 30, rise=16, size=1.15)
        heart(p, 0, 4, 1.2, "#ff6f9a")
        cross(p, 0, 0, 0.8)
        p.fly(8, lambda i: cross(p, 0, 0, 0.36, "=#eaffd8", 3), 8, 96, 0, fall=-30)

    def spark(p):
        p.flash("#ffe75a", 2, 0.9, 14)
        for i, (x, begin) in enumerate(((-24, 2), (22, 7), (0, 12))):
            p.part("bolt%d" % i, x, 70, (1, {"a": 0, "sy": 0.1}), (begin, {"a": 0}), (begin + 1, {"a": 1, "sy": 1.1}),
                   (begin + 3, {"sy": 1}), (begin + 4, {"a": 0.4}), (begin + 5, {"a": 1}), (begin + 10, {"a": 0}))
            p.stamp("bolt", 0, 0, 170, p.down("#ffffff", "#fff08a", "#ffc22e"), 0, 1.2)
        sparks(p, "#ffe75a", 8, 10)

    def fire(p):
        p.flash("#ff7a2e", 2, 1.1)
        for i, (x, high, begin) in enumerate(((-40, 96, 5), (40, 92, 7), (0, 150, 3))):
            p.part("fire%d" % i, x, 62, (1, {"s": 0.1, "a": 0}), (begin, {"a": 0}), (begin + 1, {"a": 1}),
                   (begin + 5, {"s": 1.1}), (begin + 9, {"sx": 0.85, "sy": 1.2}), (begin + 13, {"sx": 1.05, "sy": 1}),
                   (25, {"s": 0.5, "a": 0, "y": -30}))
            p.stamp("flame", 0, 0, high, p.down("#ffd84a", "#ff8a1e", "#e8402a"), 0, 1.15)
            p.stamp("flame", 0, -4, high * 0.56, p.down("#ffffff", "#ffe27a"), 0, 1, 0)
        p.fly(8, lambda i: p.oval(0, 0, 7, None, "=#ffc22e", rim=0), 7, 100, 0, fall=-40)

    def vines(p):
        p.flash("#7ed957", 4, 0.9)
        for i, (turn, begin) in enumerate(((-14, 2), (194, 7))):
            p.part("vine%d" % i, 0, 0, (1, {"a": 0, "s": 0.2, "r": turn - 60}), (begin, {"a": 0}), (begin + 1,
                    {"a": 1}),
                   (begin + 6, {"s": 1.1, "r": turn + 12}), (begin + 12, {"r": turn}), (26, {"a": 0, "r": turn + 20}))
            road = "-96,40 -50,34 -20,4 8,-26 44,-24 50,4 26,10 24,-8"
            p.line(road, 22)
            p.line(road, 12, "#5fb83a")
            for x, y, lean in ((-60, 34, -20), (-24, 6, -60), (6, -26, 0)):
                p.stamp("leaf", x, y, 34, "#a6ee6a", lean, 1.2)
        p.fly(6, lambda i: p.stamp("leaf", 0, 12, 26, "#8fe05a", i * 60), 10, 94)

    def tide(p):
        p.flash("#4fc4ff", 2, 1.1)
        p.part("wave", -20, 70, (1, {"a": 0, "s": 0.3, "x": -70}), (2, {"a": 1}), (9, {"s": 1.25, "x": 0}),
               (14, {"sx": 1.35, "sy": 1.1, "x": 14}), (24, {"a": 0, "x": 40, "sy": 0.6}))
        p.shape("-80,8! -78,-40 -50,-92 0,-112 52,-90 58,-52! 40,-74 14,-72 4,-46 22,-14 78,-8! 86,8!",
                p.down("#d8fbff", "#4fc4ff", "#1f6fd6"))
        p.line("-52,-10 -38,-56 -8,-86", 8, "#ffffff", 0.8)
        p.fly(10, lambda i: p.stamp("drop", 0, 10, 26, "#bff0ff", i * 36 + 90), 8, 104, 0, fall=30)

    def bite(p):
        p.flash("#7a4ad8", 2, 1.1)
        upper = "-70,-12! -56,-52 0,-66 56,-52 70,-12! 52,-22! 40,22! 24,-18! 0,34! -24,-18! -40,22! -52,-22!"
        for name, side in (("upper", 1), ("lower", -1)):
            p.part(name, 0, 0, (1, {"a": 0, "y": -76 * side}), (2, {"a": 1}), (7, {"y": -88 * side}), (10,
                    {"y": 6 * side}),
                   (15, {"y": 2 * side}), (24, {"a": 0, "y": -14 * side}))
            p.shape(at(upper, 0, -16 * side, 1, 0 if side > 0 else 180), p.down("#ffffff", "#cbb8f4"))
        p.fly(8, lambda i: p.oval(0, 0, 9, None, "=" + ("#b07aff" if i % 2 else "#4a2a8a"), rim=0), 10, 96, 0)

    def gears(p):
        p.flash("#ffc93c", 8, 0.9)
        for i, (y, r, begin) in enumerate(((-34, 28, 2), (26, 34, 5), (-2, 24, 8))):
            p.part("gear%d" % i, 0, y, (1, {"a": 0, "x": -130}), (begin, {"a": 0}), (begin + 1, {"a": 1}),
                   (begin + 6, {"x": 4, "r": 300}), (begin + 9, {"x": -14, "y": -16, "r": 200}), (begin + 17,
                           {"a": 0, "x": -44, "y": 40, "r": 40}))
            p.gear(0, 0, r, p.down("#fff0a8", "#ffc23c", "#d07a1e"), 8)
        sparks(p, "#fff08a", 8, 9)

    def warp(p):
        p.flash("#c86bff", 2, 1.1)
        p.part("hole", 0, 0, (1, {"a": 0, "s": 0.1}), (2, {"a": 1}), (10, {"s": 1.2, "r": 200}), (20, {"s": 1,
                "r": 460}), (28, {"s": 0.1, "a": 0, "r": 640}))
        p.oval(0, 0, 70, None, "=#1c0c3a", ink="#ff8af0")
        road = "0,0 14,-12 4,-28 -22,-20 -26,16 6,38 44,18 46,-28 10,-58 -40,-46 -62,0 -46,44 4,64"
        p.line(road, 12, "#ff8af0")
        p.line(road, 5, "#ffffff")
        p.fly(8, lambda i: p.shape("-8,-8! 8,-8! 8,8! -8,8!", "=" + ("#7dfcff" if i % 2 else "#ff9af0"), 3), 8,
                100, 180)

    def poison(p):
        p.flash("#8fd84a", 2)
        for i, (x, y, r) in enumerate(((-40, 20, 34), (38, 16, 36), (-12, -26, 36), (26, -34, 26), (0, 26, 40))):
            p.pop("cloud%d" % i, 2 + i * 2, 8 + i * 2, 30, x, y, rise=34)
            p.oval(0, 0, r, r * 0.9, "#a6e85a" if i % 2 else "#7ac04a")
            p.shine(-r * 0.35, -r * 0.4, r * 0.24, r * 0.14, -30, 0.5)
        p.fly(6, lambda i: p.oval(0, 0, 8, None, "#c8ff7a"), 10, 92, 0, fall=-50)

    def circle_of_stars(p, end, y, size=1):
        for i in range(4):
            track, shift = [], i * math.pi / 2
            for frame in range(1, end + 1, 3):
                angle = shift + (frame - 1) / (end - 1) * math.pi * 2
                deep = math.sin(angle)
                track.append((frame, {"x": 54 * size * math.cos(angle), "y": 16 * size * deep,
                        "s": size * (0.9 + 0.25 * deep)}))
            p.part("star%d" % i, 0, y, *track)
            p.star(0, 0, 20, p.down("#fff6b0", "#ffc92e"))

    def stun(p):
        p.flash("#ffe14a", 1, 0.9, 16)
        circle_of_stars(p, 31, -50)

    def arrows(p, color, up):
        p.flash(color, 2)
        for i, (x, begin) in enumerate(((-44, 3), (0, 6), (44, 9))):
            way = -1 if up else 1
            p.part("arrow%d" % i, x, -34 * way, (1, {"a": 0}), (begin, {"a": 0}), (begin + 3, {"a": 1, "y": 14 * way}),
                   (begin + 12, {"y": 66 * way}), (begin + 17, {"a": 0, "y": 86 * way}))
            p.shape(at("0,-30! 26,0! 11,0! 11,28! -11,28! -11,0! -26,0!", turn=0 if up else 180),
                    p.down("#ffffff", color, dark(color, 0.25)))

    def rally(p):
        arrows(p, "#ffc22e", True)
        sparks(p, "#fff08a", 6, 12)

    def ward(p):
        p.flash("#5a8aff", 2, 1.1)
        p.pop("rune", 2, 8, 28, turn=120, size=1.15)
        p.star(0, 0, 84, "=#bfe8ff", 6, 0.58, ink="#2a6fd0", alpha=0.9)
        p.oval(0, 0, 58, None, "#4a7ae8")
        emblem(p, "mystic", 0, 0, 1.3)
        sparks(p, "#9ad8ff", 6, 10, 100)

    def steal(p):
        p.flash("#ff3f5a", 2, 0.9)
        for i in range(6):
            y, begin = (-40, 30, -8, 44, 10, -26)[i], 3 + i * 2
            p.part("drop%d" % i, 30, y, (1, {"a": 0, "s": 0.4}), (begin, {"a": 0}), (begin + 2, {"a": 1, "s": 1}),
                   (begin + 8, {"x": -70, "y": -12}), (begin + 13, {"x": -130, "a": 0, "s": 0.5}))
            p.stamp("drop", 0, 12, 40, p.down("#ff9aa8", "#e0203f"), -80)
        p.pop("heart", 3, 8, 22, size=0.95)
        heart(p, 0, 0, 1, "#ff5a6f")

    def meteor(p):
        p.part("rock", 0, 10, (1, {"x": -120, "y": -170, "a": 1, "r": 0}), (10, {"x": 0, "y": 0, "r": 130}),
                (11, {"a": 0}))
        p.oval(0, 0, 66, None, p.halo("#ff8a2e", 0.9), rim=0)
        p.shape("-44,6! -30,-34! 4,-44! 40,-22! 42,18! 12,44! -28,38!", "#8a5a6a")
        for x, y, r in ((-14, -8, 10), (14, 10, 9), (8, -24, 6)):
            p.oval(x, y, r, None, "=#ffb02e", rim=3)
        p.flash("#ff8a2e", 10, 1.3)
        p.pop("blast", 10, 14, 28, turn=30, size=1.2)
        p.star(0, 0, 84, p.down("#fff6b0", "#ff9a2e", "#e8402a"), 11, 0.6, rim=6)
        p.star(0, 0, 46, "=#ffffff", 11, 0.6, rim=0)
        p.fly(9, lambda i: p.shape("-10,-4! -2,-11! 10,-6! 9,8! -6,9!", "#8a5a6a"), 13, 110, 240, fall=40)

    for name, draw, frames in (
        ("strike", strike, 26), ("heavystrike", heavy, 26), ("flurry", flurry, 28), ("guard", guard, 26),
        ("mend", mend, 26), ("greatermend", greater, 30), ("spark", spark, 26), ("fireball", fire, 26),
        ("vinewhip", vines, 26), ("tidalburst", tide, 26), ("shadowbite", bite, 26), ("gearshot", gears, 28),
        ("warp", warp, 28), ("poisoncloud", poison, 32), ("stun", stun, 31), ("rally", rally, 30),
        ("weaken", lambda p: arrows(p, "#a86bff", False), 28), ("ward", ward, 28), ("lifesteal", steal, 28),
        ("meteor", meteor, 30),
    ):
        effect(name, draw, frames)

    # Signs that stay over a creature while something lasts.
    p = Effect(31)
    circle_of_stars(p, 31, 16, 0.65)
    save("swfs/effects/stunned.svg", p.clip())
    p = Effect(40)
    for i in range(5):
        begin = 1 + i * 7
        p.part("bubble%d" % i, -36 + i * 18, 20 - (i % 2) * 16, (1, {"a": 0, "s": 0.3}), (begin, {"a": 0}),
                (begin + 3, {"a": 1}),
               (begin + 8, {"s": 1, "y": -30}), (min(40, begin + 12), {"s": 1.2, "y": -46, "a": 0}))
        p.oval(0, 0, 13, None, "#a6e85a")
        p.shine(-4, -5, 4, 3, -30, 0.8)
    save("swfs/effects/poisoned.svg", p.clip())
    # These stand on the ground, side by side, and leave the face free.
    for name, x, color in (("shielded", -24, "#5ab0ff"), ("warded", 24, "#b98aff")):
        p = Effect(40)
        p.part("shield", x, -8, (1, {"s": 0.3}), (20, {"s": 0.33}), (40, {"s": 0.3}))
        shield(p, 0, 0, 1, color)
        save("swfs/effects/%s.svg" % name, p.clip())


def marks():
    """The ring under the creature whose turn it is, and what remains of a fallen one."""
    for element, color in ELEMENTS.items():
        p = Clip(40, "idle:1")
        p.part("glow", 0, 0, (1, {"s": 1, "a": 0.7}), (20, {"s": 1.08, "a": 1}), (40, {"s": 1, "a": 0.7}))
        p.oval(0, 0, 92, 28, p.halo(color, 0.9), rim=0)
        p.part("ring", 0, 0, (1, {"s": 1}), (20, {"s": 1.05}), (40, {"s": 1}))
        p.oval(0, 0, 78, 22, None, rim=11)
        p.oval(0, 0, 78, 22, None, rim=5, ink=light(color, 0.35))
        for i in range(4):
            track = []
            for frame in range(1, 41, 3):
                angle = math.pi * 2 * ((frame - 1) / 39 + i / 4)
                track.append((frame, {"x": 78 * math.cos(angle), "y": 22 * math.sin(angle),
                        "s": 1 + 0.25 * math.sin(angle)}))
            p.part("spark%d" % i, 0, 0, *track)
            p.star(0, 0, 11, "=" + light(color, 0.8), 4, 0.4, rim=3)
        save("swfs/pets/type/turn_%s.svg" % element, p.clip("-110 -50 220 100"))

        p = Clip(60, "idle:1", dark(color, 0.72), 5)
        p.part("shadow", 0, 0, (1, {"s": 1}), (30, {"s": 0.86}), (60, {"s": 1}))
        p.oval(0, 0, 56, 11, p.halo("#140a26", 0.6), rim=0)
        p.part("spirit", 0, -78, (1, {"y": 0}), (15, {"y": -7, "r": 2}), (30, {"y": -14, "r": 0}), (45,
                {"y": -7, "r": -2}), (60, {"y": 0, "r": 0}))
        p.oval(0, 0, 88, None, p.halo(color, 0.5), rim=0)
        p.shape("-44,-4 -36,-42 0,-58 36,-42 46,-2 42,34 54,52! 30,48 14,58! 0,46 -16,58! -28,44 -46,50! -40,30",
                p.down("#ffffff", light(color, 0.4), color))
        for x in (-10, 20):
            p.line("%d,-12 %d,-5 %d,-12" % (x - 10, x, x + 10), 5)
        p.line("0,12 6,16 12,11", 4.5)
        p.oval(-22, 4, 8, 5, p.halo("#ff6f7d", 0.8), rim=0)
        p.oval(32, 4, 7, 5, p.halo("#ff6f7d", 0.8), rim=0)
        p.oval(2, -78, 27, 8, None, rim=11)
        p.oval(2, -78, 27, 8, None, rim=5, ink="#ffe27a")
        for i, size in enumerate((9, 13, 17)):
            begin = 1 + i * 14
            p.part("sleep%d" % i, 46 + i * 16, -124 - i * 22, (1, {"a": 0}), (begin, {"a": 0}), (begin + 8, {"a": 1}),
                   (min(60, begin + 26), {"a": 0, "y": -10}))
            points = "%d,%d! %d,%d! %d,%d! %d,%d!" % (-size, -size, size, -size, -size, size, size, size)
            p.line(points, 11)
            p.line(points, 5, "#ffffff")
        save("swfs/pets/death_%s.svg" % element, p.clip("-110 -210 220 230"))


def sparkle():
    """A zone opens: 27 frames, and behind the star its padlock goes."""
    p = Effect(27)
    p.labels = "idle:1"
    p.flash("#ffe27a", 1, 1.2)
    p.part("big", 0, 0, (1, {"s": 0.2, "r": -90}), (6, {"s": 1.4, "r": 0}), (8, {"s": 1.2}))
    p.star(0, 0, 64, p.down("#ffffff", "#ffe27a", "#ffb02e"), 5, 0.5)
    tones = ("#ffe27a", "#ffffff", "#9ae8ff", "#ffb0e0")
    p.fly(8, lambda i: p.star(0, 0, 20, "=" + tones[i % 4], 5, 0.5), 2, 108, 160)
    p.fly(8, lambda i: p.star(0, 0, 13, "=" + tones[(i + 1) % 4], 4, 0.36, rim=0), 7, 84, -160, first=22)
    save("swfs/zones/zonestars.svg", p.clip())


def snow():
    """Falls over the whole screen for six seconds and begins again without a seam."""
    dice = random.Random(7)
    high, frames = 820, 181
    p = Clip(frames, "idle:1")
    for i in range(64):
        size = dice.uniform(1.6, 7)
        falls = 1 if size < 3.4 else 2 if size < 5.4 else 3
        begin, speed = dice.uniform(0.1, 0.9) * high, falls * high / (frames - 1)
        track, at = [(1, {"y": begin, "x": 0})], 1
        for fall in range(1, falls + 1):
            end = int(1 + (fall * high - begin) / speed)
            half = (at + end) // 2
            track += [(half, {"y": (begin + speed * (half - 1)) % high, "x": dice.uniform(-16, 16)}),
                      (end, {"y": high, "x": 0}), (end + 1, {"y": 0})]
            at = end + 1
        track.append((frames, {"y": begin}))
        p.part("flake%d" % i, dice.uniform(-600, 600), -high / 2, *track)
        p.oval(0, 0, size, None, "=#fff", rim=0, alpha=0.85)
    save("swfs/decorations/Snow.svg", p.clip("-600 -410 1200 820"))


def make():
    for draw in (skills, marks, sparkle, snow):
        draw()


if __name__ == "__main__":
    make()
