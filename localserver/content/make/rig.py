"""Figures made of named parts that are attached to each other, and their movement.

The pose of a figure is calculated for each frame, and then approximated with as few data-keys as
possible."""

import math

from draw import Pen, dark, light, num, pair

# The name and the number of frames of each span, at 30 frames a second. All spans start and end in
# the same pose.
SPANS = (("idle", 60), ("attack", 21), ("crit", 33), ("hit", 18))

# The moment at which a blow lands, as a time in the movement and as a fraction of the span's
# frames. The movement is faster after the blow, because battles show the result only at its end.
BLOW = {"attack": (0.55, 0.76), "crit": (0.54, 0.82), ("cast", "crit"): (0.68, 0.82)}

# Idle movements by the beginning of a part's name: degrees, swings per span, and phase.
SWAY = {
    "head": (1.6, 1, 0.15), "ear": (5, 1, 0.3), "tail": (9, 1, 0.1), "arm": (4, 1, 0.2),
    "wing": (9, 2, 0), "fin": (9, 1, 0.3), "hair": (3, 1, 0.3), "orb": (4, 1, 0.4), "jaw": (2, 1, 0.2),
}

# The poses of each part in a span: the time from 0 to 1, x, y, degrees, width and height. All parts
# follow "root".
STRIKE = {
    "root": ((0.25, -20, 0, -4, 1.05, 0.94), (0.42, 74, -16, 7, 1.06, 0.97), (0.55, 82, 0, 5, 1.03, 0.96)),
    "head": ((0.25, -3, 2, -9), (0.42, 6, 2, 10), (0.55, 5, 2, 7)),
    "arm": ((0.25, 0, 0, -75), (0.42, 0, 0, 48), (0.55, 0, 0, 55)),
    "wing": ((0.25, 0, 0, 28), (0.42, 0, 0, -26), (0.6, 0, 0, -18)),
    "tail": ((0.25, 0, 0, 14), (0.42, 0, 0, -22), (0.6, 0, 0, -14)),
    "ear": ((0.25, 0, 0, 8), (0.42, 0, 0, -16), (0.6, 0, 0, -10)),
    "legf": ((0.25, 0, 0, 10), (0.42, 0, 0, -34), (0.58, 0, 0, -4)),
    "legb": ((0.25, 0, 0, -6), (0.42, 0, 0, 30), (0.58, 0, 0, 10)),
    "jaw": ((0.25, 0, 0, 16), (0.42, 0, 0, 22), (0.52, 0, 0, -2)),
}
LEAP = {
    "root": ((0.2, -14, 0, 0, 1.1, 0.86), (0.4, 34, -74, -8, 0.94, 1.07), (0.52, 92, 0, 8, 1.14, 0.84),
             (0.62, 94, 0, 3, 1, 1), (0.72, 92, 0, 0)),
    "head": ((0.2, 0, 6, -6), (0.4, 0, -4, -12), (0.52, 6, 8, 14)),
    "arm": ((0.2, 0, 0, 20), (0.4, 0, 0, -120), (0.52, 0, 0, 58), (0.68, 0, 0, 48)),
    "wing": ((0.2, 0, 0, -22), (0.4, 0, 0, 34), (0.52, 0, 0, -30)),
    "tail": ((0.2, 0, 0, -12), (0.4, 0, 0, 20), (0.52, 0, 0, -26)),
    "ear": ((0.2, 0, 0, 10), (0.4, 0, 0, 18), (0.52, 0, 0, -20)),
    "legf": ((0.2, 0, 0, 0), (0.4, 0, 0, -38), (0.52, 0, 0, 0)),
    "legb": ((0.2, 0, 0, 0), (0.4, 0, 0, 34), (0.52, 0, 0, 0)),
    "jaw": ((0.2, 0, 0, 4), (0.4, 0, 0, 24), (0.54, 0, 0, -2)),
}
CAST = {
    "root": ((0.3, -10, 0, -5, 0.97, 1.05), (0.46, 18, -4, 6, 1.05, 0.97), (0.62, 14, 0, 3)),
    "head": ((0.3, -2, -3, -8), (0.46, 4, 1, 7), (0.62, 2, 0, 4)),
    "arm": ((0.3, 0, 0, -95), (0.46, 0, 0, -30), (0.62, 0, 0, -34)),
    "wing": ((0.3, 0, 0, 30), (0.46, 0, 0, -24), (0.62, 0, 0, -12)),
    "tail": ((0.3, 0, 0, 16), (0.46, 0, 0, -16)),
    "ear": ((0.3, 0, 0, 14), (0.46, 0, 0, -10)),
    "orb": ((0.3, 0, -16, 40, 1.2, 1.2), (0.46, 26, -6, 90, 1.35, 1.35), (0.65, 10, 0, 90)),
    "jaw": ((0.3, 0, 0, 3), (0.46, 0, 0, 16), (0.6, 0, 0, 12)),
}
RITE = {
    "root": ((0.2, 0, 0, 0, 1.07, 0.92), (0.38, 0, -34, 0, 0.95, 1.06), (0.55, 0, -38, 0), (0.66, 24, -10, 8),
             (0.78, 18, 0, 2, 1.05, 0.95)),
    "head": ((0.2, 0, 5, 4), (0.38, 0, -4, -12), (0.55, 0, -4, -12), (0.66, 5, 2, 10)),
    "arm": ((0.2, 0, 0, 20), (0.38, 0, 0, -125), (0.55, 0, 0, -130), (0.66, 0, 0, -20), (0.78, 0, 0, -10)),
    "wing": ((0.2, 0, 0, -20), (0.38, 0, 0, 34), (0.55, 0, 0, 30), (0.66, 0, 0, -30)),
    "tail": ((0.38, 0, 0, 22), (0.55, 0, 0, 14), (0.66, 0, 0, -22)),
    "ear": ((0.38, 0, 0, 16), (0.55, 0, 0, 12), (0.66, 0, 0, -14)),
    "orb": ((0.38, 0, -26, 120, 1.3, 1.3), (0.55, 0, -30, 240, 1.45, 1.45), (0.66, 34, -4, 300, 1.5, 1.5),
            (0.8, 12, 0, 360, 1.1, 1.1), (1, 0, 0, 360)),
    "jaw": ((0.38, 0, 0, 4), (0.55, 0, 0, 8), (0.66, 0, 0, 20), (0.8, 0, 0, 8)),
}
HIT = {
    "root": ((0.2, -26, -6, -9, 0.94, 1.02), (0.45, -20, 0, -5, 1.05, 0.95)),
    "head": ((0.2, -5, 2, -14), (0.5, -2, 0, -4)),
    "arm": ((0.2, 0, 0, -32), (0.5, 0, 0, -10)),
    "wing": ((0.2, 0, 0, 26), (0.5, 0, 0, 8)),
    "tail": ((0.2, 0, 0, 20), (0.5, 0, 0, -6)),
    "ear": ((0.2, 0, 0, 20), (0.5, 0, 0, 6)),
    "legf": ((0.2, 0, 0, -14),),
    "jaw": ((0.2, 0, 0, 14), (0.5, 0, 0, 8)),
}
STYLES = {"strike": (STRIKE, LEAP), "cast": (CAST, RITE), "slam": (LEAP, LEAP)}

