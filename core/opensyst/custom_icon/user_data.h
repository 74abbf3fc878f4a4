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

// The blocks of user data in which an icon stores its effect. CUSA: the name. CUSB: the values and, for programs, the
// models and tags of the commands. CUSD: the curves of the values. CUSC: the keys of a program, as older versions of
// the system read them. CUSG: a copy of both CUSC and CUSD. If only CUSC differs from it, an older version has changed
// the keys, and CUSC is read instead of CUSD. CUSE: the colours, which don't fit into the lines of CUSB. CUSF: exists
// while the effect is detached.

struct vn_IconHeader {
    std::string module; // "" in files of the first version
    std::string effect;
    int position; // among the module's instances
};

// Returns nothing if the icon has no header, or a damaged one.
std::optional<vn_IconHeader> vn_iconHeader(const __VN_Model *icon);
bool vn_iconIsDetached(const __VN_Model *icon);

void vn_iconCopyUserData(const __VN_Model *icon, __VN_Model *copy);

// Returns all settings that are saved with the icon: the values, the curves, and whether the effect is active.
std::string vn_iconSettings(__VN_Model *icon);
std::string vn_iconSettingsAt(__VN_Model *icon, int frame);             // with the values at this frame
void vn_iconSetSettings(__VN_Model *icon, const std::string &settings); // removes what isn't in the settings

// Reads the block CUSB: models and tags in the order of the commands, with the values wherever they were sent to the
// program
class vn_IconScript
{
  public:
    explicit vn_IconScript(const __VN_Model *icon);

    std::string nextModel();                       // "": none
    void nextTags(custom_command_list_struct *to); // replaces the tags of the command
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

// Sets the values that are named in the icon. Returns the number of lines that match no value.
int vn_iconReadValues(const __VN_Model *icon, custom_effect_list_struct *instance);
// False: some or all data are damaged
bool vn_iconReadCurves(const __VN_Model *icon, custom_effect_list_struct *instance);

// Calls work for all curves of an effect that isn't installed, and stores the changed curves.
void vn_iconEachCurve(__VN_Model *icon, const std::function<void(fcurve *)> &work);
