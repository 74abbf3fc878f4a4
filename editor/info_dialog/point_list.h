#pragma once

#include <deque>
#include <string>
#include <vector>

#include "core/system/textlist.h"

struct __VN_Dialog;
struct __VN_GrafNode;

// Part of the dialogs that edit points and keys as numbers: a list of all rows, and fields for one of them

struct vn_PointRow {
    double values[4]; // x, y, z, w of a point; frame, value and slope of a key
    bool changed;     // by the user
};

// Values that the user doesn't change stay exact, although the texts are rounded
class vn_PointList
{
  public:
    std::vector<vn_PointRow> rows;
    int first = 0;         // the number that the first row shows
    bool weighted = false; // true: the rows also show the fourth value
    bool global = false; // true: shown in the world, not in the model's space
    float toWorld[4][4], toModel[4][4];

    void show(__VN_Dialog *dialog, int row);
    void click(__VN_Dialog *dialog, int item);
    bool isChanged() const;

  private:
    void choose(__VN_Dialog *dialog, int row);
    void apply(__VN_Dialog *dialog);
    void showFields(__VN_Dialog *dialog) const;
    vn_PointRow shownRow(int row) const;
    std::string textOf(int row) const;

    int current = 0;
    std::deque<std::string> texts;
    std::vector<__VN_Textnode> entries; // the dialog refers to these rows
};

void vn_dialogCurveKeys(__VN_GrafNode *node); // keys of an f-curve
