#pragma once

#include <string>

struct __VN_Dialog;
struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_Model;
struct VN_NurbsDir;

// The information pages of models, one for each kind of geometry, opened by VN_dialogGrafNodeInfo(). They share a frame
// that shows the model's name and its place in the hierarchy, renames it, and opens its clusters, shapes and render
// properties.

// Item numbers of the frame, which differ between pages. 0: the page has no such item
struct vn_InfoItems {
    int dialog;
    int name, prefix;
    int relatives = 0; // father, followed by brother and first son
    int relativesStep = 1;
    int changes = 0;
    int selectedAs = 0; // shows "BRANCH" or "NODE"
    int triangles = 0;
    int trianglesLabel = 0; // greyed if only the number for a branch is known
    int matte = 0, matteLabel = 0, holdOut = 0;
    int clusters = 0, shapes = 0, renderSetup = 0;
    int ok = 1, cancel = 2;
};

// Finds the items by their names, which are the same in all these dialogs:
// vn_infoItems<dialogs::patch_information::Item>()
template <class Item>
constexpr vn_InfoItems vn_infoItems(int relativesStep = 1)
{
    vn_InfoItems items = {.dialog = Item::DIALOG, .name = Item::NAME, .prefix = Item::PREFIX};
    items.relativesStep = relativesStep;
#define TAKE(item, name)                                                                                     \
    if constexpr (requires { Item::name; })                                                                  \
        items.item = Item::name;
    TAKE(relatives, PARENT)
    TAKE(changes, CHANGES)
    TAKE(selectedAs, SELECTED_AS)
    TAKE(triangles, TRIANGLES)
    TAKE(trianglesLabel, TRIANGLES_LABEL)
    TAKE(matte, MATTE)
    TAKE(matteLabel, MATTE_LABEL)
    TAKE(holdOut, HOLD_OUT)
    TAKE(clusters, CLUSTERS)
    TAKE(shapes, SHAPES)
    TAKE(renderSetup, RENDER_SETUP)
    TAKE(ok, OK)
    TAKE(cancel, CANCEL)
#undef TAKE
    return items;
}

// A page while it is open:
//
//     vn_InfoPage page(items, node, triangles);
//     if (!page.dialog)
//         return;
//     ...                                   // fill the items of this page
//     while (const int item = page.next())  // handle a click on them
//     if (page.accepted)                    // the dialog is closed now, its items still hold what was typed
class vn_InfoPage
{
  public:
    // triangles: number for the model alone; -1: only the number for a branch is known
    vn_InfoPage(const vn_InfoItems &items, __VN_GrafNode *node, int triangles);
    vn_InfoPage(const vn_InfoPage &) = delete;

    int next(); // returns the clicked item, or 0 at the end; the first call draws the page

    __VN_Dialog *dialog; // null: the page couldn't be opened
    __VN_GrafNode *node;
    __VN_Model *model;
    __VN_Elem *elem; // null for models outside the scene
    bool accepted = false;
    bool matteChanged = false; // true: the views must be drawn again

  private:
    const vn_InfoItems &items;
    bool isDrawn = false, isRenamed = false;

    void fill(int triangles);
    void fillTriangles(int ofNode);
    void greyMatte();
    void applyMatte();
    bool rename();
    bool handle(int item); // returns true if the page needn't know of the click
};

// Functions shared by the pages of curves and surfaces
int vn_typedCount(__VN_Dialog *dialog, int item); // number of steps or lines, at least 1
void vn_showTension(__VN_Dialog *dialog, int item, float tension);
float vn_typedTension(__VN_Dialog *dialog, int item, float before); // or `before` if unchanged
std::string vn_orderName(const VN_NurbsDir &direction);

void vn_dialogNodeInfo(__VN_GrafNode *node); // for models without geometry
void vn_dialogMeshInfo(__VN_GrafNode *node);
void vn_dialogPatchInfo(__VN_GrafNode *node);
void vn_dialogFaceInfo(__VN_GrafNode *node);
void vn_dialogSplineInfo(__VN_GrafNode *node); // for all splines except Bezier curves
void vn_dialogNurbsCrvInfo(__VN_GrafNode *node);
void vn_dialogNurbsSrfInfo(__VN_GrafNode *node);
void vn_dialogMetaballInfo(__VN_Model *model);
void vn_dialogFaceContours(__VN_GrafNode *node); // the user chooses a contour of a face, to edit its points
