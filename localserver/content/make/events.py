"""Draws the events: the backgrounds of their battles, their cards, and the page behind the cards.

The backgrounds are larger than most screens, and a long phone shows only the middle 370 units of
their height."""

import math
from contextlib import contextmanager
from typing import NamedTuple

import pets_epic
import pets_legendary
import pets_rare
from draw import STAMPS, corners, curve_points, dark, flat, light, mix
from icons import WHITE, chest, emblem, shield, sword
from scenes import Scene, burst, place

LEFT, TOP, RIGHT, BOTTOM = -640, -360, 640, 360
WIDTH, HEIGHT = RIGHT - LEFT, BOTTOM - TOP

GOLD, WOOD, CREAM = "#ffc23c", "#b9793f", "#fff3dc"
FLAGS = ("#f0503f", "#ffd34a", "#3d9bf2", CREAM)
CLOTHES = ("#ff9a7a", "#ffd070", "#8fd0f0", "#c8a0f0", "#a8e08a")


def scene():
    return Scene(WIDTH, HEIGHT, seed=5, ink="#2a1740")


# -- things that several places have --------------------------------------------------------------


@contextmanager
def inked(s, x=0, y=0, size=1, turn=0):
    """Prepares the pen for functions of icons.py, which expect an outline."""
    s.outline = 4
    transform = "translate(%s %s) scale(%s) rotate(%s)" % (x, y, size, turn)
    with s.group('stroke-width="4" transform="%s"' % transform):
        yield
    s.outline = 0


def shaded(s, color):
    """Returns a gradient for the front of something that is lit from above."""
    return s.gradient(light(color, 0.28), color, dark(color, 0.25))


def block(s, x, y, width, height, color, *, corner=3, turn=0):
    """Draws a beam, a stone or a wall."""
    edge = dark(color, 0.7)
    fill = shaded(s, color)
    s.rect(x, y, width, height, fill, corner=corner, turn=turn, outline=2.2, ink=edge)


def solid(s, points, color, **options):
    """Draws a shape with a thin outline. The options are those of shape()."""
    s.shape(points, shaded(s, color), outline=2.2, ink=dark(color, 0.7), **options)


def band(s, top, bottom, *colors):
    """Fills the picture between two heights."""
    s.rect(LEFT, top, WIDTH, bottom - top, s.gradient(*colors))


def stars(s, count, lowest):
    """Draws a night sky. No star is lower than `lowest`."""
    for _ in range(count):
        x, y = s.dice.uniform(LEFT, RIGHT), s.dice.uniform(TOP, lowest)
        s.star(x, y, s.dice.uniform(1.5, 4), flat(CREAM), tips=4, inner=0.4)


def bunting(s, x, to_x, y, *, sag):
    """Draws a line of pennants that hangs from two points at the height y."""

    def spot(share):
        return x + (to_x - x) * share, y + 4 * sag * share * (1 - share)

    s.line(curve_points(*(spot(i / 6) for i in range(7))), 2, "#4a2a20")
    count = int(abs(to_x - x) / 26)
    for i in range(count):
        left, right = spot((i + 0.12) / count), spot((i + 0.88) / count)
        tip = (left[0] + right[0]) / 2, (left[1] + right[1]) / 2 + 21
        solid(s, corners(left, right, tip), FLAGS[i % len(FLAGS)])


def fire(s, x, y, size, color="#ff8a2e"):
    """Draws a burning bowl on a stand."""
    s.gleam(x, y - 18 * size, 80 * size, color, 0.6)
    flame = s.gradient(light(color, 0.8), color, dark(color, 0.1))
    s.shape(STAMPS["flame"], flame, at=(x, y), size=0.42 * size)
    bowl = "-17,-4! 17,-4! 9,10! 4,12! 4,26! -4,26! -4,12! -9,10!"
    solid(s, bowl, "#6a5a7a", at=(x, y), size=size)


def barrel(s, x, y, size):
    solid(s, "-20,0! -25,-26 -20,-52! 20,-52! 25,-26 20,0!", WOOD, at=(x, y), size=size)
    for dy in (-12, -40):
        hoop = curve_points((-23, dy), (0, dy + 3), (23, dy))
        s.line(hoop, 4 * size, "#4a4058", at=(x, y), size=size)
    lid = flat(light(WOOD, 0.35))
    s.oval(x, y - 52 * size, 20 * size, 5 * size, lid, outline=2, ink=dark(WOOD, 0.7))


def ring(s, color, inner, ink):
    """Draws the ground on which the teams stand. `inner` is the colour of its decorations."""
    s.oval(0, 68, 408, 112, flat(dark(color, 0.35)), outline=2.5, ink=ink)  # the side of the stones
    # the top of the stones
    s.oval(0, 62, 404, 106, s.gradient(light(color, 0.16), color), outline=2.5, ink=ink)
    for i in range(28):  # the gaps between the stones of its edge
        cos, sin = math.cos(i * math.pi / 14), math.sin(i * math.pi / 14)
        gap = curve_points((404 * cos, 62 + 106 * sin), (366 * cos, 60 + 91 * sin))
        s.line(gap, 1.8, ink, alpha=0.5)
    # the ground inside
    s.oval(0, 60, 366, 91, flat(light(color, 0.2)), outline=2, ink=dark(color, 0.35))
    s.oval(0, 60, 250, 60, outline=4, ink=inner, alpha=0.45)
    star = "0,26! 30,52! 140,60! 30,68! 0,94! -30,68! -140,60! -30,52!"
    s.shape(star, flat(inner), alpha=0.3)


