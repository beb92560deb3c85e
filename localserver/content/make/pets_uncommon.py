"""The uncommon pets."""

from draw import curve_points, dark, flat, light
from parts import Creature
from rig import Sway


def cogsnout():
    """Draws a pig that is half machine, with a gear as its snout."""
    p = Creature("cogsnout", ink="#2b2438", style="slam", flare="#ffc93c")
    steel, copper, pink = "#a9b4cc", "#e08a4a", "#f2a0a8"

    p.part("tail", -84, -80, sway=Sway(10, swings=2))
    p.rope(
        "4,0 -10,-10 -4,-20 -18,-16 -14,-30 -28,-26 -24,-40", width=5, color="#ffc93c", outline=4
    )

    p.leg("legback2", -30, hip=-40, width=16, fill=dark(steel, 0.3), foot="#6b5a70")
    p.leg("legfront2", 56, hip=-40, width=16, fill=dark(steel, 0.3), foot="#6b5a70")

    p.part("body", 0, -46)
    p.shape("-88,-10 -84,-62 -44,-94 14,-98 62,-80 78,-36 66,10 10,24 -60,18", pink)
    # the metal part of the body
    p.shape("-86,-14! -82,-64 -44,-94 4,-99 30,-94! 20,-40! 26,12! -40,14! -74,6!", steel)
    p.line("-30,-94 -40,-40 -34,14", width=4)  # seam
    for x, y in ((-70, -52), (-66, -10), (-46, -80), (10, -80), (6, -2), (-22, -82)):  # rivets
        p.circle(x, y, 4.5, "#ffd98a", outline=2.5)
    p.shine(-60, -66, 14, 6, turn=-42)

    p.leg("legback1", -56, hip=-40, width=19, fill=steel, foot="#6b5a70")
    p.leg("legfront1", 32, hip=-40, width=19, fill=steel, foot="#6b5a70")

    p.part("earb", 96, -152, of="head")
    p.stamp("ear", 0, 8, 44, dark(pink, 0.12), turn=42, stretch=1.1)

    p.part("head", 68, -112, pivot=(-26, 20))
    p.shape("-50,8 -46,-30 -16,-50 26,-48 54,-24 58,10 36,38 -6,44 -38,34", pink)
    # a copper plate on the forehead
    p.shape("-48,-4! -42,-34 -16,-50 16,-51! 10,-30! -16,-18! -30,2!", copper)
    p.circle(-26, -26, 4, "#ffd98a", outline=2.5)
    p.maw(22, 26, 34, 12, teeth=0, tongue=False)
    p.stamp("fang", -2, 32, -26, "#fff6d8", turn=8)
    p.gear(44, 10, 25, "#ffc93c", teeth=9, hole=0)
    p.oval(38, 10, 4, 6, flat("#2b2438"), outline=0)  # nostrils
    p.oval(50, 10, 4, 6, flat("#2b2438"), outline=0)

    p.part("eyes", 68, -112, pivot=(12, -14), of="head")
    p.eyes(12, -14, 15, gap=40, iris="#1d4ed8", mood="bold", lid=pink)

    p.part("earf", 38, -152, of="head")
    p.stamp("ear", 0, 12, 50, steel, turn=-34, stretch=1.1)

    p.add_flare("bolt")
    p.frame_face(70, -118, size=170)
    return p


