"""Reads the tables of dialogs, menus and panels. Texts are in double quotes; comments start with '#'."""
import re
import sys
from dataclasses import dataclass, field, replace
from pathlib import Path

MODULES = ['model', 'motion', 'actor', 'matter', 'tools']


class Problem(Exception):
    """An error in a table, with its place"""


TOKEN = re.compile(r'"([^"]*)"|([^\s"#]+)|#.*')


class Line:
    """The words and texts of a line, which are taken one after the other"""

    def __init__(self, path, number, text):
        self.place = f'{path.name}:{number}'
        self.indent = len(text) - len(text.lstrip())
        self.tokens = [(m[1] is not None, m[1] if m[1] is not None else m[2])
                       for m in TOKEN.finditer(text) if m[1] is not None or m[2]]

    def fail(self, what):
        raise Problem(f'{self.place}: {what}')

    def more(self):
        return bool(self.tokens)

    def word(self):
        if not self.tokens or self.tokens[0][0]:
            self.fail('a word is missing')
        return self.tokens.pop(0)[1]

    def number(self):
        word = self.word()
        if not re.fullmatch(r'-?\d+(\.\d+)?', word):
            self.fail(f'{word} is no number')
        return float(word) if '.' in word else int(word)

    def numbers(self):
        found = []
        while self.tokens and not self.tokens[0][0] and re.fullmatch(r'-?\d+(\.\d+)?', self.tokens[0][1]):
            found.append(self.number())
        return found

    def has_text(self):
        return bool(self.tokens) and self.tokens[0][0]

    def text(self):
        if not self.has_text():
            self.fail('a text is missing')
        return self.tokens.pop(0)[1]

    def texts(self):
        found = []
        while self.has_text():
            found.append(self.text())
        return found

    def name(self, pattern):
        """Takes the next word if it matches the pattern; otherwise returns ''."""
        return self.word() if self.tokens and not self.tokens[0][0] and re.fullmatch(pattern, self.tokens[0][1]) else ''


def lines(path):
    for number, text in enumerate(path.read_text().splitlines(), 1):
        yield Line(path, number, text)


# ---- Menus

@dataclass
class Entry:
    label: str
    toggles: bool = False
    submenu: int = 0
    command: str = ''
    curves: list = field(default_factory=list)     # name of the first curve, number of curves
    modules: set = field(default_factory=lambda: set(range(5)))


class Menus:
    def __init__(self):
        self.menus = {}
        self.commands = {}      # by menu: the command that all its entries share
        self.first_curves = {}  # by menu with the entries of another one: its first curve

    def entries(self, number, module):
        """Returns the menu's entries in a module. None: all entries"""
        if number not in self.menus:
            raise Problem(f'there is no menu {number}')
        return [e for e in self.menus[number] if module is None or module in e.modules]

    def command(self, number, entry):
        return entry.command or self.commands.get(number, '')


def curves(line):
    """Reads names of curves, each with the number of curves."""
    found = []
    while name := line.name('[A-Z][A-Z0-9_]+'):
        found.append((name, int(line.name(r'\d+') or 1)))
    return found or line.fail('the name of a curve is missing')


def only_modules(line):
    """Reads the rest of the line as names of modules."""
    found = set()
    while line.more():
        name = line.word()
        if name not in MODULES:
            line.fail(f'{name} is no module')
        found.add(MODULES.index(name))
    return found


def view_menu(index):
    """Returns the number under which a menu of the views is stored. index: 1 to 4"""
    return -index


def read_menus(path):
    menus, alike = Menus(), []
    for line in lines(path):
        if not line.more():
            continue
        if line.has_text():
            entry = Entry(line.text())
            entries.append(entry)
            while line.more():
                word = line.word()
                if word in ('check', 'radio'):
                    entry.toggles = True
                elif word == 'menu':
                    entry.submenu = line.number()
                elif word == 'of':
                    entry.curves = curves(line)
                elif word == 'only':
                    entry.modules = only_modules(line)
                elif word == 'does':
                    entry.command = line.text()
                else:
                    line.fail(f'{word}?')
            continue
        word = line.word()
        if word not in ('menu', 'view'):
            line.fail('menu NUMBER, or the text of an entry')
        number = line.number() if word == 'menu' else view_menu(line.number())
        if number in menus.menus:
            line.fail(f'menu {number} a second time')
        entries = menus.menus[number] = []
        original, submenus = 0, []
        while line.more():
            word = line.word()
            if word == 'like':
                original = line.number()
            elif word == 'of':
                menus.first_curves[number] = line.word()
            elif word == 'with':
                submenus = line.numbers()
            elif word == 'does':
                menus.commands[number] = line.text()
            else:
                line.fail(f'{word}?')
        if original:
            alike.append((line, number, original, submenus))
    for line, number, original, submenus in alike:
        copied = [replace(e) for e in menus.entries(original, None)]
        if not copied:
            line.fail(f'the entries of menu {original} come later')
        if original in menus.first_curves:
            menus.first_curves.setdefault(number, menus.first_curves[original])
        places = [e for e in copied if e.submenu]
        if len(places) != len(submenus):
            line.fail(f'{len(submenus)} sub-menus for {len(places)} places')
        for entry, submenu in zip(places, submenus):
            entry.submenu = submenu
        menus.menus[number] += copied
    return menus


