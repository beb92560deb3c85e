"""Draws the pictures and clips that are not committed; the build calls it when a script has changed."""

import os
from pathlib import Path

before = {path: path.stat().st_mtime for path in Path(__file__).parent.glob("[a-z]*.py")}
import effects
import events
import icons
import pets
import scenes
from draw import ASSETS, replace, saved

if __name__ == "__main__":
    for module in (icons, pets, effects, scenes, events):
        module.make()

    # Git leaves alone what this list names. What is no longer drawn goes, but nothing of somebody's own.
    drawn = Path(ASSETS, ".gitignore")
    names = ["/.gitignore"] + ["/" + path for path in saved]
    for old in set(drawn.read_text().split()).difference(names) if drawn.exists() else ():
        old = Path(ASSETS + old)
        if old.exists() and old.stat().st_mtime <= drawn.stat().st_mtime and old.read_bytes()[:5] != b"<?xml":
            old.unlink(missing_ok=True)
    replace(drawn, "\n".join(names) + "\n")
    if any(path.stat().st_mtime != date for path, date in before.items()):  # a script was saved meanwhile
        os.execl("/usr/bin/python3", "python3", "-B", __file__)
