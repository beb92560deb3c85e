"""The epic pets."""

from draw import corners, curve_points, dark, flat, light
from parts import Creature
from rig import Sway

GOLD = "#ffc84a"


def ironmaw():
    """Draws a crocodile of steel with a furnace in its mouth."""
    p = Creature("ironmaw", ink="#171c2e", style="slam", flare="#ffc93c")
    iron, hazard, steel = "#6d83a8", "#ffbe2e", "#c9d5e8"

    # the chimneys on its back
    for name, x, y, height in (("orb1", -62, -150, 44), ("orb2", -34, -164, 52)):
        p.part(name, x, y, of="body", sway=Sway(2, swings=2))
        p.shape(corners((-11, height), (-12, -6), (12, -6), (11, height)), dark(iron, 0.25))
        p.oval(0, -6, 15, 7, steel)
        p.oval(0, -6, 8, 3, flat("#ff8a2e"), outline=0)

    p.part("tail", -104, -84, sway=Sway(8, phase=0.1))
    p.shape("14,-22! -20,-26! -30,-8! -62,-12! -84,10! -56,14! -24,18! 14,20!", iron)
    p.line("-20,-24 -18,16", width=4)

    p.leg("legback2", -38, hip=-50, width=22, fill=dark(iron, 0.3), foot=dark(steel, 0.3), toes=2)
    p.leg("legfront2", 58, hip=-50, width=22, fill=dark(iron, 0.3), foot=dark(steel, 0.3), toes=2)

    p.part("body", 0, -56)
    p.shape("-110,4! -116,-48! -86,-92! -20,-106! 50,-96! 70,-60! 62,10! 10,24! -70,22!", iron)
    # the light on its back
    p.shape(
        "-86,-92! -20,-106! 50,-96! 40,-80! -24,-88! -74,-74!", flat("#fff"), outline=0, alpha=0.28
    )
    p.shape("-112,-8! -114,-30! 64,-26! 62,-4!", hazard, outline=4)  # a warning stripe
    for x in range(-100, 60, 32):  # the black bars of the stripe
        p.shape(
            corners((x, -7), (x + 10, -29), (x + 24, -29), (x + 14, -7)), flat("#171c2e"), outline=0
        )
    for x, y in ((-92, -66), (-58, -80), (-92, 8), (-56, 12), (-20, 14)):  # rivets
        p.circle(x, y, 4.5, steel, outline=2.5)

    p.leg("legback1", -68, hip=-48, width=25, fill=iron, foot=steel, toes=3)

    p.part("jaw", 24, -84, of="body")
    p.shape("-14,-6! -4,34! 40,54! 104,46! 130,14! 116,0! 40,16! 10,-10!", steel)
    p.shape(
        "-6,20! 0,34! 40,53! 102,45! 112,34! 60,36! 20,28!", dark(iron, 0.1), outline=0, alpha=0.6
    )
    for x, y in ((34, 12), (56, 12), (78, 8), (100, 4)):  # lower teeth
        p.shape(corners((x - 10, y + 4), (x + 2, y - 28), (x + 12, y + 2)), "#ffffff", outline=4)

    p.part("head", 52, -134, pivot=(-30, 26))
    # the fire in the mouth
    p.shape(
        "-30,34! -10,20! 78,20! 88,30! 30,52! -18,50!", p.gradient("#ff5a1e", "#ffd23c"), outline=4
    )
    # head
    p.shape("-62,30! -66,-14! -36,-44! 22,-46! 50,-24! 96,-14! 106,10! 96,26! 20,22! -16,40!", iron)
    # the light on the head
    p.shape(
        "-36,-44! 22,-46! 50,-24! 96,-14! 90,-4! 40,-8! 10,-30! -30,-30!",
        flat("#fff"),
        outline=0,
        alpha=0.3,
    )
    for x in (16, 40, 64, 88):  # upper teeth
        p.shape(corners((x - 11, 20), (x, 46), (x + 11, 20)), "#ffffff", outline=4)
    p.oval(90, 0, 4, 5, flat("#171c2e"), outline=0)  # nostril
    p.circle(-38, 8, 16, hazard)  # the joint of the jaw
    p.gear(-38, 8, 11, steel, teeth=6, hole=0.4, outline=3)
    p.stamp("spike", -30, -40, 34, hazard, turn=-26, stretch=0.9)
    p.stamp("spike", 0, -44, 40, hazard, turn=-6, stretch=0.9)

    p.part("eyes", 52, -134, pivot=(22, -18), of="head")
    p.shape("-4,-14! 40,-4! 34,-26! 4,-32!", flat("#171c2e"), outline=0)  # the eye socket
    p.shape("4,-15! 34,-8! 28,-21! 8,-25!", p.glow("#ff4a2e", edge=1), outline=0)  # the glowing eye

    p.leg("legfront1", 22, hip=-46, width=25, fill=iron, foot=steel, toes=3)

    p.add_flare("bolt")
    p.frame_face(62, -128, size=216)
    return p


