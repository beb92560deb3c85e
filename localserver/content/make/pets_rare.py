"""The rare pets."""

from draw import corners, curve_points, dark, flat, light, transform
from parts import Creature
from rig import Sway


def hushowl():
    """Draws an owl with a moon on its forehead."""
    p = Creature("hushowl", ink="#16194a", style="cast", flare="#5aa8ff")
    night, pale, gold = "#4b58b8", "#d7e2ff", "#ffd870"

    p.part("tail", -44, -26)
    p.stamp("feather", 6, 4, 54, dark(night, 0.2), turn=-84, stretch=1.1)
    p.stamp("feather", 10, 12, 52, night, turn=-104, stretch=1.1)

    for x in (-18, 26):
        p.part("leg%s" % ("f" if x < 0 else "b"), x, -22, of=None)
        p.shape("-16,18! -10,8 10,8 20,19! 12,17 8,22! 2,17 -4,22! -8,17", gold, outline=4)  # foot

    p.part("wingb", 54, -118, sway=Sway(4))
    p.shape("-10,-16 18,-14 40,24 34,70! 22,56 14,74! 0,58 -8,66!", dark(night, 0.25))

    p.part("body", 0, -20)
    p.shape("-62,-4 -74,-62 -60,-122 0,-140 62,-122 76,-62 62,-4 0,10", night)
    p.shape("-20,4 -32,-46 -12,-92 30,-96 60,-66 54,-16 26,7", flat(pale), outline=0)  # chest
    # feathers
    for x, y in ((0, -66), (28, -70), (-10, -42), (18, -44), (44, -46), (4, -20), (32, -22)):
        p.line(curve_points((x - 8, y), (x, y + 8), (x + 8, y)), width=4, color="#7f8fd8")

    p.part("head", 6, -164, pivot=(-4, 40))
    p.shape(
        "-74,12 -72,-20 -92,-62! -52,-48 -20,-58 24,-58 56,-50 94,-68! 76,-22 80,14 48,44 0,50 "
        "-48,42",
        night,
    )
    # face
    p.shape(
        "-44,6 -36,-26 -6,-34 14,-18 34,-34 66,-24 70,10 44,32 16,30 -12,34", flat(pale), outline=0
    )
    p.shape("16,-64 -6,-56 -12,-34 4,-18 22,-18! 6,-32 6,-50 16,-64!", gold, outline=4)  # moon
    p.shape("10,6 16,2 24,6 18,24!", "#ffb03a", outline=3.5)  # beak
    p.star(-54, -16, 7, flat("#fff6c8"), tips=4, inner=0.4, outline=0)
    p.star(-40, -36, 5, flat("#fff6c8"), tips=4, inner=0.4, outline=0)

    p.part("eyes", 6, -164, pivot=(18, -4), of="head")
    p.eyes(16, -4, 23, gap=56, iris="#f0a020", mood="calm", lid=night, far=0.9)

    p.part("wingf", -50, -118, sway=Sway(5))
    p.shape("8,-18 -20,-14 -40,30 -36,82! -20,68 -12,92! 4,74 14,88! 24,50 22,6", dark(night, 0.1))
    for x, y in ((-16, 20), (-6, 44), (8, 16)):
        p.star(x, y, 6, flat("#fff6c8"), tips=4, inner=0.4, outline=0)

    p.add_flare()
    p.boost = 0.92
    p.frame_face(6, -164, size=216)
    return p


