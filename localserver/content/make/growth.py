"""Makes trained pets larger and adds decorations to them."""

import math
from typing import NamedTuple

from draw import dark, flat, light
from icons import ELEMENTS
from rig import Square, Sway

GOLD = "#ffc84a"

# Pets with separate pictures for each tier of training, and their elements.
GROWING = {
    "mossback": "mundane",
    "cindercub": "martial",
    "pebblit": "mundane",
    "glimmoth": "mystic",
    "boltbeak": "tech",
    "wobblet": "anomaly",
    "thistlekit": "mundane",
    "dribblefin": "mystic",
    "cogsnout": "tech",
    "puffcap": "mundane",
    "staticat": "tech",
    "brawlbat": "martial",
    "cragmane": "martial",
    "fernfox": "mundane",
    "sparkhopper": "tech",
    "orchidra": "mundane",
}


class Mane(NamedTuple):
    """The look of each tuft in a mane."""

    stamp: str
    stretch: float


MANES = {
    "mundane": Mane("leaf", 1),
    "martial": Mane("flame", 0.8),
    "mystic": Mane("feather", 1.1),
    "tech": Mane("crystal", 0.7),
    "anomaly": Mane("petal", 0.8),
    "dark": Mane("spike", 1.1),
}


def grow(pet, training):
    """Decorates a pet for a tier of training from 1 to 3. Call this after fit()."""
    element = GROWING[pet.link]
    flare = pet.parts.pop()  # has to stay in front

    add_mane(pet, element, training)
    add_headdress(pet, ELEMENTS[element], training)
    if training == 3:
        add_stars(pet)

    pet.parts.append(flare)
    pet.link += str(training + 1)
    pet.size = round(pet.size * (1 + 0.03 * training), 2)
    x, y, size = pet.face
    pet.face = Square(x, y - size * 0.035 * training, size * (1.06 + 0.06 * training))
    return pet


def head_of(pet):
    """Returns the name of the part that has the eyes."""
    return next(part.parent for part in pet.parts if part.name == "eyes")


def add_mane(pet, element, training):
    """Adds tufts that spread out behind the head."""
    head = head_of(pet)
    x, y, size = pet.face
    pet.part("mane", x - 6, y + size * 0.08, of=head, sway=Sway(2, phase=0.3))

    mane, color = MANES[element], ELEMENTS[element]
    second_color = GOLD if training == 3 else light(color, 0.6)
    count = 3 + 2 * training
    middle = count // 2
    # Draw the outer tufts first, because the middle one is in front.
    for i in sorted(range(count), key=lambda i: -abs(i - middle)):
        is_like_middle = i % 2 == middle % 2
        tuft = color if is_like_middle else second_color

        # The tufts spread out like a fan, which leans back by 14 degrees.
        turn = (i - middle) * (30 - 2 * training) - 14
        direction = math.radians(turn - 90)  # a tuft that isn't turned points upwards
        distance = size * 0.2  # from the middle of the fan
        height = size * (0.3 + 0.045 * training)
        pet.stamp(
            mane.stamp,
            distance * math.cos(direction),
            distance * math.sin(direction),
            height,
            tuft,
            turn=turn,
            stretch=mane.stretch,
            inner=flat(light(tuft, 0.6)),
        )

    # Move the mane behind the head and everything that is attached to it.
    part = pet.parts.pop()
    behind = next(i for i, each in enumerate(pet.parts) if head in (each.name, each.parent))
    pet.parts.insert(behind, part)


def add_headdress(pet, color, training):
    """Adds a jewel above the eyes: alone, in a band or in a crown."""
    eyes = next(part for part in pet.parts if part.name == "eyes")
    pet.part("jewel", eyes.x, eyes.y + eyes.bounds.top - 13, of=eyes.parent)
    if training == 2:
        band = "-36,2! -18,-10 0,-13 18,-10 34,2! 18,0 0,-2 -18,0"
        pet.shape(band, GOLD, outline=3.5)
    elif training == 3:
        crown = "-34,4! -42,-32! -19,-17! 0,-44! 19,-17! 40,-32! 32,4! 0,0"
        pet.shape(crown, GOLD, outline=4)

    shine = pet.gradient(light(color, 0.7), dark(color, 0.1))
    pet.shape("0,-14! 10,0! 0,12! -10,0!", shine, at=(0, -6 * (training - 1)), outline=3.5)


def add_stars(pet):
    """Adds three golden stars that float around the head."""
    x, y, size = pet.face
    for i, (dx, dy) in enumerate(((-0.58, -0.36), (0.42, -0.5), (0.5, 0.4))):
        sway = Sway(20, phase=0.3 * i, x=2, y=7)
        pet.part("orbstar%d" % i, x + dx * size, y + dy * size, of=None, sway=sway)
        pet.star(0, 0, 14, flat(light(GOLD, 0.6)), tips=4, inner=0.4, outline=3)
