"""Draws the pets: their clips, their heads for lists, and their badges."""

import copy

import growth
import pets_common
import pets_epic
import pets_legendary
import pets_rare
import pets_uncommon
from draw import save

# The pets of each grade, and the grade's colour.
GRADES = (
    (pets_common, "#b7c0d8"),
    (pets_uncommon, "#69d36b"),
    (pets_rare, "#5aa8ff"),
    (pets_epic, "#c86bff"),
    (pets_legendary, "#ffb03a"),
)


def everybody():
    """Yields each pet with the colour of its grade. Pets of higher grades are larger."""
    for grade, (module, color) in enumerate(GRADES):
        for pet in module.PETS:
            yield color, pet().fit(258 + 15 * grade, 310 + 12 * grade)


def skins():
    yield pets_common.mossback(frost=True).fit(258, 310)
    yield pets_common.cindercub(royal=True).fit(258, 310)


def draw(pet):
    save("swfs/pets/%s.svg" % pet.link, pet.clip())
    save("images/pets/thumbnail/%s.svg" % pet.link, pet.head(200))
    save("images/pets/icon/%s.svg" % pet.link, pet.head(128, 0.86))


def make():
    for color, pet in everybody():
        draw(pet)
        for training in (1, 2, 3) if pet.link in growth.GROWING else ():
            draw(growth.grow(copy.deepcopy(pet), training))
        for size in ("thumbnail", "icon"):
            save(
                "images/shard/%s/%s.svg" % (size, pet.link),
                pet.badge(256 if size == "thumbnail" else 128, color),
            )
    for pet in skins():
        draw(pet)
    for boss in (pets_epic.bramblord(), pets_epic.blazewarden()):  # quests are about these bosses
        whole = (-156, -308, 312)
        save(
            "images/jobs/thumbnail/%s.svg" % boss.link, boss.square(384, *whole, boss.bust(*whole))
        )
        save("images/jobs/icon/%s.svg" % boss.link, boss.head(128))
    # The whole figure, for an offer in the shop.
    frostback, whole = next(skins()), (-112, -226, 270)
    save(
        "images/pets/thumbnail/frostback.svg", frostback.square(200, *whole, frostback.bust(*whole))
    )


if __name__ == "__main__":
    make()
