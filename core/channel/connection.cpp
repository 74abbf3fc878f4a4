// Connections: which parameters and channels they drive and read, whether these still exist, and how values are scaled.

#include <string.h>

#include <algorithm>

#include "core/anim/expression/expression_tree.h"
#include "core/anim/expression_parse.h"
#include "core/anim/fcurve_types.h"
#include "core/channel/setup.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/system/errors.h"
#include "core/system/plain_numbers.h"
#include "core/system/status.h"
#include "core/system/text.h"

// ---- Formulas

vn_ChnFormula::~vn_ChnFormula()
{
    // The struct goes last, because disposing of its contents still needs it.
    VN_expressDataDispose(expression);
    free(expression);
}

// The root of a connection's formula is an assignment, "target = source", so the left branch is
// what the connection drives and the right branch what it reads. Null while there is no expression
// or no root.
expr_node *vn_ChnFormula::target() const
{
    return expression && expression->root ? expression->root->left : nullptr;
}

expr_node *vn_ChnFormula::source() const
{
    return expression && expression->root ? expression->root->right : nullptr;
}

// Takes over a text from the heap and frees it; null becomes an empty text.
static std::string toStringAndFree(char *text)
{
    const std::string copy = text ? text : "";
    free(text);
    return copy;
}

std::string vn_ChnFormula::text(const expr_node *node) const
{
    return toStringAndFree(
        VN_getExprNodeFormat(expression, const_cast<expr_node *>(node), VN_ARGTYPE_ELEMENT, VN_EXPRVAR_NAME));
}

// Shortens the text of a single leaf in the middle, so that the part from its last dot stays
// visible. With width 10, "leftShoulder.rx" has a tail of 3 characters, which leaves 10 - 3 - 2 =
// 5 for the start: "leftS...rx". Larger expressions, and tails that don't fit together with the
// two dots, are simply cut at the width.
std::string vn_chnShortText(const vn_ChnFormula &formula, const expr_node *node, size_t width)
{
    const std::string text = formula.text(node);
    const size_t dot = node && node->leaf ? text.rfind('.') : text.npos;
    if (text.size() <= width || dot == text.npos || text.size() - dot + 2 > width)
        return text.substr(0, width);
    return text.substr(0, width - (text.size() - dot) - 2) + ".." + text.substr(dot);
}

// The third line of the message marks the place of the fault.
static void tellFault(const std::string &text, const char *location)
{
    // The position just behind the text counts as inside, for a formula that ends too early. A
    // pointer to anywhere else puts the mark under the first character.
    const size_t before =
        location >= text.data() && location <= text.data() + text.size() ? size_t(location - text.data()) : 0;
    vn_printMessage(VN_SEVERITY_ERROR, "Bad connection (%s):\n%s\n%s^", VN_expGetParsingErrorMsg(),
                    text.c_str(), std::string(before, '-').c_str());
}

// Returns an expression that the caller owns, or null after printing why. The text is checked
// before a tree is built, and the tree must be an assignment with both sides, which target() and
// source() rely on.
VN_Expression *vn_chnParse(const std::string &text)
{
    if (const char *location =
            VN_validCustomExpress(text.c_str(), nullptr, /*nbVars=*/0, nullptr, /*validate=*/1)) {
        tellFault(text, location);
        return nullptr;
    }
    VN_Expression *expression = nullptr;
    VN_genCusExprParsingTree(text.c_str(), nullptr, /*nbVars=*/0, &expression, /*validate=*/1, nullptr);
    // Owns the tree from here on, so that it is freed if it turns out to be no assignment;
    // release() hands it to the caller otherwise.
    vn_ChnFormula parsed(expression);
    const expr_node *root = expression ? expression->root : nullptr;
    if (root && VN_expGetOper(root) == VN_EXPNODE_ASSIGN && root->left && root->right)
        return parsed.release();

    vn_printMessage(VN_SEVERITY_ERROR, "Bad connection (it has no target):\n%s", text.c_str());
    return nullptr;
}

// ---- Targets and sources

bool vn_chnIsChannel(vn_ChnLeaf *leaf)
{
    return leaf && leaf->kind == VN_EXPNOP_CHANNEL;
}

bool vn_chnIsParameter(vn_ChnLeaf *leaf)
{
    return leaf && (leaf->kind == VN_EXPNOP_ARG || leaf->kind == VN_EXPNOP_NAMED_ARG);
}

