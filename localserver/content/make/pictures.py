"""Draws all pictures and clips anew. The sounds have a script of their own, sound.py."""

import effects
import icons
import pets
import scenes

if __name__ == "__main__":
    for module in (icons, pets, effects, scenes):
        module.make()
