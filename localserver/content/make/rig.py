"""Figures made of named parts that are attached to each other, and their movement.

The pose of a figure is calculated for each frame, and then approximated with as few data-keys as
possible."""

import math
from typing import NamedTuple

from draw import Bounds, Pen, corners, dark, light, num

FRAMES_PER_SECOND = 30

# The number of frames of each span. All spans start and end in the same pose.
SPANS = {"idle": 60, "attack": 21, "crit": 33, "hit": 18}


class Placement(NamedTuple):
    """How a part differs from its resting pose."""

    x: float = 0
    y: float = 0
    turn: float = 0  # degrees
    width: float = 1
    height: float = 1
    alpha: float = 1  # opacity


class Pose(NamedTuple):
    """How a part differs from its resting pose at a time from 0 to 1 in a movement."""

    time: float
    x: float = 0
    y: float = 0
    turn: float = 0  # degrees
    width: float = 1
    height: float = 1


class Sway(NamedTuple):
    """The idle movement of a part: how far it swings, and how often during the span."""

    turn: float  # degrees
    swings: int = 1
    phase: float = 0  # the part of a swing that is left out at the start, from 0 to 1
    x: float = 0
    y: float = 0


# The idle movement of parts whose names start with these words.
SWAYS = {
    "head": Sway(1.6, phase=0.15),
    "ear": Sway(5, phase=0.3),
    "tail": Sway(9, phase=0.1),
    "arm": Sway(4, phase=0.2),
    "wing": Sway(9, swings=2),
    "fin": Sway(9, phase=0.3),
    "hair": Sway(3, phase=0.3),
    "orb": Sway(4, phase=0.4),
    "jaw": Sway(2, phase=0.2),
}

# -- movements ------------------------------------------------------------------------------------

# Each movement contains the poses of parts whose names start with these words. "root" moves the
# whole figure.

# A blow with an arm, after a short run.
STRIKE = {
    "root": [
        Pose(0.25, x=-20, turn=-4, width=1.05, height=0.94),
        Pose(0.42, x=74, y=-16, turn=7, width=1.06, height=0.97),
        Pose(0.55, x=82, turn=5, width=1.03, height=0.96),
    ],
    "head": [
        Pose(0.25, x=-3, y=2, turn=-9),
        Pose(0.42, x=6, y=2, turn=10),
        Pose(0.55, x=5, y=2, turn=7),
    ],
    "arm": [Pose(0.25, turn=-75), Pose(0.42, turn=48), Pose(0.55, turn=55)],
    "wing": [Pose(0.25, turn=28), Pose(0.42, turn=-26), Pose(0.6, turn=-18)],
    "tail": [Pose(0.25, turn=14), Pose(0.42, turn=-22), Pose(0.6, turn=-14)],
    "ear": [Pose(0.25, turn=8), Pose(0.42, turn=-16), Pose(0.6, turn=-10)],
    "legf": [Pose(0.25, turn=10), Pose(0.42, turn=-34), Pose(0.58, turn=-4)],
    "legb": [Pose(0.25, turn=-6), Pose(0.42, turn=30), Pose(0.58, turn=10)],
    "jaw": [Pose(0.25, turn=16), Pose(0.42, turn=22), Pose(0.52, turn=-2)],
}

# A jump onto the target.
LEAP = {
    "root": [
        Pose(0.2, x=-14, width=1.1, height=0.86),
        Pose(0.4, x=34, y=-74, turn=-8, width=0.94, height=1.07),
        Pose(0.52, x=92, turn=8, width=1.14, height=0.84),
        Pose(0.62, x=94, turn=3),
        Pose(0.72, x=92),
    ],
    "head": [Pose(0.2, y=6, turn=-6), Pose(0.4, y=-4, turn=-12), Pose(0.52, x=6, y=8, turn=14)],
    "arm": [Pose(0.2, turn=20), Pose(0.4, turn=-120), Pose(0.52, turn=58), Pose(0.68, turn=48)],
    "wing": [Pose(0.2, turn=-22), Pose(0.4, turn=34), Pose(0.52, turn=-30)],
    "tail": [Pose(0.2, turn=-12), Pose(0.4, turn=20), Pose(0.52, turn=-26)],
    "ear": [Pose(0.2, turn=10), Pose(0.4, turn=18), Pose(0.52, turn=-20)],
    "legf": [Pose(0.2), Pose(0.4, turn=-38), Pose(0.52)],
    "legb": [Pose(0.2), Pose(0.4, turn=34), Pose(0.52)],
    "jaw": [Pose(0.2, turn=4), Pose(0.4, turn=24), Pose(0.54, turn=-2)],
}