def blazewarden():
    """Draws a knight whose helmet burns."""
    p = Creature("blazewarden", ink="#3a0a14", style="slam", flare="#ff7a4d")
    plate, cloth, fire = "#c8384a", "#7a1f4a", "#ff9a2e"

    p.part("hairflame", -4, -226, sway=Sway(4, swings=2))
    p.stamp("flame", -12, 14, 92, fire, turn=-16, stretch=1.15, inner=flat("#ffe27a"))
    p.stamp("flame", 14, 14, 80, "#ff7a2e", turn=14, inner=flat("#ffe27a"))

    p.part("tail", -34, -150, sway=Sway(4, phase=0.2))
    p.shape("0,-10! 30,-10! 10,120! -12,132 -30,116! -44,130 -62,112! -38,40", cloth)  # cloak
    p.line("-8,20 -30,112", width=4)

    p.arm("armb", 50, -138, length=66, width=18, fill=dark(plate, 0.2), turn=-40, hand=GOLD)

    p.part("orbsword", 96, -96, of="armb")
    # blade
    p.shape("-8,8! -9,-74! 0,-98! 9,-74! 8,8!", p.gradient("#fff6d0", "#ffb03a", "#ff5a2e"))
    p.shape("-22,6! 22,6! 18,18! -18,18!", GOLD, outline=4)  # hilt

    p.leg("legb", 28, hip=-54, width=23, fill=dark(plate, 0.25), foot=dark(GOLD, 0.25))

    p.part("body", 0, -60)
    p.shape("-54,14! -64,-50 -58,-90 0,-108 58,-90 66,-50 54,14! 20,26! -20,26!", plate)  # armour
    p.shape("-55,6! 55,6! 48,24! 20,40! 0,26! -20,40! -50,24!", GOLD, outline=4)  # belt
    # the emblem on the chest
    p.shape("-10,-78! 14,-90! 40,-78! 38,-44! 14,-24! -8,-44!", GOLD, outline=4)
    p.stamp("flame", 15, -38, 40, "#ff5a2e", inner=flat("#ffe27a"))

    p.leg("legf", -28, hip=-52, width=26, fill=plate, foot=GOLD)

    p.part("head", 6, -188, pivot=(-4, 34))
    # helmet
    p.shape("-50,30 -56,-14 -36,-44 4,-54 42,-44 60,-12 54,28! 34,44! 4,38! -30,44!", plate)
    # the dark opening of the helmet
    p.shape("-22,18 -26,-12 0,-24 30,-24 52,-12 50,16 30,28 4,26", flat("#2a0a18"), outline=4)
    # the crest of the helmet
    p.shape("-14,-42! 4,-66! 22,-44! 18,-18! 2,-12! -8,-20!", GOLD, outline=4)
    p.shape("-52,-12! -84,-46! -64,-2! -54,10!", GOLD)  # the wings of the helmet
    p.shape("56,-14! 88,-44! 74,-2! 58,8!", dark(GOLD, 0.15))
    p.stamp("flame", 14, 26, 22, flat("#ff8a2e"), stretch=1.5, outline=0)

    p.part("eyes", 6, -188, pivot=(14, 0), of="head")
    p.eyes(14, 2, 13, gap=36, iris="#ffd23c", mood="glow", lid=plate)

    p.part("armf", -52, -136)
    p.oval(0, 0, 30, 27, GOLD)  # shoulder
    p.oval(0, 0, 16, 14, plate, outline=4)

    p.part("shield", -26, -86, of="body", sway=Sway(2, phase=0.2))
    p.shape("-52,-56! 0,-70! 54,-56! 56,8 32,54 0,76! -32,54 -54,8", GOLD)  # the rim of the shield
    p.shape("-40,-44! 0,-56! 42,-44! 43,6 24,42 0,58! -24,42 -41,6", plate, outline=4)  # shield
    p.star(0, -2, 34, GOLD, tips=8, inner=0.55, outline=4)
    p.circle(0, -2, 13, "#ff7a2e", outline=4)
    p.shine(-24, -34, 10, 5, turn=-30)

    p.add_flare()
    p.frame_face(8, -196, size=206)
    return p


