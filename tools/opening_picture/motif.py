"""What the painter looks at: a sky and mountains in the evening sun, as a color for every place."""

import math
import random

WIDTH, HEIGHT = 1230, 846
SHORE = 515                             # the row of the far edge of the lake

_dice = random.Random(11)
_lattice = [_dice.uniform(-1, 1) for _ in range(128 * 128)]


def rgb(digits):
    return tuple(bytes.fromhex(digits))


def unit(value):
    return max(0.0, min(1.0, value))


def step(low, high, value):
    part = unit((value - low) / (high - low))
    return part * part * (3 - 2 * part)


def mix(a, b, part):
    return tuple(x + (y - x) * part for x, y in zip(a, b))


def ramp(digits):
    colors = [rgb(word) for word in digits.split()]

    def color_at(tone):
        place = unit(tone) * (len(colors) - 1)
        below = min(int(place), len(colors) - 2)
        return mix(colors[below], colors[below + 1], place - below)
    return color_at


def noise(x, y):
    column, row = math.floor(x), math.floor(y)
    u, v = x - column, y - row
    u, v = u * u * (3 - 2 * u), v * v * (3 - 2 * v)
    left, right, top, bottom = column % 128, (column + 1) % 128, row % 128 * 128, (row + 1) % 128 * 128
    above = _lattice[top + left] + u * (_lattice[top + right] - _lattice[top + left])
    below = _lattice[bottom + left] + u * (_lattice[bottom + right] - _lattice[bottom + left])
    return above + v * (below - above)


def layered(x, y, layers, shape=lambda value: value):
    total, weight = 0, 1
    for _ in range(layers):
        total += weight * shape(noise(x, y))
        x, y, weight = 1.6 * x + 1.2 * y + 17, 1.6 * y - 1.2 * x + 5, weight / 2
    return total


CLEAR = ramp("2F5F9E 4C86BC 86B4D0 CFD6CC FBDDB0 FFCF96")
CLOUD = ramp("6F78A8 9A8FB8 DDA4A6 FBC49C FFE6BC FFF7E0")


def sky(x, y):
    low = y / SHORE
    color = CLEAR(0.02 + 1.12 * low + 0.2 * (0.5 - x / WIDTH))

    def density(x, y):
        y += 0.13 * x                   # the clouds rise to the right
        return layered(x / 290 + 3.3, 9 * math.log(max(y + 260, 1) / 260) + 1.5, 5)
    here = density(x, y)
    lit = here - density(x - 16, y + 9)
    return mix(color, CLOUD(0.5 + 0.3 * low + 1.1 * lit - 0.3 * step(0.4, 1.2, here)), 0.92 * step(0.02, 0.5, here))


# Across, depth, height and radius of each mountain.
PEAKS = [(0.62, 3.4, 1.04, 1.35), (1.45, 3.7, 0.86, 1.2), (-0.25, 4.1, 0.74, 1.2), (-1.5, 5.4, 0.72, 1.6), (-3, 5.6, 0.8, 1.7),
         (2.5, 4.2, 0.9, 1.4), (1.75, 2.3, 0.3, 1.0), (-1.75, 2.7, 0.3, 1.2)]
FOCAL, CELL = 1000, 2                   # pixels; the mountains are worked out for every second one
SUNLIT_ROCK, SHADED_ROCK = ramp("54487A 8E5A6C CC7856 F0A260 FFD08C"), ramp("27355E 44548A 6C78AC")
SUNLIT_SNOW, SHADED_SNOW = ramp("C4B0CC FBC8B0 FFE6C4 FFF8E6"), ramp("5870B0 8298D0 AABAE2")
SUNLIT_WOODS, SHADED_WOODS = ramp("34484E 7A7444 C8983E"), ramp("16283E 2A4460")


def ground_height(x, z):
    mass = max(height * (1 - math.hypot(x - across, z - depth) / radius) for across, depth, height, radius in PEAKS)
    if mass < -0.05:
        return 0
    ridges = layered(2.3 * x + 40, 2.3 * z + 9, 5, lambda value: 0.45 - abs(value))
    return max(0, mass + ridges * (0.03 + 0.17 * unit(2.2 * mass)))


def ground_color(x, z, height, slope_x, slope_z, shadow):
    steep = math.hypot(slope_x, slope_z)
    sun = (0.92 * slope_x + 0.2 * slope_z + 0.3) / math.hypot(1, steep)     # it stands low at the left
    light = step(0.08, 0.3, sun) * (1 - shadow) * step(0.1, 0.36, height + 0.1 * noise(3 * x, 3 * z))
    from_sky = 1 / math.hypot(1, steep) + 0.12 * slope_x
    patch = noise(14 * x, 14 * z)
    rock = mix(SHADED_ROCK(from_sky - 0.1), SUNLIT_ROCK(1.25 * sun - 0.2 + 0.1 * patch), light)
    snow = mix(SHADED_SNOW(from_sky), SUNLIT_SNOW(sun + 0.15), light)
    woods = mix(SHADED_WOODS(from_sky), SUNLIT_WOODS(sun + 0.2 * patch), light)
    color = mix(woods, rock, step(0.2, 0.34, height + 0.05 * patch))
    color = mix(color, snow, step(0.4, 0.46, height + 0.07 * patch - 0.22 * (steep - 0.9)))
    haze = mix(rgb("8FA6CC"), rgb("EBCBB8"), step(0.6, -2.2, x))
    return mix(color, haze, unit(0.75 * step(2.4, 6.2, z) + 0.62 * step(1.8, 3.2, z) * math.exp(-height / 0.13)))


def view_mountains():
    """Returns the color and the direction of the slope for each cell that shows a mountain."""
    columns = range(-30, WIDTH // CELL + 10)
    seen, skyline, nearer, z = {}, dict.fromkeys(columns, SHORE // CELL + 1), None, 1.4
    while z < 6.6:
        pace, across = 0.0035 * z, CELL * z / FOCAL
        places = [(CELL * column - WIDTH / 2) * z / FOCAL for column in columns]
        heights = [ground_height(x, z) for x in places]
        ray = 0                         # the height below which the sun is hidden
        for i, column in enumerate(columns[1:-1], 1):
            height = heights[i]
            ray = max(ray - 0.42 * across, height)
            top = round((SHORE - FOCAL * height / z) / CELL)
            if nearer and top < skyline[column]:
                slope_x = (heights[i + 1] - heights[i - 1]) / (2 * across)
                slope_z = (height - nearer[i]) / pace - slope_x * places[i] / z
                color = ground_color(places[i], z, height, slope_x, slope_z, step(0, 0.03, ray - height))
                for row in range(top, skyline[column]):
                    seen[column, row] = color, math.atan2(0.55 + 0.4 * height, -slope_x)
                skyline[column] = top
        nearer, z = heights, z + pace
    return seen
