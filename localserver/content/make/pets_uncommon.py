"""The uncommon pets."""

from draw import dark, light
from parts import Creature, at


def cogsnout():
    p = Creature("cogsnout", "#2b2438", "slam", flare="#ffc93c")
    steel, copper, pink = "#a9b4cc", "#e08a4a", "#f2a0a8"
    p.part("tail", -84, -80, sway=(10, 2, 0))
    p.line("4,0 -10,-10 -4,-20 -18,-16 -14,-30 -28,-26 -24,-40", 13)
    p.line("4,0 -10,-10 -4,-20 -18,-16 -14,-30 -28,-26 -24,-40", 5, "#ffc93c")
    p.leg("legback2", -30, -40, 16, dark(steel, 0.3), "#6b5a70")
    p.leg("legfront2", 56, -40, 16, dark(steel, 0.3), "#6b5a70")
    p.part("body", 0, -46)
    p.shape("-88,-10 -84,-62 -44,-94 14,-98 62,-80 78,-36 66,10 10,24 -60,18", pink)
    p.shape("-86,-14! -82,-64 -44,-94 4,-99 30,-94! 20,-40! 26,12! -40,14! -74,6!", steel)
    p.line("-30,-94 -40,-40 -34,14", 4)
    for x, y in ((-70, -52), (-66, -10), (-46, -80), (10, -80), (6, -2), (-22, -82)):
        p.oval(x, y, 4.5, None, "#ffd98a", rim=2.5)
    p.shine(-60, -66, 14, 6, -42)
    p.leg("legback1", -56, -40, 19, steel, "#6b5a70")
    p.leg("legfront1", 32, -40, 19, steel, "#6b5a70")
    p.part("earb", 96, -152, of="head")
    p.stamp("ear", 0, 8, 44, dark(pink, 0.12), 42, 1.1)
    p.part("head", 68, -112, -26, 20)
    p.shape("-50,8 -46,-30 -16,-50 26,-48 54,-24 58,10 36,38 -6,44 -38,34", pink)
    p.shape("-48,-4! -42,-34 -16,-50 16,-51! 10,-30! -16,-18! -30,2!", copper)
    p.oval(-26, -26, 4, None, "#ffd98a", rim=2.5)
    p.maw(22, 26, 34, 12, 0, False)
    p.stamp("fang", -2, 32, -26, "#fff6d8", 8, 1)
    p.gear(44, 10, 25, "#ffc93c", 9, 0)
    p.oval(38, 10, 4, 6, "=#2b2438", rim=0)
    p.oval(50, 10, 4, 6, "=#2b2438", rim=0)
    p.part("eyes", 68, -112, 12, -14, of="head")
    p.eyes(12, -14, 15, 40, "#1d4ed8", "bold", pink)
    p.part("earf", 38, -152, of="head")
    p.stamp("ear", 0, 12, 50, steel, -34, 1.1)
    p.strike("bolt")
    p.face = (70, -118, 170)
    return p