def duskstag():
    """Draws a stag with the night sky in its antlers."""
    p = Creature("duskstag", ink="#160d30", style="cast", flare="#8c7bb8")
    coat, mist, moon = "#6a55a8", "#b49cf0", "#ffe9a8"

    p.part("tail", -88, -128)
    p.stamp("flame", 4, 6, 58, mist, turn=-76, stretch=1.1)

    p.leg("legback2", -44, hip=-96, width=11, fill=dark(coat, 0.3), foot="#160d30")
    p.leg("legfront2", 44, hip=-96, width=11, fill=dark(coat, 0.3), foot="#160d30")

    p.part("body", 0, -100)
    p.shape("-86,6 -94,-28 -62,-48 -14,-40 30,-62 62,-52 68,-16 48,14 0,8 -52,18", coat)
    # the spots of its coat
    for x, y, radius in (
        (-66, -18, 4),
        (-50, -30, 6),
        (-38, -12, 4),
        (-24, -26, 5),
        (-6, -16, 4),
        (10, -30, 5),
    ):
        p.circle(x, y, radius, flat(moon), outline=0, alpha=0.8)
    # mane
    p.shape("20,-62 52,-86 78,-64 74,-24! 66,-32 64,6! 52,-12 46,28! 36,-2 26,10! 18,-28", mist)

    p.leg("legback1", -64, hip=-94, width=13, fill=coat, foot="#160d30")
    p.leg("legfront1", 24, hip=-92, width=13, fill=coat, foot="#160d30")
    antler = (
        "4,10 -16,-30 -54,-52 -66,-98 -38,-134! -48,-98 -34,-66 -14,-62! -26,-92 -14,-124! -8,-86 "
        "4,-54! 8,-74 22,-92! 22,-50 18,-12 14,10"
    )

    p.part("hornb", 84, -232, of="head")
    p.shape(antler, dark(mist, 0.3), size=0.86, turn=12, stretch=-1)

    p.part("head", 62, -200, pivot=(-22, 34))
    p.shape("-30,52! -32,4 -34,-26 -8,-44 20,-40 42,-18 78,6 82,22 62,32 30,30 14,56!", coat)
    p.shape("40,30 44,12 74,4 82,20 64,31", flat(light(coat, 0.45)), outline=0)  # muzzle
    p.oval(74, 12, 5, 4, flat("#160d30"), outline=0)  # nose
    p.smile(58, 24, 22, depth=3, line=3.5)
    # the moon on its forehead
    p.shape("2,-38 -8,-28 -6,-12 8,-6! 2,-18 2,-28 12,-36!", flat(moon), outline=0)

    p.part("eyes", 62, -200, pivot=(18, -8), of="head")
    p.eyes(17, -9, 14, gap=32, iris="#c084fc", mood="calm", lid=coat)

    p.part("earf", 36, -226, of="head")
    p.stamp("leaf", 0, 6, 42, coat, turn=-72, stretch=1.1)

    p.part("hornf", 52, -234, of="head")
    p.shape(antler, mist)
    p.line("-38,-134 -38,-112", width=3)
    # stars that hang from the antlers
    p.star(-38, -106, 11, flat(moon), tips=4, inner=0.42, outline=3)
    p.line("-14,-124 -14,-106", width=3)
    p.star(-14, -100, 8, flat(moon), tips=4, inner=0.42, outline=3)

    p.part("orbmoon", 118, -286, of="head", sway=Sway(6, phase=0.2, y=5))
    p.circle(0, 0, 40, p.halo(moon, strength=0.6), outline=0)
    p.shape("10,-22 -14,-16 -22,4 -10,20 12,20! -4,10 -4,-10 10,-22!", moon, outline=4)

    p.add_flare("swirl")
    p.boost = 1.12
    p.frame_face(62, -236, size=226)
    return p