# A spell.
CAST = {
    "root": [
        Pose(0.3, x=-10, turn=-5, width=0.97, height=1.05),
        Pose(0.46, x=18, y=-4, turn=6, width=1.05, height=0.97),
        Pose(0.62, x=14, turn=3),
    ],
    "head": [Pose(0.3, x=-2, y=-3, turn=-8), Pose(0.46, x=4, y=1, turn=7), Pose(0.62, x=2, turn=4)],
    "arm": [Pose(0.3, turn=-95), Pose(0.46, turn=-30), Pose(0.62, turn=-34)],
    "wing": [Pose(0.3, turn=30), Pose(0.46, turn=-24), Pose(0.62, turn=-12)],
    "tail": [Pose(0.3, turn=16), Pose(0.46, turn=-16)],
    "ear": [Pose(0.3, turn=14), Pose(0.46, turn=-10)],
    "orb": [
        Pose(0.3, y=-16, turn=40, width=1.2, height=1.2),
        Pose(0.46, x=26, y=-6, turn=90, width=1.35, height=1.35),
        Pose(0.65, x=10, turn=90),
    ],
    "jaw": [Pose(0.3, turn=3), Pose(0.46, turn=16), Pose(0.6, turn=12)],
}

# A spell that is cast in the air.
RITE = {
    "root": [
        Pose(0.2, width=1.07, height=0.92),
        Pose(0.38, y=-34, width=0.95, height=1.06),
        Pose(0.55, y=-38),
        Pose(0.66, x=24, y=-10, turn=8),
        Pose(0.78, x=18, turn=2, width=1.05, height=0.95),
    ],
    "head": [
        Pose(0.2, y=5, turn=4),
        Pose(0.38, y=-4, turn=-12),
        Pose(0.55, y=-4, turn=-12),
        Pose(0.66, x=5, y=2, turn=10),
    ],
    "arm": [
        Pose(0.2, turn=20),
        Pose(0.38, turn=-125),
        Pose(0.55, turn=-130),
        Pose(0.66, turn=-20),
        Pose(0.78, turn=-10),
    ],
    "wing": [Pose(0.2, turn=-20), Pose(0.38, turn=34), Pose(0.55, turn=30), Pose(0.66, turn=-30)],
    "tail": [Pose(0.38, turn=22), Pose(0.55, turn=14), Pose(0.66, turn=-22)],
    "ear": [Pose(0.38, turn=16), Pose(0.55, turn=12), Pose(0.66, turn=-14)],
    "orb": [
        Pose(0.38, y=-26, turn=120, width=1.3, height=1.3),
        Pose(0.55, y=-30, turn=240, width=1.45, height=1.45),
        Pose(0.66, x=34, y=-4, turn=300, width=1.5, height=1.5),
        Pose(0.8, x=12, turn=360, width=1.1, height=1.1),
        Pose(1, turn=360),
    ],
    "jaw": [Pose(0.38, turn=4), Pose(0.55, turn=8), Pose(0.66, turn=20), Pose(0.8, turn=8)],
}

# The recoil when the figure is hit.
HIT = {
    "root": [
        Pose(0.2, x=-26, y=-6, turn=-9, width=0.94, height=1.02),
        Pose(0.45, x=-20, turn=-5, width=1.05, height=0.95),
    ],
    "head": [Pose(0.2, x=-5, y=2, turn=-14), Pose(0.5, x=-2, turn=-4)],
    "arm": [Pose(0.2, turn=-32), Pose(0.5, turn=-10)],
    "wing": [Pose(0.2, turn=26), Pose(0.5, turn=8)],
    "tail": [Pose(0.2, turn=20), Pose(0.5, turn=-6)],
    "ear": [Pose(0.2, turn=20), Pose(0.5, turn=6)],
    "legf": [Pose(0.2, turn=-14)],
    "jaw": [Pose(0.2, turn=14), Pose(0.5, turn=8)],
}

