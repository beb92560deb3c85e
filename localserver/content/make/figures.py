"""Draws the skeletal figures of the guild zone and packs them, each with its parts on one page."""

import io
import json
import math
import os
import subprocess
import zipfile

from draw import ASSETS, dark, light, num, save
from parts import Creature, at
from rig import SPANS, pose_times, thin

NAMES = {"idle": "Idle", "attack": "Attack", "crit": "Crit", "hit": "Hit"}
DENSITY = 1.2  # pixels for each unit
PAGE = 512     # width in pixels
REST = (0, 0, 0, 1, 1, 1)
CHANNELS = ("x", "y", "rotation", "scaleX", "scaleY", "alpha")

GOLD = "#ffc84a"


# -- packing ----------------------------------------------------------------------------------


def box_of(part):
    """Around a part with its rim, in its own units; curves go a little beyond their points."""
    l, t, r, b = part.box
    room = 5 + 0.06 * max(r - l, b - t)
    return l - room, t - room, r - l + 2 * room, b - t + 2 * room


def pixels_of(part, size):
    """Soft light needs few pixels."""
    density = size * (0.4 if part.name.endswith("halo") else DENSITY)
    return [math.ceil(v * density) for v in box_of(part)[2:]]


def lay_out(figure):
    """Puts the parts on shelves; gives their places and the height of the page."""
    places, x, y, shelf = {}, 0, 0, 0
    for part in sorted(figure.parts, key=lambda p: -pixels_of(p, figure.size)[1]):
        w, h = pixels_of(part, figure.size)
        if x + w > PAGE:
            x, y, shelf = 0, y + shelf + 2, 0
        places[part.name] = (x, y, w, h)
        x, shelf = x + w + 2, max(shelf, h)
    return places, y + shelf


def draw_page(figure, places, height):
    body = ""
    for part in figure.parts:
        l, t, w, h = box_of(part)
        x, y, wide, high = places[part.name]
        body += '<g transform="translate(%s %s) scale(%s %s) translate(%s %s)">%s</g>' % (
            x, y, wide / w, high / h, -l, -t, "".join(part.out))
    svg = (
        '<svg xmlns="http://www.w3.org/2000/svg" width="%d" height="%d">%s<g stroke-width="%s" '
        'stroke-linejoin="round" stroke-linecap="round">%s</g></svg>'
        % (PAGE, height, figure.definitions(), num(figure.rim), body)
    )
    return subprocess.run(["rsvg-convert"], input=svg.encode(), stdout=subprocess.PIPE, check=True).stdout


def local(figure, part, span, t):
    """How a part differs from its pose at rest, as the one that carries it sees it."""
    if part.name in ("shadow", "flare"):
        return figure.frame(span, t)[part.name]
    x, y, turn, w, h = figure.values(part, span, t)
    if part.name == "eyes":
        h *= figure.lids(span, t)
    return x, y, turn, w, h, part.show(span, t) if part.show else 1


def channels(track, duration, size):
    """The keys of one bone: each number by itself, where it changes at all."""
    found = {}
    for i, name in enumerate(CHANNELS):
        if all(abs(values[i] - REST[i]) < 0.01 for values in track):
            continue
        scale = size if i < 2 else 1
        keys = thin([(v[i],) * 6 for v in track], [len(track)], 0)
        found[name] = [[round((f - 1) / (len(track) - 1) * duration, 3), round(v[0] * scale, 2)] for f, v in keys]
    return found


