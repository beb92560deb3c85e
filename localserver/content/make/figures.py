"""Draws the skeletal figures of the guild zone, and packs each figure together with a picture of
its parts. Battles use clips of the bosses instead, which stay sharp at any size."""

import io
import json
import math
import os
import subprocess
import zipfile

from draw import ASSETS, dark, light, num, pair, save
from parts import Creature, at
from rig import SPANS, pose_times, thin

NAMES = {"idle": "Idle", "attack": "Attack", "crit": "Crit", "hit": "Hit"}
DENSITY = 1.6  # pixels per unit
PAGE = 768     # width in pixels
REST = (0, 0, 0, 1, 1, 1)
CHANNELS = ("x", "y", "rotation", "scaleX", "scaleY", "alpha")

GOLD = "#ffc84a"


# -- packing ----------------------------------------------------------------------------------


def box_of(part):
    """Returns the part's bounding box, with some room for the outline and for curves that extend
    beyond their points."""
    l, t, r, b = part.box
    room = 5 + 0.06 * max(r - l, b - t)
    return l - room, t - room, r - l + 2 * room, b - t + 2 * room


def pixels_of(part, size):
    """Returns the part's size in pixels. Halos need fewer because they are blurred."""
    density = size * (0.4 if part.name.endswith("halo") else DENSITY)
    return [math.ceil(v * density) for v in box_of(part)[2:]]


def lay_out(figure):
    """Arranges the parts in rows. Returns their positions and the height of the page."""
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
    """Returns how the part differs from its resting pose, relative to its parent."""
    if part.name in ("shadow", "flare"):
        return figure.frame(span, t)[part.name]
    x, y, turn, w, h = figure.values(part, span, t)
    if part.name == "eyes":
        h *= figure.lids(span, t)
    return x, y, turn, w, h, part.show(span, t) if part.show else 1


def channels(track, duration, size):
    """Returns the keys of a bone, with a separate list for each value that changes."""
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
        times = pose_times(figure.style_, span, frames)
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
            # Leave out the time stamp, so that the same drawing always results in the same file.
            info = zipfile.ZipInfo(name)
            info.compress_type = zipfile.ZIP_STORED if isinstance(content, bytes) else zipfile.ZIP_DEFLATED
            archive.writestr(info, content if isinstance(content, bytes) else json.dumps(content, separators=(",", ":")))
    path = os.path.join(ASSETS, "spine/pets/%s.dat" % link)
    os.makedirs(os.path.dirname(path), exist_ok=True)
    with open(path, "wb") as file:
        file.write(memory.getvalue())


# -- figures ----------------------------------------------------------------------------------


def tentacle(p, name, x, y, turns, long, wide, fill, phase, ring=GOLD):
    """Draws a tentacle as a chain of links. Negative angles bend it forward."""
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


def tidespirit():
    """Draws a sea serpent that sings in three voices."""
    p = Creature("tidespirit", "#0d2450", "cast", flare="#5aa8ff")
    skin, belly, fin = "#4a8fe8", "#d8f6ff", "#c88cff"

    def singer(name, x, y, dx, dy, tone, size, phase, mood):
        p.part("head" + name, x, y, sway=(3.5, 1, phase))
        bend = [(0, 14), (dx * 0.75 - 14, dy * 0.35), (dx * 0.7 - 16, dy * 0.7), (dx, dy)]
        p.rope(" ".join(pair(*spot) for spot in bend), 40 * size, tone)
        p.line(" ".join(pair(a + 10 * size, b) for a, b in bend), 15 * size, belly, 0.85)
        for turn, high in ((-112, 58), (-76, 72), (-40, 68), (-6, 52)):
            p.stamp("spike", dx - 12 * size, dy - 12 * size, high * size, p.down(light(fin), fin), turn, 1.3, rim=4)
        p.shape(at("-38,4 -30,-28 4,-36 34,-22 58,-8 58,16 34,34 -12,34", dx, dy, size), tone)
        p.shine(dx - 10 * size, dy - 24 * size, 14 * size, 5 * size, -14, 0.4)
        p.oval(dx + 32 * size, dy + 16 * size, 13 * size, 14 * size, "=#4a1029", rim=3.5)
        p.oval(dx + 32 * size, dy + 23 * size, 7 * size, 4 * size, "=#ff7d8c", rim=0)
        p.eyes(dx + 12 * size, dy - 9 * size, 13 * size, 32 * size, "#ffd45a", mood, tone)

    p.part("tail", -84, -34, sway=(6, 1, 0.2))
    for turn in (-62, -22, 18):
        p.stamp("leaf", -58, -52, 58, p.down(light(fin), fin), turn, 1.1)
    p.rope("10,6 -34,2 -56,-22 -58,-52", 24, dark(skin, 0.2))
    singer("b", -46, -84, -56, -104, dark(skin, 0.18), 0.86, 0.1, "shut")
    singer("f", 50, -84, 62, -84, "#3fb4d8", 0.86, 0.7, "calm")
    p.part("body", 0, -50)
    p.shape("-102,36 -92,-16 -48,-54 10,-62 66,-48 100,-8 106,36 0,48", skin)
    p.shape("-34,42 -36,-10 12,-40 58,-12 62,40", "=" + belly, 0, alpha=0.85)
    for y in (-8, 10, 28):
        p.line("-26,%d 14,%d 54,%d" % (y, y + 7, y), 3, "#7ab4e0")
    for x, y in ((-72, -6), (-56, -26), (-58, 14), (82, 4)):
        p.line("%d,%d %d,%d %d,%d" % (x - 8, y, x, y + 7, x + 8, y), 3, light(skin, 0.5))
    singer("m", 6, -96, 4, -150, skin, 1.16, 0.4, "bold")
    p.part("collar", 8, -104)
    for i in range(-3, 4):
        p.oval(i * 11, 8 - i * i * 1.3, 7 if i else 11, None, "#f4f0ff" if i else GOLD, rim=3)
    p.part("foam", 0, 0, of=None)
    p.shape("-128,6! -122,-16 -102,-20! -84,-32 -62,-18! -36,-24 -16,-12! 14,-22 38,-12! 66,-28 90,-18! 116,-22 "
            "130,6! 0,14", p.down("#ffffff", "#8fe4ff"), 4)
    for i, (x, y) in enumerate(((-128, -262), (132, -250), (176, -128))):
        p.part("orb%d" % i, x, y, of=None, sway=(14, 1, 0.3 * i, 3, 8))
        p.shape("4,8! 4,-26! 22,-16! 20,-8! 10,-13! 10,8!", "=#fff3a8", 3)
        p.oval(0, 9, 10, 8, "=#fff3a8", -20, 3)
    p.strike("drops")
    return p.fit(300, 340)