def emberhorn():
    """Draws a ram with dark wool and a burning tail."""
    p = Creature("emberhorn", ink="#3a1018", style="strike", flare="#ff7a4d")
    wool, face, horn = "#5b3f5c", "#ff9c5a", "#ffcf5a"

    p.part("tail", -80, -78)
    p.stamp("flame", 2, 6, 46, "#ff8a2e", turn=-64, inner=flat("#ffe27a"))

    p.leg("legback2", -34, hip=-44, width=11, fill=dark(face, 0.3), foot="#2a0c14")
    p.leg("legfront2", 48, hip=-44, width=11, fill=dark(face, 0.3), foot="#2a0c14")

    p.part("body", 0, -52)
    p.shape(
        "-80,4 -92,-22 -80,-44 -74,-70 -48,-76 -28,-92 0,-82 24,-92 46,-74 68,-66 70,-38 82,-16 "
        "66,2 56,20 28,14 6,24 -18,14 -44,22 -58,8",
        wool,
    )
    for x, y in ((-54, -40), (-18, -56), (22, -58), (-32, -14), (8, -22), (44, -30)):  # curls
        p.line(curve_points((x - 10, y), (x, y + 9), (x + 10, y - 2)), width=4, color="#8a5f86")

    p.leg("legback1", -54, hip=-42, width=13, fill=face, foot="#2a0c14")
    p.leg("legfront1", 30, hip=-42, width=13, fill=face, foot="#2a0c14")

    p.part("hornb", 92, -156, of="head")
    p.shape("-14,8 -8,-22 16,-40 42,-28 46,2 26,16! 32,-4 22,-16 10,-8 8,12", horn)

    p.part("head", 62, -126, pivot=(-16, 24))
    p.shape("-40,-20 -22,-44 12,-48 42,-34 54,-2 56,26 38,44 14,42 -6,24 -34,8", face)
    # the wool on the head
    p.shape(
        "-44,-16 -46,-38 -24,-58 -4,-52 12,-66 30,-50 46,-42 34,-28 18,-36 4,-24 -12,-34 -24,-18",
        wool,
    )
    p.oval(40, 28, 15, 12, flat("#ffd7a8"), outline=0)  # muzzle
    p.oval(46, 20, 3.4, 4.5, flat("#3a1018"), outline=0)  # nostrils
    p.oval(34, 22, 3, 4.5, flat("#3a1018"), outline=0)
    p.smile(36, 34, 18, depth=4, line=3.5)

    p.part("eyes", 62, -126, pivot=(20, -8), of="head")
    p.eyes(20, -8, 15, gap=36, iris="#dc2626", mood="bold", lid=face)

    p.part("hornf", 34, -152, of="head")
    p.shape(
        "14,14 -8,18 -38,4 -46,-28 -26,-54 8,-54 28,-32 22,-4! 10,-20 -4,-32 -20,-26 -20,-8 -2,0",
        horn,
    )
    # the grooves of the horn
    for points in ("-38,4 -22,-6", "-45,-26 -23,-22", "-26,-54 -14,-32", "8,-54 4,-32"):
        p.line(points, width=3.5, color="#c4701a")

    p.add_flare("claws")
    p.frame_face(58, -136, size=176)
    return p


def murkling():
    """Draws a hooded ghost with a lantern."""
    p = Creature("murkling", ink="#120b24", style="cast", flare="#8c7bb8", hover=10)
    cloak, glow = "#5a4a8c", "#a6ff7a"

    p.part("armb", 50, -96)
    p.rope("0,0 22,10 34,-4", width=8, color="#2a2048")

    p.part("orb", 94, -104, pivot=(0, -22), sway=Sway(8, phase=0.4))
    p.line("0,-26 0,-16", width=4)
    p.circle(0, 2, 32, p.halo(glow, strength=0.6), outline=0)
    # the glass of the lantern
    p.shape("-14,-12! 14,-12! 17,14! -17,14!", p.glow(glow, edge=1), outline=5)
    p.rect(-12, -18, 24, 7, "#c9a24a", corner=3)  # its lid
    p.rect(-16, 13, 32, 7, "#c9a24a", corner=3)  # its bottom

    p.part("body", 0, -20)
    p.shape(
        "-62,-8 -60,-60 -40,-104 0,-116 40,-104 58,-58 66,-8 50,10! 40,-6 26,14! 12,-4 -4,20! "
        "-18,-4 -32,14! -44,-4 -56,10!",
        cloak,
    )
    p.line("8,-86 14,-50 8,-10", width=4, color="#3b2f66")  # folds
    p.line("-26,-80 -32,-40", width=4, color="#3b2f66")

    p.part("head", 4, -164, pivot=(-4, 40))
    # hood
    p.shape(
        "-66,26 -72,-14 -48,-52 -20,-66 -22,-88 -48,-102! -6,-104 24,-72 56,-44 72,-6 62,28 30,46 "
        "-30,46",
        cloak,
    )
    # the darkness in the hood
    p.shape("-30,14 -30,-20 -4,-38 34,-36 56,-14 54,18 30,36 -8,36", flat("#17102b"), outline=4)
    p.line("10,22! 18,17! 25,23! 32,17! 40,21!", width=4, color=glow)  # mouth

    p.part("eyes", 4, -164, pivot=(18, -8), of="head")
    p.eyes(18, -8, 16, gap=42, iris=glow, mood="glow", lid=cloak, look=0.1)

    p.part("armf", -40, -94)
    p.shape("10,-12 -12,-4 -22,24 -8,40 12,34 20,8", cloak)  # sleeve
    p.circle(0, 38, 9, "#2a2048", outline=4)  # hand

    p.add_flare("swirl")
    p.frame_face(2, -172, size=190)
    return p