def crowd(s, top, rows, stone, shade, left=CLOTHES, right=CLOTHES):
    """Draws rows of spectators. `left` and `right` are the colours of their clothes, which `shade`
    darkens."""
    for row in range(rows):
        y = top + 27 * row
        for x in range(LEFT + row % 2 * 12, RIGHT + 1, 24):  # every second row is shifted
            tone = mix(s.dice.choice(left if x < 0 else right), shade, 0.35)
            bob = s.dice.uniform(-3, 2)
            s.oval(x, y + 8 + bob, 10, 11, flat(dark(tone, 0.18)))
            s.circle(x, y - 6 + bob, 6.5, flat(tone))
        block(s, LEFT, y + 10, WIDTH, 19, stone)


def trophy(s, x, y):
    """Draws a golden cup with a star."""
    for side in (-1, 1):
        handle = "30,-96 58,-94 54,-62 22,-46"
        s.rope(handle, 7, GOLD, outline=2.5, at=(x, y), stretch=side)
    cup = "-40,-110! 40,-110! 34,-64 8,-38! 8,-22! 26,-14! -26,-14! -8,-22! -8,-38! -34,-64"
    solid(s, cup, GOLD, at=(x, y))
    block(s, x - 34, y - 15, 68, 22, "#7a3a5a")  # base
    s.star(x, y - 78, 19, WHITE)


def crossed(s):
    """Draws two crossed swords."""
    with inked(s, 0, -100, 0.8):
        s.star(0, 0, 70, s.gradient("#fff6b0", "#ffb02e", "#ff6a2e"), tips=9, inner=0.56)
        sword(s, -26, 30, size=1.25, turn=42)
        sword(s, 26, 30, size=1.25, turn=-42)


def crests(s):
    """Draws the shields of two guilds below a crown."""
    for x, color, element in ((-27, "#3d7af0", "mystic"), (27, "#e8453a", "martial")):
        with inked(s, x - 6, -92, 0.68, turn=x / 2):
            shield(s, 0, 0, color=color)
            emblem(s, element, 0, 0, size=0.8)
    crown = "-30,0! -38,-36! -16,-20! 0,-44! 16,-20! 38,-36! 30,0!"
    solid(s, crown, GOLD, at=(-6, -132), size=0.9)


# -- the gauntlet ---------------------------------------------------------------------------------


def skyship(s):
    """Draws the gauntlet, on the deck of a flying ship."""
    band(s, TOP, 0, "#2f6fe0", "#3f8cec", "#8fd4f8", "#fff0d0")
    s.gleam(0, -150, 220, "#fff6c0", 0.7)
    for x, y, width in ((-110, -150, 70), (120, -172, 52), (470, -170, 110)):
        s.isle(x, y, width, "#8fdc8e", rock="#a898c0")
        s.tree(x, y - width * 0.06, width * 0.36, "#6fc878")
    for x in range(LEFT, 700, 110):
        y, size = -78 + s.dice.uniform(-12, 8), s.dice.uniform(70, 100)
        s.cloud(x, y, size, s.gradient("#ffffff", "#f0dcf4"), 1)

    sail(s, -275, "#3d9bf2")
    sail(s, 275, "#f0503f")
    bunting(s, -160, 160, -234, sag=26)
    deck(s)
    railing(s)

    # The markings on the deck, between which the teams stand.
    s.oval(0, 64, 390, 98, flat("#ffe9b8"), alpha=0.26)
    s.oval(0, 64, 390, 98, outline=6, ink=CREAM, alpha=0.6)
    s.oval(0, 64, 250, 60, outline=3, ink=CREAM, alpha=0.6)
    star = "0,26! 30,56! 150,64! 30,72! 0,102! -30,72! -150,64! -30,56!"
    s.shape(star, flat(CREAM), alpha=0.4)

    for x, y, size in (
        (-388, -18, 0.8),
        (-350, -28, 0.66),
        (386, -20, 0.8),
        (-400, 246, 1.4),
        (404, 250, 1.5),
    ):
        barrel(s, x, y, size)


def sail(s, x, color):
    """Draws a mast with a striped sail."""
    block(s, x - 9, TOP, 18, 330, WOOD)
    top, middle, bottom = -232, -180, -122
    wind = 13  # how far the wind blows the middle of the sail to the right
    for i in range(6):
        left = x - 108 + 36 * i
        right = left + 36
        upper_edge = f"{left},{top}! {right},{top}!"
        right_edge = f"{right + wind},{middle}"
        lower_edge = f"{right},{bottom}! {left},{bottom}!"
        left_edge = f"{left + wind},{middle}"
        stripe = f"{upper_edge} {right_edge} {lower_edge} {left_edge}"
        s.shape(stripe, shaded(s, CREAM if i % 2 else color), outline=1.6, ink="#4a2a40")
    for y in (-240, -126):  # the yards above and below the sail
        block(s, x - 120, y, 240, 10, WOOD, corner=5)
    s.circle(x + 8, -178, 27, shaded(s, GOLD), outline=2.2, ink="#5a3210")  # the emblem on the sail
    s.star(x + 8, -177, 19, WHITE)


