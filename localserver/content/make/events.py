"""Draws the events: the backgrounds of their battles, their cards, and the page behind the cards.

The backgrounds are larger than most screens, and a long phone shows only the middle 370 units of
their height."""

import math
from contextlib import contextmanager

import pets_epic
import pets_legendary
import pets_rare
from draw import STAMPS, corners, curve_points, dark, flat, light, mix, point, save, transform
from icons import chest, emblem, shield, sword
from scenes import WHITE, Scene, burst, place

LEFT, TOP, WIDE, HIGH = -640, -360, 1280, 720
GOLD, WOOD = "#ffc23c", "#b9793f"
FLAGS = ("#f0503f", "#ffd34a", "#3d9bf2", "#fff3dc")
CLOTHES = ("#ff9a7a", "#ffd070", "#8fd0f0", "#c8a0f0", "#a8e08a")


def scene():
    return Scene(WIDE, HIGH, 5, "#2a1740")


@contextmanager
def inked(s, x=0, y=0, size=1, turn=0):
    """Prepares the pen for functions of icons.py, which expect an outline."""
    s.outline = 4
    s.raw(
        '<g stroke-width="4" transform="translate(%s %s) scale(%s) rotate(%s)">'
        % (x, y, size, turn)
    )
    yield
    s.raw("</g>")
    s.outline = 0


def face(s, color):
    return s.gradient(light(color, 0.28), color, dark(color, 0.25))


def block(s, x, y, w, h, color, corner=3, turn=0):
    s.rect(x, y, w, h, face(s, color), corner=corner, outline=2.2, ink=dark(color, 0.7), turn=turn)


def solid(s, points, color, **options):
    s.shape(points, face(s, color), outline=2.2, ink=dark(color, 0.7), **options)


def band(s, top, bottom, *colors):
    s.rect(LEFT, top, WIDE, bottom - top, s.gradient(*colors))


def bunting(s, x0, y0, x1, y1, sag, colors=FLAGS):
    count = int(abs(x1 - x0) / 26)
    spot = lambda t: (x0 + (x1 - x0) * t, y0 + (y1 - y0) * t + 4 * sag * t * (1 - t))
    s.line(" ".join(point(*spot(i / 6)) for i in range(7)), width=2, color="#4a2a20")
    for i in range(count):
        (ax, ay), (bx, by) = spot((i + 0.12) / count), spot((i + 0.88) / count)
        solid(
            s,
            corners((ax, ay), (bx, by), ((ax + bx) / 2, (ay + by) / 2 + 21)),
            colors[i % len(colors)],
        )


def fire(s, x, y, size, color="#ff8a2e"):
    s.gleam(x, y - 18 * size, 80 * size, color, 0.6)
    s.shape(
        STAMPS["flame"],
        s.gradient(light(color, 0.8), color, dark(color, 0.1)),
        at=(x, y),
        size=0.42 * size,
    )
    solid(
        s, "-17,-4! 17,-4! 9,10! 4,12! 4,26! -4,26! -4,12! -9,10!", "#6a5a7a", at=(x, y), size=size
    )


def ring(s, color, inner, ink):
    """Draws the ground on which the teams stand."""
    s.oval(0, 68, 408, 112, flat(dark(color, 0.35)), outline=2.5, ink=ink)
    s.oval(0, 62, 404, 106, s.gradient(light(color, 0.16), color), outline=2.5, ink=ink)
    for i in range(28):
        c, n = math.cos(i * math.pi / 14), math.sin(i * math.pi / 14)
        s.line(
            curve_points((404 * c, 62 + 106 * n), (366 * c, 60 + 91 * n)),
            width=1.8,
            color=ink,
            alpha=0.5,
        )
    s.oval(0, 60, 366, 91, flat(light(color, 0.2)), outline=2, ink=dark(color, 0.35))
    s.oval(0, 60, 250, 60, outline=4, ink=inner, alpha=0.45)
    s.shape("0,26! 30,52! 140,60! 30,68! 0,94! -30,68! -140,60! -30,52!", flat(inner), alpha=0.3)


def barrel(s, x, y, size):
    solid(s, "-20,0! -25,-26 -20,-52! 20,-52! 25,-26 20,0!", WOOD, at=(x, y), size=size)
    for dy in (-12, -40):
        s.line(
            curve_points((-23, dy), (0, dy + 3), (23, dy)),
            at=(x, y),
            size=size,
            width=4 * size,
            color="#4a4058",
        )
    s.oval(
        x,
        y - 52 * size,
        20 * size,
        5 * size,
        flat(light(WOOD, 0.35)),
        outline=2,
        ink=dark(WOOD, 0.7),
    )


