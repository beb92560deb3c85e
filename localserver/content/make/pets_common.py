"""The common pets."""

from draw import dark, flat, light, mix
from parts import Creature
from rig import Sway


def mossback(frost=False):
    """Draws a turtle with a mossy shell. With `frost`, it carries snow and crystals."""
    if frost:
        p = Creature("frostback", ink="#1c2c50", style="slam", flare="#9be8ff")
        skin, shell, moss = "#a5cdf2", "#5f78b8", "#f4fbff"
    else:
        p = Creature("mossback", ink="#20331c", style="slam", flare="#7ed957")
        skin, shell, moss = "#a9c76a", "#8a6a44", "#5fae3f"

    p.part("tail", -74, -34)
    p.shape("6,-12 -22,-8 -38,6! -14,10 8,8", skin)

    p.leg("legback2", -34, hip=-40, width=17, fill=dark(skin, 0.2))
    p.leg("legfront2", 50, hip=-40, width=17, fill=dark(skin, 0.2))

    p.part("body", 0, -40)
    p.shape("-80,10 -84,-12 0,-22 78,-14 78,8 40,20 -50,20", mix(skin, "#f4e6b0", 0.5))  # belly
    p.shape("-92,0! -92,-52 -56,-104 0,-122 52,-106 82,-60 86,0! 0,12", shell)
    for x, y, radius in ((-44, -40, 20), (2, -50, 24), (46, -38, 18)):  # the plates of the shell
        p.shape(
            "-20,0! -10,-18! 10,-18! 20,0! 10,18! -10,18!",
            dark(shell, 0.22),
            at=(x, y),
            size=radius / 20,
            outline=3.5,
        )
    p.shape(
        "-88,-40 -76,-84 -40,-114 2,-128 50,-112 76,-72 66,-62 50,-82 38,-66 22,-92 6,-78 -10,-98 "
        "-26,-72 -40,-88 -56,-58 -70,-70",
        moss,
    )

    p.part("hair", -12, -160)
    if frost:
        for x, turn, height in ((-26, -34, 44), (22, 28, 46), (-2, -4, 64)):  # crystals
            p.crystal(x, 8, height, "#7fd8ff", turn=turn)
    else:
        p.line("0,6 2,-22", width=5)  # stem
        p.leaf(2, -16, 34, "#8be05a", turn=-48)
        p.leaf(2, -16, 38, "#a4ee6c", turn=30)

    p.leg("legback1", -52, hip=-36, width=20, fill=skin, toes=3)
    p.leg("legfront1", 34, hip=-36, width=20, fill=skin, toes=3)

    p.part("head", 92, -92, pivot=(-30, 26))
    p.shape("-44,30 -40,-6 -30,-34 4,-46 38,-34 50,-4 40,24 4,36 -20,40", skin)
    p.oval(22, 12, 24, 17, flat(light(skin, 0.5)), outline=0, alpha=0.7)  # muzzle
    p.smile(22, 14, 34, depth=9)
    p.blush(-12, 8)
    p.oval(34, -2, 2.2, 3, flat("#20331c"), outline=0)  # nostrils
    p.oval(42, -3, 2, 3, flat("#20331c"), outline=0)

    p.part("eyes", 92, -92, pivot=(8, -12), of="head")
    p.eyes(8, -12, 17, gap=36, iris="#6b4a1e", mood="calm", lid=skin)

    p.add_flare("leaves")
    p.frame_face(84, -104, size=170)
    return p