def puffcap():
    """Draws a toadstool with a skirt of leaves."""
    p = Creature("puffcap", ink="#4a1f33", style="cast", flare="#7ed957")
    cap, stalk = "#ff7d8a", "#fff0d2"

    p.leg("legb", 18, hip=-26, width=14, fill=dark(stalk, 0.18))

    p.part("armb", 36, -72)
    p.oval(14, 4, 17, 10, dark(stalk, 0.12), turn=16)

    p.part("body", 0, -24)
    p.shape("-42,8 -52,-34 -44,-92 0,-108 46,-92 54,-34 42,8 0,18", stalk)
    for x, turn in ((-34, -158), (-14, -172), (8, 178), (28, 162), (40, 150)):  # the skirt
        p.stamp("leaf", x, -16, 34, "#7ccf4f", turn=turn, stretch=1.3, outline=4)
    p.smile(18, -40, 24, depth=9)
    p.blush(-16, -42, 11, far=46)

    p.leg("legf", -16, hip=-26, width=15, fill=stalk)

    p.part("eyes", 0, -24, pivot=(16, -64))
    p.eyes(16, -64, 18, gap=44, iris="#7c4a1e", mood="kind", lid=stalk)

    p.part("head", 0, -124, pivot=(0, 20), sway=Sway(3, phase=0.2))
    p.shape("-100,6 -96,-40 -56,-84 0,-98 56,-86 96,-44 102,4 60,20 0,16 -62,20", cap)
    # the lower side of the cap
    p.shape("-88,8 -40,0 0,-2 44,0 92,6 60,18 0,13 -62,18", flat("#ffe6cf"), outline=0, alpha=0.85)
    # spots
    for x, y, rx, ry, turn in (
        (-46, -48, 19, 15, -30),
        (10, -66, 22, 16, 4),
        (62, -34, 15, 13, 36),
        (-4, -22, 10, 8, 0),
        (-78, -16, 9, 10, 0),
    ):
        p.oval(x, y, rx, ry, flat("#fff6e8"), turn=turn, outline=3.5)
    p.shine(-40, -76, 22, 7, turn=-28)

    p.part("armf", -40, -70)
    p.oval(-12, 6, 18, 11, stalk, turn=-24)

    # glowing spores
    for i, (x, y, radius) in enumerate(((-92, -166, 7), (84, -196, 9), (112, -140, 6))):
        p.part("orb%d" % i, x, y, of=None, sway=Sway(0, phase=i * 0.3, x=5, y=12))
        p.circle(0, 0, radius * 2, p.halo("#ffe98a", strength=0.7), outline=0)
        p.circle(0, 0, radius * 0.7, flat("#fffbe0"), outline=0)

    p.add_flare("leaves")
    p.frame_face(2, -134, size=224)
    return p


