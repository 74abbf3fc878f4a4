/*
 * Shows the results of queries as a grid of cells and brings edits and clicks back to the
 * elements. build() makes the columns from the setup and notes for each cell which element it
 * belongs to; refresh() then reads the values through these identities. Columns and fields run in
 * parallel, as do cells and elems, so each pair must grow together. Elements are looked up again
 * at each use, because they can disappear while the sheet is open. Edits arrive in apply() or, for
 * transformations, in handleEdit(), and pick() passes clicks on to the selection of the scene.
 */
#include "editor/spreadsheet/sheet.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <set>
#include <utility>

#include "core/anim/attribute_value.h"
#include "core/anim/dopesheet.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/relation_types.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/system/manipulation.h"
#include "editor/info_dialog.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

__VN_StructSpdsheet::__VN_StructSpdsheet(__VN_Grafport *view) : vn_Sheet(view), view(view) {}

// ---- Columns

static vn_CellKind kindOf(const VN_Attribute &attribute)
{
    // Enumerations and all types not named here become text. write() accepts text for strings and
    // enumerations and refuses it for the rest.
    switch (attribute.type) {
    case VN_TYP_FLOAT:
    case VN_TYP_DOUBLE:
    case VN_TYP_COORD:
        return vn_CellKind::FLOAT;
    case VN_TYP_BOOLEAN:
        return vn_CellKind::CHECK;
    case VN_TYP_INTEGER:
    case VN_TYP_SHORT:
        return vn_CellKind::INTEGER;
    case VN_TYP_COLOR:
        return vn_CellKind::COLOUR;
    default:
        return vn_CellKind::TEXT;
    }
}

// Returns whether the control panel shows this rotation or translation in world space; the cells do the same.
static bool isGlobal(const VN_Attribute &attribute)
{
    // addColumns() asks this once and keeps the answer with the column, so a later change of the
    // mode shows up only after the next build().
    return attribute.type == VN_TYP_COORD &&
           ((attribute.id == VN_ATTR_MODEL_ROTATION && VN_glbManip.rotateMode == VN_MANIP_GBL) ||
            (attribute.id == VN_ATTR_MODEL_TRANSLATION && VN_glbManip.translateMode == VN_MANIP_GBL));
}

// Gives an empty text if the component is out of range or has no name.
static std::string componentName(const VN_Attribute &attribute, int component)
{
    const bool known =
        component >= 0 && component < attribute.nbFcvs && attribute.fcvNames && attribute.fcvNames[component];
    return known ? attribute.fcvNames[component] : "";
}

// path: number of a subquery, such as "1.2.". nested: the headings also name the query
void __VN_StructSpdsheet::addColumns(const __VN_SprdSetupGroup &group, const std::string &path, bool nested)
{
    // Queries are numbered in the order of their columns, each before its subqueries. pick() uses
    // the number to tell whether two columns show the same elements.
    const int query = nbQueries++;
    const auto add = [&](const VN_SprdField &field, const VN_Attribute *attribute, bool global) {
        // Finds the first column with the same attribute. If there is none, the search ends at the
        // size of the vector, which is the index the new entry is about to get. Attributes A, B, A
        // thus give 0, 1, 0, and apply() can recognise repeated values.
        int first = 0;
        while (first < int(fields.size()) &&
               !(fields[size_t(first)].attribute &&
                 VN_attdictCompareGrpIndex(&fields[size_t(first)].field, &field.attribute)))
            ++first;
        fields.push_back({field.attribute, attribute, query, global, first});
    };
    for (const VN_SprdField &field : group.fields) {
        const VN_Attribute *attribute = VN_attdictAttributeGetByIndex(&VN_ATD, &field.attribute);
        if (!attribute) {
            // An unknown attribute still gets an empty column, because columnsOf() and fill()
            // count the fields of the setup.
            columns.push_back({});
            add(field, /*attribute=*/nullptr, /*global=*/false);
            continue;
        }
        const bool global = isGlobal(*attribute);
        vn_SheetColumn column;
        // Gives a heading such as "1.2.Lights(F)", where the letter is the direction of the
        // relation. The main query has no relation and gets no letter.
        if (nested)
            column.heading.push_back(path + group.name +
                                     (group.relation < 0 ? ""
                                      : group.forward    ? "(F)"
                                                         : "(B)"));
        column.heading.push_back(attribute->name);
        column.heading.push_back((global ? "G." : "") + componentName(*attribute, field.attribute.component));
        column.kind = kindOf(*attribute);
        column.letters = std::clamp(field.width, 1, 200);
        columns.push_back(column);
        add(field, attribute, global);
    }
    for (size_t i = 0; i < group.subs.size(); ++i) {
        // An empty column separates each subquery from what is to its left. It is the 1 that
        // columnsOf() and fill() add, so the three must be changed together.
        columns.push_back({});
        add({}, /*attribute=*/nullptr, /*global=*/false);
        addColumns(group.subs[i], path + std::to_string(i + 1) + ".", /*nested=*/true);
    }
}