def cindercub(royal=False):
    """Draws a bear cub with a burning tail. A royal one wears a crown."""
    if royal:
        p = Creature("royalcindercub", ink="#3a1250", style="strike", flare="#ffc93c")
        fur, cream, paw = "#a45ae0", "#ffe9c2", "#ffc84a"
    else:
        p = Creature("cindercub", ink="#5b1a0a", style="strike", flare="#ff7a4d")
        fur, cream, paw = "#f0803a", "#ffe0a8", "#7a2a14"

    p.part("tail", -44, -50)
    p.stamp("flame", -8, 6, 66, "#ff9a2e", turn=-58, inner=flat("#ffe27a"))

    p.arm("armb", 40, -104, length=50, width=15, fill=dark(fur, 0.15), turn=-52, hand=paw)

    p.leg("legb", 26, hip=-40, width=19, fill=dark(fur, 0.15), foot=paw)

    p.part("body", 0, -44)
    p.shape("-46,20 -54,-20 -40,-64 0,-76 38,-62 52,-16 42,22 0,32", fur)
    # belly
    p.shape("-12,22 -20,-16 -6,-46 22,-48 40,-18 32,18 12,27", flat(cream), outline=0, alpha=0.9)

    p.leg("legf", -22, hip=-38, width=21, fill=fur, foot=paw, toes=2)

    p.part("earb", 52, -216, of="head")
    p.oval(0, 0, 20, 20, dark(fur, 0.15))

    p.part("head", 10, -172, pivot=(-4, 46))
    if not royal:
        p.stamp("flame", -2, -46, 62, "#ff9a2e", turn=6, stretch=1.05, inner=flat("#ffe27a"))
    p.shape("-72,14 -70,-24 -40,-56 4,-62 48,-52 70,-20 70,14 44,44 0,52 -48,42", fur)  # head
    # the fur of the cheek
    p.shape(
        "-72,12 -66,-6 -48,6! -52,14 -36,26! -50,40 -66,32",
        flat(light(fur, 0.5)),
        outline=0,
        alpha=0.75,
    )
    p.oval(34, 20, 28, 21, flat(cream), outline=0)  # muzzle
    p.nose(42, 8, 8)
    p.maw(34, 22, 26, 14, fangs=(28,))
    p.blush(-28, 18)
    if royal:
        # crown
        p.shape("-32,-46! -42,-92! -20,-72! 0,-104! 20,-74! 42,-92! 34,-48! 0,-42", "#ffc84a")
        # the jewels of the crown
        for x, y, gem in ((-18, -57, "#5aa8ff"), (2, -60, "#ff5d6d"), (22, -58, "#5aa8ff")):
            p.circle(x, y, 6, gem, outline=3)
    p.line("-30,-30 -10,-26", width=6)  # eyebrows
    p.line("32,-28 50,-34", width=6)

    p.part("eyes", 10, -172, pivot=(14, -6), of="head")
    p.eyes(14, -6, 19, gap=44, iris="#c2410c", mood="kind", lid=fur)

    p.part("earf", -42, -214, of="head")
    p.oval(0, 0, 23, 23, fur)
    p.oval(2, 3, 12, 12, flat(paw), outline=0)

    p.arm("armf", -34, -104, length=54, width=17, fill=fur, turn=-38, hand=paw)

    p.add_flare("claws")
    p.frame_face(10, -182, size=190)
    return p


def pebblit():
    """Draws a round stone with moss and a flower on its head."""
    p = Creature("pebblit", ink="#2c2a3d", style="slam", flare="#7ed957")
    stone, moss = "#9aa0b4", "#79c24e"

    p.leg("legb", 34, hip=-30, width=20, fill=dark(stone, 0.25), toes=2)

    p.part("armb", 78, -74)
    p.shape("-10,-18! 14,-20! 24,0! 12,20! -10,16!", dark(stone, 0.15))

    p.part("body", 0, -26)
    p.shape(
        "-78,4! -92,-44! -70,-104! -24,-136! 30,-132! 72,-104! 90,-48! 76,2! 30,16! -30,16!", stone
    )
    # the light on its top
    p.shape("-70,-104! -24,-136! 30,-132! 10,-110! -36,-102!", flat("#fff"), outline=0, alpha=0.3)
    # the shadow on its left side
    p.shape("-78,4! -92,-44! -62,-30! -44,12!", dark(stone, 0.3), outline=0, alpha=0.6)
    p.line("-58,-92! -44,-72! -54,-58!", width=4)  # cracks
    p.line("58,-4! 50,-18! 62,-28!", width=4)
    p.shape(
        "-66,-108 -40,-134 6,-146 50,-132 66,-112 48,-108 40,-94 22,-112 2,-102 -14,-116 -34,-98 "
        "-46,-110",
        moss,
    )
    p.maw(26, -32, 30, 14, teeth=3, tongue=False)
    p.blush(-22, -34, 13, far=68)

    p.part("hair", -4, -168)
    p.line("0,4 -2,-20", width=5, color="#2f6b1f")
    p.flower(-2, -26, 21, "#ffb3d1")

    p.part("eyes", 0, -26, pivot=(24, -62))
    p.eyes(24, -62, 19, gap=50, iris="#3f7d20", mood="kind", lid=stone)

    p.leg("legf", -30, hip=-30, width=22, fill=stone, toes=2)

    p.part("armf", -74, -72)
    p.shape("-18,-22! 14,-24! 24,2! 8,28! -20,20!", stone)

    p.add_flare("leaves")
    p.frame_face(4, -96, size=214)
    return p


