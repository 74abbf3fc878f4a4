#pragma once

#include <deque>
#include <string>
#include <vector>

#include "core/system/textlist.h"

struct __VN_Dialog;
struct __VN_GrafNode;

// The dialogs in which points and keys are changed as numbers: a list of them all, and the fields of one row.

struct vn_PointRow {
    double values[4]; // of a point x, y, z, w; of a key frame time, value and slope
    bool changed;
};

// Values stay as they are until others are typed: the texts are rounded
class vn_PointList
{
  public:
    std::vector<vn_PointRow> rows;
    int first = 0; // number of the first row
    bool weighted = false;
    bool global = false; // shown in the world
    float toWorld[4][4], toModel[4][4];

    void show(__VN_Dialog *dialog, int row);
    void click(__VN_Dialog *dialog, int item);
    bool isChanged() const;

  private:
    void choose(__VN_Dialog *dialog, int row);
    void apply(__VN_Dialog *dialog);
    void showFields(__VN_Dialog *dialog) const;
    vn_PointRow seen(int row) const;
    std::string textOf(int row) const;

    int current = 0;
    std::deque<std::string> texts;
    std::vector<__VN_Textnode> entries; // borrowed by the dialog
};

void vn_dialogCurveKeys(__VN_GrafNode *node); // of an f-curve