// ---- Rows

static int rowsOf(const std::vector<vn_SprdFound> &results);

// The lists of an element lie below each other, so their heights add up: 2 and 3 results without
// subqueries take 5 rows. An element that has found nothing still needs one row for itself.
static int rowsOf(const vn_SprdFound &result)
{
    int rows = 0;
    for (const auto &list : result.lists)
        rows += rowsOf(list);
    return std::max(rows, 1);
}

static int rowsOf(const std::vector<vn_SprdFound> &results)
{
    int rows = 0;
    for (const vn_SprdFound &each : results)
        rows += rowsOf(each);
    return rows;
}

// Must give the number of columns that addColumns() makes. A query with 3 fields and a subquery
// with 2 has 3 + 1 + 2 = 6.
static int columnsOf(const __VN_SprdSetupGroup &group)
{
    int count = int(group.fields.size());
    for (const __VN_SprdSetupGroup &sub : group.subs)
        count += 1 + columnsOf(sub);
    return count;
}

// Puts the results of subqueries to the right of their element, one list below the other. The element's own values are
// repeated in all these rows.
void __VN_StructSpdsheet::fill(const __VN_SprdSetupGroup &group, const std::vector<vn_SprdFound> &results,
                               int row, int column)
{
    const int nbFields = int(group.fields.size());
    for (const vn_SprdFound &each : results) {
        const int rows = rowsOf(each);
        for (int r = row; r < row + rows; ++r)
            for (int c = column; c < column + nbFields; ++c)
                elemOf({r, c}) = each.id;

        // Each list starts below the previous one and to its right. For an element at row 0 and
        // column 0 with 2 fields, a first subquery with 2 fields and 3 rows starts at column 3,
        // and the second one at row 3 and column 6.
        int subRow = row, subColumn = column + nbFields;
        for (size_t i = 0; i < group.subs.size(); ++i) {
            fill(group.subs[i], each.lists[i], subRow, subColumn + 1);
            subRow += rowsOf(each.lists[i]);
            subColumn += 1 + columnsOf(group.subs[i]);
        }
        row += rows;
    }
}

void __VN_StructSpdsheet::build(const __VN_SprdSetupGroup &root, const std::vector<vn_SprdFound> &results)
{
    // The selection refers to positions in the old grid, so it is dropped before the grid is
    // replaced.
    deselectAll();
    columns.clear();
    fields.clear();
    nbQueries = 0;
    addColumns(root, "", !root.subs.empty());
    nbFound = int(results.size());
    // Without columns there are no rows either, whatever was found, so no row lacks a first cell.
    nbRows = columns.empty() ? 0 : rowsOf(results);
    cells.assign(size_t(nbRows) * columns.size(), {});
    // Cells that fill() doesn't reach keep the element number -1, for which liveElem() returns
    // null.
    elems.assign(cells.size(), {-1, -1, -1, nullptr});
    fill(root, results);

    // A row takes the colour of the element in its first column, limited to the range of the
    // palette. Rows without a node keep colour 0.
    rowColours.assign(size_t(nbRows), 0);
    for (int row = 0; row < nbRows; ++row)
        if (const __VN_GrafNode *node = nodeOf({row, 0}))
            rowColours[size_t(row)] =
                std::clamp((node->colour & VN_unselectWM) - VN_colorFirst, 0, VN_colorNB - 1);
    refresh(/*onlySelected=*/false);
    // Comes last, when the cells have their texts.
    measure();
}

