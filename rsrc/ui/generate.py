#!/usr/bin/env python3
"""Makes the resource directory: the screen of each module with its panels, menus and dialogs, and the layout of the
views, from the tables in this folder. Copies all other files of rsrc/. Run by the build.

    generate.py OUT          writes the files into the directory OUT
"""
import shutil
import sys
from pathlib import Path

from dialog_layout import place_dialog
from tables import Problem, read_dialogs, read_menus, read_panels, view_menu

HERE = Path(__file__).parent

# Areas of the screen with 1280 x 1024 pixels: x1, y1, x2, y2; y points up. The boxes in the lower corners aren't listed,
# as the program draws them itself.
TITLE = (128, 998, 1151, 1023)
LEFT_PANEL = (0, 81, 127, 1023)
RIGHT_PANEL = (1152, 81, 1279, 1023)
VIEWS = (128, 81, 1151, 997)
STATUS = (128, 0, 1151, 78)

# Codes for the kinds of panel fields
BUTTON, VALUE, POPUP = 0, 2, 4


def words(*values):
    return ' '.join(str(v) for v in values)


def menu_lines(menus, number, module, opens_right, lines):
    """Adds a menu with its sub-menus, one value a line."""
    entries = menus.entries(number, module)
    lines += [str(number), str(int(opens_right)), str(len(entries))]
    for entry in entries:
        kind = 1 if entry.submenu else 3 if entry.toggles else 0
        lines += [str(kind), entry.label]
        if entry.submenu:
            menu_lines(menus, entry.submenu, module, opens_right, lines)


def panel_lines(zone, groups, menus, module, side, lines):
    lines += [words(*zone), str(len(groups))]
    for group in groups:
        lines.append(words(group.number, side, len(group.labels)))
        for number, label in enumerate(group.labels):
            if group.menu:
                lines += [words(group.menu, POPUP), label]
                menu_lines(menus, group.menu, module, side == 0, lines)
            else:
                lines += [words(number, VALUE if len(group.labels) > 1 else BUTTON), label]


def canvas(panel, menus, dialogs):
    """Returns the screen of a module. The program ignores the second number and the second text at its start."""
    lines = [words(panel.module, 0), panel.name, words(*TITLE), '0', panel.name]
    panel_lines(LEFT_PANEL, panel.left, menus, panel.module, 0, lines)
    panel_lines(RIGHT_PANEL, panel.right, menus, panel.module, 1, lines)
    lines += [words(*VIEWS), words(*STATUS), str(len(dialogs))]
    lines += [dialog.definition() for dialog in dialogs]
    return '\n'.join(lines) + '\n'


# ---- Views

# The four views: number, title, x1, y1, x2, y2
MIDDLE_X, MIDDLE_Y = (VIEWS[0] + VIEWS[2]) // 2, (VIEWS[1] + VIEWS[3]) // 2
VIEW_FRAMES = [
    (1000, 'FRONT', VIEWS[0], VIEWS[1], MIDDLE_X, MIDDLE_Y),
    (1001, 'TOP', VIEWS[0], MIDDLE_Y + 1, MIDDLE_X, VIEWS[3]),
    (1002, 'RIGHT', MIDDLE_X + 1, VIEWS[1], VIEWS[2], MIDDLE_Y),
    (1003, 'PERSPECTIVE', MIDDLE_X + 1, MIDDLE_Y + 1, VIEWS[2], VIEWS[3]),
]

# Name, number, perspective, position, interest, visible height. Views of the scene have a grid, editors of frames have
# rulers. The f-curve editor starts with frames 1 to 100, the schematic with the tops of its trees.
CAMERAS = [
    ('FRONT', 2000, 0, (0, 0, 100), (0, 0, 0), 20),
    ('TOP', 2001, 0, (0, 100, 0), (0, 0, 0), 20),
    ('RIGHT', 2002, 0, (100, 0, 0), (0, 0, 0), 20),
    ('PERSPECTIVE', 2003, 1, (12, 10, 24), (0, 0, 0), 0),
    ('ORTHO', 2009, 0, (0, 0, 100), (0, 0, 0), 20),
    ('FCURVE', 2004, 0, (50, 0, 100), (50, 0, 0), 100),
    ('SCHEMATIC', 2007, 0, (6.5, -4, 100), (6.5, -4, 0), 12),
    ('DOPESHEET', 2008, 0, (50, 0, 100), (50, 0, 0), 100),
    ('SPREADSHEET', 2010, 0, (0, 0, 100), (0, 0, 0), 20),
]


def views(menus):
    lines = ['# The four views, their menus, and the camera with which each kind of view begins', 'Views',
             str(len(VIEW_FRAMES)), str(len(CAMERAS))]
    for index, (place, title, *frame) in enumerate(VIEW_FRAMES):
        lines += [title, words(place, 1, int(title == 'PERSPECTIVE'), 1), words(*frame)]
        for menu in range(1, 5):
            numbered = []
            menu_lines(menus, view_menu(menu), None, True, numbered)
            lines += [str(4 * index + menu)] + numbered[1:]
        lines.append('') # the program skips the rest of a line after each view
    for name, number, perspective, position, interest, height in CAMERAS:
        scene, rulers = number < 2004 or number == 2009, int(number in (2004, 2008))
        names = number == 2008 # shown instead of the ruler
        # The perspective view shows the scene's camera, so its aspect must be the default custom aspect of picture formats:
        # otherwise a new scene would look slightly different after it is saved and loaded.
        fov, aspect, near = (0.7853982, 1.18, 0.1) if perspective else (height, 1, -32768)
        lines += [
            f'name {name} kind {number} switch 1 switch 0 perspective {perspective} fov {fov} aspect {aspect} near {near} far 32768',
            f'position {words(*position)} interest {words(*interest)} value 0 value 0 roll 0',
            f'show grid {int(scene)} axis {int(scene)} rulers {rulers} field 0 snap 0 snap 0 snap 0',
            'steps 1 1 1 spacing 1 1 1 magnet 0 type 0',
            f'horizontal ruler 1 shown {rulers} size 30 ticks 5',
            f'vertical ruler {3 if names else 2} shown {rulers} size {170 if names else 60} ticks 10',
        ]
    return '\n'.join(lines) + '\n'


def copy_fixed_files(out):
    """Copies only newer files, as the system writes its list of databases to the copy."""
    for file in HERE.parent.rglob('*'):
        copy = out / file.relative_to(HERE.parent)
        if file.is_dir() or HERE in file.parents or copy.exists() and copy.stat().st_mtime >= file.stat().st_mtime:
            continue
        copy.parent.mkdir(parents=True, exist_ok=True)
        shutil.copy2(file, copy)


def main():
    out = Path(sys.argv[1])
    try:
        menus = read_menus(HERE / 'menus.txt')
        panels = read_panels(HERE / 'panels.txt')
        dialogs = read_dialogs(sorted((HERE / 'dialogs').glob('*.txt')))
        for dialog in dialogs:
            place_dialog(dialog)
        # The program reads the files of all modules when it starts, so only the first one contains the dialogs.
        files = {f'{panel.name}.rsrc': canvas(panel, menus, dialogs if panel.module == 0 else []) for panel in panels}
        files['Views.rsrc'] = views(menus)
    except Problem as problem:
        sys.exit(f'generate.py: {problem}')
    out.mkdir(parents=True, exist_ok=True)
    copy_fixed_files(out)
    for name, text in files.items():
        (out / name).write_text(text)


if __name__ == '__main__':
    main()