# The times at which the effect of an attack begins, is largest and ends, from 0 to 1.
FLARE = {"attack": (0.36, 0.46, 0.72), "crit": (0.47, 0.56, 0.86)}


def ease(t):
    return t * t * (3 - 2 * t)


def pose_times(style, span, frames):
    """Returns the time of the pose, from 0 to 1, for each frame of a span."""
    blow, at = BLOW.get((style, span), BLOW.get(span, (0.5, 0.5)))
    shares = (i / (frames - 1) for i in range(frames))
    return [s * blow / at if s <= at else 1 - (1 - s) * (1 - blow) / (1 - at) for s in shares]


def pose(keys, t):
    """Returns the five values of a part at the time t. It is at rest at the start and the end."""
    rest = (0, 0, 0, 1, 1)
    keys = [(k[0],) + tuple(k[1:]) + rest[len(k) - 1 :] for k in keys]
    keys = [(0,) + rest] + keys + ([] if keys and keys[-1][0] == 1 else [(1,) + rest])
    for a, b in zip(keys, keys[1:]):
        if t <= b[0]:
            share = ease((t - a[0]) / (b[0] - a[0]))
            return [x + (y - x) * share for x, y in zip(a[1:], b[1:])]
    return list(rest)


class Part:
    def __init__(self, name, parent, x, y, sway, show):
        self.name, self.parent, self.x, self.y = name, parent, x, y
        self.sway, self.show = sway, show
        self.out, self.box = [], None


