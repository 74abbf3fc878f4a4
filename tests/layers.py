"""The layers of the source tree, the lowest first, with their folders and files. Code may only call its own layer and
those below.

layers.py LAYER prints its folders for the build of the tests.
"""

import os
import sys

LAYERS = {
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
ORDER = list(LAYERS)
PLACES = sorted(((place, layer) for layer, places in LAYERS.items() for place in places), reverse=True)  # longest first


def layer_of(path):
    """Returns the layer of a file, None if it has none, such as files that the build creates."""
    return next((layer for place, layer in PLACES if path == place or path.startswith(place + '/')), None)


if __name__ == '__main__':
    layer = sys.argv[1]
    below = ['core/' + name for name in sorted(os.listdir('core'))] if 'core' in LAYERS[layer] else LAYERS[layer]
    print('|'.join(folder for folder in below if os.path.isdir(folder) and layer_of(folder) == layer), end='')
