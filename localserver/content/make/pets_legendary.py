"""The legendary pets."""

from draw import corners, curve_points, dark, flat, light
from parts import Creature
from rig import Sway

GOLD = "#ffc84a"


def aurorix():
    """Draws a bird whose wings shimmer like northern lights."""
    p = Creature("aurorix", ink="#14245c", style="cast", flare="#5aa8ff", hover=14)
    body, teal, violet, rose = "#dff4ff", "#4ff0d0", "#9a7cff", "#ff9fe0"

    for i, (points, color) in enumerate(
        (
            ("0,0! -40,40 -84,66 -140,60! -104,86 -50,84 0,24!", violet),
            ("0,0! -22,48 -50,96 -100,114! -56,122 -12,100 12,16!", teal),
            ("0,0! 4,50 -10,104 -40,136! 6,126 30,84 22,10!", rose),
        )
    ):
        p.part("tail%d" % i, -22, -128, sway=Sway(7, phase=i * 0.14))
        p.shape(points, p.gradient("#ffffff", color, dark(color, 0.1)))
    wing = (
        "0,8! 10,-44 46,-92 110,-128! 98,-100 128,-96! 106,-74 132,-62! 104,-48 120,-30! 90,-26 "
        "96,-6! 62,-4 30,24!"
    )
    aurora = p.gradient("#c9b4ff", "#6fd0ff", "#4ff0d0", "#eafff2")

    p.part("wingback", 18, -168, sway=Sway(-12, swings=2))
    p.shape(wing, aurora, turn=-4, alpha=1)

    p.part("body", 0, -140)
    p.shape("-40,18 -46,-16 -22,-46 12,-52 40,-36 44,-2 26,34 -4,44", body)
    p.shape("-8,40 -8,8 14,-14 40,-12 40,8 24,34", flat("#fff3c8"), outline=0)  # chest
    for x, y in ((10, 6), (26, 2), (16, 20)):  # feathers
        p.line(curve_points((x - 6, y), (x, y + 6), (x + 6, y)), width=3.5, color=GOLD)

    p.part("wingfront", -18, -166, sway=Sway(12, swings=2))
    p.shape(wing, aurora, stretch=-1.08)
    for points in ("-28,-24 -70,-64 -98,-80", "-30,-10 -80,-40 -116,-50", "-28,4 -70,-14 -96,-18"):
        p.line(points, width=4, color="#ffffff", alpha=0.8)

    for i, (x, y, turn, height, color) in enumerate(
        ((-22, -228, -44, 60, violet), (-4, -238, -18, 74, teal), (18, -238, 8, 62, rose))
    ):
        p.part("hair%d" % i, x, y, of="head", sway=Sway(5, phase=i * 0.15))
        p.stamp("feather", 0, 10, height, p.gradient("#ffffff", color), turn=turn, stretch=0.8)
        p.circle(*p.tip(0, 10, length=height * 0.82, turn=turn + 180), 6, GOLD, outline=3)

    p.part("head", 10, -204, pivot=(-6, 34))
    p.shape("-46,8 -44,-26 -16,-46 18,-44 44,-24 50,4 34,34 0,42 -32,32", body)
    # the feathers of the head
    p.shape(
        "-48,4 -44,-30 -14,-50 20,-48 34,-36! 8,-34 -12,-22 -24,2 -34,24",
        p.gradient(violet, teal),
        outline=4,
    )
    p.shape("40,-6! 62,-6 80,14! 60,16 42,18!", GOLD)  # beak
    p.shape("16,-50! 4,-30! 16,-18! 28,-30!", "#ff7ac8", outline=4)  # a jewel on its forehead
    p.blush(2, 20, 9)

    p.part("eyes", 10, -204, pivot=(20, -2), of="head")
    p.eyes(18, -2, 16, gap=36, iris="#7c3aed", mood="kind", lid=body)

    p.add_flare()
    p.boost = 1.05
    p.frame_face(6, -222, size=204)
    return p


