"""Creates the music and sound effects, and compresses them as MP3. Needs g++ and lame."""

import subprocess
import tempfile
from pathlib import Path

from draw import ASSETS

# Options of lame for each folder.
COMPRESSION = {
    "music": ["-m", "j", "--abr", "96"],
    "sound": ["-m", "m", "--abr", "56"],
}


def make():
    with tempfile.TemporaryDirectory() as folder:
        player = Path(folder, "player")
        source = Path(__file__).with_name("sound.cpp")
        subprocess.run(["g++", "-std=c++20", "-O2", "-o", player, source], check=True)

        # The program writes its recordings into these folders.
        for kind in COMPRESSION:
            Path(folder, kind).mkdir()
        subprocess.run([player, folder], check=True)
        for kind, options in COMPRESSION.items():
            compress(Path(folder, kind), Path(ASSETS, "audio", kind), options)


def compress(source, target, options):
    """Compresses all recordings in the folder `source` into the folder `target`."""
    target.mkdir(parents=True, exist_ok=True)
    for recording in sorted(source.iterdir()):
        compressed = target / (recording.stem + ".mp3")
        subprocess.run(["lame", "--quiet", "-q", "2", *options, recording, compressed], check=True)


if __name__ == "__main__":
    make()