def rustroller():
    """Draws an armadillo of rusty metal, which rolls on a wheel."""
    p = Creature("rustroller", ink="#2e1a14", style="slam", flare="#ffc93c")
    rust, teal = "#d0743a", "#4fb8a8"

    p.part("tail", -76, -112)
    for i, size in enumerate((17, 14, 11, 8)):
        p.circle(-10 - i * 16, -2 + i * i * 4, size, rust if i % 2 else dark(rust, 0.2))

    p.part("orb", 0, -58, of=None, sway=Sway(60))
    p.circle(0, 0, 58, "#4a4658")  # tyre
    p.circle(0, 0, 39, "#a9b4cc", outline=4)  # rim
    for turn in range(0, 360, 60):  # spokes
        p.line("0,-14 0,-36", turn=turn, width=6)
    p.circle(0, 0, 13, "#ffc93c", outline=4)
    for turn in range(15, 375, 30):  # tread
        p.line("0,-49 0,-56", turn=turn, width=6, color="#8d87a0")

    p.part("body", 0, -76)
    p.rope(
        "-52,-24 -44,22 0,26", width=7, color="#a9b4cc", outline=4.5
    )  # the fork that holds the wheel
    # armour
    p.shape(
        "-64,10! -92,-28 -84,-84 -36,-116 24,-112 70,-80 78,-34 50,-6! 40,-26 0,-40 -44,-22!",
        rust,
    )
    p.line("-78,-12 -76,-64 -38,-112", width=4)  # the joints of the armour
    p.line("-50,-20 -42,-68 -6,-116", width=4)
    p.line("-8,-38 2,-76 30,-110", width=4)
    p.shape("-66,-64 -52,-92 -26,-104 -34,-84 -50,-72", teal, outline=0, alpha=0.8)  # verdigris
    p.shape("6,-52 24,-70 44,-62 36,-44 16,-40", teal, outline=0, alpha=0.8)
    for x, y in ((-82, -40), (-60, -40), (-24, -50), (-56, -76), (-22, -86)):  # rivets
        p.circle(x, y, 4, "#ffd98a", outline=2.5)

    p.part("head", 74, -124, pivot=(-20, 14))
    p.shape("-42,12 -40,-20 -16,-38 16,-36 44,-14! 66,4! 58,18 20,28 -18,28", teal)
    p.shape("-44,-8 -26,-44 8,-46 30,-26! 4,-22 -14,-6!", rust)  # the armour of the head
    p.line("24,14 44,16 58,9", width=4)  # mouth
    p.oval(56, 2, 3, 4, flat("#2e1a14"), outline=0)  # nostril

    p.part("eyes", 74, -124, pivot=(6, -6), of="head")
    p.eye(6, -5, 19, "#ffd23c", mood="glow")

    p.part("earf", 52, -164, of="head")
    p.stamp("lop", 0, 12, 46, rust, turn=-28, stretch=0.9)

    p.arm("armf", 32, -98, length=46, width=11, fill=teal, turn=-40)
    p.shape("14,28! 32,22 46,36! 34,38 38,50! 22,44", "#a9b4cc", outline=4)  # claws

    p.add_flare("bolt")
    p.frame_face(72, -140, size=176)
    return p


def cragmane():
    """Draws a lion with a mane of rock, in which lava glows."""
    p = Creature("cragmane", ink="#2a1420", style="slam", flare="#ff7a4d")
    rock, hide, lava = "#7a6478", "#c98a5e", "#ff9a2e"

    p.part("tail", -88, -84, sway=Sway(12, phase=0.1))
    p.rope("6,4 -24,-6 -44,-34", width=8, color=hide)
    # the rock at the end of the tail
    p.shape("-18,6! -26,-22! -6,-44! 18,-32! 22,0!", rock, at=(-46, -34), turn=-30)

    p.leg("legback2", -42, hip=-50, width=17, fill=dark(hide, 0.25), foot=rock)
    p.leg("legfront2", 56, hip=-50, width=19, fill=dark(hide, 0.25), foot=rock)

    p.part("body", 0, -58)
    p.shape("-88,-8 -92,-40 -56,-62 0,-56 50,-76 78,-40 66,8 8,14 -56,18", hide)
    # the rocks on its back
    p.shape("-84,-38! -66,-66! -40,-56! -20,-72! 4,-54! 20,-60! 6,-40! -50,-36!", rock, outline=4)

    p.leg("legback1", -62, hip=-50, width=20, fill=hide, foot=rock, toes=2)
    p.leg("legfront1", 34, hip=-48, width=22, fill=hide, foot=rock, toes=2)

    p.part("hair", 54, -130, pivot=(0, 30), sway=Sway(1.5, phase=0.1))
    spikes = []
    for i in range(11):
        turn = -168 + i * 34
        spikes += [
            transform("0,-%d" % (98 if i % 2 else 84), turn=turn) + "!",
            transform("0,-66", turn=turn + 17) + "!",
        ]
    p.shape(" ".join(spikes), rock)
    for turn in (-142, -100, -66, -30, 8, 44):
        p.shape("-5,-52! 0,-84! 5,-52!", flat(lava), turn=turn, outline=0)

    p.part("head", 58, -128, pivot=(-10, 30))
    p.shape("-52,4 -46,-34 -16,-54 18,-54 46,-34 54,2 38,36 4,46 -32,36", hide)
    p.shape("-8,42 -8,14 20,0 48,14 46,28 16,46", "#ffe2b8", outline=0)  # muzzle
    p.nose(28, 8, 10)
    p.maw(24, 24, 30, 13, fangs=(14, 34))
    p.shape("-44,-30! -18,-30! -4,-18! -36,-18!", rock, outline=4)  # eyebrows
    p.shape("18,-20! 32,-32! 52,-26! 46,-18!", rock, outline=4)

    p.part("eyes", 58, -128, pivot=(10, -6), of="head")
    p.eyes(10, -4, 15, gap=42, iris="#f97316", mood="bold", lid=hide)

    p.add_flare("claws")
    p.boost = 1.05
    p.frame_face(56, -134, size=212)
    return p


