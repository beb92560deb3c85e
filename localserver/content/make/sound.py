"""Creates the music and sound effects, and compresses them as MP3. Needs g++ and lame."""

import os
import subprocess
import tempfile

from draw import ASSETS

PACKING = {"music": ["-m", "j", "--abr", "96"], "sound": ["-m", "m", "--abr", "56"]}


def make():
    here = os.path.dirname(os.path.abspath(__file__))
    with tempfile.TemporaryDirectory() as folder:
        program = os.path.join(folder, "player")
        subprocess.run(
            ["g++", "-std=c++20", "-O2", "-o", program, os.path.join(here, "sound.cpp")], check=True
        )
        for kind in PACKING:
            os.makedirs(os.path.join(folder, kind))
            os.makedirs(os.path.join(ASSETS, "audio", kind), exist_ok=True)
        subprocess.run([program, folder], check=True)
        for kind, packing in PACKING.items():
            for name in sorted(os.listdir(os.path.join(folder, kind))):
                target = os.path.join(ASSETS, "audio", kind, name.replace(".wav", ".mp3"))
                subprocess.run(
                    ["lame", "--quiet", "-q", "2"]
                    + packing
                    + [os.path.join(folder, kind, name), target],
                    check=True,
                )


if __name__ == "__main__":
    make()
