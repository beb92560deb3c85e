"""Draws the places: battlefields, the world map, banners and the backgrounds of pages."""

import math
import random
from typing import NamedTuple

import figures
import pets_common
import pets_epic
import pets_legendary
import pets_rare
import pets_uncommon
from draw import Pen, corners, dark, flat, light, num, point, save
from icons import WHITE, Icon, chest, coin, emblem, shield, sword

INK = "#231540"


class Scene(Pen):
    """A landscape without outlines. It is paler in the distance, and has little detail where
    creatures stand."""

    def __init__(self, width, height, seed=1, ink=INK):
        super().__init__(ink, outline=0)
        self.width, self.height = width, height
        self.dice = random.Random(seed)

    def write(self, path, width=None, height=None, view=None):
        """Writes the picture in its own size, or in another one. `view` is the part that is
        visible, as "left top width height"."""
        picture = self.picture(
            width or self.width,
            height or self.height,
            view or "0 0 %d %d" % (self.width, self.height),
        )
        save("images/%s.svg" % path, picture)

    def write_battlefield(self, name):
        """Writes the middle of the picture as a battlefield. Its origin is in the centre."""
        picture = self.picture(810, 488, "-405 -244 810 488")
        # A clip is sharp at every size. It has a number of frames instead of a width and height.
        clip = picture.replace(' width="810" height="488"', ' data-frames="1"', 1)
        save("swfs/battle/%s.svg" % name, clip)

    # -- sky and ground ---------------------------------------------------------------------------

    def sky(self, *colors, to=None):
        """Fills the picture from the top to the y `to`, or to the bottom."""
        self.rect(0, 0, self.width, to or self.height, self.gradient(*colors))

    def ridge(self, y, wave, fill, step=90):
        """Draws hills over the whole width. `wave` is how much higher or lower they are than y, and
        `step` about how far apart."""
        points = []
        x = -step
        while x <= self.width + step:
            points.append(point(x, y + self.dice.uniform(-wave, wave)))
            x += step * self.dice.uniform(0.7, 1.3)
        bottom = corners((x, self.height), (-step, self.height))
        self.shape(" ".join(points) + " " + bottom, fill)

    def ground(self, y, near, far, wave=8):
        """Draws the ground, in one colour in the distance and another one near the viewer."""
        self.ridge(y, wave, self.gradient(far, near), step=140)

    def places(self, count, top, bottom):
        """Returns random places on the ground, from far to near, as (x, y, size). Nearer places
        have a larger size."""
        places = []
        for _ in range(count):
            x, y = self.dice.uniform(0, self.width), self.dice.uniform(top, bottom)
            places.append((x, y, 0.55 + 0.75 * (y - top) / (bottom - top)))
        return sorted(places, key=lambda place: place[1])

    def board(self, x, y, to_x, to_y, edges, **look):
        """Draws a line on a floor that leads towards the viewer. The line is cut off at the edges
        of the picture."""
        end = min(max(to_x, edges[0]), edges[1])
        if end != to_x:
            to_x, to_y = end, y + (to_y - y) * (end - x) / (to_x - x)
        self.line(corners((x, y), (to_x, to_y)), **look)

    # -- light and clouds -------------------------------------------------------------------------

    def gleam(self, x, y, radius, color, strength=0.8):
        self.circle(x, y, radius, self.halo(color, strength=strength), outline=0)

    def beams(self, x, color, alpha=0.16):
        """Draws beams of light that spread from the top."""
        for lean, width in ((-260, 90), (-90, 60), (60, 110), (240, 70)):
            left = x + lean
            right = left + width * 2
            beam = corners((x, -20), (x + 30, -20), (right, self.height), (left, self.height))
            self.shape(beam, self.gradient(color + "/0.9", color + "/0"), alpha=alpha)

    def cloud(self, x, y, size, fill=WHITE, alpha=0.85):
        self.shape(
            "-100,14 -96,-8 -62,-14 -54,-40 -14,-46 8,-62 44,-50 58,-24 92,-18 102,6 84,20 0,22",
            fill,
            at=(x, y),
            size=size / 100,
            alpha=alpha,
        )

    # -- plants -----------------------------------------------------------------------------------

    def tree(self, x, y, height, color):
        """Draws a tree with a round top."""
        scale = height / 100
        trunk = "-7,0! -5,-40 -16,-58! 0,-50 14,-62! 6,-40 9,0!"
        self.shape(trunk, flat("#6b4a3a"), at=(x, y), size=scale)
        for dx, dy, radius, tone in (
            (-20, -62, 22, dark(color, 0.14)),
            (20, -60, 22, dark(color, 0.2)),
            (0, -78, 27, color),
        ):
            self.oval(x + dx * scale, y + dy * scale, radius * scale, radius * scale * 0.9, tone)

    def pine(self, x, y, height, color):
        """Draws a fir tree."""
        place = {"at": (x, y), "size": height / 100}
        self.shape("-5,0! -5,-20! 5,-20! 5,0!", flat("#5a4036"), **place)  # trunk
        # Draw the lowest and darkest branches first.
        for width, top, shade in ((32, -52, 0.16), (26, -74, 0.08), (18, -98, 0)):
            bottom = top + 40
            triangle = corners((-width, bottom), (0, top), (width, bottom))
            branches = f"{triangle} 0,{bottom + 6}"  # their lower edge hangs down in the middle
            self.shape(branches, flat(dark(color, shade)), **place)

    def palm(self, x, y, height, lean=16):
        """Draws a palm tree. Its top is `lean` hundredths of its height to the right."""
        scale = height / 100
        trunk = "-6,0! 0,-40 %d,-84! %d,-84! 8,-40 8,0!" % (lean - 4, lean + 4)
        self.shape(trunk, flat("#9a6b46"), at=(x, y), size=scale)
        for i, turn in enumerate((-128, 124, -100, 96, -68, 62, -32, 26)):
            self.shape(
                "0,6! 14,-18 12,-44 -4,-62! 2,-40 0,-18",
                flat(("#3f9a62", "#58bc72")[i // 2 % 2]),
                at=(x + lean * scale, y - 84 * scale),
                size=scale,
                turn=turn,
                stretch=1 if turn > 0 else -1,  # all leaves bend down
            )
        for dx in (-5, 5):
            self.circle(x + (lean + dx) * scale, y - 80 * scale, 5 * scale, "#8a5a3a")  # coconuts

    def tuft(self, x, y, size, color):
        """Draws three blades of grass."""
        for turn in (-26, 0, 24):
            blade = "-4,0! -2,-16 2,-30! 5,-14 4,0!"
            self.shape(blade, flat(color), at=(x, y), size=size / 30, turn=turn)

    # -- isles ------------------------------------------------------------------------------------

    def isle(self, x, y, width, top, rock="#8a7088"):
        """Draws a floating isle. `top` is the colour of its ground."""
        place = {"at": (x, y), "size": width / 200}
        self.shape(
            "-100,0! -84,34 -62,40! -50,74 -36,62! -12,100 6,110! 26,64 44,78! 58,42 82,36! 100,0!",
            self.gradient(rock, dark(rock, 0.45)),
            **place,
        )
        for crack in ("-60,6! -50,44! -40,8!", "-10,8! 2,70! 16,8!", "46,8! 56,48! 66,6!"):
            self.shape(crack, flat(dark(rock, 0.3)), alpha=0.5, **place)
        self.shape(
            "-102,-2 -70,-20 0,-27 70,-20 102,-2 84,12 60,9 40,19 12,11 -12,20 -40,10 -66,18 "
            "-86,10",
            self.gradient(light(top, 0.35), top, dark(top, 0.15)),
            **place,
        )


def burst(s, x, y, radius, color, alpha=0.3, count=16):
    """Draws rays that spread from x, y."""
    for i in range(count):
        start, end = 2 * math.pi * i / count, 2 * math.pi * (i + 0.5) / count
        ray = corners(
            (x, y),
            (x + radius * math.cos(start), y + radius * math.sin(start)),
            (x + radius * math.cos(end), y + radius * math.sin(end)),
        )
        s.shape(ray, flat(color), outline=0, alpha=alpha)


def place(s, figure, x, y, size, *, flip=False, prefix="a"):
    """Puts a creature into a scene. If there are several, give each another `prefix`, so that the
    names of their gradients are different."""
    figure.parts = [part for part in figure.parts if part.name != "flare"]
    body = ""
    for part in figure.parts:
        body += '<g transform="translate(%s %s)">%s</g>' % (
            num(part.x),
            num(part.y),
            "".join(part.elements),
        )
    text = (
        figure.definitions()
        + '<g stroke-width="5" stroke-linejoin="round" stroke-linecap="round">%s</g>' % body
    )
    text = text.replace('id="g', 'id="%sg' % prefix).replace("url(#g", "url(#%sg" % prefix)

    width = -size if flip else size
    with s.group('transform="translate(%s %s) scale(%.3g %.3g)"' % (num(x), num(y), width, size)):
        s.raw(text)


# -- battlefields, except those of the campaign, which are drawn by hand --------------------------


def court(s):
    """Draws the court of a sunken palace."""
    s.sky("#0f3a6a", "#1f6a98", "#3aa8b0")
    s.gleam(550, 60, 420, "#b8fff0", 0.5)
    s.beams(540, "#d8fff0", 0.28)
    s.ridge(330, 30, flat("#1f6088"))

    for x, height in ((120, 250), (250, 210), (380, 190), (720, 190), (850, 210), (980, 250)):
        column(s, x, height, is_broken=x in (250, 980))
    gate(s)
    court_floor(s)

    for x, y, size in (
        (30, 470, 1),
        (1070, 470, 1.1),
        (-6, 700, 1.9),
        (70, 710, 1.3),
        (1110, 700, 2),
        (1020, 712, 1.3),
    ):
        seaweed(s, x, y, size)
    for _ in range(36):  # bubbles
        x, y = s.dice.uniform(0, 1100), s.dice.uniform(30, 640)
        radius = s.dice.uniform(3, 11)
        s.circle(x, y, radius, flat("#c8fff8"), alpha=0.22)
        s.circle(x - radius * 0.3, y - radius * 0.3, radius * 0.3, WHITE, alpha=0.6)


def column(s, x, height, *, is_broken):
    """Draws a fluted column, whose top may have broken off."""
    half = height * 0.11  # half its width
    left, right = int(x - half), int(x + half)
    ground = 414
    top = ground - height

    # A broken column is lower on the left.
    left_top = middle_top = top
    if is_broken:
        left_top, middle_top = top + 30, top + 8

    shaft = corners(
        (left, ground), (left, left_top), (x, middle_top), (right, top), (right, ground)
    )
    s.shape(shaft, s.gradient("#8fd0d0", "#3a7a98"))
    for share in (-0.45, 0.1, 0.6):
        groove = x + half * share
        s.line("%d,%d! %d,410!" % (groove, top + 26, groove), 3, "#2f6a88", alpha=0.6)

    s.rect(x - half * 1.4, 404, half * 2.8, 16, flat("#6ab0b8"), corner=3)  # foot
    if not is_broken:
        s.rect(x - half * 1.4, top - 12, half * 2.8, 16, flat("#a8e0d8"), corner=3)  # capital


def gate(s):
    """Draws the gate of the palace, with a throne in it."""
    roof = "330,230! 550,150! 770,230! 770,210! 550,128! 330,210!"
    s.shape(roof, s.gradient("#b8ece0", "#5aa0a8"))
    s.rect(330, 212, 440, 16, flat("#8fd0c8"))  # beam
    # The dark entrance, and the throne in it.
    s.shape("470,414! 478,290! 500,250 550,236 600,250 622,290! 630,414!", flat("#14405e"))

    s.gleam(550, 330, 90, "#7dfcff", 0.6)
    throne = "500,414! 506,330! 520,286! 550,270! 580,286! 594,330! 600,414!"
    s.shape(throne, s.gradient("#ffd870", "#b87a3a"))
    s.shape("518,396! 522,330! 550,306! 578,330! 582,396!", flat("#8a3a6a"))  # cushion
    s.star(550, 292, 12, flat("#7dfcff"), tips=4, inner=0.5)


def court_floor(s):
    """Draws a tiled floor with a carpet that leads to the gate."""
    s.ground(410, "#2a6a88", "#7ac8c0", wave=2)
    for i in range(7):  # the gaps between the tiles
        y = 424 + i * i * 6 + i * 8
        s.line(corners((0, y), (1100, y)), 2 + i * 0.5, "#2a6a88", alpha=0.5)
    for x in range(-600, 1701, 130):
        far_x = 550 + (x - 550) * 0.5
        edges = (-140, 1240)
        s.board(far_x, 414, x, 700, edges, width=2.4, color="#2a6a88", alpha=0.4)

    # carpet
    s.shape("476,414! 624,414! 790,700! 310,700!", s.gradient("#c04a7a", "#7a2a62"), alpha=0.75)
    s.line("484,414! 334,700!", 5, "#ffd870", alpha=0.8)  # the golden edges of the carpet
    s.line("616,414! 766,700!", 5, "#ffd870", alpha=0.8)


def seaweed(s, x, y, size):
    color = s.dice.choice(("#3fae7a", "#2f8f78", "#6ac06a"))
    for lean in (-12, 4, 16):
        s.shape(
            "-5,0! -14,-40 4,-70 -4,-116! 14,-70 2,-40 7,0!",
            flat(color),
            at=(x + lean * size, y),
            size=size,
            turn=lean * 0.6,
            alpha=0.9,
        )


def reef(s):
    """Draws a reef with a huge shell and the pipes of an organ."""
    s.sky("#2a2a86", "#3a62b8", "#58b8d0")
    s.gleam(550, 250, 400, "#e0c8ff", 0.6)
    s.beams(540, "#f0e8ff", 0.24)
    s.ridge(340, 34, flat("#3a58a8"), step=80)

    for side in (-1, 1):  # the pipes
        for i in range(6):
            x, height = 550 + side * (230 + i * 46), 250 - i * 26
            pipe = s.gradient("#f0d898", "#7a78a8")
            s.rect(x - 17, 420 - height, 34, height, pipe, corner=5)
            s.oval(x, 420 - height, 19, 7, flat("#5a4a88"))
            s.shape(corners((x - 9, 370), (x, 346), (x + 9, 370)), flat("#4a4488"))

    for i in (4, -4, 3, -3, 2, -2, 1, -1, 0):  # the ribs of the shell, from the outside
        s.shape(
            "0,0! -18,-70 -14,-94 0,-101 14,-94 18,-70",
            s.gradient("#f0d8ff", "#a884e8", "#6a58b8"),
            at=(550, 420),
            size=2.7 - 0.07 * abs(i),
            turn=i * 19,
            outline=3,
            ink="#6a54b0",
        )

    s.ground(410, "#3a5a9c", "#a4d0dc", wave=5)
    for x, y, size in s.places(30, 430, 690):  # ripples in the sand
        s.oval(x, y, 64 * size, 9 * size, flat("#e8f8ff"), alpha=0.12)
    for x, y, size in s.places(14, 410, 428):
        coral(s, x, y, size)
    for x, y, size in s.places(8, 450, 690):  # starfish
        s.star(x, y, 11 * size, flat("#ff9f8a"), inner=0.5, turn=x)
    for x, size in ((20, 2.6), (110, 1.7), (990, 1.8), (1080, 2.7)):
        coral(s, x, 710, size)
    for x, y, size in s.places(30, 30, 600):  # bubbles
        s.circle(x, y, 7 * size, flat("#e8f8ff"), alpha=0.22)


def coral(s, x, y, size):
    color = s.dice.choice(("#ff8fb0", "#ffb45a", "#c89aff", "#5adcc8"))
    for branch in ("0,0 0,-26 -3,-52", "0,-12 -16,-22 -21,-42", "0,-18 15,-28 18,-47"):
        s.line(branch, 9 * size, color, at=(x, y), size=size)


def battles():
    """Draws each battlefield as a picture and as a clip."""
    for name, draw in (("court", court), ("reef", reef)):
        s = Scene(1100, 700, seed=11)
        draw(s)
        s.write("battle/" + name)
        if name == "court":
            s.write("zones/thumbnail/guildzone1", 240, 240, "330 130 440 440")

        # Show only the lower middle, so that two teams have enough ground to stand on.
        picture = s.take()
        with s.group('transform="scale(0.88) translate(-550 -422)"'):
            s.raw(picture)
        s.write_battlefield(name)


# -- the world map --------------------------------------------------------------------------------


def verdant(s, x, y, width):
    """Draws an isle with woods, a village and a river that falls over its edge."""
    scale = width / 500
    isle = {"at": (x, y), "size": scale}
    s.isle(x, y, width, "#7fd05a", rock="#a08068")
    river = "60,-50 90,-20 70,4 96,26 92,52! 70,52! 74,28 50,6 66,-18 48,-44"
    s.shape(river, s.gradient("#c8f4ff", "#5ac0f0"), **isle)
    waterfall = "70,50! 92,50! 90,150 80,190 70,150"
    s.shape(waterfall, s.gradient("#c8f4ff", "#ffffff/0.1"), **isle)

    for plant, dx, dy, height in (
        (s.pine, -180, -14, 88),
        (s.pine, -140, -30, 110),
        (s.pine, -96, -16, 84),
        (s.tree, -30, -38, 104),
        (s.pine, 20, -40, 90),
        (s.tree, 130, -30, 104),
        (s.pine, 172, -14, 84),
    ):
        plant(x + dx * scale, y + dy * scale, height * scale, "#4fae54")

    for dx, dy, roof in ((-60, 10, "#e8604a"), (-4, 4, "#ffb03a"), (-110, 22, "#5a8ad0")):
        house = {"at": (x + dx * scale, y + dy * scale), "size": scale}
        s.shape("-18,0! -18,-22! 18,-22! 18,0!", flat("#fff0d0"), **house)
        s.shape("-24,-20! 0,-46! 24,-20!", flat(roof), **house)
        s.shape("-5,0! -5,-13 5,-13 5,0!", flat("#7a4a3a"), **house)  # door


def hollow(s, x, y, width):
    """Draws an isle with a volcano, from which lava runs over the edge."""
    scale = width / 500
    isle = {"at": (x, y), "size": scale}
    s.isle(x, y, width, "#b86a4a", rock="#5a3448")
    s.gleam(x, y - 150 * scale, 120 * scale, "#ff8a3a", 0.7)
    volcano = "-130,0! -70,-90! -34,-160! 30,-160! 66,-96! 130,0! 0,14"
    s.shape(volcano, s.gradient("#8a4a58", "#5a2a44"), **isle)

    crater = "-34,-160! 30,-160! 18,-110! 10,-124! 4,-40! -8,-110! -20,-80! -22,-130!"
    s.shape(crater, s.gradient("#fff0a0", "#ff8a2e"), **isle)
    stream = "-10,-44 14,-10 -6,12 30,40! 54,40! 18,8 34,-14 8,-44"
    s.shape(stream, s.gradient("#ffb03a", "#ff5a2e"), **isle)
    fall = "30,38! 56,38! 50,120 42,150 34,110"
    s.shape(fall, s.gradient("#ffb03a", "#ff5a2e/0.1"), **isle)
    s.cloud(x + 10 * scale, y - 196 * scale, 66 * scale, flat("#6a4458"), 0.7)

    for dx, dy, height in ((-170, 2, 66), (-150, -10, 90), (156, -8, 84), (182, 2, 58)):
        s.shape(
            "-18,0! -14,-50! 0,-100! 12,-50! 18,0!",  # a crag
            s.gradient("#a85a5a", "#5a2a44"),
            at=(x + dx * scale, y + dy * scale),
            size=height / 100 * scale,
        )


def lighthouse(s, x, y, scale):
    """Draws the lighthouse of an isle whose centre is x, y."""
    isle = {"at": (x, y), "size": scale}
    tower = "60,0! 66,-150! 114,-150! 120,0!"
    s.shape(tower, s.gradient("#ffffff", "#d8d8e8"), **isle)
    for top in (-116, -56):
        stripe = corners((63, top), (117, top), (118, top + 26), (62, top + 26))
        s.shape(stripe, flat("#e85a4a"), **isle)

    s.shape("62,-150! 118,-150! 110,-182! 70,-182!", flat("#ffe27a"), **isle)  # lamp
    s.gleam(x + 90 * scale, y - 166 * scale, 76 * scale, "#fff0a0", 0.8)
    s.shape("56,-180! 124,-180! 90,-214!", flat("#3a5ab0"), **isle)  # roof


def watch(s, x, y, width):
    """Draws an isle with a lighthouse, palm trees and a lagoon."""
    scale = width / 500
    isle = {"at": (x, y), "size": scale}
    s.isle(x, y, width, "#f0d898", rock="#7f92a8")
    lagoon = "-190,0 -120,-26 -20,-28 20,-6 -10,18 -60,10 -130,18"
    s.shape(lagoon, s.gradient("#8ff0f0", "#2fa0d8"), **isle)
    waterfall = "-90,12! -50,12! -54,110 -70,170 -86,110"
    s.shape(waterfall, s.gradient("#8ff0f0", "#ffffff/0.1"), **isle)

    lighthouse(s, x, y, scale)
    for dx, height, lean in ((170, 100, 14), (-176, 90, -12), (24, 74, 14)):
        s.palm(x + dx * scale, y - 8 * scale, height * scale, lean)
    s.shape("-130,-12! -70,-12! -80,4! -120,4!", flat("#a8643a"), **isle)  # boat
    s.shape("-98,-14! -98,-62! -66,-20!", WHITE, **isle)  # its sail


# The functions that draw the isles, in the order of the campaign.
ISLES = (verdant, hollow, watch)


def world():
    """Draws the thumbnails of the zones. The map itself and its storms are drawn by hand."""
    for number, isle in enumerate(ISLES, 1):
        s = Scene(240, 240)
        s.sky("#5a8ae0", "#ffe0d0")
        s.cloud(50, 50, 40, alpha=0.7)
        s.cloud(190, 80, 34, alpha=0.6)
        isle(s, 120, 138, 210)
        s.write("zones/thumbnail/zone%d" % number)

        # Pictures without the sky, for quests.
        for size, pixels in (("thumbnail", 384), ("icon", 128)):
            s = Scene(240, 240)
            isle(s, 120, 104, 204)
            s.write("jobs/%s/zone%d" % (size, number), pixels, pixels)

    s = Scene(240, 240)
    s.sky("#5a8ae0", "#ffe0d0")
    hollow(s, 120, 86, 110)
    verdant(s, 66, 160, 110)
    watch(s, 176, 162, 110)
    s.write("zones/thumbnail/world")


# -- pictures for conversations -------------------------------------------------------------------


def talks():
    """Draws whole figures for conversations."""
    for pet in (
        pets_epic.bramblord,
        pets_epic.blazewarden,
        pets_epic.tidesage,
        pets_legendary.voidmaw,
        figures.courtguardian,
    ):
        figure = pet()
        extent = figure.extent()
        size = min(372 / (extent.right - extent.left), 372 / -extent.top)
        s = Scene(400, 400)
        place(s, figure, 200 - (extent.left + extent.right) / 2 * size, 390, size)
        s.write("dialog/" + figure.link, 800, 800)

    s = Scene(400, 400, ink="#2a1a3c")
    s.outline = 6
    guide(s)
    s.write("dialog/guide", 800, 800)


def guide(s):
    """Draws the guide who helps new players, down to the waist."""
    coat, hair, skin, scarf = "#2f9a8a", "#e8743a", "#ffd0a4", "#ffc23c"
    # The coat, the shirt below it, and two rows of buttons.
    s.shape("96,420! 92,330 120,282 170,262 230,260 282,280 314,330 316,420!", coat)
    s.shape("176,262! 222,262! 232,420! 166,420!", "#fff0d8")
    s.line("166,270 158,420", 6)
    s.line("234,270 246,420", 6)
    for y in (318, 360):
        s.circle(148, y, 7, scarf, outline=4)
        s.circle(262, y, 7, scarf, outline=4)

    guide_head(s, coat, hair, skin, scarf)

    # The scarf, its loose end, and the sleeve in front of the body.
    s.shape("126,262 200,246 276,262 290,284 240,296 160,296 112,284", scarf)
    s.shape("236,288! 292,292 318,350! 286,342 274,364! 248,330", scarf)
    s.shape("84,330 60,372 90,420! 128,420! 116,350", coat)


def guide_head(s, cap, hair, skin, brim):
    """Draws the guide's head, with a paw on the cap."""
    back_hair = (
        "90,190 76,110 130,52 206,42 282,66 312,130 304,214 330,262 290,270 250,262 150,268 "
        "96,276 70,258"
    )
    s.shape(back_hair, hair)
    s.shape("122,150 130,96 200,80 268,100 286,156 276,214 238,248 200,254 156,240 128,202", skin)
    fringe = (
        "112,166 104,104 150,62 220,58 280,84 298,140! 270,116 246,104! 236,128 204,120! 186,140 "
        "158,134! 138,150 124,176!"
    )
    s.shape(fringe, hair)

    s.shape("84,122! 92,66 150,22 216,18 284,44 316,104! 286,92 200,78 120,94!", cap)
    s.shape("82,124 120,92 200,76 288,92 326,108 300,122 200,102 118,118", brim)
    with s.group('transform="translate(214 52)"'):  # paw
        s.oval(0, 8, 13, 10, WHITE, outline=4)
        for x, y in ((-15, -6), (-5, -15), (7, -15), (17, -6)):
            s.oval(x, y, 5, 6, WHITE, outline=3)

    s.eyes(214, 178, 25, gap=74, iris="#2f8a5a", mood="kind", lid=skin)
    s.line("162,142 178,134 196,138", 7)  # eyebrows
    s.line("236,138 252,133 264,140", 7)
    s.line("216,200 222,206 214,209", 5)  # nose
    s.shape("194,220! 218,226 244,217! 238,238 218,244 202,236", flat("#8a2a3a"), outline=5)
    s.oval(220, 238, 12, 5, flat("#ff8a8a"), outline=0)  # tongue
    for x in (156, 262):
        s.oval(x, 212, 16, 9, s.halo("#ff6f6f", strength=0.7), outline=0)


# -- tiles and banners of the shop ----------------------------------------------------------------


def tiles():
    """Draws the backgrounds of the summons and grab bags."""
    for name, top, middle, bottom in (
        ("tilecommonsummon", "#8fd0ff", "#3a7ad0", "#24407e"),
        ("tileroyalsummon", "#ffe08a", "#e8803a", "#8a2a5a"),
        ("GrabbagBG1", "#b8f0a0", "#4aa86a", "#1f5a5e"),
        ("GrabbagBG2", "#d8b0ff", "#8a4ad0", "#3a1f7a"),
        ("GrabbagBG3", "#ffb0b8", "#d84a6a", "#6a1f5a"),
    ):
        s = Scene(280, 400, seed=9)
        s.sky(top, middle, bottom)
        burst(s, 140, 180, 360, "#ffffff", 0.12)
        s.gleam(140, 180, 150, "#ffffff", 0.55)

        # The platform on which the prize stands.
        s.oval(140, 306, 104, 22, flat(dark(bottom, 0.3)), alpha=0.5)
        s.oval(140, 298, 92, 18, s.gradient(light(top, 0.3), middle))

        for _ in range(14):
            x, y = s.dice.uniform(14, 266), s.dice.uniform(14, 380)
            s.star(x, y, s.dice.uniform(4, 10), WHITE, tips=4, inner=0.34, alpha=0.7)
        if name == "tileroyalsummon":
            curtains(s)
        s.write("grabbag/background/" + name)


def curtains(s):
    for x, side in ((0, 1), (280, -1)):
        curtain = "0,0! 60,0! 40,80 54,180 16,290 0,300!"
        s.shape(curtain, s.gradient("#d8404a", "#8a1f4a"), at=(x, 0), stretch=side)
        s.line("60,0 40,80 54,180 16,290", 5, "#ffc23c", at=(x, 0), stretch=side)


class Offer(NamedTuple):
    """The banner of an offer: two pets with a chest between them."""

    name: str
    sky: tuple
    left: object  # the function that draws the pet
    left_size: float
    right: object
    right_size: float
    chest: str
    edge: str
    lock: str


OFFERS = (
    Offer(
        "sale1",
        sky=("#7a4ae0", "#d84aa0", "#ff9a5a"),
        left=pets_legendary.aurorix,
        left_size=0.72,
        right=pets_legendary.titanbloom,
        right_size=0.68,
        chest="#ffc23c",
        edge="#e0483e",
        lock="#7fe0ff",
    ),
    Offer(
        "sale2",
        sky=("#2a8ad0", "#5ad0c8", "#c8f08a"),
        left=pets_common.mossback,
        left_size=0.68,
        right=pets_uncommon.cogsnout,
        right_size=0.68,
        chest="#a8683a",
        edge="#5aa832",
        lock="#ffc23c",
    ),
    Offer(
        "starter1",
        sky=("#3a3ab8", "#8a5ae8", "#ffb0d8"),
        left=pets_rare.fernfox,
        left_size=0.7,
        right=pets_rare.hushowl,
        right_size=0.7,
        chest="#7a8ae8",
        edge="#ffc23c",
        lock="#ff7a9a",
    ),
)


def banners():
    """Draws the banners of the offers."""
    for offer in OFFERS:
        s = Scene(600, 285, seed=4)
        s.sky(*offer.sky)
        burst(s, 300, 170, 420, "#fff0b0", 0.2, count=20)
        s.gleam(300, 150, 210, "#fff6c8", 0.8)
        place(s, offer.left(), 130, 262, offer.left_size, prefix="a")
        place(s, offer.right(), 474, 262, offer.right_size, flip=True, prefix="b")

        s.outline = 5
        with s.group('transform="translate(300 178) scale(1.3)"'):
            chest(s, offer.chest, offer.edge, lock=offer.lock)
        for x, y in ((232, 244), (368, 246), (300, 256), (262, 258), (338, 260)):
            coin(s, x, y, 15)
        s.write("shop/banners/" + offer.name)


def ribbons():
    """Draws ribbons with a light background for a caption."""
    for name, color in (("red", "#e8443e"), ("blue", "#3a7ae8")):
        s = Scene(280, 60)
        s.outline = 4
        # The two ends of the ribbon.
        s.shape("4,14! 40,14! 40,56! 4,56! 18,35!", color)
        s.shape("276,14! 240,14! 240,56! 276,56! 262,35!", color)
        s.shape("26,5! 254,5! 254,46! 26,46!", s.gradient("#fffbe8", "#ffe3a0"))
        s.write("shop/banners/ribbon/" + name)


# -- seasons --------------------------------------------------------------------------------------


class Season(NamedTuple):
    """The colours of the village in a season."""

    name: str
    has_snow: bool
    sky: tuple
    isle: str
    hills: str
    pines: str
    far_ground: str
    near_ground: str
    square: str
    grass: str


SEASONS = (
    Season(
        "normal",
        has_snow=False,
        sky=("#3a62c8", "#8fc0f0", "#ffe6c0"),
        isle="#a8dcb0",
        hills="#9ad8a0",
        pines="#5fb07a",
        far_ground="#b8e07a",
        near_ground="#6fb84f",
        square="#f0d8a0",
        grass="#5aa844",
    ),
    Season(
        "winter",
        has_snow=True,
        sky=("#2a3a7a", "#6a8ad0", "#d8e4ff"),
        isle="#eef6ff",
        hills="#b8cce8",
        pines="#c8dcf0",
        far_ground="#eef6ff",
        near_ground="#b0c8e8",
        square="#d0e0f4",
        grass="#ffffff",
    ),
)


def village(s, season):
    """Draws the square where festivals are held."""
    s.sky(*season.sky, to=330)
    s.gleam(620, 110, 150, "#fff6d0", 0.8)
    s.circle(620, 110, 34, flat("#fffbe6"))  # sun
    for x, y, size in ((130, 80, 80), (400, 60, 70), (760, 150, 60)):
        s.cloud(x, y, size, alpha=0.7)
    s.isle(250, 150, 110, season.isle, rock="#9aa8cc")

    s.ridge(268, 18, flat(season.hills), step=100)
    for x in range(0, 820, 48):
        s.pine(x, 306 + s.dice.uniform(-8, 8), s.dice.uniform(70, 110), season.pines)
    s.ground(300, season.near_ground, season.far_ground, wave=6)
    square = "330,306 470,302 560,400 700,490! 100,490! 240,400"
    s.shape(square, flat(season.square), alpha=0.8)

    for x, y, size, color in (
        (110, 372, 1.25, "#e8504a"),
        (262, 332, 0.86, "#4a8ae0"),
        (540, 332, 0.86, "#ffb03a"),
        (694, 372, 1.25, "#8a5ae0"),
    ):
        tent(s, x, y, size, color, season.has_snow)
    pennants(s)
    for x, y, size in s.places(26, 330, 470):
        s.tuft(x, y, 18 * size, season.grass)
    if season.has_snow:
        for _ in range(70):
            x, y = s.dice.uniform(0, 800), s.dice.uniform(0, 480)
            s.circle(x, y, s.dice.uniform(1.5, 4.5), WHITE, alpha=0.85)


def tent(s, x, y, size, color, has_snow):
    """Draws a striped tent."""
    tent = {"at": (x, y), "size": size}
    s.shape("-54,0! -48,-56! 48,-56! 54,0!", flat("#fff0dc"), **tent)
    for i in range(-2, 3):
        bottom, top = i * 22, i * 20
        stripe = corners((bottom - 5, 0), (top - 5, -56), (top + 5, -56), (bottom + 5, 0))
        s.shape(stripe, flat(color), **tent)
    roof = "-62,-52! 0,-112! 62,-52! 42,-44 20,-52! 0,-44 -20,-52! -42,-44"
    s.shape(roof, s.gradient(light(color, 0.3), color, dark(color, 0.2)), **tent)
    s.shape("-12,0! -12,-34 12,-34 12,0!", flat("#4a2a48"), **tent)  # entrance
    if has_snow:
        s.shape("-44,-70! 0,-113! 44,-70! 28,-76 14,-68 0,-78 -14,-68 -28,-76", WHITE, **tent)


def pennants(s):
    """Draws two lines of pennants that hang from masts every 400 units."""
    colors = ("#ff6a5a", "#ffd84a", "#6ac0ff", "#8fe07a")
    for y, sag in ((232, 44), (258, 40)):
        for i in range(21):
            x, top = i * 40, y + sag * math.sin(math.pi * (i % 10) / 10)
            pennant = corners((x - 12, top), (x + 12, top), (x, top + 24))
            s.shape(pennant, flat(colors[i % 4]))


def homepage(season):
    """Draws the background of the home page. It is a clip, because its clouds move."""
    s = Scene(800, 480, seed=6)
    village(s, season)
    background = s.take()
    s.cloud(0, 0, 90, alpha=0.8)
    near_cloud = s.take()
    s.cloud(0, 0, 60, alpha=0.7)
    far_cloud = s.take()

    # The clouds drift in opposite directions, and are back after 300 frames.
    clip = (
        '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 800 480" data-frames="300" '
        'data-labels="idle:1">'
        f"{s.definitions()}{background}"
        '<g id="cloudnear" transform="translate(160 130)" '
        f'data-keys="1 x=0; 150 x=90; 300 x=0">{near_cloud}</g>'
        '<g id="cloudfar" transform="translate(560 60)" '
        f'data-keys="1 x=0; 150 x=-70; 300 x=0">{far_cloud}</g>'
        "</svg>\n"
    )
    save("images/seasonal/%s/homepage.svg" % season.name, clip)


def story_card(s):
    verdant(s, 0, 0, 190)


def guild_card(s):
    shield(s, 0, 0, size=1.05, color="#4a6ae0")
    emblem(s, "mundane", 0, 0, size=0.9)


def event_card(s):
    sword(s, -26, 30, size=1.2, turn=42)
    sword(s, 26, 30, size=1.2, turn=-42)
    s.star(0, -54, 20, "#ffc23c")


def market_card(s):
    chest(s, "#b0703c", "#ffc23c")


def cards(season):
    """Draws the cards that lead to the main pages."""
    for name, draw, color in (
        ("story", story_card, "#5aa8f0"),
        ("guild", guild_card, "#4a8ad0"),
        ("event", event_card, "#e8803a"),
        ("market", market_card, "#a86ad8"),
    ):
        s = Scene(300, 180, seed=8)
        if season.has_snow:
            s.sky(light(color, 0.65), "#8aa8e0", "#5a78c0")
        else:
            s.sky(light(color, 0.55), color, dark(color, 0.35))
        burst(s, 150, 96, 220, "#ffffff", 0.12)
        s.ridge(142, 5, flat("#f4faff" if season.has_snow else "#6fbf52"), step=60)
        s.oval(150, 150, 76, 9, flat("#1a1040"), alpha=0.25)

        if name != "story":  # an isle has no outlines
            s.outline = 5
        with s.group('transform="translate(150 92)"'):
            draw(s)

        if season.has_snow:
            for _ in range(26):
                x, y = s.dice.uniform(0, 300), s.dice.uniform(0, 180)
                s.circle(x, y, s.dice.uniform(1.5, 4), WHITE, outline=0, alpha=0.9)
        s.write("seasonal/%s/%s" % (season.name, name))


# -- the icon of the game -------------------------------------------------------------------------


def emblem_of_game():
    """Draws the icon of the game, with a pet on a blue square."""
    s = Icon()
    s.rect(-62, -62, 124, 124, s.gradient("#5ac0ff", "#5a5ae0", "#3a1f8a"), corner=26)
    s.raw(
        '<clipPath id="round"><rect x="-59" y="-59" width="118" height="118" rx="23"/></clipPath>'
    )
    with s.group('clip-path="url(#round)"'):
        burst(s, 0, 10, 90, "#ffffff", 0.16)
        place(s, pets_common.cindercub(), -5, 104, 0.6)
    s.rect(-60, -60, 120, 120, corner=24, outline=4, ink="#ffc84a")
    save("../Icon.svg", s.picture(512, 512, "-64 -64 128 128"))


def make():
    battles()
    world()
    talks()
    tiles()
    banners()
    ribbons()
    for season in SEASONS:
        cards(season)
        homepage(season)
    emblem_of_game()


if __name__ == "__main__":
    make()