def fernfox():
    """Draws a fox whose tail is a fern."""
    p = Creature("fernfox", ink="#3a2412", style="strike", flare="#7ed957")
    fur, cream, fern = "#f0954a", "#fff0d4", "#58b04a"

    p.part("tail", -66, -70, sway=Sway(12, phase=0.1))
    p.rope("6,6 -34,-10 -54,-56 -36,-106", width=5, color=fern)
    for i, (x, y) in enumerate(
        ((-18, -2), (-38, -16), (-50, -38), (-54, -60), (-50, -82), (-42, -100))
    ):
        length = 52 - i * 4
        p.leaf(x, y, length, fern if i % 2 else light(fern, 0.2), turn=-112 + i * 16, stretch=1.15)
        p.leaf(x, y, length * 0.8, light(fern, 0.15), turn=8 + i * 14, stretch=1.15)
    p.stamp("leaf", -36, -100, 44, "#a6e06a", turn=24, stretch=1.2)

    p.leg("legback2", -34, hip=-56, width=11, fill=dark(fur, 0.25), foot="#3a2412")
    p.leg("legfront2", 42, hip=-56, width=11, fill=dark(fur, 0.25), foot="#3a2412")

    p.part("body", 0, -62)
    p.shape("-74,2 -78,-26 -44,-42 4,-38 44,-56 64,-28 52,8 6,12 -40,16", fur)
    # the white fur of the chest
    p.shape("60,-30 52,-56 26,-50 20,-30! 30,-28 28,-10! 40,-12 42,6! 56,-6", cream, outline=4)

    p.leg("legback1", -52, hip=-54, width=13, fill=fur, foot="#3a2412", toes=2)
    p.leg("legfront1", 26, hip=-52, width=12, fill=fur, foot="#3a2412", toes=2)

    p.part("earb", 76, -190, of="head")
    p.stamp("ear", 2, 12, 66, dark(fur, 0.15), turn=22, stretch=0.8)

    p.part("head", 48, -146, pivot=(-8, 38))
    p.shape(
        "-70,16! -56,-10 -48,-36 -16,-52 18,-50 44,-34 56,-10 84,14! 86,22 58,30 24,40 -8,40 "
        "-40,36! -46,26",
        fur,
    )
    # the white half of the face
    p.shape(
        "-66,16! -44,10 -14,18 8,10 30,12 62,8 84,18 58,29 24,39 -8,39 -40,35! -44,25",
        flat(cream),
        outline=0,
    )
    p.nose(82, 12, 7)
    p.smile(52, 22, 28, depth=5)
    p.blush(-20, 16, 10)
    p.leaf(0, -42, 34, "#a6e06a", turn=-24, stretch=1.2)
    p.leaf(2, -42, 30, fern, turn=26, stretch=1.2)

    p.part("eyes", 48, -146, pivot=(16, -8), of="head")
    p.eyes(16, -8, 17, gap=42, iris="#15803d", mood="bold", lid=fur)

    p.part("earf", 12, -188, of="head")
    p.stamp("ear", -2, 14, 76, fur, turn=-16, stretch=0.85, inner=flat(cream))

    p.add_flare("leaves")
    p.frame_face(52, -160, size=200)
    return p


