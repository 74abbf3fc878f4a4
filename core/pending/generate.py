#!/usr/bin/env python3
"""Writes a weak definition of every function and global that the headers declare.

A built one is a strong symbol and wins at the link, so nothing here needs care when something lands: only what
is still missing answers, by a refusal that is reported once: an error code in the scene API, elsewhere the answer
that its header gives for a failure.

    generate.py ROOT OUT         writes OUT/pending_0.cpp .. pending_7.cpp
    generate.py ROOT --list LIB  prints what LIB still lacks, by header
"""
import os
import re
import subprocess
import sys

FILES = 8


def statements(text):
    """The top-level statements of a header, without comments and preprocessor lines."""
    text = re.sub(r'//[^\n]*', '', text)
    text = re.sub(r'/\*.*?\*/', '', text, flags=re.S)
    text = re.sub(r'^\s*#(?:[^\n]*\\\n)*[^\n]*', '', text, flags=re.M)
    depth, start = 0, 0
    for at, char in enumerate(text):
        if char in '{(':
            depth += 1
        elif char in '})':
            depth -= 1
        elif char == ';' and depth == 0:
            yield ' '.join(text[start:at].split())
            start = at + 1


def start_value(line):
    """The note '// = 60; degrees' beside a global of a plain number."""
    match = re.search(r'//\s*=\s*(-?(?:0x[0-9a-fA-F]+|\d+(?:\.\d+)?(?:e-?\d+)?))(?=[;,.:\s]|$)', line)
    return match.group(1) if match else None


def declarations(root):
    for top in ('core', 'sceneapi'):
        for folder, _, names in sorted(os.walk(os.path.join(root, top))):
            for name in sorted(names):
                if not name.endswith('.h'):
                    continue
                path = os.path.relpath(os.path.join(folder, name), root)
                with open(os.path.join(root, path), encoding='utf8') as file:
                    text = file.read()
                for statement in statements(text):
                    if re.match(r'(using|typedef|struct \w+$|class|enum|template|namespace|inline|static|static_assert|constexpr|extern "C")(?!\w)',
                                statement):
                        continue
                    if statement.startswith('extern '):
                        yield path, 'global', statement[7:], text
                    elif not re.match(r'struct\b.*\{', statement):
                        function = re.match(r'(.+?[\s*&])(\w+)\s*\((.*)\)$', statement)
                        if function:
                            yield path, 'function', function.groups(), text


def note_on(name, text):
    """What the header says beside a declaration, or else in the lines above it."""
    match = re.search(r'((?:^//[^\n]*\n)*)^[^/\n]*\b%s\([^;]*;([^\n]*)' % name, text, flags=re.M)
    return match.group(2).strip() or match.group(1) if match else ''


def refusal(name, text):
    """What a function that answers an int says when it fails: 0, unless that means that all is well."""
    if name.lower().startswith('qln_'):
        return 'VN_ERR_NOT_IMPLEMENTED'
    note = note_on(name, text)
    if re.search(r'-1:? (none|neither|not shown|nothing|unknown|unreadable|failed|error|refused|cancelled|given up|without|for a wrong)',
                 note):
        return '-1'
    return 'VN_ERR_NOT_IMPLEMENTED' if re.search(r'\b0( =)?( done|, \d)', note) else '0'


def define_function(returns, name, arguments, text):
    arguments = re.sub(r'\s*=\s*[^,()]+(?=,|$)', '', arguments)
    returns = returns.strip()
    if returns.split()[-1] == 'void':
        answer = ''
    elif returns == 'int':
        answer = f' return {refusal(name, text)};'
    else:
        answer = ' return {};'
    return f'REFUSAL {returns} {name}({arguments}) {{ missing("{name}");{answer} }}\n'


def define_globals(declaration, text):
    """One definition for each name, since attributes and start values go by name."""
    thread = ''
    if declaration.startswith('thread_local '):
        thread, declaration = 'thread_local ', declaration[13:]
    if '(' in declaration:
        return f'extern WEAK {thread}{declaration}{{}};\n'
    if 'std::' in declaration:
        # Its constructor would run on the built one as well, and its destructor a second time.
        return ''
    first, *others = declaration.split(',')
    match = re.match(r'(.*?[\s*])(\w+(?:\[[^\]]*\])*)$', first.strip())
    kind, names = match.group(1), [match.group(2)] + [other.strip() for other in others]
    plain = kind.replace('*', '').strip() if others else kind
    if others:
        names[0] = '*' * kind.count('*') + names[0]
    value = None
    for line in text.split('\n'):
        if line.startswith('extern') and re.search(r'\b%s\b' % re.escape(match.group(2).split('[')[0]), line):
            value = start_value(line)
    if value is None or '[' in declaration or not re.search(r'int|float|double|short', kind) or '*' in kind:
        value = ''
    return ''.join(f'extern WEAK {thread}{plain} {name}{{{value}}};\n' for name in names)


PROLOGUE = '''#include "core/system/errors.h"
#define WEAK __attribute__((weak))
#define REFUSAL __attribute__((weak, section("pending"))) // by which vn_isPending knows it
namespace {
// Said once for each function; a host asks for the same frame many times.
void missing(const char *name)
{
    static thread_local const char *said[64];
    static thread_local int count = 0;
    for (int i = 0; i < count; ++i)
        if (said[i] == name)
            return;
    if (count < 64)
        said[count++] = name;
    fprintf(stderr, "lumacast: %s() is not built yet\\n", name);
}
} // namespace
'''


def generate(root, out):
    os.makedirs(out, exist_ok=True)
    bodies = [[] for _ in range(FILES)]
    headers = {}
    for path, kind, what, text in declarations(root):
        if path not in headers:
            headers[path] = len(headers)
        body = bodies[headers[path] % FILES]
        body.append(define_function(*what, text) if kind == 'function' else define_globals(what, text))
    includes = ''.join(f'#include "{path}"\n' for path in headers)
    for number, body in enumerate(bodies):
        path = os.path.join(out, f'pending_{number}.cpp')
        text = includes + PROLOGUE + ''.join(body)
        # An unchanged file keeps its time, and so its object.
        if not os.path.exists(path) or open(path, encoding='utf8').read() != text:
            with open(path, 'w', encoding='utf8') as file:
                file.write(text)


def list_missing(root, library):
    symbols = subprocess.run(['nm', '--demangle', library], capture_output=True, text=True, check=True).stdout
    weak = set(re.findall(r'^[0-9a-f]+ [WV] (\w+)', symbols, flags=re.M))
    total = 0
    by_header = {}
    for path, kind, what, _ in declarations(root):
        names = [what[1]] if kind == 'function' else re.findall(r'(\w+)(?:\[[^\]]*\])*(?=,|$)', what)
        for name in names:
            if name in weak:
                by_header.setdefault(path, []).append(name)
                total += 1
    for path, names in by_header.items():
        print(f'{path} ({len(names)}): {" ".join(names)}')
    print(f'{total} pending')


if __name__ == '__main__':
    if sys.argv[2] == '--list':
        list_missing(sys.argv[1], sys.argv[3])
    else:
        generate(sys.argv[1], sys.argv[2])
