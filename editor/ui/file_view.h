#pragma once

#include <string>

#include "core/dialog/dialog.h"

struct VN_DirView;
struct VN_Event;
struct VN_Textlist;

// The part of a dialog where the user goes through directories and chooses a file. Such dialogs have the items ICONS,
// NAME, NAMES, AS_ICONS, DIRECTORY and MESSAGE of dialogs/browser.h, with the same numbers. The dialog must stay open
// while a vn_FileView lives. VN_cwd becomes the directory where the user ends.
class vn_FileView
{
  public:
    // suffix null, "" and "all": any file. With a suffix, names are shown without it. multiple: the user can select
    // several files
    vn_FileView(__VN_Dialog *dialog, const char *suffix, const char *directory, bool multiple = false);
    ~vn_FileView();
    vn_FileView(const vn_FileView &) = delete;

    void show();      // draws the dialog
    void showAgain(); // call after the dialog was hidden, since the icons have their own window

    // What an event of the dialog means here. NAMED: a click on a file, whose name is now in the item NAME; CHOSEN: a
    // double click on it
    enum Answer { NOTHING, NAMED, CHOSEN };
    Answer handle(VN_Event *event);

    // Opens the selected folder, or the folder whose path was typed. Returns false if there is none, or if a name was
    // typed since
    bool openSelectedFolder();

    std::string directory() const;    // the directory that the user sees
    std::string path() const;         // whole path of the name in the item NAME, without suffix; "": no name
    VN_Textlist *chosenFiles() const; // a new list of the selected files, or the named file; null: none
    const char *suffix() const;       // "": any

  private:
    bool showsIcons() const;
    void showIconsOrNames();
    Answer clickName(const VN_Event *event);
    Answer clickIcon(VN_Event *event);
    void setName(const std::string &path);
    void openListed(const char *folder);
    bool openTyped();

    __VN_Dialog *dialog;
    VN_DirView *view;
    VN_Textlist *names = nullptr;
    char *listed;           // the directory of `names`
    std::string nameBefore; // text of the item NAME when a folder was selected
    const bool isMultiple;
};

std::string vn_currentDirectory(); // VN_cwd, or the process's directory if VN_cwd can't be read
