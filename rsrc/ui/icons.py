#!/usr/bin/env python3
"""Draws the icons for files and chapters of a database, rsrc/*Icon.pic. This takes half a minute, so the icons are stored
in the repository: run this script after a change."""
import math
import struct
from pathlib import Path

WIDTH, HEIGHT = 64, 56
GROUND = (224, 226, 228)    # background of dialogs

DARK, WHITE, BLUE, PALE, RED = (40, 44, 52), (250, 250, 250), (70, 120, 190), (150, 190, 232), (210, 74, 56)
YELLOW, BROWN, GREEN, GREY, ORANGE = (248, 206, 84), (206, 160, 60), (98, 160, 98), (150, 156, 164), (236, 150, 70)


# ---- Parts of an icon: functions that return the colour at (x, y), or None. x is 0 to 64, y is 0 to 56 and points up

def box(x1, y1, x2, y2, colour):
    return lambda x, y: colour if x1 <= x <= x2 and y1 <= y <= y2 else None


def disc(cx, cy, radius, colour):
    return lambda x, y: colour if math.hypot(x - cx, y - cy) <= radius else None


def polygon(points, colour):
    """points: of a convex polygon, counter-clockwise"""
    edges = list(zip(points, points[1:] + points[:1]))
    return lambda x, y: colour if all((b[0] - a[0]) * (y - a[1]) >= (b[1] - a[1]) * (x - a[0]) for a, b in edges) else None


def line(points, colour, width=3):
    def at(x, y):
        for (ax, ay), (bx, by) in zip(points, points[1:]):
            dx, dy = bx - ax, by - ay
            t = max(0, min(1, ((x - ax) * dx + (y - ay) * dy) / (dx * dx + dy * dy)))
            if math.hypot(x - ax - t * dx, y - ay - t * dy) <= width / 2:
                return colour
        return None
    return at


def curve(height, colour, width=3, start=6, end=58):
    return line([(x, height(x)) for x in range(start, end + 1, 2)], colour, width)


def ball(surface, cx=32, cy=28, radius=24):
    """A ball lit from the upper left. surface(x, y, z) returns the colour of a point."""
    def at(x, y):
        x, y = (x - cx) / radius, (y - cy) / radius
        if x * x + y * y > 1:
            return None
        z = math.sqrt(1 - x * x - y * y)
        light = max(0, 0.55 * y - 0.5 * x + 0.67 * z)
        return tuple(c * (0.3 + 0.8 * light) + 160 * light ** 30 for c in surface(x, y, z))
    return at


def marble(x, y, z):
    return tuple(c * (0.65 + 0.35 * math.sin(9 * x + 4 * math.sin(3 * y + 2 * z))) for c in (214, 190, 160))


def grid(x1, y1, x2, y2, columns, rows, colour, width=2):
    return [line([(x1 + (x2 - x1) * i / columns, y1), (x1 + (x2 - x1) * i / columns, y2)], colour, width)
            for i in range(columns + 1)] + \
           [line([(x1, y1 + (y2 - y1) * i / rows), (x2, y1 + (y2 - y1) * i / rows)], colour, width)
            for i in range(rows + 1)]


def folder(front, back):
    return [box(7, 8, 57, 42, back), box(7, 40, 28, 48, back), box(7, 8, 57, 36, front)]


CARD = box(5, 4, 59, 52, WHITE)
SWATCHES = [(220, 70, 60), (240, 150, 60), (248, 220, 80), (130, 196, 90), (70, 170, 170), (70, 120, 200),
            (140, 96, 190), (220, 120, 180), (250, 250, 250), (180, 180, 184), (104, 106, 112), (34, 36, 40)]

