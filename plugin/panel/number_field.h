#pragma once

#include <X11/Intrinsic.h>

#include <string>
#include <variant>

// A text field for a number that lives elsewhere. Return stores what is typed if it is in range; text without digits
// counts as 0. What was refused stays in the field, marked.
class NumberField
{
  public:
    enum Range { POSITIVE, NOT_NEGATIVE };

    NumberField(int &value, Range range) : value(&value), range(range) {}
    NumberField(float &value, Range range) : value(&value), range(range) {}
    NumberField(const NumberField &) = delete; // its widgets know where it is
    NumberField &operator=(const NumberField &) = delete;

    void create(Widget parent, const char *name, const char *text, const char *help); // a row of `parent`
    void show();                                                                      // the stored number
    void setUsed(bool used);

    Widget label = nullptr; // for alignment

  private:
    bool take();

    const std::variant<int *, float *> value;
    const Range range;
    Widget row = nullptr, field = nullptr;
};

// Numbers as fields show and take them. Out of bounds: the nearest that there is
int wholeNumber(const std::string &text);
float fraction(const std::string &text);
std::string shown(int number);
std::string shown(float number);
