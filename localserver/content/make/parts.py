"""Parts for creatures, such as limbs, ears, flames, leaves, feathers and crystals."""

import math

from draw import dark, light, pair, spots
from rig import Figure

# Outlines that start at the origin, point upwards and are 100 units high.
OUTLINES = {
    "flame": "0,4 -27,-10 -34,-44 -18,-66! -8,-54 4,-102! 16,-62 28,-76! 36,-34 24,-6",
    "leaf": "0,0! -25,-30 -20,-68 0,-100! 20,-68 25,-30",
    "petal": "0,0! -30,-42 -25,-86 0,-98 25,-86 30,-42",
    "horn": "-17,2! -18,-38 0,-76 30,-100! 20,-62 18,-30 17,2!",
    "spike": "-20,2! -9,-46 0,-100! 9,-46 20,2!",
    "fang": "-16,0! -10,50 0,100! 10,50 16,0!",
    "bolt": "-14,-46! 12,-100! 6,-60! 28,-60! -8,0! 2,-44!",
    "drop": "0,-100! 26,-46 24,-10 0,2 -24,-10 -26,-46",
    "crystal": "-17,2! -25,-62! 0,-100! 25,-62! 17,2!",
    "ear": "-30,4! -28,-44 -6,-100! 22,-56 30,4!",
    "lop": "-14,0! -32,-30 -30,-78 -10,-100 12,-78 14,-30 14,0!",
    "feather": "-7,0! -24,-40 -18,-82 2,-100! 16,-80 18,-40 7,0!",
    "tuft": "-26,2! -34,-36 -22,-74! -12,-50 2,-100! 10,-54 26,-72! 30,-30 26,2!",
}


def at(points, x=0, y=0, size=1, turn=0, wide=1):
    """Moves, scales and rotates the points."""
    cos, sin = math.cos(math.radians(turn)) * size, math.sin(math.radians(turn)) * size
    return " ".join(
        pair(x + a * wide * cos - b * sin, y + a * wide * sin + b * cos) + ("!" if corner else "")
        for a, b, corner in spots(points)
    )


