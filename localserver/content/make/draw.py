"""Draws the soft shapes with dark outlines from which all pictures are made."""

import math
import os
import re

ROOT = os.path.abspath(os.path.join(os.path.dirname(__file__), "../../.."))
ASSETS = ROOT + "/localserver/content/zembo_assets"  # committed files
# Files drawn by the build. The content host prefers those in ASSETS.
DRAWINGS = ROOT + "/build/drawings/zembo_assets"


def rgb(color):
    color = color.lstrip("#")
    if len(color) == 3:
        color = "".join(c * 2 for c in color)
    return [int(color[i : i + 2], 16) for i in (0, 2, 4)]


def mix(a, b, share):
    return "#%02x%02x%02x" % tuple(
        round(x + (y - x) * share) for x, y in zip(rgb(a), rgb(b))
    )


def light(color, share=0.45):
    return mix(color, "#fff6d8", share)


def dark(color, share=0.45):
    return mix(color, "#1d0f3a", share)


def num(value):
    text = "%.1f" % value
    text = text[:-2] if text.endswith(".0") else text
    return "0" if text in ("-0", "") else text


def pair(x, y):
    return num(x) + "," + num(y)


def spots(text):
    """Reads points such as "10,20 30,40!". The "!" marks a corner."""
    found = []
    for word in text.split():
        x, y = word.rstrip("!").split(",")
        found.append((float(x), float(y), word.endswith("!")))
    return found


def curve(points, closed=True, tension=0.17):
    """Returns a smooth path through the points."""
    count = len(points)

    def at(i):
        return points[i % count] if closed else points[max(0, min(count - 1, i))]

    out = "M" + pair(*at(0)[:2])
    for i in range(count if closed else count - 1):
        (x0, y0, _), (x1, y1, c1), (x2, y2, c2), (x3, y3, _) = (at(i + k - 1) for k in range(4))
        a = (x1, y1) if c1 else (x1 + (x2 - x0) * tension, y1 + (y2 - y0) * tension)
        b = (x2, y2) if c2 else (x2 - (x3 - x1) * tension, y2 - (y3 - y1) * tension)
        if c1 and c2:
            out += "L" + pair(x2, y2)
        else:
            out += "C" + pair(*a) + " " + pair(*b) + " " + pair(x2, y2)
    return out + ("Z" if closed else "")