def quillow():
    """Draws a hedgehog with feathers instead of spines, which holds a quill."""
    p = Creature("quillow", ink="#16264f", style="cast", flare="#5aa8ff")
    coat, quill = "#f3dfc4", "#5fa0f0"

    # the feathers on its back
    for i, (turn, x, y, length, shade) in enumerate(
        (
            (-112, -46, -60, 84, 0.2),
            (-92, -52, -84, 96, 0.05),
            (-72, -48, -104, 104, 0.2),
            (-52, -36, -122, 108, 0.05),
            (-32, -18, -134, 108, 0.2),
            (-14, 4, -140, 100, 0.05),
        )
    ):
        p.part("hair%d" % i, x, y, sway=Sway(3, phase=i * 0.12))
        p.stamp(
            "feather",
            0,
            6,
            length,
            dark(quill, shade) if i % 2 else light(quill, 0.25),
            turn=turn,
            stretch=0.92,
        )
        p.line("0,0 0,-%d" % (length * 0.8), at=(0, 6), turn=turn, width=3, color="#dcecff")

    p.leg("legb", 30, hip=-30, width=14, fill=dark(coat, 0.15))

    p.part("body", 0, -34)
    p.shape("-62,10 -74,-34 -54,-82 -10,-104 36,-92 58,-52 54,0 24,20 -30,20", quill)  # back
    p.shape("-14,16 -16,-24 8,-56 44,-54 58,-24 50,4 24,19", coat, outline=0)  # belly

    p.leg("legf", -22, hip=-30, width=16, fill=coat)

    p.part("head", 34, -128, pivot=(-18, 28))
    p.shape("-50,14 -54,-24 -26,-52 12,-50 42,-28 66,2! 78,14 68,22 36,34 -8,40", coat)
    # the blue fur on the head
    p.shape("-54,8! -62,-28 -34,-60 4,-58 30,-42! 6,-36! -2,-22! -22,-20! -26,0! -44,2!", quill)
    p.nose(74, 12, 8)
    p.smile(40, 18, 28, depth=6)
    p.blush(8, 16, 11)

    p.part("eyes", 34, -128, pivot=(20, -8), of="head")
    p.eyes(20, -8, 16, gap=38, iris="#1d4ed8", mood="calm", lid=coat)

    p.part("earf", 8, -168, of="head")
    p.oval(-2, 0, 14, 14, coat)
    p.oval(-1, 1, 7, 7, flat("#f0a9a0"), outline=0)

    p.arm("armf", 20, -76, length=46, width=11, fill=coat, turn=-66)
    p.stamp("feather", 40, 28, 74, "#ffffff", turn=52, stretch=0.8)  # quill
    p.line("0,8 0,-52", at=(40, 28), turn=52, width=3)

    p.add_flare()
    p.frame_face(20, -140, size=214)
    return p


