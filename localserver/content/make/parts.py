"""Parts of creatures, such as limbs, mouths, leaves and crystals."""

import math

from draw import corners, curve_points, dark, flat, light, point
from rig import Figure


class Creature(Figure):
    # -- plants and stones ------------------------------------------------------------------------

    def leaf(self, x, y, height, fill, *, turn=0, stretch=1):
        """Draws a leaf with a vein."""
        self.stamp("leaf", x, y, height, fill, turn=turn, stretch=stretch)
        vein = dark(fill, 0.35)
        self.line("0,-8 0,-70", 3, vein, at=(x, y), size=height / 100, turn=turn)

    def flower(self, x, y, size, fill, *, outline=3.5):
        """Draws a flower with five petals."""
        points = []
        for i in range(10):
            is_notch = i % 2 == 1
            angle = math.radians(36 * i - 90)
            radius = size * 0.42 if is_notch else size
            text = point(x + radius * math.cos(angle), y + radius * math.sin(angle))
            points.append(text + "!" if is_notch else text)
        self.shape(" ".join(points), fill, outline=outline, tension=0.7)

        yellow = "#ffc23c"
        if outline:
            self.circle(x, y, size * 0.26, yellow, outline=2.5)
        else:
            self.circle(x, y, size * 0.26, flat(yellow), outline=0)

    def crystal(self, x, y, height, fill, *, turn=0, stretch=1):
        """Draws a crystal whose left side reflects the light."""
        shades = self.gradient(light(fill, 0.6), fill, dark(fill, 0.35))
        self.stamp("crystal", x, y, height, shades, turn=turn, stretch=stretch)
        self.shape(
            "-17,0! -25,-62! 0,-100! -4,-56! -4,0!",
            flat("#fff"),
            at=(x, y),
            size=height / 100,
            turn=turn,
            stretch=stretch * 0.86,
            outline=0,
            alpha=0.35,
        )

    # -- limbs ------------------------------------------------------------------------------------

    def leg(self, name, x, *, hip, width, fill, foot=None, toes=0, of=None):
        """Starts a part and draws a leg in it, which stands on the ground below `x`. `hip` is the y
        of its upper end, and `foot` the colour of the paw if it is different. `width` is half the
        width of the upper end, and the paw grows with it."""
        self.part(name, x, hip, of=of)
        ground = -hip
        heel = (-width * 1.02, ground - 2)
        toe = (width * 1.36, ground - 1)
        instep = (width * 1.3, ground - width * 0.72)
        leg = curve_points(
            (-width, -8),
            (-width * 0.86, ground * 0.5),
            heel,
            toe,
            instep,
            (width * 0.8, ground * 0.45),
            (width, -8),
        )
        self.shape(leg, fill)
        if foot:
            above_heel = (-width * 0.98, ground - width * 0.62)
            ankle = (width * 0.3, ground - width * 0.85)
            self.shape(curve_points(above_heel, heel, toe, instep, ankle), foot)
        for i in range(toes):
            gap = width * (0.95 - i * 0.62)
            self.line(curve_points((gap, ground - width * 0.5), (gap + 2, ground - 4)), width=3)

    def arm(self, name, x, y, *, length, width, fill, turn=0, hand=None):
        """Starts a part and draws an arm in it, which hangs from a shoulder at x, y. Negative
        values of `turn` swing it forward. `hand` is the colour of its hand, if it has one."""
        self.part(name, x, y)
        arm = curve_points(
            (-width, -4),
            (-width * 1.02, length * 0.6),
            (0, length),
            (width * 1.1, length * 0.62),
            (width * 0.8, -8),
        )
        self.shape(arm, fill, turn=turn)
        if hand:
            self.circle(*self.tip(0, 0, length=length * 0.82, turn=turn), width * 1.16, hand)

    def tip(self, x, y, *, length, turn):
        """Returns the lower end of a limb that starts at x, y."""
        down = math.radians(turn + 90)
        return x + length * math.cos(down), y + length * math.sin(down)

    # -- faces ------------------------------------------------------------------------------------

    def smile(self, x, y, width, *, depth=8, line=4):
        """Draws a closed mouth. `line` is the thickness of the line."""
        left, middle, right = (
            (x - width / 2, y),
            (x + width * 0.05, y + depth),
            (x + width / 2, y - 2),
        )
        self.line(curve_points(left, middle, right), width=line, tension=0.2)

    def maw(self, x, y, width, height, *, teeth=0, tongue=True, fangs=()):
        """Draws an open mouth with `teeth` along its upper edge. `fangs` are the x of longer
        ones."""
        left = x - width / 2
        right = x + width / 2
        upper_lip = "%s! %s %s!" % (
            point(left, y),
            point(x, y - height * 0.08),
            point(right, y - 3),
        )
        lower_lip = point(x + width * 0.06, y + height)
        self.shape(upper_lip + " " + lower_lip, flat("#4a1029"), outline=4)
        if tongue:
            tongue_x, tongue_y = x + width * 0.05, y + height * 0.66
            pink = flat("#ff7d8c")
            self.oval(tongue_x, tongue_y, width * 0.24, height * 0.22, pink, outline=0)

        for i in range(teeth):
            step = width * 0.8 / teeth
            start = left + width * 0.1 + step * i
            tooth = corners((start, y), (start + step / 2, y + height * 0.3), (start + step, y - 1))
            self.shape(tooth, flat("#fff"), outline=0)
        for fang in fangs:
            points = corners((fang - 5, y), (fang, y + 14), (fang + 5, y))
            self.shape(points, flat("#fff"), outline=2.5)

    def blush(self, x, y, size=11, *, color="#ff6f7d", far=None):
        """Draws a red cheek. `far` is the x of the other cheek, if it is visible."""
        self.oval(x, y, size, size * 0.6, self.halo(color, 0.75), outline=0)
        if far is not None:
            self.oval(far, y, size * 0.7, size * 0.55, self.halo(color, 0.75), outline=0)

    def nose(self, x, y, size=8, *, color="#2a1230"):
        top = y - size * 0.6
        nose = curve_points((x - size, top), (x + size, top), (x, y + size * 0.7))
        self.shape(nose, flat(color), outline=2.5, tension=0.22)
        self.circle(
            x - size * 0.3, y - size * 0.45, size * 0.28, flat("#fff"), outline=0, alpha=0.8
        )

    # -- attacks ----------------------------------------------------------------------------------

    def add_flare(self, kind="star"):
        """Draws the effect that flares up in front of the creature when it attacks. Call this after
        all other parts, because the effect appears just beyond them."""
        color = self.flare
        self.reach = max(110, self.extent().right + 16)
        self.part("flare", self.reach, self.height, of=None)
        self.circle(0, 0, 52, self.halo(color, 0.85), outline=0)

        if kind == "claws":
            for x in (-20, 0, 20):
                upper_tip, lower_tip = f"{x + 22},-46!", f"{x - 26},42!"
                scratch = f"{upper_tip} {x + 8},2 {lower_tip} {x - 6},0"
                self.shape(scratch, flat("#fff"), outline=3, ink=color)
        elif kind == "bolt":
            for turn in (20, 140, 260):
                self.stamp("bolt", 0, 0, 52, flat("#fff"), turn=turn, outline=3, ink=color)
        elif kind == "drops":
            water = flat(light(color, 0.7))
            for turn in range(0, 360, 60):
                x, y = 30 * math.cos(math.radians(turn)), 30 * math.sin(math.radians(turn))
                self.stamp("drop", x, y, 24, water, turn=turn + 90, outline=3, ink=color)
        elif kind == "leaves":
            green, rim = flat(light(color, 0.45)), dark(color, 0.3)
            for turn in range(0, 360, 72):
                self.stamp("leaf", 0, 0, 50, green, turn=turn, stretch=0.8, outline=3, ink=rim)
        elif kind == "swirl":
            spiral = "0,0 14,-8 12,-26 -14,-28 -32,-2 -18,32 22,36 46,4"
            self.line(spiral, width=9, color="#ffffff")
            self.line(spiral, width=4, color=color)
        elif kind == "star":
            self.star(0, 0, 50, flat("#fff"), tips=8, inner=0.42, turn=10, outline=4, ink=color)
        else:
            raise ValueError("unknown kind of flare: " + kind)
