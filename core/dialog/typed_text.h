#pragma once

#include <initializer_list>
#include <string>
#include <utility>
#include <vector>

struct __VN_Dialog;

std::string vn_typedText(__VN_Dialog *dialog, int item); // of a text edit; "" when nothing is typed
void vn_showNumber(__VN_Dialog *dialog, int item, double value, int decimals = 6); // in a text edit

// What stands in text edits when it is made: a dialog that is cancelled gets it back
class vn_FormerTexts
{
  public:
    vn_FormerTexts(__VN_Dialog *dialog, std::initializer_list<int> items);
    void putBack() const;

  private:
    __VN_Dialog *dialog;
    std::vector<std::pair<int, std::string>> texts;
};