def staticat():
    """Draws a sitting cat whose tail ends in a plug."""
    p = Creature("staticat", ink="#141c3d", style="cast", flare="#ffc93c")
    fur, volt = "#4a66b8", "#ffe14a"

    p.part("tail", -50, -34, sway=Sway(12, phase=0.1))
    p.rope("10,8 -26,4 -46,-26 -36,-62 -52,-92", width=11, color=fur)
    p.shape("-14,0! -14,-22 14,-22! 14,0!", "#d4dcef", at=(-54, -94), turn=-18)  # plug
    p.line("-6,-24 -6,-36", at=(-54, -94), turn=-18, width=5)  # the pins of the plug
    p.line("6,-24 6,-36", at=(-54, -94), turn=-18, width=5)

    p.part("body", 0, -10)
    p.shape("-56,8 -62,-34 -42,-80 -10,-104 26,-100 46,-66 52,-20 46,8 0,14", fur)
    # the white fur of the chest
    p.shape(
        "4,-96 -10,-66! 2,-70 0,-46! 14,-54 20,-34! 28,-56 42,-50! 36,-72 40,-92",
        flat("#eaf2ff"),
        outline=0,
    )
    # a flash on its side
    p.shape(
        "-14,-46! 12,-100! 6,-60! 28,-60! -8,0! 2,-44!",
        flat(volt),
        at=(-34, -12),
        size=0.42,
        turn=-8,
        outline=0,
    )

    p.part("legf", 16, -44)
    p.shape("-14,-6 -12,34 -14,44 22,44 22,32 12,26 12,-6", fur)
    p.line("4,34 5,42", width=3)  # toes
    p.line("12,34 13,42", width=3)

    p.part("earb", 52, -196, of="head")
    p.stamp("ear", 0, 12, 66, dark(fur, 0.15), turn=24, stretch=0.95, inner=flat(volt))

    p.part("head", 10, -150, pivot=(-4, 40))
    p.shape(
        "-58,-22 -34,-48 4,-54 42,-46 62,-20 84,-14! 66,2 88,16! 60,20 66,38! 36,36 8,44 -24,36 "
        "-58,42! -54,22 -86,20! -66,2 -84,-16!",
        fur,
    )
    p.shape("0,40 2,20 22,12 44,20 46,33 8,43", flat("#eaf2ff"), outline=0)  # muzzle
    for turn, x in ((-16, -8), (2, 6), (18, 20)):  # stripes
        p.stamp("bolt", x, -34, 26, flat(volt), turn=turn, stretch=0.7, outline=0)
    p.nose(26, 14, 6, color="#ff9f43")
    p.line("16,25 22,29 26,21 32,29 38,24", width=3.5)  # mouth
    p.line("48,20 76,14! 72,20! 92,16", width=3, color=volt)  # whiskers
    p.line("48,26 74,30! 70,34! 88,36", width=3, color=volt)

    p.part("eyes", 10, -150, pivot=(16, -8), of="head")
    p.eyes(16, -8, 20, gap=50, iris=volt, mood="wild", lid=fur, look=0.1)

    p.part("earf", -30, -194, of="head")
    p.stamp("ear", 0, 14, 72, fur, turn=-22, inner=flat(volt))

    p.add_flare("bolt")
    p.frame_face(6, -162, size=210)
    return p


def twirlwisp():
    """Draws a whirlwind made of sweet cream."""
    p = Creature("twirlwisp", ink="#5a1650", style="cast", flare="#c86bff", hover=12)
    pink, mint = "#ff8fd2", "#8ff0d8"

    p.part("tail2", 6, -30, sway=Sway(9, swings=2, phase=0.25, x=6))
    p.shape("-18,-10 22,-14 30,-2 8,10 -22,34! -10,14 -26,2", mint)  # tip

    p.part("tail1", 2, -62, sway=Sway(5, swings=2, phase=0.12, x=5))
    p.shape("-42,-8 8,-20 50,-8 40,12 4,20 -36,12", pink)  # lower layer
    p.line("-34,2 4,10 40,0", width=4, color="#ffffff", alpha=0.6)

    p.part("armb", 60, -110, sway=Sway(10, swings=2, phase=0.3))
    p.rope("-4,0 18,10 24,-12 44,-8", width=7, color=mint)

    p.part("body", 0, -92)
    p.shape("-62,-6 -8,-24 58,-10 66,6 10,20 -58,12", mint)  # upper layer
    p.line("-48,2 4,11 52,0", width=4, color="#ffffff", alpha=0.6)

    p.part("head", 4, -160, pivot=(0, 44))
    p.shape(
        "-78,14 -70,-24 -34,-50 -22,-74 6,-92 36,-78 34,-54 16,-56 18,-66 6,-70 0,-54 44,-44 "
        "74,-14 76,16 40,40 -38,40",
        pink,
    )
    p.line("-60,22 4,34 62,20", width=4, color="#ffffff", alpha=0.5)
    p.shine(-44, -20, 16, 8, turn=-40)
    p.smile(24, 14, 28, depth=10)
    p.blush(-18, 14, 12, far=64)

    p.part("eyes", 4, -160, pivot=(24, -10), of="head")
    p.eyes(24, -10, 20, gap=48, iris="#0d9488", mood="kind", lid=pink)

    p.part("armf", -58, -112, sway=Sway(-10, swings=2, phase=0.3))
    p.rope("4,0 -20,12 -28,-10 -50,-4", width=7, color=mint)

    # stars that fly around it
    for i, (x, y, color) in enumerate(
        ((112, -186, "#fff3a8"), (-102, -176, mint), (-84, -64, "#fff3a8"))
    ):
        p.part("orb%d" % i, x, y, of=None, sway=Sway(40, phase=i * 0.3, x=8, y=6))
        p.star(0, 0, 13, flat(color), tips=4, inner=0.4, outline=3.5)

    p.add_flare("swirl")
    p.frame_face(2, -170, size=206)
    return p


