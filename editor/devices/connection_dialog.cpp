// The dialog for the connections of one object. It lists parameters and channels by their names in formulas, as a
// connection is stored as a formula.

#include <stdlib.h>

#include <algorithm>
#include <set>

#include "core/anim/expression.h"
#include "core/anim/expression/expression_tree.h"
#include "core/anim/expression_parse.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/channel/setup.h"
#include "core/database/chapters.h"
#include "core/database/sceneelem.h"
#include "core/dialog/dialog.h"
#include "core/dialog/items.h"
#include "core/model/graflist.h"
#include "core/model/graflist/node_kind.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "dialogs/channel_connections.h"
#include "editor/anim/expression.h"
#include "editor/anim/expression/expression_picker.h"
#include "editor/devices/dialogs.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/event.h"
#include "editor/ui/text_rows.h"

// ---- Parameters and channels that can be connected

static bool isCamera(const __VN_GrafNode *node)
{
    // Null counts as no camera, so callers can pass the node of a dialog that was opened without
    // an object.
    return node && vn_kindOfNode(node->type) == VN_CHAP_CAMERAS;
}

// Adds the parameter by its name in formulas, if a formula can drive it. Returns false if not.
static bool addParameter(const std::string &element, const std::string &parameter,
                         std::vector<std::string> *names)
{
    // Tries the parameter as the target of a complete formula, such as "element.parameter = 0". A
    // nonzero result of the check means that the formula is invalid.
    const std::string formula = element + "." + parameter + " = 0";
    if (VN_validCustomExpress(formula.c_str(), nullptr, /*nbVars=*/0, nullptr, /*validate=*/1))
        return false;
    // Stores the name as the parsed formula writes it, not as it was put together here. The dialog
    // finds the ends of a connection by comparing such texts, so another spelling would never
    // match.
    const vn_ChnFormula parsed(vn_chnParse(formula));
    names->push_back(parsed.text(parsed.target()));
    return true;
}

// Lists the names that can stand in a formula for this object, in the spelling that formulas use.
// Returns an empty list if the node is null or belongs to no element.
std::vector<std::string> vn_chnParameters(__VN_GrafNode *node)
{
    std::vector<std::string> names;
    int chapter = -1, index = -1;
    __VN_Elem *elem = node ? VN_elemdictFindElemFromGrafNode(node, &chapter, &index) : nullptr;
    if (!elem)
        return names;

    // Fading and fog are settings of the scene. As the scene has no node, they are listed with the camera.
    const __VN_Elem *scene = isCamera(node) ? VN_edGetElemFromScene(nullptr) : nullptr;
    // Stays empty unless the node is a camera; the loops below use it only when there is a scene.
    const std::string object = vn_expElementReference(chapter, elem),
                      settings = scene ? vn_expElementReference(chapters::scenes, scene) : "";
    // A parameter that the camera itself doesn't accept is tried once more as a setting of the
    // scene. For other objects it is just left out.
    for (const std::string &parameter : vn_expParametersOf(elem, chapter))
        if (!addParameter(object, parameter, &names) && scene)
            addParameter(settings, parameter, &names);
    // Relies on the fog types being consecutive, from VN_FCV_FOG_START to VN_FCV_FOG_THICKNESS.
    for (int type = VN_FCV_FOG_START; scene && type <= VN_FCV_FOG_THICKNESS; ++type)
        addParameter(settings, VN_fcvGetNameFromType(type), &names);
    return names;
}

// Collects the channels of one type, input or output, from the drivers that are switched on. The
// form "CHN driver.channel" must equal the text of a channel in a formula, as showEnds() compares
// the two.
static std::vector<std::string> channelsOf(const _vn_Chns &setup, int type)
{
    std::vector<std::string> names;
    for (int i = 0; i < int(setup.drivers.size()); ++i)
        for (const _vn_ChnDof &dof : setup.drivers[size_t(i)].dofs)
            if (setup.drivers[size_t(i)].on && dof.type == type)
                names.push_back("CHN " + vn_chnDriverName(setup, i) + "." + dof.name);
    return names;
}

// Returns the formula of a connection. Several sources are averaged.
static std::string formulaOf(const std::string &target, const std::vector<std::string> &sources)
{
    // Without a source the target is set to a constant: "T = 0". One source gives "T = A", and two
    // give "T = ( A + B ) / 2".
    if (sources.size() < 2)
        return target + " = " + (sources.empty() ? "0" : sources[0]);
    std::string sum;
    for (const std::string &source : sources)
        sum += (sum.empty() ? "" : " + ") + source;
    return target + " = ( " + sum + " ) / " + std::to_string(sources.size());
}

