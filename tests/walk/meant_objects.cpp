/*
 * Chooses the objects that a menu command is tried on in the current scene. objectsOf() finds a
 * text of object names by the first row that fits the command; meantFor() splits this text into
 * selections and keeps those whose names are all in the scene, while for "*" it hands over to
 * oneOfEachKind(). That function walks the scene and takes the first node for each key from
 * kindOf(). isMeantForOtherScene() repeats the search to tell a command without objects from one
 * whose objects are all absent. All of them read the current scene at the time of the call, so a
 * result is out of date once the scene has changed.
 */
#include "tests/walk/meant_objects.h"

#include <iterator>
#include <set>
#include <sstream>

#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "tests/walk/scene.h"

// Names from both scenes. A semicolon separates objects that are tested one after the other, a plus joins objects that
// are selected together. The first row that the command begins with counts. "*": one object of each kind
static const struct {
    // A special row must stand above the general one for the same menu, or it is never reached:
    // "Curve, Cut" above "Curve, ", and "Shape, Pick" above "Shape".
    const char *command, *objects;
} rows[] = {
    {"Delete, Selection", "*"},
    {"Duplicate, Duplicate", "*"},
    {"Duplicate, Options", "puppet"},
    {"Duplicate, Expand", "copy_of_puppet"},
    {"Duplicate, ", "block; puppet; twister"},
    {"Parent", "a; block; pebble; "}, // finally with nothing
    {"Cut", "jnt; part; lid"},
    {"Curve, Open", "profile; rib1; cutter; track; wire; rail; bowl; vase"},
    {"Curve, Cut", "profile; cutter; rail"},
    {"Curve, Extract", "bowl; vase"},
    {"Curve, Zip", "zipped; support"},
    {"Curve, Trim", "uncut; cutter"},
    {"Curve, Project", "uncut"},
    {"Curve, Delete", "trimmed"},
    {"Curve, Merge", "profile; uncut"},
    {"Curve, ", "profile; trimmed"},
    {"Surface, Skin", "wire+rope"},
    {"Surface, ", "profile; contour; rib1"},
    {"Point, ", "profile; clustered; morph; pinched"},
    {"Tag, ", "clustered; zipped; carved"},
    {"Effect, Waves, Create", "wire"},
    {"Effect, Waves", "wave1; raft; sea"},
    {"Effect, Freeze, Construction", "extruded; revolved; skinned; carved; trimmed; zipped"},
    {"Effect, Freeze", "twofold; following; block; jelly; puppet; wheel; copy_of_puppet"},
    {"Effect, Merge", "puppet+clustered; crate+ball"},
    {"Effect, Convert", "profile; wire; rail; bowl; vase; plate"},
    {"Effect, Subdivide", "clustered; rail; vase"},
    {"Effect, NURBS Parametrization", "rail; vase"},
    {"Effect, Curve Controls", "profile; wire"},
    {"Effect, ", "clustered; extruded; pinched; target"},
    {"Boolean, ", "carved; whole; target+block"},
    {"Deform, Curve, Model", "twofold; curled; bent"},
    {"Deform, Curve, Branch", "curled_branch"},
    {"Deform, Surface, Model", "wrapped"},
    {"Deform, Surface, Branch", "wrapped_branch"},
    {"Deform, Lattice", "twofold; boxed; caged"},
    {"Meta-Clay", "drip; meta"},
    {"Custom", "mast; twister; column"},
    {"Light, Add", "only1+a"},
    {"Light, Remove", "only1+a"},
    {"Light", "only1+a; beam1; lamp1"},
    {"Camera", "camera; target"},
    {"Edit, ", "wheel; puppet"},
    {"F-curve view", "wheel; puppet"},
    {"Dope sheet", "wheel; puppet"},
    {"Key Type", "left; puppet; wheel"},
    {"Timing", "left; puppet; wheel"},
    {"Plot", "left; following; wheel"},
    {"Path", "left; guided; rider"},
    {"Express", "steered; driven"},
    {"Save, Selected Elements, Animation", "wheel"},
    {"Save, Selected Elements, Clusters", "held"},
    {"Save, Selected Elements, Lattices", "caged"},
    {"Save, Selected Elements, Lights", "lamp1"},
    {"Save, Selected Elements, Shapes", "shaped"},
    {"Save, Selected Elements, Waves", "wave1"},
    {"Shape, Cluster", "pinched"},
    {"Shape, Save Cluster", "pinched"},
    {"Shape, Set Cluster", "pinched"},
    {"Shape, Delete Cluster", "pinched"},
    {"Shape, Lattice", "boxed"},
    {"Shape, Pick", "drip; meta; morph; shaped"},
    {"Shape", "morph; shaped"},
    {"Constrain, Position Limit", "bounded"},
    {"Constrain, Rotation Limit", "turning"},
    {"Constrain, Symmetry", "left; right"},
    {"Constrain, Relax", "between; spanned; clustered; following; right; beam1"},
    {"Constrain", "a; looking; tied"},
    {"Channel", "steered"},
    {"Physics", "block; jnt; pebble"},
    {"Control", "block; jnt"},
    {"Obstacle", "block; jnt"},
    {"Simulate", "block; jnt"},
    {"Stretch", "jelly"},
    {"Skeleton, Move", "jnt; jnt1; jnt1_2"},
    {"Skeleton, Constrain Effector", "jnt; jnt1; eff1"},
    {"Skeleton, Convert", "jnt; jnt1; chn1"},
    {"Skeleton, Preferred Axis", "jnt; jnt1; jnt1_1"},
    {"Skeleton", "jnt; jnt1"},
    {"Envelope, Select", "stocking; skin"},
    {"Envelope", "skin; jnt1"},
    {"Materials, Copy", "slate_cube; puppet"},
    {"Texture, Copy", "slate_cube; puppet"},
    {"Material", "puppet; crate"},
    {"Polygon", "puppet; crate"},
    {"Texture", "puppet; crate"},
    {"2D Texture", "puppet; crate"},
    {"Associate", "puppet; crate"},
    {"Edge", "puppet; crate"},
    {"Info, Dump, NURBS", "rail; vase"},
    {"Info, Dump", "crate"},
    {"Info, Points", "crate; wire"},
    {"Info, Intersection", "wire"},
    {"Info, Properties", "crate"},
    {"Info, Selection", "puppet; morph; wave1; torch1; wire; rail; bowl; vase; plate; ball_1"},
    {"Info", "puppet; morph; wave1; torch1"},
};