def pack(figure):
    size = figure.size
    parts = {p.name: p for p in figure.parts}
    places, height = lay_out(figure)

    bones = [{"name": "root"}]
    for part in sorted(figure.parts, key=figure.depth):
        free = part.name in ("shadow", "flare")
        above = parts.get(part.parent)
        bone = {"name": part.name, "x": round((part.x - (above.x if above else 0)) * size, 1),
                "y": round((part.y - (above.y if above else 0)) * size, 1)}
        if not free:
            bone["parent"] = part.parent or "root"
        bones.append(bone)
    slots = [{"bone": p.name, "part": p.name, "box": [round(v * size, 1) for v in box_of(p)]} for p in figure.parts]

    animations = {}
    for span, frames in SPANS:
        times = pose_times(span, frames)
        duration = frames / 30
        moves = {"root": channels([tuple(figure.root(span, t)) + (1,) for t in times], duration, size)}
        for part in figure.parts:
            moves[part.name] = channels([local(figure, part, span, t) for t in times], duration, size)
        animations[NAMES[span]] = {"duration": duration, "bones": {n: m for n, m in moves.items() if m}}

    left, top, right, bottom = (v * size for v in figure.extent())
    skeleton = {"box": [round(v, 1) for v in (left, top, right - left, bottom - top)], "bones": bones,
                "slots": slots, "animations": animations}
    page = figure.link + ".png"
    write(figure.link, {
        "manifest": {"atlas": "atlas", "json": "skeleton", "image": [page]},
        "atlas": {page: places},
        "skeleton": skeleton,
        page: draw_page(figure, places, height),
    })


def write(link, entries):
    memory = io.BytesIO()
    with zipfile.ZipFile(memory, "w") as archive:
        for name, content in entries.items():
            info = zipfile.ZipInfo(name)  # without the time, so that the same drawing gives the same file
            info.compress_type = zipfile.ZIP_STORED if isinstance(content, bytes) else zipfile.ZIP_DEFLATED
            archive.writestr(info, content if isinstance(content, bytes) else json.dumps(content, separators=(",", ":")))
    path = os.path.join(ASSETS, "spine/pets/%s.dat" % link)
    os.makedirs(os.path.dirname(path), exist_ok=True)
    with open(path, "wb") as file:
        file.write(memory.getvalue())


# -- figures ----------------------------------------------------------------------------------


def tentacle(p, name, x, y, turns, long, wide, fill, phase, ring=GOLD):
    """Links that hang on one another; degrees turn them forward as those of an arm."""
    of = "body"
    for i, turn in enumerate(turns):
        link = "tail%s%d" % (name, i)
        p.part(link, x, y, of=of, sway=(5 + 4 * i, 1, phase - 0.14 * i))
        a, b = wide * (1 - 0.26 * i), wide * (1 - 0.26 * (i + 1))
        if i + 1 < len(turns):
            p.shape(at("%s,-6 %s,%s %s,%s %s,%s %s,-6" % (-a, -b, long, 0, long + b, b, long, a), turn=turn), fill)
        else:
            p.shape(at("%s,-6 %s,%s 0,%s! %s,%s %s,-6" % (-a, -a * 0.8, long * 0.6, long * 1.25, a * 0.6,
                    long * 0.5, a), turn=turn), fill)
        for k in range(2):
            spot = p.tip(0, 0, long * (0.34 + 0.36 * k), turn)
            p.oval(spot[0] + a * 0.4 * math.cos(math.radians(turn)), spot[1] + a * 0.4 * math.sin(math.radians(turn)),
                   a * 0.26, None, "=" + light(fill, 0.62), rim=2)
        if ring:
            p.shape(at("%s,-5 %s,7 0,11 %s,7 %s,-5 0,0" % (-a - 3, -a - 2, a + 2, a + 3), turn=turn), ring, 3.5)
        of = link
        x, y = p.tip(x, y, long * 0.98, turn)