# ---- Panels

@dataclass
class Group:
    number: int
    labels: list
    menu: int = 0
    command: str = ''       # of a button without a menu


@dataclass
class Panel:
    module: int
    name: str
    left: list = field(default_factory=list)
    right: list = field(default_factory=list)


def read_panels(path):
    groups, panels = {}, []
    for line in lines(path):
        if not line.more():
            continue
        word = line.word()
        if word == 'group':
            group = Group(line.number(), line.texts())
            only = range(5)
            while line.more():
                word = line.word()
                if word == 'menu':
                    group.menu = line.number()
                elif word == 'does':
                    group.command = line.text()
                elif word == 'only':
                    only = only_modules(line)
                else:
                    line.fail(f'{word}?')
            for module in only:
                groups[group.number, module] = group
        elif word == 'panel':
            panels.append(Panel(module_index(line), line.text()))
        elif word in ('left', 'right'):
            side = getattr(panels[-1], word)
            for number in line.numbers():
                if (number, panels[-1].module) not in groups:
                    line.fail(f'there is no group {number}')
                side.append(groups[number, panels[-1].module])
        else:
            line.fail(f'{word}?')
    return panels


def module_index(line):
    name = line.word()
    if name not in MODULES:
        line.fail(f'{name} is no module')
    return MODULES.index(name)


# ---- Dialogs

# Kinds of items, with their numbers in dialog definitions
KINDS = dict(label=0, gap=1, button=2, check=3, radio=4, area=6, list=7, shadow=8, slider=9, vslider=10, arrows=11,
             popup=12, colours=13)
FIELDS = ['text', 'float', 'int', 'float_from0', 'int_from0', 'int_from1', 'float_plain', 'int_plain']
INTEGERS = ('int', 'int_from0', 'int_from1', 'int_plain')


@dataclass
class Item:
    number: int
    kind: str
    name: str = ''          # for the program
    text: str = ''
    on: bool = False
    off: bool = False       # a hidden area, which the program can show
    parameter: int = 0      # number of the animated parameter that it shows
    width: int = 0          # in characters
    rows: int = 0           # of a list
    size: tuple = ()        # in pixels
    stretch: bool = False   # uses all available width, even if it has a size
    room: tuple = ()        # extra pixels on the right and below
    over: tuple = ()        # item below it, and the offsets of the left, lower, right and upper edge
    range: tuple = ()
    steps: tuple = ()
    edit: int = 0           # the text field of arrows and sliders
    arrows: int = 0
    slider: int = 0
    menu: int = 0
    choices: list = field(default_factory=list)     # of a popup
    submenus: dict = field(default_factory=dict)    # of a popup: number and choices, by the choice that opens them
    rect: tuple = ()        # x1, y1, x2, y2 in the dialog


@dataclass
class Dialog:
    number: int
    name: str               # of its header
    title: str
    place: str
    default: int = 0
    active: int = 0
    bare: bool = False      # without a frame, as the program lays it over something else
    width: int = 0
    items: dict = field(default_factory=dict)
    layout: list = field(default_factory=list)
    size: tuple = ()

    def fail(self, what):
        raise Problem(f'{self.place}: dialog {self.number}: {what}')

    def definition(self):
        head = f'{self.number},"{self.title}",{len(self.items)},{self.default},{self.active},0,0,{self.size[0]},{self.size[1]},'
        return '\n'.join([head] + [self.item_definition(self.items[n]) for n in sorted(self.items)])

    def item_definition(self, item):
        number, kind = item.number, KINDS.get(item.kind, 5)
        if item.kind == 'gap':
            return f'{number},1'
        start = f'{number},{kind},"{item.text}",' + ','.join(str(int(v)) for v in item.rect)
        low, high = item.range or ('MIN', 'MAX')
        if item.kind in ('label', 'button', 'shadow'):
            return start + ',0'
        if item.kind in ('check', 'radio'):
            return start + (f',{100 + item.on},{item.parameter}' if item.parameter and item.kind == 'check' else f',{int(item.on)}')
        if item.kind in FIELDS:
            kind = FIELDS.index(item.kind)
            shown = f',{item.parameter}' if item.parameter else ''
            return start + f',{kind + 100 if shown else kind},{low},{high},{item.slider}{shown}'
        if item.kind == 'area':
            return start + f',{int(not item.off)}'
        if item.kind == 'list':
            return start + ',0'
        if item.kind in ('slider', 'vslider'):
            edit = self.items.get(item.edit)
            low, high = item.range or edit and edit.range or (0, 1)
            length = item.rect[2] - item.rect[0] if item.kind == 'slider' else item.rect[3] - item.rect[1]
            return start + f',{item.edit},{low},{high},{length / (high - low):.6g}'
        if item.kind == 'arrows':
            edit = self.items.get(item.edit)
            whole = edit and edit.kind in INTEGERS
            low, high = edit and edit.range or (0, 1 if not whole else 10)
            steps = item.steps or ((1, 5, 10) if whole else tuple((high - low) / n for n in (100, 20, 10)))
            return start + f',{item.edit},0,' + ','.join(f'{s:.6g}' for s in steps)
        if item.kind == 'popup':
            return start + '\n' + '\n'.join(popup_lines(item.menu, item.choices, item.submenus))
        if item.kind == 'colours':
            return start + ',0,0,0,1,0,1,1,1,1'
        self.fail(f'{item.kind}?')


