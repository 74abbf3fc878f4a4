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

// A result of a query: an element, and what the subqueries have found for it
struct vn_SprdFound {
    VN_ElemIdentity id;
    std::vector<std::vector<vn_SprdFound>> lists; // one list for each subquery
};

std::vector<vn_SprdFound> vn_sprdRun(VN_ElemDict *dict, const __VN_SprdSetupGroup &root); // sorted

// The table of a spreadsheet view. Each cell shows an attribute of an element.
struct __VN_StructSpdsheet final : vn_Sheet {
    explicit __VN_StructSpdsheet(__VN_Grafport *view);

    void build(const __VN_SprdSetupGroup &root, const std::vector<vn_SprdFound> &results);
    void refresh(bool onlySelected);                            // reads the attributes again
    void apply(const std::vector<vn_CellEdit> &edits) override; // as one undo step

    VN_ElemIdentity &elemOf(vn_CellPosition position)
    {
        return elems[size_t(position.row) * columns.size() + position.column];
    }
    __VN_GrafNode *nodeOf(vn_CellPosition position); // null: there is none, or the element was deleted

    int nbFound = 0; // by the main query
    int changes = 0; // VN_ElemDict::changes when the query ran

  protected:
    bool maySelect(vn_CellPosition position) override;
    bool handleEdit(vn_CellPosition position) override;
    void tellAbout(vn_CellPosition position) override;
    void highlight() override;
    void pick(vn_SheetPart part, vn_CellPosition position, int button, bool first) override;

  private:
    struct Column {
        VN_AttGrpIndex field;
        const VN_Attribute *attribute; // null: an empty column as a gap
        int query;                     // number of the query
        bool global;                   // shows a rotation or translation in world space
        int first;                     // the first column with the same attribute
    };
    void addColumns(const __VN_SprdSetupGroup &group, const std::string &path, bool nested);
    void fill(const __VN_SprdSetupGroup &group, const std::vector<vn_SprdFound> &results, int row = 0,
              int column = 0);
    bool read(vn_CellPosition position, VN_AttributeValue *value);
    void show(vn_CellPosition position, const VN_AttributeValue &value);
    bool isEditable(vn_CellPosition position);
    bool write(const vn_CellEdit &edit);
    bool setKeyTime(const vn_CellEdit &edit);

    __VN_Grafport *view;
    std::vector<Column> fields;         // one for each column
    std::vector<VN_ElemIdentity> elems; // one for each cell; index -1: none
    int nbQueries = 0;
    vn_CellPosition picked = {-1, -1}; // the last cell of a drag
};

// A transformation for the models in the selected cells
struct vn_SprdTransform {
    VN_Vector values = {}; // rotations in radians
    std::array<bool, 3> typed = {true, true, true}; // values that weren't typed don't change
    bool adds = false;                              // adds the values to those of each model
    bool local = true;                              // in the model's own axes, not the world's
    bool node = true;                               // without its branch
    bool centre = false;                            // moves the centre of the model, not the model
};

// Asks for a transformation. kind: VN_ATTR_MODEL_SCALING, ROTATION or TRANSLATION; component: the value that was
// clicked, 0 for X; models: the clicked one first. Returns false if the user cancels.
bool vn_sprdAskTransform(int kind, int component, const std::vector<__VN_Model *> &models,
                         vn_SprdTransform *wanted);
void vn_sprdTransform(int kind, const std::vector<__VN_Model *> &models, const vn_SprdTransform &wanted);

void vn_sprdEdited(__VN_Grafport *view); // updates the scene after edits, as the view's setup says
