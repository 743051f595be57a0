"""The text script that paints the motif, stroke by stroke, from the back to the front."""

import math
import random

from motif import CELL, HEIGHT, SHORE, WIDTH, layered, mix, noise, ramp, rgb, sky, step, view_mountains

dice = random.Random(5)
between = dice.uniform


# Lines of the script

def color_words(color):
    return "red %d green %d blue %d" % tuple(max(0, min(255, round(value))) for value in color)


def take(brush, variant, smallest=None, largest=None):
    yield f'variant "Canvora Brushes" "{brush}" "{variant}"'
    if smallest:
        yield f"size_slider {math.log(smallest * largest) / 2:.4f}"
        yield f"plus_or_minus_size_slider {math.log(largest / smallest) / 2:.4f}"
        yield "build"


def take_oil(radius):
    """A bristle brush that is full of paint, so that short strokes keep their color."""
    yield from take("Oils", "Hog Bristle" if radius > 3 else "Loaded Brush", 0.53 * radius, radius)
    yield "resaturation_slider 92 percent"
    yield "bleed_slider 20 percent"
    yield "value_variability_slider 3 percent"


def take_nozzle(name, scale, spacing, in_floater=False):
    yield from take("Sprays", "Scatter", spacing, spacing)
    yield f'nozzle_change "Nozzles" "{name}"'
    yield f"nozzle_scale_slider {scale}"
    yield f"add_to_mask {'checked' if in_floater else 'unchecked'}"


def begin_floater(name):
    yield f"create_floater x 0 y 0 width {WIDTH} height {HEIGHT}"
    yield f'floating_name_and_options "{name}" top 0 left 0 algorithm 0'


def tint(digits, percent):
    """Mixes a color into the elements of the nozzle."""
    yield f"background_color {color_words(rgb(digits))}"
    yield f"penetration_slider {100 - percent} percent"


def stroke(color, points, pressures=None):
    """Without pressures the brush lands and lifts gently."""
    yield f"color {color_words(color)}"
    yield "stroke_start"
    for i, (x, y) in enumerate(points):
        way = i / max(len(points) - 1, 1)
        pressure = pressures[0] + way * (pressures[1] - pressures[0]) if pressures else 0.45 + 0.55 * math.sin(math.pi * way ** 0.8)
        yield f"pnt x {x:.1f} y {y:.1f} time {3 * i} prs {pressure:.2f}"
    yield "stroke_end"


def line(start, end, pieces=3):
    return [(start[0] + (end[0] - start[0]) * i / pieces, start[1] + (end[1] - start[1]) * i / pieces) for i in range(pieces + 1)]


def varied(color, amount):
    """No two loads of the brush are mixed quite alike."""
    light, warm = dice.gauss(0, amount), dice.gauss(0, amount)
    return color[0] + light + warm, color[1] + light + dice.gauss(0, amount / 3), color[2] + light - warm


def differ(a, b):
    return 999 if a is None or b is None else math.dist(a, b)


def cover(color_at, direction_at, top, bottom, radius, reach, only_edges=0, variety=3.5):
    """Covers a band with strokes that follow the directions and end where the color changes.

    With `only_edges` a stroke is laid only where the color nearby differs by that much.
    """
    yield from take_oil(radius)
    pitch = 1.25 * radius
    places = [((column + between(-1, 1)) * 2 * pitch, top + (row + between(-0.5, 0.5)) * pitch)
              for row in range(int((bottom - top) / pitch) + 1) for column in range(int(WIDTH / pitch / 2) + 2)]
    dice.shuffle(places)
    for x, y in places:
        color = color_at(x, y)
        around = (color_at(x + 2 * radius * u, y + 2 * radius * v) for u, v in ((1, 0), (-1, 0), (0, 1), (0, -1)))
        if not color or only_edges and max(differ(color, other) for other in around) < only_edges:
            continue
        points, slant, pace = [(x, y)], dice.gauss(0, 0.09), reach * between(0.5, 1.2) / 6
        for sign in (1, -1):
            points.reverse()
            for _ in range(3):
                angle = direction_at(*points[-1]) + slant
                ahead = points[-1][0] + sign * pace * math.cos(angle), points[-1][1] + sign * pace * math.sin(angle)
                if differ(color, color_at(*ahead)) > 42 and len(points) > 1:
                    break
                points.append(ahead)
        yield from stroke(varied(color, variety), points)


