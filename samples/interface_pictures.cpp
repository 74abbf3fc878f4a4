// Writes pictures of the interface: the screen page of each module, its menus and all dialogs. Look at them after a
// change to the tables in rsrc/ui.
//
//     interface_pictures [-geometry WIDTHxHEIGHT] FOLDER [DIALOG ...]
//
// In place of a folder, "-sums" writes a checksum for each picture, to find those that a change has changed.

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

#include "core/dialog/dialog.h"
#include "core/dialog/menu.h"
#include "core/model/active_module.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "core/system/installation.h"
#include "draw/graphic_start.h"
#include "editor/system/hardware.h"
#include "editor/ui/canvas.h"
#include "editor/ui/dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/menu.h"
#include "editor/ui/menu/open.h"
#include "editor/ui/module.h"
#include "editor/view/layout.h"
#include "platform/gl/gl_test.h"
#include "platform/gl/screen_size.h"
#include "samples/usage.h"
#include "samples/write_picture.h"

namespace
{

using Picture = gl::Image;

// Reads an area of the current window back as a picture. The bounds are inclusive, hence the added
// 1: columns 0 to 1279 give a width of 1280. Callers fill the area in the order left, right,
// lower, upper.
Picture seen(const VN_Irect &area)
{
    Picture picture = {area.xmax - area.xmin + 1, area.ymax - area.ymin + 1, {}};
    // The storage must have its full size before the reading, which writes straight into it.
    picture.pixels.resize(size_t(picture.width) * size_t(picture.height));
    gl::readdisplay(area.xmin, area.ymin, area.xmax, area.ymax, picture.pixels.data());
    return picture;
}

// Arranges pictures in rows, as many as fit on a sheet.
class Sheets
{
  public:
    Sheets(std::string folder, const char *name) : start(folder + "/" + name), isSums(folder == "-sums") {}
    // The last sheet is seldom full, so it is written here. A Sheets object must therefore go
    // while the main window is still open.
    ~Sheets() { write(); }

    void add(const Picture &picture, const std::string &name)
    {
        // Nothing is placed in this mode, so write() finds an empty list later and makes no file.
        if (isSums) {
            printf("%s %08x\n", name.c_str(), checksum(picture));
            return;
        }
        // With three pictures 700 wide, the second starts at 710 and the third would end at 2120,
        // so it opens a new row. The test of x keeps a picture wider than the sheet from leaving
        // an empty row above it.
        if (x && x + picture.width > WIDTH)
            x = 0, y += row + GAP, row = 0;
        // Has to follow the change of row, which moves y. write() sets the position back to the
        // corner, so the picture opens the next sheet. In the first row y is 0, and a picture
        // higher than HEIGHT is accepted, because the sheet is made as high as its contents.
        if (y && y + picture.height > HEIGHT)
            write();
        placed.push_back({x, y, picture});
        x += picture.width + GAP;
        row = std::max(row, picture.height);
    }

  private:
    enum { WIDTH = 1600, HEIGHT = 1300, GAP = 10 };
    struct PlacedPicture {
        int x, y; // upper left corner, counted from the top
        Picture picture;
    };

    // Draws the collected pictures on a canvas of their own, saves it and starts an empty sheet.
    // It runs when a picture no longer fits and once more from the destructor.
    void write()
    {
        // Without this test, a destructor with nothing left to write would ask for a canvas of
        // height 0.
        if (placed.empty())
            return;
        // The main window is remembered and selected again at the end, because seen() and the
        // drawing of the interface work on the current window.
        const int main = gl::winget(), sheet = gl::canvas(WIDTH, y + row);
        gl::RGBmode();
        // RGBmode() takes effect with gconfig(), so both precede the first colour.
        gl::gconfig();
        gl::RGBcolor(70, 74, 80);
        gl::clear();
        for (const auto &[left, top, picture] : placed) {
            // Positions count from the top, but GL counts rows from the bottom. On a sheet 500
            // high, a picture 200 high at the top gets the rows 300 to 499.
            const int upper = y + row - 1 - top;
            gl::lrectwrite(left, upper - picture.height + 1, left + picture.width - 1, upper,
                           picture.pixels.data());
        }
        const std::string path = start + "_" + std::to_string(++count) + ".png";
        writePicture(sheet, path.c_str());
        printf("%s\n", path.c_str());
        gl::winclose(sheet);
        gl::winset(main);
        placed.clear();
        x = y = row = 0;
    }

    std::string start;
    bool isSums;
    std::vector<PlacedPicture> placed;
    // x and y are the place for the next picture, row is the height of the tallest one in the
    // current row, and count numbers the files from 1.
    int x = 0, y = 0, row = 0, count = 0;
};

// Draws a menu, takes its picture and does the same for its submenus, whose titles are appended to
// the name. The recursion ends at menus without submenus, so a menu must not contain itself.
void addMenu(Sheets &sheets, __VN_Menu *menu, const std::string &name)
{
    vn_popupPrepared(menu, 400, VN_ymaxscreen - 100);
    vn_popupDraw(menu);
    sheets.add(seen({menu->x1, menu->x2, menu->y1, menu->y2}), name);
    // Colour 0 is transparent in the popup planes. Clearing them before the recursion keeps this
    // menu out of the pictures of its submenus, and the normal planes are selected again for
    // whatever is drawn next.
    gl::drawmode(gl::PUPDRAW);
    gl::color(0);
    gl::clear();
    gl::drawmode(gl::NORMALDRAW);
    for (int i = 0; i < menu->count; ++i)
        if (menu->entries[i].submenu)
            addMenu(sheets, menu->entries[i].submenu,
                    name + ", " + vn_getMenuTitle(menu->entries[i].submenu));
}

// Skips controls without a menu. The names contain that of the active canvas, so VN_activeCanvas
// must be set before the call.
void addMenus(Sheets &sheets, const VN_Group *groups, int count)
{
    for (const VN_Group *group = groups; group < groups + count; ++group)
        for (int i = 0; i < group->count; ++i)
            if (group->controls[i].menu)
                addMenu(sheets, group->controls[i].menu,
                        "menu " + std::string(VN_activeCanvas->name) + ", " + group->controls[i].label);
}

} // namespace