vn_ChnLeaf *vn_chnTarget(const channel_item_strct &connection)
{
    const expr_node *target = connection.formula.target();
    return target ? target->leaf : nullptr;
}

// Compares only the part of the access that counts for the curve type. Cluster weights need both
// numbers, a custom value goes by its name, and shape interpolation has nothing more to compare
// once element and type agree.
static bool sameAccess(const VN_ExpArgNode &a, const VN_ExpArgNode &b)
{
    switch (a.fcvType) {
    case VN_FCV_SHAPE_INTERPOLATION:
        return true;
    case VN_FCV_CLUSTER_INTERPOLATION:
        return a.access.second == b.access.second;
    case VN_FCV_CLUSTER_WEIGHTS:
        return a.access.first == b.access.first && a.access.second == b.access.second;
    case VN_FCV_CUSTOM_VALUE:
        return vn_textsEqual(a.name, b.name);
    default:
        return a.access.first == b.access.first;
    }
}

// `pair` of a channel's leaf has the numbers of the driver and of its channel.
bool vn_chnSameTarget(vn_ChnLeaf *a, vn_ChnLeaf *b)
{
    if (vn_chnIsChannel(a) && vn_chnIsChannel(b))
        return a->data.pair[0] == b->data.pair[0] && a->data.pair[1] == b->data.pair[1];
    // A null leaf, or one that is neither channel nor parameter, equals nothing, not even itself.
    // A connection without a target is therefore never found by vn_chnFindConnection.
    if (!vn_chnIsParameter(a) || !vn_chnIsParameter(b))
        return false;
    const VN_ExpArgNode &one = *a->data.arg, &other = *b->data.arg;
    return one.chapter == other.chapter && one.elemIndex == other.elemIndex && one.fcvType == other.fcvType &&
           sameAccess(one, other);
}

template <class Fits>
static bool anyLeaf(expr_node *tree, Fits fits)
{
    // The walk over the leaves isn't cut short, but after the first hit `fits` isn't called again.
    // An empty tree has no match.
    bool isFound = false;
    if (tree)
        vn_expEachLeaf(tree, [&](vn_ChnLeaf *leaf) { isFound = isFound || fits(leaf); });
    return isFound;
}

// Numbers below 0 mean any driver, and any of its channels.
static bool refersTo(vn_ChnLeaf *leaf, vn_ChnRef channel)
{
    return vn_chnIsChannel(leaf) && (channel.driver < 0 || leaf->data.pair[0] == channel.driver) &&
           (channel.dof < 0 || leaf->data.pair[1] == channel.dof);
}

// Looks at the right side only: a connection that drives the channel without reading it gives
// false here, and true in vn_chnUses.
bool vn_chnReads(const channel_item_strct &connection, vn_ChnRef channel)
{
    return anyLeaf(connection.formula.source(), [=](vn_ChnLeaf *leaf) { return refersTo(leaf, channel); });
}

bool vn_chnUses(const channel_item_strct &connection, vn_ChnRef channel)
{
    return refersTo(vn_chnTarget(connection), channel) || vn_chnReads(connection, channel);
}

channel_item_strct *vn_chnFindConnection(_vn_Chns &setup, vn_ChnLeaf *target)
{
    // The result points into setup.items, so it may dangle once connections are added or removed.
    const auto match = std::ranges::find_if(
        setup.items, [=](const auto &item) { return vn_chnSameTarget(vn_chnTarget(item), target); });
    return match == setup.items.end() ? nullptr : &*match;
}

bool vn_chnAddConnection(_vn_Chns &setup, channel_item_strct connection)
{
    // Keeps a target from being driven by two connections: the one that is already there wins, and
    // the new one is dropped.
    if (vn_chnFindConnection(setup, vn_chnTarget(connection)))
        return false;
    setup.items.push_back(std::move(connection));
    return true;
}

// ---- Objects that connections use

__VN_GrafNode *vn_chnMainNode(__VN_GrafNode *node)
{
    // The interest of a camera or spot stands directly before it in the list, so the next node is
    // the object itself. Connections are always compared by that main node.
    const bool isInterest =
        node && (node->type == VN_GRAF_CAMERA_INTEREST || node->type == VN_GRAF_SPOT_INTEREST);
    return isInterest ? node->next : node;
}