# -- grounds --------------------------------------------------------------------------------------


def skyship(s):
    """Draws the gauntlet, on the deck of a flying ship."""
    band(s, TOP, 0, "#2f6fe0", "#3f8cec", "#8fd4f8", "#fff0d0")
    s.gleam(0, -150, 220, "#fff6c0", 0.7)
    for x, y, wide in ((-110, -150, 70), (120, -172, 52), (470, -170, 110)):
        s.isle(x, y, wide, "#8fdc8e", "#a898c0")
        s.tree(x, y - wide * 0.06, wide * 0.36, "#6fc878")
    for x in range(LEFT, 700, 110):
        s.cloud(
            x,
            -78 + s.dice.uniform(-12, 8),
            s.dice.uniform(70, 100),
            s.gradient("#ffffff", "#f0dcf4"),
            1,
        )
    for side in (-1, 1):
        x = 275 * side
        block(s, x - 9, TOP, 18, 330, WOOD)
        for i in range(6):
            a, b = x - 108 + 36 * i, x - 72 + 36 * i
            s.shape(
                "%d,-232! %d,-232! %d,-180 %d,-122! %d,-122! %d,-180"
                % (a, b, b + 13, b, a, a + 13),
                face(s, "#fff3dc" if i % 2 else "#f0503f" if side > 0 else "#3d9bf2"),
                outline=1.6,
                ink="#4a2a40",
            )
        for y in (-240, -126):
            block(s, x - 120, y, 240, 10, WOOD, 5)
        s.circle(x + 8, -178, 27, face(s, GOLD), outline=2.2, ink="#5a3210")
        s.star(x + 8, -177, 19, WHITE)
    bunting(s, -160, -234, 160, -234, 26)
    band(s, -50, 360, "#d9a05e", "#b9793f", "#7a4630")
    for x in range(-1500, 1501, 75):
        if abs(x * 0.52) < 640:
            s.board(x * 0.52, -50, x * 1.25, 360, (-640, 640), width=2, color="#6a3a24", alpha=0.55)
        y = s.dice.uniform(-30, 240)
        k = 0.52 + 0.73 * (y + 50) / 410
        if abs(x * k) < 640:
            s.line(corners((x * k, y), ((x + 75) * k, y)), width=2, color="#6a3a24", alpha=0.45)
    for x in range(LEFT, 641, 32):
        block(s, x - 5, -88, 10, 40, "#c98a4a")
    block(s, LEFT, -96, WIDE, 13, "#8a4a34")
    block(s, LEFT, -54, WIDE, 11, "#8a4a34")
    for i, x in enumerate(range(-540, 541, 120)):
        s.circle(x, -70, 19, FLAGS[i % 3], outline=2.4, ink="#3a1c20")
        s.circle(x, -70, 6, "#e8e0f0", outline=1.6, ink="#3a1c20")
    s.oval(0, 64, 390, 98, flat("#ffe9b8"), alpha=0.26)
    for rx, ry, width in ((390, 98, 6), (250, 60, 3)):
        s.oval(0, 64, rx, ry, outline=width, ink="#fff3dc", alpha=0.6)
    s.shape(
        "0,26! 30,56! 150,64! 30,72! 0,102! -30,72! -150,64! -30,56!", flat("#fff3dc"), alpha=0.4
    )
    for x, y, size in (
        (-388, -18, 0.8),
        (-350, -28, 0.66),
        (386, -20, 0.8),
        (-400, 246, 1.4),
        (404, 250, 1.5),
    ):
        barrel(s, x, y, size)