class Creature(Figure):
    def stamp(self, name, x, y, high, fill, turn=0, wide=1, inner=None, rim=None, alpha=1):
        """Draws one of the OUTLINES. `inner` is the colour of a second, smaller outline inside
        it."""
        self.shape(at(OUTLINES[name], x, y, high / 100, turn, wide), fill, rim, alpha=alpha)
        if inner:
            up = math.radians(turn - 90)
            step = high * (0.04 if name == "flame" else 0.12)
            spot = x + step * math.cos(up), y + step * math.sin(up)
            self.shape(at(OUTLINES[name], *spot, high * 0.0062, turn, wide * 0.82), inner, 0)

    def leaf(self, x, y, high, fill, turn=0, wide=1):
        self.stamp("leaf", x, y, high, fill, turn, wide)
        self.line(at("0,-8 0,-70", x, y, high / 100, turn), 3, dark(fill, 0.35))

    def flower(self, x, y, size, fill, centre="#ffc23c", rim=3.5):
        points = []
        for i in range(10):
            angle, r = math.radians(36 * i - 90), size * (0.42 if i % 2 else 1)
            points.append(pair(x + r * math.cos(angle), y + r * math.sin(angle)) + ("!" if i % 2 else ""))
        self.shape(" ".join(points), fill, rim, tension=0.7)
        self.oval(x, y, size * 0.26, None, centre if rim else "=" + centre, rim=rim and 2.5)

    def crystal(self, x, y, high, fill, turn=0, wide=1):
        self.stamp("crystal", x, y, high, self.down(light(fill, 0.6), fill, dark(fill, 0.35)), turn, wide)
        self.shape(at("-17,0! -25,-62! 0,-100! -4,-56! -4,0!", x, y, high / 100, turn, wide * 0.86), "=#fff", 0,
                alpha=0.35)

    def leg(self, name, x, hip, wide, fill, foot=None, toes=0, of=None):
        """Draws a leg that stands on the ground below `x`. `foot` is a different colour for the paw."""
        self.part(name, x, hip, of=of)
        w, h = wide, -hip
        self.shape(
            "%s %s %s %s %s %s %s" % (
                pair(-w, -8), pair(-w * 0.86, h * 0.5), pair(-w * 1.02, h - 2), pair(w * 1.36, h - 1),
                pair(w * 1.3, h - w * 0.72), pair(w * 0.8, h * 0.45), pair(w, -8),
            ), fill)
        if foot:
            self.shape(
                "%s %s %s %s %s" % (
                    pair(-w * 0.98, h - w * 0.62), pair(-w * 1.02, h - 2), pair(w * 1.36, h - 1),
                    pair(w * 1.3, h - w * 0.72), pair(w * 0.3, h - w * 0.85)), foot)
        for i in range(toes):
            tx = w * (0.95 - i * 0.62)
            self.line("%s %s" % (pair(tx, h - w * 0.5), pair(tx + 2, h - 4)), 3)

    def arm(self, name, x, y, long, wide, fill, turn=0, hand=None, of="body", sway=None):
        """Draws an arm that hangs from a shoulder at x, y. Negative values of `turn` swing it forward."""
        self.part(name, x, y, of=of, sway=sway)
        w, h = wide, long
        self.shape(
            at("%s %s %s %s %s" % (pair(-w, -4), pair(-w * 1.02, h * 0.6), pair(0, h), pair(w * 1.1, h * 0.62),
                    pair(w * 0.8, -8)), turn=turn),
            fill)
        if hand:
            end = math.radians(turn + 90)
            self.oval(h * 0.82 * math.cos(end), h * 0.82 * math.sin(end), w * 1.16, None, hand)
        return self.parts[-1]

    def tip(self, x, y, long, turn):
        """Returns the end of a limb that starts at x, y."""
        end = math.radians(turn + 90)
        return x + long * math.cos(end), y + long * math.sin(end)

    def smile(self, x, y, wide, deep=8, width=4):
        self.line("%s %s %s" % (pair(x - wide / 2, y), pair(x + wide * 0.05, y + deep), pair(x + wide / 2,
                y - 2)), width, tension=0.2)

    def maw(self, x, y, wide, high, teeth=0, tongue=True, fangs=None):
        """Draws an open mouth with teeth along its upper edge."""
        l, r = x - wide / 2, x + wide / 2
        self.shape("%s! %s %s! %s" % (pair(l, y), pair(x, y - high * 0.08), pair(r, y - 3),
                pair(x + wide * 0.06, y + high)), "=#4a1029", 4)
        if tongue:
            self.oval(x + wide * 0.05, y + high * 0.66, wide * 0.24, high * 0.22, "=#ff7d8c", rim=0)
        for i in range(teeth):
            step = wide * 0.8 / teeth
            tx = l + wide * 0.1 + step * i
            self.shape("%s! %s! %s!" % (pair(tx, y), pair(tx + step / 2, y + high * 0.3), pair(tx + step,
                    y - 1)), "=#fff", 0)
        for tx in fangs or ():
            self.shape("%s! %s! %s!" % (pair(tx - 5, y), pair(tx, y + 14), pair(tx + 5, y)), "=#fff", 2.5)

    def blush(self, x, y, size=11, color="#ff6f7d", far=None):
        self.oval(x, y, size, size * 0.6, self.halo(color, 0.75), rim=0)
        if far is not None:
            self.oval(far, y, size * 0.7, size * 0.55, self.halo(color, 0.75), rim=0)

    def nose(self, x, y, size=8, color="#2a1230"):
        self.shape("%s %s %s" % (pair(x - size, y - size * 0.6), pair(x + size, y - size * 0.6), pair(x,
                y + size * 0.7)), "=" + color, 2.5, tension=0.22)
        self.oval(x - size * 0.3, y - size * 0.45, size * 0.28, None, "=#fff", rim=0, alpha=0.8)

    def strike(self, kind=None):
        """Draws the effect that flares up in front of the creature when it attacks."""
        color = self.flare
        self.reach = max(110, self.extent()[2] + 16)
        self.part("flare", self.reach, self.height, of=None)
        bright = self.halo(color, 0.85)
        self.oval(0, 0, 52, None, bright, rim=0)
        if kind == "claws":
            for i in (-1, 0, 1):
                self.shape("%s! %s %s! %s" % (pair(22 + i * 20, -46), pair(8 + i * 20, 2), pair(-26 + i * 20,
                        42), pair(-6 + i * 20, 0)), "=#fff", 3, color)
        elif kind == "bolt":
            for turn in (20, 140, 260):
                self.shape(at(OUTLINES["bolt"], 0, 0, 0.52, turn), "=#fff", 3, color)
        elif kind == "drops":
            for turn in range(0, 360, 60):
                spot = math.radians(turn)
                self.shape(at(OUTLINES["drop"], 30 * math.cos(spot), 30 * math.sin(spot), 0.24, turn + 90),
                        "=" + light(color, 0.7), 3, color)
        elif kind == "leaves":
            for turn in range(0, 360, 72):
                self.shape(at(OUTLINES["leaf"], 0, 0, 0.5, turn, 0.8), "=" + light(color, 0.45), 3, dark(color, 0.3))
        elif kind == "swirl":
            self.line("0,0 14,-8 12,-26 -14,-28 -32,-2 -18,32 22,36 46,4", 9, "#ffffff")
            self.line("0,0 14,-8 12,-26 -14,-28 -32,-2 -18,32 22,36 46,4", 4, color)
        else:
            self.star(0, 0, 50, "=#fff", 8, 0.42, 10, 4, color)