def gloomgill():
    """Draws a deep-sea fish with legs and a lamp."""
    p = Creature("gloomgill", ink="#0c1230", style="strike", flare="#8c7bb8")
    skin, belly, glow = "#4a5aa0", "#a99ad8", "#7dfcff"

    p.part("tail", -78, -92, sway=Sway(14, phase=0.1))
    # tail fin
    p.shape("14,-16 -12,-22 -52,-58! -40,-20 -58,6! -40,12 -46,40! -8,20 14,18", dark(skin, 0.1))

    p.leg("legb", 34, hip=-40, width=14, fill=dark(skin, 0.25), foot=dark(belly, 0.25), toes=2)

    p.part("body", 0, -50)
    p.shape(
        "-84,-40 -70,-92 -22,-126 36,-124 76,-96 92,-52! 60,-36 52,-20! 94,-10! 80,16 30,32 "
        "-30,26 -70,0",
        skin,
    )
    p.shape("-40,22 -30,4 6,-6 48,-18! 92,-9 78,15 30,31 -10,29", flat(belly), outline=0)
    # mouth
    p.shape("92,-52! 56,-42 -4,-30 -18,-16! 16,-2 56,2 94,-10! 76,-26", flat("#2a0d2e"), outline=4)
    # upper teeth
    for x, y, height in ((-2, -30, 17), (16, -34, 20), (36, -39, 22), (58, -44, 22), (78, -49, 18)):
        p.shape(corners((x - 7, y), (x + 1, y + height), (x + 8, y - 2)), flat("#fff"), outline=2.5)
    for x, y, height in ((6, -4, 14), (28, 0, 17), (50, 2, 18), (72, -3, 16)):  # lower teeth
        p.shape(corners((x - 7, y), (x + 1, y - height), (x + 8, y)), flat("#fff"), outline=2.5)
    for x, y, radius in ((-56, -60, 6), (-44, -80, 4), (-60, -40, 4)):  # glowing spots
        p.circle(x, y, radius, flat(glow), outline=0, alpha=0.7)
    for x in (-46, -34, -22):  # gills
        p.line(curve_points((x, -34), (x - 6, -22), (x, -10)), width=4)

    p.part("finback", -16, -170)
    p.shape("-44,20! -40,-10 -22,-34! -14,-16 4,-40! 12,-14 30,-26! 34,10!", dark(skin, 0.1))

    p.part("hair", 28, -172, sway=Sway(7, phase=0.2))
    p.rope("0,6 8,-46 50,-66 78,-36", width=4, color=skin, outline=3.5)  # the stalk of the lamp
    p.circle(80, -24, 38, p.halo(glow, strength=0.7), outline=0)
    p.circle(80, -24, 14, p.glow(glow, edge=1), outline=4)

    p.part("eyes", 0, -50, pivot=(34, -80))
    p.eyes(34, -78, 19, gap=48, iris=glow, mood="wild", lid=skin)

    p.leg("legf", -22, hip=-38, width=16, fill=skin, foot=belly, toes=2)

    p.part("finf", -44, -64)
    p.shape("12,-14 -20,-12 -48,12! -24,14 -34,32! -6,22 12,10", skin)

    p.add_flare("claws")
    p.frame_face(30, -126, size=216)
    return p


def loopaca():
    """Draws an alpaca with a loop in its neck."""
    p = Creature("loopaca", ink="#4a2452", style="cast", flare="#c86bff")
    wool, face = "#ffd6ee", "#f5b98a"

    p.part("tail", -76, -94)
    p.oval(-6, 0, 18, 15, "#b7a0ff")

    p.leg("legback2", -30, hip=-46, width=11, fill=dark(face, 0.2), foot="#6b3f6e")
    p.leg("legfront2", 40, hip=-46, width=11, fill=dark(face, 0.2), foot="#6b3f6e")

    p.part("body", 0, -54)
    p.shape(
        "-80,0 -88,-28 -74,-54 -46,-62 -20,-72 8,-62 36,-68 58,-48 70,-22 58,6 30,12 4,20 -24,12 "
        "-54,18",
        wool,
    )
    # curls
    for x, y, color in (
        (-52, -26, "#b7a0ff"),
        (-16, -40, "#8fe6e0"),
        (20, -26, "#b7a0ff"),
        (-26, -8, "#ff9fc9"),
    ):
        p.line(
            curve_points((x - 12, y + 2), (x, y - 9), (x + 11, y), (x + 2, y + 7)),
            width=4.5,
            color=color,
        )

    p.leg("legback1", -48, hip=-44, width=13, fill=face, foot="#6b3f6e")
    p.leg("legfront1", 24, hip=-44, width=13, fill=face, foot="#6b3f6e")

    p.part("neck", 8, -96, sway=Sway(1.5, phase=0.1))
    road = "-6,10 34,2 72,-28 66,-76 26,-90 -4,-60 14,-22 56,-14 90,-50 94,-100 88,-138"
    p.rope(road, width=24, color=wool)
    p.line("30,-3 61,-30 57,-68 29,-79 8,-56", width=4, color="#b7a0ff", alpha=0.9)
    # the end of the neck, which passes in front of its loop
    p.line("24,-14 56,-14 90,-50 94,-100 88,-138", width=34)
    p.line("4,-36 14,-22 56,-14 90,-50 94,-100 88,-138", width=24, color=wool)
    p.line("28,-16 56,-18 84,-50 89,-104", width=4, color="#8fe6e0", alpha=0.9)

    p.part("earb", 110, -274, of="head")
    p.stamp("leaf", 0, 10, 36, dark(wool, 0.12), turn=22, stretch=1.2)

    p.part("head", 102, -244, pivot=(-8, 24), of="neck")
    p.shape("-36,4 -34,-22 -14,-34 14,-34 32,-20 56,-2 60,14 44,26 12,28 -20,26", face)
    # the wool on the head
    p.shape(
        "-42,2 -44,-20 -34,-38 -14,-42 2,-52 18,-40 30,-26 16,-20 4,-26 -8,-18 -22,-20 -26,-2",
        wool,
    )
    p.oval(50, 6, 3, 4, flat("#4a2452"), outline=0)  # nostril
    p.smile(42, 16, 20, depth=4, line=3.5)
    p.blush(0, 14, 9)

    p.part("eyes", 102, -244, pivot=(14, -6), of="head")
    p.eyes(14, -5, 13, gap=30, iris="#7c3aed", mood="calm", lid=face)

    p.part("earf", 84, -276, of="head")
    p.stamp("leaf", 0, 10, 40, wool, turn=-20, stretch=1.2)

    p.add_flare("swirl")
    p.boost = 1.15
    p.frame_face(96, -222, size=166)
    return p