# The far shore. Each tree is a list of touches (radius, color, points), so that the lake can mirror it.

FIR, LARCH = ramp("0C1C26 16323A 2E5248 6E8450"), ramp("5A3420 A85E1E E09A28 FAD060")
CROWNS = [ramp("4A2A22 A04A1C E88A26 FFCC5C"), ramp("54401E B0801E EDBC34 FFE88A"), ramp("401A20 8E2A1C D8542A FA9A4C")]


def conifer(x, foot, height, colors):
    yield 1.6, colors(0.1), line((x, foot), (x, foot - height))
    for _ in range(int(6 + height * height / 75)):
        level, side = between(0.02, 1) ** 0.7, dice.choice((-1, 1))
        y, spread = foot - height * (1 - 0.92 * level), height * 0.19 * level * between(0.5, 1.1) + 1
        tone = between(0, 0.4) + (0.5 * between(0.2, 1.2) * (1.2 - level) if side < 0 else 0)
        yield 1.6 if height * level < 30 else 2.4, colors(tone), line((x, y - 0.5 * spread), (x + side * spread, y + 0.25 * spread), 2)


def crown(x, foot, height, colors):
    touches = []
    for _ in range(9):
        level = between(0.2, 0.85)
        middle = x + between(-0.36, 0.36) * height * (1.1 - level), foot - level * height
        for _ in range(int(height * height / 190) + 4):
            u, v = dice.gauss(0, 0.5), dice.gauss(0, 0.5)
            start = middle[0] + 0.17 * height * u, min(middle[1] + 0.14 * height * v, foot)
            tone = 0.06 + 0.58 * level - 0.22 * u - 0.26 * v + between(-0.1, 0.1)
            touches.append((tone, (2.4, colors(tone), line(start, (start[0] + between(1, 4), start[1] + between(-3, 2)), 1))))
    return [touch for _, touch in sorted(touches)]


def far_trees():
    for row, (size, haze) in enumerate(((0.5, 0.5), (0.78, 0.2), (1, 0))):
        x = -10
        while x < WIDTH + 10:
            # The woods come nearer at both sides, and open towards the valley.
            height = size * (20 + 112 * step(640, 1260, x) ** 1.3 + 62 * step(330, -40, x)) * between(0.65, 1.15)
            foot, kind = SHORE - 2 + 2 * row + between(-1, 1), noise(x / 60 + 9 * row, 3.5) + between(-0.5, 0.5)
            if kind < 0.3 - 0.2 * row:
                touches = conifer(x, foot, height * 1.15, FIR)
            elif kind < 0.4 - 0.15 * row:
                touches = conifer(x, foot, height, LARCH)
            else:
                touches = crown(x, foot, 0.72 * height, dice.choice(CROWNS))
            mist = haze + 0.3 * step(45, 15, height)
            yield [(radius, mix(color, rgb("8A98B8"), mist * 0.8), points) for radius, color, points in touches]
            x += between(0.1, 0.26) * height + 1.5


def paint_touches(trees):
    in_hand = None
    for tree in trees:
        for radius, color, points in tree:
            if radius != in_hand:
                yield from take_oil(in_hand := radius)
            yield from stroke(color, points, (1, 0.3))


def lake_colors(beyond, trees):
    """Returns the colors of the water, which mirrors all that lies beyond it."""
    woods = {}
    for _, color, points in (touch for tree in trees for touch in tree):
        for x, y in line(points[0], points[-1], 4):
            woods[int(x / 4), int(y / 4)] = color

    def color_at(x, y):
        if y < SHORE:
            return None
        near = (y - SHORE) / (HEIGHT - SHORE)
        swell = layered(x / 110, 34 * math.log(near + 0.25), 2)
        u, v = x + (2 + 15 * near) * swell, SHORE - (y - SHORE) * 1.16 - 9 * near * swell
        color = woods.get((int(u / 4), int(v / 4))) or beyond(u, v)
        return mix(color, mix(rgb("2C5C80"), rgb("10366A"), near), 0.12 + 0.5 * near ** 2.6)
    return color_at


