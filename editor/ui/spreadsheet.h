#pragma once

#include <stdint.h>
#include <string>
#include <utility>
#include <vector>

#include "core/system/vector.h"

struct __VN_Grafport;
struct __VN_Scrollbar;
struct VN_Event;

// A table in a view: rows of typed cells under headings, with scroll bars. Users select cells and edit all selected ones
// together; what the cells stand for is the affair of the class that is derived from it.

enum class vn_CellKind : uint8_t { TEXT, FLOAT, INTEGER, CHECK, COLOUR };

struct vn_SheetColumn {
    std::vector<std::string> heading; // lines
    vn_CellKind kind = vn_CellKind::TEXT;
    int letters = 0; // as wide as these, or as its heading; 0: a gap between columns
    int width = 0;   // pixels; vn_Sheet::measure
};

struct vn_SheetCell {
    std::string text;   // of a TEXT
    double number = 0;  // of all others; CHECK 0 or 1, COLOUR counts from VN_colorFirst, -1 none
    bool valid = false; // else nothing stands there
    bool editable = false;
    bool selected = false;    // by vn_Sheet::select alone
    bool highlighted = false; // its object is selected in the scene
};

struct vn_CellPlace {
    int row, column;
    bool operator==(const vn_CellPlace &) const = default;
};

// What a user wants in a cell
struct vn_CellEdit {
    vn_CellPlace place;
    std::string text;
    double number;
};

// What was typed over a shown number. "2 * 3" sets 6, but where 2 was shown it triples the number of each selected cell.
// "+3" and "+=3" add to each, whatever was shown
struct vn_TypedSum {
    double value = 0;
    char operation = 0; // 0: sets the value
    bool valid = false;
};
vn_TypedSum vn_typedSum(std::string text, const std::string &shown);
double vn_applySum(const vn_TypedSum &sum, double number); // a divisor 0 changes nothing

enum class vn_SheetPart { NONE, ACROSS, DOWN, ROW_NUMBERS, HEADINGS, CELLS }; // the first two: scroll bars

class vn_Sheet
{
  public:
    explicit vn_Sheet(__VN_Grafport *view);
    virtual ~vn_Sheet();
    vn_Sheet(const vn_Sheet &) = delete;

    std::vector<vn_SheetColumn> columns;
    std::vector<vn_SheetCell> cells; // row by row
    std::vector<int32_t> rowColours; // behind the row's number; from VN_colorFirst
    int nbRows = 0;
    int firstRow = 0, firstColumn = 0; // shown

    vn_SheetCell &cell(vn_CellPlace place)
    {
        followSelection();
        return cells[size_t(place.row) * columns.size() + place.column];
    }

    // That of the scene has changed. Cells follow when they are next drawn or read: a command may select thousands of objects
    // one by one
    void noteSelection() { isSelectionOld = true; }

    void measure();    // after columns or rows were exchanged, and when the view has another size
    bool fits() const; // else the view is too small to show anything
    void draw(bool front);
    void press(const VN_Event &event); // followed until the button is released

    vn_SheetPart partAt(int x, int y) const;
    vn_CellPlace placeAt(int x, int y) const; // -1: beside the rows, or the columns

    const std::vector<vn_CellPlace> &selection() const { return selected; } // in the order of selecting
    void select(vn_CellPlace place, bool on);                               // cells that can be edited
    void deselectAll();

  protected:
    virtual bool maySelect(vn_CellPlace) { return true; }    // together with what is selected
    virtual bool editsItself(vn_CellPlace) { return false; } // true: has done so
    virtual void apply(const std::vector<vn_CellEdit> &edits) = 0;
    virtual void tellAbout(vn_CellPlace) {} // a double click
    virtual void highlight() {}             // the cells of what is selected in the scene
    // with the space bar held: selects in the scene what a row, column or cell stands for. first: of a drag
    virtual void pick(vn_SheetPart, vn_CellPlace, int /*button*/, bool /*first*/) {}

  private:
    static constexpr int ROW = 24;            // pixels
    void followSelection()
    {
        if (std::exchange(isSelectionOld, false))
            highlight();
    }
    VN_Irect area() const;                    // without the scroll bars
    VN_Irect boxOf(vn_CellPlace place) const; // may lie outside
    void drawRowNumbers(const VN_Irect &area) const;
    void drawHeadings(const VN_Irect &area) const;
    void drawColumn(const VN_Irect &area, int column, int x) const;
    void drag(vn_SheetPart part, vn_CellPlace from, int button);
    void scrollTowards(int x, int y);
    vn_CellPlace nearestPlace(int x, int y) const;
    void edit(vn_CellPlace place, bool onlyChecks);
    void typeValue(vn_CellPlace place);
    void setChecks(int state); // -1: each the other way round

    __VN_Grafport *view;
    __VN_Scrollbar *down = nullptr, *across = nullptr;
    int rowNumberWidth = 0, headingHeight = 0, visibleRows = 0;
    bool isSelectionOld = false;
    std::vector<vn_CellPlace> selected;
};
