#!/usr/bin/env python3
"""Writes the table of the commands that menu entries and buttons run, from the words "does" in menus.txt and panels.txt.
Run by the build.

    commands.py FILE.cpp
"""
from pathlib import Path

from tables import MODULES, read_menus, read_panels, write_source

HERE = Path(__file__).parent


def menu_rows(menus, group, number, module):
    """Yields group, menu, index of the entry, and command."""
    for place, entry in enumerate(menus.entries(number, module)):
        if entry.submenu:
            yield from menu_rows(menus, group, entry.submenu, module)
        elif command := menus.command(number, entry):
            yield group, number, place, command


def panel_rows(menus, panel):
    for group in panel.left + panel.right:
        if group.menu:
            yield from menu_rows(menus, group.number, group.menu, panel.module)
        elif group.command:
            yield group.number, 0, 0, group.command


def source(menus, panels):
    lines = ['// Made of rsrc/ui/menus.txt and panels.txt by commands.py', '#include "editor/ui/menu/commands.h"']
    for panel in panels:
        rows = [f'    {{{group}, {menu}, {place}, "{command}"}},' for group, menu, place, command in panel_rows(menus, panel)]
        lines += ['', f'static constexpr VN_CommandEntry {MODULES[panel.module]}[] = {{', *rows, '};']
    return '\n'.join(lines + ['', f'const std::span<const VN_CommandEntry> vn_commandEntries[] = {{{", ".join(MODULES)}}};']) + '\n'


def main():
    write_source(lambda: source(read_menus(HERE / 'menus.txt'), read_panels(HERE / 'panels.txt')))


if __name__ == '__main__':
    main()