def glimmoth():
    """Draws a moth."""
    p = Creature("glimmoth", ink="#1d2a66", style="cast", flare="#5aa8ff", hover=12)
    fur, wing = "#e9e2ff", "#6fb4ff"

    p.part("wingback", 6, -140, sway=Sway(14, swings=4))
    p.shape("0,0! 20,-70 66,-112 104,-96 100,-48 60,-14", dark(wing, 0.15))  # upper wing
    p.shape("0,6! 50,4 86,26 80,58 46,62 14,36", dark("#9a8bff", 0.15))  # lower wing

    p.part("body", 0, -92)
    p.shape("-14,-52 -26,-14 -22,26 -4,58! 16,28 22,-14 14,-52", "#7d8be8")
    p.line("-23,-6 0,2 20,-6", width=4)  # the rings of the body
    p.line("-22,16 -2,24 18,16", width=4)

    p.part("wingfront", -10, -140, sway=Sway(-14, swings=4))
    p.shape("0,0! -26,-78 -84,-116 -128,-92 -122,-40 -66,-8", wing)  # upper wing
    p.shape("0,4! -56,2 -102,30 -92,72 -48,74 -10,40", "#9a8bff")  # lower wing
    p.oval(-84, -66, 22, 19, "#fff3a8", turn=20)  # the eyes on the wings
    p.oval(-84, -66, 9, 8, flat("#1d2a66"), outline=0)
    p.oval(-58, 38, 14, 12, "#ffd0f4")
    p.shape("-112,-84 -84,-106 -40,-72! -80,-92", flat("#fff"), outline=0, alpha=0.4)  # shine

    p.part("ear1", 22, -222, of="head")
    p.line("0,6 10,-26 34,-42", width=5)
    p.stamp("feather", 12, -18, 44, "#b7d4ff", turn=60)

    p.part("ear2", -20, -222, of="head")
    p.line("0,6 -4,-28 10,-54", width=5)
    p.stamp("feather", -2, -18, 50, "#b7d4ff", turn=16)

    p.part("head", 2, -178, pivot=(0, 40))
    p.shape(
        "-52,8! -60,-4 -48,-20! -50,-34 -24,-48 4,-52 32,-46 52,-28 58,-4! 66,6 54,16! 52,34 "
        "24,44! 14,54 2,46! -10,56 -22,44! -44,40",
        fur,
    )
    p.smile(22, 24, 20, depth=7)
    p.blush(-18, 20, 10, color="#ff8fc0", far=52)

    p.part("eyes", 2, -178, pivot=(16, -2), of="head")
    p.eyes(16, -2, 22, gap=46, iris="#2563eb", mood="kind", lid=fur)

    p.part("armf", 0, -126)
    p.rope("0,0 14,16 30,10", width=7, color=fur)  # the arms, which are folded

    p.add_flare()
    p.boost = 1.15
    p.frame_face(2, -190, size=180)
    return p


def boltbeak():
    """Draws a chick with a mechanical eye and a crest of lightning."""
    p = Creature("boltbeak", ink="#3b2a08", style="strike", flare="#ffc93c")
    down, steel, beak = "#ffd23f", "#8fa3c4", "#ff8a2b"

    p.part("tail", -50, -80)
    p.stamp("bolt", -2, 8, 74, "#6bd4ff", turn=-62, stretch=1.5)
    p.stamp("bolt", 4, -6, 66, "#ffe98a", turn=-38, stretch=1.5)

    for name, x in (("legb", 24), ("legf", -14)):
        p.part(name, x, -46, of=None)
        p.rope("0,0 2,22 0,40", width=7, color=steel, outline=4)  # leg
        p.circle(0, 20, 9, steel, outline=4)  # knee
        p.shape("-12,44! -4,32 20,34 32,45! 18,43 12,46! 4,43", beak, outline=4)  # foot

    p.part("wingb", 46, -116)
    p.shape("0,0! 34,-16 54,8! 40,10 40,28! 24,22 14,32 0,20", dark(down, 0.12))

    p.part("body", 0, -52)
    p.shape("-52,8 -66,-36 -46,-84 0,-98 46,-82 60,-34 44,10 0,24", down)
    # belly
    p.shape("-2,18 -14,-22 6,-58 38,-56 54,-26 40,8 20,19", flat("#fff6cf"), outline=0, alpha=0.9)
    p.gear(22, -18, 21, steel, teeth=8, hole=0.34)

    p.part("head", 12, -166, pivot=(0, 44))
    p.stamp("bolt", -18, -38, 62, "#6bd4ff", turn=-22, stretch=1.7)
    p.stamp("bolt", 6, -44, 74, "#ffe98a", turn=4, stretch=1.7)
    p.shape("-62,4 -54,-36 -18,-58 22,-56 54,-34 62,2 46,38 4,50 -42,38", down)  # head
    p.shape("34,-2! 66,-10 102,10! 72,14 40,20!", beak)  # the upper half of the beak
    p.shape("40,18! 72,14 84,18! 64,32 42,30!", dark(beak, 0.2))  # the lower half of the beak
    p.circle(-10, -8, 33, steel, outline=4)  # the rim of the mechanical eye
    p.oval(-44, -10, 8, 11, "#6b7da0", outline=4)  # screw
    p.blush(-22, 32, 10)

    p.part("eyes", 12, -166, pivot=(8, -8), of="head")
    p.eye(-8, -8, 24, "#0ea5e9", mood="kind")
    p.eye(42, -10, 18, "#0ea5e9", mood="kind", narrow=0.8)

    p.part("wingf", -38, -112)
    p.shape("6,-8! -24,-6 -54,16! -36,20 -42,40! -20,34 -16,50! 6,38 18,14", down)
    p.line("-30,16 -12,16", width=3.5)  # feathers
    p.line("-22,32 -6,28", width=3.5)

    p.add_flare("bolt")
    p.boost = 1.05
    p.frame_face(16, -178, size=196)
    return p


