#pragma once

#include <initializer_list>
#include <string>
#include <utility>
#include <vector>

struct __VN_Dialog;

std::string vn_typedText(__VN_Dialog *dialog, int item); // content of a text edit without trailing blanks
void vn_showNumber(__VN_Dialog *dialog, int item, double value, int decimals = 6); // writes it to a text edit

// Saves the content of text edits, to restore it when the user cancels the dialog
class vn_FormerTexts
{
  public:
    vn_FormerTexts(__VN_Dialog *dialog, std::initializer_list<int> items);
    void putBack() const;

  private:
    __VN_Dialog *dialog;
    std::vector<std::pair<int, std::string>> texts;
};