class Figure(Pen):
    """A creature that faces right. Its feet are at the origin, and it is about 300 units high."""

    def __init__(self, link, ink, style="strike", hover=0, flare="#ffd84a", height=-105):
        super().__init__(ink)
        self.link, self.style_, self.hover = link, style, hover
        self.flare, self.reach, self.height = flare, 0, height
        self.parts = []
        self.face = (0, -170, 200)
        self.size = self.boost = 1
        self.part("shadow", 0, 0, of=None)
        self.oval(0, 0, 84 if not hover else 64, 12, self.halo("#140a26", 0.55), rim=0)

    def part(self, name, x, y, px=0, py=0, of="body", sway=None, show=None):
        """Starts a new part at x, y. It rotates about the point px, py, which is relative to that
        position. `sway` replaces the part's idle movement: degrees, swings, phase, and the distance
        in x and y."""
        if name == "body":
            of = None
        part = Part(name, of, x + px, y + py, sway, show)
        self.parts.append(part)
        self.ox, self.oy = -px, -py
        self.out = part.out
        self.box = None
        part.pen = self
        return part

    def shape(self, *args, **more):
        super().shape(*args, **more)
        self.parts[-1].box = self.box

    def oval(self, *args, **more):
        super().oval(*args, **more)
        self.parts[-1].box = self.box

    def rect(self, *args, **more):
        super().rect(*args, **more)
        self.parts[-1].box = self.box

    # -- movement -----------------------------------------------------------------------------

    def idle(self, part, t):
        stem = next((s for s in SWAY if part.name.startswith(s)), None)
        turn, times, phase, way_x, way_y = 0, 1, 0, 0, 0
        if stem:
            turn, times, phase = SWAY[stem]
        if part.sway:
            turn, times, phase, way_x, way_y = tuple(part.sway) + (0, 0, 0, 0, 0)[len(part.sway) :]
        # Subtract the initial value, because the first frame is the resting pose.
        wave = math.sin(2 * math.pi * (t * times + phase)) - math.sin(2 * math.pi * phase)
        value = [way_x * wave, way_y * wave, turn * wave, 1, 1]
        breath = math.sin(math.pi * t) ** 2 if not self.hover else 0
        if part.name == "body":
            value[3], value[4] = 1 - 0.012 * breath, 1 + 0.028 * breath
        if part.name.startswith("ear"):
            value[2] += 13 * max(0, 1 - abs(t - 0.62) / 0.035)
        return value

    def values(self, part, span, t):
        if span == "idle":
            return self.idle(part, t)
        table = HIT if span == "hit" else STYLES[self.style_][span == "crit"]
        for stem in sorted(table, key=len, reverse=True):
            if part.name.startswith(stem):
                return pose(table[stem], t)
        return [0, 0, 0, 1, 1]

    def root(self, span, t):
        if span == "idle":
            return [0, -self.hover * math.sin(math.pi * t) ** 2, 0, 1, 1]
        return pose((HIT if span == "hit" else STYLES[self.style_][span == "crit"])["root"], t)

    def frame(self, span, t):
        """Returns the offset, rotation, size and opacity of each part."""
        rx, ry, rturn, rw, rh = self.root(span, t)
        cos, sin = math.cos(math.radians(rturn)), math.sin(math.radians(rturn))
        base = ((cos * rw, -sin * rh, rx), (sin * rw, cos * rh, ry))
        placed, result = {}, {}
        for part in sorted(self.parts, key=self.depth):
            if part.name == "shadow":
                size = max(0.5, 1 + ry / 160)
                result[part.name] = (rx, 0, 0, size, size, 1)
                continue
            if part.name == "flare":
                result[part.name] = self.flash(span, t, rx, ry)
                continue
            x, y, turn, w, h = self.values(part, span, t)
            matrix, spin = placed.get(part.parent, (base, rturn))
            (a, b, c), (d, e, f) = matrix
            px, py = a * part.x + b * part.y + c, d * part.x + e * part.y + f
            angle = math.radians(spin)
            px += x * math.cos(angle) - y * math.sin(angle)
            py += x * math.sin(angle) + y * math.cos(angle)
            spin += turn
            cos, sin = math.cos(math.radians(spin)), math.sin(math.radians(spin))
            wide, high = rw * w, rh * h
            own = (cos * wide, -sin * high), (sin * wide, cos * high)
            placed[part.name] = (
                (own[0] + (px - own[0][0] * part.x - own[0][1] * part.y,),
                 own[1] + (py - own[1][0] * part.x - own[1][1] * part.y,)),
                spin,
            )
            alpha = 1
            if part.name == "eyes":
                high *= self.lids(span, t)
            if part.show:
                alpha = part.show(span, t)
            result[part.name] = (px - part.x, py - part.y, spin, wide, high, alpha)
        return result

    def depth(self, part):
        names = {p.name: p for p in self.parts}
        steps = 0
        while part.parent:
            part, steps = names[part.parent], steps + 1
        return steps

    def lids(self, span, t):
        if span == "idle":
            return 1 - 0.9 * max(0, 1 - abs(t - 0.42) / 0.05)
        if span == "hit":
            return 1 - 0.75 * max(0, min(1, (0.75 - t) * 6, t * 12))
        return 1

    def flash(self, span, t, x, y):
        """Returns the state of the attack's effect. At rest it is invisible, and too small to affect
        the figure's size."""
        if span not in FLARE:
            return (-self.reach, 0, 0, 0.05, 0.05, 0)
        begin, full, end = FLARE[span]
        if t <= begin or t >= end:
            return (-self.reach, 0, 0, 0.05, 0.05, 0)
        size = min(1, (t - begin) / (full - begin)) * (1.3 if span == "crit" else 1)
        fade = 1 if t < full else 1 - (t - full) / (end - full)
        return (x * 0.8, y * 0.5, 40 * (t - begin), 0.3 + 0.8 * size, 0.3 + 0.8 * size, fade)

    # -- output -------------------------------------------------------------------------------

    def tracks(self):
        tracks = {part.name: [] for part in self.parts}
        fixed, start = [], 1
        for span, length in SPANS:
            fixed += [start, start + length - 1]
            for t in pose_times(self.style_, span, length):
                for name, values in self.frame(span, t).items():
                    tracks[name].append(values)
            start += length
        return {name: thin(track, fixed, SPANS[0][1]) for name, track in tracks.items()}

    def extent(self):
        boxes = [(p.x + p.box[0], p.y + p.box[1], p.x + p.box[2], p.y + p.box[3])
                 for p in self.parts if p.box and not p.name.startswith(("shadow", "flare", "orb"))]
        return min(b[0] for b in boxes), min(b[1] for b in boxes), max(b[2] for b in boxes), max(b[3] for b in boxes)

    def fit(self, high, wide):
        """Scales the figure to this height, or less if it would be too wide or too bulky. `boost`
        compensates for thin parts at the top, such as antlers."""
        left, top, right, _ = self.extent()
        bulk = math.sqrt(0.9 * high * high / (-top * (right - left)))
        self.size = round(self.boost * min(high / -top, wide / (right - left), bulk), 2)
        return self

    def clip(self):
        tracks = self.tracks()
        labels, start = [], 1
        for span, length in SPANS:
            labels.append("%s:%d" % (span, start))
            start += length
        body = ""
        size = self.size
        for part in self.parts:
            moves = [(f, [v[0] * size, v[1] * size] + list(v[2:])) for f, v in tracks[part.name]]
            body += '<g id="%s" transform="translate(%s %s)"%s><g transform="scale(%s)">%s</g></g>\n' % (
                part.name, num(part.x * size), num(part.y * size), keys(moves), size, "".join(part.out),
            )
        return (
            '<svg xmlns="http://www.w3.org/2000/svg" viewBox="-220 -370 440 400" data-frames="%d" '
            'data-labels="%s" stroke-width="%s" stroke-linejoin="round" stroke-linecap="round">%s\n%s</svg>\n'
            % (start - 1, " ".join(labels), num(self.rim), self.definitions(), body)
        )

    def bust(self, left, top, size):
        """Returns the parts of the figure that are inside this square."""
        body = ""
        for part in self.parts:
            l, t, r, b = part.box or (0, 0, 0, 0)
            inside = part.x + r > left and part.x + l < left + size and part.y + b > top and part.y + t < top + size
            if inside and part.name not in ("shadow", "flare"):
                body += '<g transform="translate(%s %s)">%s</g>' % (num(part.x), num(part.y), "".join(part.out))
        return body

    def square(self, pixels, left, top, size, body):
        return (
            '<svg xmlns="http://www.w3.org/2000/svg" width="%d" height="%d" viewBox="%s %s %s %s">%s'
            '<g stroke-width="%s" stroke-linejoin="round" stroke-linecap="round">%s</g></svg>\n'
            % (pixels, pixels, num(left), num(top), num(size), num(size), self.definitions(), num(self.rim), body)
        )

    def head(self, pixels, zoom=1):
        """Returns a picture of the head and shoulders, which fade out at the edges."""
        x, y, size = self.face
        size *= zoom
        left, top = x - size / 2, y - size / 2
        body = (
            '<filter id="soft"><feGaussianBlur stdDeviation="%s"/></filter><mask id="bust">'
            '<rect x="%s" y="%s" width="%s" height="%s" fill="#fff" filter="url(#soft)"/></mask><g mask="url(#bust)">%s</g>'
            % (num(size * 0.022), num(left + size * 0.04), num(top - size), num(size * 0.92), num(size * 1.95),
               self.bust(left, top, size))
        )
        return self.square(pixels, left, top, size, body)

    def badge(self, pixels, color):
        """Returns the head in a hexagonal frame of this colour."""
        x, y, size = self.face
        r = size * 0.66
        left, top = x - r, y - r

        def frame(share):
            return " ".join(
                pair(x + r * share * math.sin(math.radians(t)), y - r * share * math.cos(math.radians(t))) + "!"
                for t in range(0, 360, 60)
            )

        self.ox = self.oy = 0
        thick = r / 13
        self.out = []
        super().shape(frame(0.94), self.down(light(color, 0.7), color, dark(color, 0.45)), thick)
        super().shape(frame(0.78), dark(color, 0.62), thick * 0.7)
        back, self.out = "".join(self.out), []
        super().shape(frame(0.78), None, thick * 0.7)
        super().star(x, y + r * 0.82, r * 0.17, "#ffffff", 4, 0.5, 0, thick * 0.6)
        hole = '<clipPath id="hole"><path d="M%sZ"/></clipPath>' % "L".join(frame(0.78).replace("!", "").split())
        inner = '<g clip-path="url(#hole)">%s</g>' % self.bust(left, top, 2 * r)
        return self.square(pixels, left, top, 2 * r, back + hole + inner + "".join(self.out))