def brawlbat():
    """Draws a bat with boxing gloves."""
    p = Creature("brawlbat", ink="#38101c", style="strike", flare="#ff7a4d")
    fur, glove, skin = "#9c5a78", "#ff5a3c", "#e8a0a8"
    wing = "0,0! 22,-58! 64,-84! 58,-50 84,-38! 62,-22 70,4! 40,0 30,20!"

    p.part("wingb", 24, -104, sway=Sway(7, swings=2))
    p.shape(wing, dark(glove, 0.35))

    p.part("wingf", -24, -104, sway=Sway(-7, swings=2))
    p.shape(wing, dark(glove, 0.25), stretch=-1.15)
    p.line("0,0 -25,-58", width=4)

    p.arm("armb", 34, -98, length=50, width=11, fill=dark(fur, 0.15), turn=-84)
    p.oval(54, 2, 24, 22, glove)
    p.line("38,14 42,-12", width=4, color="#fff0d8")  # the seam of the glove

    p.leg("legb", 18, hip=-34, width=14, fill=dark(fur, 0.15), foot="#fff0d8")

    p.part("body", 0, -38)
    p.shape("-36,10 -42,-30 -30,-66 0,-74 32,-64 42,-30 34,10 0,20", fur)
    p.shape("-37,0 -40,-16 0,-8 41,-16 36,4 0,12", "#ffc93c", outline=4)  # belt
    p.star(14, -4, 10, "#fff0d8", outline=3)

    p.leg("legf", -16, hip=-34, width=15, fill=fur, foot="#fff0d8")

    p.part("earb", 44, -196, of="head")
    p.shape("-22,10! -12,-44 22,-88! 34,-40 14,14!", dark(fur, 0.12))

    p.part("head", 6, -158, pivot=(-4, 34))
    p.shape("-56,6 -54,-24 -28,-46 6,-50 38,-44 58,-20 56,10 30,34 0,38 -36,32", fur)
    p.shape("-14,34 -10,10 20,0 48,10 46,24 20,36", flat(skin), outline=0, alpha=0.85)  # muzzle
    p.shape("14,2 22,-8 34,-8 40,3 28,9", "#5a2338", outline=3)  # nose
    p.maw(24, 15, 32, 13, fangs=(14, 34))
    # headband
    p.shape("-56,-16! -2,-28! 56,-20! 56,-32! 0,-44! -50,-32!", flat("#fff0d8"), outline=4)

    p.part("eyes", 6, -158, pivot=(14, -8), of="head")
    p.eyes(14, -6, 17, gap=46, iris="#f59e0b", mood="bold", lid=fur)

    p.part("earf", -34, -194, of="head")
    p.shape("-20,16! -44,-40 -34,-96! 4,-48 26,4!", fur)
    p.shape("-14,8! -30,-36 -28,-72! -4,-40 12,2!", flat(skin), outline=0)  # the inside of the ear

    p.arm("armf", -32, -94, length=50, width=13, fill=fur, turn=-62)
    p.oval(28, 32, 27, 25, glove)
    p.shine(20, 22, 9, 5, turn=-30)
    p.line("8,40 16,16", width=4, color="#fff0d8")

    p.add_flare()
    p.boost = 1.12
    p.frame_face(6, -180, size=210)
    return p


PETS = (
    cogsnout,
    emberhorn,
    murkling,
    puffcap,
    quillow,
    staticat,
    twirlwisp,
    brawlbat,
)