// Adds a connection and returns its index; -1: the formula is invalid. A former connection with the same target is
// replaced, but its calibration is kept.
static int connect(_vn_Chns &setup, const std::string &formula, bool *replaced)
{
    // Only ever sets *replaced to true, so a caller can start with false and learn after several
    // calls whether any of them replaced something.
    channel_item_strct made;
    made.formula = vn_ChnFormula(vn_chnParse(formula));
    if (!made.formula.get())
        return -1;
    // Points into setup.items, so it is valid only as long as nothing is added there. The branch
    // that adds an item returns at once.
    channel_item_strct *former = vn_chnFindConnection(setup, vn_chnTarget(made));
    if (!former) {
        setup.items.push_back(std::move(made));
        return int(setup.items.size()) - 1;
    }
    // Must come before the move, which overwrites the whole former connection, its calibration
    // included.
    std::copy_n(former->calibration, 3, made.calibration);
    *former = std::move(made);
    *replaced = true;
    // The connection keeps its place in the setup, so indexes that the dialog already holds stay
    // valid.
    return int(former - setup.items.data());
}

// ---- The dialog

namespace
{
// These values are also the offsets of the mode items from FIRST_MODE and the indexes of the
// tables in followSelection(), so order and numbering must agree with both.
enum Mode : int { TO_OBJECT, FROM_OBJECT, BETWEEN_CHANNELS };
Mode mode = TO_OBJECT; // kept for the next time that the dialog is opened
bool showsFormulas = false;

using enum dialogs::channel_connections::Item;

// Shows three lists: connections, possible targets and possible sources. Edits go straight into
// the setup, and the caller restores it on cancel. Rows and setup indexes differ, as only some
// connections are listed; "shown" translates between them and is rebuilt by showConnections()
// after each edit. Names in formula spelling link the connections to the other two lists.
class ConnectionDialog
{
  public:
    // Here "shown" is the parameter, the node of the object, and not the field of that name. It
    // may be null; the list of parameters is then empty.
    ConnectionDialog(__VN_Dialog *opened, _vn_Chns &channels, __VN_GrafNode *shown)
        : dialog(opened), setup(channels), node(shown), parameters(vn_chnParameters(shown)),
          connectionRows(opened, CONNECTIONS), targetRows(opened, TARGETS), sourceRows(opened, SOURCES)
    {
        for (const int item : {CONNECTIONS, TARGETS, SOURCES})
            vn_dataOf<VN_TextView>(&dialog->item(item))->multiSelect = 1;
    }

    // Returns false if cancelled.
    bool run(int first)
    {
        showChoices();
        // Fills "shown", which the next lines need to choose a row. The second call marks that
        // row.
        showConnections({});
        // A negative "first" marks the top row, if there is one. Otherwise it is an index in the
        // setup, not a row.
        if (first >= 0 || !shown.empty()) {
            showConnections({first >= 0 ? first : shown[0]});
            showEnds();
        }
        VN_dialogDraw(dialog);
        int item;
        while ((item = vn_dialogGetItem(dialog)) != OK && item != CANCEL) {
            if (item <= 0)
                continue;
            handle(item, VN_activeDialEvent->type == VN_EVENT_DIALOG_DOUBLE);
            VN_dialDraw(dialog, VN_DIALOG_REDRAW);
        }
        return item == OK;
    }

  private:
    // The call hands over an allocated array, which is copied and freed here. With nothing
    // selected, count stays 0 and the result is empty.
    std::vector<int> selected(int item) const
    {
        int count = 0, *rows = nullptr;
        VN_getTexviewMultSel(dialog, item, &count, &rows);
        std::vector<int> result(rows, rows + count);
        free(rows);
        return result;
    }

    // ---- Display

    void showChoices()
    {
        // TO_OBJECT drives parameters from input channels, FROM_OBJECT drives output channels from
        // parameters, and BETWEEN_CHANNELS drives outputs from inputs. Fill these vectors together
        // with the rows below, since a row number is used as an index into them.
        targets = mode == TO_OBJECT ? parameters : channelsOf(setup, VN_CHN_OUTPUT);
        sources = mode == FROM_OBJECT ? parameters : channelsOf(setup, VN_CHN_INPUT);
        targetRows.set(targets);
        sourceRows.set(sources);
        for (int i = 0; i < 3; ++i)
            VN_setStateItem(dialog, FIRST_MODE + i, i == mode);
        showConnect();
    }

