"""Draws the soft shapes with dark outlines from which all pictures are made."""

import math
import os
import re
from contextlib import contextmanager
from typing import NamedTuple

ROOT = os.path.abspath(os.path.join(os.path.dirname(__file__), "../../.."))
ASSETS = ROOT + "/localserver/content/zembo_assets"  # committed files
# Files drawn by the build. The content host prefers those in ASSETS.
DRAWINGS = ROOT + "/build/drawings/zembo_assets"

# How far the upper lid covers the far eye in some moods: the angles at which it starts and ends,
# clockwise from the right.
LIDS = {"bold": (200, 318), "calm": (188, 352), "sad": (222, 340)}


# -- colours --------------------------------------------------------------------------------------


def rgb(color):
    """Returns the red, green and blue of a colour such as "#fff" or "#ffffff", from 0 to 255."""
    digits = color.lstrip("#")
    if len(digits) == 3:
        digits = "".join(digit * 2 for digit in digits)
    return [int(digits[i : i + 2], 16) for i in (0, 2, 4)]


def mix(a, b, share):
    """Mixes two colours. A `share` of 0 returns `a`, and 1 returns `b`."""
    mixed = [round(x + (y - x) * share) for x, y in zip(rgb(a), rgb(b))]
    return "#%02x%02x%02x" % tuple(mixed)


def light(color, share=0.45):
    return mix(color, "#fff6d8", share)


def dark(color, share=0.45):
    return mix(color, "#1d0f3a", share)


def flat(color):
    """Returns a fill for shapes that should look flat. A plain colour makes them look round."""
    return "=" + color


# -- points ---------------------------------------------------------------------------------------


class Point(NamedTuple):
    x: float
    y: float
    corner: bool  # whether the outline has a corner here, instead of a curve


def num(value):
    """Formats a number with at most one decimal."""
    text = "%.1f" % value
    if text.endswith(".0"):
        text = text[:-2]
    return "0" if text == "-0" else text


def fraction(value):
    """Formats a number from 0 to 1 with at most two decimals, such as ".5"."""
    digits = ("%.2f" % value).strip("0").rstrip(".")
    return digits or "0"


def point(x, y):
    return num(x) + "," + num(y)


def curve_points(*places):
    """Returns the text of points that are joined by a smooth curve."""
    return " ".join(point(x, y) for x, y in places)


def corners(*places):
    """Returns the text of points that are joined by straight lines."""
    return " ".join(point(x, y) + "!" for x, y in places)


def read_points(text):
    """Reads points such as "10,20 30,40!". The "!" marks a corner."""
    points = []
    for word in text.split():
        x, y = word.rstrip("!").split(",")
        points.append(Point(float(x), float(y), corner=word.endswith("!")))
    return points


def curve(points, closed=True, tension=0.17):
    """Returns the SVG path of a smooth curve through the points."""
    # The curve at each end also depends on the next point beyond it.
    if closed:
        extended = points[-1:] + points + points[:2]
    else:
        extended = points[:1] + points + points[-1:]

    path = "M" + point(points[0].x, points[0].y)
    for before, start, end, after in zip(extended, extended[1:], extended[2:], extended[3:]):
        if start.corner and end.corner:
            path += "L" + point(end.x, end.y)
            continue

        # At a point, the curve runs parallel to the line between the two neighbours of that point.
        # At a corner, it may start and end in any direction.
        control1, control2 = (start.x, start.y), (end.x, end.y)
        if not start.corner:
            control1 = (
                start.x + (end.x - before.x) * tension,
                start.y + (end.y - before.y) * tension,
            )
        if not end.corner:
            control2 = (
                end.x - (after.x - start.x) * tension,
                end.y - (after.y - start.y) * tension,
            )
        path += "C" + curve_points(control1, control2, (end.x, end.y))
    return path + ("Z" if closed else "")