def popup_lines(number, choices, submenus):
    found = [str(number), '1', str(len(choices))]
    for place, choice in enumerate(choices):
        submenu = submenus.get(place)
        found += ['1' if submenu else '0', choice]
        if submenu:
            found += popup_lines(*submenu, {})
    return found


ITEM_NAME = '[A-Z][A-Z0-9_]*'


def read_item(line, number):
    name = line.name(ITEM_NAME)
    item = Item(number, line.word(), name)
    if item.kind not in KINDS and item.kind not in FIELDS:
        line.fail(f'{item.kind} is no kind of item')
    if line.has_text():
        item.text = line.text()
    while line.more():
        word = line.word()
        if word in ('on', 'off', 'stretch'):
            setattr(item, word, True)
        elif word in ('parameter', 'width', 'rows'):
            setattr(item, word, line.number())
        elif word in ('range', 'steps', 'size', 'room', 'over'):
            setattr(item, word, tuple(line.numbers()))
        elif word == 'of':
            item.edit = line.number()
        elif word == 'menu':
            item.menu, item.choices = line.number(), line.texts()
        elif word == 'behind':
            place = line.number()
            item.submenus[place] = (line.number(), line.texts())
        elif word in ('arrows', 'slider'):
            part = Item(line.number(), word, line.name(ITEM_NAME), edit=number)
            setattr(item, word, part.number)
            while line.more() and not line.has_text() and line.tokens[0][1] in ('steps', 'range'):
                setattr(part, line.word(), tuple(line.numbers()))
            yield part
        else:
            line.fail(f'{word}?')
    yield item


def read_dialogs(paths):
    """Returns the dialogs in the order of their numbers."""
    dialogs = {}
    for path in paths:
        dialog, in_layout, group = None, False, []
        for line in lines(path):
            if not line.more():
                if in_layout and dialog.layout[-1]:
                    dialog.layout.append([])
                continue
            if line.indent == 0:
                if line.word() != 'dialog':
                    line.fail('dialog NUMBER NAME "TITLE"')
                dialog = Dialog(line.number(), line.name('[a-z][a-z0-9_]*'), line.text(), line.place)
                if dialog.number in dialogs:
                    line.fail(f'dialog {dialog.number} a second time')
                dialogs[dialog.number], in_layout = dialog, False
                while line.more():
                    word = line.word()
                    setattr(dialog, word, True if word == 'bare' else line.number())
            elif in_layout:
                dialog.layout[-1].append([word for _, word in line.tokens])
            elif line.tokens[0][1] == 'layout':
                in_layout, dialog.layout = True, [[]]
            else:
                for item in read_item(line, line.number()):
                    if item.number in dialog.items:
                        line.fail(f'item {item.number} a second time')
                    dialog.items[item.number] = item
    for dialog in dialogs.values():
        for number in range(1, max(dialog.items, default=0)):
            dialog.items.setdefault(number, Item(number, 'gap'))
        dialog.layout = [group for group in dialog.layout if group]
    return [dialogs[number] for number in sorted(dialogs)]


def write_source(make):
    """Writes the text that `make` returns to the file named by the argument of the script."""
    try:
        text = make()
    except Problem as problem:
        sys.exit(f'{Path(sys.argv[0]).name}: {problem}')
    out = Path(sys.argv[1])
    out.parent.mkdir(parents=True, exist_ok=True)
    out.write_text(text)