def wobblet():
    """Draws a jelly with an antenna."""
    p = Creature("wobblet", ink="#4a1a6e", style="cast", flare="#c86bff", hover=4)
    jelly = "#d08aff"

    p.part("tail", -54, -24)
    p.oval(-14, 8, 22, 15, jelly, turn=-20)  # a drop that stays behind

    p.part("body", 0, -8)
    p.shape(
        "-84,2 -80,-50 -62,-100 -34,-140 0,-152 36,-140 64,-100 80,-50 86,2 60,8 40,-2 16,9 "
        "-10,-1 -36,9 -60,0",
        jelly,
    )
    # shine
    p.shape("-60,-16 -52,-74 -26,-116 -34,-70 -30,-20", flat("#fff"), outline=0, alpha=0.35)
    p.circle(40, -30, 9, flat("#fff"), outline=0, alpha=0.35)  # bubbles
    p.circle(26, -52, 5, flat("#fff"), outline=0, alpha=0.35)
    p.circle(-38, -22, 6, flat("#fff"), outline=0, alpha=0.35)
    # a star inside the jelly
    p.star(-20, -34, 13, flat("#fff3a8"), outline=0, alpha=0.85, turn=12)
    p.smile(26, -66, 34, depth=12)
    p.blush(-16, -64, 12, far=66)

    p.part("hair", 0, -158)
    p.rope("0,6 -6,-22 10,-44", width=7, color=jelly)  # antenna
    p.circle(14, -54, 16, "#ffd84a")
    p.shine(9, -60, 5, 4)

    p.part("eyes", 0, -8, pivot=(24, -92))
    p.eyes(24, -92, 21, gap=50, iris="#7c3aed", mood="kind", lid=jelly)

    p.part("armf", -52, -64)
    p.oval(-12, 10, 24, 15, jelly, turn=-40)

    p.part("armb", 74, -60)
    p.oval(12, 8, 20, 13, jelly, turn=40)

    p.add_flare("swirl")
    p.frame_face(8, -116, size=206)
    return p