def deck(s):
    """Draws planks that lead towards the viewer."""
    band(s, -50, BOTTOM, "#d9a05e", "#b9793f", "#7a4630")
    far, near = 0.52, 1.25  # how wide the planks are at the far and the near end
    for x in range(-1500, 1501, 75):
        if abs(x * far) < RIGHT:
            edges = (LEFT, RIGHT)
            s.board(x * far, -50, x * near, BOTTOM, edges, width=2, color="#6a3a24", alpha=0.55)

        # The end of a plank.
        y = s.dice.uniform(-30, 240)
        scale = far + 0.73 * (y + 50) / 410
        if abs(x * scale) < RIGHT:
            s.line(corners((x * scale, y), ((x + 75) * scale, y)), 2, "#6a3a24", alpha=0.45)


def railing(s):
    """Draws the railing at the far side of the deck, with shields on it."""
    for x in range(LEFT, RIGHT + 1, 32):
        block(s, x - 5, -88, 10, 40, "#c98a4a")
    block(s, LEFT, -96, WIDTH, 13, "#8a4a34")
    block(s, LEFT, -54, WIDTH, 11, "#8a4a34")
    for i, x in enumerate(range(-540, 541, 120)):  # shields
        s.circle(x, -70, 19, FLAGS[i % 3], outline=2.4, ink="#3a1c20")
        s.circle(x, -70, 6, "#e8e0f0", outline=1.6, ink="#3a1c20")


# -- the battle of the titans ---------------------------------------------------------------------


def summit(s):
    """Draws the battle of the titans, in a storm between ancient stone giants."""
    storm(s)
    portal(s)
    band(s, -48, BOTTOM, "#4a3a80", "#241848")
    for x in (-300, 300):
        # Shrink the giant towards its base. Without the shift, it would also move towards 0,0.
        with s.group('transform="translate(%s -9.5) scale(.72)"' % (0.28 * x)):
            giant(s, x)
    ring(s, "#7c6cb0", "#9ffcff", "#1e1440")
    for x, y, size in ((-150, -62, 0.8), (150, -62, 0.8), (-372, 206, 1.4), (372, 206, 1.4)):
        fire(s, x, y, size, "#3ad0ff")


def storm(s):
    """Draws clouds, lightning and mountains."""
    band(s, TOP, 0, "#140c3a", "#2c1c66", "#6a3aa0", "#f08ab0")
    s.gleam(0, -120, 260, "#7dfcff", 0.4)
    for x, y, size in (
        (-330, -226, 150),
        (-80, -246, 130),
        (170, -236, 150),
        (420, -216, 140),
        (-560, -200, 130),
    ):
        s.cloud(x, y, size, s.gradient("#2a1c5e", "#553a94"), 0.95)
    for x, side in ((-128, 1), (142, -1)):  # lightning
        s.gleam(x, -160, 80, "#b8fff8", 0.5)
        lightning = "0,0! -16,46! 2,42! -14,92! 0,88! -12,140! 26,70! 10,74! 26,26! 10,30! 22,0!"
        white, edge = flat("#f0ffff"), "#7dfcff"
        s.shape(lightning, white, at=(x, -224), stretch=side, outline=2, ink=edge)
    for x in range(LEFT, 700, 130):
        top = s.dice.uniform(-135, -95)
        mountain = "%d,-30! %d,%d! %d,-30!" % (x - 110, x, top, x + 110)
        s.shape(mountain, s.gradient("#7a5ab4", "#3c2a78"))


def portal(s):
    """Draws a glowing ring of stone in the background."""
    s.circle(0, -104, 64, outline=24, ink="#1e1440")
    s.circle(0, -104, 64, outline=19, ink="#8a7cc0")
    s.circle(0, -104, 53, s.glow("#4ae0ff", edge=0.9))
    for i in range(10):
        angle = i * math.pi / 5
        x, y = 64 * math.cos(angle), -104 + 64 * math.sin(angle)
        s.star(x, y, 6, flat("#b8fff8"), tips=4, inner=0.5)


def giant(s, x):
    """Draws a stone giant who leans on a sword."""
    stone = "#8072b4"
    chest = "-104,0! -112,-84! -70,-122! 70,-122! 112,-84! 104,0!"
    solid(s, chest, dark(stone, 0.15), at=(x, -34))
    for dx in (-84, 84):
        shoulder = "-36,14! -30,-26! 0,-38! 30,-26! 36,14!"
        solid(s, shoulder, stone, at=(x + dx, -130))
    crowned_head = "-40,0! -48,-54! -62,-96! -26,-78! 0,-100! 26,-78! 62,-96! 48,-54! 40,0! 0,16!"
    solid(s, crowned_head, stone, at=(x, -140))
    for side in (-1, 1):
        s.gleam(x + 20 * side, -176, 26, "#7dfcff", 0.9)
        s.shape("7,4! 34,-8! 30,7!", flat("#e0ffff"), at=(x, -178), stretch=side)  # eye
    s.line("-16,0! 0,-4! 16,0!", 3, "#2a1c50", at=(x, -146))  # mouth

    # The blade, the hilt and the hands of the sword, and the wall in front of it.
    block(s, x - 11, -104, 22, 76, "#b8b0dc")
    block(s, x - 42, -108, 84, 12, "#c8a05a")
    block(s, x - 26, -126, 52, 22, stone, corner=9)
    block(s, x - 124, -42, 248, 20, "#5c4c94")