def summit(s):
    """Draws the battle of the titans, in a storm between ancient stone giants."""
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
    for x, flip in ((-128, 1), (142, -1)):
        bolt = transform(
            "0,0! -16,46! 2,42! -14,92! 0,88! -12,140! 26,70! 10,74! 26,26! 10,30! 22,0!",
            x,
            -224,
            stretch=flip,
        )
        s.gleam(x, -160, 80, "#b8fff8", 0.5)
        s.shape(bolt, flat("#f0ffff"), outline=2, ink="#7dfcff")
    for x in range(LEFT, 700, 130):
        top = s.dice.uniform(-135, -95)
        s.shape(
            "%d,-30! %d,%d! %d,-30!" % (x - 110, x, top, x + 110), s.gradient("#7a5ab4", "#3c2a78")
        )
    s.circle(0, -104, 64, outline=24, ink="#1e1440")
    s.circle(0, -104, 64, outline=19, ink="#8a7cc0")
    s.circle(0, -104, 53, s.glow("#4ae0ff", edge=0.9))
    for i in range(10):
        s.star(
            64 * math.cos(i * math.pi / 5),
            -104 + 64 * math.sin(i * math.pi / 5),
            6,
            flat("#b8fff8"),
            tips=4,
            inner=0.5,
        )
    band(s, -48, 360, "#4a3a80", "#241848")
    for side in (-1, 1):
        x, stone = 300 * side, "#8072b4"
        s.raw('<g transform="translate(%s -9.5) scale(.72)">' % (0.28 * x))
        solid(
            s,
            "-104,0! -112,-84! -70,-122! 70,-122! 112,-84! 104,0!",
            dark(stone, 0.15),
            at=(x, -34),
        )
        for dx in (-84, 84):
            solid(s, "-36,14! -30,-26! 0,-38! 30,-26! 36,14!", stone, at=(x + dx, -130))
        solid(
            s,
            "-40,0! -48,-54! -62,-96! -26,-78! 0,-100! 26,-78! 62,-96! 48,-54! 40,0! 0,16!",
            stone,
            at=(x, -140),
        )
        for eye in (-1, 1):
            s.gleam(x + 20 * eye, -176, 26, "#7dfcff", 0.9)
            s.shape("7,4! 34,-8! 30,7!", flat("#e0ffff"), at=(x, -178), stretch=eye)
        s.line("-16,0! 0,-4! 16,0!", at=(x, -146), width=3, color="#2a1c50")
        block(s, x - 11, -104, 22, 76, "#b8b0dc")
        block(s, x - 42, -108, 84, 12, "#c8a05a")
        block(s, x - 26, -126, 52, 22, stone, 9)
        block(s, x - 124, -42, 248, 20, "#5c4c94")
        s.raw("</g>")
    ring(s, "#7c6cb0", "#9ffcff", "#1e1440")
    for x, y, size in ((-150, -62, 0.8), (150, -62, 0.8), (-372, 206, 1.4), (372, 206, 1.4)):
        fire(s, x, y, size, "#3ad0ff")


def crowd(s, top, rows, stone, shade, left=CLOTHES, right=CLOTHES):
    for row in range(rows):
        y = top + 27 * row
        for x in range(LEFT + row % 2 * 12, 641, 24):
            tone = mix(s.dice.choice(left if x < 0 else right), shade, 0.35)
            bob = s.dice.uniform(-3, 2)
            s.oval(x, y + 8 + bob, 10, 11, flat(dark(tone, 0.18)))
            s.circle(x, y - 6 + bob, 6.5, flat(tone))
        block(s, LEFT, y + 10, WIDE, 19, stone)


def sunring(s):
    """Draws the arena, with sand, full stands and a cup above the gate."""
    stone, arch = "#ecc89a", "-30,0! -30,-34 -20,-54 0,-62 20,-54 30,-34 30,0!"
    band(s, TOP, -140, "#2f6fe0", "#5ab4f4", "#ffe8c0")
    for x, y, size in ((-300, -232, 70), (250, -240, 90), (520, -270, 80), (-520, -280, 90)):
        s.cloud(x, y, size)
    block(s, LEFT, -208, WIDE, 60, dark(stone, 0.12))
    for i, x in enumerate(range(-630, 631, 60)):
        s.shape(
            arch,
            s.gradient("#5ab4f4", "#d8f0f8"),
            at=(x, -164),
            size=0.56,
            outline=2,
            ink="#6a4028",
        )
        s.line(corners((x + 30, -208), (x + 30, -238)), width=2.5, color="#4a2a20")
        solid(s, "0,0! 24,7! 0,15!", FLAGS[i % 3], at=(x + 31, -238))
    crowd(s, -160, 3, "#c09a88", "#8a5a68")
    band(s, -44, 360, "#e8b878", "#b87448")
    block(s, LEFT, -88, WIDE, 46, stone)
    for i, x in enumerate(range(-600, 601, 80)):
        solid(s, "-16,0! 16,0! 16,28! 0,40! -16,28!", ("#d84a4a", "#4a6ad0")[i % 2], at=(x, -90))
        s.star(x, -73, 9, flat("#ffe8a6"))
    block(s, -68, -140, 136, 100, light(stone, 0.2))
    s.shape(
        arch, s.gradient("#2a1430", "#6a3a48"), at=(0, -41), size=1.3, outline=2.4, ink="#4a2a20"
    )
    for x in range(-24, 25, 16):
        s.line("%d,%d! %d,-62!" % (x, -118 + abs(x) / 3, x), width=3.5, color="#c8a05a")
    block(s, -78, -148, 156, 14, GOLD)
    s.gleam(0, -196, 110, "#fff6c0", 0.9)
    with inked(s, 0, -152, 0.7):
        trophy(s, 0, 0)
    ring(s, "#f0cc8c", "#d84a3a", "#6a4028")
    for x, y, size in ((-96, -66, 0.9), (96, -66, 0.9), (-372, 206, 1.4), (372, 206, 1.4)):
        fire(s, x, y, size)