# The movements of each style of fighting.
STYLES = {
    "strike": {"attack": STRIKE, "crit": LEAP, "hit": HIT},
    "cast": {"attack": CAST, "crit": RITE, "hit": HIT},
    "slam": {"attack": LEAP, "crit": LEAP, "hit": HIT},
}


class Blow(NamedTuple):
    """The moment at which a blow lands."""

    time: float  # from 0 to 1 in the movement
    share: float  # of the span's frames, which have been shown by then


# Attacks are faster after the blow, because battles show the result only at their end.
BLOWS = {
    "attack": Blow(0.55, share=0.76),
    "crit": Blow(0.54, share=0.82),
    "hit": Blow(0.5, share=0.5),
    "idle": Blow(0.5, share=0.5),
}
RITE_BLOW = Blow(0.68, share=0.82)


class Flare(NamedTuple):
    """The times at which the effect of an attack appears, is largest and disappears."""

    start: float
    full: float
    end: float


FLARES = {"attack": Flare(0.36, 0.46, 0.72), "crit": Flare(0.47, 0.56, 0.86)}


# -- calculating movements ------------------------------------------------------------------------


def pose_times(style, span):
    """Returns the time in the movement, from 0 to 1, for each frame of a span. The movement has one
    speed before the blow, and another one after it."""
    blow = RITE_BLOW if (style, span) == ("cast", "crit") else BLOWS[span]
    frames = SPANS[span]
    times = []
    for i in range(frames):
        share = i / (frames - 1)
        if share <= blow.share:
            times.append(share * blow.time / blow.share)
        else:
            times.append(1 - (1 - share) * (1 - blow.time) / (1 - blow.share))
    return times


def interpolate(poses, time):
    """Returns the placement of a part at a time between the given poses. The part is at rest at the
    start, and also at the end, unless the last pose has the time 1."""
    poses = [Pose(0), *poses]
    if poses[-1].time != 1:
        poses.append(Pose(1))

    for before, after in zip(poses, poses[1:]):
        if time <= after.time:
            share = (time - before.time) / (after.time - before.time)
            eased = share * share * (3 - 2 * share)  # starts and ends slowly

            values = {}
            for field in ("x", "y", "turn", "width", "height"):
                start, end = getattr(before, field), getattr(after, field)
                values[field] = start + (end - start) * eased
            return Placement(**values)
    return Placement()


def pulse(time, middle, duration):
    """Returns 1 at the `middle`, and less before and after it. It is 0 outside the duration."""
    return max(0, 1 - abs(time - middle) / (duration / 2))


class Transform:
    """Scales and rotates points, and then moves them."""

    def __init__(self, turn, width, height, x=0, y=0):
        self.turn = turn
        cos, sin = math.cos(math.radians(turn)), math.sin(math.radians(turn))
        self.xx, self.xy = cos * width, -sin * height
        self.yx, self.yy = sin * width, cos * height
        self.x, self.y = x, y

    def apply(self, x, y):
        return (
            self.xx * x + self.xy * y + self.x,
            self.yx * x + self.yy * y + self.y,
        )

    def attach(self, x, y, target):
        """Moves the point x, y to the target."""
        self.x = target[0] - self.xx * x - self.xy * y
        self.y = target[1] - self.yx * x - self.yy * y


# -- figures --------------------------------------------------------------------------------------


class Part:
    """A part of a figure, which rotates about x, y."""

    def __init__(self, name, parent, x, y, sway):
        self.name, self.parent, self.x, self.y, self.sway = name, parent, x, y, sway
        self.elements = []
        self.bounds = Bounds()  # relative to x, y


class Square(NamedTuple):
    x: float  # of its centre
    y: float
    size: float