// ---- Values

static __VN_Elem *liveElem(const VN_ElemIdentity &id)
{
    // Goes by chapter and number and not by the stored pointer, which may be out of date.
    return id.elem < 0 ? nullptr : vn_elemdictLiveElem(vn_currentDict(), id.chapter, id.elem);
}

// Null if the sheet is empty, the cell has no element, the element is gone or it isn't in the
// scene.
__VN_GrafNode *__VN_StructSpdsheet::nodeOf(vn_CellPosition position)
{
    const __VN_Elem *elem = columns.empty() || !nbRows ? nullptr : liveElem(elemOf(position));
    return elem ? elem->grafNode : nullptr;
}

bool __VN_StructSpdsheet::read(vn_CellPosition position, VN_AttributeValue *value)
{
    Column &column = fields[size_t(position.column)];
    VN_ElemIdentity &id = elemOf(position);
    // Also renews the pointer in the stored identity, on which the calls that follow for this cell
    // depend, such as those in isEditable() and write().
    if (!column.attribute || !(id.ptr = liveElem(id)))
        return false;
    *value = {};
    // For coordinates the value is also an input: it tells in which space the answer is wanted,
    // the one that the heading announces.
    if (column.attribute->type == VN_TYP_COORD) {
        value->type = VN_TYP_COORD;
        value->value.coord.system = column.global;
    }
    return VN_edElementAttValueGet(&id, &column.field, value) != 0;
}

// Goes by the type of the value and not by the kind of the column. Strings, enumerations and
// characters set the text, the others the number.
void __VN_StructSpdsheet::show(vn_CellPosition position, const VN_AttributeValue &value)
{
    vn_SheetCell &shown = cell(position);
    const bool isText = columns[size_t(position.column)].kind == vn_CellKind::TEXT;
    switch (value.type) {
    case VN_TYP_STRING:
        shown.text = value.value.s ? value.value.s : "";
        return;
    case VN_TYP_ENUMERATED: {
        const char *code = VN_enmdictEnumCodeGetByValue(&VN_EVD, value.value.pair[0], value.value.pair[1]);
        shown.text = code ? code : "";
        return;
    }
    case VN_TYP_COLOR:
        // Keeps the lower 16 bits, so that the number can't be negative: -1 would become 65535.
        shown.number = uint16_t(value.value.i);
        return;
    case VN_TYP_SHORT:
        shown.number = value.value.h;
        break;
    case VN_TYP_CHAR:
        shown.text = char(value.value.c);
        return;
    case VN_TYP_DOUBLE:
        shown.number = value.value.d;
        break;
    default:
        shown.number = VN_getAttrValInDouble(&value);
    }
    // A number in a text column would stay invisible, so it is written out as well.
    if (isText)
        shown.text = std::to_string(shown.number);
}