def duel(s):
    """Draws the place of live battles, with one half of the stands for each player."""
    stone, blue, red = "#a8c4e0", "#3d8bf0", "#f0503f"
    band(s, TOP, -100, "#1c2470", "#5a4ab4", "#f08aa8", "#ffd8a0")
    for _ in range(50):
        s.star(
            s.dice.uniform(LEFT, 640),
            s.dice.uniform(TOP, -200),
            s.dice.uniform(1.5, 4),
            flat("#fff3dc"),
            tips=4,
            inner=0.4,
        )
    s.gleam(0, -190, 220, "#ffe8b0", 0.9)
    block(s, LEFT, -176, WIDE, 90, "#5a5aa0")
    crowd(
        s,
        -168,
        3,
        dark(stone, 0.3),
        "#4a3a80",
        ("#8fd0f0", "#5aa8f4", "#e0f0ff"),
        ("#ff9a7a", "#f4685a", "#ffe0d0"),
    )
    band(s, -60, 360, "#5a7ab0", "#26346e")
    block(s, LEFT, -94, WIDE, 50, stone)
    for x in range(LEFT, 641, 40):
        s.line(corners((x, -92), (x, -46)), width=1.6, color="#2a3a70", alpha=0.3)
    for side, color in ((-1, blue), (1, red)):
        for x in (250, 420, 590):
            x *= side
            s.shape(
                corners(
                    (x - 12, -232),
                    (x + 12, -232),
                    (x - side * 150 + 70, 20),
                    (x - side * 150 - 70, 20),
                ),
                s.gradient("#fff6d0/0.4", "#fff6d0/0"),
            )
            block(s, x - 11, -232, 22, 190, light(stone, 0.2))
            block(s, x - 19, -240, 38, 15, GOLD)
            block(s, x - 17, -56, 34, 14, light(stone, 0.3))
            solid(s, "-25,0! 25,0! 25,92! 0,76! -25,92!", color, at=(x, -206))
            block(s, x - 31, -211, 62, 7, GOLD)
            s.star(x, -166, 15, flat("#fff3dc"), tips=4 if side < 0 else 5, inner=0.45)
            s.gleam(x, -246, 30, "#fff6c0", 1)
        x = 100 * side
        block(s, x - 21, -150, 42, 110, light(stone, 0.15))
        solid(s, "-30,0! 0,-40! 30,0!", color, at=(x, -148))
        s.shape(
            "-9,0! -9,-20 0,-30 9,-20 9,0!", flat("#ffd870"), at=(x, -100), outline=2, ink="#2a3a70"
        )
    block(s, -80, -128, 160, 88, light(stone, 0.3))
    arch = "0,0! 0,-62! 30,-52 44,-30 46,0!"
    for side, color in ((-1, blue), (1, red)):
        s.shape(
            arch,
            s.gradient(dark(color, 0.1), dark(color, 0.6)),
            at=(0, -41),
            size=0.95,
            stretch=side,
            outline=2.4,
            ink="#1b2450",
        )
    block(s, -88, -136, 176, 13, GOLD)
    s.raw('<g transform="translate(0 -72) scale(.7)">')
    crossed(s)
    s.raw("</g>")
    ring(s, "#c8cce4", "#fff3dc", "#1e2a58")
    for side, color in ((-1, blue), (1, red)):
        half = "0,-91! %d,-84 %d,-50 %d,0 %d,50 %d,84 0,91!" % tuple(
            side * x for x in (140, 305, 366, 305, 140)
        )
        s.shape(half, flat(color), at=(0, 60), alpha=0.3)
        fire(s, 92 * side, -62, 0.8, color)
        fire(s, 374 * side, 206, 1.4, color)