class Figure(Pen):
    """A creature that faces right. Its feet are at the origin, and it is about 300 units high.

    `link` is the name of its files, `style` one of STYLES, and `hover` how high it floats. `flare`
    is the colour of the effect when it attacks, and `height` is where that effect appears."""

    def __init__(self, link, ink, style="strike", hover=0, flare="#ffd84a", height=-105):
        super().__init__(ink)
        self.link = link
        self.style = style
        self.hover = hover
        self.flare = flare
        self.height = height
        self.reach = 0  # x of the effect, which add_flare() sets
        self.parts = []
        self.face = Square(0, -170, size=200)  # what portraits show
        self.size = 1
        # Makes the figure larger than fit() would, for example because of thin antlers.
        self.boost = 1

        self.part("shadow", 0, 0, of=None)
        self.oval(0, 0, 64 if hover else 84, 12, self.halo("#140a26", 0.55), outline=0)

    def part(self, name, x, y, *, pivot=(0, 0), of="body", sway=None):
        """Starts a new part, and moves the origin to x, y.

        The beginning of its name, such as "head" or "legf" (the front leg), decides how it moves.
        The movements are in SWAYS and STYLES, and `sway` replaces the one in SWAYS.

        The part rotates about the `pivot`, which is relative to x, y. It follows the part `of`. If
        that is None, it only follows the whole figure."""
        if name == "body":
            of = None
        if sway is None:
            sway = next((SWAYS[start] for start in SWAYS if name.startswith(start)), Sway(0))

        part = Part(name, of, x + pivot[0], y + pivot[1], sway)
        self.parts.append(part)
        self.origin = (-pivot[0], -pivot[1])
        self.elements, self.bounds = part.elements, part.bounds
        return part

    def frame_face(self, x, y, size):
        """Sets the square that portraits show. x, y is its centre."""
        self.face = Square(x, y, size)

    # -- movement -----------------------------------------------------------------------------

    def placement(self, part, span, time):
        """Returns how the part itself moves, without the movement of its parent."""
        if span == "idle":
            return self.idle(part, time)

        movement = STYLES[self.style][span]
        for start in sorted(movement, key=len, reverse=True):
            if part.name.startswith(start):
                return interpolate(movement[start], time)
        return Placement()

    def idle(self, part, time):
        """Returns the placement of a part while the figure waits."""
        turn, swings, phase, x, y = part.sway
        # Subtract the initial value, because the first frame is the resting pose.
        wave = math.sin(2 * math.pi * (time * swings + phase)) - math.sin(2 * math.pi * phase)
        placement = Placement(x * wave, y * wave, turn * wave)

        if part.name.startswith("ear"):
            twitch = 13 * pulse(time, 0.62, duration=0.07)
            return placement._replace(turn=placement.turn + twitch)
        if part.name == "body" and not self.hover:
            breath = math.sin(math.pi * time) ** 2
            return placement._replace(width=1 - 0.012 * breath, height=1 + 0.028 * breath)
        return placement

    def root(self, span, time):
        """Returns the placement of the whole figure."""
        if span == "idle":
            return Placement(y=-self.hover * math.sin(math.pi * time) ** 2)
        return interpolate(STYLES[self.style][span]["root"], time)

    def frame(self, span, time):
        """Returns the placement of each part on the screen."""
        root = self.root(span, time)
        whole = Transform(root.turn, root.width, root.height, root.x, root.y)
        transforms, placements = {}, {}
        for part in sorted(self.parts, key=self.depth):  # parents first
            if part.name == "shadow":
                size = max(0.5, 1 + root.y / 160)  # smaller while the figure is in the air
                placements[part.name] = Placement(root.x, width=size, height=size)
                continue
            if part.name == "flare":
                placements[part.name] = self.flash(span, time, root)
                continue

            # The part is attached to its parent, and moves relative to it.
            own = self.placement(part, span, time)
            parent = transforms.get(part.parent, whole)
            x, y = parent.apply(part.x, part.y)
            angle = math.radians(parent.turn)
            x += own.x * math.cos(angle) - own.y * math.sin(angle)
            y += own.x * math.sin(angle) + own.y * math.cos(angle)

            turn = parent.turn + own.turn
            width, height = root.width * own.width, root.height * own.height
            transforms[part.name] = Transform(turn, width, height)
            transforms[part.name].attach(part.x, part.y, target=(x, y))
            if part.name == "eyes":
                height *= self.eye_opening(span, time)
            placements[part.name] = Placement(x - part.x, y - part.y, turn, width, height)
        return placements

    def depth(self, part):
        """Returns how many parts there are between a part and the figure itself."""
        parents = {each.name: each.parent for each in self.parts}
        steps = 0
        parent = part.parent
        while parent:
            parent = parents[parent]
            steps += 1
        return steps

    def eye_opening(self, span, time):
        """Returns how far the eyes are open, from 0 to 1."""
        if span == "idle":
            return 1 - 0.9 * pulse(time, 0.42, duration=0.1)
        if span == "hit":
            closing, opening = time * 12, (0.75 - time) * 6
            return 1 - 0.75 * max(0, min(1, opening, closing))
        return 1

    def flash(self, span, time, root):
        """Returns the placement of the attack's effect. At rest it is invisible, and too small to
        affect the figure's size."""
        flare = FLARES.get(span)
        if not flare or time <= flare.start or time >= flare.end:
            return Placement(x=-self.reach, width=0.05, height=0.05, alpha=0)

        growth = min(1, (time - flare.start) / (flare.full - flare.start))
        if span == "crit":
            growth *= 1.3  # critical hits have a larger effect
        size = 0.3 + 0.8 * growth
        alpha = 1
        if time >= flare.full:
            alpha = 1 - (time - flare.full) / (flare.end - flare.full)
        turn = 40 * (time - flare.start)

        # The effect follows the figure, but not all the way.
        x, y = root.x * 0.8, root.y * 0.5
        return Placement(x, y, turn, width=size, height=size, alpha=alpha)

    # -- output -------------------------------------------------------------------------------

    def extent(self):
        """Returns the bounds of the resting figure, without its shadow and effects."""
        extent = Bounds()
        for part in self.parts:
            if not part.name.startswith(("shadow", "flare", "orb")):
                extent.include(part.x + part.bounds.left, part.y + part.bounds.top)
                extent.include(part.x + part.bounds.right, part.y + part.bounds.bottom)
        return extent

    def fit(self, height, width):
        """Scales the figure to this height, or less if it would be too wide or too bulky."""
        extent = self.extent()
        own_height, own_width = -extent.top, extent.right - extent.left
        bulk = math.sqrt(0.9 * height * height / (own_height * own_width))
        self.size = round(self.boost * min(height / own_height, width / own_width, bulk), 2)
        return self

    def tracks(self):
        """Returns the keys of each part: pairs of a frame and a placement."""
        tracks = {part.name: [] for part in self.parts}
        first = 1
        for span, length in SPANS.items():
            # Only the slow idle movement needs full precision.
            tolerance = SLOW_TOLERANCE if span == "idle" else FAST_TOLERANCE
            frames = [self.frame(span, time) for time in pose_times(self.style, span)]
            for name, track in tracks.items():
                placements = [frame[name] for frame in frames]
                for i in thin(placements, tolerance):
                    track.append((first + i, placements[i]))
            first += length
        return tracks

    def clip(self):
        """Returns the animated figure as an SVG file."""
        labels = []  # the first frame of each span
        frames = 0
        for span, length in SPANS.items():
            labels.append(f"{span}:{frames + 1}")
            frames += length

        tracks = self.tracks()
        body = ""
        for part in self.parts:
            keys = []
            for frame, placement in tracks[part.name]:
                x, y = placement.x * self.size, placement.y * self.size
                keys.append((frame, placement._replace(x=x, y=y)))

            # The outer group moves, and the inner one has the size of the figure.
            x, y = num(part.x * self.size), num(part.y * self.size)
            drawing = f'<g transform="scale({self.size})">{"".join(part.elements)}</g>'
            body += f'<g id="{part.name}" transform="translate({x} {y})"{data_keys(keys)}>'
            body += drawing + "</g>\n"

        view = 'viewBox="-220 -370 440 400"'
        timeline = f'data-frames="{frames}" data-labels="{" ".join(labels)}"'
        return clip_file(view + " " + timeline, self, body)

    def bust(self, left, top, size):
        """Returns the parts of the figure that are inside this square."""
        body = ""
        for part in self.parts:
            bounds = part.bounds
            beside = part.x + bounds.right <= left or part.x + bounds.left >= left + size
            above_or_below = part.y + bounds.bottom <= top or part.y + bounds.top >= top + size
            if beside or above_or_below or part.name in ("shadow", "flare"):
                continue
            body += '<g transform="translate(%s %s)">%s</g>' % (
                num(part.x),
                num(part.y),
                "".join(part.elements),
            )
        return body

    def square(self, pixels, left, top, size, body):
        """Returns an SVG file of this many pixels that shows a square of the `body`."""
        view = " ".join(map(num, (left, top, size, size)))
        return (
            '<svg xmlns="http://www.w3.org/2000/svg" width="%d" height="%d" viewBox="%s">'
            % (pixels, pixels, view)
            + self.definitions()
            + '<g stroke-width="%s" stroke-linejoin="round" stroke-linecap="round">'
            % num(self.outline)
            + body
            + "</g></svg>\n"
        )

    def head(self, pixels, zoom=1):
        """Returns a picture of the head and shoulders, which fade out at the edges."""
        x, y, size = self.face
        size *= zoom
        left, top = x - size / 2, y - size / 2
        blur = '<filter id="soft"><feGaussianBlur stdDeviation="%s"/></filter>' % num(size * 0.022)

        # Only what is under the white rectangle is visible. It ends just inside the sides and the
        # bottom of the picture, which therefore fade out. Its top is far above the picture.
        mask_x, mask_y = num(left + size * 0.04), num(top - size)
        mask_width, mask_height = num(size * 0.92), num(size * 1.95)
        mask = (
            f'<mask id="bust"><rect x="{mask_x}" y="{mask_y}" width="{mask_width}" '
            f'height="{mask_height}" fill="#fff" filter="url(#soft)"/></mask>'
        )

        body = '<g mask="url(#bust)">%s</g>' % self.bust(left, top, size)
        return self.square(pixels, left, top, size, blur + mask + body)

    def badge(self, pixels, color):
        """Returns the head in a hexagonal frame of this colour."""
        x, y, size = self.face
        radius = size * 0.66
        left, top = x - radius, y - radius
        line = radius / 13

        def hexagon(share):
            """Returns the corners of a hexagon with this share of the radius."""
            points = []
            for degrees in range(0, 360, 60):
                sin, cos = math.sin(math.radians(degrees)), math.cos(math.radians(degrees))
                points.append((x + radius * share * sin, y - radius * share * cos))
            return corners(*points)

        # The frame behind the head.
        pen = Pen(self.ink, self.outline)
        pen.gradients = self.gradients  # square() writes these
        metal = pen.gradient(light(color, 0.7), color, dark(color, 0.45))
        pen.shape(hexagon(0.94), metal, outline=line)
        pen.shape(hexagon(0.78), dark(color, 0.62), outline=line * 0.7)
        back = pen.take()

        # The head, of which only the part inside the frame is visible.
        hole = "L".join(hexagon(0.78).replace("!", "").split())
        head = '<clipPath id="hole"><path d="M%sZ"/></clipPath>' % hole
        head += '<g clip-path="url(#hole)">%s</g>' % self.bust(left, top, 2 * radius)

        # The edge of the frame, and a small star at its lower tip.
        pen.shape(hexagon(0.78), outline=line * 0.7)
        pen.star(
            x, y + radius * 0.82, radius * 0.17, "#ffffff", tips=4, inner=0.5, outline=line * 0.6
        )
        return self.square(pixels, left, top, 2 * radius, back + head + pen.take())