# -- the arena ------------------------------------------------------------------------------------


def sunring(s):
    """Draws the arena, with sand, full stands and a cup above the gate."""
    stone = "#ecc89a"
    arch = "-30,0! -30,-34 -20,-54 0,-62 20,-54 30,-34 30,0!"
    band(s, TOP, -140, "#2f6fe0", "#5ab4f4", "#ffe8c0")
    for x, y, size in ((-300, -232, 70), (250, -240, 90), (520, -270, 80), (-520, -280, 90)):
        s.cloud(x, y, size)

    # The top of the wall, with arches and flags.
    block(s, LEFT, -208, WIDTH, 60, dark(stone, 0.12))
    for i, x in enumerate(range(-630, 631, 60)):
        view = s.gradient("#5ab4f4", "#d8f0f8")
        s.shape(arch, view, at=(x, -164), size=0.56, outline=2, ink="#6a4028")
        s.line("%d,-208! %d,-238!" % (x + 30, x + 30), 2.5, "#4a2a20")
        solid(s, "0,0! 24,7! 0,15!", FLAGS[i % 3], at=(x + 31, -238))
    crowd(s, -160, rows=3, stone="#c09a88", shade="#8a5a68")

    # The sand, and the barrier with banners.
    band(s, -44, BOTTOM, "#e8b878", "#b87448")
    block(s, LEFT, -88, WIDTH, 46, stone)
    for i, x in enumerate(range(-600, 601, 80)):
        banner = "-16,0! 16,0! 16,28! 0,40! -16,28!"
        solid(s, banner, ("#d84a4a", "#4a6ad0")[i % 2], at=(x, -90))
        s.star(x, -73, 9, flat("#ffe8a6"))

    # The gate, its bars, and the cup on it.
    block(s, -68, -140, 136, 100, light(stone, 0.2))
    darkness = s.gradient("#2a1430", "#6a3a48")
    s.shape(arch, darkness, at=(0, -41), size=1.3, outline=2.4, ink="#4a2a20")
    for x in range(-24, 25, 16):
        s.line("%d,%d! %d,-62!" % (x, -118 + abs(x) / 3, x), 3.5, "#c8a05a")
    block(s, -78, -148, 156, 14, GOLD)
    s.gleam(0, -196, 110, "#fff6c0", 0.9)
    with inked(s, 0, -152, 0.7):
        trophy(s, 0, 0)

    ring(s, "#f0cc8c", "#d84a3a", "#6a4028")
    for x, y, size in ((-96, -66, 0.9), (96, -66, 0.9), (-372, 206, 1.4), (372, 206, 1.4)):
        fire(s, x, y, size)


# -- live battles ---------------------------------------------------------------------------------


def duel(s):
    """Draws the place of live battles, with one half of the stands for each player."""
    stone, blue, red = "#a8c4e0", "#3d8bf0", "#f0503f"
    band(s, TOP, -100, "#1c2470", "#5a4ab4", "#f08aa8", "#ffd8a0")
    stars(s, 50, lowest=-200)
    s.gleam(0, -190, 220, "#ffe8b0", 0.9)
    block(s, LEFT, -176, WIDTH, 90, "#5a5aa0")
    crowd(
        s,
        -168,
        rows=3,
        stone=dark(stone, 0.3),
        shade="#4a3a80",
        left=("#8fd0f0", "#5aa8f4", "#e0f0ff"),
        right=("#ff9a7a", "#f4685a", "#ffe0d0"),
    )

    band(s, -60, BOTTOM, "#5a7ab0", "#26346e")
    block(s, LEFT, -94, WIDTH, 50, stone)
    for x in range(LEFT, RIGHT + 1, 40):
        s.line("%d,-92! %d,-46!" % (x, x), 1.6, "#2a3a70", alpha=0.3)
    for side, color, tips in ((-1, blue, 4), (1, red, 5)):
        for x in (250, 420, 590):
            light_column(s, x * side, side, stone, color, tips)
        turret(s, 100 * side, stone, color)
    duel_gate(s, stone, blue, red)

    ring(s, "#c8cce4", CREAM, "#1e2a58")
    for side, color in ((-1, blue), (1, red)):
        # the half of the ring that belongs to this player
        half = "0,-91! 140,-84 305,-50 366,0 305,50 140,84 0,91!"
        s.shape(half, flat(color), at=(0, 60), stretch=side, alpha=0.3)
        fire(s, 92 * side, -62, 0.8, color)
        fire(s, 374 * side, 206, 1.4, color)


def light_column(s, x, side, stone, color, tips):
    """Draws a column with a banner, and a lamp that shines on the fight."""
    lit_x = x - side * 150  # the middle of the lit ground, which is nearer to the fight
    lamp = corners((x - 12, -232), (x + 12, -232))
    lit_ground = corners((lit_x + 70, 20), (lit_x - 70, 20))
    beam = lamp + " " + lit_ground
    s.shape(beam, s.gradient("#fff6d0/0.4", "#fff6d0/0"))
    block(s, x - 11, -232, 22, 190, light(stone, 0.2))  # column
    block(s, x - 19, -240, 38, 15, GOLD)  # capital
    block(s, x - 17, -56, 34, 14, light(stone, 0.3))  # foot

    solid(s, "-25,0! 25,0! 25,92! 0,76! -25,92!", color, at=(x, -206))  # banner
    block(s, x - 31, -211, 62, 7, GOLD)
    s.star(x, -166, 15, flat(CREAM), tips=tips)
    s.gleam(x, -246, 30, "#fff6c0", 1)