    // Builds one line of the list. All three forms of the start are 48 columns wide for usual
    // numbers (6 + 1 + 7 + 1 + 33 with offset and scale), so the arrows line up. The order of the
    // numbers follows the title "Offset Scaling Source".
    std::string rowOf(const channel_item_strct &connection) const
    {
        const vn_ChnFormula &formula = connection.formula;
        const std::string source = vn_chnShortText(formula, formula.source(), showsFormulas ? 48 : 33);
        const char kind = vn_chnIsChannel(vn_chnTarget(connection)) ? 'O'
                          : vn_chnReads(connection, {-1, -1})       ? 'I'
                                                                    : ' ';
        char start[80], row[160];
        float factor = 1, shift = 0;
        if (showsFormulas)
            snprintf(start, sizeof start, "%-48.48s", source.c_str());
        else if (vn_chnScaling(connection, &factor, &shift))
            snprintf(start, sizeof start, "%-6.2f %-7.2f %-33.33s", shift, factor, source.c_str());
        else
            snprintf(start, sizeof start, "%-48.48s", "EXPRESSION...");
        // A connection that is switched on but invalid shows "off", so this column can differ from
        // the ON item, which shows the active flag alone.
        snprintf(row, sizeof row, "%s ->%c %-29.29s %-3.3s", start, kind,
                 vn_chnShortText(formula, formula.target(), 29).c_str(),
                 connection.active && connection.valid ? "on" : "off");
        return row;
    }

    // Takes indexes in the setup, not rows, so a selection survives even if the rows change.
    // Validates first, because rowOf() shows the result.
    void showConnections(const std::vector<int> &marked)
    {
        vn_chnValidate(setup);
        shown.clear();
        std::vector<std::string> rows;
        for (int i = 0; i < int(setup.items.size()); ++i) {
            const channel_item_strct &connection = setup.items[size_t(i)];
            // Connections that drive a channel are listed for every object, and those that drive a
            // setting of the scene only for a camera. The others must drive this very node, so
            // without an object only the first kind remains.
            if (vn_chnIsChannel(vn_chnTarget(connection)) ||
                (vn_chnDrivesSetting(connection) ? isCamera(node)
                                                 : node && vn_chnDrivenNode(connection) == node)) {
                shown.push_back(i);
                rows.push_back(rowOf(connection));
            }
        }
        VN_setItemTitle(dialog, TITLE, showsFormulas ? "Source" : "Offset Scaling Source");
        VN_setStateItem(dialog, AS_FORMULAS, showsFormulas);
        connectionRows.set(std::move(rows));
        // Needs the new "shown", so it must follow the loop that fills it.
        connectionRows.mark([&](int row) { return std::ranges::count(marked, shown[size_t(row)]) > 0; });
        showFields();
    }

    // Translates the selected rows by the current "shown". Call it before an edit changes the
    // setup, or the indexes may mean other connections.
    std::vector<int> chosenRows() const // indexes in the setup
    {
        std::vector<int> indexes;
        for (const int row : selected(CONNECTIONS))
            indexes.push_back(shown[size_t(row)]);
        return indexes;
    }

    // Shows a number if it is the same for all selected connections, else an empty field.
    void showNumber(int item, const std::set<float> &values)
    {
        // A set holds equal numbers once: offsets 2 and 2 show as 2, while 2 and 5 give an empty
        // field that can still be edited for both. The item is disabled only if there is no number
        // at all.
        if (values.size() == 1)
            vn_chnShowNumber(dialog, item, *values.begin(), "%1.6f");
        else
            VN_setTexed(dialog, item, "");
        VN_setStateGhost(dialog, item, values.empty());
        // Remembers the text as displayed, at index 0 for the offset and 1 for the scale, so that
        // scale() can tell whether the user changed it.
        shownNumbers[item == SCALE] = vn_chnFirstWord(dialog, item);
    }