def thistlekit():
    """Draws a kitten with a thistle at the end of its tail."""
    p = Creature("thistlekit", ink="#1f3a2a", style="strike", flare="#7ed957")
    fur, bloom = "#8fcf7a", "#c05ad8"

    p.part("tail", -70, -66, sway=Sway(14, phase=0.1))
    p.rope("4,4 -26,-6 -40,-36 -30,-70", width=11, color=fur)
    p.stamp("tuft", -29, -74, 56, bloom, turn=8, stretch=1.1)
    p.oval(-30, -72, 17, 14, "#5d9c4a")  # the base of the thistle

    p.leg("legback2", -36, hip=-44, width=13, fill=dark(fur, 0.25))
    p.leg("legfront2", 48, hip=-42, width=12, fill=dark(fur, 0.25))

    p.part("body", 0, -44)
    p.shape("-78,0 -80,-28 -52,-44 0,-40 48,-54 66,-24 56,8 10,14 -44,16", fur)
    for x in (-52, -30, -8):  # thorns
        p.shape("-8,6! 0,-18! 8,6!", flat("#f4ffe0"), at=(x, -40), outline=3)

    p.leg("legback1", -54, hip=-42, width=15, fill=fur, foot="#f4ffe0", toes=2)
    p.leg("legfront1", 32, hip=-40, width=13, fill=fur, foot="#f4ffe0", toes=2)

    p.part("earb", 82, -176, of="head")
    p.stamp("leaf", 0, 8, 54, dark(fur, 0.15), turn=26, stretch=1.3)

    p.part("head", 50, -132, pivot=(-10, 40))
    p.stamp("tuft", -2, -44, 46, bloom, turn=-4, stretch=1.2)
    # head
    p.shape(
        "-66,10 -80,18! -64,-8 -54,-34 -22,-50 14,-52 48,-36 60,-6 78,8! 60,16 70,30! 46,30 12,44 "
        "-30,40 -58,32! -52,26",
        fur,
    )
    p.shape("-6,40 0,20 20,10 42,16 48,29 14,43", flat("#f4ffe0"), outline=0)  # muzzle
    p.nose(24, 14, 6, color="#d64f8f")
    p.line("14,24 20,28 24,21 30,28 36,23", width=3.5)  # mouth
    p.blush(-30, 18, 10)
    p.line("-66,4 -40,10", width=3)  # whisker

    p.part("eyes", 50, -132, pivot=(14, -8), of="head")
    p.eyes(14, -8, 19, gap=46, iris="#b45309", mood="bold", lid=fur)

    p.part("earf", 14, -174, of="head")
    p.stamp("leaf", -4, 10, 62, fur, turn=-20, stretch=1.4)
    p.line("0,0 0,-38", at=(-4, 10), turn=-20, width=3, color="#5d9c4a")

    p.add_flare("claws")
    p.frame_face(48, -146, size=184)
    return p


def dribblefin():
    """Draws an axolotl with a drop of water above its head."""
    p = Creature("dribblefin", ink="#0f3a5c", style="cast", flare="#5aa8ff", hover=14)
    skin, gill = "#6fd3f2", "#ff8fb8"

    p.part("tail", -44, -78, sway=Sway(16, phase=0.1))
    p.shape("14,-20 -24,-22 -52,-44 -86,-74! -80,-34 -96,-2! -60,0 -22,20 16,20", skin)  # tail fin
    # the light part of the fin
    p.shape("-50,-36 -78,-60! -74,-30 -86,-8! -58,-8", flat("#b8f3ff"), outline=0, alpha=0.7)

    p.part("armb", 58, -82)
    p.shape("0,-10 28,-4 44,18! 20,20 0,12", dark(skin, 0.15))

    p.part("body", 0, -78)
    p.shape("-56,-6 -42,-34 0,-42 44,-34 58,0 42,34 6,46 -36,32", skin)
    p.shape("-20,28 -8,4 24,-2 50,10 38,32 8,43", flat("#eafcff"), outline=0, alpha=0.9)  # belly

    # the gills on the near side
    for i, (x, y, turn) in enumerate(((-58, -176, -62), (-64, -154, -88), (-58, -132, -114))):
        p.part("fin%d" % i, x, y, of="head")
        p.stamp("feather", 8, 0, 46, gill, turn=turn)

    for i, (x, y, turn) in enumerate(((80, -174, 58), (86, -152, 86))):  # the gills on the far side
        p.part("finb%d" % i, x, y, of="head")
        p.stamp("feather", -8, 0, 36, dark(gill, 0.12), turn=turn)

    p.part("head", 10, -152, pivot=(-4, 40))
    p.shape("-76,2 -66,-40 -26,-62 18,-62 60,-42 78,0 60,38 10,50 -48,40", skin)
    p.shine(-30, -42, 18, 8, turn=-24)
    p.smile(22, 16, 46, depth=13)
    p.blush(-26, 18, 13, far=66)
    p.circle(-50, 2, 4, flat("#3a9fc9"), outline=0)  # spots
    p.circle(-44, -12, 3, flat("#3a9fc9"), outline=0)

    p.part("eyes", 10, -152, pivot=(20, -10), of="head")
    p.eyes(20, -10, 20, gap=58, iris="#0369a1", mood="kind", lid=skin)

    p.part("orb", 6, -232)
    p.stamp("drop", 0, 14, 38, "#9be8ff")
    p.shine(-4, 0, 3, 6)

    p.part("armf", -28, -74)
    p.shape("6,-10 -26,-2 -42,22! -14,24 8,14", skin)

    p.add_flare("drops")
    p.frame_face(10, -162, size=208)
    return p


PETS = (
    mossback,
    cindercub,
    pebblit,
    glimmoth,
    boltbeak,
    wobblet,
    thistlekit,
    dribblefin,
)