def transform(points, x=0, y=0, *, size=1, turn=0, stretch=1):
    """Scales and rotates the points, and then moves them by x, y. `turn` is in degrees. `stretch`
    changes only the width, and -1 mirrors the points."""
    cos = math.cos(math.radians(turn)) * size
    sin = math.sin(math.radians(turn)) * size
    moved = []
    for px, py, corner in read_points(points):
        text = point(x + px * stretch * cos - py * sin, y + px * stretch * sin + py * cos)
        moved.append(text + "!" if corner else text)
    return " ".join(moved)


# Outlines for stamp(). They start at the origin and are 100 units high. All of them point upwards,
# except the fang.
STAMPS = {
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
    "lop": "-14,0! -32,-30 -30,-78 -10,-100 12,-78 14,-30 14,0!",  # a hanging ear
    "feather": "-7,0! -24,-40 -18,-82 2,-100! 16,-80 18,-40 7,0!",
    "tuft": "-26,2! -34,-36 -22,-74! -12,-50 2,-100! 10,-54 26,-72! 30,-30 26,2!",
}


class Bounds:
    """The smallest rectangle around everything that was drawn."""

    def __init__(self):
        self.left = self.top = math.inf
        self.right = self.bottom = -math.inf

    def include(self, x, y):
        self.left, self.right = min(self.left, x), max(self.right, x)
        self.top, self.bottom = min(self.top, y), max(self.bottom, y)