static bool isSetting(vn_ChnLeaf *leaf)
{
    return vn_chnIsParameter(leaf) && leaf->data.arg->chapter == chapters::scenes;
}

bool vn_chnDrivesSetting(const channel_item_strct &connection)
{
    return isSetting(vn_chnTarget(connection));
}

static __VN_GrafNode *nodeOf(vn_ChnLeaf *leaf)
{
    if (!vn_chnIsParameter(leaf))
        return nullptr;
    int chapter = leaf->data.arg->chapter, index = leaf->data.arg->elemIndex;
    // A lattice is looked up as the model that it belongs to, so its parameters count as
    // parameters of that model's node.
    if (chapter == chapters::lattices) {
        chapter = chapters::models;
        index = VN_edGetMdlFromLat(index);
    }
    const __VN_Elem *elem = vn_elemdictLiveElem(vn_currentDict(), chapter, index);
    return elem ? vn_chnMainNode(elem->grafNode) : nullptr;
}

__VN_GrafNode *vn_chnDrivenNode(const channel_item_strct &connection)
{
    return nodeOf(vn_chnTarget(connection));
}

bool vn_chnIsSelected(const __VN_GrafNode *node)
{
    if (!node)
        return false;
    // An object also counts as selected if just its interest is. The previous node may belong to
    // something else, so it must share the data and lead back to this node.
    const __VN_GrafNode *interest = node->prev;
    return node->selected != VN_SELECTED_NOT ||
           (interest && interest->data == node->data && interest->selected != VN_SELECTED_NOT &&
            vn_chnMainNode(const_cast<__VN_GrafNode *>(interest)) == node);
}

std::vector<__VN_GrafNode *> vn_chnSelectedObjects()
{
    std::vector<__VN_GrafNode *> objects;
    // Interests are left out, since their main node is another one; a camera with a selected
    // interest thus appears once, as the camera.
    for (__VN_GrafNode *node : vn_nodes(vn_currentGrafList()))
        if (vn_chnMainNode(node) == node && vn_chnIsSelected(node) && node->selected != VN_SELECTED_MEMBER)
            objects.push_back(node);
    return objects;
}

static bool exists(const _vn_Chns &setup, vn_ChnLeaf *leaf)
{
    // Settings need only a live element, while other parameters need a node too. Leaves that are
    // neither parameters nor channels, such as constants, always exist. A channel stops existing
    // when its driver's index is past the list: with one driver in the setup, a leaf of driver 1
    // fails.
    if (isSetting(leaf))
        return vn_elemdictLiveElem(vn_currentDict(), leaf->data.arg->chapter, leaf->data.arg->elemIndex);
    if (vn_chnIsParameter(leaf))
        return nodeOf(leaf) != nullptr;
    const int driver = vn_chnIsChannel(leaf) ? leaf->data.pair[0] : -1;
    return !vn_chnIsChannel(leaf) || (driver >= 0 && driver < int(setup.drivers.size()) &&
                                      leaf->data.pair[1] < int(setup.drivers[size_t(driver)].dofs.size()));
}

// Refreshes the flag of each connection from the present drivers and scene, so it has to run again
// after either changes. One missing leaf on either side makes the whole connection invalid, and so
// does an empty formula.
void vn_chnValidate(_vn_Chns &setup)
{
    for (channel_item_strct &connection : setup.items)
        connection.valid =
            connection.formula.get() &&
            !anyLeaf(connection.formula.get()->root, [&](vn_ChnLeaf *leaf) { return !exists(setup, leaf); });
}

void VN_chnGrafNodeDelete(__VN_GrafNode *node)
{
    if (!vn_vantChn || !node || node->type == VN_GRAF_ANIMATION)
        return;
    // Deleting an interest removes the connections of its camera or spot as well. Connections that
    // merely read the node go too. nodeOf searches the live elements, so this must run while the
    // element is still live; later nothing would match.
    const __VN_GrafNode *main = vn_chnMainNode(node);
    std::erase_if(vn_vantChn->items, [=](const channel_item_strct &connection) {
        return connection.formula.get() && anyLeaf(connection.formula.get()->root, [=](vn_ChnLeaf *leaf) {
                   return vn_chnIsParameter(leaf) && nodeOf(leaf) == main;
               });
    });
}

