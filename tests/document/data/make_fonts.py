#!/usr/bin/env python3
# Makes the two small fonts of this folder. Needs fontTools.
from fontTools.fontBuilder import FontBuilder
from fontTools.pens.ttGlyphPen import TTGlyphPen
from fontTools.ttLib import newTable
from fontTools.ttLib.tables.sbixStrike import Strike


def bars(*boxes):
    pen = TTGlyphPen(None)
    for left, bottom, right, top in boxes:
        pen.moveTo((left, bottom))
        for corner in (left, top), (right, top), (right, bottom):
            pen.lineTo(corner)
        pen.closePath()
    return pen.glyph()


def begin(family):
    font = FontBuilder(1000, isTTF=True)
    font.setupGlyphOrder([".notdef", "plus", "equal"])
    font.setupCharacterMap({ord("+"): "plus", ord("="): "equal"})
    font.setupGlyf({".notdef": bars(), "plus": bars((0, 200, 600, 400), (200, 0, 400, 600)),
                    "equal": bars((0, 0, 600, 200), (0, 400, 600, 600))})
    font.setupHorizontalMetrics({name: (700, 0) for name in font.font.getGlyphOrder()})
    font.setupHorizontalHeader(ascent=800, descent=-200)
    font.setupNameTable({"familyName": family, "styleName": "Regular"})
    font.setupOS2()
    font.setupPost()
    return font


font = begin("Variable Bars")  # its plus overlaps itself
font.setupFvar([("wght", 400, 400, 700, "Weight")],
               [{"location": {"wght": 400}, "stylename": "Regular"}, {"location": {"wght": 700}, "stylename": "Bold"}])
font.setupGvar({})
font.save("variable.ttf")

font = begin("Only Pictures")
del font.font["glyf"], font.font["loca"]
font.font["sbix"] = newTable("sbix")
font.font["sbix"].strikes[64] = Strike(ppem=64, resolution=72)
font.save("pictures.ttf")