class Pen:
    """Collects the SVG elements of a drawing.

    Most methods take the same options: `fill` is a colour, a gradient, flat(...) or None, `outline`
    is the width of the outline, `ink` its colour, `alpha` the opacity, and `turn` a rotation in
    degrees."""

    def __init__(self, ink="#231540", outline=5):
        self.ink, self.outline = ink, outline
        self.elements = []
        self.gradients = {}  # names of the gradients by their contents
        self.origin = (0, 0)
        self.bounds = Bounds()

    # -- gradients ----------------------------------------------------------------------------

    def custom_gradient(self, kind, stops, place):
        """Returns a "linear" or "radial" gradient. `stops` are pairs of a position from 0 to 1 and
        a colour, and `place` contains further SVG attributes."""
        contents = (kind, tuple(stops), place)
        if contents not in self.gradients:
            self.gradients[contents] = "g%d" % len(self.gradients)
        return "url(#%s)" % self.gradients[contents]

    def gradient(self, *colors):
        """Returns a gradient from top to bottom. "#ffffff/0.5" is a transparent white."""
        last = len(colors) - 1
        stops = [(round(i / last, 2), color) for i, color in enumerate(colors)]
        return self.custom_gradient("linear", stops, 'x2="0" y2="1"')

    def soft(self, color):
        """Returns a gradient that makes a shape of this colour look round."""
        stops = ((0, light(color, 0.55)), (0.45, color), (1, dark(color, 0.48)))
        return self.custom_gradient("radial", stops, 'cx=".36" cy=".24" r=".9"')

    def glow(self, color, edge=0):
        """Returns a gradient for something that shines. `edge` is the opacity at its edge."""
        stops = ((0, "#ffffff"), (0.35, light(color, 0.3)), (1, "%s/%s" % (color, edge)))
        return self.custom_gradient("radial", stops, "")

    def halo(self, color, strength=0.7):
        """Returns a gradient that fades out towards the edge. `strength` is the opacity in the
        middle."""
        stops = ((0, "%s/%s" % (color, strength)), (1, color + "/0"))
        return self.custom_gradient("radial", stops, "")

    # -- shapes -------------------------------------------------------------------------------

    def paint(self, fill):
        """Returns the SVG paint for a `fill`."""
        if fill is None:
            return "none"
        if fill.startswith("="):  # made by flat()
            return fill[1:]
        if fill.startswith("#"):
            return self.soft(fill)
        return fill

    def attributes(self, fill, outline, ink, alpha):
        """Returns the SVG attributes for these options."""
        if outline is None:
            outline = self.outline

        text = ' fill="%s"' % self.paint(fill)
        if outline:
            text += ' stroke="%s"' % (ink or self.ink)
            if outline != self.outline:
                text += ' stroke-width="%s"' % num(outline)
        else:
            text += ' stroke="none"'
        if alpha != 1:
            text += ' opacity="%s"' % fraction(alpha)
        return text

    def raw(self, text):
        """Adds SVG text."""
        self.elements.append(text)

    @contextmanager
    def group(self, attributes):
        """Puts everything that is drawn in a `with` block into an SVG group."""
        self.raw("<g %s>" % attributes)
        yield
        self.raw("</g>")

    def shape(
        self,
        points,
        fill=None,
        *,
        at=(0, 0),
        size=1,
        turn=0,
        stretch=1,
        outline=None,
        ink=None,
        alpha=1,
        closed=True,
        tension=0.17,
        dash=None,
    ):
        """Draws a smooth outline through points such as "10,20 30,40!", where "!" marks a corner.

        The points are first changed by transform(). A higher `tension` makes the curves rounder."""
        points = transform(points, *at, size=size, turn=turn, stretch=stretch)
        dx, dy = self.origin
        moved = [Point(x + dx, y + dy, corner) for x, y, corner in read_points(points)]
        for x, y, _ in moved:
            self.bounds.include(x, y)

        look = self.attributes(fill, outline, ink, alpha)
        if dash:
            look += ' stroke-dasharray="%s"' % dash
        self.raw('<path d="%s"%s/>' % (curve(moved, closed, tension), look))

    def circle(self, x, y, radius, fill=None, **options):
        self.oval(x, y, radius, radius, fill, **options)

    def oval(self, x, y, rx, ry, fill=None, *, turn=0, outline=None, ink=None, alpha=1):
        """Draws an ellipse around x, y. `rx` and `ry` are half its width and height."""
        x, y = x + self.origin[0], y + self.origin[1]
        # The bounds are those of the ellipse before it is turned, so they are only approximate.
        self.bounds.include(x - rx, y - ry)
        self.bounds.include(x + rx, y + ry)

        if rx == ry:
            tag, size = "circle", ' r="%s"' % num(rx)
        else:
            tag, size = "ellipse", ' rx="%s" ry="%s"' % (num(rx), num(ry))
        place = ' cx="%s" cy="%s"' % (num(x), num(y))
        look = self.attributes(fill, outline, ink, alpha)
        self.raw("<" + tag + place + size + look + rotation(turn, x, y) + "/>")

    def rect(
        self, x, y, width, height, fill=None, *, corner=0, outline=None, ink=None, alpha=1, turn=0
    ):
        """Draws a rectangle. `corner` is the radius of its corners."""
        x, y = x + self.origin[0], y + self.origin[1]
        self.bounds.include(x, y)
        self.bounds.include(x + width, y + height)

        place = ' x="%s" y="%s" width="%s" height="%s"' % (num(x), num(y), num(width), num(height))
        if corner:
            place += ' rx="%s"' % num(corner)
        look = self.attributes(fill, outline, ink, alpha)
        self.raw("<rect" + place + look + rotation(turn, x + width / 2, y + height / 2) + "/>")

    def line(self, points, width=4, color=None, **options):
        """Draws a smooth line. Without a colour, it looks like an outline. The options are those of
        shape()."""
        self.shape(points, outline=width, ink=color, closed=False, **options)

    def rope(self, points, width, color, *, outline=None, **options):
        """Draws a thick line with an outline, for tails, necks and limbs."""
        if outline is None:
            outline = self.outline
        self.line(points, width + 2 * outline, **options)
        self.line(points, width, color, **options)

    def shine(self, x, y, rx, ry, *, turn=0, alpha=0.45):
        """Draws the reflection of a light."""
        self.oval(x, y, rx, ry, flat("#fff"), turn=turn, outline=0, alpha=alpha)

    def star(
        self,
        x,
        y,
        radius,
        fill=None,
        *,
        tips=5,
        inner=0.45,
        turn=0,
        outline=None,
        ink=None,
        alpha=1,
    ):
        """Draws a star. `inner` is the share of the radius at which its notches are."""
        outer_and_inner = []
        for i in range(tips * 2):
            angle = math.radians(turn - 90 + 180 * i / tips)
            size = radius if i % 2 == 0 else radius * inner
            outer_and_inner.append((x + size * math.cos(angle), y + size * math.sin(angle)))
        self.shape(corners(*outer_and_inner), fill, outline=outline, ink=ink, alpha=alpha)

    def stamp(
        self, name, x, y, height, fill, *, turn=0, stretch=1, inner=None, outline=None, ink=None
    ):
        """Draws one of the STAMPS. `inner` is the colour of a second, smaller one inside it."""
        self.shape(
            STAMPS[name],
            fill,
            at=(x, y),
            size=height / 100,
            turn=turn,
            stretch=stretch,
            outline=outline,
            ink=ink,
        )
        if inner:
            up = math.radians(turn - 90)
            step = height * (0.04 if name == "flame" else 0.12)
            self.shape(
                STAMPS[name],
                inner,
                at=(x + step * math.cos(up), y + step * math.sin(up)),
                size=height * 0.0062,
                turn=turn,
                stretch=stretch * 0.82,
                outline=0,
            )

    def gear(self, x, y, radius, fill=None, *, teeth=8, hole=0.35, turn=0, outline=None):
        """Draws a gear. `hole` is the share of the radius that its hole takes."""
        # Each tooth has two corners at its root and two at its tip. The offset from its middle is
        # a share of the distance between two teeth.
        tooth = ((-0.30, 0.8), (-0.17, 1), (0.17, 1), (0.30, 0.8))
        edge = []
        for i in range(teeth):
            for offset, size in tooth:
                angle = math.radians(turn) + 2 * math.pi * (i + offset) / teeth
                edge.append(
                    (x + radius * size * math.cos(angle), y + radius * size * math.sin(angle))
                )
        self.shape(corners(*edge), fill, outline=outline)
        if hole:
            self.circle(x, y, radius * hole, flat(self.ink), outline=0)

    # -- eyes ---------------------------------------------------------------------------------

    def eyes(
        self, x, y, radius, *, gap, iris, mood="kind", lid="#888888", far=0.86, look=0.2, slope=0
    ):
        """Draws two eyes, whose centres are `gap` apart. The right one is farther away: `far` makes
        it smaller and narrower, and `slope` lowers it. `lid` is the colour of the skin."""
        far_radius = radius * (far + 0.06)  # its height shrinks less than its width
        self.eye(x - gap / 2, y, radius, iris, mood=mood, lid=lid, look=look)
        self.eye(
            x + gap / 2,
            y + slope,
            far_radius,
            iris,
            mood=mood,
            lid=lid,
            narrow=far,
            look=look,
            is_far=True,
        )

    def eye(
        self, x, y, radius, iris, *, mood="kind", lid="#888888", narrow=1, look=0.2, is_far=False
    ):
        """Draws an eye. `iris` is a colour, `mood` is "kind", "wild", "glow", "shut" or one of
        LIDS, and `look` says how far the eye looks to the right."""
        rx, ry = radius * 0.86 * narrow, radius
        if mood == "glow":
            self.glowing_eye(x, y, rx, ry, iris, look)
        elif mood == "shut":
            self.line(curve_points((x - rx, y), (x, y + ry * 0.5), (x + rx, y)), 4)
        else:
            white = self.glow(iris, edge=1) if mood == "wild" else flat("#fff")
            self.oval(x, y, rx, ry, white, outline=3)
            self.pupil(x + rx * look, y + ry * 0.08, rx, ry, iris, mood)
        if mood in LIDS:
            self.eyelid(x, y, rx, ry, lid, mood, is_far)

    def glowing_eye(self, x, y, rx, ry, color, look):
        self.oval(x, y, rx + 3, ry * 0.85 + 3, flat(dark(self.ink, 0.5)), outline=0)
        self.oval(x, y, rx, ry * 0.8, self.glow(color, edge=1), outline=0)
        self.oval(x + rx * look, y, rx * 0.3, ry * 0.45, flat("#fff"), outline=0)

    def pupil(self, x, y, rx, ry, iris, mood):
        """Draws the iris and the pupil of an eye with the radii `rx` and `ry`."""
        if mood == "wild":
            self.oval(x, y, rx * 0.24, ry * 0.62, flat(dark(self.ink, 0.6)), outline=0)
        else:
            color = self.gradient(dark(iris, 0.45), light(iris, 0.25))
            self.oval(x, y, rx * 0.74, ry * 0.74, color, outline=0)
            self.oval(x, y, rx * 0.42, ry * 0.46, flat("#170c2b"), outline=0)

        # Two reflections of the light make the eye look wet.
        self.circle(x - rx * 0.26, y - ry * 0.32, ry * 0.24, flat("#fff"), outline=0)
        self.circle(x + rx * 0.3, y + ry * 0.34, ry * 0.1, flat("#fff"), outline=0, alpha=0.8)

    def eyelid(self, x, y, rx, ry, color, mood, is_far):
        """Covers the upper part of an eye."""
        start, end = LIDS[mood]
        if not is_far:
            # Mirror the angles, because LIDS describes the far eye.
            start, end = 540 - end, 540 - start

        def edge(degrees):
            angle = math.radians(degrees)
            dx, dy = self.origin
            return point(x + dx + rx * math.cos(angle), y + dy + ry * math.sin(angle))

        arc = "M%sA%s %s 0 0 1 %sZ" % (edge(start), num(rx), num(ry), edge(end))
        self.raw('<path d="%s" fill="%s" stroke="%s" stroke-width="4"/>' % (arc, color, self.ink))

    # -- output -------------------------------------------------------------------------------

    def take(self):
        """Returns the elements drawn so far as SVG text, and removes them."""
        text = "".join(self.elements)
        self.elements = []
        return text

    def definitions(self):
        """Returns the SVG definitions of all gradients."""
        text = ""
        for (kind, stops, place), name in self.gradients.items():
            tag = kind + "Gradient"
            attributes = ' id="%s"' % name + (" " + place if place else "")
            text += "<%s%s>%s</%s>" % (tag, attributes, "".join(map(gradient_stop, stops)), tag)
        return "<defs>%s</defs>" % text if text else ""

    def picture(self, width, height, view=None):
        """Returns the whole drawing as an SVG file. `view` is "left top width height"."""
        view = view or "0 0 %s %s" % (num(width), num(height))
        return (
            '<svg xmlns="http://www.w3.org/2000/svg" width="%s" height="%s" viewBox="%s">'
            % (num(width), num(height), view)
            + self.definitions()
            + '<g stroke-width="%s" stroke-linejoin="round" stroke-linecap="round">'
            % num(self.outline)
            + "".join(self.elements)
            + "</g></svg>\n"
        )