def tidesage():
    """Draws an old walrus with a robe and a staff."""
    p = Creature("tidesage", ink="#0b2f4f", style="cast", flare="#5aa8ff")
    skin, robe, foam = "#8aa8c8", "#1f9ab0", "#eafcff"

    p.part("tail", -58, -20, sway=Sway(6, phase=0.1))
    p.shape("10,-14 -34,-10 -60,-34! -56,-6 -72,14! -36,16 8,18", dark(skin, 0.1))  # tail fin

    p.part("armb", 58, -120)
    p.shape("-12,-12 16,-8 38,24! 44,42! 8,40! -8,20", dark(robe, 0.2))

    p.part("body", 0, -16)
    p.shape("-74,10 -80,-48 -62,-112 -20,-132 34,-130 66,-104 80,-46 76,10 40,16 0,10 -40,17", robe)
    # the foam at the hem
    p.shape(
        "-78,-2 -54,-14 -30,0 -4,-14 24,0 50,-14 78,-2 76,11 40,16 0,11 -40,17 -74,11",
        foam,
        outline=4,
    )
    p.shape("16,-120! 40,-122! 50,-12! 24,0! 2,-12!", GOLD, outline=4)  # scarf
    for y in (-96, -70, -44):
        p.line(curve_points((14, y), (26, y + 8), (38, y)), width=4, color="#1f7a90")

    p.part("head", 8, -164, pivot=(-4, 44))
    p.shape("-64,18 -66,-20 -40,-54 2,-62 44,-54 70,-20 68,18 40,44 0,48 -42,42", skin)
    # the brim of the hat
    p.shape(
        "-64,-18! -70,-34 -30,-42 10,-44 52,-40 76,-30! 68,-14! 30,-24 -20,-26", GOLD, outline=4
    )
    p.shape("-52,-36 -46,-74 0,-104 46,-76 54,-36 20,-44 -20,-44", "#ff9fb0")  # hat
    for x, top in ((-34, -62), (-14, -78), (8, -82), (30, -70)):  # the seams of the hat
        p.line(curve_points((x * 0.5, top - 14), (x, -42)), width=4)
    p.circle(0, -106, 13, "#ffffff")  # bobble
    # beard
    p.shape(
        "-36,12 -14,2 16,0 48,2 72,14! 70,52 58,92! 46,74 36,112! 22,88 10,128! -4,92 -18,112! "
        "-26,74 -42,82! -46,42",
        foam,
    )
    for points in ("-14,30 -8,62 -12,84", "12,36 12,72 12,98", "38,34 40,62 36,88"):  # strands
        p.line(points, width=4, color="#8fd4ea")
    p.shape("-4,8 14,2 34,8 30,22 4,22", flat(light(skin, 0.4)), outline=4)  # muzzle
    p.nose(16, 2, 8)
    p.stamp("fang", 4, 18, 30, "#fff6d8", turn=4, stretch=1.1)
    p.stamp("fang", 28, 18, 28, "#fff6d8", turn=-4, stretch=1.1)
    p.blush(-40, 8, 10)

    p.part("eyes", 8, -164, pivot=(16, -12), of="head")
    p.eyes(16, -11, 14, gap=50, iris="#0891b2", mood="calm", lid=skin)
    p.line("-28,-22 -8,-26", width=9, color="#ffffff")  # eyebrows
    p.line("34,-26 52,-22", width=9, color="#ffffff")

    p.part("armf", -56, -112)
    p.shape("14,-14 -14,-10 -40,28! -44,50! -2,46! 14,18", robe)
    p.oval(-20, 48, 15, 13, skin)  # hand

    p.part("orbstaff", -76, -66, of="armf", sway=Sway(0))
    p.rope("0,66 0,-96", width=6, color="#b98a5a", outline=4.5)  # staff
    # the hook of the staff
    p.shape(
        "-6,-92! -32,-104 -36,-140 -8,-160 20,-148! -4,-138 -14,-122 4,-104! 26,-112 22,-92", GOLD
    )
    p.circle(6, -126, 34, p.halo("#7dfcff", strength=0.6), outline=0)  # the pearl in the hook
    p.circle(6, -126, 14, "#b8f6ff", outline=4)
    p.shine(1, -131, 4, 3)

    p.add_flare("drops")
    p.frame_face(6, -172, size=226)
    return p


