// The Show menu: which parts of the scene the views draw.

#include "core/database/shown_parts.h"
#include "core/editor_calls.h"
#include "core/model/current_scene.h"
#include "core/model/view.h"
#include "editor/ui/keymode.h"

// What has to be redrawn for each part, in the order of VN_ShownPart
enum Reach {
    NOTHING,
    SELECTED, // only selected objects
    SCENE,
    SCENE_AND_GRID
};
static constexpr int reaches[VN_SHOWN_PARTS] = {
    SELECTED,       // points
    SELECTED,       // lines
    SELECTED,       // centres
    SCENE,          // nulls
    SELECTED,       // normals
    SELECTED,       // tags
    SCENE,          // links
    SCENE,          // cones
    SELECTED,       // lattices
    SELECTED,       // polygons
    SELECTED,       // edges
    SCENE,          // surfaces
    SCENE_AND_GRID, // skeletons
    SCENE_AND_GRID, // controls
    NOTHING,        // changes by commands
    SCENE,          // points of unselected objects
    SCENE,          // lines of unselected objects
    SCENE,          // tags of unselected objects
    SCENE,          // cones of unselected objects
};

static void refresh(int reach)
{
    if (reach != NOTHING)
        vn_fastPlaySceneChanged();
    if (reach == SELECTED) {
        vn_refreshSelected();
    } else if (reach != NOTHING) {
        const int flags = VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED |
                          (reach == SCENE_AND_GRID ? VN_REFRESH_DECOR : 0);
        VN_refreshSystem(nullptr, vn_currentGrafList(), flags | VN_REFRESH_SWAP);
        VN_refreshSystem(nullptr, vn_currentGrafList(), flags);
    }
}

void vn_toggleShown(VN_ShownPart part)
{
    vn_showPart(part, !vn_isShown(part));
    refresh(reaches[part]);
}