def rotation(degrees, x, y):
    """Returns the SVG attribute that rotates an element about x, y."""
    if not degrees:
        return ""
    return ' transform="rotate(%s %s %s)"' % (num(degrees), num(x), num(y))


def gradient_stop(stop):
    """Returns the SVG element for a position from 0 to 1 and a colour such as "#ffffff/0.5"."""
    position, color = stop
    color, _, alpha = color.partition("/")
    opacity = ' stop-opacity="%s"' % alpha if alpha and alpha != "1" else ""
    return '<stop offset="%s" stop-color="%s"%s/>' % (fraction(position), color, opacity)


saved = []  # paths of all files that were written by save()


def save(path, text, folder=DRAWINGS):
    """Writes a drawing, without the gradients that it doesn't use."""
    saved.append(path)
    used = set(re.findall(r"url\(#(\w+)\)", text))

    def keep_used(gradient):
        return gradient[0] if gradient["name"] in used else ""

    text = re.sub(r'<(linear|radial)Gradient id="(?P<name>\w+)".*?</\1Gradient>', keep_used, text)

    # Replace an existing file atomically, because a server may be reading it.
    path = os.path.join(folder, path)
    os.makedirs(os.path.dirname(path), exist_ok=True)
    temporary = "%s.%d" % (path, os.getpid())
    with open(temporary, "w", encoding="utf-8") as file:
        file.write(text)
    os.replace(temporary, path)
