#!/usr/bin/env python3
"""Writes the table of the f-curves that the entries of the animation menus mean, from the words "of" in menus.txt.
Run by the build.

    curves.py FILE.cpp
"""
import re
from itertools import groupby
from pathlib import Path

from tables import Problem, read_menus, write_source

HERE = Path(__file__).parent
TYPES = HERE.parent.parent / 'core/anim/fcurve_types.h'


class Curves:
    """Finds the curve types of menu entries, as sets of numbers."""

    def __init__(self, menus, types):
        self.menus, self.types = menus, types

    def type(self, name, menu):
        if name not in self.types:
            raise Problem(f'menu {menu}: {TYPES.name} has no curve {name}')
        return self.types[name]

    def named(self, menu, entry):
        """Returns the types named in an entry. If the menu uses the entries of another one, the types are shifted by the
        distance between the first curves of both menus."""
        first = next(e.curves[0][0] for e in self.menus.entries(menu, None) if e.curves)
        distance = self.type(self.menus.first_curves.get(menu, first), menu) - self.type(first, menu)
        found = {self.type(name, menu) + distance + i for name, count in entry.curves for i in range(count)}
        if unknown := found - set(self.types.values()):
            raise Problem(f'menu {menu}, "{entry.label}": {TYPES.name} has no {unknown}')
        return found

    def together(self, menu):
        """Returns the types of all entries of a menu and its sub-menus."""
        entries = self.menus.entries(menu, None)
        return set().union(*(self.named(menu, e) for e in entries if e.curves),
                           *(self.together(e.submenu) for e in entries if e.submenu))

    def of(self, menu, entry):
        if entry.curves:
            return self.named(menu, entry)
        if entry.label == 'All':
            return self.together(menu)
        if not entry.submenu and any(e.curves for e in self.menus.entries(menu, None)):
            raise Problem(f'menu {menu}: "{entry.label}" is of no curve')
        return set()


def runs(types):
    """Yields the first and the last number of each run of consecutive types."""
    for _, run in groupby(enumerate(sorted(types)), lambda placed: placed[1] - placed[0]):
        run = [kind for _, kind in run]
        yield run[0], run[-1]


def source(menus, types):
    curves = Curves(menus, types)
    rows = [f'    {{{menu}, {place}, {first}, {last}}},'
            for menu in sorted(menus.menus) for place, entry in enumerate(menus.entries(menu, None))
            for first, last in runs(curves.of(menu, entry))]
    return '\n'.join(['// Made of rsrc/ui/menus.txt by curves.py', '#include "core/anim/fcurve/menu_curves.h"', '',
                      'static constexpr VN_MenuCurves rows[] = {', *rows, '};', '',
                      'const std::span<const VN_MenuCurves> vn_menuCurves = rows;']) + '\n'


def main():
    types = {name: int(number) for name, number in re.findall(r'VN_FCV_(\w+) = (\d+)', TYPES.read_text())}
    write_source(lambda: source(read_menus(HERE / 'menus.txt'), types))


if __name__ == '__main__':
    main()