def thin(track, fixed, slow):
    """Returns the fewest frames from which the track can be interpolated. Only the first `slow`
    frames need full precision, because the movements after them are fast."""
    last = len(track)
    chosen, at = [1], 1
    while at < last:
        limit = min(f for f in fixed + [last] if f > at)
        slack = (1, 1, 1, 0.01, 0.015, 0.04) if at < slow else (5, 5, 4, 0.05, 0.05, 0.12)
        best = at + 1
        for to in range(at + 2, limit + 1):
            a, b = track[at - 1], track[to - 1]
            close = all(
                abs(x + (y - x) * (f - at) / (to - at) - v) <= s
                for f in range(at + 1, to)
                for x, y, v, s in zip(a, b, track[f - 1], slack)
            )
            if close:
                best = to
        chosen.append(best)
        at = best
    return [(f, track[f - 1]) for f in chosen]


def keys(track):
    """Returns the data-keys of a track, which contain only the values that have changed."""
    before, words = ["0", "0", "0", "1", "1", "1"], []
    for frame, values in track:
        now = [num(v) for v in values[:3]] + [("%.2f" % v).rstrip("0").rstrip(".") for v in values[3:]]
        now = ["0" if v == "-0" else v for v in now]
        changes = ["%s=%s" % (n, v) for n, v, old in zip(("x", "y", "r", "sx", "sy", "a"), now, before) if v != old]
        words.append(" ".join([str(frame)] + changes))
        before = now
    # Leave out frames in which nothing changes.
    words = [w for i, w in enumerate(words) if " " in w or i + 1 < len(words) and " " in words[i + 1]]
    return ' data-keys="%s"' % "; ".join(words) if any(" " in w for w in words) else ""