def emberhorn():
    p = Creature("emberhorn", "#3a1018", "strike", flare="#ff7a4d")
    wool, face, horn = "#5b3f5c", "#ff9c5a", "#ffcf5a"
    p.part("tail", -80, -78)
    p.stamp("flame", 2, 6, 46, "#ff8a2e", -64, 1, "=#ffe27a")
    p.leg("legback2", -34, -44, 11, dark(face, 0.3), "#2a0c14")
    p.leg("legfront2", 48, -44, 11, dark(face, 0.3), "#2a0c14")
    p.part("body", 0, -52)
    p.shape("-80,4 -92,-22 -80,-44 -74,-70 -48,-76 -28,-92 0,-82 24,-92 46,-74 68,-66 70,-38 82,-16 66,2 56,20 28,14 6,24 -18,14 -44,22 -58,8", wool)
    for x, y in ((-54, -40), (-18, -56), (22, -58), (-32, -14), (8, -22), (44, -30)):
        p.line("%d,%d %d,%d %d,%d" % (x - 10, y, x, y + 9, x + 10, y - 2), 4, "#8a5f86")
    p.leg("legback1", -54, -42, 13, face, "#2a0c14")
    p.leg("legfront1", 30, -42, 13, face, "#2a0c14")
    p.part("hornb", 92, -156, of="head")
    p.shape("-14,8 -8,-22 16,-40 42,-28 46,2 26,16! 32,-4 22,-16 10,-8 8,12", horn)
    p.part("head", 62, -126, -16, 24)
    p.shape("-40,-20 -22,-44 12,-48 42,-34 54,-2 56,26 38,44 14,42 -6,24 -34,8", face)
    p.shape("-44,-16 -46,-38 -24,-58 -4,-52 12,-66 30,-50 46,-42 34,-28 18,-36 4,-24 -12,-34 -24,-18", wool)
    p.oval(40, 28, 15, 12, "=#ffd7a8", rim=0)
    p.oval(46, 20, 3.4, 4.5, "=#3a1018", rim=0)
    p.oval(34, 22, 3, 4.5, "=#3a1018", rim=0)
    p.smile(36, 34, 18, 4, 3.5)
    p.part("eyes", 62, -126, 20, -8, of="head")
    p.eyes(20, -8, 15, 36, "#dc2626", "bold", face)
    p.part("hornf", 34, -152, of="head")
    p.shape("14,14 -8,18 -38,4 -46,-28 -26,-54 8,-54 28,-32 22,-4! 10,-20 -4,-32 -20,-26 -20,-8 -2,0", horn)
    for points in ("-38,4 -22,-6", "-45,-26 -23,-22", "-26,-54 -14,-32", "8,-54 4,-32"):
        p.line(points, 3.5, "#c4701a")
    p.strike("claws")
    p.face = (58, -136, 176)
    return p


def murkling():
    p = Creature("murkling", "#120b24", "cast", flare="#8c7bb8", hover=10)
    cloak, glow = "#5a4a8c", "#a6ff7a"
    p.part("armb", 50, -96)
    p.rope("0,0 22,10 34,-4", 8, "#2a2048")
    p.part("orb", 94, -104, 0, -22, sway=(8, 1, 0.4))
    p.line("0,-26 0,-16", 4)
    p.oval(0, 2, 32, None, p.halo(glow, 0.6), rim=0)
    p.shape("-14,-12! 14,-12! 17,14! -17,14!", p.glow(glow, 1), 5)
    p.rect(-12, -18, 24, 7, "#c9a24a", 3)
    p.rect(-16, 13, 32, 7, "#c9a24a", 3)
    p.part("body", 0, -20)
    p.shape("-62,-8 -60,-60 -40,-104 0,-116 40,-104 58,-58 66,-8 50,10! 40,-6 26,14! 12,-4 -4,20! -18,-4 -32,14! -44,-4 -56,10!", cloak)
    p.line("8,-86 14,-50 8,-10", 4, "#3b2f66")
    p.line("-26,-80 -32,-40", 4, "#3b2f66")
    p.part("head", 4, -164, -4, 40)
    p.shape("-66,26 -72,-14 -48,-52 -20,-66 -22,-88 -48,-102! -6,-104 24,-72 56,-44 72,-6 62,28 30,46 -30,46", cloak)
    p.shape("-30,14 -30,-20 -4,-38 34,-36 56,-14 54,18 30,36 -8,36", "=#17102b", 4)
    p.line("10,22! 18,17! 25,23! 32,17! 40,21!", 4, glow)
    p.part("eyes", 4, -164, 18, -8, of="head")
    p.eyes(18, -8, 16, 42, glow, "glow", cloak, look=0.1)
    p.part("armf", -40, -94)
    p.shape("10,-12 -12,-4 -22,24 -8,40 12,34 20,8", cloak)
    p.oval(0, 38, 9, None, "#2a2048", rim=4)
    p.strike("swirl")
    p.face = (2, -172, 190)
    return p