def voidmaw():
    """Draws a monster with a galaxy in its mouth."""
    p = Creature("voidmaw", ink="#07040f", style="strike", flare="#8c7bb8", hover=8)
    hide, rift, tooth = "#4a3a7a", "#b04fff", "#f4ecff"

    # stones that float around it
    for i, (x, y, size) in enumerate(
        ((-136, -196, 17), (132, -250, 14), (-128, -60, 13), (138, -60, 16))
    ):
        p.part("orb%d" % i, x, y, of=None, sway=Sway(30, phase=i * 0.25, x=4, y=8))
        p.shape("-20,-6! -6,-20! 16,-14! 20,8! 2,20! -16,12!", dark(hide, 0.2), size=size / 20)

    p.part("tail", -92, -84, sway=Sway(12, phase=0.1))
    p.shape("16,-22 -30,-14 -62,-40 -92,-26! -84,10! -72,-4 -36,22 14,24", hide)

    p.part("hornb", 70, -226)
    p.shape("-24,20! -8,-24 34,-52 74,-46! 44,-22 34,10 22,30!", dark(tooth, 0.3))

    p.part("armb", 96, -100)
    p.shape("-12,-20 26,-10 44,24 40,46! 30,34 24,54! 14,38 2,50! 0,24", dark(hide, 0.25))  # claw

    p.part("body", 0, -36)
    p.shape(
        "-104,-40 -116,-104 -84,-178 -26,-212 38,-210 94,-174 118,-104 102,-36 50,8 -54,8", hide
    )
    # shine
    p.shape("-78,-118 -58,-168 -16,-196 -40,-150 -50,-112", flat("#fff"), outline=0, alpha=0.2)
    # mouth
    p.shape("-76,-108! -30,-118 40,-120 108,-112! 104,-50 56,-8 -10,-6 -60,-44", flat("#12061f"))
    p.oval(20, -58, 74, 46, p.halo(rift, strength=0.95), outline=0)
    # the spiral of the galaxy
    p.line(
        "20,-58 34,-66 36,-46 14,-38 -8,-56 8,-82 46,-84 66,-54 40,-26 0,-24",
        width=5,
        color="#ff9ff5",
        alpha=0.9,
    )
    p.circle(20, -58, 9, flat("#fff"), outline=0)
    for x, y in ((-26, -70), (72, -76), (58, -32), (-14, -36), (80, -54)):  # its stars
        p.star(x, y, 6, flat("#fff"), tips=4, inner=0.35, outline=0)
    for i in range(9):  # upper teeth
        x = -68 + i * 20
        top = int(-110 - 9 * (1 - ((i - 4) / 4) ** 2))
        p.shape(
            corners((x - 9, top), (x + 3, top + (36 if i % 2 else 24)), (x + 12, top)),
            tooth,
            outline=3.5,
        )
    # lower teeth
    for x, y, height in ((-40, -24, 26), (-14, -8, 30), (14, -6, 24), (42, -10, 30), (70, -24, 26)):
        p.shape(corners((x - 11, y), (x, y - height), (x + 11, y)), tooth, outline=3.5)

    p.part("eyes", 0, -36, pivot=(24, -146))
    p.eye(-14, -146, 22, rift, mood="wild", look=0.1)
    p.eye(58, -148, 19, rift, mood="wild", look=0.1)
    p.eye(24, -176, 12, "#ff7ad0", mood="wild", look=0.1)
    p.line("-42,-176! 2,-160!", width=9)  # eyebrows
    p.line("84,-174! 46,-162!", width=9)

    p.part("hornf", -56, -220)
    p.shape("30,22! 12,-24 -28,-54 -70,-46! -44,-24 -30,12 -16,32!", tooth)
    p.line("-12,-4 4,-18", width=4)  # the grooves of the horn
    p.line("-28,-20 -16,-34", width=4)

    p.part("armf", -98, -92)
    p.shape("20,-24 -24,-14 -44,28 -40,60! -26,44 -20,68! -8,46 6,62! 12,30", hide)  # claw

    p.add_flare("swirl")
    p.boost = 1.02
    p.frame_face(10, -142, size=270)
    return p


