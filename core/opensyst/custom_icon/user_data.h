#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct __VN_Model;
struct custom_command_list_struct;
struct custom_effect_list_struct;
struct fcurve;

// What an icon's model file keeps of its effect, in blocks of user data: CUSA names it, CUSB has the values and, for the
// commands of a program, models and tags; CUSD the curves of its values. CUSC has what older versions read of a program's
// curves; where both are there, CUSD holds, unless CUSC alone is no longer as CUSG has them: then such a version has changed it.
// CUSE has the colours, which no line of CUSB can hold, and CUSF is there while the effect is detached.

struct vn_IconHeader {
    std::string module; // "" in the first version
    std::string effect;
    int position; // among the instances of its module
};

// nothing: the icon has none, or a damaged one
std::optional<vn_IconHeader> vn_iconHeader(const __VN_Model *icon);
bool vn_iconIsDetached(const __VN_Model *icon);

void vn_iconCopyUserData(const __VN_Model *icon, __VN_Model *copy);

// All that the file would keep of its effect: values, curves, whether it acts
std::string vn_iconSettings(__VN_Model *icon);
std::string vn_iconSettingsAt(__VN_Model *icon, int frame);             // as its curves have them there
void vn_iconSetSettings(__VN_Model *icon, const std::string &settings); // what isn't in them goes

// Models and tags in the order of the commands, and between them, wherever the program was told them, the values
class vn_IconScript
{
  public:
    explicit vn_IconScript(const __VN_Model *icon);

    std::string nextModel();                       // "" none
    void nextTags(custom_command_list_struct *to); // replaces those that it has
    std::vector<std::string_view> values();        // all that are left, as "name value"

  private:
    enum Line { VALUE, MODEL, TAGS };
    Line next() const;
    size_t nbTags() const;
    std::string_view take(size_t size);
    std::string_view takeValue();
    void stepOverValues();

    std::string_view rest;
};

// The values that have lines, by their names; the others keep what they have. How many lines fit no value
int vn_iconReadValues(const __VN_Model *icon, custom_effect_list_struct *instance);
bool vn_iconReadCurves(const __VN_Model *icon,
                       custom_effect_list_struct *instance); // false: damaged, in part or whole

// Where the effect isn't installed: its curves stay as `work` leaves them
void vn_iconEachCurve(__VN_Model *icon, const std::function<void(fcurve *)> &work);