# The parts of each icon, from back to front
ICONS = {
    'aniIcon': [CARD, line([(9, 28), (55, 28)], GREY, 1), curve(lambda x: 28 + 16 * math.sin(x / 8), RED),
                curve(lambda x: 28 + 10 * math.cos(x / 11), BLUE)],
    'camIcon': [polygon([(40, 28), (58, 16), (58, 42), (40, 32)], GREY), box(8, 14, 42, 36, DARK),
                disc(17, 42, 7, DARK), disc(33, 42, 7, DARK), disc(17, 42, 3, GREY), disc(33, 42, 3, GREY)],
    'clsIcon': [disc(12 + 10 * i, 10 + 9 * j, 3, RED if 0 < i < 4 and 0 < j < 4 else GREY)
                for i in range(5) for j in range(5)],
    'dirIcon': folder(YELLOW, BROWN),
    'expIcon': [CARD, line([(14, 20), (26, 20)], DARK), line([(14, 32), (26, 32)], DARK),
                line([(36, 16), (52, 38)], BLUE, 4), line([(36, 38), (52, 16)], BLUE, 4)],
    'hrcIcon': [polygon([(32, 3), (55, 15), (55, 40), (32, 28)], (64, 96, 146)),
                polygon([(9, 15), (32, 3), (32, 28), (9, 40)], (110, 150, 200)),
                polygon([(9, 40), (32, 28), (55, 40), (32, 52)], (176, 206, 240))],
    'latIcon': grid(10, 6, 54, 50, 3, 3, GREY) + [disc(10 + 44 * i / 3, 6 + 44 * j / 3, 3, ORANGE)
                                                 for i in range(4) for j in range(4)],
    'ligIcon': [box(26, 6, 38, 18, GREY), line([(26, 10), (38, 12)], DARK, 1.5), line([(26, 14), (38, 16)], DARK, 1.5),
                disc(32, 33, 16, YELLOW), disc(27, 38, 5, (255, 240, 190))],
    'mtrIcon': [ball(lambda *_: BLUE)],
    'palIcon': [box(6 + 13.4 * (i % 4), 37 - 15 * (i // 4), 17 + 13.4 * (i % 4), 49 - 15 * (i // 4), c)
                for i, c in enumerate(SWATCHES)],
    'scnIcon': [box(4, 4, 60, 24, (112, 158, 104)), box(4, 24, 60, 52, (134, 186, 236)),
                disc(37, 16, 10, (78, 116, 82)), ball(lambda *_: (236, 96, 72), 34, 25, 12)],
    'sfkIcon': [polygon([(x, y), (x + 9, y - 3), (x + 3, y + 6)], c) for x, y, c in
                ((10, 14, BLUE), (24, 28, BLUE), (38, 12, PALE), (44, 32, BLUE), (14, 40, PALE), (34, 44, BLUE))],
    'shpIcon': [ball(lambda *_: PALE, 18, 28, 12), line([(32, 28), (38, 28)], DARK),
                box(42, 18, 60, 38, BLUE)],
    'skyIcon': [line([(32, 44), (14, 26)], GREY), line([(32, 44), (50, 26)], GREY), line([(50, 26), (50, 10)], GREY),
                disc(32, 44, 6, BLUE), disc(14, 26, 6, PALE), disc(50, 26, 6, PALE), disc(50, 10, 6, RED)],
    'spdIcon': [CARD, box(5, 42, 59, 52, PALE)] + grid(5, 4, 59, 52, 3, 5, GREY, 1.5),
    'splIcon': [CARD, curve(lambda x: 28 + 16 * math.sin((x - 32) / 12), BLUE)] +
               [box(x - 2.5, y - 2.5, x + 2.5, y + 2.5, RED) for x, y in ((13, 12), (32, 28), (51, 44))],
    'stcIcon': [CARD] + [curve(lambda x, k=k: 14 + 14 * k + 5 * math.sin(x / (2 + k)), c, 2)
                         for k, c in enumerate((RED, GREEN, BLUE))],
    'stsIcon': [disc(32 + 17 * math.cos(i * math.pi / 4), 28 + 17 * math.sin(i * math.pi / 4), 6, GREY)
                for i in range(8)] + [disc(32, 28, 18, GREY), disc(32, 28, 8, GROUND)],
    't3DIcon': [ball(marble)],
    'txtIcon': [box(8 + 8 * i, 4 + 8 * j, 16 + 8 * i, 12 + 8 * j, ORANGE if (i + j) % 2 else (250, 236, 214))
                for i in range(6) for j in range(6)],
    'wavIcon': [curve(lambda x, k=k: 12 + 12 * k + 5 * math.sin(x / 5 + k), c, 4)
                for k, c in enumerate((BLUE, (110, 156, 210), PALE))],
}


# ---- The picture file

def pixel(parts, column, row):
    """Returns the average colour of nine points in the pixel, for smooth edges."""
    total = [0, 0, 0]
    for i in range(9):
        x, y = column + (i % 3 + 0.5) / 3, HEIGHT - row - (i // 3 + 0.5) / 3
        colour = next(filter(None, (part(x, y) for part in reversed(parts))), GROUND)
        total = [t + min(255, c) for t, c in zip(total, colour)]
    return bytes(round(t / 9) for t in total)


def packed(pixels):
    """Compresses a row: runs of equal pixels are stored once, other pixels as they are."""
    found, plain, at = b'', [], 0
    while at <= len(pixels):
        run = 1
        while at + run < len(pixels) and pixels[at + run] == pixels[at]:
            run += 1
        if at == len(pixels) or run > 1:
            if plain:
                found += bytes([len(plain) - 1]) + b''.join(plain)
                plain = []
            if at < len(pixels):
                found += bytes([run + 127]) + pixels[at]
        else:
            plain.append(pixels[at])
        at += run
    return found


def icon(parts):
    head = struct.pack('>If80s4sHHfHH', 0x5380F634, 3.7, b'Icon', b'PICT', WIDTH, HEIGHT, 1, 3, 0)
    channels = bytes([1, 8, 2, 0xE0, 0, 8, 2, 0x10])    # red, green and blue together, then alpha
    rows = [[pixel(parts, column, row) for column in range(WIDTH)] for row in range(HEIGHT)]
    return head + channels + b''.join(packed(row) + packed([b'\xff'] * WIDTH) for row in rows)


def main():
    for name, parts in ICONS.items():
        (Path(__file__).parent.parent / f'{name}.pic').write_bytes(icon(parts))


if __name__ == '__main__':
    main()