def ripples():
    yield from take("Oils", "Dry Brush", 1.2, 2.4)
    for _ in range(150):
        near = between(0, 1) ** 2.2
        x, y, length = between(-50, WIDTH), SHORE + 5 + 270 * near, between(30, 150)
        if noise(x / 260, y / 14) > 0.1:
            yield from stroke(mix(rgb("F4DCC0"), rgb("7FA8CC"), step(0, 0.4, near)), line((x, y), (x + length, y + between(-1, 1)), 4))
    yield from take("Airbrushes", "Wide Spray", 30, 30)
    yield "concentration_slider 3 percent"
    for _ in range(6):
        x, y = between(100, 520), SHORE + between(-30, 8)
        yield from stroke(rgb("F2DCCC"), line((x, y), (x + between(200, 330), y), 6))


def canoe(x, y):
    def touch(radius, digits, *points):
        yield from take("Round Brushes", "Hard Round", 0.45 * radius, radius)
        yield from stroke(rgb(digits), [(x + u, y + v) for u, v in points])
    for below in range(3, 24, 2):
        half, shift = 42 - below if below < 10 else 6.5 - below / 6, between(-2, 2) + (0 if below < 10 else 8)
        yield from touch(1.7, "8A4448" if below < 10 else "565C78", *line((shift - half, below), (shift + half, below)))
    yield from touch(4, "1E2438", (10, -4), (9, -10), (8, -15), (7, -18))
    yield from touch(2, "FBE8C8", (6, -6), (5, -11), (5, -17))
    yield from touch(2.6, "3A2420", (6, -21), (6.5, -22), (7, -23))
    yield from touch(1.2, "F0C060", (1, -23), (6, -24.5), (12, -23))
    yield from touch(3.8, "A8261E", (-40, -8), (-33, -3), (-16, -1.5), (0, -1), (16, -1.5), (33, -3), (40, -8))
    yield from touch(1.2, "FF8A50", (-41, -9), (-32, -6), (-14, -4.6), (6, -4.4), (30, -5.6))
    yield from touch(1, "2A1C18", *line((0, -18), (20, 4)))
    yield from touch(0.9, "E8E4DC", *line((22, 3), (96, 5)))


# The near shore

# How far down the bank each row stands, and its tint.
GRASS_ROWS = ((-22, "E89C38", 72), (-6, "A85A20", 70), (14, "5A3018", 70), (38, "281C1C", 72), (64, "10141E", 72), (92, "0C101A", 78))


def bank_top(x):
    return HEIGHT - 128 * step(560, -120, x) - 52 * step(900, 1300, x) + 10 + 7 * noise(x / 50, 1)


def bank():
    earth = ramp("10181C 2C2A20 5E4426 A87430")
    yield from cover(lambda x, y: earth(0.3 + 0.3 * layered(x / 70, y / 22, 2)) if y > bank_top(x) else None,
                     lambda x, y: 0.2 if x < 700 else -0.15, HEIGHT - 130, HEIGHT + 8, 7, 44)
    yield from take_nozzle("Pebbles", 0.7, 10)
    for depth, shade in ((0, 46), (12, 50), (26, 58)):
        yield from tint("1C2440", shade)
        for left, right in ((215, 560), (960, WIDTH)):
            yield from stroke(rgb("000000"), [(x, bank_top(x) + depth + between(-4, 4)) for x in range(left, right, 20)], (0.9, 0.5))


def reeds():
    yield from begin_floater("Reeds")
    yield from take_nozzle("Grass", 1, 16, True)
    for depth, color, shade in GRASS_ROWS:
        yield from tint(color, shade)
        for _ in range(2):
            yield from stroke(rgb("000000"), [(x, bank_top(x) + depth + between(-6, 6)) for x in range(-20, 330 + depth, 20)], (1, 0.5))