    void showFields()
    {
        const std::vector<int> indexes = chosenRows();
        // scale() applies to these connections, even if the selection has changed by then.
        scaled = indexes;
        std::set<float> factors, shifts;
        float factor = 1, shift = 0;
        for (const int index : indexes)
            if (vn_chnScaling(setup.items[size_t(index)], &factor, &shift)) {
                // Connections whose formula is not a plain offset and scale add no number, so they
                // don't empty the fields for the others.
                factors.insert(factor);
                shifts.insert(shift);
            }
        showNumber(OFFSET, shifts);
        showNumber(SCALE, factors);
        for (const int item : {ON, REMOVE})
            VN_setStateGhost(dialog, item, indexes.empty());
        for (const int item : {EDIT, MOVE})
            VN_setStateGhost(dialog, item, indexes.size() != 1);
        // With a mixed selection the state of the last connection counts, as in switchSelected().
        VN_setStateItem(dialog, ON, !indexes.empty() && setup.items[size_t(indexes.back())].active);
        // Each refresh of the fields ends a pending move, so a later click on a target selects it
        // again instead of moving a connection.
        isMoving = false;
    }

    void showConnect()
    {
        // Arrows in the title tell how many ends are selected: three sources and one target give
        // ">> Connect ->". No source is allowed, which makes the formula "T = 0".
        const size_t to = selected(TARGETS).size(), from = selected(SOURCES).size();
        const std::string title = std::string(from == 0   ? ""
                                              : from == 1 ? "-> "
                                                          : ">> ") +
                                  "Connect" +
                                  (to == 0   ? ""
                                   : to == 1 ? " ->"
                                             : " >>");
        VN_setItemTitle(dialog, CONNECT, title.c_str());
        // Several targets with several sources are joined in pairs, so their numbers must be
        // equal. connectSelected() repeats this test.
        VN_setStateGhost(dialog, CONNECT, to == 0 || (to > 1 && from > 1 && to != from));
    }

    // ---- Edits

    void handle(int item, bool isDouble)
    {
        switch (item) {
        case CONNECT:
            return connectSelected();
        case CONNECTIONS:
            showFields();
            // A double click opens the formula, and showEnds() then marks the ends of the edited
            // one.
            if (isDouble)
                edit();
            return showEnds();
        case TARGETS:
            return isMoving ? move() : markDriving();
        case SOURCES:
            return showConnect();
        case OFFSET:
        case SCALE:
            return scale();
        case ON:
            return switchSelected();
        case AS_FORMULAS:
            showsFormulas = !showsFormulas;
            // Only the look of the rows changes, so the selected indexes can be marked again as
            // they are.
            return showConnections(chosenRows());
        case EDIT:
            return edit();
        case REMOVE:
            return remove();
        case MOVE:
            // A second click on MOVE calls the move off. Otherwise the next click in TARGETS ends
            // in move() instead of markDriving().
            isMoving = !isMoving;
            return VN_statusDisplayMessage(isMoving ? "Select a Destination" : "", VN_SEVERITY_MODE);
        default:
            if (item >= FIRST_MODE && item < FIRST_MODE + 3) {
                mode = Mode(item - FIRST_MODE);
                showChoices();
            }
        }
    }

    void connectSelected()
    {
        // With targets T and U and sources A and B, makes "T = A" and "U = B". If only one side
        // has several rows, each target gets the average of all the sources: T alone becomes "T =
        // ( A + B ) / 2".
        const std::vector<int> to = selected(TARGETS), from = selected(SOURCES);
        if (to.size() > 1 && from.size() > 1 && to.size() != from.size())
            return;
        VN_displayStatus("");
        bool replaced = false;
        std::vector<int> made;
        std::vector<std::string> chosenSources;
        for (const int row : from)
            chosenSources.push_back(sources[size_t(row)]);
        for (size_t i = 0; i < to.size(); ++i) {
            const bool inPairs = to.size() > 1 && from.size() > 1;
            const int index = connect(
                setup,
                formulaOf(targets[size_t(to[i])], inPairs ? std::vector{chosenSources[i]} : chosenSources),
                &replaced);
            // Stops at the first invalid formula; the connections made before it remain and are
            // marked below.
            if (index < 0)
                break;
            made.push_back(index);
        }
        if (replaced)
            vn_printMessage(VN_SEVERITY_WARNING, to.size() == 1
                                                     ? "The previous connection has been overwritten"
                                                     : "The previous connections have been overwritten");
        showConnections(made);
    }

    // Selects the connections that drive the selected targets.
    void markDriving()
    {
        const std::vector<int> to = selected(TARGETS);
        // Compares names as text, which works because the list of targets uses the spelling of
        // parsed formulas.
        connectionRows.mark([&](int row) {
            const vn_ChnFormula &formula = setup.items[size_t(shown[size_t(row)])].formula;
            return std::ranges::any_of(to, [&, target = formula.text(formula.target())](int one) {
                return targets[size_t(one)] == target;
            });
        });
        showFields();
        showConnect();
    }