class Clip(Pen):
    """A short animation of parts whose keys are written by hand."""

    def __init__(self, frames, labels="", ink="#231540", rim=4):
        super().__init__(ink, rim)
        self.frames, self.labels, self.groups = frames, labels, []

    def part(self, name, x, y, *track):
        """Starts a new part. `track` consists of pairs such as (frame, {"x": ..., "s": ...}).
        Without a track, the part doesn't move."""
        self.out = []
        merged = {}
        for frame, change in track:
            merged[frame] = {**merged.get(frame, {}), **change}
        track = list(merged.items())
        assert merged == {} or list(merged) == sorted(merged) and max(merged) <= self.frames, name
        moves = "; ".join(
            " ".join([str(frame)] + ["%s=%s" % (n, ("%.2f" % v).rstrip("0").rstrip(".")) for n, v in change.items()])
            for frame, change in track
        )
        self.groups.append((name, x, y, moves, self.out))

    def clip(self, view="-120 -120 240 240"):
        body = "".join(
            '<g id="%s" transform="translate(%s %s)"%s>%s</g>\n'
            % (name, num(x), num(y), ' data-keys="%s"' % moves if moves else "", "".join(out))
            for name, x, y, moves, out in self.groups
        )
        return (
            '<svg xmlns="http://www.w3.org/2000/svg" viewBox="%s" data-frames="%d"%s stroke-width="%s" '
            'stroke-linejoin="round" stroke-linecap="round">%s\n%s</svg>\n'
            % (view, self.frames, ' data-labels="%s"' % self.labels if self.labels else "", num(self.rim),
               self.definitions(), body)
        )