def bramblord():
    """Draws a giant of wood, overgrown with brambles."""
    p = Creature("bramblord", ink="#1e2a14", style="slam", flare="#7ed957")
    bark, vine, rose = "#8a6a4a", "#5f9c3a", "#ff4f6d"

    def bloom(x, y, radius):
        """Draws a rose."""
        p.circle(x, y, radius, rose)

        # The petals are a curve from the left over the top to the bottom.
        left, right = int(x - radius * 0.5), int(x + radius * 0.45)
        top, bottom = int(y - radius * 0.5), int(y + radius * 0.4)
        petals = curve_points((left, y + 1), (x, top), (right, y), (x, bottom))
        p.line(petals, width=3.5)

    p.part("armb", 70, -158)
    p.shape("-18,-20 18,-18 36,24 44,90 48,148! 4,150! -4,100 -16,40", dark(bark, 0.25))
    p.shape("0,108 48,104 60,140 54,158! -6,158! -10,136", dark(vine, 0.25))  # fist

    p.leg("legb", 30, hip=-50, width=24, fill=dark(bark, 0.25), toes=2)

    p.part("body", 0, -56)
    p.shape("-70,0 -98,-60 -92,-120 -40,-150 30,-150 82,-124 90,-70 58,-4 0,16", bark)
    # the moss on its shoulders
    p.shape(
        "-98,-84 -78,-138 -30,-160 30,-160 76,-138 92,-92 64,-104 48,-84 26,-110 4,-88 -16,-112 "
        "-40,-86 -58,-106 -76,-74",
        vine,
    )
    for points in ("-50,-40 -10,-14 50,-30", "-58,-16 -4,8 44,-8"):  # brambles
        p.rope(points, width=7, color=vine, outline=4)
    for x, y, turn in ((-36, -36, -20), (20, -18, 10), (-20, 4, -10)):
        p.stamp("spike", x, y, 20, "#f0e2b0", turn=turn, stretch=0.8, outline=3.5)
    for x, turn in ((-84, -56), (-62, -36), (70, 44)):
        p.stamp("spike", x, -128, 38, "#f0e2b0", turn=turn, stretch=0.9)
    bloom(-70, -118, 17)
    bloom(-42, -142, 14)

    p.leg("legf", -34, hip=-48, width=27, fill=bark, toes=3)

    p.part("head", 34, -186, pivot=(-14, 30))
    for x, turn, height in ((-34, -30, 44), (-14, -12, 58), (10, 4, 64), (32, 20, 52)):  # crown
        p.stamp("spike", x, -36, height, "#c8a060", turn=turn, stretch=0.85)
    # head
    p.shape(
        "-50,10 -52,-22 -28,-46 6,-50 36,-42 54,-16 54,14 38,42! 20,34! 4,50! -14,34! -34,42!",
        bark,
    )
    # the moss on the head
    p.shape("-54,-22! -30,-50 6,-56 40,-46 56,-18! 30,-32 4,-36 -28,-32", vine, outline=4)
    bloom(6, -46, 13)
    p.maw(20, 18, 46, 17, teeth=5, tongue=False)
    p.shape("-22,-22! 6,-12! 4,-4! -24,-12!", dark(bark, 0.35), outline=0)  # eyebrows
    p.shape("50,-22! 26,-12! 28,-4! 52,-12!", dark(bark, 0.35), outline=0)

    p.part("eyes", 34, -186, pivot=(16, -2), of="head")
    p.eyes(16, 0, 13, gap=40, iris="#d6ff5a", mood="glow", lid=bark)

    p.part("armf", -72, -158)
    p.shape("-22,-22 20,-20 24,30 14,90 18,150! -40,154! -42,96 -40,34", bark)
    p.rope("-38,30 -8,46 20,36", width=7, color=vine, outline=4)  # a bramble around the arm
    p.stamp("spike", -16, 38, 20, "#f0e2b0", turn=-10, stretch=0.8, outline=3.5)
    p.shape("-46,108 -10,98 24,108 32,142 22,162! -48,162! -58,138", vine)  # fist
    p.line("-20,140 -22,158", width=4)
    p.line("0,140 0,158", width=4)

    p.add_flare("leaves")
    p.frame_face(28, -184, size=226)
    return p


