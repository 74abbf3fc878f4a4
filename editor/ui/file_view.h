#pragma once

#include <string>

#include "core/dialog/dialog.h"

struct VN_DirView;
struct VN_Event;
struct VN_Textlist;

// The part of a dialog in which the user goes through directories and chooses a file. These dialogs have the same items: 3 area
// of the icons, 4 name, 6 list of names, 7 which of them is shown, 8 directory, 9 message. While it lives, the dialog must stay
// open; where the user ends becomes VN_cwd.
class vn_FileView
{
  public:
    // A null suffix, "" and "all" mean any file; the names are shown without it. multiple: several can be marked
    vn_FileView(__VN_Dialog *dialog, const char *suffix, const char *directory, bool multiple = false);
    ~vn_FileView();
    vn_FileView(const vn_FileView &) = delete;

    void show();      // draws the dialog
    void showAgain(); // after the dialog was hidden: the icons have a window of their own

    // What an event of the dialog means here. CHOSEN: a double click on a file, whose name stands in item 4 by now
    enum Answer { NOTHING, NAMED, CHOSEN };
    Answer handle(VN_Event *event);

    // Opens the folder that is marked, or whose path was typed. False: neither, or a name was typed since
    bool openMarked();

    std::string directory() const;    // where the user is
    std::string path() const;         // of the name in item 4, without the suffix; "" nothing stands there
    VN_Textlist *chosenFiles() const; // new: the marked ones, or the named one; null: none
    const char *suffix() const;       // "": any

  private:
    bool showsIcons() const;
    void toggle();
    Answer clickName(const VN_Event *event);
    Answer clickIcon(VN_Event *event);
    void setName(const std::string &path);
    void openListed(const char *folder);
    bool openTyped();

    __VN_Dialog *dialog;
    VN_DirView *view;
    VN_Textlist *names = nullptr;
    char *listed; // directory of the names
    std::string nameBefore; // in item 4 when a folder was marked
    const bool isMultiple;
};

std::string vn_currentDirectory(); // VN_cwd, or where the program runs when that can't be read