def puffcap():
    p = Creature("puffcap", "#4a1f33", "cast", flare="#7ed957")
    cap, stalk = "#ff7d8a", "#fff0d2"
    p.leg("legb", 18, -26, 14, dark(stalk, 0.18))
    p.part("armb", 36, -72)
    p.oval(14, 4, 17, 10, dark(stalk, 0.12), 16)
    p.part("body", 0, -24)
    p.shape("-42,8 -52,-34 -44,-92 0,-108 46,-92 54,-34 42,8 0,18", stalk)
    for x, turn in ((-34, -158), (-14, -172), (8, 178), (28, 162), (40, 150)):
        p.stamp("leaf", x, -16, 34, "#7ccf4f", turn, 1.3, rim=4)
    p.smile(18, -40, 24, 9)
    p.blush(-16, -42, 11, far=46)
    p.leg("legf", -16, -26, 15, stalk)
    p.part("eyes", 0, -24, 16, -64)
    p.eyes(16, -64, 18, 44, "#7c4a1e", "kind", stalk)
    p.part("head", 0, -124, 0, 20, sway=(3, 1, 0.2))
    p.shape("-100,6 -96,-40 -56,-84 0,-98 56,-86 96,-44 102,4 60,20 0,16 -62,20", cap)
    p.shape("-88,8 -40,0 0,-2 44,0 92,6 60,18 0,13 -62,18", "=#ffe6cf", 0, alpha=0.85)
    for x, y, rx, ry, turn in ((-46, -48, 19, 15, -30), (10, -66, 22, 16, 4), (62, -34, 15, 13, 36), (-4, -22,
            10, 8, 0), (-78, -16, 9, 10, 0)):
        p.oval(x, y, rx, ry, "=#fff6e8", turn, 3.5)
    p.shine(-40, -76, 22, 7, -28)
    p.part("armf", -40, -70)
    p.oval(-12, 6, 18, 11, stalk, -24)
    for i, (x, y, r) in enumerate(((-92, -166, 7), (84, -196, 9), (112, -140, 6))):
        p.part("orb%d" % i, x, y, of=None, sway=(0, 1, i * 0.3, 5, 12))
        p.oval(0, 0, r * 2, None, p.halo("#ffe98a", 0.7), rim=0)
        p.oval(0, 0, r * 0.7, None, "=#fffbe0", rim=0)
    p.strike("leaves")
    p.face = (2, -134, 224)
    return p


def quillow():
    p = Creature("quillow", "#16264f", "cast", flare="#5aa8ff")
    coat, quill = "#f3dfc4", "#5fa0f0"
    for i, (turn, x, y, long, tone) in enumerate((
        (-112, -46, -60, 84, 0.2), (-92, -52, -84, 96, 0.05), (-72, -48, -104, 104, 0.2),
        (-52, -36, -122, 108, 0.05), (-32, -18, -134, 108, 0.2), (-14, 4, -140, 100, 0.05))):
        p.part("hair%d" % i, x, y, sway=(3, 1, i * 0.12))
        p.stamp("feather", 0, 6, long, dark(quill, tone) if i % 2 else light(quill, 0.25), turn, 0.92)
        p.line(at("0,0 0,-%d" % (long * 0.8), 0, 6, 1, turn), 3, "#dcecff")
    p.leg("legb", 30, -30, 14, dark(coat, 0.15))
    p.part("body", 0, -34)
    p.shape("-62,10 -74,-34 -54,-82 -10,-104 36,-92 58,-52 54,0 24,20 -30,20", quill)
    p.shape("-14,16 -16,-24 8,-56 44,-54 58,-24 50,4 24,19", coat, 0)
    p.leg("legf", -22, -30, 16, coat)
    p.part("head", 34, -128, -18, 28)
    p.shape("-50,14 -54,-24 -26,-52 12,-50 42,-28 66,2! 78,14 68,22 36,34 -8,40", coat)
    p.shape("-54,8! -62,-28 -34,-60 4,-58 30,-42! 6,-36! -2,-22! -22,-20! -26,0! -44,2!", quill)
    p.nose(74, 12, 8)
    p.smile(40, 18, 28, 6)
    p.blush(8, 16, 11)
    p.part("eyes", 34, -128, 20, -8, of="head")
    p.eyes(20, -8, 16, 38, "#1d4ed8", "calm", coat)
    p.part("earf", 8, -168, of="head")
    p.oval(-2, 0, 14, 14, coat)
    p.oval(-1, 1, 7, 7, "=#f0a9a0", rim=0)
    p.arm("armf", 20, -76, 46, 11, coat, -66)
    p.stamp("feather", 40, 28, 74, "#ffffff", 52, 0.8)
    p.line(at("0,8 0,-52", 40, 28, 1, 52), 3)
    p.strike()
    p.face = (20, -140, 214)
    return p


