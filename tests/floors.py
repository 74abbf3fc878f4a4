"""The floors of the map, the lowest first, with what lies on each. Whoever stands higher calls what lies below."""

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
