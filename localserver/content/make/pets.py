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


def save_pet(pet):
    """Writes the clip of a pet, and the pictures of its head."""
    save("swfs/pets/%s.svg" % pet.link, pet.clip())
    save("images/pets/thumbnail/%s.svg" % pet.link, pet.head(200))
    save("images/pets/icon/%s.svg" % pet.link, pet.head(128, zoom=0.86))


def save_badges(pet, color):
    save("images/shard/thumbnail/%s.svg" % pet.link, pet.badge(256, color))
    save("images/shard/icon/%s.svg" % pet.link, pet.badge(128, color))


def whole_figure(pet, pixels, *, left, top, size):
    """Returns a picture of the square that starts at left, top."""
    return pet.square(pixels, left, top, size, pet.bust(left, top, size))


def make_pets():
    """Draws all pets, and their looks after each tier of training."""
    for grade, (module, color) in enumerate(GRADES):
        for draw in module.PETS:
            # Pets of higher grades are larger.
            pet = draw().fit(height=258 + 15 * grade, width=310 + 12 * grade)
            save_pet(pet)
            if pet.link in growth.GROWING:
                for training in (1, 2, 3):
                    save_pet(growth.grow(copy.deepcopy(pet), training))
            save_badges(pet, color)


def make_skins():
    """Draws pets that look different but belong to an existing kind."""
    frostback = pets_common.mossback(frost=True).fit(height=258, width=310)
    save_pet(frostback)
    # An offer in the shop shows the whole figure instead of the head.
    picture = whole_figure(frostback, 200, left=-112, top=-226, size=270)
    save("images/pets/thumbnail/frostback.svg", picture)

    save_pet(pets_common.cindercub(royal=True).fit(height=258, width=310))


def make_quest_pictures():
    """Draws the bosses that quests are about."""
    for boss in (pets_epic.bramblord(), pets_epic.blazewarden()):
        picture = whole_figure(boss, 384, left=-156, top=-308, size=312)
        save("images/jobs/thumbnail/%s.svg" % boss.link, picture)
        save("images/jobs/icon/%s.svg" % boss.link, boss.head(128))


def make():
    make_pets()
    make_skins()
    make_quest_pictures()


if __name__ == "__main__":
    make()