# -- keys -----------------------------------------------------------------------------------------

# How much an interpolated placement may differ from the exact one.
SLOW_TOLERANCE = Placement(x=1, y=1, turn=1, width=0.01, height=0.015, alpha=0.04)
FAST_TOLERANCE = Placement(x=5, y=5, turn=4, width=0.05, height=0.05, alpha=0.12)


def thin(track, tolerance):
    """Returns the indices of the fewest frames from which the track can be interpolated."""
    last = len(track) - 1
    chosen = [0]
    while chosen[-1] < last:
        start = chosen[-1]
        end = start + 1
        for candidate in range(start + 2, last + 1):
            if can_interpolate(track, start, candidate, tolerance):
                end = candidate
        chosen.append(end)
    return chosen


def can_interpolate(track, start, end, tolerance):
    """True if all frames between `start` and `end` are close to the line between these two."""
    for frame in range(start + 1, end):
        for first, last, exact, limit in zip(track[start], track[end], track[frame], tolerance):
            interpolated = first + (last - first) * (frame - start) / (end - start)
            if abs(interpolated - exact) > limit:
                return False
    return True


def short(value):
    """Formats a number with at most two decimals."""
    return ("%.2f" % value).rstrip("0").rstrip(".")


def data_keys(track):
    """Returns the attribute data-keys for pairs of a frame and a placement. Each key contains only
    the values that have changed since the last one."""
    names = ("x", "y", "r", "sx", "sy", "a")
    before = ["0", "0", "0", "1", "1", "1"]
    frames, changes = [], []
    for frame, placement in track:
        values = [num(value) for value in placement[:3]] + [short(value) for value in placement[3:]]
        values = ["0" if value == "-0" else value for value in values]
        frames.append(frame)
        changes.append(
            ["%s=%s" % (n, new) for n, new, old in zip(names, values, before) if new != old]
        )
        before = values

    # A key without changes is only needed if the next one has some, because the part stays where it
    # is until then.
    keys = []
    for frame, now, later in zip(frames, changes, changes[1:] + [[]]):
        if now or later:
            keys.append(" ".join([str(frame)] + now))
    return ' data-keys="%s"' % "; ".join(keys) if keys else ""


