"""Draws the pictures and clips that aren't committed. The build runs this when a script has
changed."""

from pathlib import Path

import effects
import events
import icons
import pets
import scenes
from draw import ASSETS, DRAWINGS, saved

if __name__ == "__main__":
    for module in (icons, pets, effects, scenes, events):
        module.make()

    for path in Path(DRAWINGS).rglob("*.svg"):
        if str(path.relative_to(DRAWINGS)) in saved:
            path.chmod(0o444)  # read-only, because the next run overwrites any changes
        else:
            path.unlink(missing_ok=True)

    # Earlier versions saved these drawings in ASSETS. Remove them, because the content host would
    # prefer them to the new ones.
    drawn = Path(ASSETS, ".gitignore")
    if drawn.exists() and "/.gitignore" in drawn.read_text().split():
        for path in saved:
            old = Path(ASSETS, path)
            if old.exists() and old.read_bytes() == Path(DRAWINGS, path).read_bytes():
                old.unlink()
        drawn.unlink()