def riftcoil():
    """Draws a snake that creeps through two portals."""
    p = Creature("riftcoil", ink="#1a0c38", style="strike", flare="#c86bff")
    scale, belly, rift = "#7a4fe0", "#ffb8f0", "#3df2ff"

    def portal(x, y, rx, ry, turn):
        p.oval(x, y, rx * 1.5, ry * 1.4, p.halo(rift, strength=0.5), turn=turn, outline=0)
        p.oval(x, y, rx, ry, flat("#0d0624"), turn=turn, outline=5, ink=rift)
        p.oval(x, y, rx * 0.6, ry * 0.6, turn=turn, outline=3, ink="#ff4fb0")

    p.part("orb1", -98, -168, of=None, sway=Sway(6))
    portal(0, 0, 20, 40, 20)

    p.part("tail", -98, -168, of=None, sway=Sway(7, phase=0.2))
    p.rope("4,2 -28,-16 -40,-50 -24,-78", width=15, color=scale)
    # the crystal at the end of the tail
    p.shape("-34,-66! -44,-92 -24,-122! -8,-92 -12,-66!", rift)

    p.part("orb2", 84, -66, of=None, sway=Sway(-6))
    portal(0, 0, 18, 42, -10)

    p.part("body", 0, -30)
    p.rope(
        "84,-34 40,-14 -20,6 -74,-6 -84,-44 -44,-68 8,-52", width=46, color=scale
    )  # the coil on the ground
    p.line("74,-20 36,0 -20,20 -70,12", width=10, color=belly, alpha=0.85)  # its belly
    for x, y in ((50, -32), (22, -22), (-8, -12), (-40, -10)):  # the pattern on its back
        p.shape(
            corners((x - 9, y), (x, y - 9), (x + 9, y), (x, y + 9)),
            flat(rift),
            outline=0,
            alpha=0.8,
        )

    p.part("neck", -6, -84, sway=Sway(2, phase=0.1))
    p.line("-14,2 26,10 40,-30 22,-70 18,-110", width=54)
    p.line("-26,-2 -10,2 26,10 40,-30 22,-70 18,-110", width=44, color=scale)
    p.line("38,10 50,-28 34,-68 32,-100", width=12, color=belly, alpha=0.9)  # its belly

    p.part("head", 20, -212, pivot=(0, 40), of="neck")
    # hood
    p.shape("-20,60! -66,30 -76,-16 -44,-54 0,-64 48,-54 78,-18 70,28 26,60!", dark(scale, 0.22))
    # the pattern of the hood
    p.shape("-52,20 -58,-12 -38,-36 -34,-4", flat(rift), outline=0, alpha=0.85)
    p.shape("56,18 64,-12 46,-36 42,-4", flat(rift), outline=0, alpha=0.85)
    p.shape("-38,12 -36,-22 -12,-42 20,-42 44,-24 74,-2 80,18 60,32 22,36 -16,34", scale)  # head
    p.shape("12,35 20,20 50,18 78,17 62,32 38,36", flat(belly), outline=0)  # lower jaw
    p.line("18,20 48,22 78,15", width=4)  # mouth
    p.shape("52,21! 56,38! 60,20!", flat("#fff"), outline=3)  # fang
    p.line("78,18 96,20 108,12", width=4, color="#ff4f7a")  # tongue
    p.line("96,20 106,28", width=4, color="#ff4f7a")
    p.circle(70, 4, 3, flat("#1a0c38"), outline=0)  # nostril
    p.stamp("crystal", 2, -36, 42, p.gradient("#ffffff", rift), turn=-8, stretch=0.8)

    p.part("eyes", 20, -212, pivot=(18, -8), of="head")
    p.eyes(18, -8, 15, gap=38, iris="#ff7ad0", mood="wild", lid=scale, look=0.1)

    p.add_flare("swirl")
    p.frame_face(28, -216, size=196)
    return p