// Expects a column with an attribute; refresh() asks only after read() has succeeded, which
// guarantees it.
bool __VN_StructSpdsheet::isEditable(vn_CellPosition position)
{
    const Column &column = fields[size_t(position.column)];
    VN_ElemIdentity &id = elemOf(position);
    const __VN_Elem *elem = liveElem(id);
    if (!elem || !(column.attribute->access & VN_ACCESS_WRITE) || column.attribute->type == VN_TYP_COLOR)
        return false;
    if (column.attribute->type == VN_TYP_COORD) {
        VN_TransfoRefMode ref;
        VN_TransfoHierMode hierarchy;
        VN_TransfoManipMode manipulation;
        __VN_Model *model = vn_modelOf(elem);
        // A transformation can be edited only on a model, and only if its modes can't be queried
        // with success: a result of 0 means editable.
        return model &&
               !VN_modelTransfoModesGet(model, column.attribute->id, &ref, &hierarchy, &manipulation);
    }

    const int component = column.field.component;
    const bool known = component >= 0 && component < column.attribute->nbFcvs;
    const int type = known ? column.attribute->fcvIds[component] : 0;
    // A prefix has a check of its own, and the name of a shared element is fixed. An unknown
    // component has type 0 and falls under neither rule unless one of them has that number.
    return type == VN_FCV_ELEMENT_PREFIX ? VN_edCheckPrefixEditable(&id) != 0
           : type == VN_FCV_ELEMENT_NAME ? !elem->shared
                                         : true;
}

// Reads the values again, of all cells or of the selected ones. A cell that can't be read becomes
// invalid and keeps its old content, so valid must be tested before the content is used.
void __VN_StructSpdsheet::refresh(bool onlySelected)
{
    for (int row = 0; row < nbRows; ++row)
        for (int column = 0; column < int(columns.size()); ++column) {
            const vn_CellPosition position = {row, column};
            VN_AttributeValue value;
            if (onlySelected && !cell(position).selected)
                continue;
            cell(position).valid = read(position, &value);
            if (!cell(position).valid)
                continue;
            show(position, value);
            cell(position).editable = isEditable(position);
        }
    noteSelection();
}

// Marks the cells whose element is selected in the scene, so an element that appears in several
// rows is marked in all of them.
void __VN_StructSpdsheet::highlight()
{
    for (int row = 0; row < nbRows; ++row)
        for (int column = 0; column < int(columns.size()); ++column) {
            const __VN_GrafNode *node = nodeOf({row, column});
            cell({row, column}).highlighted = node && node->selected != VN_SELECTED_NOT;
        }
}

// ---- Edits

// Cells can be edited together if they have the same kind of value, the same transformation or the same text attribute.
bool __VN_StructSpdsheet::maySelect(vn_CellPosition position)
{
    // The first selected cell decides for all later ones. Columns without an attribute can't join
    // a selection.
    if (selection().empty())
        return true;
    const Column &first = fields[size_t(selection().front().column)], &own = fields[size_t(position.column)];
    if (!first.attribute || !own.attribute || first.attribute->type != own.attribute->type)
        return false;
    // The component doesn't matter here: X and Z of a translation go together, a translation and a
    // rotation don't.
    if (first.attribute->type == VN_TYP_COORD)
        return first.attribute->id == own.attribute->id;
    return first.attribute->type != VN_TYP_STRING || VN_attdictCompareGrpIndex(&first.field, &own.field);
}

// null: the element isn't a key
static fcurve *curveOfKey(const VN_ElemIdentity &id)
{
    const __VN_Elem *elem = id.chapter == chapters::animation && id.sub >= 0 ? liveElem(id) : nullptr;
    fcurve *curve = elem && elem->hierLevel > 0 ? vn_curveOf(elem) : nullptr;
    // The curve may have lost keys since the sheet was built, so the number is checked against the
    // present count.
    return curve && id.sub < curve->nbKeys ? curve : nullptr;
}

