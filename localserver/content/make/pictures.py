"""Draws the pictures and clips that are not committed; the build calls it when a script has changed."""

from pathlib import Path

import effects
import events
import icons
import pets
import scenes
from draw import ASSETS, replace, saved

if __name__ == "__main__":
    for module in (icons, pets, effects, scenes, events):
        module.make()

    # Git leaves alone what this list names, and what is no longer drawn goes.
    drawn = Path(ASSETS, ".gitignore")
    names = ["/.gitignore"] + ["/" + path for path in saved]
    for old in set(drawn.read_text().split()).difference(names) if drawn.exists() else ():
        Path(ASSETS + old).unlink(missing_ok=True)
    replace(drawn, "\n".join(names) + "\n")