def stormcrank():
    """Draws a storm cloud with a clockwork and a moustache."""
    p = Creature("stormcrank", ink="#241a30", style="cast", flare="#ffc93c")
    cloud, brass, volt = "#8d9ccc", "#e0a040", "#ffe75a"

    p.part("orbkey", -96, -130, sway=Sway(24))
    p.rope("0,0 38,0", width=5, color=brass, outline=4)  # the shaft of the key
    p.shape("0,-8 -20,-34 -42,-24 -34,0 -42,24 -20,34 0,8", brass)  # the handle of the key
    p.circle(-24, -15, 7, flat("#241a30"), outline=0)  # its holes
    p.circle(-24, 15, 7, flat("#241a30"), outline=0)

    for name, x in (("legb", 26), ("legf", -26)):
        p.part(name, x, -56, of=None)
        p.rope("0,0 -8,22 4,42", width=7, color=brass, outline=4)
        p.shape("-18,56! -14,42 8,38 26,46 28,56!", brass)  # foot

    for name, x, turn in (("hornb", 50, 14), ("hornf", -34, -14)):
        p.part(name, x, -196, sway=Sway(2, swings=2))
        p.shape("-10,10! -7,-44! 7,-44! 10,10!", "#a9b4cc", turn=turn)  # the core of a coil
        for y in (-8, -22, -36):  # its windings
            p.line(curve_points((-12, y), (12, y - 3)), turn=turn, width=6, color="#d8702a")
        p.circle(*p.tip(0, 0, length=54, turn=turn + 180), 13, volt)

    p.part("hairspark", 8, -246, of="body", sway=Sway(0, swings=4, y=3))
    # the spark between the coils
    p.line("-32,0! -16,-12! -8,4! 8,-12! 16,4! 42,-4!", width=9, color=volt, alpha=0.5)
    p.line("-32,0! -16,-12! -8,4! 8,-12! 16,4! 42,-4!", width=4, color="#ffffff")

    p.part("armb", 78, -116)
    p.rope("0,0 26,14 36,-8", width=7, color=brass, outline=4)
    p.shape("30,-8! 22,-28! 34,-22! 40,-32! 46,-20! 56,-22! 46,-4!", "#a9b4cc", outline=4)  # hand

    p.part("body", 0, -56)
    p.shape(
        "0,8 -60,2 -98,-14 -110,-46 -86,-72! -102,-106 -62,-124! -50,-156 -6,-146! 22,-166 "
        "54,-138! 92,-134 86,-92! 114,-74 102,-30 86,-10 52,2",
        cloud,
        tension=0.4,
    )
    # shine
    p.shape(
        "-66,-92 -54,-120 -26,-126 -8,-140 -16,-116 -42,-104", flat("#fff"), outline=0, alpha=0.45
    )
    # the metal hull below the cloud
    p.shape("-94,-30! 96,-28! 92,-8! 54,6! 0,12! -60,4! -92,-12!", brass)
    for x in range(-74, 90, 27):  # rivets
        p.circle(x, -12, 5, "#fff0c0", outline=2.5)
    p.circle(46, -12, 19, "#fff6e0")  # clock
    p.line("46,-12! 46,-24!", width=4)
    p.line("46,-12! 54,-8!", width=4, color="#e0402a")
    # moustache
    p.shape("-12,-46 10,-56 22,-48 36,-56 60,-46 48,-36 24,-40 0,-36", "#ffffff", outline=4)
    p.maw(24, -39, 20, 10, teeth=0, tongue=False)

    p.part("eyes", 0, -56, pivot=(20, -82))
    for x, radius in ((-6, 24), (46, 21)):  # spectacles
        p.circle(x, -82, radius + 7, brass)
    p.eyes(20, -82, 23, gap=52, iris="#2563eb", mood="kind", lid=cloud)

    p.part("armf", -76, -108)
    p.rope("0,0 -26,20 -8,40", width=8, color=brass, outline=4.5)
    p.shape("-16,36! -22,54! -8,50! 0,60! 6,48! 16,48! 6,34!", "#a9b4cc", outline=4)  # hand

    p.add_flare("bolt")
    p.frame_face(6, -152, size=236)
    return p