def turret(s, x, stone, roof):
    block(s, x - 21, -150, 42, 110, light(stone, 0.15))
    solid(s, "-30,0! 0,-40! 30,0!", roof, at=(x, -148))
    window = "-9,0! -9,-20 0,-30 9,-20 9,0!"
    s.shape(window, flat("#ffd870"), at=(x, -100), outline=2, ink="#2a3a70")


def duel_gate(s, stone, left, right):
    """Draws a gate with a door for each player."""
    block(s, -80, -128, 160, 88, light(stone, 0.3))
    for side, color in ((-1, left), (1, right)):
        s.shape(
            "0,0! 0,-62! 30,-52 44,-30 46,0!",
            s.gradient(dark(color, 0.1), dark(color, 0.6)),
            at=(0, -41),
            size=0.95,
            stretch=side,
            outline=2.4,
            ink="#1b2450",
        )
    block(s, -88, -136, 176, 13, GOLD)
    with s.group('transform="translate(0 -72) scale(.7)"'):
        crossed(s)


# -- the guild arena ------------------------------------------------------------------------------


def bannercourt(s):
    """Draws the guild arena, a castle's courtyard at night with the colours of the guilds."""
    stone, ink = "#6a5aa0", "#1e1440"
    band(s, TOP, -100, "#0c0830", "#2c1c66", "#b85a9a")
    stars(s, 60, lowest=-170)
    s.gleam(0, -170, 150, "#ffd8f0", 0.6)
    crowd(s, -150, rows=2, stone=dark(stone, 0.2), shade="#3a2a68")
    band(s, -44, BOTTOM, "#4a3a80", "#1c1440")

    battlement(s, stone, ink)
    colors = ("#2fa860", "#f08a2e", "#3d7af0", "#e8453a", "#b04ae0", "#2ab8c8")
    for i, (x, color) in enumerate(zip((-520, -330, -170, 170, 330, 520), colors)):
        guild_tower(s, x, stone, color, tips=4 + i % 3)

    # The gate.
    block(s, -66, -118, 132, 78, light(stone, 0.2))
    glow = s.gradient("#ffe8a6", "#f08a2e")
    s.shape("-36,-41! -36,-72 0,-100 36,-72 36,-41!", glow, outline=2.4, ink=ink)
    with inked(s, 6, -58):
        crests(s)

    ring(s, "#8a78c0", GOLD, ink)
    for x, y, size in (
        (-98, -66, 0.9),
        (98, -66, 0.9),
        (-250, -66, 0.8),
        (250, -66, 0.8),
        (-372, 206, 1.4),
        (372, 206, 1.4),
    ):
        fire(s, x, y, size)


def battlement(s, stone, ink):
    """Draws the wall of a castle."""
    for x in range(LEFT, RIGHT + 1, 44):  # merlons
        block(s, x - 13, -122, 26, 22, stone)
    block(s, LEFT, -106, WIDTH, 64, stone)
    for row, y in enumerate((-85, -64)):  # the gaps between the stones
        s.line(corners((LEFT, y), (RIGHT, y)), 1.6, ink, alpha=0.4)
        for x in range(LEFT + row * 22, RIGHT + 1, 44):
            s.line(corners((x, y), (x, y + 21)), 1.6, ink, alpha=0.4)


def guild_tower(s, x, stone, color, tips):
    """Draws a tower with a guild's banner, which has a star with this number of tips."""
    block(s, x - 42, -196, 84, 156, light(stone, 0.12))
    solid(s, "-54,0! 0,-62! 54,0!", dark(color, 0.25), at=(x, -194))  # roof
    solid(s, "-27,0! 27,0! 27,104! 0,86! -27,104!", color, at=(x, -178))  # banner
    block(s, x - 34, -183, 68, 7, GOLD)
    s.circle(x, -140, 19, flat(dark(color, 0.35)), outline=2.4, ink=GOLD)
    s.star(x, -140, 14, flat(CREAM), tips=tips)


# -- the dungeons ---------------------------------------------------------------------------------

# The places near the corners of a hall that decorations fill, as (x, y, size).
CORNERS = ((-388, -16, 0.8), (388, -16, 0.8), (-380, 244, 1.5), (380, 244, 1.5))


class Dungeon(NamedTuple):
    wall: str
    view: tuple  # the colours behind the arches
    glow: str  # the colour of the fires
    decorate: object  # a function that adds decorations
    master: object  # a function that draws the creature that waits there