int main(int count, char **arguments)
{
    if (const auto status =
            tellUsage(count, arguments, 1, 1000,
                      "interface_pictures [-geometry WIDTHxHEIGHT] FOLDER [DIALOG ...]\n"
                      "Writes pictures of the dialogs with these numbers into the folder; without "
                      "any of all dialogs, screen pages and menus. With \"-sums\" for the folder, writes "
                      "a checksum for each picture. The screen has 1280x1024 pixels unless a geometry is "
                      "given."))
        return *status;
    // Both stay unset unless the option is read completely, and are used in that case alone. The
    // option needs at least four arguments, counting the program; dropping two makes arguments[1]
    // the folder again.
    int width, height;
    if (count > 3 && !strcmp(arguments[1], "-geometry") &&
        sscanf(arguments[2], "%5dx%5d", &width, &height) == 2) {
        gl::screensize(std::max<int>(width, gl::LEAST_WIDTH), std::max<int>(height, gl::LEAST_HEIGHT), 1);
        count -= 2;
        arguments += 2;
    }
    // The folders are separated by colons and the first one is taken. Without a colon, find()
    // returns npos and substr() keeps the whole text.
    const std::string folder = arguments[1], resources = vn_installedFolders("/rsrc");
    const std::string rsrc = resources.substr(0, resources.find(':')) + "/";

    unsetenv("DISPLAY");
    VN_checkHardware();
    gl::noborder();
    gl::prefposition(0, VN_xmaxscreen, 0, VN_ymaxscreen);
    VN_sysid = gl::winopen("main");
    VN_graphicInit();
    VN_eventInitPos();
    VN_initEvent();
    gl::play({gl::pointer(1, 1)}); // simulates a user, so that input is possible
    if (!VN_canvasReadColor((rsrc + "Colours.rsrc").c_str(), /*verbose=*/1))
        return 1;

    // Static, because the global VN_network keeps pointing to it, and so that the fields not set
    // below start as zero.
    static VN_ModuleSlot modules[5];
    VN_network = modules;
    for (int i = 0; const char *name : {"Model", "Motion", "Actor", "Matter", "Tools"}) {
        modules[i].kind = i;
        modules[i].canvas = VN_canvasRead((rsrc + name + ".rsrc").c_str(), /*verbose=*/1, /*lists=*/nullptr,
                                          /*listCount=*/0, i);
        // The index advances here, after its last use, so that kind, canvas and the number passed
        // to the reader agree.
        if (!modules[i++].canvas)
            return 1;
    }
    VN_windowReadInit((rsrc + "Views.rsrc").c_str());

    // Only the folder was given. Both sheets end with this block, so their files are complete
    // before the dialogs begin.
    if (count == 2) {
        Sheets pages(folder, "page"), menus(folder, "menus");
        for (VN_active = 0; VN_active < 5; ++VN_active) {
            VN_activeCanvas = modules[VN_active].canvas;
            // Drawing goes directly to the visible buffer, which seen() reads, so no swap of
            // buffers is needed.
            gl::frontbuffer(1);
            VN_canvasDraw(VN_activeCanvas, /*full=*/1);
            pages.add(seen({0, VN_xmaxscreen, 0, VN_ymaxscreen}),
                      "page " + std::string(VN_activeCanvas->name));
            addMenus(menus, VN_activeCanvas->groups1, VN_activeCanvas->groupCount1);
            addMenus(menus, VN_activeCanvas->groups2, VN_activeCanvas->groupCount2);
        }
        // The loop leaves 5 here, which is no valid index of the modules.
        VN_active = 0;
    }

    Sheets dialogs(folder, "dialogs");
    std::vector<int> wanted;
    for (int i = 2; i < count; ++i)
        wanted.push_back(atoi(arguments[i]));
    // Numbers from the command line are kept in their order, repeated ones too; the table is used
    // if there are none.
    if (wanted.empty())
        for (const __VN_Dialog &dialog : VN_systemDialog)
            wanted.push_back(dialog.number);
    for (const int number : wanted) {
        __VN_Dialog *dialog = VN_dialogOpen(number);
        // A number that can't be opened is left out, and the others still get their pictures.
        if (!dialog)
            continue;
        VN_dialogDraw(dialog);
        // Picture and title are taken before the dialog is closed.
        dialogs.add(seen({dialog->x1, dialog->x2, dialog->y1, dialog->y2 + 20}),
                    "dialog " + std::to_string(number) + " " + dialog->title);
        VN_dialogClose(dialog);
    }
    return 0;
}