def courtguardian():
    p = Creature("courtguardian", "#0a1c38", "cast", flare="#4fe0d0")
    skin, belly = "#2c93a8", "#c9f6e6"
    back = dark(skin, 0.3)
    tentacle(p, "e", -44, -96, (62, 88, 132), 50, 19, back, 0.1)
    tentacle(p, "f", 58, -96, (-58, -84, -128), 50, 19, back, 0.55)
    tentacle(p, "c", -18, -84, (24, 44, 78), 34, 17, back, 0.3, None)
    tentacle(p, "d", 36, -84, (-20, -38, -72), 34, 17, back, 0.8, None)
    p.part("finb", 66, -214, of="body", sway=(8, 1, 0.2))
    p.shape("-16,26! 10,-34 52,-62! 44,-30 66,-18! 40,0 44,22! 16,22", "#ff8f9c")
    p.part("finf", -56, -210, of="body", sway=(-8, 1, 0.2))
    p.shape("16,28! -8,-34 -54,-60! -46,-28 -70,-14! -42,2 -46,24! -16,24", "#ff8f9c")
    p.part("body", 6, -96)
    p.shape("-74,-14 -82,-84 -56,-152 8,-184 72,-150 92,-84 80,-14 44,16 -38,16", skin)
    p.shape("-42,10 -58,-30 -34,-62 12,-46 62,-62 78,-28 52,10 4,20", "=" + belly, 0, alpha=0.85)
    p.shape("-60,-90 -44,-146 2,-172 -26,-132 -36,-94", "=#fff", 0, alpha=0.28)
    for x, y, r in ((56, -128, 8), (70, -104, 6), (44, -146, 5)):
        p.oval(x, y, r, None, "=" + dark(skin, 0.25), rim=0)
    p.part("crown", 10, -268, of="body")
    p.shape("-50,12! -58,-36! -30,-14! -18,-52! 0,-20! 20,-56! 32,-16! 60,-40! 52,12! 0,24", GOLD)
    for x, y, tone in ((-28, 6, "#ff5d7c"), (2, 10, "#5ad1ff"), (32, 5, "#ff5d7c")):
        p.oval(x, y, 7, None, tone, rim=3)
    p.part("eyes", 6, -96, 10, -84, of="body")
    p.eyes(12, -84, 26, 68, "#ffb03a", "bold", skin)
    p.part("jaw", 6, -96, 10, -34, of="body")
    p.maw(12, -40, 54, 26, 5)
    tentacle(p, "a", -52, -74, (40, 74, 118), 44, 21, skin, 0.45)
    tentacle(p, "b", 66, -74, (-36, -66, -112), 44, 21, skin, 0.95)
    p.strike("drops")
    return p.fit(300, 340)


def spirit(link, ink, tone, glow, crest, flare, kind):
    """A hooded one that floats: only wisps below its cloak."""
    p = Creature(link, ink, "cast", hover=14, flare=flare)
    p.part("orbhalo", 0, -170, of=None, sway=(3, 1, 0.2))
    p.oval(0, 0, 128, 140, p.halo(glow, 0.5), rim=0)
    folds = ((0, -108, 46, 34), (-10, -78, 36, 32), (-24, -50, 25, 42))
    for i, (x, y, w, h) in reversed(list(enumerate(folds))):
        p.part("tail%d" % i, x, y, of="tail%d" % (i - 1) if i else "body", sway=(8, 1, 0.25 - 0.16 * i))
        end = "%s,%s! %s,%s %s,%s!" % (w * 0.7, h * 0.7, w * 0.1, h * 0.75, -w * 0.2, h * 1.3)
        p.shape("%s,-18 %s,%s! %s %s,-18" % (-w, -w * 0.9, h * 0.6, " ".join(reversed(end.split())), w * 0.9),
                p.down(tone, dark(tone, 0.1 + 0.12 * i)))
    p.arm("armb", 46, -166, 50, 14, dark(tone, 0.25), -48)
    p.part("body", 0, -140)
    p.shape("-50,44! -58,0 -40,-48 0,-64 42,-48 60,0 54,46! 30,30 8,50! -16,32", p.down(light(tone, 0.3), tone))
    p.shape("-20,-30! 4,-8! 28,-32! 20,-40 -12,-40", GOLD, 4)
    p.oval(4, -16, 11, None, glow, rim=4)
    p.part("head", 4, -212, 0, 30)
    for i, (x, y, high, turn) in enumerate(((-34, -22, 62, -46), (-12, -40, 84, -16), (18, -40, 70, 14))):
        p.stamp(crest, x, y, high, p.down("#ffffff", glow, tone), turn, 0.95)
    p.shape("-52,26 -58,-14 -34,-50 6,-58 46,-44 62,-8 54,28 10,44", tone)
    p.shape("-30,20 -36,-10 -12,-32 18,-34 46,-18 48,12 36,28 6,32", "=" + dark(ink, 0.45), 4)
    p.shape("-46,-8 -28,-42 4,-50 -22,-30 -34,-4", "=#fff", 0, alpha=0.35)
    p.part("eyes", 4, -212, 12, -4, of="head")
    p.eyes(12, -4, 14, 38, glow, "glow", tone)
    p.arm("arm", -40, -164, 56, 16, light(tone, 0.12), -30)
    for i, (x, y) in enumerate(((-92, -214), (96, -240), (88, -96))):
        p.part("orb%d" % i, x, y, of=None, sway=(20, 1, 0.3 * i, 3, 9))
        p.stamp(crest, 0, 12, 30, "=" + light(glow, 0.5), 0, 1, rim=3)
    p.strike(kind)
    return p.fit(280, 300)