def hall(s, dungeon):
    """Draws the hall of a dungeon."""
    wall = dungeon.wall
    ink = dark(wall, 0.75)
    brick_wall(s, wall, ink)
    for x, size in ((-500, 0.8), (-250, 0.8), (250, 0.8), (500, 0.8), (0, 1)):
        arch = "-70,0! -70,-90 -50,-140 0,-164 50,-140 70,-90 70,0!"
        solid(s, arch, light(wall, 0.25), at=(x, -44), size=size * 1.16)
        s.shape(arch, s.gradient(*dungeon.view), at=(x, -44), size=size, outline=2.4, ink=ink)
        if x != 0:
            hills = "-68,0! -68,-26 -24,-44 20,-24 68,-38! 68,0!"
            s.shape(hills, flat(dark(dungeon.view[-1], 0.3)), at=(x, -45), size=size)

    # The middle arch leads outside.
    s.gleam(0, -112, 66, "#ffffff", 0.8)
    for i in range(3):
        steps = light(wall, 0.3)
        block(s, -74 - 9 * i, -66 + 9 * i, 148 + 18 * i, 10, steps, corner=2)
    block(s, -15, -240, 30, 34, GOLD)  # keystone

    band(s, -40, BOTTOM, dark(wall, 0.3), dark(wall, 0.65))
    for x in (-375, -130, 130, 375):  # columns
        block(s, x - 19, TOP, 38, 320, light(wall, 0.12))
        for y in (-206, -54):
            block(s, x - 26, y, 52, 18, light(wall, 0.3))
        fire(s, x, -132, 0.8, dungeon.glow)
    ring(s, mix(wall, "#d8c8b0", 0.4), light(dungeon.glow, 0.5), ink)
    dungeon.decorate(s)


def brick_wall(s, color, ink):
    """Draws the wall of a hall, in which some bricks are paler."""
    band(s, TOP, -40, dark(color, 0.6), dark(color, 0.2), color)
    for row, y in enumerate(range(TOP, -40, 32)):  # the gaps between the bricks
        s.line(corners((LEFT, y), (RIGHT, y)), 2, ink, alpha=0.4)
        for x in range(LEFT + row % 2 * 36, RIGHT, 72):
            s.line(corners((x, y), (x, y + 32)), 2, ink, alpha=0.4)
            if s.dice.random() < 0.25:  # a paler brick
                s.rect(x + 3, y + 3, 66, 26, flat(light(color, 0.5)), corner=3, alpha=0.18)


def festive(s):
    """Adds bunting and balloons."""
    for x in (-620, -375, -130, 130, 375):
        width = 260 if x == -130 else 245
        bunting(s, x, x + width, -200, sag=22)
    for x, y, size in CORNERS:
        for i, (dx, dy) in enumerate(((-18, -52), (18, -56), (0, -78))):  # balloons on strings
            balloon = (x + dx * size, y + dy * size)
            s.line(curve_points((x, y), balloon), 1.4, CREAM)
            s.oval(*balloon, 15 * size, 18 * size, FLAGS[i], outline=2)


def armed(s):
    """Adds weapons and barrels."""
    for x in (-250, 250):
        with inked(s, x, -112, 0.8):
            sword(s, -26, 30, size=1.2, turn=42)
            sword(s, 26, 30, size=1.2, turn=-42)
            shield(s, 0, 0, size=0.5, color="#d84a3a")
    for x, y, size in CORNERS:
        barrel(s, x, y, size)


def overgrown(s):
    """Adds leaves, berries, trees and bushes."""
    ink = "#17450c"
    for x in range(-620, 640, 44):
        y = -238 + s.dice.uniform(-8, 22)
        green = mix("#3f9440", "#7ccf52", s.dice.random())
        s.oval(x, y, 38, 28, green, outline=2, ink=ink)
        s.circle(x + 8, y + 20, 7, "#f0503f", outline=1.6, ink="#5c0f0a")
    for x in (-250, 250):
        s.tree(x, -46, 104, "#57b45c")
    for x, y, size in CORNERS:
        for dx, dy in ((0, -30), (-24, -12), (24, -12)):
            bush_x, bush_y = x + dx * size, y + dy * size
            s.oval(bush_x, bush_y, 26 * size, 21 * size, "#57b45c", outline=2, ink=ink)
            fruit_x = x + (dx + 5) * size
            s.circle(fruit_x, bush_y, 5 * size, "#ffb02e", outline=1.4, ink="#6b2504")


def sunken(s):
    """Adds corals, bubbles and the moon, which is seen through an arch."""
    s.circle(250, -128, 22, flat("#fffbe2"))
    for x, y, size in CORNERS + ((-260, -40, 0.7), (226, -40, 0.5)):
        for turn, color in ((-32, "#ff7a8a"), (28, "#b07af0"), (0, "#ffa05a")):
            coral = "-8,0! -10,-30 -22,-52 -8,-58 0,-38 10,-64 21,-56 10,-30 8,0!"
            solid(s, coral, color, at=(x, y), size=size, turn=turn)
    for _ in range(30):
        x, y = s.dice.uniform(-420, 420), s.dice.uniform(-240, -40)
        radius = s.dice.uniform(3, 9)
        s.circle(x, y, radius, flat("#c8fff8"), outline=1.2, ink="#ffffff", alpha=0.35)


def geared(s):
    """Adds a pipe and gears."""
    block(s, LEFT, -226, WIDTH, 14, "#c8783a")
    gears = [(-262, -118, 40), (-214, -76, 26), (246, -100, 46), (292, -152, 24)]
    gears += [(x, y - 22 * size, 34 * size) for x, y, size in CORNERS]
    for x, y, radius in gears:
        metal = shaded(s, "#e0a04a" if radius > 30 else "#aab4cc")
        s.gear(x, y, radius, metal, teeth=10, turn=x, outline=2.2)