def limb(x, y, angle, length, width, limbs, tips):
    points, bend = [(x, y)], between(-0.07, 0.07)
    for i in range(6):
        angle += bend + between(-0.17, 0.17)
        points.append((points[-1][0] + length / 6 * math.cos(angle), points[-1][1] + length / 6 * math.sin(angle)))
        if width > 1.5 and i in (1, 3, 5):
            turn = between(0.35, 0.8) * (1 if i == 1 else -1 if i == 3 else 0.2)
            limb(*points[-1], angle + turn, length * between(0.45, 0.62), width * 0.52, limbs, tips)
    limbs.append((width, points))
    if width < 2.6:
        tips.append(points[2:])


def bough():
    """Its limbs and shaded leaves finish the canvas; the bright leaves float above it."""
    dice.seed(8)
    limbs, tips = [], []
    limb(-20, 36, 0.12, 270, 8, limbs, tips)
    limb(-20, 120, 0.5, 130, 4.6, limbs, tips)
    limb(130, -20, 0.22, 210, 4.6, limbs, tips)
    yield from take_nozzle("Autumn Leaves", 0.62, 13)
    for reach, color, shade in ((150, "2A0E18", 66), (215, "6A1A18", 52)):
        yield from tint(color, shade)
        for _ in range(reach // 5):
            x, y = between(-0.1, 1.7) * reach, between(-0.1, 0.8) * reach
            if x / 2.2 + y < 0.75 * reach:
                yield from stroke(rgb("000000"), line((x, y), (x + 70, y + between(-30, 30))), (0.9, 0.4))
    for width, points in limbs:
        yield from take("Round Brushes", "Hard Round", 0.5 * width, width)
        yield from stroke(rgb("261618"), points, (1, 0))
    # The weave of the canvas shows through.
    yield from [f"color {color_words(rgb('F6E4C4'))}", "color_overlay opacity 0.04 using 2 model 1"]
    for name, color, shade, part in (("Red Leaves", "B0301A", 30, 0.8), ("Leaves in the Sun", "FFB030", 14, 0.45)):
        yield from begin_floater(name)
        yield from take_nozzle("Autumn Leaves", 0.62, 15, True)
        yield from tint(color, shade)
        for points in dice.sample(tips, int(part * len(tips))):
            yield from stroke(rgb("000000"), [(x, y + 8) for x, y in points[1:]], (0.9, 0.3))


def script():
    mountains = view_mountains()

    def mountain(x, y):
        return mountains.get((int(x // CELL), int(y // CELL)), (None, 0.7))

    def beyond(x, y):
        return mountain(x, y)[0] or sky(x, y)

    yield from ["is_canvora_3", "script_version_number version 5", "start_random 12345"]
    yield (f'new_3 "Evening" width {WIDTH} height {HEIGHT} resolution 72 width_unit 1 height_unit 1 resolution_unit 1 '
           f"paper_color {color_words(rgb('F6EEDC'))} movie 0 frames 0")
    yield from ['texture "Paper Textures" "Canvas"', 'gradation "Canvora Settings" "Dawn"', "fill_3 with 1"]
    for radius, reach, only_edges in ((18, 150, 0), (9, 80, 0), (4.5, 40, 22)):
        yield from cover(sky, lambda x, y: -0.15 + 0.3 * noise(x / 130, y / 60), -5, SHORE - 40, radius, reach, only_edges, 2.5)
    for radius in (8, 5):               # an underpainting, so that no sky shows between the strokes
        yield from cover(lambda x, y: mountain(x, y - 2 * radius)[0] and mountain(x, y)[0], lambda x, y: 0, 120, SHORE, radius, 50)
    for radius, reach, only_edges in ((5, 30, 0), (3.2, 22, 0), (1.8, 11, 34)):
        yield from cover(lambda x, y: mountain(x, y)[0], lambda x, y: mountain(x, y)[1], 120, SHORE, radius, reach, only_edges)
    trees = list(far_trees())
    water = lake_colors(beyond, trees)
    for radius, reach, only_edges in ((8, 90, 0), (4, 56, 0), (2, 26, 26)):
        yield from cover(water, lambda x, y: 0, SHORE + radius / 2, HEIGHT + 4, radius, reach, only_edges, 2.5)
    yield from paint_touches(trees)
    yield from ripples()
    yield from canoe(420, 664)
    yield from bank()
    yield from bough()
    yield from reeds()
    yield "deselect"
