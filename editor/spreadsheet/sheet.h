#pragma once

#include <array>
#include <vector>

#include "core/database/elemdict.h"
#include "core/database/spreadsheet.h"
#include "editor/ui/spreadsheet.h"

struct __VN_GrafNode;
struct __VN_Model;
struct VN_Attribute;
struct VN_AttributeValue;

// What a query has found: elements, under each of them those of the subqueries
struct vn_SprdFound {
    VN_ElemIdentity id;
    std::vector<std::vector<vn_SprdFound>> lists; // one for each subquery
};

std::vector<vn_SprdFound> vn_sprdRun(VN_ElemDict *dict, const __VN_SprdSetupGroup &root); // sorted

// The table of a view. Its cells are attributes of elements
struct __VN_StructSpdsheet final : vn_Sheet {
    explicit __VN_StructSpdsheet(__VN_Grafport *view);

    void build(const __VN_SprdSetupGroup &root, const std::vector<vn_SprdFound> &found);
    void refresh(bool onlySelected);                            // reads the attributes again
    void apply(const std::vector<vn_CellEdit> &edits) override; // in one step of the history

    VN_ElemIdentity &elemOf(vn_CellPlace place)
    {
        return elems[size_t(place.row) * columns.size() + place.column];
    }
    __VN_GrafNode *nodeOf(vn_CellPlace place); // null: none, or the element is gone

    int nbFound = 0; // by the main query
    int changes = 0; // of the scene, when the query ran

  protected:
    bool maySelect(vn_CellPlace place) override;
    bool editsItself(vn_CellPlace place) override;
    void tellAbout(vn_CellPlace place) override;
    void highlight() override;
    void pick(vn_SheetPart part, vn_CellPlace place, int button, bool first) override;

  private:
    struct Column {
        VN_AttGrpIndex field;
        const VN_Attribute *attribute; // null: a gap
        int query;                     // counts them
        bool global;                   // of a rotation or translation: in the world
        int first;                     // the column that shows the same attribute first
    };
    void addColumns(const __VN_SprdSetupGroup &group, const std::string &path, bool nested);
    void fill(const __VN_SprdSetupGroup &group, const std::vector<vn_SprdFound> &found, int row, int column);
    bool read(vn_CellPlace place, VN_AttributeValue *value);
    void show(vn_CellPlace place, const VN_AttributeValue &value);
    bool isEditable(vn_CellPlace place);
    bool write(const vn_CellEdit &edit);
    bool setKeyTime(const vn_CellEdit &edit);
    void transformModels(vn_CellPlace place);

    __VN_Grafport *view;
    std::vector<Column> fields;         // parallel to the columns
    std::vector<VN_ElemIdentity> elems; // parallel to the cells; index -1 none
    int nbQueries = 0;
    vn_CellPlace picked = {-1, -1}; // last, of a drag
};

// What the user wants of the models in the selected cells
struct vn_SprdTransform {
    VN_Vector values = {}; // rotations in radians
    std::array<bool, 3> typed = {true, true, true}; // the others stay as each model has them
    bool adds = false;                              // to what each model has
    bool local = true, node = true, centre = false;
};

// kind: VN_ATTR_MODEL_SCALING, ROTATION or TRANSLATION; component: the one that is typed first, 0 X; the first model is the
// one clicked at. False: given up
bool vn_sprdAskTransform(int kind, int component, const std::vector<__VN_Model *> &models,
                         vn_SprdTransform *wanted);
void vn_sprdTransform(int kind, const std::vector<__VN_Model *> &models, const vn_SprdTransform &wanted);

void vn_sprdEdited(__VN_Grafport *view); // the scene follows the view's cells, as its setup asks
void vn_sprdShowSelection();             // after a change of the scene's selection