def clip_file(attributes, pen, body):
    """Returns an animated SVG file."""
    return (
        '<svg xmlns="http://www.w3.org/2000/svg" %s stroke-width="%s" '
        'stroke-linejoin="round" stroke-linecap="round">%s\n%s</svg>\n'
        % (attributes, num(pen.outline), pen.definitions(), body)
    )


# -- clips ----------------------------------------------------------------------------------------

# The names of the values in data-keys.
KEY_NAMES = {
    "x": "x",
    "y": "y",
    "turn": "r",
    "size": "s",
    "width": "sx",
    "height": "sy",
    "alpha": "a",
}


def key(frame, **changes):
    """Returns a key for Clip.part(). The changes are x, y, turn, size, width, height and alpha.
    Values that a key doesn't mention stay as they were at the previous key."""
    return frame, {KEY_NAMES[name]: value for name, value in changes.items()}


class Clip(Pen):
    """A short animation of parts whose keys are written by hand."""

    def __init__(self, frames, labels="", ink="#231540", outline=4):
        super().__init__(ink, outline)
        self.frames, self.labels = frames, labels
        self.groups = []  # SVG attributes and elements of each part

    def part(self, name, x, y, *keys):
        """Starts a new part, which moves as the keys say. Without keys, it stays at x, y."""
        changes_by_frame = {}
        for frame, changes in keys:
            changes_by_frame.setdefault(frame, {}).update(changes)
        frames = list(changes_by_frame)
        assert frames == sorted(frames), name + ": the keys are not in order"
        assert not frames or frames[-1] <= self.frames, name + ": a key is after the end"

        attributes = 'id="%s" transform="translate(%s %s)"' % (name, num(x), num(y))
        if keys:
            words = []
            for frame, changes in changes_by_frame.items():
                values = ["%s=%s" % (name, short(value)) for name, value in changes.items()]
                words.append(" ".join([str(frame)] + values))
            attributes += ' data-keys="%s"' % "; ".join(words)
        self.elements = []
        self.groups.append((attributes, self.elements))

    def clip(self, view="-120 -120 240 240"):
        """Returns the animation as an SVG file. `view` is "left top width height"."""
        body = ""
        for attributes, elements in self.groups:
            body += "<g %s>%s</g>\n" % (attributes, "".join(elements))
        attributes = 'viewBox="%s" data-frames="%d"' % (view, self.frames)
        if self.labels:
            attributes += ' data-labels="%s"' % self.labels
        return clip_file(attributes, self, body)
