// Dialogs that make clusters of tagged points, and choose, rename and delete clusters.

#include <stdlib.h>
#include <string.h>

#include <string>
#include <vector>

#include "core/anim/dopesheet.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/deform/cluster.h"
#include "core/deform/lattice.h"
#include "core/deform/shape.h"
#include "core/dialog/typed_text.h"
#include "core/kinematics/constraint.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/parenting.h"
#include "core/model/tag_points.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/system/manipulation.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "dialogs/cluster_information.h"
#include "dialogs/set_cluster.h"
#include "editor/deform/cluster_dialogs.h"
#include "editor/ui/text_rows.h"
#include "editor/view/refresh.h"
#include "sceneapi/property_table.h"

// Returns whether the name is valid and free, and tells the user if not. cluster null: the name is for a new cluster.
static bool canBeNamed(const __VN_Model *model, const kluster *cluster, const std::string &name)
{
    if (!name.empty() && vn_klusterNameIsFree(model, cluster, name.c_str()))
        return true;
    VN_displayStatusError(name.empty() ? "A cluster must have a name"
                                       : "Would create a duplicated name. Not accepted");
    return false;
}

// ---- New clusters

namespace
{
using enum dialogs::set_cluster::Item;

// The name counts only with CREATE. After a refused name and then a cancel it still holds the
// refused text.
struct SetChoice {
    int item = 0; // CREATE, SET_ACTIVE or CANCEL; 0: there was no dialog
    std::string name;
};
} // namespace

// Runs the dialog for one model until a valid choice is made. *withCentre changes at each click,
// even if the dialog is cancelled afterwards.
static SetChoice askForCluster(const __VN_Model *model, const kluster *active, int32_t *withCentre)
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return {};

    char *name = vn_klusterNewName(model);
    VN_setTexed(dialog, NAME, name);
    free(name);
    VN_setItemTitle(dialog, ACTIVE_NAME, active ? active->name : "None");
    VN_setStateGhost(dialog, SET_ACTIVE, !active);
    VN_setStateItem(dialog, WITH_CENTRE, *withCentre);
    VN_dialogDraw(dialog);

    SetChoice choice;
    while (choice.item == 0) {
        const int item = VN_dialogGetEvent(dialog);
        if (item == WITH_CENTRE) {
            *withCentre = !*withCentre;
            VN_setStateItem(dialog, WITH_CENTRE, *withCentre);
        } else if (item == CREATE) {
            // A refused name leaves choice.item at 0, so the loop goes on and the user can correct
            // the text.
            choice.name = vn_typedText(dialog, NAME);
            if (canBeNamed(model, /*cluster=*/nullptr, choice.name))
                choice.item = item;
        } else if (item == CANCEL || (item == SET_ACTIVE && active)) {
            choice.item = item;
        }
    }
    VN_dialogClose(dialog);
    return choice;
}

// Adds a null in the middle of the cluster. The cluster then follows the null.
static void addCentre(__VN_GrafNode *node, __VN_Model *model, kluster *cluster)
{
    __VN_Model *centre = VN_modelAllocate("cluster_ctr");
    __VN_GrafNode *added =
        centre ? VN_graflistAddData(vn_currentGrafList(), centre, VN_GRAF_MODEL, VN_ADD_SELECTED) : nullptr;
    if (!added)
        return;

    // The null first becomes a child of the cluster's model, then moves to the centre, and only
    // then is bound to the cluster, which thus starts out from its own middle.
    VN_modelCreateParent(node, added, VN_KEEP_SELECTION);
    const VN_Vector position = vn_klusterCentre(model, cluster);
    VN_modelSetTranslation(centre, &position, VN_ONLY_NODE, VN_POINTS_FOLLOW);
    VN_itemSetConstraint(model, VN_GRAF_MODEL, centre, VN_GRAF_MODEL, VN_REL_CLUSTER_CENTRE_MATRIX);
}