// For the menus "Save Key", "F-curve", "Copy" and "Reset", whose entries have the same names
static const struct {
    // This is compared with what follows the name of the menu: "Reset, Model, Shape" is cut to
    // "Model, Shape" and gives "morph".
    const char *entry, *objects;
} animated[] = {
    {"Model, Node Curve", "curled"},
    {"Model, Branch Curve", "curled_branch"},
    {"Model, Node Surface", "wrapped"},
    {"Model, Branch Surface", "wrapped_branch"},
    {"Model, Shape", "morph"},
    {"Model, Cluster", "pinched"},
    {"Model, Node Lattice", "boxed"},
    {"Model, Branch Lattice", "boxed"},
    {"Model, Path", "rider; guided; guided_cube; part"},
    {"Camera", "camera"},
    {"Light", "torch1"},
    {"Wave", "wave1"},
    {"Material", "puppet"},
    {"2D Texture", "puppet"},
    {"3D Texture", "puppet"},
    {"Metaball", "drip; ball_1"},
    {"Dynamics", "weight"},
    {"Quick Stretch", "gum"},
    {"", "puppet; wheel"},
};

static std::string objectsOf(const std::string &command)
{
    // The whole name is compared, and before the menus, as the loop below would treat this command
    // like the others that begin with "Copy, ".
    if (command == "Copy, Associate Animation") // the unused animation was made for this model
        return "former";
    // The comma and the blank belong to the prefix, so substr() leaves just the entry. "Materials,
    // Copy" doesn't begin with any of these and is found in the other table.
    for (const char *family : {"Save Key, ", "F-curve, ", "Copy, ", "Reset, "})
        if (command.starts_with(family))
            for (const auto &row : animated)
                if (command.substr(std::string(family).size()).starts_with(row.entry))
                    return row.objects;
    for (const auto &row : rows)
        if (command.starts_with(row.command))
            return row.objects;
    return "";
}