def upside_down(s):
    """Adds stairs that lead nowhere, and floating cubes."""
    for x, y, way in ((-306, -70, 1), (306, -150, -1), (-120, -236, -1), (190, -60, 1)):
        for i in range(5):  # steps
            block(s, x + 22 * i * way - 16, y - 16 * i * way, 34, 15, "#e8c8ff")
    for x, y, size in CORNERS:
        for dx, dy, turn in ((-12, -22, 18), (16, -56, -24)):  # cubes
            left, top, side = x + (dx - 14) * size, y + (dy - 14) * size, 28 * size
            block(s, left, top, side, side, "#f08ad8", turn=turn)


def lantern_lit(s):
    """Adds lanterns and violet fires."""
    ink = "#120a24"
    for x, y in ((-250, -128), (250, -128)):
        s.line("%d,%d! %d,%d!" % (x, TOP, x, y), 2, ink)
        s.gleam(x, y, 60, "#ffc86a", 0.7)
        # the glass of the lantern
        s.rect(x - 11, y - 14, 22, 28, s.glow("#ffb03a", edge=1), corner=6, outline=2.4, ink=ink)
        solid(s, "-15,-13! 0,-25! 15,-13!", "#4a3a6a", at=(x, y))  # its lid
    for x, y, size in CORNERS:
        fire(s, x, y - 28 * size, size * 1.1, "#b87aff")


# The dungeon for each weekday, starting with Sunday.
DUNGEONS = (
    Dungeon(
        wall="#c8a078",
        view=("#5ab4f4", "#c8f0f8", "#8fdc6a"),
        glow="#ff9a3a",
        decorate=festive,
        master=pets_legendary.aurorix,
    ),
    Dungeon(
        wall="#a85a48",
        view=("#7a2440", "#f0783a", "#ffc86a"),
        glow="#ff7a2e",
        decorate=armed,
        master=pets_epic.blazewarden,
    ),
    Dungeon(
        wall="#7a9468",
        view=("#8fe0d0", "#f0f8c0", "#8fd060"),
        glow="#d8e84a",
        decorate=overgrown,
        master=pets_epic.bramblord,
    ),
    Dungeon(
        wall="#3a7aa8",
        view=("#14205e", "#2f6ab8", "#4ad0e0"),
        glow="#4ae0ff",
        decorate=sunken,
        master=pets_epic.tidesage,
    ),
    Dungeon(
        wall="#7a6a68",
        view=("#2a2038", "#7a4a30", "#e09a4a"),
        glow="#ffc23c",
        decorate=geared,
        master=pets_epic.ironmaw,
    ),
    Dungeon(
        wall="#8a58b8",
        view=("#ff9ad8", "#8a5ae8", "#3a2a9a"),
        glow="#ff7ae0",
        decorate=upside_down,
        master=pets_epic.riftcoil,
    ),
    Dungeon(
        wall="#463a74",
        view=("#0c0820", "#241650", "#5a34a0"),
        glow="#b87aff",
        decorate=lantern_lit,
        master=pets_epic.duskstag,
    ),
)


# -- cards ----------------------------------------------------------------------------------------


class Fighter(NamedTuple):
    """A creature on a card."""

    draw: object  # a function
    x: float
    size: float
    flip: bool = False


def show_fighters(s, *fighters):
    """Draws one or two creatures in front of rays."""
    if len(fighters) > 2:
        raise ValueError("There is only room for two fighters.")

    burst(s, 0, -70, 330, "#ffffff", 0.1)
    strength = 0.6 if len(fighters) == 1 else 0.25
    for fighter, prefix in zip(fighters, "ab"):
        x, size = fighter.x, fighter.size
        s.gleam(x, -70, 230 * size, "#fff6d8", strength)
        s.oval(x, 24, 130 * size, 22 * size, flat("#1a1040"), alpha=0.3)
        place(s, fighter.draw(), x, 24, size, flip=fighter.flip, prefix=prefix)


def write_card(s, name, width=410):
    """Writes the middle of the picture as a card. `width` is in units of the picture."""
    height = 250
    view = "%d -196 %d %d" % (-width / 2, width, height)
    s.write("events/banners/" + name, 600, round(600 * height / width), view)


def stands(s, banners, sky):
    """Draws an arena for its card. The banners alternate between two colours."""
    band(s, TOP, -40, *sky)
    for row in range(3):
        y = -160 + 36 * row
        for x in range(-260 + row % 2 * 14, 261, 28):  # spectators
            tone = mix(s.dice.choice(CLOTHES), "#6a4a78", 0.3)
            s.oval(x, y + 10, 12, 13, flat(dark(tone, 0.15)))
            s.circle(x, y - 7, 8, flat(tone))
        block(s, LEFT, y + 12, WIDTH, 26, "#b08a88")

    band(s, -44, BOTTOM, "#f8d8a0", "#c88a58")
    block(s, LEFT, -74, WIDTH, 32, "#e8c8a0")
    for i, x in enumerate(range(-200, 201, 80)):
        solid(s, "-15,0! 15,0! 15,30! 0,42! -15,30!", banners[i % 2], at=(x, -76))


def hoard(s):
    """Draws a glowing chest."""
    s.gleam(118, -30, 90, "#ffe27a", 0.8)
    with inked(s, 118, -26, 0.95):
        chest(s, "#b0703c", GOLD)