def staticat():
    p = Creature("staticat", "#141c3d", "cast", flare="#ffc93c")
    fur, volt = "#4a66b8", "#ffe14a"
    p.part("tail", -50, -34, sway=(12, 1, 0.1))
    p.rope("10,8 -26,4 -46,-26 -36,-62 -52,-92", 11, fur)
    p.shape(at("-14,0! -14,-22 14,-22! 14,0!", -54, -94, 1, -18), "#d4dcef")
    p.line(at("-6,-24 -6,-36", -54, -94, 1, -18), 5)
    p.line(at("6,-24 6,-36", -54, -94, 1, -18), 5)
    p.part("body", 0, -10)
    p.shape("-56,8 -62,-34 -42,-80 -10,-104 26,-100 46,-66 52,-20 46,8 0,14", fur)
    p.shape("4,-96 -10,-66! 2,-70 0,-46! 14,-54 20,-34! 28,-56 42,-50! 36,-72 40,-92", "=#eaf2ff", 0)
    p.shape(at("-14,-46! 12,-100! 6,-60! 28,-60! -8,0! 2,-44!", -34, -12, 0.42, -8), "=" + volt, 0)
    p.part("legf", 16, -44)
    p.shape("-14,-6 -12,34 -14,44 22,44 22,32 12,26 12,-6", fur)
    p.line("4,34 5,42", 3)
    p.line("12,34 13,42", 3)
    p.part("earb", 52, -196, of="head")
    p.stamp("ear", 0, 12, 66, dark(fur, 0.15), 24, 0.95, "=" + volt)
    p.part("head", 10, -150, -4, 40)
    p.shape("-58,-22 -34,-48 4,-54 42,-46 62,-20 84,-14! 66,2 88,16! 60,20 66,38! 36,36 8,44 -24,36 -58,42! -54,22 -86,20! -66,2 -84,-16!", fur)
    p.shape("0,40 2,20 22,12 44,20 46,33 8,43", "=#eaf2ff", 0)
    for turn, x in ((-16, -8), (2, 6), (18, 20)):
        p.stamp("bolt", x, -34, 26, "=" + volt, turn, 0.7, rim=0)
    p.nose(26, 14, 6, "#ff9f43")
    p.line("16,25 22,29 26,21 32,29 38,24", 3.5)
    p.line("48,20 76,14! 72,20! 92,16", 3, volt)
    p.line("48,26 74,30! 70,34! 88,36", 3, volt)
    p.part("eyes", 10, -150, 16, -8, of="head")
    p.eyes(16, -8, 20, 50, volt, "wild", fur, look=0.1)
    p.part("earf", -30, -194, of="head")
    p.stamp("ear", 0, 14, 72, fur, -22, 1, "=" + volt)
    p.strike("bolt")
    p.face = (6, -162, 210)
    return p


def twirlwisp():
    p = Creature("twirlwisp", "#5a1650", "cast", flare="#c86bff", hover=12)
    pink, mint = "#ff8fd2", "#8ff0d8"
    p.part("tail2", 6, -30, sway=(9, 2, 0.25, 6))
    p.shape("-18,-10 22,-14 30,-2 8,10 -22,34! -10,14 -26,2", mint)
    p.part("tail1", 2, -62, sway=(5, 2, 0.12, 5))
    p.shape("-42,-8 8,-20 50,-8 40,12 4,20 -36,12", pink)
    p.line("-34,2 4,10 40,0", 4, "#ffffff", 0.6)
    p.part("armb", 60, -110, sway=(10, 2, 0.3))
    p.rope("-4,0 18,10 24,-12 44,-8", 7, mint)
    p.part("body", 0, -92)
    p.shape("-62,-6 -8,-24 58,-10 66,6 10,20 -58,12", mint)
    p.line("-48,2 4,11 52,0", 4, "#ffffff", 0.6)
    p.part("head", 4, -160, 0, 44)
    p.shape("-78,14 -70,-24 -34,-50 -22,-74 6,-92 36,-78 34,-54 16,-56 18,-66 6,-70 0,-54 44,-44 74,-14 76,16 40,40 -38,40", pink)
    p.line("-60,22 4,34 62,20", 4, "#ffffff", 0.5)
    p.shine(-44, -20, 16, 8, -40)
    p.smile(24, 14, 28, 10)
    p.blush(-18, 14, 12, far=64)
    p.part("eyes", 4, -160, 24, -10, of="head")
    p.eyes(24, -10, 20, 48, "#0d9488", "kind", pink)
    p.part("armf", -58, -112, sway=(-10, 2, 0.3))
    p.rope("4,0 -20,12 -28,-10 -50,-4", 7, mint)
    for i, (x, y, c) in enumerate(((112, -186, "#fff3a8"), (-102, -176, mint), (-84, -64, "#fff3a8"))):
        p.part("orb%d" % i, x, y, of=None, sway=(40, 1, i * 0.3, 8, 6))
        p.star(0, 0, 13, "=" + c, 4, 0.4, rim=3.5)
    p.strike("swirl")
    p.face = (2, -170, 206)
    return p


