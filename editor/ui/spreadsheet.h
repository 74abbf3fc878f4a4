#pragma once

#include <stdint.h>
#include <string>
#include <utility>
#include <vector>

#include "core/system/vector.h"

struct __VN_Grafport;
struct __VN_Scrollbar;
struct VN_Event;

// A table in a view: rows of typed cells below headings, with scroll bars. The user can select cells and edit all of
// them together. Derived classes define what the cells stand for.

enum class vn_CellKind : uint8_t { TEXT, FLOAT, INTEGER, CHECK, COLOUR };

struct vn_SheetColumn {
    std::vector<std::string> heading; // one text for each line
    vn_CellKind kind = vn_CellKind::TEXT;
    int letters = 0; // width in letters; 0: a gap between columns. A longer heading makes the column wider
    int width = 0;   // in pixels, set by vn_Sheet::measure
};

struct vn_SheetCell {
    std::string text;   // for TEXT
    double number = 0;  // for all other kinds; CHECK: 0 or 1, COLOUR: counts from VN_colorFirst, -1: none
    bool valid = false; // false: the cell is empty
    bool editable = false;
    bool selected = false;    // only changed by vn_Sheet::select
    bool highlighted = false; // its object is selected in the scene
};

struct vn_CellPosition {
    int row, column;
    bool operator==(const vn_CellPosition &) const = default;
};

// A new value for a cell
struct vn_CellEdit {
    vn_CellPosition position;
    std::string text;
    double number;
};

// What the user typed over a shown number. "2 * 3" sets 6, but if 2 was shown, it multiplies each selected cell by 3.
// "+3" and "+=3" add to each cell, whatever was shown
struct vn_TypedSum {
    double value = 0;
    char operation = 0; // 0: sets the value
    bool valid = false;
};
vn_TypedSum vn_typedSum(std::string text, const std::string &shown);
double vn_applySum(const vn_TypedSum &sum, double number); // division by 0 changes nothing

enum class vn_SheetPart { NONE, HORIZONTAL_BAR, VERTICAL_BAR, ROW_NUMBERS, HEADINGS, CELLS };

class vn_Sheet
{
  public:
    explicit vn_Sheet(__VN_Grafport *view);
    virtual ~vn_Sheet();
    vn_Sheet(const vn_Sheet &) = delete;

    std::vector<vn_SheetColumn> columns;
    std::vector<vn_SheetCell> cells; // row by row
    std::vector<int32_t> rowColours; // for the background of row numbers; counted from VN_colorFirst
    int nbRows = 0;
    int firstRow = 0, firstColumn = 0; // the first visible ones

    vn_SheetCell &cell(vn_CellPosition position)
    {
        followSelection();
        return cells[size_t(position.row) * columns.size() + position.column];
    }

    // Call when the selection of the scene has changed. Cells are updated when they are next drawn or read, since a
    // command may select thousands of objects one by one
    void noteSelection() { isSelectionOld = true; }

    void measure();    // call after changes of columns, rows or the view's size
    bool fits() const; // false: the view is too small to show anything
    void draw(bool front);
    void press(const VN_Event &event); // handles a press until the button is released

    vn_SheetPart partAt(int x, int y) const;
    vn_CellPosition positionAt(int x, int y) const; // row or column -1: outside the cells

    const std::vector<vn_CellPosition> &selection() const { return selected; } // in the order of selecting
    void select(vn_CellPosition position, bool on);                            // only affects editable cells
    void deselectAll();

  protected:
    virtual bool maySelect(vn_CellPosition) { return true; }   // in addition to the present selection
    virtual bool handleEdit(vn_CellPosition) { return false; } // true: the class has handled the edit itself
    virtual void apply(const std::vector<vn_CellEdit> &edits) = 0;
    virtual void tellAbout(vn_CellPosition) {} // called at a double click
    virtual void highlight() {}                // marks the cells of objects that are selected in the scene
    // Called while the space bar is held: selects the objects of a row, column or cell in the scene. first: the start
    // of a drag
    virtual void pick(vn_SheetPart, vn_CellPosition, int /*button*/, bool /*first*/) {}

  private:
    static constexpr int ROW = 24; // height of a row in pixels
    void followSelection()
    {
        if (std::exchange(isSelectionOld, false))
            highlight();
    }
    VN_Irect area() const;                          // without the scroll bars
    VN_Irect boxOf(vn_CellPosition position) const; // may be outside the table
    void drawRowNumbers(const VN_Irect &area) const;
    void drawHeadings(const VN_Irect &area) const;
    void drawColumn(const VN_Irect &area, int column, int x) const;
    void drag(vn_SheetPart part, vn_CellPosition from, int button);
    void scrollTowards(int x, int y);
    vn_CellPosition nearestCell(int x, int y) const;
    void edit(vn_CellPosition position, bool onlyChecks);
    void typeValue(vn_CellPosition position);
    void setChecks(int state); // -1: toggles each cell

    __VN_Grafport *view;
    __VN_Scrollbar *verticalBar = nullptr, *horizontalBar = nullptr;
    int rowNumberWidth = 0, headingHeight = 0, visibleRows = 0;
    bool isSelectionOld = false;
    std::vector<vn_CellPosition> selected;
};
