"""Draws the skeletal figures of the guild zone, and packs each figure together with a picture of
its parts. Battles use clips of the bosses instead, which stay sharp at any size."""

import io
import json
import math
import os
import subprocess
import zipfile
from typing import NamedTuple

from draw import ASSETS, curve_points, dark, flat, light, num, save
from parts import Creature
from rig import FRAMES_PER_SECOND, SPANS, Placement, Sway, pose_times, thin

GOLD = "#ffc84a"
SERPENT_BELLY, SERPENT_FIN = "#d8f6ff", "#c88cff"

# The names of the animations and of the values that they change.
ANIMATIONS = {"idle": "Idle", "attack": "Attack", "crit": "Crit", "hit": "Hit"}
CHANNELS = {
    "x": "x",
    "y": "y",
    "turn": "rotation",
    "width": "scaleX",
    "height": "scaleY",
    "alpha": "alpha",
}

PIXELS_PER_UNIT = 1.6
PAGE_WIDTH = 768  # pixels
GAP = 2  # pixels between two parts on the page


# -- the picture of the parts ---------------------------------------------------------------------


class Box(NamedTuple):
    left: float
    top: float
    width: float
    height: float


def box_of(part):
    """Returns the part's bounding box, with some room for the outline and for curves that extend
    beyond their points."""
    bounds = part.bounds
    width, height = bounds.right - bounds.left, bounds.bottom - bounds.top
    room = 5 + 0.06 * max(width, height)
    return Box(bounds.left - room, bounds.top - room, width + 2 * room, height + 2 * room)


def pixels_of(part, size):
    """Returns the part's width and height in pixels."""
    # Halos need fewer pixels because they are blurred.
    density = size * (0.4 if part.name.endswith("halo") else PIXELS_PER_UNIT)
    box = box_of(part)
    return math.ceil(box.width * density), math.ceil(box.height * density)


def lay_out(figure):
    """Arranges the parts in rows, and starts with the highest ones. Returns their places as (x, y,
    width, height), and the height of the page."""

    def height_of(part):
        return pixels_of(part, figure.size)[1]

    places = {}
    x = y = row_height = 0
    for part in sorted(figure.parts, key=height_of, reverse=True):
        width, height = pixels_of(part, figure.size)
        if x + width > PAGE_WIDTH:
            x, y = 0, y + row_height + GAP
            row_height = 0
        places[part.name] = (x, y, width, height)
        x += width + GAP
        row_height = max(row_height, height)
    return places, y + row_height


def draw_page(figure, places, height):
    """Returns a PNG file with each part at its place."""
    body = ""
    for part in figure.parts:
        box = box_of(part)
        x, y, pixels_wide, pixels_high = places[part.name]
        body += '<g transform="translate(%s %s) scale(%s %s) translate(%s %s)">%s</g>' % (
            x,
            y,
            pixels_wide / box.width,
            pixels_high / box.height,
            -box.left,
            -box.top,
            "".join(part.elements),
        )
    svg = (
        '<svg xmlns="http://www.w3.org/2000/svg" width="%d" height="%d">%s<g stroke-width="%s" '
        'stroke-linejoin="round" stroke-linecap="round">%s</g></svg>'
        % (PAGE_WIDTH, height, figure.definitions(), num(figure.outline), body)
    )
    command = subprocess.run(["rsvg-convert"], input=svg.encode(), capture_output=True, check=True)
    return command.stdout


# -- the skeleton ---------------------------------------------------------------------------------


def bones_of(figure):
    """Returns the root, and a bone for each part. Parents come first."""
    parts = {part.name: part for part in figure.parts}
    bones = [{"name": "root"}]
    for part in sorted(figure.parts, key=figure.depth):
        x, y = part.x, part.y
        if part.parent:
            x -= parts[part.parent].x
            y -= parts[part.parent].y
        bone = {
            "name": part.name,
            "x": round(x * figure.size, 1),
            "y": round(y * figure.size, 1),
        }
        if part.name not in ("shadow", "flare"):  # these don't follow the figure
            bone["parent"] = part.parent or "root"
        bones.append(bone)
    return bones