class Well(Creature):
    """Stands firm; only the stones that float over it move."""

    def root(self, span, t):
        return REST[:5]

    def values(self, part, span, t):
        if span == "idle":
            return self.idle(part, t)
        lift = math.sin(math.pi * t) * part.name.startswith(("stone", "orb"))
        return 0, -30 * lift, 0, 1 + 0.1 * lift, 1 + 0.1 * lift


def well(link, tone, glow):
    p = Well(link, "#16203f", flare=glow)
    stone = "#8fa6bd"
    p.part("body", 0, -30)
    p.shape("-96,-30 -84,22 -50,34 50,34 84,22 96,-30", stone)
    p.shape("-60,28! -44,-4! 44,-4! 60,28! 0,36", dark(stone, 0.2), 4)
    p.oval(0, -34, 100, 26, light(stone, 0.3))
    p.oval(0, -35, 80, 17, p.glow(tone, 1), rim=4)
    for x in (-70, 0, 70):
        p.oval(x, -4 if x else 8, 8, None, tone, rim=3.5)
    p.part("orbhalo", 0, -150, sway=(2, 1, 0.1))
    p.oval(0, 0, 92, 108, p.halo(glow, 0.75), rim=0)
    for i, (x, y, high, turn) in enumerate(((-70, -120, 50, -16), (72, -132, 58, 14), (-44, -214, 34, -10),
            (52, -222, 30, 12), (0, -148, 118, 0))):
        p.part("stone%d" % i, x, y, sway=(3, 1, 0.2 * i, 0, 7))
        p.crystal(0, high * 0.42, high, tone if not turn else light(tone, 0.25), turn)
        p.shape(at("-17,0! 0,24! 17,0!", 0, high * 0.42, high / 100, turn), dark(tone, 0.3))
    p.strike("swirl")
    return p.fit(230, 230)


def make():
    for boss, face in (
        (courtguardian(), (6, -196, 300)),
        (spirit("tidespirit", "#0d2450", "#4a8fe8", "#8ff2ff", "drop", "#5aa8ff", "drops"), (4, -200, 250)),
        (spirit("emberspirit", "#3a1020", "#e8603c", "#ffd45a", "flame", "#ff9d3c", "claws"), (4, -200, 250)),
    ):
        pack(boss)
        boss.face = face
        save("images/pets/thumbnail/%s.svg" % boss.link, boss.head(200))
    for link, tone, glow in (("wellblue", "#4aa8ff", "#8fe4ff"), ("wellpurple", "#a862f0", "#dca4ff"),
                             ("wellred", "#f04a5e", "#ff9a8c")):
        pack(well(link, tone, glow))
    save("swfs/guildZones/welllocked.svg", well("welllocked", "#7d8698", "#a9b2c4").clip())


if __name__ == "__main__":
    make()