def titanbloom():
    """Draws a long-necked dinosaur with a flowering tree on its back."""
    p = Creature("titanbloom", ink="#22321c", style="cast", flare="#7ed957")
    skin, leaf, bloom, bark = "#8fcf8a", "#ff9fc4", "#ffd0e4", "#8a5f44"

    p.part("tail", -104, -64, sway=Sway(7, phase=0.1))
    p.shape("20,-26 -24,-18 -52,2 -78,-10! -62,22 -20,28 18,26", skin)

    p.leg("legback2", -40, hip=-52, width=22, fill=dark(skin, 0.25), toes=2)
    p.leg("legfront2", 46, hip=-52, width=22, fill=dark(skin, 0.25), toes=2)

    p.part("hairtree", -34, -120, sway=Sway(1.5, phase=0.15))
    p.shape("-20,12! -10,-40 -36,-76! -6,-60 2,-84! 10,-56 36,-74! 14,-36 22,12!", bark)  # trunk
    # the shaded parts of the treetop
    for x, y, radius, color in (
        (-58, -92, 38, dark(leaf, 0.12)),
        (46, -96, 36, dark(leaf, 0.12)),
        (-30, -128, 42, leaf),
        (26, -132, 40, leaf),
        (-4, -98, 40, leaf),
    ):
        p.oval(x, y, radius, radius * 0.88, color)
    # the bright parts of the treetop
    for x, y, radius in (
        (-32, -130, 34),
        (24, -134, 32),
        (-4, -102, 34),
        (-56, -94, 28),
        (46, -98, 27),
    ):
        p.oval(x, y, radius, radius * 0.84, leaf, outline=0)
    for x, y in (
        (-62, -100),
        (-36, -146),
        (0, -126),
        (34, -148),
        (54, -102),
        (-16, -92),
        (18, -98),
    ):
        p.flower(x, y, 13, flat("#fff4fa"), outline=0)

    p.part("body", 0, -64)
    p.shape("-112,0 -114,-40 -78,-70 -20,-76 34,-66 64,-36 66,0 30,22 -60,22", skin)
    p.shape("-60,20 -40,4 10,2 52,-8 64,4 30,21", flat(light(skin, 0.55)), outline=0)  # belly
    # moss
    p.shape(
        "-104,-42 -78,-72 -20,-80 26,-70 30,-56 14,-46 2,-58 -14,-42 -32,-60 -50,-42 -68,-56 "
        "-84,-36",
        "#5fb04a",
    )

    p.leg("legback1", -72, hip=-50, width=26, fill=skin, toes=3)
    p.leg("legfront1", 22, hip=-50, width=26, fill=skin, toes=3)

    p.part("neck", 44, -92, sway=Sway(2, phase=0.1))
    p.shape("-40,20 -14,-30 12,-90 30,-130 66,-122 58,-70 42,-14 24,34", skin)
    # throat
    p.shape("24,30 36,-20 50,-72 60,-118 66,-122 60,-72 46,-18", flat(light(skin, 0.55)), outline=0)

    p.part("head", 106, -226, pivot=(-14, 22), of="neck")
    p.shape("-42,14 -42,-20 -18,-42 14,-42 38,-24 62,-4 64,16 42,32 4,34 -26,32", skin)
    p.oval(50, -2, 3, 4, flat("#22321c"), outline=0)  # nostril
    p.smile(36, 14, 34, depth=8)
    p.blush(-8, 14, 11)
    for x, y, size, color in ((-30, -34, 21, bloom), (-8, -44, 25, leaf), (14, -42, 19, bloom)):
        p.flower(x, y, size, color)

    p.part("eyes", 106, -226, pivot=(14, -8), of="head")
    p.eyes(14, -7, 14, gap=34, iris="#15803d", mood="kind", lid=skin)

    p.add_flare("leaves")
    p.frame_face(74, -214, size=226)
    return p