def slots_of(figure):
    """Returns the place of each part's picture, relative to its bone."""
    slots = []
    for part in figure.parts:
        box = [round(value * figure.size, 1) for value in box_of(part)]
        slots.append({"bone": part.name, "part": part.name, "box": box})
    return slots


def placement_of(figure, part, span, time):
    """Returns how a part differs from its resting pose, relative to its parent."""
    if part.name in ("shadow", "flare"):
        return figure.frame(span, time)[part.name]
    placement = figure.placement(part, span, time)
    if part.name == "eyes":
        return placement._replace(height=placement.height * figure.eye_opening(span, time))
    return placement


def animate(figure, span):
    """Returns the movement of all bones in a span."""
    times = pose_times(figure.style, span)
    duration = SPANS[span] / FRAMES_PER_SECOND

    tracks = {"root": [figure.root(span, time) for time in times]}
    for part in figure.parts:
        tracks[part.name] = [placement_of(figure, part, span, time) for time in times]

    bones = {}
    for name, track in tracks.items():
        changes = channels(track, duration, figure.size)
        if changes:
            bones[name] = changes
    return {"duration": duration, "bones": bones}


def channels(track, duration, size):
    """Returns the keys of a bone, with a separate list for each value that changes. A key consists
    of the time in seconds and the value."""
    rest = Placement()
    last = len(track) - 1
    found = {}
    for field, channel in CHANNELS.items():
        values = [getattr(placement, field) for placement in track]
        if all(abs(value - getattr(rest, field)) < 0.01 for value in values):
            continue

        scale = size if field in ("x", "y") else 1
        found[channel] = [
            [round(i / last * duration, 3), round(values[i] * scale, 2)]
            for i in thin([(value,) for value in values], tolerance=(0.05,))
        ]
    return found


def pack(figure):
    """Writes the file of a figure."""
    extent = figure.extent()
    width, height = extent.right - extent.left, extent.bottom - extent.top
    box = [extent.left, extent.top, width, height]
    skeleton = {
        "box": [round(value * figure.size, 1) for value in box],
        "bones": bones_of(figure),
        "slots": slots_of(figure),
        "animations": {name: animate(figure, span) for span, name in ANIMATIONS.items()},
    }

    page = figure.link + ".png"
    places, page_height = lay_out(figure)
    write_archive(
        "spine/pets/%s.dat" % figure.link,
        {
            "manifest": {"atlas": "atlas", "json": "skeleton", "image": [page]},
            "atlas": {page: places},
            "skeleton": skeleton,
            page: draw_page(figure, places, page_height),
        },
    )


def write_archive(path, entries):
    """Writes a ZIP file. Entries that aren't bytes are written as JSON."""
    memory = io.BytesIO()
    with zipfile.ZipFile(memory, "w") as archive:
        for name, content in entries.items():
            # Leave out the time stamp, so that the same drawing always results in the same file.
            info = zipfile.ZipInfo(name)
            if isinstance(content, bytes):
                info.compress_type = zipfile.ZIP_STORED
            else:
                info.compress_type = zipfile.ZIP_DEFLATED
                content = json.dumps(content, separators=(",", ":"))
            archive.writestr(info, content)

    path = os.path.join(ASSETS, path)
    os.makedirs(os.path.dirname(path), exist_ok=True)
    with open(path, "wb") as file:
        file.write(memory.getvalue())


# -- figures --------------------------------------------------------------------------------------


def link_outline(length, top, bottom):
    """Returns the outline of a link that hangs down from the joint at 0,0 and has a round end.
    `top` and `bottom` are half its width there."""
    left_side = f"{-top},-6 {-bottom},{length}"
    end = f"0,{length + bottom}"
    right_side = f"{bottom},{length} {top},-6"
    return f"{left_side} {end} {right_side}"


def tip_outline(length, top):
    """Returns the outline of the last link, which hangs down from the joint at 0,0 and ends in a
    point. `top` is half its width at the joint."""
    left_side = f"{-top},-6 {-top * 0.8},{length * 0.6}"
    end = f"0,{length * 1.25}!"  # the "!" makes it sharp
    right_side = f"{top * 0.6},{length * 0.5} {top},-6"
    return f"{left_side} {end} {right_side}"