    // If the lists contain neither sources nor targets of the selected connections, changes to the mode that does.
    void followSelection()
    {
        // Notes for each mode whether a selected connection would have its ends listed there. One
        // that drives a parameter without reading a channel fits no mode and changes nothing.
        bool has[3] = {};
        for (const int index : chosenRows()) {
            const channel_item_strct &connection = setup.items[size_t(index)];
            const bool reads = vn_chnReads(connection, {-1, -1});
            if (vn_chnIsChannel(vn_chnTarget(connection)))
                has[reads ? BETWEEN_CHANNELS : FROM_OBJECT] = true;
            else
                has[TO_OBJECT] |= reads;
        }
        // The row is the current mode, and its two entries are the modes to try, in order. In
        // TO_OBJECT, a selected connection from a parameter to a channel leads past
        // BETWEEN_CHANNELS to FROM_OBJECT.
        static constexpr Mode others[3][2] = {
            {BETWEEN_CHANNELS, FROM_OBJECT}, {TO_OBJECT, BETWEEN_CHANNELS}, {TO_OBJECT, FROM_OBJECT}};
        const Mode *other = std::ranges::find_if(others[mode], [&](Mode one) { return has[one]; });
        if (has[mode] || other == std::end(others[mode]))
            return;
        mode = *other;
        showChoices();
    }

    // Selects the targets and sources of the selected connections.
    void showEnds()
    {
        // Must come first, as it may replace both lists, and the marks have to be set on the new
        // rows.
        followSelection();
        const auto isEnd = [this](const std::string &name, bool asTarget) {
            return std::ranges::any_of(chosenRows(), [&](int index) {
                const vn_ChnFormula &formula = setup.items[size_t(index)].formula;
                if (asTarget)
                    return formula.text(formula.target()) == name;
                bool found = false;
                vn_expEachLeaf(formula.source(), [&](VN_ExpNopNode *leaf) {
                    // The text of a formula is made from tree nodes, so each leaf is wrapped in a
                    // temporary node to get its name. A source such as "( A + B ) / 2" marks both
                    // A and B this way.
                    expr_node node = {VN_EXPNODE_LEAF, nullptr, leaf, nullptr};
                    found = found || formula.text(&node) == name;
                });
                return found;
            });
        };
        targetRows.mark([&](int row) { return isEnd(targets[size_t(row)], true); });
        sourceRows.mark([&](int row) { return isEnd(sources[size_t(row)], false); });
        showConnect();
    }

    // Applies the work to the given connections, then marks those selected now, which may be
    // others when scale() calls it. The work must not add or remove items, since the indexes would
    // shift.
    template <class Change>
    void change(const std::vector<int> &indexes, Change work)
    {
        for (const int index : indexes)
            work(setup.items[size_t(index)]);
        showConnections(chosenRows());
    }

    void switchSelected()
    {
        const std::vector<int> indexes = chosenRows();
        // All selected connections get the same state, the opposite of the last one. If the last
        // is off, all are switched on, even those that already were.
        const bool on = !indexes.empty() && !setup.items[size_t(indexes.back())].active;
        change(indexes, [=](channel_item_strct &connection) { connection.active = on; });
    }

    // Applies offset and scale. A field that is empty or unchanged keeps the number of each connection. The connections
    // are those whose numbers were shown, since the click that left the field may have selected others.
    void scale()
    {
        const std::string shift = vn_chnFirstWord(dialog, OFFSET), factor = vn_chnFirstWord(dialog, SCALE);
        const float newShift = VN_getTexedFloat(dialog, OFFSET), newFactor = VN_getTexedFloat(dialog, SCALE);
        const std::string shownShift = shownNumbers[0], shownFactor = shownNumbers[1];
        // Compares texts, not numbers, because the field shows only six decimals; writing back an
        // untouched one would round the stored value. For offsets 1 and 2 with an empty field and
        // a new scale of 3, both scales become 3 and the offsets stay.
        change(std::vector<int>(scaled), [&](channel_item_strct &connection) {
            float formerFactor = 1, formerShift = 0;
            if (vn_chnScaling(connection, &formerFactor, &formerShift))
                vn_chnSetScaling(&connection,
                                 factor.empty() || factor == shownFactor ? formerFactor : newFactor,
                                 shift.empty() || shift == shownShift ? formerShift : newShift);
        });
    }

