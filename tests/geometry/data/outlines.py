#!/usr/bin/env python3
"""Writes outlines.txt: letters of installed fonts, thrown over each other, and what GEOS makes of them.

    outlines.py SEED SHAPES POINTS > outlines.txt      needs python3-shapely and python3-fonttools

Each shape is a path and the regions that are made of it, given by points a little inside and a little outside.
"""
import glob
import math
import random
import sys

from fontTools.pens.recordingPen import DecomposingRecordingPen
from fontTools.pens.basePen import decomposeQuadraticSegment
from fontTools.ttLib import TTFont
from shapely.geometry import JOIN_STYLE, LineString
from shapely.geos import geos_version_string
from shapely.ops import polygonize, unary_union

LETTERS = "ABDGQRSWXgkprsxy&@$%358"
# Name, distance, join, how far the points lie from the outline. A corner more or less, however small, moves a bevel, and
# the engine's arcs are coarse.
REGIONS = [("evenodd", 0, None, 0.05), ("positive", 0, None, 0.05), ("bevel", 6, "bevel", 0.3),
           ("bevel", -1.5, "bevel", 0.15), ("round", 6, "round", 0.5)]


def letter(rng, fonts):
    """A letter as contours of cubic curves: [start, [(control, control, end)...]], and lines as (end,)."""
    font = TTFont(rng.choice(fonts))
    glyphs = font.getGlyphSet()
    pen = DecomposingRecordingPen(glyphs)
    glyphs[font.getBestCmap()[ord(rng.choice(LETTERS))]].draw(pen)
    scale = rng.uniform(80, 250) / font["head"].unitsPerEm
    angle, dx, dy = rng.uniform(0, 2 * math.pi), rng.uniform(300, 420), rng.uniform(300, 420)

    def place(p):
        x, y = p[0] * scale, p[1] * scale
        return (round(x * math.cos(angle) - y * math.sin(angle) + dx, 2),
                round(x * math.sin(angle) + y * math.cos(angle) + dy, 2))

    contours, last = [], None
    for command, points in pen.value:
        if command == "moveTo":
            contours.append([place(points[0])])
            last = points[0]
        elif command == "lineTo":
            contours[-1].append((place(points[0]),))
            last = points[0]
        elif command == "curveTo":
            contours[-1].append(tuple(place(p) for p in points))
            last = points[-1]
        elif command == "qCurveTo":
            if points[-1] is None:  # a contour without a node
                first = ((points[0][0] + points[-2][0]) / 2, (points[0][1] + points[-2][1]) / 2)
                contours.append([place(first)])
                points, last = points[:-1] + (first,), first
            for control, end in decomposeQuadraticSegment(points):
                contours[-1].append(tuple(place((a[0] + (control[0] - a[0]) * 2 / 3, a[1] + (control[1] - a[1]) * 2 / 3))
                                          for a in (last, end)) + (place(end),))
                last = end
    return contours


def flatten(contour):
    points = [contour[0]]
    for step in contour[1:]:
        if len(step) == 3:
            p = (points[-1],) + step
            for i in range(1, 80):
                t = i / 80
                w = ((1 - t) ** 3, 3 * t * (1 - t) ** 2, 3 * t * t * (1 - t), t ** 3)
                points.append(tuple(sum(a * q[k] for a, q in zip(w, p)) for k in (0, 1)))
        points.append(step[-1])
    return points + [points[0]]


def winding(rings, x, y):
    turns = 0
    for ring in rings:
        for (ax, ay), (bx, by) in zip(ring, ring[1:]):
            if (ay <= y) != (by <= y) and ax + (y - ay) * (bx - ax) / (by - ay) < x:
                turns += 1 if ay < by else -1
    return turns


def region(faces, rule):
    return unary_union([face for face, turns in faces if (turns % 2 if rule == "evenodd" else turns > 0)])


def main():
    seed, shapes, count = map(int, sys.argv[1:])
    rng = random.Random(seed)
    fonts = sorted(glob.glob("/usr/share/fonts/truetype/*/*.ttf") + glob.glob("/usr/share/fonts/opentype/urw-base35/*.otf"))
    fonts = [f for f in fonts if ord("@") in TTFont(f).getBestCmap()]
    print(f"# outlines.py {seed} {shapes} {count}, GEOS {geos_version_string}")
    for _ in range(shapes):
        contours = sum((letter(rng, fonts) for _ in range(rng.randint(1, 3))), [])
        print("path", " ".join(f"M {c[0][0]:g} {c[0][1]:g} " + " ".join(
            ("C " if len(s) == 3 else "L ") + " ".join(f"{v:g}" for p in s for v in p) for s in c[1:]) for c in contours))
        rings = [flatten(c) for c in contours]
        faces = []
        for face in polygonize(unary_union([LineString(r) for r in rings])):
            inner = face.representative_point()
            faces.append((face, winding(rings, inner.x, inner.y)))
        for name, distance, join, margin in REGIONS:
            wanted = region(faces, "positive" if name == "positive" else "evenodd")
            if distance:
                wanted = wanted.buffer(distance, 64, join_style=getattr(JOIN_STYLE, join))
            near = {True: wanted.buffer(-margin), False: wanted.buffer(margin)}
            print(name, distance)
            for inside, outline in near.items():
                points = []
                if not outline.is_empty:
                    edge = outline.boundary
                    points = [edge.interpolate(rng.uniform(0, edge.length)) for _ in range(count)]
                print("in" if inside else "out", " ".join(f"{p.x:.2f} {p.y:.2f}" for p in points))


main()