// Asks once for each selected model with tagged points, and puts these points into a new cluster
// or the active one. Cancelling ends the whole command, but the clusters made for earlier models
// stay.
void VN_dialogModelSetCluster()
{
    VN_GrafList *list = vn_currentGrafList();
    const auto nodes = vn_selectedModels(VN_WALK_ALL); // found first, as the list grows by the centres
    if (nodes.empty()) {
        VN_displayStatusMessage("A model must be selected.");
        return;
    }

    // A working copy for all dialogs of this run, so the tick set for one model is the default for
    // the next. It goes back to VN_glbManip only at the end.
    int32_t withCentre = VN_glbManip.autoClusterCtr;
    int taggedCount = 0, madeCount = 0;
    for (__VN_GrafNode *node : nodes) {
        __VN_Model *model = vn_modelOf(node);
        if (model->nbdef == 0)
            continue;
        if (VN_isLatticeDeformed(model)) {
            displayStatusWarning("A cluster can't be set on a lattice");
            return;
        }
        // Counted before the dialog, so that the error at the end appears only if no model had a
        // tagged point, not when the user made nothing.
        const int count = vn_klusterTaggedCount(model);
        taggedCount += count;
        if (count == 0)
            continue;

        if (nodes.size() > 1)
            VN_foolDisplay(list, /*bothBuffers=*/1, /*highlight=*/2,
                           node); // shows which model the dialog is for
        kluster *active = VN_klusterGetActive(model);
        const SetChoice choice = askForCluster(model, active, &withCentre);
        if (choice.item == CANCEL || nodes.size() > 1)
            vn_refreshSelected();
        if (choice.item == CANCEL)
            return;
        if (choice.item == 0)
            continue;

        // Saved before the clusters change, as both adding a cluster and refilling the active one
        // alter them.
        VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_CLUSTERS);
        kluster *cluster = choice.item == CREATE
                               ? VN_klusterAddToList(model, strdup(choice.name.c_str()), /*makesElement=*/1)
                               : active;
        if (!cluster || !vn_klusterSetFromTagged(model, cluster))
            continue;
        ++madeCount;
        // Refilling the active cluster never adds a centre, whatever the tick says.
        if (choice.item == CREATE && withCentre)
            addCentre(node, model, cluster);
    }

    if (madeCount > 0)
        vn_refreshDopeSheets();
    if (taggedCount == 0)
        VN_displayStatusError("At least one point must be tagged");
    else
        VN_glbManip.autoClusterCtr = withCentre;
}

// ---- The clusters of a model

namespace
{
// The state behind the dialog. Choosing, renaming and switching animation change the model at
// once, deletions are marks in cluster->state, and the mode stays in this object until the caller
// stores it. The listed clusters and the rows on screen go by the same index, and show() rebuilds
// both.
class ClusterInfo
{
    using enum dialogs::cluster_information::Item;

  public:
    ClusterInfo(__VN_Dialog *dialog, __VN_Model *model);
    bool run(); // false: cancelled
    // Null if no cluster is chosen, for example after the last one was deleted.
    kluster *chosen() const { return current; }
    int mode() const { return clusterMode; }

  private:
    void show();
    void choose(kluster *cluster);
    void rename();
    void deleteCurrent();
    void setMode(int mode);
    void handle(int item);

    __VN_Dialog *dialog;
    __VN_Model *model;
    vn_TextRows rows;
    std::vector<kluster *> listed;
    kluster *current;
    int clusterMode = VN_CLUSTERS_MEAN;
};
} // namespace

// Deletions are only marked until the dialog is accepted.
static bool losesAnimation(const kluster *cluster)
{
    return cluster->state == VN_CLUSTERSTATE_ACTIVE_DELETE_ANIM ||
           cluster->state == VN_CLUSTERSTATE_INACTIVE_DELETE_ANIM;
}