def omegear():
    """Draws a giant robot with a gear behind its back."""
    p = Creature("omegear", ink="#1c1a2c", style="slam", flare="#ffc93c")
    armor, steel, core = "#e8ecf6", "#7a88a8", "#3df2ff"

    p.part("orbgear", -6, -206, sway=Sway(30))
    p.gear(0, 0, 128, GOLD, teeth=12, hole=0)
    p.circle(0, 0, 88, dark(GOLD, 0.35))
    for turn in range(0, 360, 45):
        p.line("0,-30 0,-86", turn=turn, width=12, color=GOLD)  # the spokes of the gear

    p.part("armb", 84, -182)
    p.shape("-16,-22! 22,-20! 36,16! 30,56! 0,56! -12,20!", dark(steel, 0.2))
    p.shape("-8,50! 42,48! 54,84! 40,112! 0,112! -14,84!", dark(armor, 0.22))  # fist

    p.leg("legb", 38, hip=-70, width=25, fill=dark(steel, 0.25), foot=dark(armor, 0.2))

    p.part("body", 0, -76)
    p.shape(
        "-38,14! -46,-26! -88,-70! -84,-132! -36,-152! 42,-152! 88,-132! 90,-72! 50,-26! 42,14!",
        armor,
    )
    # collar
    p.shape("-84,-132! -36,-152! 42,-152! 88,-132! 40,-130! 10,-106! -34,-130!", GOLD, outline=4)
    p.shape("-44,-20! 46,-20! 40,14! -36,14!", steel, outline=4)  # belt
    p.line("-16,-18! -14,12!", width=4)
    p.line("18,-18! 17,12!", width=4)
    p.circle(12, -70, 33, GOLD)  # the reactor in its chest
    p.circle(12, -70, 50, p.halo(core, strength=0.5), outline=0)
    p.circle(12, -70, 23, p.glow(core, edge=1), outline=4)
    # the letter omega
    p.line(
        "0,-60! 7,-60! 7,-64 0,-72 5,-81 12,-84 19,-81 24,-72 17,-64! 17,-60! 24,-60!", width=4.5
    )

    p.leg("legf", -34, hip=-68, width=29, fill=steel, foot=armor)

    p.part("head", 16, -250, pivot=(-4, 24))
    p.shape("-40,22! -46,-14! -24,-38! 24,-38! 48,-14! 46,20! 24,34! -20,34!", armor)
    # the plate on its forehead
    p.shape("-24,-38! 4,-46! 24,-38! 14,-14! -10,-14!", GOLD, outline=4)
    p.shape("-22,-6! 48,-8! 46,14! -18,14!", flat("#1c1a2c"), outline=4)  # visor
    p.stamp("horn", -34, -16, 62, GOLD, turn=-52, stretch=0.9)
    p.shape("42,-18! 62,-40 92,-48! 74,-22 50,0!", GOLD)  # the other horn
    p.line("4,24! 30,23!", width=4)  # mouth

    p.part("eyes", 16, -250, pivot=(14, 3), of="head")
    p.oval(-2, 3, 10, 7, p.glow(core, edge=1), outline=0)
    p.oval(32, 2, 9, 7, p.glow(core, edge=1), outline=0)

    p.part("armf", -90, -184)
    p.shape("-22,10! -20,56! 18,58! 22,12!", steel)  # upper arm
    p.shape("-44,14! -42,-24! -12,-44! 26,-34! 38,0! 26,24!", armor)  # shoulder
    # the golden edge of the shoulder
    p.shape("-42,-24! -12,-44! 26,-34! 20,-22! -10,-28! -34,-12!", GOLD, outline=4)
    p.shape("-36,52! 30,52! 42,92! 28,128! -34,128! -48,92!", armor)  # fist
    p.shape("-42,66! 36,66! 40,80! -46,80!", GOLD, outline=4)  # bracelet
    for x in (-20, -2, 16):  # fingers
        p.line(corners((x, 104), (x, 126)), width=4)

    p.add_flare("bolt")
    p.frame_face(8, -238, size=250)
    return p


