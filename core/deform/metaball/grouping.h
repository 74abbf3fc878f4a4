#pragma once

#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

struct __VN_Model;
struct VN_Metaball;
struct VN_MetaSystem;

// The groups of a system while the user edits them, and in the undo history. The system itself changes only when they
// are stored
struct vn_MetaGrouping {
    std::vector<VN_Metaball *> balls;
    std::vector<const __VN_Model *> owners; // models of the balls; only compared, since they may be deleted
    std::vector<int> groupOf;               // group of each ball; -1: none
    std::vector<std::string> groups;
    // The owners and the pairs of groups in the order of the system's lists, which files keep
    std::vector<const __VN_Model *> listed;
    std::vector<std::pair<std::string, std::string>> listedApart;
    std::set<std::pair<int, int>> apart; // pairs of groups that don't blend; the lower number first
    int current = -1;                    // the selected group; -1: none

    explicit vn_MetaGrouping(const VN_MetaSystem *system);
    void storeIn(VN_MetaSystem *system) const;
    void restoreIn(VN_MetaSystem *system) const;     // stores the groups; the system may have other balls now
    bool isSame(const vn_MetaGrouping &other) const; // ignores balls without a group

    bool add(const std::string &name);    // selects the group of this name, or adds it. False: empty name
    bool rename(const std::string &name); // false: the name is empty or taken
    void remove();
    void toggleBall(int ball);
    void toggleApart(int group); // switches whether it blends with the current group
    bool isApart(int group) const;

  private:
    std::map<const __VN_Model *, int> members() const; // the group of each ball that has one
};
