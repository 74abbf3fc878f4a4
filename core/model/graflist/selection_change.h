#pragma once

// While an object of this class lives, dope sheet and spreadsheets aren't updated. At its end they get all changes of
// the selection at once.
class vn_SelectionChange
{
  public:
    vn_SelectionChange();
    ~vn_SelectionChange();
    vn_SelectionChange(const vn_SelectionChange &) = delete;
};
