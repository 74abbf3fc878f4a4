"""Places the items of a dialog, following the grid of item numbers in its table.

Each line is a row, whose fields are aligned in columns. A blank line starts a new group with its own columns. '|' splits
a group into blocks side by side, and '-' starts new columns within a block. '.' is an empty cell. The last cell of a row
is as wide as the remaining room. In a row that starts with '~', only the first column is aligned. Tuning arrows and
sliders follow their text field. If the last group contains only buttons, it is placed at the lower right.
"""

# Sizes in pixels: of the dialog font, and of what the toolkit draws around a text
CHARACTER = 9
EDIT_MARGIN = 8             # of a text field, both sides together
EDIT_ARROWS = 30            # of a text without numbers, both sides together
CHECK_BOX = 28              # including the space before its text
BUTTON_MARGIN, POPUP_MARGIN = 24, 48
LIST_MARGIN, SCROLL_BAR = 28, 20
LIST_ROW = 20

ROW, LOW_ROW = 26, 20       # rows with text fields or buttons; rows with only labels and check boxes
ROW_GAP, GROUP_GAP = 5, 14
CELL_GAP, LABEL_GAP, BLOCK_GAP, BUTTON_GAP = 16, 10, 30, 10
MARGIN = 16
ARROWS, SLIDER, PART_GAP = 20, 120, 4
NUMBER, TEXT, SHOWN = 10, 24, 14   # default widths in characters: numbers, texts, labels set by the program
LEAST_BUTTON = 90


class Cell:
    """An item in a row, with its tuning arrows and slider."""

    def __init__(self, item, dialog):
        self.item = item
        self.parts = [dialog.items[n] for n in (item.arrows, item.slider) if n]
        kind, text = item.kind, len(item.text) * CHARACTER
        self.height, self.stretches = ROW, False
        if kind == 'label':
            self.height = LOW_ROW
            self.stretches = not item.text or bool(item.width)
            self.width = max(text, CHARACTER * (item.width or (0 if item.text else SHOWN)))
        elif kind in ('check', 'radio'):
            self.width, self.height = CHECK_BOX + text, LOW_ROW
        elif kind in ('button', 'shadow'):
            self.width = max(max(text, item.width * CHARACTER) + BUTTON_MARGIN, LEAST_BUTTON)
        elif kind == 'popup':
            longest = max((len(choice) for choice in item.choices), default=0)
            self.width = max(longest, item.width) * CHARACTER + POPUP_MARGIN
        elif kind == 'list':
            self.width = CHARACTER * (item.width or TEXT) + LIST_MARGIN + SCROLL_BAR
            self.height, self.stretches = LIST_ROW * (item.rows or 8), True
        elif kind == 'text':
            self.width, self.stretches = CHARACTER * (item.width or TEXT) + EDIT_MARGIN + EDIT_ARROWS, True
        elif kind == 'arrows':
            self.width = ARROWS
        elif kind == 'slider':
            self.width, self.stretches = SLIDER, True
        elif kind in ('area', 'vslider', 'colours'):
            self.width = self.height = 0
        else:
            self.width = CHARACTER * (item.width or NUMBER) + EDIT_MARGIN
        if item.size:
            self.width, self.height, self.stretches = item.size[0], item.size[1], item.stretch
        if not self.width:
            dialog.fail(f'item {item.number} needs a size')
        self.own_width = self.width
        for part in self.parts:
            self.width += PART_GAP + (ARROWS if part.kind == 'arrows' else SLIDER)
            self.stretches |= part.kind == 'slider'
        if item.room:
            self.width += item.room[0]
            self.height += item.room[1]

    def gap(self):
        return LABEL_GAP if self.item.kind in ('label', 'button') else CELL_GAP

    def place(self, x, top, width, row):
        """Places the item at x below `top`, in a row of height `row`; y points down."""
        item, own = self.item, self.own_width
        height = self.height - (item.room[1] if item.room else 0)
        if self.stretches and not self.parts:
            own = width
        baseline = top + min(row, ROW) - (8 if row >= ROW else 5)
        if item.kind == 'label':
            item.rect = (x, baseline, x + own, baseline - 13)
        elif item.kind in ('check', 'radio') and not item.size:
            item.rect = (x, baseline + 4, x + own, baseline - 14)
        elif item.kind == 'list':
            item.rect = (x, top + height, x + own - SCROLL_BAR, top)
        else:
            item.rect = (x, top + height, x + own, top)
        left = x + own
        for part in self.parts:
            right = x + width if part.kind == 'slider' else left + PART_GAP + ARROWS
            part.rect = (left + PART_GAP, top + ROW, right, top)
            left = right


class Row(list):
    """The cells of a row; None is an empty one"""

    flows = False

    def columns(self):
        """Returns how many cells are aligned in columns. Rows with only buttons aren't aligned."""
        if len(self) > 1 and all(cell and cell.item.kind == 'button' for cell in self):
            return 0
        return 1 if self.flows else len(self)


