"""Makes trained pets larger and adds decorations to them."""

import math

from draw import dark, light
from icons import ELEMENTS
from parts import at

GOLD = "#ffc84a"

# Pets with separate pictures for each tier of training, and their elements.
GROWING = {
    "mossback": "mundane", "cindercub": "martial", "pebblit": "mundane", "glimmoth": "mystic",
    "boltbeak": "tech", "wobblet": "anomaly", "thistlekit": "mundane", "dribblefin": "mystic",
    "cogsnout": "tech", "puffcap": "mundane", "staticat": "tech", "brawlbat": "martial",
    "cragmane": "martial", "fernfox": "mundane", "sparkhopper": "tech", "orchidra": "mundane",
}

# The shape of the mane for each element, and its width.
MANES = {
    "mundane": ("leaf", 1), "martial": ("flame", 0.8), "mystic": ("feather", 1.1),
    "tech": ("crystal", 0.7), "anomaly": ("petal", 0.8), "dark": ("spike", 1.1),
}


def grow(p, training):
    """Decorates a pet for a tier of training from 1 to 3. Call this after fit()."""
    element = GROWING[p.link]
    color = ELEMENTS[element]
    parts = {part.name: part for part in p.parts}
    eyes = parts["eyes"]
    head = eyes.parent
    x, y, size = p.face
    flare = p.parts.pop()  # has to stay in front

    outline, wide = MANES[element]
    p.part("mane", x - 6, y + size * 0.08, of=head, sway=(2, 1, 0.3))
    count = 3 + 2 * training
    for i in sorted(range(count), key=lambda i: -abs(i - count // 2)):
        turn = (i - count // 2) * (30 - 2 * training) - 14
        root = math.radians(turn - 90)
        tone = color if i % 2 == count // 2 % 2 else GOLD if training == 3 else light(color, 0.6)
        p.stamp(outline, size * 0.2 * math.cos(root), size * 0.2 * math.sin(root),
                size * (0.3 + 0.045 * training), tone, turn, wide, "=" + light(tone, 0.6))
    mane = p.parts.pop()  # goes behind the head and everything attached to it
    p.parts.insert(next(i for i, part in enumerate(p.parts) if head in (part.name, part.parent)), mane)

    p.part("jewel", eyes.x, eyes.y + eyes.box[1] - 13, of=head)
    if training == 2:
        p.shape("-36,2! -18,-10 0,-13 18,-10 34,2! 18,0 0,-2 -18,0", GOLD, 3.5)
    if training == 3:
        p.shape("-34,4! -42,-32! -19,-17! 0,-44! 19,-17! 40,-32! 32,4! 0,0", GOLD, 4)
    p.shape(at("0,-14! 10,0! 0,12! -10,0!", 0, -6 * (training - 1)), p.down(light(color, 0.7), dark(color, 0.1)), 3.5)

    if training == 3:
        for i, (dx, dy) in enumerate(((-0.58, -0.36), (0.42, -0.5), (0.5, 0.4))):
            p.part("orbstar%d" % i, x + dx * size, y + dy * size, of=None, sway=(20, 1, 0.3 * i, 2, 7))
            p.star(0, 0, 14, "=" + light(GOLD, 0.6), 4, 0.4, rim=3)

    p.parts.append(flare)
    p.link += str(training + 1)
    p.size = round(p.size * (1 + 0.03 * training), 2)
    p.face = (x, y - size * 0.035 * training, size * (1.06 + 0.06 * training))
    return p
