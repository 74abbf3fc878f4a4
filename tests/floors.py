"""The floors of the source tree, the lowest first, with their folders and files. Code may only call its own floor and
those below.

floors.py FLOOR prints its folders for the build of the tests.
"""

import os
import sys

FLOORS = {
    'platform': ('platform',),
    'system': ('core/system',),
    'picture': ('core/picture', 'core/tt'),
    'geometry': ('core/geometry',),
    'scene': ('core',),  # the rest of the core
    'render': ('core/render', 'core/mrTrans'),
    'draw': ('draw',),
    'sceneapi': ('sceneapi',),
    'editor': ('editor',),
    'programs': ('plugin', 'host', 'vant', 'samples', 'tests', 'bench'),  # independent of each other
}
ORDER = list(FLOORS)
PLACES = sorted(((place, floor) for floor, places in FLOORS.items() for place in places), reverse=True)  # longest first


def floor_of(path):
    """Returns the floor of a file, None if it has none, such as files that the build creates."""
    return next((floor for place, floor in PLACES if path == place or path.startswith(place + '/')), None)


if __name__ == '__main__':
    floor = sys.argv[1]
    below = ['core/' + name for name in sorted(os.listdir('core'))] if 'core' in FLOORS[floor] else FLOORS[floor]
    print('|'.join(folder for folder in below if os.path.isdir(folder) and floor_of(folder) == floor), end='')