def bannercourt(s):
    """Draws the guild arena, a castle's courtyard at night with the colours of the guilds."""
    stone = "#6a5aa0"
    band(s, TOP, -100, "#0c0830", "#2c1c66", "#b85a9a")
    for _ in range(60):
        s.star(
            s.dice.uniform(LEFT, 640),
            s.dice.uniform(TOP, -170),
            s.dice.uniform(1.5, 4),
            flat("#fff3dc"),
            tips=4,
            inner=0.4,
        )
    s.gleam(0, -170, 150, "#ffd8f0", 0.6)
    crowd(s, -150, 2, dark(stone, 0.2), "#3a2a68")
    band(s, -44, 360, "#4a3a80", "#1c1440")
    for x in range(LEFT, 641, 44):
        block(s, x - 13, -122, 26, 22, stone)
    block(s, LEFT, -106, WIDE, 64, stone)
    for row, y in enumerate((-85, -64)):
        s.line(corners((LEFT, y), (640, y)), width=1.6, color="#1e1440", alpha=0.4)
        for x in range(LEFT + row * 22, 641, 44):
            s.line(corners((x, y), (x, y + 21)), width=1.6, color="#1e1440", alpha=0.4)
    colours = ("#2fa860", "#f08a2e", "#3d7af0", "#e8453a", "#b04ae0", "#2ab8c8")
    for i, (x, color) in enumerate(zip((-520, -330, -170, 170, 330, 520), colours)):
        block(s, x - 42, -196, 84, 156, light(stone, 0.12))
        solid(s, "-54,0! 0,-62! 54,0!", dark(color, 0.25), at=(x, -194))
        solid(s, "-27,0! 27,0! 27,104! 0,86! -27,104!", color, at=(x, -178))
        block(s, x - 34, -183, 68, 7, GOLD)
        s.circle(x, -140, 19, flat(dark(color, 0.35)), outline=2.4, ink=GOLD)
        s.star(x, -140, 14, flat("#fff3dc"), tips=4 + i % 3)
    block(s, -66, -118, 132, 78, light(stone, 0.2))
    s.shape(
        "-36,-41! -36,-72 0,-100 36,-72 36,-41!",
        s.gradient("#ffe8a6", "#f08a2e"),
        outline=2.4,
        ink="#1e1440",
    )
    with inked(s, 6, -58):
        crests(s)
    ring(s, "#8a78c0", GOLD, "#1e1440")
    for x, y, size in (
        (-98, -66, 0.9),
        (98, -66, 0.9),
        (-250, -66, 0.8),
        (250, -66, 0.8),
        (-372, 206, 1.4),
        (372, 206, 1.4),
    ):
        fire(s, x, y, size)


def hall(wall, beyond, glow, dress):
    """Returns a function that draws a dungeon with these colours and decorations."""

    def draw(s):
        ink = dark(wall, 0.75)
        band(s, TOP, -40, dark(wall, 0.6), dark(wall, 0.2), wall)
        for row, y in enumerate(range(TOP, -40, 32)):
            s.line(corners((LEFT, y), (640, y)), width=2, color=ink, alpha=0.4)
            for x in range(LEFT + row % 2 * 36, 640, 72):
                s.line(corners((x, y), (x, y + 32)), width=2, color=ink, alpha=0.4)
                if s.dice.random() < 0.25:
                    s.rect(x + 3, y + 3, 66, 26, flat(light(wall, 0.5)), corner=3, alpha=0.18)
        for x, size in ((-500, 0.8), (-250, 0.8), (250, 0.8), (500, 0.8), (0, 1)):
            arch = "-70,0! -70,-90 -50,-140 0,-164 50,-140 70,-90 70,0!"
            solid(s, arch, light(wall, 0.25), at=(x, -44), size=size * 1.16)
            s.shape(arch, s.gradient(*beyond), at=(x, -44), size=size, outline=2.4, ink=ink)
            if x:
                s.shape(
                    "-68,0! -68,-26 -24,-44 20,-24 68,-38! 68,0!",
                    flat(dark(beyond[-1], 0.3)),
                    at=(x, -45),
                    size=size,
                )
        s.gleam(0, -112, 66, "#ffffff", 0.8)
        for i in range(3):
            block(s, -74 - 9 * i, -66 + 9 * i, 148 + 18 * i, 10, light(wall, 0.3), 2)
        block(s, -15, -240, 30, 34, GOLD)
        band(s, -40, 360, dark(wall, 0.3), dark(wall, 0.65))
        for x in (-375, -130, 130, 375):
            block(s, x - 19, TOP, 38, 320, light(wall, 0.12))
            for y in (-206, -54):
                block(s, x - 26, y, 52, 18, light(wall, 0.3))
            fire(s, x, -132, 0.8, glow)
        ring(s, mix(wall, "#d8c8b0", 0.4), light(glow, 0.5), ink)
        dress(s)

    return draw