class Block:
    """Rows that share their columns, one below the other"""

    def __init__(self, rows):
        self.rows = rows
        if all(len(row) == 1 and row[0] and row[0].item.kind == 'button' for row in rows):
            even_widths([row[0] for row in rows])
        columns = max(len(row) for row in rows)
        self.columns = [0] * columns
        for row in rows:
            for i, cell in enumerate(row[:min(row.columns(), len(row) - 1)]):
                if cell:
                    self.columns[i] = max(self.columns[i], cell.width + cell.gap())
        self.width = max(self.left(row, len(row) - 1) + (row[-1].width if row[-1] else 0) for row in rows)

    def left(self, row, index):
        first = row.columns()
        if index <= first:
            return sum(self.columns[:index])
        return sum(self.columns[:first]) + sum(cell.width + cell.gap() for cell in row[first:index])

    def heads_with_labels(self):
        firsts = [row[0] for row in self.rows if len(row) > 1 and row[0]]
        return bool(firsts) and all(cell.item.kind == 'label' and not cell.stretches for cell in firsts)

    @staticmethod
    def row_height(row):
        return max((cell.height for cell in row if cell), default=LOW_ROW)

    def height(self):
        return sum(self.row_height(row) + ROW_GAP for row in self.rows) - ROW_GAP

    def place(self, x, top, width):
        for row in self.rows:
            height = self.row_height(row)
            for i, cell in enumerate(row):
                if cell:
                    left = self.left(row, i)
                    cell.place(x + left, top, width - left if i == len(row) - 1 else cell.width, height)
            top += height + ROW_GAP


class Group:
    """Stacks of blocks side by side"""

    def __init__(self, stacks):
        self.stacks = stacks

    def stack_widths(self):
        return [max(block.width for block in stack) for stack in self.stacks]

    def width(self):
        widths = self.stack_widths()
        return sum(widths) + BLOCK_GAP * (len(widths) - 1)

    @staticmethod
    def stack_height(stack):
        return sum(block.height() + GROUP_GAP for block in stack) - GROUP_GAP

    def height(self):
        return max(self.stack_height(stack) for stack in self.stacks)

    def place(self, x, top, width):
        widths = self.stack_widths()
        more = (width - self.width()) // len(widths)
        for stack, own in zip(self.stacks, widths):
            y = top
            for block in stack:
                block.place(x, y, own + more)
                y += block.height() + GROUP_GAP
            x += own + more + BLOCK_GAP


def read_group(dialog, rows):
    stacks = {}
    for row in rows:
        index = 0
        for token in row:
            stack = stacks.setdefault(index, [[Row()]])
            if token == '|':
                index += 1
            elif token == '-':
                stack.append([Row()])
            elif token == '~':
                stack[-1][-1].flows = True
            elif token == '.':
                stack[-1][-1].append(None)
            else:
                item = dialog.items.get(int(token)) if token.isdigit() else None
                if not item or item.kind == 'gap':
                    dialog.fail(f'{token} in the layout is no item')
                stack[-1][-1].append(Cell(item, dialog))
        for stack in stacks.values():
            if stack[-1][-1]:
                stack[-1].append(Row())
    stacks = [[Block([row for row in rows if row]) for rows in stack if any(rows)] for stack in stacks.values()]
    return Group([stack for stack in stacks if stack])


def is_button_bar(dialog, rows):
    return len(rows) == 1 and all(t.isdigit() and dialog.items.get(int(t)) and dialog.items[int(t)].kind == 'button'
                                  for t in rows[0])


def even_widths(cells):
    """Makes all buttons of a bar equally wide, unless one of them has a long text."""
    widest = max((cell.width for cell in cells), default=0)
    for cell in cells:
        cell.width = widest if widest <= 1.5 * LEAST_BUTTON else cell.width


def place_bar(cells, right, top):
    for cell in reversed(cells):
        width = cell.width
        cell.place(right - width, top, width, ROW)
        x1, y1, _, y2 = cell.item.rect
        cell.item.rect = (x1, y1, right, y2)
        right -= width + BUTTON_GAP


def align_first_columns(groups):
    """Aligns the fields of all groups that start with labels, by making the labels equally wide."""
    blocks = [block for g in groups if len(g.stacks) == 1 for block in g.stacks[0] if block.heads_with_labels()]
    widest = max((b.columns[0] for b in blocks), default=0)
    for block in blocks:
        block.width += widest - block.columns[0]
        block.columns[0] = widest


def place_over(dialog, item):
    other, left, low, right, high = item.over
    x1, y1, x2, y2 = dialog.items[other].rect
    item.rect = (x1 + left, y1 + low, x2 + right, y2 + high)


def place_dialog(dialog):
    """Sets the size of the dialog and the positions of its items, with y pointing up from its lower edge."""
    layout = list(dialog.layout)
    bar = layout.pop() if layout and is_button_bar(dialog, layout[-1]) else None
    groups = [read_group(dialog, rows) for rows in layout]
    align_first_columns(groups)
    bar_cells = [Cell(dialog.items[int(t)], dialog) for t in bar[0]] if bar else []
    even_widths(bar_cells)
    bar_width = sum(cell.width + BUTTON_GAP for cell in bar_cells) - BUTTON_GAP

    margin = 0 if dialog.bare else MARGIN
    width = max([g.width() for g in groups] + [bar_width, dialog.width])
    if not dialog.bare:
        width = max(width, len(dialog.title) * CHARACTER + 20)
    y = margin
    for group in groups:
        group.place(margin, y, width)
        y += group.height() + GROUP_GAP
    if bar_cells:
        y += 4 if groups else 0
        place_bar(bar_cells, margin + width, y)
        y += ROW + GROUP_GAP
    height = y - GROUP_GAP + margin
    dialog.size = (width + 2 * margin, height)

    for item in dialog.items.values():
        if item.rect:
            x1, low, x2, high = item.rect
            item.rect = (x1, height - low, x2, height - high)
    for item in dialog.items.values():
        if item.over:
            place_over(dialog, item)
        if item.kind != 'gap' and not item.rect:
            dialog.fail(f'item {item.number} stands nowhere in the layout')
