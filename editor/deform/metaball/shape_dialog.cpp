// The user picks a system whose shape the active one takes, and can choose which ball becomes which.

#include <algorithm>
#include <array>

#include "core/deform/metaball.h"
#include "core/deform/metaball/shape_match.h"
#include "core/model/model.h"
#include "dialogs/pick_shape.h"
#include "editor/deform/metaball.h"
#include "editor/deform/metaball/shown_balls.h"
#include "editor/model/commands.h"
#include "editor/ui/status.h"
#include "editor/ui/text_rows.h"
#include "platform/gl/devices.h"

namespace
{
using enum dialogs::pick_shape::Item;

// Edits the match in place. Row numbers are indices into match.balls and match.targets, and a
// partner of -1 means unpaired. Each handled item ends in show(), which rebuilds what depends on
// the pairs.
class ShapeDialog
{
  public:
    ShapeDialog(__VN_Dialog *dialog, vn_ShapeMatch &match);
    bool run(); // false: cancelled

  private:
    void show();
    void handle(int item);
    void pairWith(int target);

    __VN_Dialog *dialog;
    vn_ShapeMatch &match;
    int current = -1; // index of the chosen ball
    vn_TextRows balls, targets;
    vn_ShownBalls views;
};
} // namespace

ShapeDialog::ShapeDialog(__VN_Dialog *dialog, vn_ShapeMatch &match)
    : dialog(dialog), match(match), balls(dialog, BALLS), targets(dialog, TARGETS)
{
    // Entries can lack a model, so the title counts only those that have one. The number can
    // therefore be smaller than the number of rows.
    const auto title = [&](int nameItem, int countItem, const VN_MetaSystem *system,
                           const std::vector<vn_ShapeBall> &shapeBalls) {
        const auto count =
            std::ranges::count_if(shapeBalls, [](const vn_ShapeBall &ball) { return ball.model; });
        VN_setItemTitle(dialog, nameItem, system->owner->name);
        VN_setItemTitle(dialog, countItem, std::to_string(count).c_str());
    };
    title(NAME, COUNT, match.system, match.balls);
    title(TARGET_NAME, TARGET_COUNT, match.target, match.targets);

    std::vector<std::string> labels;
    // The labels of the targets don't depend on the pairs, so they are set once here. Those of the
    // balls name their partners and are rebuilt in show().
    for (const vn_ShapeBall &target : match.targets)
        labels.push_back(vn_metaShapeLabel(target.model, 20));
    targets.set(labels);
    show();
}

void ShapeDialog::show()
{
    std::vector<std::string> labels;
    for (int i = 0; i < int(match.balls.size()); ++i)
        labels.push_back(vn_metaShapePairLabel(match, i));
    balls.set(labels);
    balls.mark([&](int ball) { return ball == current; });

    // Selects the chosen ball and its partner together. Entries left null, for no choice, no
    // partner or no model, are skipped by vn_ShownBalls::show.
    std::array<__VN_Model *, 2> pair = {};
    if (current >= 0) {
        const int partner = match.balls[current].partner;
        pair = {match.balls[current].model, partner >= 0 ? match.targets[partner].model : nullptr};
    }
    views.show(pair);
}

// Pairs the chosen ball with a target only if both exist and both are free, so an existing pair is
// never broken silently: the user has to unpair first. Callers may pass -1 for no target.
void ShapeDialog::pairWith(int target)
{
    if (current >= 0 && target >= 0 && match.balls[current].partner < 0 && match.targets[target].partner < 0)
        vn_metaShapePair(match, current, target);
}

void ShapeDialog::handle(int item)
{
    // Taken before the item is handled, so it describes the pair that the user saw when clicking.
    const bool isPaired = current >= 0 && match.balls[current].partner >= 0;
    if (item == BALLS) {
        current = balls.clicked();
    } else if (item == TARGETS) {
        pairWith(targets.clicked());
    } else if (item == UNPAIR && isPaired) {
        vn_metaShapeUnpair(match, current);
    } else if (item == UNPAIR_ALL) {
        // Goes through all balls, with or without a partner, and leaves the choice of the current
        // ball alone.
        for (int i = 0; i < int(match.balls.size()); ++i)
            vn_metaShapeUnpair(match, i);
    } else if (item == PAIR_BY_PLACE || item == PAIR_AT_RANDOM) {
        vn_metaShapeMatchAuto(match, item == PAIR_AT_RANDOM);
    } else if (item == PICK && current >= 0 && !isPaired) {
        const __VN_Model *picked = vn_pickBesideDialog();
        // Some targets may have a null model, and a pick that found nothing is null too. The
        // search would match the two, so `picked` is tested as well before the result is used.
        const auto target = std::ranges::find(match.targets, picked, &vn_ShapeBall::model);
        pairWith(picked && target != match.targets.end() ? int(target - match.targets.begin()) : -1);
    } else {
        // Items that don't apply at the moment, such as Unpair on a free ball, change nothing and
        // need no redraw.
        return;
    }
    show();
}

bool ShapeDialog::run()
{
    VN_dialogDraw(dialog);
    for (;;) {
        const int item = VN_dialogGetEvent(dialog);
        if (item == CANCEL)
            return false;
        // OK is accepted only when every ball has a partner. With 5 balls and 4 pairs it goes on
        // to handle(), which ignores it, and the dialog stays open.
        const bool complete =
            std::ranges::all_of(match.balls, [](const vn_ShapeBall &ball) { return ball.partner >= 0; });
        if (item == OK && complete)
            return true;
        handle(item);
    }
}

static bool pairByHand(vn_ShapeMatch &match)
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return false;
    // The temporary ends with this statement, and its vn_ShownBalls leaves nothing selected. That
    // is why the system is selected again below, whether the user accepted or cancelled.
    const bool accepted = ShapeDialog(dialog, match).run();
    VN_dialogClose(dialog);
    VN_graflistSelectData(vn_currentGrafList(), match.system->owner, VN_WHOLE_BRANCH);
    return accepted;
}

// Accepts a system or one of its balls, so the user can click either. The type is tested after the
// step to the parent, which covers a ball without a system as well as other models.
static VN_MetaSystem *systemOf(__VN_Model *model)
{
    if (model && model->type == VN_MODELTYPE_METABALL)
        model = VN_metaballGetParentSystem(static_cast<VN_Metaball *>(model->definition));
    return model && model->type == VN_MODELTYPE_META_SYSTEM ? static_cast<VN_MetaSystem *>(model->definition)
                                                            : nullptr;
}

void VN_doPickShape()
{
    VN_MetaSystem *system = VN_getActiveMetaSystem(/*create=*/0);
    VN_displayMouse("Pick System", "Pick System / User Setup", "Cancel");
    // The event tells which button made the pick: the middle one opens the dialog, any other pairs
    // the balls automatically.
    VN_Event *event = nullptr;
    const __VN_GrafNode *node = VN_pickGrafNode(&event, /*abortButtons=*/1);
    VN_MetaSystem *target = node ? systemOf(vn_modelOf(node)) : nullptr;
    // Cleared before the checks, so the button hints also vanish when the command ends early.
    VN_displayMouse("", "", "");
    if (!system || !target || system == target)
        return;

    // Pairing only changes this match. The active system takes the new shape in
    // vn_metaShapeMatchApply, so cancelling the dialog leaves it as it was.
    vn_ShapeMatch match = vn_metaShapeMatchCreate(system, target);
    if (event && event->code == gl::MIDDLEMOUSE) {
        if (!pairByHand(match))
            return;
    } else {
        vn_metaShapeMatchAuto(match, /*random=*/false);
    }
    vn_metaShapeMatchApply(match);
}