CORNERS = ((-388, -16, 0.8), (388, -16, 0.8), (-380, 244, 1.5), (380, 244, 1.5))


def festive(s):
    for x in (-620, -375, -130, 130, 375):
        bunting(s, x, -200, x + (260 if x == -130 else 245), -200, 22)
    for x, y, size in CORNERS:
        for i, (dx, dy) in enumerate(((-18, -52), (18, -56), (0, -78))):
            s.line(curve_points((x, y), (x + dx * size, y + dy * size)), width=1.4, color="#fff3dc")
            s.oval(x + dx * size, y + dy * size, 15 * size, 18 * size, FLAGS[i], outline=2)


def armed(s):
    for x in (-250, 250):
        with inked(s, x, -112, 0.8):
            sword(s, -26, 30, size=1.2, turn=42)
            sword(s, 26, 30, size=1.2, turn=-42)
            shield(s, 0, 0, size=0.5, color="#d84a3a")
    for corner in CORNERS:
        barrel(s, *corner)


def overgrown(s):
    for x in range(-620, 640, 44):
        y = -238 + s.dice.uniform(-8, 22)
        s.oval(x, y, 38, 28, mix("#3f9440", "#7ccf52", s.dice.random()), outline=2, ink="#17450c")
        s.circle(x + 8, y + 20, 7, "#f0503f", outline=1.6, ink="#5c0f0a")
    for x in (-250, 250):
        s.tree(x, -46, 104, "#57b45c")
    for x, y, size in CORNERS:
        for dx, dy in ((0, -30), (-24, -12), (24, -12)):
            s.oval(
                x + dx * size,
                y + dy * size,
                26 * size,
                21 * size,
                "#57b45c",
                outline=2,
                ink="#17450c",
            )
            s.circle(
                x + (dx + 5) * size, y + dy * size, 5 * size, "#ffb02e", outline=1.4, ink="#6b2504"
            )


def sunken(s):
    s.circle(250, -128, 22, flat("#fffbe2"))
    for x, y, size in CORNERS + ((-260, -40, 0.7), (226, -40, 0.5)):
        for turn, tone in ((-32, "#ff7a8a"), (28, "#b07af0"), (0, "#ffa05a")):
            solid(
                s,
                "-8,0! -10,-30 -22,-52 -8,-58 0,-38 10,-64 21,-56 10,-30 8,0!",
                tone,
                at=(x, y),
                size=size,
                turn=turn,
            )
    for _ in range(30):
        s.circle(
            s.dice.uniform(-420, 420),
            s.dice.uniform(-240, -40),
            s.dice.uniform(3, 9),
            flat("#c8fff8"),
            outline=1.2,
            ink="#ffffff",
            alpha=0.35,
        )


def geared(s):
    block(s, LEFT, -226, WIDE, 14, "#c8783a")
    for x, y, r in ((-262, -118, 40), (-214, -76, 26), (246, -100, 46), (292, -152, 24)) + tuple(
        (x, y - 22 * size, 34 * size) for x, y, size in CORNERS
    ):
        s.gear(x, y, r, face(s, "#e0a04a" if r > 30 else "#aab4cc"), teeth=10, turn=x, outline=2.2)


def upside_down(s):
    for x, y, way in ((-306, -70, 1), (306, -150, -1), (-120, -236, -1), (190, -60, 1)):
        for i in range(5):
            block(s, x + 22 * i * way - 16, y - 16 * i * way, 34, 15, "#e8c8ff")
    for x, y, size in CORNERS:
        for dx, dy, turn in ((-12, -22, 18), (16, -56, -24)):
            block(
                s,
                x + (dx - 14) * size,
                y + (dy - 14) * size,
                28 * size,
                28 * size,
                "#f08ad8",
                3,
                turn,
            )


def lantern_lit(s):
    for x, y in ((-250, -128), (250, -128)):
        s.line(corners((x, TOP), (x, y)), width=2, color="#120a24")
        s.gleam(x, y, 60, "#ffc86a", 0.7)
        s.rect(
            x - 11, y - 14, 22, 28, s.glow("#ffb03a", edge=1), corner=6, outline=2.4, ink="#120a24"
        )
        solid(s, "-15,-13! 0,-25! 15,-13!", "#4a3a6a", at=(x, y))
    for x, y, size in CORNERS:
        fire(s, x, y - 28 * size, size * 1.1, "#b87aff")