def emberspirit():
    """Draws a crab with a volcano as its shell."""
    p = Creature("emberspirit", "#3a1020", "strike", flare="#ff9d3c", height=-90)
    shell, rock = "#f0603c", "#6a4060"
    lava = p.down("#fff0a0", "#ff9a2e", "#f0502a")

    def claw(name, side, tone):
        p.part(name, side * 84, -92, sway=(-5 * side, 1, 0.2))
        p.rope(at("0,0 34,6 52,-20", wide=side), 20, dark(tone, 0.15))
        p.shape(at("40,-52! 22,-76 30,-112! 46,-84 62,-66!", wide=side), light(tone, 0.15))
        p.shape(at("34,-22 32,-54! 58,-68! 62,-96 52,-130! 92,-104 102,-56 80,-16", wide=side), tone)
        p.line(at("78,-92! 84,-70! 74,-56! 80,-36!", wide=side), 4, "#ffd45a")

    p.part("orbhalo", 0, -250, of=None, sway=(3, 1, 0.2))
    p.oval(0, 0, 96, 84, p.halo("#ffb03a", 0.7), rim=0)
    for name, side in (("legb", -1), ("legf", 1)):
        p.part(name, side * 60, -56, of=None)
        for reach in (84, 54, 22):
            p.shape(at("-8,-10! %d,-24! %d,10 %d,56! %d,14 %d,0! -8,14!" % (
                reach - 10, reach + 12, reach + 8, reach - 8, reach - 20), wide=side), dark(shell, reach / 260))
    p.part("hair", -2, -236, sway=(6, 2, 0.1))
    for x, high, turn in ((-22, 58, -26), (24, 62, 24), (0, 92, 0)):
        p.stamp("flame", x, 6, high, lava, turn, 1.1, "=#fff6c8", 4)
    p.part("body", 0, -80)
    p.shape("-104,-24! -72,-84 -40,-158! -14,-150! 12,-160! 38,-154! 70,-86 104,-24!", p.down(light(rock, 0.2), dark(rock, 0.3)))
    p.shape("-40,-158! -14,-150! 12,-160! 38,-154! 50,-124 56,-92! 38,-108 28,-126! 16,-100 6,-128! -12,-112 -24,-130! "
            "-40,-96 -54,-88! -52,-124", lava, 3.5)
    p.shape("-104,0 -84,-48 0,-70 84,-48 104,0 70,42 0,52 -70,42", shell)
    p.shape("-62,38 -40,16 8,10 56,16 70,36 4,48", "=#ffd8a0", 0, alpha=0.8)
    for x, y, turn in ((-92, -30, -60), (-68, -52, -34), (68, -52, 34), (92, -30, 60)):
        p.stamp("spike", x, y + 4, 26, GOLD, turn, 1.7, rim=3.5)
    p.part("eyes", 0, -80, 8, -26)
    p.eyes(8, -26, 23, 62, "#ffd45a", "bold", shell)
    p.part("jaw", 0, -80, 8, 10)
    p.maw(8, 10, 62, 26, 6)
    claw("tailclaw", -1, dark(shell, 0.08))
    claw("jawclaw", 1, shell)
    p.strike("claws")
    return p.fit(300, 370)


class Well(Creature):
    """A well that doesn't move, except for the stones that float above it."""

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
        (courtguardian(), (6, -172, 340)), (tidespirit(), (10, -180, 360)), (emberspirit(), (0, -160, 390)),
    ):
        pack(boss)
        boss.face = face
        save("swfs/pets/%s.svg" % boss.link, boss.clip(), ASSETS)
        save("images/pets/thumbnail/%s.svg" % boss.link, boss.head(480), ASSETS)
        save("images/pets/icon/%s.svg" % boss.link, boss.head(128, 0.8), ASSETS)
        # Only used in the staff's list of items.
        for size, pixels in (("thumbnail", 256), ("icon", 128)):
            save("images/shard/%s/%s.svg" % (size, boss.link), boss.badge(pixels, "#ffb03a"), ASSETS)
    for link, tone, glow in (("wellblue", "#4aa8ff", "#8fe4ff"), ("wellpurple", "#a862f0", "#dca4ff"),
                             ("wellred", "#f04a5e", "#ff9a8c")):
        pack(well(link, tone, glow))
    save("swfs/guildZones/welllocked.svg", well("welllocked", "#7d8698", "#a9b2c4").clip(), ASSETS)


if __name__ == "__main__":
    make()