def sparkhopper():
    """Draws a grasshopper with mechanical legs."""
    p = Creature("sparkhopper", ink="#1c2c14", style="strike", flare="#ffc93c")
    shell, steel, volt = "#b6e04a", "#9fb2c8", "#ffd93c"

    p.part("legb2", -14, -66, of=None)
    p.rope("0,0 -46,-46 -30,42 -52,60", width=8, color=dark(steel, 0.25), outline=4.5)

    p.part("legb1", 48, -52, of=None)
    p.rope("0,0 16,20 14,46 28,48", width=6, color=dark(steel, 0.25), outline=4)

    p.part("body", 0, -62)
    p.shape("-98,26! -94,0 -54,-22 4,-36 52,-26 66,4 38,28 -24,32 -70,32", "#e9f5b8")
    for x in (-58, -34, -10, 14):  # the rings of the body
        p.line(curve_points((x + 4, 12), (x, 29)), width=4)
    p.shape("-106,14! -70,-22 -10,-48 44,-42 54,-18! 10,-10 -50,6!", shell)  # wing case
    p.shape("-80,-6 -30,-34 20,-42 30,-34 -24,-20", flat("#fff"), outline=0, alpha=0.4)  # shine
    p.circle(-2, -24, 6, volt, outline=3)
    p.circle(-32, -12, 5, volt, outline=3)

    p.part("earb", 82, -160, of="head", sway=Sway(9, phase=0.2))
    p.line("0,8 16,-32 48,-54", width=5)
    p.stamp("bolt", 46, -36, 38, volt, turn=40, stretch=1.3, outline=3.5)

    p.part("head", 70, -124, pivot=(-20, 20))
    p.shape("-44,14 -42,-22 -16,-42 18,-40 44,-18 50,12 30,36 0,42 -28,34", shell)
    p.shape("-4,40 -2,22 22,14 46,18 30,36 12,41", steel, outline=4)  # jaw
    p.line("12,24 14,36", width=3)
    p.line("26,21 28,33", width=3)
    p.blush(-22, 16, 9)

    p.part("eyes", 70, -124, pivot=(8, -8), of="head")
    p.eyes(8, -8, 21, gap=48, iris="#f59e0b", mood="kind", lid=shell, far=0.8)

    p.part("earf", 54, -160, of="head", sway=Sway(9, phase=0.3))
    p.line("0,8 4,-44 34,-76", width=5)
    p.stamp("bolt", 30, -56, 42, volt, turn=30, stretch=1.3, outline=3.5)

    p.part("legf1", 22, -48, of=None)
    p.rope("0,0 12,18 4,44 20,46", width=7, color=steel, outline=4)

    p.part("legf2", -44, -60, of=None)
    p.line("0,0 -44,-60 -34,-56", width=22)  # the knee in the background
    p.shape("12,12 -10,16 -56,-52 -62,-74 -44,-78 -20,-46 14,-10", steel)  # thigh
    p.rope("-54,-70 -18,44 -42,56", width=8, color=steel, outline=4.5)  # shin
    p.circle(-54, -68, 9, volt, outline=4)

    p.add_flare("bolt")
    p.frame_face(76, -140, size=190)
    return p