def paradoxa():
    """Draws a winged cat that is half day and half night."""
    p = Creature("paradoxa", ink="#1e0f3c", style="cast", flare="#c86bff", hover=10)
    day, night, ray = "#fff0fa", "#5a3fa8", "#ff8ad8"
    # An impossible triangle of three bars.
    bars = ((0, "#ff8ad8"), (120, "#7dd8ff"), (240, "#ffd86a"))

    p.part("orbhalo", 6, -268, of="head", sway=Sway(12))
    for turn, color in bars:
        p.shape(
            "-46,38! 40,38! 50,20! -14,20! 0,-5! -11,-23!", color, size=1.12, turn=turn, outline=4
        )
    wing = "0,0! 20,-60 74,-104 124,-96! 100,-76 122,-52! 92,-44 104,-18! 72,-14 74,10! 34,14"

    p.part("wingback", 22, -126, sway=Sway(-8))
    p.shape(wing, night)
    p.star(78, -62, 8, flat("#ffe9a8"), tips=4, inner=0.4, outline=0)
    p.star(58, -34, 6, flat("#ffe9a8"), tips=4, inner=0.4, outline=0)

    p.part("wingfront", -22, -126, sway=Sway(8))
    p.shape(wing, day, stretch=-1)
    p.line("-24,-28 -60,-64 -92,-74", width=4, color="#ffb0e8")
    p.line("-26,-10 -60,-34 -84,-38", width=4, color="#ffb0e8")

    p.part("tail", -30, -34, sway=Sway(7, phase=0.2))
    p.rope("10,6 -26,22 -62,8 -70,-24 -44,-34 -30,-8 -52,24 -88,18", width=8, color=night)
    p.circle(-92, 16, 14, day)

    p.part("body", 0, -22)
    p.shape("4,-112 42,-98 58,-52 54,-8 30,14 4,14!", night)  # the dark half of the body
    p.shape("4,-112! 4,14! -26,14 -50,-8 -54,-52 -38,-98", day)  # the light half of the body
    # hourglass
    p.shape(
        "-18,-92! 26,-92! 10,-56! 28,-18! -20,-18! -2,-56!",
        p.gradient("#bff4ff", "#7dd8ff"),
        outline=4,
    )
    p.shape("-14,-20! 22,-20! 6,-40 4,-50 2,-40", flat("#ffc84a"), outline=0)  # sand
    p.shape("-24,-100! 32,-100! 32,-90! -24,-90!", GOLD, outline=4)  # the ends of the hourglass
    p.shape("-26,-20! 34,-20! 34,-10! -26,-10!", GOLD, outline=4)

    p.part("legf", -26, -28, of="body", sway=Sway(0))
    p.shape("-14,-8 -16,24 -14,32 18,32 16,18 12,-8", day)

    p.part("legb", 28, -28, of="body", sway=Sway(0))
    p.shape("-12,-8 -14,24 -12,32 20,32 18,18 12,-8", night)

    p.part("earb", 48, -216, of="head")
    p.stamp("ear", 2, 14, 72, night, turn=20, stretch=0.9, inner=flat(ray))

    p.part("earf", -36, -216, of="head")
    p.stamp("ear", -2, 14, 72, day, turn=-20, stretch=0.9, inner=flat("#7dd8ff"))

    p.part("head", 8, -176, pivot=(-4, 38))
    p.shape("6,-56 46,-48 70,-16 68,14 40,40 6,46!", night)  # the dark half of the head
    p.shape("6,-56! 6,46! -34,40 -60,14 -62,-18 -38,-48", day)  # the light half of the head
    p.shape("6,-48! -4,-30! 6,-14! 16,-30!", GOLD, outline=4)  # a jewel on its forehead
    p.line("-10,20 0,28 6,22 14,28 26,18", width=4, color=ray)  # mouth
    p.nose(7, 13, 6, color="#ff5ab0")
    p.blush(-38, 16, 10)

    p.part("eyes", 8, -176, pivot=(6, -4), of="head")
    p.eye(-24, -4, 19, "#7c3aed", mood="kind", look=0.15)
    p.eye(38, -4, 18, "#ffd86a", mood="wild", narrow=0.95, look=0.1)

    p.add_flare("swirl")
    p.frame_face(8, -196, size=230)
    return p


PETS = (
    aurorix,
    voidmaw,
    titanbloom,
    omegear,
    paradoxa,
)