// Undoes the marks after a cancel. ACTIVE_DELETE_ANIM goes back to ACTIVE, but a cluster marked
// DELETE becomes INACTIVE even if it was the active one, since that mark doesn't record it. The
// caller therefore activates the earlier cluster afterwards.
static void clearDeletionMarks(__VN_Model *model)
{
    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next)
        if (cluster->state == VN_CLUSTERSTATE_ACTIVE_DELETE_ANIM)
            cluster->state = VN_CLUSTERSTATE_ACTIVE;
        else if (cluster->state != VN_CLUSTERSTATE_ACTIVE)
            cluster->state = VN_CLUSTERSTATE_INACTIVE;
}

static bool hasAnimation(const kluster *cluster)
{
    // A marked animation still exists until the dialog is accepted, but is shown as gone already.
    return cluster->anim && !losesAnimation(cluster);
}

ClusterInfo::ClusterInfo(__VN_Dialog *dialog, __VN_Model *model)
    : dialog(dialog), model(model), rows(dialog, LIST), current(VN_klusterGetActive(model))
{
    const VN_Cluster *animation = model->clusterAnim;
    VN_setStateGhost(dialog, ANIMATED, !animation);
    for (const int item : {MEAN, DISPLACE})
        VN_setStateGhost(dialog, item, !animation || !model->orgdef);
    VN_setStateItem(dialog, ANIMATED, animation ? animation->active : 0);
    setMode(animation ? int(animation->mode) : int(VN_CLUSTERS_MEAN));
    show();
}

void ClusterInfo::show()
{
    listed.clear();
    std::vector<std::string> texts;
    for (kluster *cluster = model->klusters; cluster; cluster = cluster->next) {
        if (cluster->state == VN_CLUSTERSTATE_DELETE)
            continue;
        std::string text = cluster->name ? cluster->name : "";
        // Names are brought to 21 columns so that the stars line up: a name of 25 characters is
        // cut to 19 and padded with two spaces, one of 20 stays whole and gets one space.
        text.resize(text.size() > 20 ? 19 : text.size());
        text.resize(21, ' ');
        listed.push_back(cluster);
        texts.push_back(text + (hasAnimation(cluster) ? '*' : ' '));
    }
    rows.set(texts);
    // The row numbers index listed, so it must be filled in the same loop as texts. The first test
    // finds the chosen row, the second the rows whose animation is missing, marked for deletion or
    // switched off.
    rows.mark([&](int row) { return listed[row] == current; },
              [&](int row) { return !hasAnimation(listed[row]) || !listed[row]->anim->active; });

    const bool isAnimated = current && hasAnimation(current);
    VN_setTexed(dialog, NAME, current && current->name ? current->name : " ");
    VN_setStateGhost(dialog, DELETE, !current);
    VN_setStateGhost(dialog, SWITCH, !isAnimated);
    VN_setStateGhost(dialog, DELETE_ANIMATION, !isAnimated);
    VN_setItemTitle(dialog, SWITCH, isAnimated && !current->anim->active ? "Activate" : "Deactivate");
}

void ClusterInfo::choose(kluster *cluster)
{
    current = cluster;
    // No history is saved here, as VN_dialogClusterInfo saved geometry and tags before the dialog
    // ran.
    VN_klusterActivate(model, current, /*tag=*/1, /*saveHistory=*/0);
    show();
}

void ClusterInfo::rename()
{
    const std::string name = vn_typedText(dialog, NAME);
    // An unchanged name is passed over without a message. After a refused one show() isn't called,
    // so the typed text stays in the field for correction.
    if (!current || vn_textsEqual(current->name, name.c_str()) || !canBeNamed(model, current, name))
        return;

    vn_klusterRename(model, current, name.c_str());
    show();
}

// Deletes the chosen cluster and chooses the one that takes its row, or the last one.
void ClusterInfo::deleteCurrent()
{
    // The row is looked up before the mark is set, as show() then drops the cluster from listed.
    // Of rows 0, 1 and 2, deleting 1 chooses the old row 2, now at 1; deleting 2 chooses row 1.
    // Deleting the only row chooses nothing.
    size_t row = 0;
    while (row < listed.size() && listed[row] != current)
        ++row;
    current->state = VN_CLUSTERSTATE_DELETE;
    show();
    choose(listed.empty() ? nullptr : listed[row < listed.size() ? row : listed.size() - 1]);
}