def brawlbat():
    p = Creature("brawlbat", "#38101c", "strike", flare="#ff7a4d")
    fur, glove, skin = "#9c5a78", "#ff5a3c", "#e8a0a8"
    wing = "0,0! 22,-58! 64,-84! 58,-50 84,-38! 62,-22 70,4! 40,0 30,20!"
    p.part("wingb", 24, -104, sway=(7, 2, 0))
    p.shape(wing, dark(glove, 0.35))
    p.part("wingf", -24, -104, sway=(-7, 2, 0))
    p.shape(at(wing, wide=-1.15), dark(glove, 0.25))
    p.line("0,0 -25,-58", 4)
    p.arm("armb", 34, -98, 50, 11, dark(fur, 0.15), -84)
    p.oval(54, 2, 24, 22, glove)
    p.line("38,14 42,-12", 4, "#fff0d8")
    p.leg("legb", 18, -34, 14, dark(fur, 0.15), "#fff0d8")
    p.part("body", 0, -38)
    p.shape("-36,10 -42,-30 -30,-66 0,-74 32,-64 42,-30 34,10 0,20", fur)
    p.shape("-37,0 -40,-16 0,-8 41,-16 36,4 0,12", "#ffc93c", 4)
    p.star(14, -4, 10, "#fff0d8", rim=3)
    p.leg("legf", -16, -34, 15, fur, "#fff0d8")
    p.part("earb", 44, -196, of="head")
    p.shape("-22,10! -12,-44 22,-88! 34,-40 14,14!", dark(fur, 0.12))
    p.part("head", 6, -158, -4, 34)
    p.shape("-56,6 -54,-24 -28,-46 6,-50 38,-44 58,-20 56,10 30,34 0,38 -36,32", fur)
    p.shape("-14,34 -10,10 20,0 48,10 46,24 20,36", "=" + skin, 0, alpha=0.85)
    p.shape("14,2 22,-8 34,-8 40,3 28,9", "#5a2338", 3)
    p.maw(24, 15, 32, 13, fangs=(14, 34))
    p.shape("-56,-16! -2,-28! 56,-20! 56,-32! 0,-44! -50,-32!", "=#fff0d8", 4)
    p.part("eyes", 6, -158, 14, -8, of="head")
    p.eyes(14, -6, 17, 46, "#f59e0b", "bold", fur)
    p.part("earf", -34, -194, of="head")
    p.shape("-20,16! -44,-40 -34,-96! 4,-48 26,4!", fur)
    p.shape("-14,8! -30,-36 -28,-72! -4,-40 12,2!", "=" + skin, 0)
    p.arm("armf", -32, -94, 50, 13, fur, -62)
    p.oval(28, 32, 27, 25, glove)
    p.shine(20, 22, 9, 5, -30)
    p.line("8,40 16,16", 4, "#fff0d8")
    p.strike()
    p.boost = 1.12
    p.face = (6, -180, 210)
    return p


PETS = (
    cogsnout, emberhorn, murkling, puffcap, quillow,
    staticat, twirlwisp, brawlbat,
)