# The hall for each weekday, starting with Sunday, and a creature that waits in it.
DUNGEONS = (
    (
        hall("#c8a078", ("#5ab4f4", "#c8f0f8", "#8fdc6a"), "#ff9a3a", festive),
        pets_legendary.aurorix,
    ),
    (hall("#a85a48", ("#7a2440", "#f0783a", "#ffc86a"), "#ff7a2e", armed), pets_epic.blazewarden),
    (hall("#7a9468", ("#8fe0d0", "#f0f8c0", "#8fd060"), "#d8e84a", overgrown), pets_epic.bramblord),
    (hall("#3a7aa8", ("#14205e", "#2f6ab8", "#4ad0e0"), "#4ae0ff", sunken), pets_epic.tidesage),
    (hall("#7a6a68", ("#2a2038", "#7a4a30", "#e09a4a"), "#ffc23c", geared), pets_epic.ironmaw),
    (
        hall("#8a58b8", ("#ff9ad8", "#8a5ae8", "#3a2a9a"), "#ff7ae0", upside_down),
        pets_epic.riftcoil,
    ),
    (
        hall("#463a74", ("#0c0820", "#241650", "#5a34a0"), "#b87aff", lantern_lit),
        pets_epic.duskstag,
    ),
)


# -- cards and the page ---------------------------------------------------------------------------


def stands(s, cloth, sky):
    """Draws an arena for its card."""
    band(s, TOP, -40, *sky)
    for row in range(3):
        y = -160 + 36 * row
        for x in range(-260 + row % 2 * 14, 261, 28):
            tone = mix(
                s.dice.choice(("#ff9a7a", "#ffd070", "#8fd0f0", "#c8a0f0", "#a8e08a")),
                "#6a4a78",
                0.3,
            )
            s.oval(x, y + 10, 12, 13, flat(dark(tone, 0.15)))
            s.circle(x, y - 7, 8, flat(tone))
        block(s, LEFT, y + 12, WIDE, 26, "#b08a88")
    band(s, -44, 360, "#f8d8a0", "#c88a58")
    block(s, LEFT, -74, WIDE, 32, "#e8c8a0")
    for i, x in enumerate(range(-200, 201, 80)):
        solid(s, "-15,0! 15,0! 15,30! 0,42! -15,30!", cloth[i % 2], at=(x, -76))


def trophy(s, x, y):
    for side in (-1, 1):
        s.rope(
            "30,-96 58,-94 54,-62 22,-46", at=(x, y), stretch=side, width=7, color=GOLD, outline=2.5
        )
    solid(
        s,
        "-40,-110! 40,-110! 34,-64 8,-38! 8,-22! 26,-14! -26,-14! -8,-22! -8,-38! -34,-64",
        GOLD,
        at=(x, y),
    )
    block(s, x - 34, y - 15, 68, 22, "#7a3a5a")
    s.star(x, y - 78, 19, WHITE)


def crossed(s):
    with inked(s, 0, -100, 0.8):
        s.star(0, 0, 70, s.gradient("#fff6b0", "#ffb02e", "#ff6a2e"), tips=9, inner=0.56)
        sword(s, -26, 30, size=1.25, turn=42)
        sword(s, 26, 30, size=1.25, turn=-42)


def card(name, ground, figures, front=None, view="-205 -196 410 250"):
    s = scene()
    ground(s)
    burst(s, 0, -70, 330, "#ffffff", 0.1)
    for i, (figure, x, size, flip) in enumerate(figures):
        s.gleam(x, -70, 230 * size, "#fff6d8", 0.6 if len(figures) == 1 else 0.25)
        s.oval(x, 24, 130 * size, 22 * size, flat("#1a1040"), alpha=0.3)
        place(s, figure(), x, 24, size, flip, "abcd"[i])
    if front:
        front(s)
    wide, high = (int(word) for word in view.split()[2:])
    s.write("events/banners/" + name, 600, round(600 * high / wide), view)


def crests(s):
    for x, color, element in ((-27, "#3d7af0", "mystic"), (27, "#e8453a", "martial")):
        with inked(s, x - 6, -92, 0.68, x / 2):
            shield(s, 0, 0, color=color)
            emblem(s, element, 0, 0, size=0.8)
    solid(s, "-30,0! -38,-36! -16,-20! 0,-44! 16,-20! 38,-36! 30,0!", GOLD, at=(-6, -132), size=0.9)