def cards():
    gauntlet_cards()
    titan_cards()
    arena_cards()
    for number, dungeon in enumerate(DUNGEONS, 1):
        s = scene()
        hall(s, dungeon)
        show_fighters(s, Fighter(dungeon.master, x=-50, size=0.58))
        hoard(s)
        write_card(s, "dungeon%d" % number)


def gauntlet_cards():
    """Draws the card of the gauntlet in two widths."""
    for name, width in (("orbenixbanner", 500), ("gauntlet", 410)):
        s = scene()
        skyship(s)
        show_fighters(
            s,
            Fighter(pets_epic.warhoof, x=-122, size=0.54),
            Fighter(pets_epic.stormcrank, x=122, size=0.54, flip=True),
        )
        crossed(s)
        write_card(s, name, width)


def titan_cards():
    """Draws a card with both titans, and one for each of them."""
    s = scene()
    summit(s)
    show_fighters(
        s,
        Fighter(pets_legendary.omegear, x=-128, size=0.58),
        Fighter(pets_legendary.voidmaw, x=132, size=0.58, flip=True),
    )
    crossed(s)
    write_card(s, "boss_orbenixbanner", width=500)

    for name, titan in (("titan1", pets_legendary.omegear), ("titan2", pets_legendary.voidmaw)):
        s = scene()
        summit(s)
        show_fighters(s, Fighter(titan, x=0, size=0.62))
        write_card(s, name)


def arena_cards():
    """Draws the cards of the arena and the guild arena."""
    s = scene()
    stands(s, banners=("#d84a4a", "#4a6ad0"), sky=("#3a7ae0", "#ffe0b0"))
    show_fighters(
        s,
        Fighter(pets_rare.fernfox, x=-122, size=0.54),
        Fighter(pets_rare.duneblade, x=122, size=0.54, flip=True),
    )
    trophy(s, 0, -40)
    write_card(s, "arena")

    s = scene()
    stands(s, banners=("#7a3ad0", GOLD), sky=("#1c1450", "#b85a9a"))
    show_fighters(
        s,
        Fighter(pets_rare.cragmane, x=-134, size=0.52),
        Fighter(pets_epic.duskstag, x=142, size=0.5, flip=True),
    )
    crests(s)
    write_card(s, "guildarena")


# -- the page behind the cards --------------------------------------------------------------------


def tent(s, cloth, light_stripes):
    """Draws the inside of the tent that represents the events on the home page."""
    band(s, TOP, 150, dark(cloth, 0.7), dark(cloth, 0.35))
    for i, x in enumerate(range(-440, 441, 55)):
        stripe = mix(cloth, "#e8c8b0", 0.4) if i % 2 else dark(cloth, 0.15)
        s.rect(x, -200, 55, 350, s.gradient(dark(cloth, 0.6), stripe))

    # The ring in the middle.
    band(s, 140, BOTTOM, "#c88a58", "#5a3040")
    s.oval(0, 226, 470, 74, s.gradient("#f8d8a0", "#d8a068"), outline=20, ink="#5c0f0a")
    s.oval(0, 226, 470, 74, outline=15, ink="#e8503e")
    s.star(0, 250, 62, flat(CREAM), tips=8, inner=0.5, alpha=0.4)

    for side in (-1, 1):
        beam = "330,-250! 370,-250! 160,260! -150,260!"
        s.shape(beam, s.gradient("#fff6c0/0.4", "#fff6c0/0"), stretch=side)
    for i, x in enumerate(range(-440, 441, 80)):  # the edge of the roof
        top = corners((x * 0.6 - 24, -276), (x * 0.6 + 24, -276))
        bottom = "%d,-180! %d,-158 %d,-180!" % (x + 40, x, x - 40)
        solid(s, top + " " + bottom, light_stripes if i % 2 else light(cloth, 0.15))
    bunting(s, -400, 0, -170, sag=40)
    bunting(s, 0, 400, -170, sag=40)

    for _ in range(40):  # confetti
        x, y = s.dice.uniform(-400, 400), s.dice.uniform(-160, 230)
        radius, color = s.dice.uniform(2, 5), s.dice.choice(FLAGS)
        s.star(x, y, radius, flat(color), tips=4, alpha=0.7)


def battlefields():
    """Draws the backgrounds of all battles."""
    for name, draw in (
        ("skyship", skyship),
        ("summit", summit),
        ("sunring", sunring),
        ("bannercourt", bannercourt),
        ("arena", duel),
    ):
        s = scene()
        draw(s)
        s.write_battlefield(name)
        if name == "arena":
            for path in ("battle/arena", "battlefield/maps/map1"):
                s.write(path, 1100, 700, "-550 -350 1100 700")

    for number, dungeon in enumerate(DUNGEONS, 1):
        s = scene()
        hall(s, dungeon)
        s.write_battlefield("dungeon%d" % number)


def make():
    battlefields()
    cards()
    for season, cloth, light_stripes in (
        ("normal", "#6a34b8", GOLD),
        ("winter", "#3a58b8", "#e8f4ff"),
    ):
        s = scene()
        tent(s, cloth, light_stripes)
        s.write("seasonal/%s/events" % season, 1200, 720, "-400 -240 800 480")


if __name__ == "__main__":
    make()