def warhoof():
    """Draws a minotaur with a battle axe."""
    p = Creature("warhoof", ink="#2c1010", style="strike", flare="#ff7a4d")
    hide, steel, red = "#9a5a3c", "#b8c4d8", "#d83a2e"

    p.part("tail", -46, -80, sway=Sway(10, phase=0.1))
    p.rope("6,4 -24,10 -38,-12 -56,-4", width=6, color=hide)
    p.stamp("flame", -54, -4, 36, "#ff8a2e", turn=-80)

    p.arm(
        "armb", 56, -168, length=62, width=19, fill=dark(hide, 0.25), turn=-62, hand=dark(hide, 0.1)
    )

    p.leg("legb", 28, hip=-76, width=22, fill=dark(hide, 0.25), foot="#2c1a24")

    p.part("body", 0, -84)
    p.shape("-42,20 -48,-24 -72,-74 -56,-112 0,-122 54,-114 74,-76 50,-24 44,20 0,30", hide)
    # chest
    p.shape("-8,-84 18,-96 52,-84 48,-52 20,-40 -4,-52", light(hide, 0.3), outline=0, alpha=0.7)
    p.line("20,-92 20,-42", width=4)
    p.shape("-48,2! 48,2! 58,44! 36,36! 24,58! 4,40! -16,58! -32,38! -56,46!", red)  # loincloth
    p.shape("-50,-6! 50,-6! 48,12! -48,12!", GOLD, outline=4)  # belt
    p.circle(12, 3, 15, steel)  # buckle

    p.leg("legf", -26, hip=-74, width=25, fill=hide, foot="#2c1a24")

    p.part("head", 28, -222, pivot=(-16, 30))
    p.shape("-40,20 -48,-18 -24,-44 12,-46 38,-26 72,-4 76,22 54,38 18,36 -16,42", hide)
    p.shape("-36,-24 -28,-52! -14,-44 -2,-66! 12,-48 26,-54! 24,-32 0,-34", "#4a1c1c")  # mane
    p.shape("36,37 38,14 58,2 76,10 76,24 56,38", "#f0c0a0", outline=4)  # muzzle
    p.oval(66, 14, 4, 5, flat("#2c1010"), outline=0)  # nostril
    p.shape("60,24 54,36 66,42 74,32", outline=5, ink=GOLD)  # nose ring
    p.smile(38, 28, 22, depth=-4)
    p.shape("38,-28! 46,-60 84,-84! 78,-48 62,-20 50,-10!", "#fff0d0")  # horns
    p.shape("-36,-20! -58,-44 -60,-88! -28,-62 -12,-40!", "#fff0d0")
    p.shape("-46,-40! -22,-58! -14,-46! -36,-26!", GOLD, outline=4)  # a ring around the horn

    p.part("eyes", 28, -222, pivot=(22, -10), of="head")
    p.eyes(22, -10, 14, gap=32, iris="#dc2626", mood="bold", lid=hide)

    p.part("earf", -8, -228, of="head")
    p.stamp("leaf", 0, 0, 40, hide, turn=-100, stretch=1.1)
    part = p.arm("armf", -58, -164, length=74, width=23, fill=hide, turn=6, hand=dark(hide, 0.1))
    p.shape("-34,-8 -28,-32 4,-40 32,-26 32,4 0,12", steel)  # the armour of the shoulder
    p.stamp("spike", -10, -34, 30, GOLD, turn=-14, stretch=0.9)

    p.part("orbaxe", -64, -106, of="armf", sway=Sway(0))
    p.rope("-8,64 10,-122", width=7, color="#8a5a3a", outline=4.5)  # handle
    blade = "0,-124! 34,-142 62,-136! 48,-104 54,-66! 28,-72 4,-84!"
    p.shape(blade, p.gradient("#ffffff", steel, "#6f7f9c"))
    p.shape(blade, p.gradient("#ffffff", steel, "#6f7f9c"), at=(12, 0), stretch=-0.9)
    p.circle(6, -104, 11, red, outline=4)

    p.add_flare("claws")
    p.frame_face(22, -226, size=214)
    return p


PETS = (
    ironmaw,
    blazewarden,
    duskstag,
    tidesage,
    bramblord,
    riftcoil,
    stormcrank,
    warhoof,
)