def ring_outline(top):
    """Returns the outline of a ring around the joint at 0,0. It sags in the middle, and is a little
    wider than the link, whose half width is `top`."""
    left_end = f"{-top - 3},-5 {-top - 2},7"
    lower_middle, upper_middle = "0,11", "0,0"
    right_end = f"{top + 2},7 {top + 3},-5"
    return f"{left_end} {lower_middle} {right_end} {upper_middle}"


def tentacle(p, name, x, y, *, turns, length, width, fill, phase, ring=GOLD):
    """Draws a tentacle as a chain of links. `turns` are their angles, of which negative ones point
    forward. `ring` is the colour of the rings around the joints, or None."""
    parent = "body"
    for i, turn in enumerate(turns):
        link = "tail%s%d" % (name, i)
        p.part(link, x, y, of=parent, sway=Sway(5 + 4 * i, phase=phase - 0.14 * i))

        # Each link is thinner than the one before.
        top, bottom = width * (1 - 0.26 * i), width * (1 - 0.26 * (i + 1))
        is_last = i + 1 == len(turns)
        outline = tip_outline(length, top) if is_last else link_outline(length, top, bottom)
        p.shape(outline, fill, turn=turn)
        suckers(p, length, top, turn, flat(light(fill, 0.62)))
        if ring:
            p.shape(ring_outline(top), ring, turn=turn, outline=3.5)

        # The next link starts where this one ends.
        parent = link
        x, y = p.tip(x, y, length=length * 0.98, turn=turn)


def suckers(p, length, width, turn, fill):
    """Draws two suckers on the right side of a link."""
    right = math.radians(turn)
    for share in (0.34, 0.7):
        x, y = p.tip(0, 0, length=length * share, turn=turn)
        x += width * 0.4 * math.cos(right)
        y += width * 0.4 * math.sin(right)
        p.circle(x, y, width * 0.26, fill, outline=2)


def courtguardian():
    """Draws an octopus with a crown."""
    p = Creature("courtguardian", ink="#0a1c38", style="cast", flare="#4fe0d0")
    skin, belly = "#2c93a8", "#c9f6e6"
    back = dark(skin, 0.3)
    tentacle(p, "e", -44, -96, turns=(62, 88, 132), length=50, width=19, fill=back, phase=0.1)
    tentacle(p, "f", 58, -96, turns=(-58, -84, -128), length=50, width=19, fill=back, phase=0.55)
    tentacle(
        p, "c", -18, -84, turns=(24, 44, 78), length=34, width=17, fill=back, phase=0.3, ring=None
    )
    tentacle(
        p, "d", 36, -84, turns=(-20, -38, -72), length=34, width=17, fill=back, phase=0.8, ring=None
    )

    p.part("finb", 66, -214, of="body", sway=Sway(8, phase=0.2))
    p.shape("-16,26! 10,-34 52,-62! 44,-30 66,-18! 40,0 44,22! 16,22", "#ff8f9c")

    p.part("finf", -56, -210, of="body", sway=Sway(-8, phase=0.2))
    p.shape("16,28! -8,-34 -54,-60! -46,-28 -70,-14! -42,2 -46,24! -16,24", "#ff8f9c")

    p.part("body", 6, -96)
    p.shape("-74,-14 -82,-84 -56,-152 8,-184 72,-150 92,-84 80,-14 44,16 -38,16", skin)
    p.shape(
        "-42,10 -58,-30 -34,-62 12,-46 62,-62 78,-28 52,10 4,20", flat(belly), outline=0, alpha=0.85
    )
    # shine
    p.shape("-60,-90 -44,-146 2,-172 -26,-132 -36,-94", flat("#fff"), outline=0, alpha=0.28)
    for x, y, radius in ((56, -128, 8), (70, -104, 6), (44, -146, 5)):  # spots
        p.circle(x, y, radius, flat(dark(skin, 0.25)), outline=0)

    p.part("crown", 10, -268, of="body")
    p.shape("-50,12! -58,-36! -30,-14! -18,-52! 0,-20! 20,-56! 32,-16! 60,-40! 52,12! 0,24", GOLD)
    # the jewels of the crown
    for x, y, tone in ((-28, 6, "#ff5d7c"), (2, 10, "#5ad1ff"), (32, 5, "#ff5d7c")):
        p.circle(x, y, 7, tone, outline=3)

    p.part("eyes", 6, -96, pivot=(10, -84), of="body")
    p.eyes(12, -84, 26, gap=68, iris="#ffb03a", mood="bold", lid=skin)

    p.part("jaw", 6, -96, pivot=(10, -34), of="body")
    p.maw(12, -40, 54, 26, teeth=5)
    tentacle(p, "a", -52, -74, turns=(40, 74, 118), length=44, width=21, fill=skin, phase=0.45)
    tentacle(p, "b", 66, -74, turns=(-36, -66, -112), length=44, width=21, fill=skin, phase=0.95)

    p.add_flare("drops")
    p.frame_face(6, -172, size=340)
    return p.fit(300, 340)