// Returns false if the value can't be read, converted or set. The reading comes first because it
// renews the element's pointer and supplies the type of the value and, for enumerations, the
// number of the enumeration.
bool __VN_StructSpdsheet::write(const vn_CellEdit &edit)
{
    Column &column = fields[size_t(edit.position.column)];
    VN_AttributeValue value;
    if (!read(edit.position, &value))
        return false;

    switch (columns[size_t(edit.position.column)].kind) {
    case vn_CellKind::TEXT:
        if (value.type == VN_TYP_STRING) {
            // The value borrows the text of the edit, which therefore has to outlive the call that
            // sets it.
            value.value.s = edit.text.c_str();
        } else if (value.type == VN_TYP_ENUMERATED) {
            const VN_EnumVal *wanted =
                VN_enmdictEnumValGetByCode(&VN_EVD, value.value.pair[0], edit.text.c_str());
            // An unknown code is refused before the history is touched.
            if (!wanted)
                return false;
            value.value.pair[1] = wanted->id;
        } else {
            return false;
        }
        break;
    case vn_CellKind::CHECK:
        value = {VN_TYP_BOOLEAN, {}};
        value.value.h = int16_t(edit.number != 0);
        break;
    case vn_CellKind::INTEGER:
        value = {VN_TYP_INTEGER, {}};
        // Converting a number that doesn't fit is undefined, so it is limited first: 3e9 becomes
        // 2147483647.
        value.value.i = int32_t(std::clamp(edit.number, -2147483648.0, 2147483647.0));
        break;
    case vn_CellKind::FLOAT:
        value = {VN_TYP_FLOAT, {}};
        value.value.f = float(edit.number);
        break;
    case vn_CellKind::COLOUR:
        return false;
    }
    VN_ElemIdentity &id = elemOf(edit.position);
    // The old state must be saved before the value is set. Keys are left out of this.
    if (!curveOfKey(id))
        VN_sprdSaveHistory(&id, &column.field);
    if (!VN_edElementAttValueSet(&id, &column.field, &value))
        return false;
    if (column.attribute->type == VN_TYP_COORD && id.chapter == chapters::models)
        VN_invKinGoalInvalidate(vn_modelOf(liveElem(id))); // held chains follow it
    return true;
}

// Sets the time of a key. Keys are numbered in the order of their times, so the curve is sorted only after all edits.
// Returns false if the cell doesn't show a time.
bool __VN_StructSpdsheet::setKeyTime(const vn_CellEdit &edit)
{
    const VN_ElemIdentity &id = elemOf(edit.position);
    fcurve *curve = curveOfKey(id);
    const Column &column = fields[size_t(edit.position.column)];
    const int type = curve && column.attribute ? column.attribute->fcvIds[column.field.component] : 0;
    if (type != VN_FCV_KEY_TIME && type != VN_FCV_KEY_FRAME)
        return false;
    // Frames are rounded to an int, which this limit still fits: 12.6 becomes frame 13, and 5e9
    // becomes 1e9.
    constexpr double MOST = 1e9; // frames
    curve->keys[id.sub].time = type == VN_FCV_KEY_TIME
                                   ? float(edit.number)
                                   : VN_frameToSec(int(std::lround(std::clamp(edit.number, -MOST, MOST))));
    return true;
}

// Carries out the edits as one step of the history. Each curve is sorted once at the end, and its
// range of values is computed after that.
void __VN_StructSpdsheet::apply(const std::vector<vn_CellEdit> &edits)
{
    std::set<std::array<int, 4>> edited; // an element can be in several rows
    std::set<fcurve *> curves;           // with changed keys
    const int opened = VN_historyOpenCluster();
    for (const vn_CellEdit &edit : edits) {
        const VN_ElemIdentity &id = elemOf(edit.position);
        // The same value can be edited through several cells. The set knows it by element, part
        // and first column of the attribute, so the first edit counts and the others are skipped.
        if (!edited.insert({id.chapter, id.elem, id.sub, fields[size_t(edit.position.column)].first}).second)
            continue;
        // Noted for every edited key and not just for changed times, since a new value can change
        // the range of the curve too.
        if (fcurve *curve = curveOfKey(id))
            curves.insert(curve);
        if (!setKeyTime(edit))
            write(edit);
    }
    for (fcurve *curve : curves) {
        VN_fcurveSortKeys(curve);
        VN_fcvMinMaxValue(curve);
        vn_fcurveSetChanged(curve);
    }
    if (!curves.empty())
        vn_dopeRequest(VN_DOPE_NEW_KEYS);
    // The cluster is closed only if it was opened here; otherwise it belongs to a caller.
    if (opened)
        VN_historyCloseCluster();
    vn_sprdEdited(view);
}