void VN_chnActivateSelection(int on)
{
    // Connections that drive a channel have no node and are never switched here.
    bool isFound = false;
    if (vn_vantChn)
        for (channel_item_strct &connection : vn_vantChn->items)
            if (vn_chnIsSelected(vn_chnDrivenNode(connection))) {
                connection.active = on;
                isFound = true;
            }
    if (isFound)
        VN_displayStatus(on ? "Selected channel objects activated" : "Selected channel objects deactivated");
    else
        vn_printMessage(VN_SEVERITY_WARNING, "A channel object must be selected.");
}

// ---- Scaling

bool vn_chnScaling(const channel_item_strct &connection, float *scale, float *offset)
{
    // True only for a formula of the form source * scale + offset whose source is one channel or
    // parameter. The check for the kind of leaf is needed since the source could be something
    // else.
    expr_node *source = nullptr;
    return connection.formula.get() &&
           VN_checkExprScalingOffsetOnly(connection.formula.get(), scale, offset, &source) && source &&
           (vn_chnIsChannel(source->leaf) || vn_chnIsParameter(source->leaf));
}

static std::string number(const char *format, double value)
{
    const PlainNumbers plain;
    char text[64];
    snprintf(text, sizeof text, format, value);
    return text;
}

bool vn_chnSetScaling(channel_item_strct *connection, float scale, float offset)
{
    // Works by writing the formula anew as text and parsing it. False means that the formula is
    // too complex to have a scale and offset. Equal values return early and leave the formula and
    // the calibrated flag as they were.
    float formerScale, formerOffset;
    if (!vn_chnScaling(*connection, &formerScale, &formerOffset))
        return false;
    if (scale == formerScale && offset == formerOffset)
        return true;

    const vn_ChnFormula &formula = connection->formula;
    expr_node *source = nullptr;
    // Asked again for the source node, which vn_chnScaling keeps to itself. The node belongs to
    // the old formula, so its text must be made before the formula is replaced.
    VN_checkExprScalingOffsetOnly(formula.get(), &formerScale, &formerOffset, &source);
    // Scale 2 and offset 0.5 give "target = 2 * source + 0.5"; scale 1 and offset 0 give "target =
    // source", without needless terms. Nine significant digits are enough to restore any float, so
    // ten lose nothing.
    const std::string text = formula.text(formula.target()) + " = " +
                             (scale == 1 ? "" : number("%.10g * ", scale)) + formula.text(source) +
                             (offset == 0 ? "" : number(" + %.10g", offset));
    if (VN_Expression *parsed = vn_chnParse(text))
        connection->formula = vn_ChnFormula(parsed);
    connection->calibrated = false;
    return true;
}

void vn_chnCalibrateReset(int selectedOnly)
{
    int candidateCount = 0, resetCount = 0;
    // The loop relies on fresh flags to pass over connections whose objects or channels are gone.
    if (vn_vantChn)
        vn_chnValidate(*vn_vantChn);
    for (size_t i = 0; vn_vantChn && i < vn_vantChn->items.size(); ++i) {
        channel_item_strct &connection = vn_vantChn->items[i];
        if (!connection.active || !connection.valid ||
            (selectedOnly && !vn_chnIsSelected(vn_chnDrivenNode(connection))))
            continue;
        ++candidateCount;
        const std::string target = connection.formula.text(connection.formula.target());
        if (vn_chnSetScaling(&connection, /*scale=*/1, /*offset=*/0)) {
            ++resetCount;
            // Needed although vn_chnSetScaling clears the flag too: it returns early, without
            // doing so, if the scaling is already 1 and 0.
            connection.calibrated = false;
            std::fill_n(connection.calibration, 3, 0.0f);
        } else {
            vn_printMessage(VN_SEVERITY_MESSAGE,
                            "Can't reset calibration flags for \"%s\" (complex expression)", target.c_str());
        }
    }

    const std::string which = selectedOnly ? "selected objects" : "objects";
    // Having no candidates at all also ends here, as does a missing setup. With 3 candidates and 2
    // resets the warning follows instead.
    if (resetCount == 0)
        vn_printMessage(VN_SEVERITY_ERROR, "Can't find connections having simple expressions");
    else if (resetCount < candidateCount)
        vn_printMessage(VN_SEVERITY_WARNING, "Some %s' calibration flags couldn't be reset", which.c_str());
    else
        VN_displayStatus(("Calibration flags reset for all " + which).c_str());
}