static bool isInScene(const std::string &name)
{
    // The camera is known by the fixed word "camera", whatever its own name is; oneOfEachKind()
    // uses the same word. For other nodes, the name may be null and is tested before it is
    // compared.
    for (__VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
        if (const char *own = VN_grafnodeGetName(node);
            node->type == VN_GRAF_CAMERA ? name == "camera" : own && name == own)
            return true;
    return false;
}

Selections meantFor(const std::string &command)
{
    // "puppet+clustered; crate+ball" becomes two selections of two names each. If the scene has no
    // ball, only the first one is returned.
    const std::string objects = objectsOf(command);
    if (objects == "*")
        return oneOfEachKind();
    Selections result;
    std::istringstream choices(objects);
    // A blank after the last semicolon still makes a choice, but one without names. It passes the
    // test below and adds an empty selection, so "Parent" is also tried with nothing selected.
    for (std::string choice; getline(choices, choice, ';');) {
        std::istringstream together(choice);
        std::vector<std::string> names;
        bool isThere = true;
        // std::ws skips the blank after a semicolon. Blanks behind a name would stay part of it,
        // so the tables must have none there.
        for (std::string name; getline(together >> std::ws, name, '+');)
            isThere &= isInScene(names.emplace_back(name));
        // A selection counts only as a whole: a pair of which one object is absent is left out.
        if (isThere)
            result.push_back(names);
    }
    return result;
}

bool isMeantForOtherScene(const std::string &command)
{
    // The first test sorts out commands that have no objects in the tables. A text that ends with
    // an empty choice never counts as meant for the other scene, because meantFor() then returns
    // at least that selection.
    return !objectsOf(command).empty() && meantFor(command).empty();
}

std::string nameOfIcon(__VN_GrafNode *node)
{
    // A node may have no element, and an element may have no list node. Both are tested before
    // nameInScene() is called.
    const __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, nullptr, nullptr);
    return std::to_string(node->type) + "/" + (elem && elem->listNode ? nameInScene(elem) : "");
}

std::string kindOf(__VN_GrafNode *node)
{
    std::ostringstream kind;
    kind << node->type;
    // A model with a father and without phyProps adds "10", one with neither adds "00". Thus a
    // root and a son of the same type are two kinds.
    if (const __VN_Model *model = vn_modelOf(node))
        kind << " " << model->type << " " << (model->father != nullptr) << (model->phyProps != nullptr);
    // A set drops repeated ids and sorts them, so neither the number nor the order of equal
    // relations makes a new kind.
    std::set<int> ties;
    if (const __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(node, nullptr, nullptr)) {
        kind << (elem->listNode && elem->listNode->prefix && *elem->listNode->prefix ? " named " : " ");
        // Backward relations are entered with a negative sign, so the two ends of one relation
        // differ: id 5 gives 5 on one side and -5 on the other. Ids from VN_REL_SELECTION_MEMBER
        // up to just below VN_REL_MOD_ANIMATION are left out.
        for (const VN_Relations *side : {&elem->forward, &elem->backward})
            for (int group = 0; group < side->nbGroups; ++group)
                for (int i = 0; i < side->groups[group].nbRels; ++i)
                    if (const int id = side->groups[group].rels[i]->id;
                        id > 0 && (id < VN_REL_SELECTION_MEMBER || id >= VN_REL_MOD_ANIMATION))
                        ties.insert(side == &elem->forward ? id : -id);
    }
    // The blank after each id keeps 1 and 2 apart from 12.
    std::copy(ties.begin(), ties.end(), std::ostream_iterator<int>(kind, " "));
    return kind.str();
}

Selections oneOfEachKind()
{
    Selections result = {{}};
    std::set<std::string> seen;
    // insert() reports success only for a new key, so the first node of a kind in scene order
    // stands for all later ones.
    for (__VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
        if (seen.insert(kindOf(node)).second) {
            const char *name = node->type == VN_GRAF_CAMERA ? "camera" : VN_grafnodeGetName(node);
            result.push_back({name ? name : nameOfIcon(node)});
        }
    return result;
}