void __VN_StructSpdsheet::tellAbout(vn_CellPosition position)
{
    __VN_GrafNode *node = nodeOf(position);
    if (!node)
        return;
    VN_dialogGrafNodeInfo(node); // can change values that are shown here
    refresh(/*onlySelected=*/false);
    draw(/*front=*/true);
}

// Takes over cells with transformations, which are edited in a dialog. For these it returns true
// even if the user cancels or no model is found; false leaves the edit to the sheet.
bool __VN_StructSpdsheet::handleEdit(vn_CellPosition position)
{
    const Column &column = fields[size_t(position.column)];
    if (!column.attribute || column.attribute->type != VN_TYP_COORD)
        return false;

    // The dialog shows the values of the first model, so the clicked one comes first.
    std::vector<__VN_Model *> models;
    const auto add = [&](vn_CellPosition each) {
        const __VN_Elem *elem = liveElem(elemOf(each));
        __VN_Model *model = vn_modelOf(elem);
        // A model can be in several selected cells but must be transformed only once.
        if (model && std::find(models.begin(), models.end(), model) == models.end())
            models.push_back(model);
    };
    add(position);
    for (const vn_CellPosition each : selection())
        add(each);
    vn_SprdTransform wanted;
    // The dialog starts in the space in which the column shows its values.
    wanted.local = !column.global;
    if (!models.empty() &&
        vn_sprdAskTransform(column.attribute->id, column.field.component, models, &wanted)) {
        vn_sprdTransform(column.attribute->id, models, wanted);
        vn_sprdEdited(view);
    }
    return true;
}

// ---- Selecting in the scene

// Selects the elements of the clicked cell, row or column. If only one object can be selected, only the last one is.
void __VN_StructSpdsheet::pick(vn_SheetPart part, vn_CellPosition position, int button, bool first)
{
    VN_GrafList *list = vn_currentGrafList();
    if (!list)
        return;
    const VN_SelectMode mode = button == gl::RIGHTMOUSE    ? VN_WHOLE_TREE
                               : button == gl::MIDDLEMOUSE ? VN_WHOLE_BRANCH
                                                           : VN_ONLY_NODE;
    // Remembers the position even if nothing gets selected below, so the next call compares with
    // this one. After the first call of a series, cells that lead to the same element are skipped.
    const vn_CellPosition last = std::exchange(picked, position);
    std::vector<__VN_GrafNode *> nodes;
    const auto add = [&](vn_CellPosition each) {
        __VN_GrafNode *node = nodeOf(each);
        // Each node is listed once, because toggling it a second time would undo the first.
        if (node && std::find(nodes.begin(), nodes.end(), node) == nodes.end())
            nodes.push_back(node);
    };
    if (part == vn_SheetPart::ROW_NUMBERS) {
        for (int column = 0; column < int(columns.size()); ++column)
            add({position.row, column});
    } else if (part == vn_SheetPart::HEADINGS) {
        const int query = fields[size_t(position.column)].query;
        // Separating columns and unknown attributes have no elements to select.
        if (!fields[size_t(position.column)].attribute ||
            (!first && query == fields[size_t(last.column)].query))
            return; // the column shows the same elements
        // Covers the rows of all elements, including those repeated beside the results of
        // subqueries.
        for (int row = 0; row < nbRows; ++row)
            add({row, position.column});
    } else if (first || nodeOf(position) != nodeOf(last)) {
        add(position);
    }
    // The last node is the one that remains if the list allows a single selection.
    if (!list->multiSelect && nodes.size() > 1)
        nodes = {nodes.back()};
    for (__VN_GrafNode *node : nodes)
        VN_toggleGrafnode(list, node, mode);
    if (!nodes.empty())
        vn_refreshForStep(VN_REFRESH_ALL | VN_REFRESH_GHOSTED);
}
