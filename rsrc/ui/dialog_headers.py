#!/usr/bin/env python3
"""Writes a header for each named dialog in dialogs/*.txt, with the numbers of the dialog and its named items. Run when
the build is configured, and again after a change of these tables.

    dialog_headers.py FOLDER
"""
import sys
from pathlib import Path

from tables import Problem, read_dialogs

HERE = Path(__file__).parent


def header(dialog):
    table = dialog.place.split(':')[0]
    names = {}
    for item in dialog.items.values():
        if item.name and names.setdefault(item.name, item.number) != item.number:
            dialog.fail(f'two items are called {item.name}')
    entries = ''.join(f',\n    {name} = {number}' for name, number in sorted(names.items(), key=lambda entry: entry[1]))
    return f'''#pragma once

// "{dialog.title}", made of rsrc/ui/dialogs/{table}
namespace dialogs::{dialog.name}
{{
enum Item : int {{
    DIALOG = {dialog.number}{entries}
}};
}}
'''


def main():
    out = Path(sys.argv[1])
    out.mkdir(parents=True, exist_ok=True)
    try:
        headers = {}
        for dialog in read_dialogs(sorted((HERE / 'dialogs').glob('*.txt'))):
            if dialog.name and headers.setdefault(f'{dialog.name}.h', text := header(dialog)) != text:
                dialog.fail(f'another one is called {dialog.name}')
    except Problem as problem:
        sys.exit(f'dialog_headers.py: {problem}')
    for file in out.iterdir():
        if file.name not in headers:
            file.unlink()
    for name, text in headers.items():
        file = out / name
        if not file.exists() or file.read_text() != text: # files that include a changed header are recompiled
            file.write_text(text)


if __name__ == '__main__':
    main()