def hoard(s):
    s.gleam(118, -30, 90, "#ffe27a", 0.8)
    with inked(s, 118, -26, 0.95):
        chest(s, "#b0703c", GOLD)


def cards():
    rivals = ((pets_epic.warhoof, -122, 0.54, False), (pets_epic.stormcrank, 122, 0.54, True))
    titans = (
        (pets_legendary.omegear, -128, 0.58, False),
        (pets_legendary.voidmaw, 132, 0.58, True),
    )
    for name, ground, figures in (
        ("orbenixbanner", skyship, rivals),
        ("boss_orbenixbanner", summit, titans),
    ):
        card(name, ground, figures, crossed, "-250 -196 500 250")
    card("gauntlet", skyship, rivals, crossed)
    for i, (titan, *_) in enumerate(titans):
        card("titan%d" % (i + 1), summit, ((titan, 0, 0.62, False),))
    card(
        "arena",
        lambda s: stands(s, ("#d84a4a", "#4a6ad0"), ("#3a7ae0", "#ffe0b0")),
        ((pets_rare.fernfox, -122, 0.54, False), (pets_rare.duneblade, 122, 0.54, True)),
        lambda s: trophy(s, 0, -40),
    )
    card(
        "guildarena",
        lambda s: stands(s, ("#7a3ad0", GOLD), ("#1c1450", "#b85a9a")),
        ((pets_rare.cragmane, -134, 0.52, False), (pets_epic.duskstag, 142, 0.5, True)),
        crests,
    )
    for i, (ground, master) in enumerate(DUNGEONS):
        card("dungeon%d" % (i + 1), ground, ((master, -50, 0.58, False),), hoard)


def tent(s, winter):
    """Draws the inside of the tent that represents the events on the home page."""
    cloth = "#3a58b8" if winter else "#6a34b8"
    band(s, TOP, 150, dark(cloth, 0.7), dark(cloth, 0.35))
    for i, x in enumerate(range(-440, 441, 55)):
        s.rect(
            x,
            -200,
            55,
            350,
            s.gradient(
                dark(cloth, 0.6), mix(cloth, "#e8c8b0", 0.4) if i % 2 else dark(cloth, 0.15)
            ),
        )
    band(s, 140, 360, "#c88a58", "#5a3040")
    s.oval(0, 226, 470, 74, s.gradient("#f8d8a0", "#d8a068"), outline=20, ink="#5c0f0a")
    s.oval(0, 226, 470, 74, outline=15, ink="#e8503e")
    s.star(0, 250, 62, flat("#fff3dc"), tips=8, inner=0.5, alpha=0.4)
    for side in (-1, 1):
        s.shape(
            "330,-250! 370,-250! 160,260! -150,260!",
            s.gradient("#fff6c0/0.4", "#fff6c0/0"),
            stretch=side,
        )
    for i, x in enumerate(range(-440, 441, 80)):
        solid(
            s,
            "%s! %s! %d,-180! %d,-158 %d,-180!"
            % (point(x * 0.6 - 24, -276), point(x * 0.6 + 24, -276), x + 40, x, x - 40),
            ("#e8f4ff" if winter else GOLD) if i % 2 else light(cloth, 0.15),
        )
    for x in (-400, 0):
        bunting(s, x, -170, x + 400, -170, 40)
    for _ in range(40):
        s.star(
            s.dice.uniform(-400, 400),
            s.dice.uniform(-160, 230),
            s.dice.uniform(2, 5),
            flat(s.dice.choice(FLAGS)),
            tips=4,
            inner=0.45,
            alpha=0.7,
        )


def make():
    grounds = {
        "skyship": skyship,
        "summit": summit,
        "sunring": sunring,
        "bannercourt": bannercourt,
        "arena": duel,
    }
    grounds.update(("dungeon%d" % (i + 1), ground) for i, (ground, _) in enumerate(DUNGEONS))
    for name, ground in grounds.items():
        s = scene()
        ground(s)
        save(
            "swfs/battle/%s.svg" % name,
            s.picture(810, 488, "-405 -244 810 488").replace(
                ' width="810" height="488"', ' data-frames="1"', 1
            ),
        )
        if ground is duel:
            for path in ("battle/arena", "battlefield/maps/map1"):
                s.write(path, 1100, 700, "-550 -350 1100 700")
    cards()
    for season in ("normal", "winter"):
        s = scene()
        tent(s, season == "winter")
        s.write("seasonal/%s/events" % season, 1200, 720, "-400 -240 800 480")


if __name__ == "__main__":
    make()
