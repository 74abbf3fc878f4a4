"""The floors of the map, the lowest first, with what lies on each. Whoever stands higher calls what lies below.

floors.py FLOOR prints its folders for the build of the tests.
"""

import os
import sys

FLOORS = {
    'platform': ('platform',),
    'system': ('core/system', 'core/editor_calls.h'),  # by which all of the core calls the editor
    'picture': ('core/picture', 'core/tt'),
    'geometry': ('core/geometry',),
    'scene': ('core',),  # all else of it
    'render': ('core/render', 'core/mrTrans'),
    'draw': ('draw',),
    'sceneapi': ('sceneapi',),
    'editor': ('editor', 'core/no_editor.cpp'),  # which stands in its place
    'programs': ('plugin', 'host', 'vant', 'samples', 'tests', 'bench'),  # beside each other
}
ORDER = list(FLOORS)
PLACES = sorted(((place, floor) for floor, places in FLOORS.items() for place in places), reverse=True)  # longer ones first


def floor_of(path):
    """None: it lies on none, as what the build makes"""
    return next((floor for place, floor in PLACES if path == place or path.startswith(place + '/')), None)


if __name__ == '__main__':
    floor = sys.argv[1]
    below = ['core/' + name for name in sorted(os.listdir('core'))] if 'core' in FLOORS[floor] else FLOORS[floor]
    print('|'.join(folder for folder in below if os.path.isdir(folder) and floor_of(folder) == floor), end='')