    void edit()
    {
        const std::vector<int> indexes = chosenRows();
        if (indexes.size() != 1)
            return;
        vn_ChnFormula &formula = setup.items[size_t(indexes[0])].formula;
        VN_Expression *edited = formula.get();
        // The formula is replaced only if the dialog returned a different expression from the one
        // it already holds.
        if (VN_expressDialogBox(VN_EXPRDIALOG_CHANNEL, &edited) && edited != formula.get())
            formula = vn_ChnFormula(edited);
        showConnections(indexes);
    }

    void remove()
    {
        std::vector<int> indexes = chosenRows();
        // Erases from the back, so that the remaining indexes stay right: for 1 and 4, erasing 1
        // first would move the other to 3. This needs the indexes in rising order.
        for (; !indexes.empty(); indexes.pop_back())
            setup.items.erase(setup.items.begin() + indexes.back());
        showConnections({});
    }

    // Moves the connection to the clicked target. With Shift, copies it there.
    void move()
    {
        const std::vector<int> indexes = chosenRows(), to = selected(TARGETS);
        if (indexes.size() != 1)
            return;
        int index = indexes[0];
        // A copy of the whole connection, so calibration and active state go along to the new
        // target.
        channel_item_strct moved = setup.items[size_t(index)];
        const std::string own = moved.formula.text(moved.formula.target());
        // The list allows several selected rows, and the present target may still be among them,
        // so the first different one is taken. If there is none, the move stays pending.
        const auto other = std::ranges::find_if(to, [&](int row) { return targets[size_t(row)] != own; });
        if (other == to.end())
            return;
        VN_displayStatus("");
        moved.formula = vn_ChnFormula(
            vn_chnParse(targets[size_t(*other)] + " = " + moved.formula.text(moved.formula.source())));
        // Nothing was changed yet, so an invalid formula only ends the move.
        if (!moved.formula.get())
            return showFields();

        // Looked up before the moved connection is stored, which would otherwise be found itself.
        // It is kept as an index, because adding the copy may relocate the items.
        const channel_item_strct *former = vn_chnFindConnection(setup, vn_chnTarget(moved));
        const int overwritten = former ? int(former - setup.items.data()) : -1;
        if (vn_shiftHeld()) {
            index = int(setup.items.size());
            setup.items.push_back(std::move(moved));
        } else {
            setup.items[size_t(index)] = std::move(moved);
        }
        if (overwritten >= 0) {
            setup.items.erase(setup.items.begin() + overwritten);
            // Erasing an earlier item moves the later ones down by one. If the moved connection is
            // at 5 and item 2 goes, it is now at 4; if item 7 goes, it stays at 5.
            index -= overwritten < index;
            vn_printMessage(VN_SEVERITY_WARNING, "The previous connection has been overwritten");
        }
        showConnections({index});
        showEnds();
    }

    __VN_Dialog *const dialog;
    // The live setup, not a copy, so each edit takes effect at once.
    _vn_Chns &setup;
    __VN_GrafNode *const node;
    const std::vector<std::string> parameters;
    std::vector<std::string> targets, sources;
    std::vector<int> shown;      // indexes in the setup, by rows
    std::vector<int> scaled;     // indexes of the connections whose offset and scale are shown
    std::string shownNumbers[2]; // offset, scale
    vn_TextRows connectionRows, targetRows, sourceRows;
    bool isMoving = false; // the next click on a target is the destination
};
} // namespace

// Pass a null node to edit without an object, and a negative "first" if no particular connection
// should be marked. Since the dialog works on the live setup, a copy is taken beforehand and put
// back on cancel, together with the mode. The choice to show formulas is kept even then.
void vn_chnEditConnections(__VN_GrafNode *node, int first)
{
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return;
    vn_chnValidate(*vn_vantChn);
    const _vn_Chns former = *vn_vantChn;
    const Mode formerMode = mode;
    if (!ConnectionDialog(dialog, *vn_vantChn, node).run(first)) {
        *vn_vantChn = former;
        mode = formerMode;
    }
    VN_displayStatus("");
    VN_dialogClose(dialog);
}

// Opens the dialog even if no object or more than one is selected. After the warning it has no
// object, so it offers channels only.
void VN_dialogChnItemSetup()
{
    VN_chnInitialisation();
    const std::vector<__VN_GrafNode *> selected = vn_chnSelectedObjects();
    if (selected.size() != 1)
        vn_printMessage(VN_SEVERITY_WARNING,
                        selected.empty() ? "An object must be selected." : "More than one object selected");
    vn_chnEditConnections(selected.size() == 1 ? selected[0] : nullptr);
}