def duneblade():
    """Draws a lizard with a scarf and three blades."""
    p = Creature("duneblade", ink="#3a1f12", style="strike", flare="#ff7a4d")
    scale, sand, scarf, steel = "#e2a94e", "#ffeec0", "#d8433a", "#dfe8f5"

    p.part("tail", -40, -84, sway=Sway(9, phase=0.1))
    p.shape("12,-18 -34,-16 -70,-28 -88,-52 -76,-12 -34,16 14,18", scale)
    # the blade of the tail
    p.shape(
        "-74,-30! -96,-60 -104,-108! -128,-64 -112,-16 -82,-12!",
        p.gradient("#ffffff", steel, "#8a9ab8"),
    )

    p.arm("armb", 40, -118, length=34, width=9, fill=dark(scale, 0.2), turn=-70)
    # the blade in its far hand
    p.shape("-8,0! 10,0! 20,-46 4,-86! -2,-40", p.gradient(steel, "#8a9ab8"), at=(32, 16), turn=50)

    p.leg("legb", 22, hip=-62, width=13, fill=dark(scale, 0.22), foot=dark(sand, 0.25), toes=2)

    p.part("body", 0, -70)
    p.shape("-48,12 -58,-18 -36,-50 4,-72 40,-66 48,-34 34,4 0,22", scale)
    p.shape("-8,20 -8,-16 16,-52 44,-50 46,-30 34,4 12,18", flat(sand), outline=0)  # belly
    for y in (-34, -16, 2):
        p.line(curve_points((-2, y), (40, y - 4)), width=3, color="#d9a85a")

    p.leg("legf", -18, hip=-60, width=16, fill=scale, foot=sand, toes=2)

    p.part("hairscarf", 6, -134, sway=Sway(9, phase=0.35))
    # the loose end of the scarf
    p.shape("0,-6 -34,-14 -70,2 -104,-12! -96,14 -62,26 -28,14 2,16", scarf)

    p.part("head", 34, -170, pivot=(-14, 30))
    p.shape("-46,16 -50,-14 -28,-42 6,-46 38,-30 76,-12 84,4 66,20 22,28 -20,36", scale)
    p.shape("18,27 24,12 60,10 82,4 66,19 40,25", flat(sand), outline=0)  # lower jaw
    p.line("24,12 52,13 80,5", width=4)  # mouth
    p.circle(74, -5, 3, flat("#3a1f12"), outline=0)  # nostril
    for x, turn in ((-44, -62), (-36, -42), (-20, -24)):  # the spikes of the head
        p.stamp("spike", x, -24 - (x + 44) * 0.6, 30, scarf, turn=turn)
    p.shape("-52,22 -28,16 10,24 28,34 16,54 -20,54 -50,42", scarf)
    p.line("-36,28 4,40", width=4)

    p.part("eyes", 34, -170, pivot=(18, -10), of="head")
    p.eyes(18, -9, 15, gap=36, iris="#16a34a", mood="bold", lid=scale)

    p.arm("armf", -18, -112, length=36, width=11, fill=scale, turn=-64)
    # the blade in its near hand
    p.shape(
        "-9,0! 11,0! 24,-56 4,-108! -4,-50",
        p.gradient("#ffffff", steel, "#8a9ab8"),
        at=(34, 20),
        turn=58,
    )
    p.circle(34, 20, 9, scarf, outline=4)  # the hilt

    p.add_flare("claws")
    p.frame_face(40, -172, size=196)
    return p