class Pen:
    """Collects the elements of a drawing. All coordinates are relative to the origin (ox, oy)."""

    def __init__(self, ink="#231540", rim=5):
        self.ink, self.rim = ink, rim
        self.defs, self.out = {}, []
        self.ox = self.oy = 0
        self.box = None

    # -- paints -------------------------------------------------------------------------------

    def gradient(self, kind, stops, place):
        key = (kind, tuple(stops), place)
        if key not in self.defs:
            self.defs[key] = "g%d" % len(self.defs)
        return "url(#%s)" % self.defs[key]

    def soft(self, color):
        """Returns a gradient that makes a shape of this colour look round."""
        return self.gradient(
            "radial",
            ((0, light(color, 0.55)), (0.45, color), (1, dark(color, 0.48))),
            'cx=".36" cy=".24" r=".9"',
        )

    def down(self, top, bottom, *more):
        stops = (top, bottom) + more
        return self.gradient(
            "linear",
            tuple((round(i / (len(stops) - 1), 2), c) for i, c in enumerate(stops)),
            'x2="0" y2="1"',
        )

    def glow(self, color, edge=0):
        return self.gradient(
            "radial", ((0, "#ffffff"), (0.35, light(color, 0.3)), (1, color + "/%s" % edge)), ""
        )

    def halo(self, color, strength=0.7):
        return self.gradient("radial", ((0, color + "/%s" % strength), (1, color + "/0")), "")

    def paint(self, fill):
        """Turns a colour such as "#rgb" into a soft gradient. "=#rgb" stays flat."""
        if fill is None:
            return "none"
        if fill.startswith("="):
            return fill[1:]
        return self.soft(fill) if fill.startswith("#") else fill

    def style(self, fill, rim, ink, alpha, more=""):
        rim = self.rim if rim is None else rim
        text = ' fill="%s"' % self.paint(fill)
        if rim:
            text += ' stroke="%s"' % (ink or self.ink)
            if rim != self.rim:
                text += ' stroke-width="%s"' % num(rim)
        else:
            text += ' stroke="none"'
        if alpha != 1:
            text += ' opacity="%s"' % ("%.2f" % alpha).strip("0")
        return text + more

    # -- shapes -------------------------------------------------------------------------------

    def grow(self, x, y):
        l, t, r, b = self.box or (x, y, x, y)
        self.box = (min(l, x), min(t, y), max(r, x), max(b, y))

    def raw(self, text):
        self.out.append(text)

    def shape(self, points, fill, rim=None, ink=None, alpha=1, closed=True, tension=0.17, more=""):
        """Draws a smooth outline through points such as "10,20 30,40!", where "!" marks a corner."""
        moved = [(x + self.ox, y + self.oy, c) for x, y, c in spots(points)]
        for x, y, _ in moved:
            self.grow(x, y)
        self.raw(
            '<path d="%s"%s/>'
            % (curve(moved, closed, tension), self.style(fill, rim, ink, alpha, more))
        )

    def oval(self, x, y, rx, ry=None, fill=None, turn=0, rim=None, ink=None, alpha=1):
        ry = rx if ry is None else ry
        x, y = x + self.ox, y + self.oy
        self.grow(x - rx, y - ry)
        self.grow(x + rx, y + ry)
        spin = ' transform="rotate(%s %s %s)"' % (num(turn), num(x), num(y)) if turn else ""
        place = ' cx="%s" cy="%s"' % (num(x), num(y))
        size = ' r="%s"' % num(rx) if rx == ry else ' rx="%s" ry="%s"' % (num(rx), num(ry))
        self.raw(
            "<%s%s%s%s%s/>"
            % ("circle" if rx == ry else "ellipse", place, size, self.style(fill, rim, ink, alpha), spin)
        )

    def rect(self, x, y, w, h, fill, corner=0, rim=None, ink=None, alpha=1, turn=0):
        x, y = x + self.ox, y + self.oy
        self.grow(x, y)
        self.grow(x + w, y + h)
        size = ' width="%s" height="%s"' % (num(w), num(h)) + (' rx="%s"' % num(corner) if corner else "")
        spin = ' transform="rotate(%s %s %s)"' % (num(turn), num(x + w / 2), num(y + h / 2)) if turn else ""
        self.raw('<rect x="%s" y="%s"%s%s%s/>' % (num(x), num(y), size, self.style(fill, rim, ink, alpha), spin))

    def line(self, points, width=4, ink=None, alpha=1, tension=0.17, dash=None):
        more = ' stroke-dasharray="%s"' % dash if dash else ""
        self.shape(points, None, width, ink, alpha, False, tension, more)

    def rope(self, points, width, color, rim=None):
        """Draws a thick line with an outline, for tails, necks and limbs."""
        rim = self.rim if rim is None else rim
        self.line(points, width + 2 * rim)
        self.line(points, width, color)

    def shine(self, x, y, rx, ry, turn=0, alpha=0.45):
        self.oval(x, y, rx, ry, "=#fff", turn, 0, alpha=alpha)

    def star(self, x, y, r, fill, tips=5, inner=0.45, turn=0, rim=None, ink=None, alpha=1):
        points = []
        for i in range(tips * 2):
            angle = math.radians(turn - 90 + 180 * i / tips)
            size = r if i % 2 == 0 else r * inner
            points.append(pair(x + size * math.cos(angle), y + size * math.sin(angle)) + "!")
        self.shape(" ".join(points), fill, rim, ink, alpha)

    def gear(self, x, y, r, fill, teeth=8, hole=0.35, turn=0, rim=None):
        points = []
        for i in range(teeth):
            for offset, size in ((-0.30, 0.8), (-0.17, 1), (0.17, 1), (0.30, 0.8)):
                angle = math.radians(turn) + 2 * math.pi * (i + offset) / teeth
                points.append(pair(x + r * size * math.cos(angle), y + r * size * math.sin(angle)) + "!")
        self.shape(" ".join(points), fill, rim)
        if hole:
            self.oval(x, y, r * hole, None, "=" + self.ink, rim=0)

    # -- faces --------------------------------------------------------------------------------

    def eye(self, x, y, r, iris, mood="kind", side=-1, lid="#888888", narrow=1, look=0.2):
        """Draws an eye. `side` is -1 for the near eye on the left, and 1 for the far one. `lid` is
        the colour of the skin."""
        rx, ry = r * 0.86 * narrow, r
        if mood == "glow":
            self.oval(x, y, rx + 3, ry * 0.85 + 3, "=" + dark(self.ink, 0.5), rim=0)
            self.oval(x, y, rx, ry * 0.8, self.glow(iris, 1), rim=0)
            self.oval(x + rx * look, y, rx * 0.3, ry * 0.45, "=#fff", rim=0)
            return
        if mood == "shut":
            self.line("%s %s %s" % (pair(x - rx, y), pair(x, y + ry * 0.5), pair(x + rx, y)), 4)
            return
        white = "=#fff" if mood != "wild" else self.glow(iris, 1)
        self.oval(x, y, rx, ry, white, rim=3)
        px, py = x + rx * look, y + ry * 0.08
        if mood == "wild":
            self.oval(px, py, rx * 0.24, ry * 0.62, "=" + dark(self.ink, 0.6), rim=0)
        else:
            self.oval(px, py, rx * 0.74, ry * 0.74, self.down(dark(iris, 0.45), light(iris, 0.25)), rim=0)
            self.oval(px, py, rx * 0.42, ry * 0.46, "=#170c2b", rim=0)
        self.oval(px - rx * 0.26, py - ry * 0.32, r * 0.24, None, "=#fff", rim=0)
        self.oval(px + rx * 0.3, py + ry * 0.34, r * 0.1, None, "=#fff", rim=0, alpha=0.8)
        cover = {"bold": (200, 318), "calm": (188, 352), "sad": (222, 340)}.get(mood)
        if cover:
            # Draw the lid over the upper part of the eye.
            a, b = cover if side > 0 else (540 - cover[1], 540 - cover[0])
            ends = [
                (x + self.ox + rx * math.cos(math.radians(t)), y + self.oy + ry * math.sin(math.radians(t)))
                for t in (a, b)
            ]
            self.raw(
                '<path d="M%sA%s %s 0 0 1 %sZ"%s stroke-width="4"/>'
                % (pair(*ends[0]), num(rx), num(ry), pair(*ends[1]), self.style("=" + lid, 4, None,
                        1).replace(' stroke-width="4"', ""))
            )

    def eyes(self, x, y, r, gap, iris, mood="kind", lid="#888888", far=0.86, look=0.2, slope=0):
        self.eye(x - gap / 2, y, r, iris, mood, -1, lid, 1, look)
        self.eye(x + gap / 2, y + slope, r * (far + 0.06), iris, mood, 1, lid, far, look)

    # -- output -------------------------------------------------------------------------------

    def definitions(self):
        text = ""
        for (kind, stops, place), name in self.defs.items():
            marks = ""
            for at, color in stops:
                color, _, alpha = color.partition("/")
                marks += '<stop offset="%s" stop-color="%s"%s/>' % (
                    num(at) if at in (0, 1) else ("%.2f" % at).strip("0"),
                    color,
                    ' stop-opacity="%s"' % alpha if alpha and alpha != "1" else "",
                )
            tag = kind + "Gradient"
            text += '<%s id="%s"%s>%s</%s>' % (tag, name, " " + place if place else "", marks, tag)
        return "<defs>%s</defs>" % text if text else ""

    def picture(self, width, height, view=None):
        """Returns the whole drawing as an SVG file. `view` is "left top width height"."""
        return (
            '<svg xmlns="http://www.w3.org/2000/svg" width="%s" height="%s" viewBox="%s">%s'
            '<g stroke-width="%s" stroke-linejoin="round" stroke-linecap="round">%s</g></svg>\n'
            % (
                num(width), num(height), view or "0 0 %s %s" % (num(width), num(height)),
                self.definitions(), num(self.rim), "".join(self.out),
            )
        )


saved = []


def save(path, text, folder=DRAWINGS):
    """Removes unused gradients and writes the file. Replaces an existing file atomically, because a
    server may be reading it."""
    saved.append(path)
    used = set(re.findall(r"url\(#(\w+)\)", text))
    text = re.sub(
        r'<(linear|radial)Gradient id="(\w+)".*?</\1Gradient>',
        lambda m: m.group(0) if m.group(2) in used else "",
        text,
    )
    path = os.path.join(folder, path)
    os.makedirs(os.path.dirname(path), exist_ok=True)
    part = "%s.%d" % (path, os.getpid())
    with open(part, "w", encoding="utf-8") as file:
        file.write(text)
    os.replace(part, path)