void ClusterInfo::setMode(int mode)
{
    clusterMode = mode;
    VN_setStateItem(dialog, MEAN, mode == VN_CLUSTERS_MEAN);
    VN_setStateItem(dialog, DISPLACE, mode == VN_CLUSTERS_DISPLACE);
}

void ClusterInfo::handle(int item)
{
    // Tested again here, so that SWITCH and DELETE_ANIMATION can't reach a missing animation even
    // if a ghosted item is reported.
    const bool isAnimated = current && hasAnimation(current);
    if (item == LIST) {
        const int row = rows.clicked();
        choose(row >= 0 ? listed[row] : nullptr);
    } else if (item == NAME) {
        rename();
    } else if (item == DELETE && current) {
        deleteCurrent();
    } else if (item == SWITCH && isAnimated) {
        current->anim->active = !current->anim->active;
        show();
    } else if (item == DELETE_ANIMATION && isAnimated) {
        // The mark keeps whether the cluster was active, which clearDeletionMarks needs after a
        // cancel.
        current->state = current->state == VN_CLUSTERSTATE_ACTIVE ? VN_CLUSTERSTATE_ACTIVE_DELETE_ANIM
                                                                  : VN_CLUSTERSTATE_INACTIVE_DELETE_ANIM;
        show();
    } else if (item == MEAN || item == DISPLACE) {
        setMode(item == MEAN ? VN_CLUSTERS_MEAN : VN_CLUSTERS_DISPLACE);
    } else if (item == ANIMATED && model->clusterAnim) {
        model->clusterAnim->active = !model->clusterAnim->active;
        VN_setStateItem(dialog, ANIMATED, model->clusterAnim->active);
    }
}

bool ClusterInfo::run()
{
    VN_dialogDraw(dialog);
    int item;
    while ((item = vn_dialogGetItem(dialog)) != OK && item != CANCEL)
        handle(item);
    return item == OK;
}

void VN_dialogClusterInfo(__VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    if (!model || !model->klusters) {
        VN_displayStatusMessage("No cluster found for this item");
        return;
    }
    __VN_Dialog *dialog = VN_dialogOpen(dialogs::cluster_information::DIALOG);
    if (!dialog)
        return;

    // Both saves belong to one history step. It is closed only if it was opened here, so that one
    // opened by a caller stays open.
    const int opened = VN_historyOpenCluster();
    VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_CLUSTERS); // names and switches change at once
    vn_modelSaveHistoryTags(node);                            // choosing a cluster tags its points
    if (opened)
        VN_historyCloseCluster();
    kluster *active = VN_klusterGetActive(model);
    int mode;
    bool accepted;
    {
        // The block ends the ClusterInfo, whose rows refer to the dialog, before the dialog is
        // closed.
        ClusterInfo info(dialog, model);
        accepted = info.run();
        mode = info.mode();
        if (accepted)
            active = info.chosen();
    }
    VN_dialogClose(dialog);

    if (accepted) {
        // The chosen cluster survives this, as clusters marked DELETE aren't listed and
        // deleteCurrent moves the choice on.
        VN_klusterDisposeFlagged(model);
        vn_dropUnusedRestGeometry(model);
        VN_sceneUpdateTopolist(); // commands that deform the model look up in this list which clusters follow others
        if (model->clusterAnim)
            model->clusterAnim->mode = int16_t(mode);
        vn_dopeRequest(VN_DOPE_NEW_RELATIONS | VN_DOPE_NEW_KEYS);
    } else {
        clearDeletionMarks(model);
    }
    // Runs once the marks are dealt with. After a cancel it brings back the cluster that was
    // active before the dialog, as choosing rows had activated others.
    VN_klusterActivate(model, active, /*tag=*/1, /*saveHistory=*/1);
}
