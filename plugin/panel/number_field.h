#pragma once

#include <X11/Intrinsic.h>

#include <string>
#include <variant>

// A text field for a number that is stored elsewhere. Typed numbers are stored if they are in range; others stay in the
// field and are marked.
class NumberField
{
  public:
    enum Range { POSITIVE, NOT_NEGATIVE, ANY };

    NumberField(int &value, Range range) : value(&value), range(range) {}
    NumberField(float &value, Range range) : value(&value), range(range) {}
    NumberField(const NumberField &) = delete; // callbacks of its widgets use its address
    NumberField &operator=(const NumberField &) = delete;

    void create(Widget parent, const char *name, const char *text, const char *help); // a row of `parent`
    void show();                                                                      // the stored number
    void setUsed(bool used);

    Widget label = nullptr; // for alignment

  private:
    bool take();

    const std::variant<int *, float *> value;
    const Range range;
    std::string name; // the label that the user sees
    Widget row = nullptr, field = nullptr;
};

std::string shown(int number);
std::string shown(float number);

// Shows the user why typed text is refused. Always returns false.
bool refuse(const std::string &sentence);