def serpent_head(p, name, x, y, *, head, size, color, mood, phase):
    """Draws a singing head on a neck that starts at x, y. `head` is its place relative to that."""
    belly, fin = SERPENT_BELLY, SERPENT_FIN
    head_x, head_y = head
    p.part("head" + name, x, y, sway=Sway(3.5, phase=phase))

    # The neck bends to the left.
    neck = [
        (0, 14),
        (head_x * 0.75 - 14, head_y * 0.35),
        (head_x * 0.7 - 16, head_y * 0.7),
        (head_x, head_y),
    ]
    throat = [(neck_x + 10 * size, neck_y) for neck_x, neck_y in neck]
    p.rope(curve_points(*neck), width=40 * size, color=color)
    p.line(curve_points(*throat), width=15 * size, color=belly, alpha=0.85)

    for turn, height in ((-112, 58), (-76, 72), (-40, 68), (-6, 52)):  # fins
        p.stamp(
            "spike",
            head_x - 12 * size,
            head_y - 12 * size,
            height * size,
            p.gradient(light(fin), fin),
            turn=turn,
            stretch=1.3,
            outline=4,
        )
    p.shape("-38,4 -30,-28 4,-36 34,-22 58,-8 58,16 34,34 -12,34", color, at=head, size=size)
    p.shine(head_x - 10 * size, head_y - 24 * size, 14 * size, 5 * size, turn=-14, alpha=0.4)

    # The open mouth and the tongue.
    mouth_x = head_x + 32 * size
    p.oval(mouth_x, head_y + 16 * size, 13 * size, 14 * size, flat("#4a1029"), outline=3.5)
    p.oval(mouth_x, head_y + 23 * size, 7 * size, 4 * size, flat("#ff7d8c"), outline=0)

    eyes_x, eyes_y = head_x + 12 * size, head_y - 9 * size
    p.eyes(eyes_x, eyes_y, 13 * size, gap=32 * size, iris="#ffd45a", mood=mood, lid=color)


def tidespirit():
    """Draws a sea serpent that sings in three voices."""
    p = Creature("tidespirit", ink="#0d2450", style="cast", flare="#5aa8ff")
    skin, belly, fin = "#4a8fe8", SERPENT_BELLY, SERPENT_FIN

    p.part("tail", -84, -34, sway=Sway(6, phase=0.2))
    for turn in (-62, -22, 18):
        p.stamp("leaf", -58, -52, 58, p.gradient(light(fin), fin), turn=turn, stretch=1.1)
    p.rope("10,6 -34,2 -56,-22 -58,-52", width=24, color=dark(skin, 0.2))
    left = dark(skin, 0.18)
    serpent_head(p, "b", -46, -84, head=(-56, -104), size=0.86, color=left, mood="shut", phase=0.1)
    right = "#3fb4d8"
    serpent_head(p, "f", 50, -84, head=(62, -84), size=0.86, color=right, mood="calm", phase=0.7)

    p.part("body", 0, -50)
    p.shape("-102,36 -92,-16 -48,-54 10,-62 66,-48 100,-8 106,36 0,48", skin)
    p.shape("-34,42 -36,-10 12,-40 58,-12 62,40", flat(belly), outline=0, alpha=0.85)
    for y in (-8, 10, 28):  # the folds of the belly
        p.line(curve_points((-26, y), (14, y + 7), (54, y)), width=3, color="#7ab4e0")
    for x, y in ((-72, -6), (-56, -26), (-58, 14), (82, 4)):  # scales
        p.line(curve_points((x - 8, y), (x, y + 7), (x + 8, y)), width=3, color=light(skin, 0.5))
    serpent_head(p, "m", 6, -96, head=(4, -150), size=1.16, color=skin, mood="bold", phase=0.4)

    p.part("collar", 8, -104)
    for i in range(-3, 4):  # a necklace of pearls
        p.circle(i * 11, 8 - i * i * 1.3, 7 if i else 11, "#f4f0ff" if i else GOLD, outline=3)

    p.part("foam", 0, 0, of=None)
    # the foam in which the serpent swims
    p.shape(
        "-128,6! -122,-16 -102,-20! -84,-32 -62,-18! -36,-24 -16,-12! 14,-22 38,-12! 66,-28 "
        "90,-18! 116,-22 130,6! 0,14",
        p.gradient("#ffffff", "#8fe4ff"),
        outline=4,
    )

    for i, (x, y) in enumerate(((-128, -262), (132, -250), (176, -128))):  # notes
        p.part("orb%d" % i, x, y, of=None, sway=Sway(14, phase=0.3 * i, x=3, y=8))
        p.shape("4,8! 4,-26! 22,-16! 20,-8! 10,-13! 10,8!", flat("#fff3a8"), outline=3)
        p.oval(0, 9, 10, 8, flat("#fff3a8"), turn=-20, outline=3)

    p.add_flare("drops")
    p.frame_face(10, -180, size=360)
    return p.fit(300, 340)