def orchidra():
    """Draws a plant with three flowers as heads."""
    p = Creature("orchidra", ink="#33204a", style="cast", flare="#7ed957")
    stem, bloom, lip = "#7cc860", "#e88ae0", "#ffd24a"

    def blossom(size, color, turns=(0, 72, 144, 216, 288)):
        for turn in turns:
            p.stamp("petal", 0, 0, size, color, turn=turn, stretch=1.05)

    p.part("tail", -54, -28)
    p.rope("4,4 -26,4 -48,-18 -38,-40", width=7, color=stem)
    p.leaf(-36, -38, 32, "#a6e06a", turn=10, stretch=1.2)

    p.part("neck1", -18, -84, sway=Sway(4, phase=0.1))
    p.rope("0,8 -34,-24 -40,-70 -62,-92", width=10, color=stem)

    p.part("head1", -84, -184, pivot=(16, 18), of="neck1")
    blossom(50, dark(bloom, 0.12))
    p.oval(0, 0, 26, 25, stem)
    p.smile(6, 9, 12, depth=4, line=3.5)
    p.eyes(4, -4, 8, gap=20, iris="#7c3aed", mood="calm", lid=stem)

    p.part("neck2", 30, -84, sway=Sway(-4, phase=0.2))
    p.rope("0,8 32,-20 48,-48 74,-58", width=10, color=stem)

    p.part("head2", 112, -150, pivot=(-18, 8), of="neck2")
    blossom(44, dark("#ff9f8a", 0.08))
    p.oval(0, 0, 23, 22, stem)
    p.maw(6, 7, 14, 9, teeth=0, tongue=False)
    p.eyes(4, -4, 7.5, gap=18, iris="#7c3aed", mood="kind", lid=stem)

    p.part("neck3", 4, -84, sway=Sway(2))
    p.rope("0,10 8,-24 2,-66", width=13, color=stem)

    p.part("body", 0, -20)
    p.shape("-60,12 -74,-22 -54,-62 -14,-84 30,-82 62,-58 74,-20 58,12 0,20", stem)  # bulb
    # the leaves around the bulb
    for x, turn in ((-56, -76), (-30, -40), (0, 0), (30, 40), (56, 76)):
        p.stamp("leaf", x * 0.5, 12, 62, "#4f9c48", turn=turn, stretch=1.5)

    p.part("head3", 8, -206, pivot=(0, 40), of="neck3")
    blossom(88, bloom)
    for turn in range(0, 360, 72):
        # the veins of the petals
        p.line("0,-46 0,-72", turn=turn, width=4, color="#fff0ff", alpha=0.7)
    p.oval(2, 2, 45, 43, stem)
    p.shape("-14,44 8,34 32,42 26,62 8,70 -8,62", lip, outline=4)
    p.line("8,44 8,60", width=4, color="#d8702a")
    p.smile(12, 18, 24, depth=8)
    p.blush(-20, 14, 9, far=40)

    p.part("eyes", 8, -206, pivot=(10, -4), of="head3")
    p.eyes(10, -4, 15, gap=36, iris="#7c3aed", mood="kind", lid=stem)

    p.add_flare("leaves")
    p.frame_face(12, -204, size=214)
    return p


def prismoose():
    """Draws a moose with antlers of crystal."""
    p = Creature("prismoose", ink="#22305e", style="cast", flare="#5aa8ff")
    coat, mane = "#a8c4f0", "#6f7fd0"

    p.part("tail", -82, -96)
    p.stamp("feather", 4, 4, 38, mane, turn=-130, stretch=1.2)

    p.leg("legback2", -40, hip=-72, width=12, fill=dark(coat, 0.25), foot="#3f4a8c")
    p.leg("legfront2", 44, hip=-72, width=12, fill=dark(coat, 0.25), foot="#3f4a8c")

    p.part("body", 0, -78)
    p.shape("-80,0 -86,-30 -50,-46 -10,-44 24,-66 60,-50 66,-14 46,10 0,12 -50,16", coat)
    p.shape("-4,-46 20,-74 56,-62 76,-32 70,0! 56,-8 50,16! 36,-2 22,10! 14,-16 -2,-18", mane)

    p.leg("legback1", -58, hip=-70, width=14, fill=coat, foot="#3f4a8c")
    p.leg("legfront1", 26, hip=-68, width=14, fill=coat, foot="#3f4a8c")
    prisms = ("#ff8fb8", "#ffd870", "#8ff0b8", "#7fd8ff", "#c3a0ff")

    p.part("hornb", 88, -202, of="head")
    p.rope("-2,8 18,-10 34,-14", width=6, color="#dfe8ff")
    for i, turn in enumerate((-8, 20, 48)):
        p.crystal(14 + i * 9, -10, 52 - i * 6, prisms[i + 1], turn=turn, stretch=0.85)

    p.part("head", 68, -166, pivot=(-24, 26))
    p.shape("-46,16 -42,-20 -16,-40 16,-38 36,-18 66,-10 80,12 66,34 36,36 6,26 -24,34", coat)
    p.shape("34,35 32,12 52,0 76,6 78,20 64,33", "#d8e4ff", outline=4)  # muzzle
    p.oval(66, 8, 4, 5, flat("#22305e"), outline=0)  # nostril
    p.smile(52, 24, 26, depth=4)
    p.shape("-4,27 10,26 18,46 6,60! -6,44", mane)  # beard
    p.blush(2, 12, 9)

    p.part("eyes", 68, -166, pivot=(12, -10), of="head")
    p.eyes(12, -10, 14, gap=32, iris="#0891b2", mood="calm", lid=coat)

    p.part("earf", 34, -186, of="head")
    p.stamp("leaf", 0, 4, 36, coat, turn=-76, stretch=1.2)

    p.part("hornf", 54, -202, of="head")
    p.rope("2,10 -22,-6 -62,-16", width=7, color="#dfe8ff")
    for i, (x, turn) in enumerate(((-62, -52), (-48, -30), (-32, -10), (-16, 10), (-2, 26))):
        p.crystal(x, -10, (56, 68, 72, 60, 42)[i], prisms[i], turn=turn, stretch=0.85)

    p.add_flare()
    p.boost = 1.12
    p.frame_face(56, -190, size=224)
    return p


