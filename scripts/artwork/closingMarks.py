"""Writes renderer/ui/closingMarks.woff2: the marks » and › of the letters for captions and annotations, as
mirror images of « and ‹. In the typeface itself, the bold ones run into the letter before them.
Needs python3-fonttools and python3-brotli:  python3 scripts/artwork/closingMarks.py"""
from copy import deepcopy
from pathlib import Path

from fontTools.subset import Options, Subsetter
from fontTools.ttLib import TTFont
from fontTools.varLib.iup import iup_delta

root = Path(__file__).parents[2]
folder = root / 'node_modules/@fontsource-variable/hanken-grotesk/files'
font = TTFont(folder / 'hanken-grotesk-latin-wght-normal.woff2')
names, glyphs, widths, variations = font.getBestCmap(), font['glyf'], font['hmtx'], font['gvar'].variations
for opening, closing in (('«', '»'), ('‹', '›')):
    source, target = names[ord(opening)], names[ord(closing)]
    width = widths[source][0]
    glyph = deepcopy(glyphs[source])
    points, _ = glyphs._getCoordinatesAndControls(source, widths.metrics)
    ends = list(glyph.endPtsOfContours)
    for index, (x, y) in enumerate(glyphs[source].coordinates):
        glyph.coordinates[index] = (width - x, y)
    variations[target] = []
    for variation in variations[source]:
        moves = iup_delta(variation.coordinates, [tuple(point) for point in points], ends)
        # The last four points are the edges of the letter's room.
        *outline, left, right, top, bottom = moves
        wider = right[0] - left[0]
        mirrored = deepcopy(variation)
        mirrored.coordinates = [(wider - x, y) for x, y in outline] + [(0, 0), (wider, 0), top, bottom]
        variations[target].append(mirrored)
    glyph.recalcBounds(glyphs)
    glyphs[target] = glyph
    widths[target] = (width, glyph.xMin)
# Without the first, the widths come from the outlines' own variations. The others are about neighbours.
for table in ('HVAR', 'GPOS', 'GSUB', 'GDEF'):
    del font[table]
subsetter = Subsetter(Options(name_IDs=['*'], notdef_outline=True))
subsetter.populate(text='»›')
subsetter.subset(font)
font.flavor = 'woff2'
font.save(root / 'renderer/ui/closingMarks.woff2')