def emberspirit():
    """Draws a crab with a volcano as its shell."""
    p = Creature("emberspirit", ink="#3a1020", style="strike", flare="#ff9d3c", height=-90)
    shell, rock = "#f0603c", "#6a4060"
    lava = p.gradient("#fff0a0", "#ff9a2e", "#f0502a")

    def claw(name, side, tone):
        """Draws an arm with a claw, on the left (-1) or right (1) side."""
        p.part(name, side * 84, -92, sway=Sway(-5 * side, phase=0.2))
        p.rope("0,0 34,6 52,-20", stretch=side, width=20, color=dark(tone, 0.15))
        p.shape("40,-52! 22,-76 30,-112! 46,-84 62,-66!", light(tone, 0.15), stretch=side)
        p.shape("34,-22 32,-54! 58,-68! 62,-96 52,-130! 92,-104 102,-56 80,-16", tone, stretch=side)
        p.line("78,-92! 84,-70! 74,-56! 80,-36!", stretch=side, width=4, color="#ffd45a")

    p.part("orbhalo", 0, -250, of=None, sway=Sway(3, phase=0.2))
    p.oval(0, 0, 96, 84, p.halo("#ffb03a", strength=0.7), outline=0)

    for name, side in (("legb", -1), ("legf", 1)):
        p.part(name, side * 60, -56, of=None)
        for reach in (84, 54, 22):
            # Each leg goes outwards to the knee, and from there down to a pointed foot.
            upper_edge = f"-8,-10! {reach - 10},-24! {reach + 12},10"
            foot = f"{reach + 8},56!"
            lower_edge = f"{reach - 8},14 {reach - 20},0! -8,14!"
            leg = f"{upper_edge} {foot} {lower_edge}"
            p.shape(leg, dark(shell, reach / 260), stretch=side)

    p.part("hair", -2, -236, sway=Sway(6, swings=2, phase=0.1))
    for x, height, turn in ((-22, 58, -26), (24, 62, 24), (0, 92, 0)):
        p.stamp(
            "flame", x, 6, height, lava, turn=turn, stretch=1.1, inner=flat("#fff6c8"), outline=4
        )

    p.part("body", 0, -80)
    # volcano
    p.shape(
        "-104,-24! -72,-84 -40,-158! -14,-150! 12,-160! 38,-154! 70,-86 104,-24!",
        p.gradient(light(rock, 0.2), dark(rock, 0.3)),
    )
    p.shape(
        "-40,-158! -14,-150! 12,-160! 38,-154! 50,-124 56,-92! 38,-108 28,-126! 16,-100 6,-128! "
        "-12,-112 -24,-130! -40,-96 -54,-88! -52,-124",
        lava,
        outline=3.5,
    )
    p.shape("-104,0 -84,-48 0,-70 84,-48 104,0 70,42 0,52 -70,42", shell)
    p.shape("-62,38 -40,16 8,10 56,16 70,36 4,48", flat("#ffd8a0"), outline=0, alpha=0.8)  # belly
    for x, y, turn in ((-92, -30, -60), (-68, -52, -34), (68, -52, 34), (92, -30, 60)):
        p.stamp("spike", x, y + 4, 26, GOLD, turn=turn, stretch=1.7, outline=3.5)

    p.part("eyes", 0, -80, pivot=(8, -26))
    p.eyes(8, -26, 23, gap=62, iris="#ffd45a", mood="bold", lid=shell)

    p.part("jaw", 0, -80, pivot=(8, 10))
    p.maw(8, 10, 62, 26, teeth=6)
    claw("tailclaw", -1, dark(shell, 0.08))
    claw("jawclaw", 1, shell)

    p.add_flare("claws")
    p.frame_face(0, -160, size=390)
    return p.fit(300, 370)