def glitchling():
    """Draws a broken screen with arms and legs. Two coloured shadows flicker behind it."""
    p = Creature("glitchling", ink="#1b1238", style="cast", flare="#c86bff", hover=10)
    shell, cyan, pink = "#8a6cf0", "#3df2ff", "#ff4fb0"

    # loose pixels
    for i, (x, y, size, color) in enumerate(
        ((-98, -170, 20, cyan), (104, -60, 16, pink), (-90, -46, 14, pink), (92, -206, 14, cyan))
    ):
        p.part("orb%d" % i, x, y, of=None, sway=Sway(0, swings=2, phase=i * 0.27, x=12, y=4))
        p.rect(-size / 2, -size / 2, size, size, flat(color), outline=4)

    p.part("ghost1", 0, -110, sway=Sway(0, swings=3, x=5))
    p.shape("-78,-62! 58,-66! 62,52! -74,56!", flat(cyan), outline=0, alpha=0.75)

    p.part("ghost2", 0, -110, sway=Sway(0, swings=3, phase=0.5, x=5))
    p.shape("-58,-54! 80,-58! 82,62! -56,64!", flat(pink), outline=0, alpha=0.75)

    p.part("armb", 70, -92)
    p.shape("0,-12! 22,-12! 22,-2! 36,-2! 36,20! 14,20! 14,10! 0,10!", dark(shell, 0.2))

    p.part("legb", 26, -48)
    p.shape("-14,0! 14,0! 14,22! 24,22! 24,36! -14,36!", dark(shell, 0.2))

    p.part("body", 0, -110)
    # case
    p.shape(
        "-66,-64! 30,-64! 30,-78! 52,-78! 52,-64! 68,-64! 68,-8! 80,-8! 80,14! 68,14! 68,60! "
        "-10,60! -10,70! -34,70! -34,60! -66,60! -66,24! -78,24! -78,2! -66,2!",
        shell,
    )
    p.rect(-40, -46, 96, 78, flat("#17102b"), corner=8, outline=4)  # screen
    p.rect(-36, -20, 88, 7, flat(cyan), outline=0, alpha=0.18)  # lines of interference
    p.rect(-36, 6, 88, 5, flat(pink), outline=0, alpha=0.25)
    # mouth
    p.shape(
        "-8,16! 2,16! 2,24! 22,24! 22,16! 32,16! 32,8! 22,8! 22,16! 2,16! 2,8! -8,8!",
        flat(cyan),
        outline=0,
    )

    p.part("eyes", 0, -110, pivot=(12, -16))
    p.shape("-22,-32! 4,-32! 4,-4! -22,-4!", flat(cyan), outline=0)
    p.shape("-12,-26! 0,-26! 0,-12! -12,-12!", flat("#17102b"), outline=0)
    p.shape("24,-32! 46,-32! 46,-4! 24,-4!", flat(pink), outline=0)
    p.shape("34,-26! 44,-26! 44,-12! 34,-12!", flat("#17102b"), outline=0)

    p.part("legf", -22, -48)
    p.shape("-16,0! 14,0! 14,22! 26,22! 26,38! -16,38!", shell)

    p.part("armf", -70, -96)
    p.shape("2,-14! -20,-14! -20,0! -36,0! -36,26! -10,26! -10,14! 2,14!", shell)

    p.add_flare("swirl")
    p.frame_face(4, -120, size=224)
    return p


PETS = (
    hushowl,
    rustroller,
    cragmane,
    fernfox,
    gloomgill,
    loopaca,
    sparkhopper,
    duneblade,
    orchidra,
    prismoose,
    glitchling,
)
