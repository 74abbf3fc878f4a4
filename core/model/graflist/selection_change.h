#pragma once

// While one lives, the dope sheet and the spreadsheets wait: they hear of all that is selected and unselected at once.
class vn_SelectionChange
{
  public:
    vn_SelectionChange();
    ~vn_SelectionChange();
    vn_SelectionChange(const vn_SelectionChange &) = delete;
};