class Well(Creature):
    """A well that doesn't move, except for the stones that float above it."""

    def root(self, span, time):
        return Placement()

    def placement(self, part, span, time):
        if span == "idle":
            return self.idle(part, time)
        if not part.name.startswith(("stone", "orb")):
            return Placement()
        lift = math.sin(math.pi * time)
        return Placement(y=-30 * lift, width=1 + 0.1 * lift, height=1 + 0.1 * lift)


def well(link, tone, glow):
    """Draws a well with crystals floating above it."""
    p = Well(link, "#16203f", flare=glow)
    stone = "#8fa6bd"

    p.part("body", 0, -30)
    p.shape("-96,-30 -84,22 -50,34 50,34 84,22 96,-30", stone)  # wall
    # the arch in the wall
    p.shape("-60,28! -44,-4! 44,-4! 60,28! 0,36", dark(stone, 0.2), outline=4)
    p.oval(0, -34, 100, 26, light(stone, 0.3))  # the rim of the well
    p.oval(0, -35, 80, 17, p.glow(tone, edge=1), outline=4)  # glowing water
    for x in (-70, 0, 70):  # jewels
        p.circle(x, -4 if x else 8, 8, tone, outline=3.5)

    p.part("orbhalo", 0, -150, sway=Sway(2, phase=0.1))
    p.oval(0, 0, 92, 108, p.halo(glow, strength=0.75), outline=0)

    for i, (x, y, height, turn) in enumerate(
        (
            (-70, -120, 50, -16),
            (72, -132, 58, 14),
            (-44, -214, 34, -10),
            (52, -222, 30, 12),
            (0, -148, 118, 0),
        )
    ):
        p.part("stone%d" % i, x, y, sway=Sway(3, phase=0.2 * i, y=7))
        p.crystal(0, height * 0.42, height, tone if not turn else light(tone, 0.25), turn=turn)
        p.shape(
            "-17,0! 0,24! 17,0!",
            dark(tone, 0.3),
            at=(0, height * 0.42),
            size=height / 100,
            turn=turn,
        )

    p.add_flare("swirl")
    return p.fit(230, 230)


def make():
    for boss in (courtguardian(), tidespirit(), emberspirit()):
        pack(boss)
        save("swfs/pets/%s.svg" % boss.link, boss.clip(), ASSETS)
        save("images/pets/thumbnail/%s.svg" % boss.link, boss.head(480), ASSETS)
        save("images/pets/icon/%s.svg" % boss.link, boss.head(128, 0.8), ASSETS)
        # Only used in the staff's list of items.
        for size, pixels in (("thumbnail", 256), ("icon", 128)):
            save(
                "images/shard/%s/%s.svg" % (size, boss.link), boss.badge(pixels, "#ffb03a"), ASSETS
            )
    for link, tone, glow in (
        ("wellblue", "#4aa8ff", "#8fe4ff"),
        ("wellpurple", "#a862f0", "#dca4ff"),
        ("wellred", "#f04a5e", "#ff9a8c"),
    ):
        pack(well(link, tone, glow))
    save("swfs/guildZones/welllocked.svg", well("welllocked", "#7d8698", "#a9b2c4").clip(), ASSETS)


if __name__ == "__main__":
    make()
